#pragma once

#include <cstdint>
#include <optional>

#include "dosk/StringRef.h"
#include "pyxo/Export.h"

namespace pyxo::utils {

/// What a loop does from one step to the next.
enum class IteratorType : uint32_t {
  /// No step depends on another.
  parallel,
  /// Each step adds to what the one before has left.
  reduction,
};

PYXO_EXPORT dosk::StringRef stringifyIteratorType(IteratorType type);
/// Nothing for a word that names none.
PYXO_EXPORT std::optional<IteratorType> symbolizeIteratorType(dosk::StringRef text);

}  // namespace pyxo::utils
