#pragma once

#include "pyxo/text/AsmPrinter.h"

// The text of the attributes and types that belong to the framework itself. Theirs has no prefix.

namespace pyxo::detail {

void printBuiltinType(Type type, AsmPrinter &printer);
/// Without the " : " and type that follows some of them.
void printBuiltinAttribute(Attribute attribute, AsmPrinter &printer);

}  // namespace pyxo::detail
