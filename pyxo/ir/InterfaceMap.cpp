/*
 * Keeps method tables in one vector ordered by TypeID, so insertion and lookup share a binary
 * search, and frees them with the map.
 */
#include "pyxo/ir/InterfaceMap.h"

#include "dosk/Process.h"

namespace pyxo::detail {

InterfaceMap::~InterfaceMap() {
  for (Entry &entry : tables)
    std::free(entry.second);
}

void InterfaceMap::insert(TypeID interfaceID, void *table) {
  const Entry *position = findPosition(interfaceID);
  // A duplicate frees the new table, so a caller must not use its pointer afterwards.
  if (position != tables.end() && position->first == interfaceID)
    std::free(table);
  else
    tables.insert(position, Entry(interfaceID, table));
}

void InterfaceMap::requireBase(TypeID base, dosk::StringRef interfaceName, dosk::StringRef baseName) const {
  if (!lookup(base))
    dosk::report_fatal_error("attach '" + baseName.str() + "' before '" + interfaceName.str() +
                             "', which builds on it");
}

}  // namespace pyxo::detail
