#pragma once

#include "pyxo/ir/Dialect.h"

namespace pyxo::cf {

/// The dialect `cf`: branches between blocks.
class PYXO_EXPORT ControlFlowDialect : public Dialect {
public:
  static constexpr dosk::StringRef getDialectNamespace() { return "cf"; }

  explicit ControlFlowDialect(PYXOContext *context);
};

}  // namespace pyxo::cf

PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::cf::ControlFlowDialect)
