#pragma once

namespace pyxo::AttributeTrait {

/// Marks attributes that an operation asks for; promises nothing.
template <class Concrete>
class TestAttrTrait {};

}  // namespace pyxo::AttributeTrait

namespace pyxo::TypeTrait {

/// Marks types that an operation asks of its result.
template <class Concrete>
class TestTypeTrait {};

}  // namespace pyxo::TypeTrait
