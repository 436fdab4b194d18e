#include "pyxo/ir/InterfaceMap.h"

#include <algorithm>

namespace pyxo::detail {

InterfaceMap::~InterfaceMap() {
  for (Entry &entry : tables)
    std::free(entry.second);
}

void InterfaceMap::insert(TypeID interfaceID, void *table) {
  Entry *place = std::lower_bound(tables.begin(), tables.end(), interfaceID,
                                  [](const Entry &entry, TypeID id) { return entry.first < id; });
  if (place != tables.end() && place->first == interfaceID)
    std::free(table);
  else
    tables.insert(place, Entry(interfaceID, table));
}

}  // namespace pyxo::detail
