#pragma once

namespace pyxo::AttributeTrait {

/// Marks attributes that an operation asks for; promises nothing.
template <class Concrete>
class TestAttrTrait {};

}  // namespace pyxo::AttributeTrait
