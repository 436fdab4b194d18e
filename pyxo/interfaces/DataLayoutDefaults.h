#pragma once

#include <cstdint>

#include "dosk/TypeSize.h"
#include "pyxo/interfaces/DataLayoutEntries.h"
#include "pyxo/interfaces/DataLayoutSpecInterface.h"
#include "pyxo/interfaces/TargetSystemSpecInterface.h"
#include "pyxo/ir/Type.h"

// The default implementations of the data layout interfaces.

namespace pyxo {

class DataLayout;
class Operation;

namespace impl {

/// The next two functions look for a specification among the operation's discardable attributes. They return
/// null if there is none.
PYXO_EXPORT DataLayoutSpecInterface getDataLayoutSpec(Operation *op);
PYXO_EXPORT TargetSystemSpecInterface getTargetSystemSpec(Operation *op);
PYXO_EXPORT dosk::LogicalResult verifyHasDefaultDLTIDataLayoutTrait(Operation *op);

}  // namespace impl

namespace detail {

/// Divides, and rounds up. The result is scalable if `size` is.
PYXO_EXPORT dosk::TypeSize divideCeil(dosk::TypeSize size, uint64_t divisor);

PYXO_EXPORT dosk::TypeSize getDefaultTypeSizeInBits(Type type, const DataLayout &layout,
                                                    DataLayoutEntryListRef entries);
PYXO_EXPORT uint64_t getDefaultABIAlignment(Type type, const DataLayout &layout,
                                            DataLayoutEntryListRef entries);
PYXO_EXPORT uint64_t getDefaultPreferredAlignment(Type type, const DataLayout &layout,
                                                  DataLayoutEntryListRef entries);
PYXO_EXPORT std::optional<uint64_t> getDefaultIndexBitwidth(Type type, const DataLayout &layout,
                                                            DataLayoutEntryListRef entries);

// Each function returns one property of the layout. `entry` is the entry for this property in the layout
// specification, or null if there is none.

PYXO_EXPORT Attribute getDefaultEndianness(DataLayoutEntryInterface entry);
PYXO_EXPORT Attribute getDefaultMemorySpace(DataLayoutEntryInterface entry);
PYXO_EXPORT Attribute getDefaultAllocaMemorySpace(DataLayoutEntryInterface entry);
PYXO_EXPORT Attribute getDefaultManglingMode(DataLayoutEntryInterface entry);
PYXO_EXPORT Attribute getDefaultProgramMemorySpace(DataLayoutEntryInterface entry);
PYXO_EXPORT Attribute getDefaultGlobalMemorySpace(DataLayoutEntryInterface entry);
PYXO_EXPORT uint64_t getDefaultStackAlignment(DataLayoutEntryInterface entry);
PYXO_EXPORT Attribute getDefaultFunctionPointerAlignment(DataLayoutEntryInterface entry);
PYXO_EXPORT Attribute getDefaultLegalIntWidths(DataLayoutEntryInterface entry);
PYXO_EXPORT Attribute getDevicePropertyValue(DataLayoutEntryInterface entry);

}  // namespace detail

}  // namespace pyxo
