#pragma once

namespace pyxo::AttributeTrait {

/// A trait without conditions. `test.attr_with_trait` only accepts attributes that have it.
template <class Concrete>
class TestAttrTrait {};

}  // namespace pyxo::AttributeTrait

namespace pyxo::TypeTrait {

/// A trait without conditions. `test.result_type_with_trait` only accepts result types that have it.
template <class Concrete>
class TestTypeTrait {};

}  // namespace pyxo::TypeTrait
