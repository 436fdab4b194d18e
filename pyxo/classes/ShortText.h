#pragma once

#include "pyxo/text/AsmPrinter.h"

namespace pyxo {

/// Prints an attribute or type without prefix and mnemonic. Called where the parser knows the class. With
/// `beginsWithAnother`, the short text would begin with another attribute or type, as in `i32 x 4`. The
/// parser would stop after `i32`, so this prints the full text.
template <class T>
void printShort(AsmPrinter &printer, const T &value) {
  if constexpr (requires { T::beginsWithAnother; })
    printer << value;
  else
    printer.printStrippedAttrOrType(value);
}

}  // namespace pyxo
