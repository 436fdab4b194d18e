#pragma once

#include "pyxo/ir/Dialect.h"

namespace pyxo::bufferization {

/// Puts tensors into memory. Its interfaces are in pyxo/interfaces; it has no operations of its own.
class PYXO_EXPORT BufferizationDialect : public Dialect {
public:
  static constexpr dosk::StringRef getDialectNamespace() { return "bufferization"; }

  explicit BufferizationDialect(PYXOContext *context);
};

}  // namespace pyxo::bufferization

PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::bufferization::BufferizationDialect)
