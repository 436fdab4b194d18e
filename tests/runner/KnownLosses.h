#pragma once

#include "dosk/StringRef.h"

namespace pyxo::tests {

/// What the text of a class loses on purpose.
enum class Loss {
  /// Discardable attributes.
  AddedAttributes,
  /// Inherent attributes.
  OwnAttributes,
  /// Other parts. The text may even be unreadable.
  Parts,
};

bool isMeantToLose(dosk::StringRef name, Loss loss);

}  // namespace pyxo::tests
