#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <type_traits>
#include <vector>

#include "dosk/Stream.h"
#include "pyxo/ir/PointerMap.h"
#include "pyxo/text/NameSet.h"
#include "pyxo/text/OpAsmDialectInterface.h"

namespace pyxo::detail {

class PrintedDocument;
class TextWriter;

/// The sources of aliases: interfaces of the attributes and types, and dialects.
class AliasSources {
public:
  explicit AliasSources(PYXOContext *context);

  /// The suggested alias. Empty if no source suggests one.
  template <class Handle>
  std::string findWish(Handle value) const;

private:
  std::vector<OpAsmDialectInterface *> dialects;
};

/// The character in front of an alias.
template <class Handle>
constexpr char aliasSign = std::is_same_v<Handle, Type> ? '!' : '#';

/// The aliases of a text, with their definitions.
///
/// An alias is defined when its attribute or type is first printed, so there are no unused definitions.
/// Definitions are written in front of the text when the text is complete. An alias is defined before its
/// first use, also if another definition uses it.
///
/// Aliases are also defined while the body of a recursive type is printed. Otherwise, if each of many types
/// contained the next one twice, the text would double with each type.
class AliasTable {
public:
  AliasTable(PYXOContext *context, PrintedDocument &document) : document(document), sources(context) {}

  /// The alias without its sign. Empty if the attribute or type is printed in full.
  ///
  /// `user` is the writer that needs the alias. While it prints the body of a recursive type, types that
  /// contain this recursive type get no alias: the alias would occur in its own definition.
  template <class Handle>
  dosk::StringRef find(Handle value, TextWriter &user);

  /// One line for each alias.
  dosk::StringRef getDefinitions() const { return definitions; }

private:
  struct Alias {
    dosk::StringRef name;
    /// Whether the definition is complete. Only then can the alias be used.
    bool isDefined = false;
    /// Whether the definition is being printed. It contains the full text, not the alias.
    bool isBeingDefined = false;
    /// While this recursive type is being printed, the alias can't be defined, because the definition would
    /// refer to the type. Null if there is no such type.
    Type blockingType = {};
  };

  /// Defines an alias, unless the definition would refer to a recursive type that is being printed. Returns
  /// the same as `find`.
  template <class Handle>
  dosk::StringRef define(Handle value, TextWriter &user);

  PrintedDocument &document;
  AliasSources sources;
  PointerMap<Alias> aliases;
  /// Recently printed attributes and types without an alias: a fast lookup for the most common case.
  std::array<const void *, 1024> nameless{};
  NameSet names{/*allowsDots=*/false};
  std::string definitions;
};

}  // namespace pyxo::detail
