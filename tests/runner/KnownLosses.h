#pragma once

#include "dosk/StringRef.h"

namespace pyxo::tests {

/// What texts of a class are meant to leave out or to change.
enum class Loss {
  /// Attributes that others have added.
  AddedAttributes,
  /// Some of its own.
  OwnAttributes,
  /// Some of what it is made of, so that its text may not even read back.
  Parts,
};

bool isMeantToLose(dosk::StringRef name, Loss loss);

}  // namespace pyxo::tests
