#pragma once

#include <cstdint>

#include "dosk/TypeSize.h"
#include "pyxo/interfaces/DataLayoutEntries.h"
#include "pyxo/interfaces/DataLayoutSpecInterface.h"
#include "pyxo/interfaces/TargetSystemSpecInterface.h"
#include "pyxo/ir/Type.h"

// The default layout of types.

namespace pyxo {

class DataLayout;
class Operation;

namespace impl {

/// The specification that is attached to the operation as an attribute. Null if there is none.
PYXO_EXPORT DataLayoutSpecInterface getDataLayoutSpec(Operation *op);
PYXO_EXPORT TargetSystemSpecInterface getTargetSystemSpec(Operation *op);
PYXO_EXPORT dosk::LogicalResult verifyHasDefaultDLTIDataLayoutTrait(Operation *op);

}  // namespace impl

namespace detail {

/// Rounds up. The result is scalable if `size` is.
PYXO_EXPORT dosk::TypeSize divideCeil(dosk::TypeSize size, uint64_t divisor);

PYXO_EXPORT dosk::TypeSize getDefaultTypeSizeInBits(Type type, const DataLayout &layout,
                                                    DataLayoutEntryListRef entries);
PYXO_EXPORT uint64_t getDefaultABIAlignment(Type type, const DataLayout &layout,
                                            DataLayoutEntryListRef entries);
PYXO_EXPORT uint64_t getDefaultPreferredAlignment(Type type, const DataLayout &layout,
                                                  DataLayoutEntryListRef entries);
PYXO_EXPORT std::optional<uint64_t> getDefaultIndexBitwidth(Type type, const DataLayout &layout,
                                                            DataLayoutEntryListRef entries);

// `entry` is the entry of the layout specification for the requested property. Null if there is none.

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
