#pragma once

#include "dosk/ArrayRef.h"
#include "dosk/OrderedSet.h"
#include "pyxo/interfaces/DataLayoutEntryInterface.h"

namespace pyxo {

class StringAttr;

/// The entries of a layout specification for one class of types.
using DataLayoutEntryListRef = dosk::ArrayRef<DataLayoutEntryInterface>;
/// The entries that are identified by a name instead of a type.
using DataLayoutIdentifiedEntryMap = dosk::MapVector<StringAttr, DataLayoutEntryInterface>;

}  // namespace pyxo
