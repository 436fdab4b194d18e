#pragma once

#include <deque>
#include <string>
#include <vector>

#include "dosk/Stream.h"
#include "pyxo/ir/PointerMap.h"
#include "pyxo/text/NameSet.h"
#include "pyxo/text/OpAsmDialectInterface.h"

namespace pyxo::detail {

class PrintedDocument;

/// The names that stand for attributes and types in a text, with their definitions.
///
/// Each value is judged when it is first printed, so only aliases that somebody uses are defined; the
/// definitions are put in front of the text when it is complete. The definition of a value is written before
/// it is used, also in other definitions, since it is complete before the value that met it goes on printing.
class AliasTable {
public:
  AliasTable(PYXOContext *context, PrintedDocument &document);

  /// The alias with its sign, as `#name` or `!name`; empty when the value prints in full.
  ///
  /// Within the body of a type that contains itself nothing new is defined: a definition stands alone, and
  /// would have to repeat the types around it, which then repeat each other.
  dosk::StringRef find(Attribute attribute, bool mayDefine) { return findAlias(attribute, '#', mayDefine); }
  dosk::StringRef find(Type type, bool mayDefine) { return findAlias(type, '!', mayDefine); }

  /// One line for each alias, each before its first use.
  dosk::StringRef getDefinitions() const { return definitions; }

private:
  /// Index of a value without an alias, and of one whose definition is being written: there it prints in
  /// full.
  static constexpr uint32_t none = 0;

  template <class ValueT>
  dosk::StringRef findAlias(ValueT value, char sign, bool mayDefine);
  template <class ValueT>
  std::string askForAlias(ValueT value) const;

  PrintedDocument &document;
  std::vector<OpAsmDialectInterface *> sources;
  PointerMap<uint32_t> indices;
  NameSet names{/*allowsDots=*/false};
  std::deque<std::string> aliases{std::string()};
  std::string definitions;
};

}  // namespace pyxo::detail
