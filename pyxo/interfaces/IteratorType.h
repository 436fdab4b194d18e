#pragma once

#include <cstdint>
#include <optional>

#include "dosk/StringRef.h"
#include "pyxo/Export.h"

namespace pyxo::utils {

/// How the iterations of a loop depend on each other.
enum class IteratorType : uint32_t {
  /// No iteration depends on another one.
  parallel,
  /// Each iteration combines its result with that of the previous one.
  reduction,
};

PYXO_EXPORT dosk::StringRef stringifyIteratorType(IteratorType type);
/// Finds the iterator type with this name. Returns nothing if the name is unknown.
PYXO_EXPORT std::optional<IteratorType> symbolizeIteratorType(dosk::StringRef text);

}  // namespace pyxo::utils
