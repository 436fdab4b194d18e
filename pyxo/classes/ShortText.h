#pragma once

#include "pyxo/text/AsmPrinter.h"

namespace pyxo {

/// Prints an attribute or type without prefix and mnemonic, for a place where its class is known. A class
/// with `beginsWithAnother` has a text that begins with another attribute or type, which a parser would take
/// for the whole.
template <class T>
void printShort(AsmPrinter &printer, const T &value) {
  if constexpr (requires { T::beginsWithAnother; })
    printer << value;
  else
    printer.printStrippedAttrOrType(value);
}

}  // namespace pyxo
