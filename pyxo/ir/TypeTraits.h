#pragma once

namespace pyxo::TypeTrait {

/// Marks classes whose storage has a part that is set after the type was created. So a type can contain
/// itself.
template <class Concrete>
class IsMutable {};

}  // namespace pyxo::TypeTrait

namespace pyxo::AttributeTrait {

/// Marks attribute classes that infer their type from the attribute's content if the text has no type. For
/// these attributes, the type `none` must always be written.
template <class Concrete>
class HasImpliedType {};

}  // namespace pyxo::AttributeTrait
