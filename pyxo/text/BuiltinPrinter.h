#pragma once

#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/text/AsmPrinter.h"

// The text of the framework's own attributes and types, which have no prefix.

namespace pyxo::detail {

void printBuiltinType(Type type, AsmPrinter &printer);
/// Doesn't print the " : " and the type that follow some attributes.
void printBuiltinAttribute(Attribute attribute, AsmPrinter &printer);

/// Prints the entries of a dictionary between `before` and `after`. If all entries are elided, prints
/// nothing. If `spellsLoneUnit`, prints `{name = unit}` instead of `{name}`, which could also be a region.
void printEntries(AsmPrinter &printer, dosk::StringRef before, dosk::ArrayRef<NamedAttribute> attributes,
                  dosk::ArrayRef<dosk::StringRef> elidedNames, dosk::StringRef after,
                  bool spellsLoneUnit = false);

}  // namespace pyxo::detail
