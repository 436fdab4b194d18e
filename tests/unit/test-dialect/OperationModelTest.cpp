/*
 * Walks the context's registered operation names, builds a bare operation for each one in the
 * `test` namespace and hands it to a check together with its model. The checks hold different
 * answers of a model against each other: attribute names against stored attributes, properties
 * against their attribute form, verification results against the collected errors. Two tests do
 * without the walk. One registers the classes a second time, the other loads a small dialect in
 * its own context and compares printed text with its source.
 */
#include <gtest/gtest.h>

#include "dosk/Stream.h"
#include "pyxo/interfaces/BytecodeOpInterface.h"
#include "pyxo/interfaces/CallableOpInterface.h"
#include "pyxo/interfaces/DerivedAttributeOpInterface.h"
#include "pyxo/interfaces/InferTypeOpInterface.h"
#include "pyxo/interfaces/OpAsmOpInterface.h"
#include "pyxo/ir/Builders.h"
#include "pyxo/ir/ContextImpl.h"
#include "pyxo/ir/Diagnostics.h"
#include "pyxo/text/Parser.h"
#include "pyxo/text/Printer.h"
#include "test-dialect/TestDialect.h"
#include "test-dialect/ops/LiteralText.h"
#include "test-dialect/ops/Operations.h"
#include "test-dialect/ops/Patterns.h"
#include "tests/unit/pyxo/CollectedErrors.h"

// Tests the functions that the framework may call on every operation of the dialect, even on an operation
// without operands, results, attributes and regions.

using namespace pyxo;

namespace {

class OperationModelTest : public testing::Test {
protected:
  // The walk sees only names that are already registered, so the dialect must be loaded before any
  // test body runs.
  OperationModelTest() { context.getOrLoadDialect<test::TestDialect>(); }

  /// Calls `check` with an operation of each class. The operations have no operands, results, attributes or
  /// regions.
  template <class Check>
  void forEachOperation(const Check &check) {
    size_t count = 0;
    // The list covers the whole context, so names from other dialects are filtered out.
    for (OperationName name : context.getImpl().operationNames.getRegisteredNames()) {
      if (name.getDialectNamespace() != "test")
        continue;
      ++count;
      SCOPED_TRACE(name.getStringRef().str());
      // The state holds just a location and a name, so properties keep their initial values.
      OperationState state(location, name);
      Operation *op = Operation::create(state);
      check(op, *name.getImpl());
      // The operation is in no block, so nothing else would free it. A check must neither destroy
      // it nor keep a pointer to it.
      op->destroy();
    }
    // If no name passed the filter, each test would succeed without having checked anything.
    EXPECT_NE(count, 0u);
  }

  PYXOContext context;
  Builder builder{&context};
  Location location = builder.getUnknownLoc();
  CollectedErrors errors{context};
};

/// The functions that register the operation classes are exported, so a program may call them for a dialect
/// that is already loaded.
TEST_F(OperationModelTest, RegisteringClassesAgainChangesNothing) {
  auto getNames = [&] { return context.getImpl().operationNames.getRegisteredNames(); };
  std::vector<OperationName> before = getNames();
  auto *dialect = context.getLoadedDialect<test::TestDialect>();
  test::registerSyntaxOperations(dialect);
  test::registerTestDialectOperations(dialect);
  // The comparison covers number and order, so a duplicate or a moved name would show up too.
  EXPECT_EQ(getNames(), before);
}

/// Has the name of the `test` dialect, but only some of its operations.
struct PartialDialect : Dialect {
  // Shares its namespace with `TestDialect` but has a `TypeID` of its own, so it belongs in a
  // context where `TestDialect` isn't loaded.
  explicit PartialDialect(PYXOContext *context)
      : Dialect(getDialectNamespace(), context, TypeID::get<PartialDialect>()) {
    insertModels<test::OpP, test::ParseB64BytesOp, test::ParseIntegerLiteralOp>();
  }
  static dosk::StringRef getDialectNamespace() { return "test"; }

