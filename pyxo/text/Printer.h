#pragma once

#include "dosk/Stream.h"
#include "pyxo/Export.h"

// How hosts turn IR into text. A single attribute or type is written by its own `print(stream)`: in full,
// without aliases, so that the text can be read on its own.

namespace pyxo {

class Operation;

struct PrintOptions {
  /// Every operation in generic form.
  bool genericForm = false;
  /// A location after every operation.
  bool locations = false;
  /// The caller has just verified the operation. Otherwise the printer does it, since the own forms of
  /// operations may rely on what their verifiers promise; what does not verify prints in generic form.
  bool isVerified = false;
};

/// Writes the operation with the aliases and resources that it uses, and a line feed.
PYXO_EXPORT void printOperation(Operation *op, dosk::raw_ostream &stream, const PrintOptions &options = {});

}  // namespace pyxo
