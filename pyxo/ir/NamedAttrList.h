#pragma once

#include "pyxo/ir/BuiltinAttributes.h"

namespace pyxo {

/// Collects named attributes before they become a dictionary. Only sorts them when necessary.
class PYXO_EXPORT NamedAttrList {
public:
  using iterator = NamedAttribute *;
  using const_iterator = const NamedAttribute *;

  NamedAttrList() = default;
  NamedAttrList(DictionaryAttr dictionary) { assign(dictionary); }
  NamedAttrList(dosk::ArrayRef<NamedAttribute> entries) { assign(entries); }

  bool empty() const { return entries.empty(); }
  size_t size() const { return entries.size(); }
  iterator begin() { return entries.begin(); }
  iterator end() { return entries.end(); }
  const_iterator begin() const { return entries.begin(); }
  const_iterator end() const { return entries.end(); }
  operator dosk::ArrayRef<NamedAttribute>() const { return entries; }

  /// Adds an entry, even if the list already has one with the same name.
  void append(StringAttr name, Attribute value) { push_back(NamedAttribute(name, value)); }
  void append(dosk::StringRef name, Attribute value) {
    append(StringAttr::get(value.getContext(), name), value);
  }
  void append(dosk::ArrayRef<NamedAttribute> more) {
    for (NamedAttribute entry : more)
      push_back(entry);
  }
  void push_back(NamedAttribute entry) {
    isSorted = isSorted && (entries.empty() || entries.back() < entry);
    entries.push_back(entry);
  }
  void assign(dosk::ArrayRef<NamedAttribute> newEntries) {
    entries.clear();
    isSorted = true;
    append(newEntries);
  }
  void assign(DictionaryAttr newDictionary) {
    entries.assign(newDictionary.getValue());
    isSorted = true;
  }

  Attribute get(dosk::StringRef name) const;
  /// Replaces the attribute with this name, or adds an entry. Returns the old attribute, or null.
  Attribute set(StringAttr name, Attribute value);
  Attribute set(dosk::StringRef name, Attribute value) {
    return set(StringAttr::get(value.getContext(), name), value);
  }
  /// Removes the entry with this name. Returns its attribute, or null.
  Attribute erase(dosk::StringRef name);
  Attribute erase(StringAttr name) { return erase(name.getValue()); }
  /// An entry whose name occurs more than once, if there is one.
  std::optional<NamedAttribute> findDuplicate() const;

  /// The entries as a dictionary, which may be empty, but is never null.
  DictionaryAttr getDictionary(PYXOContext *context) const;

private:
  dosk::SmallVector<NamedAttribute, 4> entries;
  bool isSorted = true;
};

}  // namespace pyxo
