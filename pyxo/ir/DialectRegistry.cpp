/*
 * Keeps functions that create dialects under the dialects' names, without calling them here.
 */
#include "pyxo/ir/DialectRegistry.h"

namespace pyxo {

void DialectRegistry::insert(TypeID typeID, dosk::StringRef name, DialectAllocatorFunction allocate) {
  // Leaves an existing entry unchanged, so the first function recorded for a name stays.
  entries.emplace(name.str(), std::make_pair(typeID, std::move(allocate)));
}

DialectAllocatorFunction DialectRegistry::getDialectAllocator(dosk::StringRef name) const {
  auto found = entries.find(name);
  return found == entries.end() ? DialectAllocatorFunction() : found->second.second;
}

void DialectRegistry::appendTo(DialectRegistry &destination) const {
  // Entries already in the destination win here too.
  destination.entries.insert(entries.begin(), entries.end());
}

std::vector<dosk::StringRef> DialectRegistry::getDialectNames() const {
  std::vector<dosk::StringRef> names;
  for (const auto &[name, entry] : entries)
    names.push_back(name);
  return names;
}

}  // namespace pyxo
