#pragma once

#include "pyxo/ir/DialectRegistry.h"

namespace pyxo {

/// Records every dialect of the framework.
PYXO_EXPORT void registerAllDialects(DialectRegistry &registry);

}  // namespace pyxo
