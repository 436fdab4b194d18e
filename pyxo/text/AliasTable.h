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
  template <class ValueT>
  std::string findWish(ValueT value) const;

private:
  std::vector<OpAsmDialectInterface *> dialects;
};

/// The character in front of an alias.
template <class ValueT>
constexpr char aliasSign = std::is_same_v<ValueT, Type> ? '!' : '#';

/// The aliases of a text, with their definitions.
///
/// An alias is defined when its attribute or type is first printed, so there are no unused definitions.
/// Definitions are written in front of the text when the text is complete. An alias is defined before its
/// first use, also if another definition uses it.
///
/// Aliases are also defined inside recursive types. Otherwise, the text of types that name each other twice
/// would grow exponentially.
class AliasTable {
public:
  AliasTable(PYXOContext *context, PrintedDocument &document) : document(document), sources(context) {}

  /// The alias without its sign. Empty if the attribute or type is printed in full.
  ///
  /// `user` is the writer that needs the alias. While it prints the body of a recursive type, types that
  /// contain this recursive type get no alias: the alias would occur in its own definition.
  template <class ValueT>
  dosk::StringRef find(ValueT value, TextWriter &user);

  /// One line for each alias.
  dosk::StringRef getDefinitions() const { return definitions; }

private:
  struct Alias {
    dosk::StringRef name;
    /// False until the definition is complete.
    bool isDefined = false;
    /// While this recursive type is being printed, the alias can't be defined, because the definition would
    /// refer to the type. Null while the definition is being printed outside of recursive types.
    Type blockingType = {};
  };

  /// Defines an alias, unless the definition would refer to a recursive type that is being printed. Returns
  /// the same as `find`.
  template <class ValueT>
  dosk::StringRef define(ValueT value, TextWriter &user);

  PrintedDocument &document;
  AliasSources sources;
  PointerMap<Alias> aliases;
  /// Recently printed attributes and types without an alias: a fast lookup for the most common case.
  std::array<const void *, 1024> nameless{};
  NameSet names{/*allowsDots=*/false};
  std::string definitions;
};

}  // namespace pyxo::detail