  // The fold over the comma operator inserts the classes from left to right. Each model is handed
  // over as a `unique_ptr`, along with the attribute names of its class.
  template <class... Operations>
  void insertModels() {
    (RegisteredOperationName::insert(std::make_unique<RegisteredOperationName::Model<Operations>>(this),
                                     Operations::getAttributeNames()),
     ...);
  }
};

TEST(RegistrationTest, ClassesCanBeRegisteredOneByOne) {
  PYXOContext context;
  context.getOrLoadDialect<PartialDialect>();
  context.allowUnregisteredDialects();
  // The text of the last two operations is generic: their own form can't contain a type, or so many results.
  std::string types = "index";
  // One type is there already and the loop adds 1024, which makes the 1025 results that `%3:1025`
  // declares.
  for (int i = 1; i < 1025; ++i)
    types += ", index";
  std::string program = R"(builtin.module {
  %0 = "some.value"() : () -> i32
  %1 = "test.op_p"(%0, %0, %0, %0, %0, %0) : (i32, i32, i32, i32, i32, i32) -> i32
  test.parse_b64 "AAEC/w=="
  %2:3 = test.parse_integer_literal : 3
  "test.parse_b64"() <{b64 = "AA==" : i32}> : () -> ()
  %3:1025 = "test.parse_integer_literal"() : () -> ()" +
                        types + ")\n}\n";
  OwnedOperation module = parseSourceText(&context, "program", program);
  ASSERT_TRUE(module);
  dosk::raw_buffer_ostream printed;
  printOperation(module.get(), printed);
  // The output must equal the input exactly, so the program has to keep the printer's own layout,
  // numbering and spacing.
  EXPECT_EQ(printed.str(), program);
}

TEST_F(OperationModelTest, InherentAttributesMatchTheNamesOfTheModel) {
  forEachOperation([&](Operation *op, OperationName::Impl &model) {
    // Derived attributes have a name, but the operation doesn't store them.
    auto derived = dyn_cast<DerivedAttributeOpInterface>(op);
    // Unequal booleans mean that exactly one holds: a name is either stored by the operation or
    // derived, never both and never neither.
    for (StringAttr name : model.getAttributeNames())
      EXPECT_NE(model.getInherentAttr(op, name.getValue()).has_value(),
                derived && derived.isDerivedAttribute(name.getValue()))
          << name.getValue().str();
    // An unknown name must be ignored when set and give an empty optional when read.
    model.setInherentAttr(op, builder.getStringAttr("no such attribute"), builder.getUnitAttr());
    EXPECT_FALSE(model.getInherentAttr(op, "no such attribute"));

    NamedAttrList inherent;
    model.populateInherentAttrs(op, inherent);
    for (NamedAttribute attribute : inherent)
      EXPECT_EQ(model.getInherentAttr(op, attribute.getName().getValue()), attribute.getValue());
    EXPECT_TRUE(succeeded(model.verifyInherentAttrs(op->getName(), inherent, nullptr)));
  });
}

TEST_F(OperationModelTest, InherentAttributesCantAlsoBeDiscardable) {
  forEachOperation([&](Operation *op, OperationName::Impl &model) {
    for (StringAttr name : model.getAttributeNames()) {
      // The result is an optional, so this skips names that the operation doesn't store, not
      // attributes that are merely unset.
      if (!model.getInherentAttr(op, name.getValue()))
        continue;
      op->setDiscardableAttrs(DictionaryAttr::get(&context, NamedAttribute(name, builder.getUnitAttr())));
      EXPECT_TRUE(op->getDiscardableAttrs().empty()) << name.getValue().str();
    }
  });
}

TEST_F(OperationModelTest, PropertiesSurviveTheConversionToAttributes) {
  forEachOperation([&](Operation *op, OperationName::Impl &model) {
    OperationState state(location, op->getName());
    Operation *other = Operation::create(state);
    // `copy` belongs to a second operation of the same class, so writing to it can't change the
    // properties it is compared with.
    PropertyRef properties = op->getPropertiesStorage(), copy = other->getPropertiesStorage();
    Attribute attribute = model.getPropertiesAsAttr(op);
    // The attribute is null if there is nothing to convert, and then there is nothing to read back
    // either.
    EXPECT_TRUE(!attribute ||
                succeeded(model.setPropertiesFromAttr(op->getName(), copy, attribute, nullptr)));
    EXPECT_TRUE(model.compareProperties(properties, copy));
    // Properties that compare equal must also have equal hashes, or a lookup by hash would miss
    // them.
    EXPECT_EQ(model.hashProperties(properties), model.hashProperties(copy));
    model.copyProperties(copy, properties);
    EXPECT_EQ(model.getPropertiesAsAttr(other), attribute);
    other->destroy();

    // The collector keeps errors from earlier operations, so it is emptied before the one expected
    // error is provoked.
    errors.clear();
    auto report = [&] { return emitError(location); };
    EXPECT_TRUE(
        failed(model.setPropertiesFromAttr(op->getName(), properties, builder.getUnitAttr(), report)));
    bool hasProperties = op->getName().hasProperties();
    // A unit attribute is never a dictionary, so the call fails for each class. The message
    // depends on whether the class has properties at all.
    EXPECT_EQ(errors, std::vector<std::string>{hasProperties ? "expected DictionaryAttr to set properties"
                                                             : "this operation has empty properties"});
    EXPECT_EQ(op->getName().hasInterface<BytecodeOpInterface>(), hasProperties);
  });
}

TEST_F(OperationModelTest, EmptyOperationsCanBeAskedForNamesTypesAndBodies) {
  forEachOperation([&](Operation *op, OperationName::Impl &) {
    // There are no results to name, so any call of the callback is a failure.
    if (auto naming = dyn_cast<OpAsmOpInterface>(op))
      naming.getAsmResultNames([](Value, dosk::StringRef name) { ADD_FAILURE() << name.str(); });
    auto callable = dyn_cast<CallableOpInterface>(op);
    EXPECT_TRUE(!callable || !callable.getCallableRegion());
    dosk::SmallVector<Type> types;
    // Inference may succeed or fail on empty input, so its result is dropped. It gets no location,
    // and the check after the walk demands that no error was reported.
    if (auto inferring = dyn_cast<InferTypeOpInterface>(op))
      (void)inferring.inferReturnTypes(&context, std::nullopt, {}, {}, {}, {}, types);
  });
  EXPECT_TRUE(errors.empty());
}

TEST_F(OperationModelTest, EmptyOperationsCanBeVerifiedAndPrinted) {
  forEachOperation([&](Operation *op, OperationName::Impl &model) {
    errors.clear();
    // The regions are checked only if the first step succeeds, so an operation that fails must
    // report exactly one error, not one from each step.
    bool isSound = succeeded(model.verifyInvariants(op)) && succeeded(model.verifyRegionInvariants(op));
    EXPECT_EQ(errors.size(), isSound ? 0u : 1u);
    std::string text;
    dosk::raw_string_ostream stream(text);
    op->print(stream);
    // Printing must work even for an operation that failed verification. The name is searched
    // without its dialect, so it is found whether or not the prefix is printed.
    EXPECT_NE(text.find(op->getName().stripDialect().str()), std::string::npos) << text;
  });
}

}  // namespace
