#pragma once

namespace pyxo::TypeTrait {

/// Marks classes whose storage has a part that is set after the type was made, so that it can lead back to
/// the type.
template <class Concrete>
class IsMutable {};

}  // namespace pyxo::TypeTrait
