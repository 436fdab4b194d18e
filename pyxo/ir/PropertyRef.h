#pragma once

#include "pyxo/ir/TypeID.h"

namespace pyxo {

/// What operation classes without properties of their own name as their properties.
struct EmptyProperties {};

/// The properties of an operation of any class; empty when there are none.
class PropertyRef {
public:
  PropertyRef() = default;
  PropertyRef(std::nullptr_t) {}
  PropertyRef(TypeID typeID, void *storage) : typeID(typeID), storage(storage) {}
  template <class Properties>
  static PropertyRef of(Properties &properties) {
    return PropertyRef(TypeID::get<Properties>(), &properties);
  }

  explicit operator bool() const { return storage != nullptr; }
  TypeID getTypeID() const { return typeID; }
  void *getStorage() const { return storage; }
  /// The properties as those of one class, or null when they are of another.
  template <class Properties>
  Properties *as() const {
    return typeID == TypeID::get<Properties>() ? static_cast<Properties *>(storage) : nullptr;
  }

private:
  TypeID typeID;
  void *storage = nullptr;
};

}  // namespace pyxo
