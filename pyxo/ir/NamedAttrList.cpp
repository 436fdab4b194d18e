/*
 * Looks entries up by a linear search over their names and defers sorting until a duplicate check
 * or a dictionary needs it. The isSorted flag means strictly ascending names, which lets both skip
 * the sort.
 */
#include "pyxo/ir/NamedAttrList.h"

#include <algorithm>

namespace pyxo {

Attribute NamedAttrList::get(dosk::StringRef name) const {
  for (const NamedAttribute &entry : entries)
    if (entry.getName().getValue() == name)
      return entry.getValue();
  return Attribute();
}

Attribute NamedAttrList::set(StringAttr name, Attribute value) {
  for (NamedAttribute &entry : entries) {
    if (entry.getName().getValue() != name.getValue())
      continue;
    Attribute old = entry.getValue();
    // Only the value changes, so the order of names and isSorted stay valid.
    entry.setValue(value);
    return old;
  }
  append(name, value);
  return Attribute();
}

Attribute NamedAttrList::erase(dosk::StringRef name) {
  for (NamedAttribute &entry : entries) {
    if (entry.getName().getValue() != name)
      continue;
    Attribute old = entry.getValue();
    // This shifts the later entries, so the loop must not continue. Their order is kept.
    entries.erase(&entry);
    return old;
  }
  return Attribute();
}

std::optional<NamedAttribute> NamedAttrList::findDuplicate() const {
  // Each name is greater than the one before, so no name occurs twice.
  if (isSorted)
    return std::nullopt;
  dosk::SmallVector<NamedAttribute, 8> sorted(begin(), end());
  // Stable, so the later duplicate is returned: b=1, a=2, b=3 becomes a=2, b=1, b=3 and yields
  // b=3.
  std::stable_sort(sorted.begin(), sorted.end());
  auto found = std::adjacent_find(sorted.begin(), sorted.end(),
                                  [](const NamedAttribute &left, const NamedAttribute &right) {
                                    return left.getName().getValue() == right.getName().getValue();
                                  });
  if (found == sorted.end())
    return std::nullopt;
  return found[1];
}

DictionaryAttr NamedAttrList::getDictionary(PYXOContext *context) const {
  return isSorted ? DictionaryAttr::getWithSorted(context, entries) : DictionaryAttr::get(context, entries);
}

}  // namespace pyxo
