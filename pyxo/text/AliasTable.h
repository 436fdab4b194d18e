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

/// Those who want aliases for attributes and types: the values themselves, and dialects.
class AliasSources {
public:
  explicit AliasSources(PYXOContext *context);

  /// What they would like a value to be called; empty when it has no alias.
  template <class ValueT>
  std::string findWish(ValueT value) const;

private:
  std::vector<OpAsmDialectInterface *> dialects;
};

/// The names that stand for attributes and types in a text, with their definitions.
///
/// Each value is judged when it is first printed, so only aliases that somebody uses are defined; the
/// definitions are put in front of the text when it is complete. The definition of a value is written before
/// it is used, also in other definitions, since it is complete before the value that met it goes on printing.
class AliasTable {
public:
  AliasTable(PYXOContext *context, PrintedDocument &document) : document(document), sources(context) {}

  /// The alias with its sign, as `#name` or `!name`; empty when the value prints in full.
  ///
  /// What leads back to types whose bodies `user` is writing is not defined there: a definition stands alone,
  /// and would have to repeat the types around it, which then repeat each other.
  dosk::StringRef find(Attribute attribute, TextWriter &user) { return findAlias(attribute, '#', user); }
  dosk::StringRef find(Type type, TextWriter &user) { return findAlias(type, '!', user); }

  /// One line for each alias, each before its first use.
  dosk::StringRef getDefinitions() const { return definitions; }

private:
  /// Index of a value whose definition is being written: there it prints in full.
  static constexpr uint32_t none = 0;

  template <class ValueT>
  dosk::StringRef findAlias(ValueT value, char sign, TextWriter &user);

  PrintedDocument &document;
  AliasSources sources;
  PointerMap<uint32_t> indices;
  /// The values met last for which nobody wants an alias, which are most values of most programs.
  std::array<const void *, 1024> nameless{};
  /// Values that have no definition as long as the body of a type is being written that they lead back to.
  std::unordered_map<const void *, const void *> leadingOut;
  NameSet names{/*allowsDots=*/false};
  std::deque<std::string> aliases{std::string()};
  std::string definitions;
};

}  // namespace pyxo::detail
