#pragma once

namespace pyxo::TypeTrait {

/// Marks type classes whose storage has a part that is set after the type was created. This allows a type to
/// contain itself.
template <class Concrete>
class IsMutable {};

}  // namespace pyxo::TypeTrait

namespace pyxo::AttributeTrait {

/// Marks attribute classes that infer the type from the content if the text has no type. For these classes,
/// the type `none` must be printed. For other classes, it is omitted.
template <class Concrete>
class InfersTypeFromContent {};

}  // namespace pyxo::AttributeTrait
