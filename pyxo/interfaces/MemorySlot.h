#pragma once

#include <optional>

#include "dosk/OrderedSet.h"
#include "pyxo/ir/Value.h"

namespace pyxo {

/// A piece of memory that a pointer points to.
struct MemorySlot {
  Value pointer;
  Type elementType;
};

/// A slot that can be split into parts. Each part is identified by an attribute and has a type.
struct DestructurableMemorySlot : MemorySlot {
  dosk::MapVector<Attribute, Type> subelementTypes;
};

/// Whether an operation is erased after its uses of a slot have been removed.
enum class DeletionKind { Keep, Delete };

}  // namespace pyxo
