/*
 * Connects the handle templates to the context, which owns one table of class records for
 * attributes, another for types, and a single uniquer for both. The handle type selects the table
 * by overload, and the TypeID finds the record in it. A class's record must be in its table before
 * storages are created, since each storage is linked to its record.
 */
#include "pyxo/ir/UniquedHandle.h"

#include "dosk/Process.h"
#include "pyxo/ir/ContextImpl.h"

namespace pyxo::detail {

namespace {

auto &getClasses(PYXOContext *context, std::type_identity<Attribute>) {
  return context->getImpl().attributeClasses;
}
auto &getClasses(PYXOContext *context, std::type_identity<Type>) { return context->getImpl().typeClasses; }

}  // namespace

// `walk` and `replace` may be null. Then a walk visits nothing, and a replacement returns the
// value unchanged.
template <class Handle>
AbstractClass<Handle>::AbstractClass(Dialect &dialect, InterfaceMap &&interfaces, HasTraitFn hasTraitFn,
                                     WalkFn walk, ReplaceFn replace, TypeID typeID, dosk::StringRef name)
    : typeID(typeID),
      context(dialect.getContext()),
      dialect(&dialect),
      interfaces(std::move(interfaces)),
      hasTraitFn(hasTraitFn),
      walk(walk),
      replace(replace),
      name(name) {}

template <class Handle>
AbstractClass<Handle> *AbstractClass<Handle>::lookupMutable(TypeID typeID, PYXOContext *context) {
  auto *found = getClasses(context, std::type_identity<Handle>()).find(typeID.getAsOpaquePointer());
  // `lookup` dereferences this result, so it needs a registered class. `HandleUniquer::get` tests
  // for null and ends in `reportUnknownClass`.
  return found ? found->get() : nullptr;
}

void reportUnknownClass(dosk::StringRef name) {
  dosk::report_fatal_error("no loaded dialect has added the class of '" + name.str() +
                           "' by addAttributes or addTypes");
}

template <class Handle>
bool UniquedHandle<Handle>::hasPromiseOrImplementsInterface(TypeID interfaceID) const {
  // A promise alone is enough, so true doesn't mean that `getInterface` already finds an
  // implementation.
  return dialect_extension_detail::hasPromisedInterface(getDialect(), getTypeID(), interfaceID) ||
         getAbstractClass().getInterface(interfaceID) != nullptr;
}

template <class Handle>
StorageUniquer &HandleUniquer<Handle>::getUniquer(PYXOContext *context) {
  return context->getImpl().uniquer;
}

template <class Handle>
void HandleUniquer<Handle>::noteDeepNesting(PYXOContext *context) {
  // One flag covers attributes and types, and nothing here clears it again.
  context->getImpl().hasDeepNesting = true;
}

// The handle classes themselves are not exported, so each function must be exported here.
#define PYXO_INSTANTIATE(HANDLE)                                                                            \
  template PYXO_EXPORT AbstractClass<HANDLE> *AbstractClass<HANDLE>::lookupMutable(TypeID, PYXOContext *);  \
  template PYXO_EXPORT AbstractClass<HANDLE>::AbstractClass(Dialect &, InterfaceMap &&, HasTraitFn, WalkFn, \
                                                            ReplaceFn, TypeID, dosk::StringRef);            \
  template PYXO_EXPORT bool UniquedHandle<HANDLE>::hasPromiseOrImplementsInterface(TypeID) const;           \
  template PYXO_EXPORT StorageUniquer &HandleUniquer<HANDLE>::getUniquer(PYXOContext *);                    \
  template PYXO_EXPORT void HandleUniquer<HANDLE>::noteDeepNesting(PYXOContext *);

// The template bodies are only visible here, so a further kind of handle would need its own line
// and a `getClasses` overload.
PYXO_INSTANTIATE(Attribute)
PYXO_INSTANTIATE(Type)

}  // namespace pyxo::detail
