#pragma once

#include "pyxo/Export.h"

namespace pyxo {

/// Registers the passes "canonicalize" and "inline".
PYXO_EXPORT void registerTransformPasses();

}  // namespace pyxo
