#pragma once

#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/text/AsmPrinter.h"

// The text of the attributes and types that belong to the framework itself. Theirs has no prefix.

namespace pyxo::detail {

void printBuiltinType(Type type, AsmPrinter &printer);
/// Without the " : " and type that follows some of them.
void printBuiltinAttribute(Attribute attribute, AsmPrinter &printer);

/// The entries of a dictionary between `before` and `after`, or nothing at all when every entry is elided.
void printEntries(AsmPrinter &printer, dosk::StringRef before, dosk::ArrayRef<NamedAttribute> attributes,
                  dosk::ArrayRef<dosk::StringRef> elidedNames, dosk::StringRef after,
                  bool spellsLoneUnit = false);

}  // namespace pyxo::detail
