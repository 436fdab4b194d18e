#pragma once

#include "pyxo/ir/Dialect.h"

namespace terse {

/// A dialect for odd definitions. Many of its forms can't print everything that their operations may contain,
/// so that some operations must be printed in the generic form.
class PYXO_EXPORT TerseDialect : public pyxo::Dialect {
public:
  static constexpr dosk::StringRef getDialectNamespace() { return "terse"; }

  explicit TerseDialect(pyxo::PYXOContext *context);

  // Generated classes register themselves, and need these functions for it.
  using Dialect::addAttribute;
  using Dialect::addType;

  pyxo::Attribute parseAttribute(pyxo::DialectAsmParser &parser, pyxo::Type type) const override;
  void printAttribute(pyxo::Attribute attribute, pyxo::DialectAsmPrinter &printer) const override;
  pyxo::Type parseType(pyxo::DialectAsmParser &parser) const override;
  void printType(pyxo::Type type, pyxo::DialectAsmPrinter &printer) const override;
};

}  // namespace terse

PYXO_DECLARE_EXPLICIT_TYPE_ID(terse::TerseDialect)
