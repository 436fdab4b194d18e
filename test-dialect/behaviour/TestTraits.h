#pragma once

namespace pyxo::AttributeTrait {

/// Marks attributes. An operation requires the trait; the trait itself requires nothing.
template <class Concrete>
class TestAttrTrait {};

}  // namespace pyxo::AttributeTrait

namespace pyxo::TypeTrait {

/// Marks types. An operation requires the trait for its result.
template <class Concrete>
class TestTypeTrait {};

}  // namespace pyxo::TypeTrait
