#pragma once

#include "dosk/Stream.h"
#include "pyxo/Export.h"

// Prints IR as text. To print a single attribute or type, call its `print(stream)`: it uses no aliases, so
// that the text can be read on its own.

namespace pyxo {

class Operation;

struct PrintOptions {
  /// Prints every operation in generic form.
  bool genericForm = false;
  /// Prints the location of every operation.
  bool locations = false;
  /// Says that the operation has just been verified. Otherwise, the printer verifies it: an invalid operation
  /// is printed in generic form, since the code for its own form may rely on the verifier.
  bool isVerified = false;
};

/// Prints the operation, the aliases and resources that it uses, and a line feed.
PYXO_EXPORT void printOperation(Operation *op, dosk::raw_ostream &stream, const PrintOptions &options = {});

}  // namespace pyxo
