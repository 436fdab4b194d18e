#pragma once

#include "pyxo/ir/Dialect.h"

namespace pyxo::func {

/// Functions and calls.
class PYXO_EXPORT FuncDialect : public Dialect {
public:
  static constexpr dosk::StringRef getDialectNamespace() { return "func"; }

  explicit FuncDialect(PYXOContext *context);
};

}  // namespace pyxo::func

PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::func::FuncDialect)
