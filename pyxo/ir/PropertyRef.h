#pragma once

#include "pyxo/ir/TypeID.h"

namespace pyxo {

/// Used as the properties class of operation classes without properties.
struct EmptyProperties {};

/// Refers to the properties of any operation. Empty if the operation has none.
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
  /// The properties as the given class; null if they have another class.
  template <class Properties>
  Properties *as() const {
    return typeID == TypeID::get<Properties>() ? static_cast<Properties *>(storage) : nullptr;
  }

private:
  TypeID typeID;
  void *storage = nullptr;
};

}  // namespace pyxo
