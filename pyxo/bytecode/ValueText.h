#pragma once

#include <string>
#include <unordered_map>

#include "dosk/OrderedSet.h"
#include "pyxo/ir/DialectResources.h"

// Attributes and types without a record of their own travel as their full text.

namespace pyxo::detail {

using ReferencedResources = dosk::SetVector<AsmDialectResourceHandle>;

/// The handles that the keys of a file stand for, by dialect and key.
class ResourceKeys {
public:
  void add(Dialect *dialect, dosk::StringRef key, AsmDialectResourceHandle handle) {
    handles.emplace(makeKey(dialect, key), handle);
  }
  const AsmDialectResourceHandle *find(Dialect *dialect, dosk::StringRef key) const {
    auto found = handles.find(makeKey(dialect, key));
    return found == handles.end() ? nullptr : &found->second;
  }

private:
  static std::string makeKey(Dialect *dialect, dosk::StringRef key) {
    return (dialect->getNamespace().str() + ' ').append(key);
  }

  std::unordered_map<std::string, AsmDialectResourceHandle> handles;
};

/// Adds the resources that the text names.
std::string printValueText(Attribute value, ReferencedResources &resources);
std::string printValueText(Type value, ReferencedResources &resources);

/// Null after an error, which has been reported.
void parseValueText(PYXOContext *context, dosk::StringRef text, const ResourceKeys &keys, Attribute &value);
void parseValueText(PYXOContext *context, dosk::StringRef text, const ResourceKeys &keys, Type &value);

}  // namespace pyxo::detail
