#pragma once

#include <forward_list>
#include <string>
#include <unordered_map>

#include "pyxo/ir/Attribute.h"
#include "pyxo/ir/DialectResources.h"
#include "pyxo/ir/Type.h"
#include "pyxo/text/NameMap.h"
#include "pyxo/text/ProgramSize.h"

namespace pyxo::detail {

/// What names stand for in a text, or in all the texts of a bytecode file.
class AliasesAndResources {
public:
  /// What an alias stands for, and how much longer and deeper that makes the text where it is printed.
  /// Aliases can use each other, so that a few lines stand for more than any memory holds.
  template <class Handle>
  struct Alias {
    Handle value;
    uint64_t length = 0;
    unsigned levels = 0;
  };
  NameMap<Alias<Attribute>> attributes;
  NameMap<Alias<Type>> types;
  ProgramSize size;
  /// Texts that define aliases and would be gone otherwise.
  std::forward_list<std::string> definitions;

  /// The dialect may have stored the resource under another key, because the one in the file was taken.
  void addResource(Dialect *dialect, dosk::StringRef key, AsmDialectResourceHandle handle) {
    resources.emplace(getFullKey(dialect, key), handle);
  }
  const AsmDialectResourceHandle *findResource(Dialect *dialect, dosk::StringRef key) const {
    auto found = resources.find(getFullKey(dialect, key));
    return found == resources.end() ? nullptr : &found->second;
  }

private:
  static std::string getFullKey(Dialect *dialect, dosk::StringRef key) {
    return dialect->getNamespace().str().append(1, '.').append(key);
  }

  std::unordered_map<std::string, AsmDialectResourceHandle, std::hash<dosk::StringRef>> resources;
};

/// Reads definitions of aliases for the texts that come later. False after an error.
bool parseAliases(PYXOContext *context, dosk::StringRef text, AliasesAndResources &names);

}  // namespace pyxo::detail
