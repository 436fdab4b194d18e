#pragma once

#include "pyxo/ir/Dialect.h"

namespace pyxo::tensor {

/// Creating tensors and getting their sizes.
class PYXO_EXPORT TensorDialect : public Dialect {
public:
  static constexpr dosk::StringRef getDialectNamespace() { return "tensor"; }

  explicit TensorDialect(PYXOContext *context);
  Operation *materializeConstant(OpBuilder &builder, Attribute value, Type type, Location location) override;
};

}  // namespace pyxo::tensor

PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::tensor::TensorDialect)
