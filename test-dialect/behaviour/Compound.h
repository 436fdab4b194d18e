#pragma once

#include <cstdint>

#include "pyxo/ir/Type.h"

namespace test {

/// Whether a `TestIntegerType` is signed.
enum class Signedness : uint32_t { Signless, Signed, Unsigned };

/// A field of a `StructType`. Several fields may have the same name.
struct FieldInfo {
  dosk::StringRef name;
  pyxo::Type type;

  friend bool operator==(const FieldInfo &, const FieldInfo &) = default;
  friend dosk::hash_code hash_value(const FieldInfo &field) {
    return dosk::hash_combine(field.name, field.type);
  }
};

inline unsigned countLevels(const FieldInfo &field) { return field.type.getLevels(); }
/// Copies the field's name into the memory of the context.
inline FieldInfo keepParameter(pyxo::StorageUniquer::StorageAllocator &allocator, FieldInfo &&field) {
  return {allocator.copyInto(field.name), field.type};
}

}  // namespace test
