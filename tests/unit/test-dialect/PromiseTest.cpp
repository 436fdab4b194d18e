/*
 * Builds operations directly in a block and compares the messages they report with the expected
 * ones. The first test verifies a single operation three times and adds one interface promise
 * between the calls, so its steps can't be reordered. The second asks a symbol for both
 * visibilities and expects each request to end in an error. GoogleTest creates a new fixture for
 * each test, so the collected errors start empty.
 */
#include <gtest/gtest.h>

#include "pyxo/interfaces/SymbolOpInterface.h"
#include "pyxo/ir/Builders.h"
#include "pyxo/ir/Diagnostics.h"
#include "pyxo/ir/Verifier.h"
#include "test-dialect/TestDialect.h"
#include "test-dialect/interfaces/TestExternalAttrInterface.h"
#include "test-dialect/interfaces/TestExternalTypeInterface.h"
#include "test-dialect/ops/Conversions.h"
#include "test-dialect/ops/Interfaces.h"
#include "test-dialect/ops/Symbols.h"
#include "tests/unit/pyxo/CollectedErrors.h"

// Tests constraints that accept a class although its interface is attached later. Also tests a symbol that
// stays private.

using namespace pyxo;
using namespace test;

namespace {

class PromiseTest : public testing::Test {
protected:
  PromiseTest() {
    context.getOrLoadDialect<TestDialect>();
    builder.setInsertionPointToEnd(&block);
  }
  // Erases the operations while the context and the error collector still exist, because the
  // members are destroyed after this body.
  ~PromiseTest() override { block.clear(); }

  PYXOContext context;
  OpBuilder builder{&context};
  Location location = builder.getUnknownLoc();
  Block block;
  CollectedErrors errors{context};
};

TEST_F(PromiseTest, APromisedInterfaceSatisfiesTheConstraint) {
  Type type = builder.getI32Type();
  Attribute attribute = builder.getUnitAttr();
  Value value = TestTypeProducerOp::create(builder, location, type)->getResult(0);
  Operation *op = PromisedInterfacesOp::create(builder, location, attribute, value);

  // Nothing is promised yet. The message for this call is about the attribute.
  EXPECT_TRUE(failed(verify(op)));
  dialect_extension_detail::addPromisedInterface(attribute.getDialect(), attribute.getTypeID(),
                                                 TestExternalAttrInterface::getInterfaceID());
  // The attribute passes now, so this failure is about operand #0. The list below holds exactly
  // one message for each of the two failed calls.
  EXPECT_TRUE(failed(verify(op)));
  dialect_extension_detail::addPromisedInterface(type.getDialect(), type.getTypeID(),
                                                 TestExternalTypeInterface::getInterfaceID());
  EXPECT_TRUE(succeeded(verify(op)));
  EXPECT_EQ(errors,
            (std::vector<std::string>{
                "'test.promised_interfaces' op attribute 'promisedAttr' failed to satisfy constraint: any "
                "attribute promising or implementing the `TestExternalAttrInterface` attr interface",
                "'test.promised_interfaces' op operand #0 must be , but got i32"}));
}

TEST_F(PromiseTest, SomeSymbolsStayPrivate) {
  Operation *op = OverriddenSymbolVisibilityOp::create(builder, location, "name");
  SymbolOpInterface symbol(op);
  // Neither setter changes anything. Even `setPrivate` reports an error, although the symbol is
  // private already.
  symbol.setPublic();
  symbol.setPrivate();
  EXPECT_TRUE(symbol.isPrivate());
  EXPECT_TRUE(symbol.canDiscardOnUseEmpty());
  std::string message = "'test.overridden_symbol_visibility' op cannot change visibility of symbol to ";
  EXPECT_EQ(errors, (std::vector<std::string>{message + "public", message + "private"}));
}

}  // namespace
