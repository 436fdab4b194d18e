#pragma once

#include <string>
#include <unordered_map>

#include "pyxo/ir/DialectResources.h"

namespace pyxo::detail {

/// The handles that the keys of a file stand for. A dialect may have stored a resource under another key,
/// because the one in the file was taken.
class ResourceKeys {
public:
  void add(Dialect *dialect, dosk::StringRef key, AsmDialectResourceHandle handle) {
    handles.emplace(getFullKey(dialect, key), handle);
  }
  const AsmDialectResourceHandle *find(Dialect *dialect, dosk::StringRef key) const {
    auto found = handles.find(getFullKey(dialect, key));
    return found == handles.end() ? nullptr : &found->second;
  }

private:
  static std::string getFullKey(Dialect *dialect, dosk::StringRef key) {
    return dialect->getNamespace().str().append(1, '.').append(key);
  }

  std::unordered_map<std::string, AsmDialectResourceHandle, std::hash<dosk::StringRef>> handles;
};

}  // namespace pyxo::detail
