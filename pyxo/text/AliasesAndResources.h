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

/// The aliases and resources of a text, or of all texts in a bytecode file.
class AliasesAndResources {
public:
  /// The attribute or type that an alias stands for. `levels` is the nesting depth of its full text. `length`
  /// is the size that each use of the alias adds to the program; see ProgramSize. It is 0 if the printer also
  /// defines an alias for `value`.
  template <class Handle>
  struct Alias {
    Handle value;
    uint64_t length = 0;
    unsigned levels = 0;
  };
  NameMap<Alias<Attribute>> attributes;
  NameMap<Alias<Type>> types;
  ProgramSize size;
  /// Texts with definitions of aliases. They are stored here because the names of aliases refer to them.
  std::forward_list<std::string> definitions;

  /// `key` is the key in the text or file. If it was already in use, the dialect has stored the resource
  /// under another one.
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

/// Reads definitions of aliases for later texts. Returns false after an error.
bool parseAliases(PYXOContext *context, dosk::StringRef text, AliasesAndResources &names);

}  // namespace pyxo::detail
