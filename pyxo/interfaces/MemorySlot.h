#pragma once

#include <optional>

#include "dosk/OrderedSet.h"
#include "pyxo/ir/Value.h"

namespace pyxo {

/// A piece of memory behind a pointer.
struct MemorySlot {
  Value pointer;
  Type elementType;
};

/// A slot that can be taken apart: the type of each part by the attribute that names it.
struct DestructurableMemorySlot : MemorySlot {
  dosk::MapVector<Attribute, Type> subelementTypes;
};

/// What becomes of an operation that has done without its uses of a slot.
enum class DeletionKind { Keep, Delete };

}  // namespace pyxo
