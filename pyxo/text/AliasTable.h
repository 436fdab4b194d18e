#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <string>
#include <unordered_map>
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

/// The aliases of a text, with their definitions.
///
/// An alias is defined when its attribute or type is first printed, so there are no unused definitions.
/// Definitions are written in front of the text when the text is complete. An alias is defined before its
/// first use, also if another definition uses it.
class AliasTable {
public:
  AliasTable(PYXOContext *context, PrintedDocument &document) : document(document), sources(context) {}

  /// The alias with its prefix, as in `#name` or `!name`. Empty if the attribute or type is printed in full.
  ///
  /// `user` is the writer that needs the alias. While it prints the body of a recursive type, types that
  /// contain this recursive type get no alias: the alias would occur in its own definition.
  dosk::StringRef find(Attribute attribute, TextWriter &user) { return findAlias(attribute, '#', user); }
  dosk::StringRef find(Type type, TextWriter &user) { return findAlias(type, '!', user); }

  /// One line for each alias.
  dosk::StringRef getDefinitions() const { return definitions; }

private:
  /// The index for an attribute or type without an alias, or whose alias is just being defined.
  static constexpr uint32_t none = 0;

  template <class ValueT>
  dosk::StringRef findAlias(ValueT value, char sign, TextWriter &user);

  PrintedDocument &document;
  AliasSources sources;
  PointerMap<uint32_t> indices;
  /// Recently printed attributes and types without an alias: a fast lookup for the most common case.
  std::array<const void *, 1024> nameless{};
  /// Types that refer to a recursive type which is being printed. They have no alias until its body is
  /// complete.
  std::unordered_map<const void *, const void *> leadingOut;
  NameSet names{/*allowsDots=*/false};
  std::deque<std::string> aliases{std::string()};
  std::string definitions;
};

}  // namespace pyxo::detail
