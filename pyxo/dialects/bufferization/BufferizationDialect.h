#pragma once

#include "pyxo/ir/Dialect.h"

namespace pyxo::bufferization {

/// The dialect of bufferization, which converts tensors to buffers in memory. The dialect has no operations;
/// its interfaces are in pyxo/interfaces.
class PYXO_EXPORT BufferizationDialect : public Dialect {
public:
  static constexpr dosk::StringRef getDialectNamespace() { return "bufferization"; }

  explicit BufferizationDialect(PYXOContext *context);
};

}  // namespace pyxo::bufferization

PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::bufferization::BufferizationDialect)
