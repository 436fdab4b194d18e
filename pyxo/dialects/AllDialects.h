#pragma once

#include "pyxo/ir/DialectRegistry.h"

namespace pyxo {

/// Registers all dialects of the framework.
PYXO_EXPORT void registerAllDialects(DialectRegistry &registry);

}  // namespace pyxo
