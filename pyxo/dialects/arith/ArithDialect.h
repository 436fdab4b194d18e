#pragma once

#include "pyxo/ir/Dialect.h"

namespace pyxo::arith {

/// The dialect `arith`. Its only operation is `arith.constant`.
class PYXO_EXPORT ArithDialect : public Dialect {
public:
  static constexpr dosk::StringRef getDialectNamespace() { return "arith"; }

  explicit ArithDialect(PYXOContext *context);
  Operation *materializeConstant(OpBuilder &builder, Attribute value, Type type, Location location) override;
};

}  // namespace pyxo::arith

PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::arith::ArithDialect)
