#pragma once

#include "pyxo/text/AsmPrinter.h"

namespace pyxo {

/// Prints an attribute or type without prefix and mnemonic. Called where the parser knows the class. If the
/// class has `beginsWithAnother`, prints the full text: the short text begins with another attribute or type,
/// and the parser would read only that one.
template <class T>
void printShort(AsmPrinter &printer, const T &value) {
  if constexpr (requires { T::beginsWithAnother; })
    printer << value;
  else
    printer.printStrippedAttrOrType(value);
}

}  // namespace pyxo
