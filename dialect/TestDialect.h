#pragma once

#include "dialect/Export.h"
#include "pyxo/ir/ExtensibleDialect.h"

namespace test {

/// The dialect "test".
class TEST_EXPORT TestDialect : public pyxo::ExtensibleDialect {
public:
  explicit TestDialect(pyxo::PYXOContext *context);

  static constexpr dosk::StringRef getDialectNamespace() { return "test"; }

  pyxo::Attribute parseAttribute(pyxo::DialectAsmParser &parser, pyxo::Type type) const override;
  void printAttribute(pyxo::Attribute attribute, pyxo::DialectAsmPrinter &printer) const override;
  pyxo::Type parseType(pyxo::DialectAsmParser &parser) const override;
  void printType(pyxo::Type type, pyxo::DialectAsmPrinter &printer) const override;

  // Each generated class registers itself.
  using Dialect::addAttribute;
  using Dialect::addType;
};

/// Registers the operations of every file `ops/TestOps.N`.
TEST_EXPORT void registerTestDialectOperations(TestDialect *dialect);

/// Lets contexts that are made with the registry load the dialect when they need it.
TEST_EXPORT void registerTestDialect(pyxo::DialectRegistry &registry);

}  // namespace test

PYXO_DECLARE_EXPLICIT_TYPE_ID(test::TestDialect)
