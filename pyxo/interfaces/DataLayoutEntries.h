#pragma once

#include "dosk/ArrayRef.h"
#include "dosk/OrderedSet.h"
#include "pyxo/interfaces/DataLayoutEntryInterface.h"

namespace pyxo {

class StringAttr;

/// The entries of a layout specification for one class of types.
using DataLayoutEntryListRef = dosk::ArrayRef<DataLayoutEntryInterface>;
/// Maps each name to its entry. Contains only entries whose key is a name, not a type.
using DataLayoutIdentifiedEntryMap = dosk::MapVector<StringAttr, DataLayoutEntryInterface>;

}  // namespace pyxo
