#pragma once

#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/ir/ExtensibleDialect.h"
#include "test-dialect/Export.h"

namespace test {

/// Registers the dialect. A context creates it when it first meets the prefix "test".
TEST_EXPORT void registerTestDialect(pyxo::DialectRegistry &registry);

/// The dialect "test". Each of its operations, attributes and types tests one feature of the framework.
class TEST_EXPORT TestDialect : public pyxo::ExtensibleDialect {
public:
  explicit TestDialect(pyxo::PYXOContext *context);
  ~TestDialect() override;

  static constexpr dosk::StringRef getDialectNamespace() { return "test"; }

  // The names of the two discardable attributes that the dialect declares.
  pyxo::StringAttr getDiscardableAttrKeyName() const { return discardableAttrKeyName; }
  pyxo::StringAttr getOtherDiscardableAttrKeyName() const { return otherDiscardableAttrKeyName; }

  void getCanonicalizationPatterns(pyxo::RewritePatternSet &patterns) const override;
  pyxo::Operation *materializeConstant(pyxo::OpBuilder &builder, pyxo::Attribute value, pyxo::Type type,
                                       pyxo::Location location) override;

  pyxo::Attribute parseAttribute(pyxo::DialectAsmParser &parser, pyxo::Type type) const override;
  void printAttribute(pyxo::Attribute attribute, pyxo::DialectAsmPrinter &printer) const override;
  pyxo::Type parseType(pyxo::DialectAsmParser &parser) const override;
  void printType(pyxo::Type type, pyxo::DialectAsmPrinter &printer) const override;

  std::optional<ParseOpHook> getParseOperationHook(dosk::StringRef name) const override;
  PrintOpHook getOperationPrinter(pyxo::Operation *op) const override;

  dosk::LogicalResult verifyRegionArgAttribute(pyxo::Operation *op, unsigned regionIndex,
                                               unsigned argumentIndex,
                                               pyxo::NamedAttribute attribute) override;
  dosk::LogicalResult verifyRegionResultAttribute(pyxo::Operation *op, unsigned regionIndex,
                                                  unsigned resultIndex,
                                                  pyxo::NamedAttribute attribute) override;
  dosk::LogicalResult verifyOperationAttribute(pyxo::Operation *op, pyxo::NamedAttribute attribute) override;

  void *getRegisteredInterfaceForOp(pyxo::TypeID interfaceID, pyxo::OperationName name) override;

  // Generated classes register themselves by these functions.
  using Dialect::addAttribute;
  using Dialect::addType;

private:
  void initialize();
  void registerAttributes();
  void registerTypes();
  void registerOpsSyntax();
  void registerDynamicAttributes();
  void registerDynamicTypes();
  void registerDynamicOps();
  void registerInterfaces();

  pyxo::StringAttr discardableAttrKeyName;
  pyxo::StringAttr otherDiscardableAttrKeyName;
  /// Implements TestEffectOpInterface for "test.unregistered_side_effect_op", which has no class.
  struct EffectFallbackModel;
  std::unique_ptr<EffectFallbackModel> effectFallbackModel;
};

}  // namespace test

PYXO_DECLARE_EXPLICIT_TYPE_ID(test::TestDialect)
