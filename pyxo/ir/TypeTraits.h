#pragma once

namespace pyxo::TypeTrait {

/// Marks type classes whose storage has a part that is set after the type was created. This allows a type to
/// contain itself.
template <class Concrete>
class IsMutable {};

}  // namespace pyxo::TypeTrait

namespace pyxo::AttributeTrait {

/// Marks attribute classes that infer an attribute's type from its content if the text has no type. So
/// these classes always print the type `none`. Other classes omit it.
template <class Concrete>
class HasImpliedType {};

}  // namespace pyxo::AttributeTrait
