#pragma once

namespace pyxo::TypeTrait {

/// Marks classes whose storage has a part that is set after the type was made, so that it can lead back to
/// the type.
template <class Concrete>
class IsMutable {};

}  // namespace pyxo::TypeTrait

namespace pyxo::AttributeTrait {

/// Marks classes that take their type from their value where the text gives none: there, even the type none
/// has to be written.
template <class Concrete>
class HasImpliedType {};

}  // namespace pyxo::AttributeTrait
