#pragma once

namespace pyxo::TypeTrait {

/// Marks types that an operation asks of its result.
template <class Concrete>
class TestTypeTrait {};

}  // namespace pyxo::TypeTrait
