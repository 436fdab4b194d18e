#pragma once

#include "pyxo/ir/Dialect.h"

namespace pyxo::linalg {

/// Contains only `linalg.yield`, the terminator of computations on the elements of tensors and memrefs.
class PYXO_EXPORT LinalgDialect : public Dialect {
public:
  static constexpr dosk::StringRef getDialectNamespace() { return "linalg"; }

  explicit LinalgDialect(PYXOContext *context);
};

}  // namespace pyxo::linalg

PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::linalg::LinalgDialect)
