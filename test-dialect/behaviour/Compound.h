#pragma once

#include <cstdint>

#include "pyxo/ir/Type.h"

namespace test {

/// How a `TestIntegerType` reads its bits.
enum class Signedness : uint32_t { Signless, Signed, Unsigned };

/// A field of a `StructType`. Names need not differ.
struct FieldInfo {
  dosk::StringRef name;
  pyxo::Type type;

  friend bool operator==(const FieldInfo &, const FieldInfo &) = default;
  friend dosk::hash_code hash_value(const FieldInfo &field) {
    return dosk::hash_combine(field.name, field.type);
  }
};

inline unsigned countLevels(const FieldInfo &field) { return field.type.getLevels(); }
/// A type keeps the names of its fields, too.
inline FieldInfo keepParameter(pyxo::StorageUniquer::StorageAllocator &allocator, FieldInfo &&field) {
  return {allocator.copyInto(field.name), field.type};
}

}  // namespace test
