#include "pyxo/ir/InterfaceMap.h"

namespace pyxo::detail {

InterfaceMap::~InterfaceMap() {
  for (Entry &entry : tables)
    std::free(entry.second);
}

void InterfaceMap::insert(TypeID interfaceID, void *table) {
  const Entry *place = findPlace(interfaceID);
  if (place != tables.end() && place->first == interfaceID)
    std::free(table);
  else
    tables.insert(place, Entry(interfaceID, table));
}

}  // namespace pyxo::detail
