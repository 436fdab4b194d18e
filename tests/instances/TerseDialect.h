#pragma once

#include "pyxo/ir/Dialect.h"

namespace terse {

/// Its forms can't say all that their operations may hold, so that the generic form has to step in.
class PYXO_EXPORT TerseDialect : public pyxo::Dialect {
public:
  static constexpr dosk::StringRef getDialectNamespace() { return "terse"; }

  explicit TerseDialect(pyxo::PYXOContext *context);

  // Each generated class registers itself.
  using Dialect::addAttribute;
  using Dialect::addType;

  pyxo::Attribute parseAttribute(pyxo::DialectAsmParser &parser, pyxo::Type type) const override;
  void printAttribute(pyxo::Attribute attribute, pyxo::DialectAsmPrinter &printer) const override;
  pyxo::Type parseType(pyxo::DialectAsmParser &parser) const override;
  void printType(pyxo::Type type, pyxo::DialectAsmPrinter &printer) const override;
};

}  // namespace terse

PYXO_DECLARE_EXPLICIT_TYPE_ID(terse::TerseDialect)
