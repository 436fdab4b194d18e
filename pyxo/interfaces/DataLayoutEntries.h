#pragma once

#include "dosk/ArrayRef.h"
#include "dosk/OrderedSet.h"
#include "pyxo/interfaces/DataLayoutEntryInterface.h"

namespace pyxo {

class StringAttr;

/// What a layout specification says of one class of types.
using DataLayoutEntryListRef = dosk::ArrayRef<DataLayoutEntryInterface>;
/// What it says of anything that is no type, by name.
using DataLayoutIdentifiedEntryMap = dosk::MapVector<StringAttr, DataLayoutEntryInterface>;

}  // namespace pyxo
