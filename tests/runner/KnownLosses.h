#pragma once

#include "dosk/StringRef.h"

namespace pyxo::tests {

/// The parts of an operation, attribute or type that its text deliberately omits.
enum class Loss {
  DiscardableAttributes,
  InherentAttributes,
  /// Lists without elements. The parser rejects their text.
  EmptyLists,
  /// Other parts. The parser may even reject the text.
  Parts,
};

bool isMeantToLose(dosk::StringRef name, Loss loss);

}  // namespace pyxo::tests
