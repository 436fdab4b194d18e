/*
 * Checks the types of the test dialect: bodies that are set after creation, interface methods,
 * data layouts, conversion of elements, verification of parameters and equality. The fixture loads
 * the dialect into a new context for each test and collects diagnostics as strings. Tests fetch
 * these with `takeMessages`, which also empties the list, so each comparison covers just the
 * messages since the previous one. Comparing with an empty list therefore proves that the steps
 * before it reported nothing.
 */
#include <gtest/gtest.h>

#include "pyxo/bytecode/Bytecode.h"
#include "pyxo/dialects/dlti/DLTIDialect.h"
#include "pyxo/interfaces/DataLayout.h"
#include "pyxo/interfaces/PointerElementTypeInterface.h"
#include "pyxo/ir/Builders.h"
#include "pyxo/ir/Diagnostics.h"
#include "pyxo/ir/TypeTraits.h"
#include "pyxo/text/Printer.h"
#include "test-dialect/TestDialect.h"
#include "test-dialect/behaviour/Recursive.h"
#include "test-dialect/behaviour/TestTraits.h"
#include "test-dialect/types/Checked.h"
#include "test-dialect/types/Compound.h"
#include "test-dialect/types/CustomFormats.h"
#include "test-dialect/types/Interfaces.h"
#include "test-dialect/types/Recursive.h"

using namespace pyxo;
using namespace test;

namespace {

class TypeTest : public testing::Test {
protected:
  TypeTest() { context.getOrLoadDialect<TestDialect>(); }

  // Builds an entry whose value is a pair, for example `["size", 12]` for `entry("size", 12)`. The
  // key is the layout type with parameter 1, whatever type the test asks about.
  DataLayoutEntryInterface entry(dosk::StringRef kind, int number) {
    Attribute value = builder.getArrayAttr({builder.getStringAttr(kind), builder.getI32IntegerAttr(number)});
    return DataLayoutEntryInterface(
        Attribute(DataLayoutEntryAttr::get(TestTypeWithLayoutType::get(&context, 1), value)));
  }
  std::vector<std::string> takeMessages() { return std::exchange(messages, {}); }

  // Members are created in this order and destroyed in reverse. The builder and the location need
  // the context, and the handler must go before the list that it writes to.
  PYXOContext context;
  Builder builder{&context};
  Location location = builder.getUnknownLoc();
  std::vector<std::string> messages;
  ScopedDiagnosticHandler handler{context.getDiagEngine(), [this](Diagnostic &diagnostic) {
                                    messages.push_back(diagnostic.str());
                                    return dosk::success();
                                  }};
  // A function rather than a finished diagnostic, so that an error exists only if the code under
  // test asks for one.
  std::function<InFlightDiagnostic()> report = [this] { return emitError(location); };
};

using Messages = std::vector<std::string>;

TEST_F(TypeTest, ABodyIsSetOnce) {
  auto type = TestRecursiveType::get(&context, "a");
  auto alias = TestRecursiveAliasType::get(&context, "a");
  // Both have the name "a", but types of different classes are never equal.
  EXPECT_NE(Type(type), Type(alias));
  // An empty body is accepted but doesn't count as the one body that may be set, so the next call
  // can still set it.
  EXPECT_TRUE(succeeded(type.setBody({})));
  EXPECT_FALSE(type.getBody());

  // The type becomes its own body. Setting the same body again succeeds, while a different one is
  // refused and leaves the first in place.
  EXPECT_TRUE(succeeded(type.setBody(type)));
  EXPECT_TRUE(succeeded(type.setBody(type)));
  EXPECT_TRUE(failed(type.setBody(alias)));
  // Looking up the name again finds the type with its body, so the name alone identifies it.
  EXPECT_EQ(TestRecursiveType::get(&context, "a").getBody(), type);
  EXPECT_FALSE(alias.getBody());
  EXPECT_TRUE(type.hasTrait<TypeTrait::IsMutable>());
}

TEST_F(TypeTest, RecursiveTypesThatBecomeTooDeepAreRefusedWhenWritten) {
  // Builds a chain of `length` types in which each is the body of the one before, then prints and
  // writes an operation whose result type holds the chain. The first parameter only selects the
  // class, and its value is never used. Chains of one class need different prefixes, because a
  // body can't be replaced: with the prefix "short" again, the type `short199` would already have
  // its final body.
  auto writeChain = [&]<class RecursiveType>(RecursiveType, const std::string &prefix, size_t length) {
    auto outermost = RecursiveType::get(&context, prefix + "0");
    // The tuple is created before the recursive types in it get their bodies. So the depth that it stores
    // doesn't include the bodies.
    Type holder = TupleType::get(&context, {Type(outermost)});
    RecursiveType type = outermost;
    // The loop starts at 1 because the outermost type exists already. A length of 200 gives the
    // names from `short0` to `short199`, and the last one gets a body that ends the chain.
    for (size_t i = 1; i < length; ++i) {
      auto body = RecursiveType::get(&context, prefix + std::to_string(i));
      EXPECT_TRUE(succeeded(type.setBody(body)));
      type = body;
    }
    EXPECT_TRUE(succeeded(type.setBody(TestI32Type::get(&context))));
    OwnedOperation op(OpBuilder(&context).create(location, "test.op", ValueRange(), TypeRange(holder)));
    std::string text, bytecode;
    dosk::raw_string_ostream textStream(text), bytecodeStream(bytecode);
    // The result covers only the bytecode. A refusal to print shows up just in the messages, so
    // callers must check those too.
    printOperation(op.get(), textStream, PrintOptions());
    return succeeded(writeBytecode(op.get(), bytecodeStream));
  };
  context.allowUnregisteredDialects();
  EXPECT_TRUE(writeChain(TestRecursiveType(), "short", 200));
  EXPECT_TRUE(writeChain(TestRecursiveAliasType(), "short", 200));
  EXPECT_EQ(takeMessages(), Messages());
  // Without a limit, these types would exhaust the stack.
  const Messages refusals = {"'test.op' op has an attribute or type that is too large to be printed",
                             "can't be written as bytecode: it has an attribute or type that is too large"};
  EXPECT_FALSE(writeChain(TestRecursiveType(), "long", 100'000));
  // Each call leaves two messages, in the order in which it prints and then writes. Taking them
  // here keeps them out of the comparison for the second class.
  EXPECT_EQ(takeMessages(), refusals);
  EXPECT_FALSE(writeChain(TestRecursiveAliasType(), "long", 100'000));
  EXPECT_EQ(takeMessages(), refusals);
}

TEST_F(TypeTest, BaseMethodsWorkThroughDerivedInterfaces) {
  auto type = TestType::get(&context);
  TestTypeInterface interface = cast<TestTypeInterface>(type);
  // The same method is reached through its own interface, through another base interface and
  // through the derived one, so three equal remarks must follow.
  TestBaseTypeInterfacePrintTypeA(type).printTypeA(location);
  TestBaseTypeInterfacePrintTypeB(type).printTypeA(location);
  interface.printTypeA(location);
  EXPECT_EQ(takeMessages(), Messages(3, "!test.test_type - TestA"));

  interface.printTypeB(location);
  interface.printTypeC(location);
  interface.printTypeC(location, -5);
  // The argument is a float, so the overload for `float` is called and not the one for `int`.
  interface.printTypeC(location, 0.5f);
  EXPECT_EQ(interface.printTypeRet(location), interface);
  EXPECT_EQ(takeMessages(), (Messages{"!test.test_type - TestB", "!test.test_type - TestC",
                                      "!test.test_type - -5 - Int TestC",
                                      "!test.test_type - 0.5 - Float TestC", "!test.test_type - TestRet"}));

  Type other = TestBaseBodyType::get(&context);
  EXPECT_TRUE(isa<TestBaseTypeInterfacePrintTypeA>(other));
  // Implementing a base interface doesn't make a type an implementation of the interface derived
  // from it.
  EXPECT_FALSE(isa<TestTypeInterface>(other));
  EXPECT_TRUE(TestTypeWithTraitType::get(&context).hasTrait<TypeTrait::TestTypeTrait>());
  EXPECT_FALSE(other.hasTrait<TypeTrait::TestTypeTrait>());
}

TEST_F(TypeTest, LayoutComesFromTheFirstEntryOfAKind) {
  auto type = TestTypeWithLayoutType::get(&context, 7);
  DataLayout layout;
  // Two entries have the kind "alignment", and the first one wins, so the result below is 8 and
  // not 4. They apply although `type` has the parameter 7 and their key has 1.
  DataLayoutEntryInterface entries[] = {entry("size", 12), entry("alignment", 8), entry("alignment", 4)};
  EXPECT_EQ(type.getTypeSizeInBits(layout, entries), dosk::TypeSize::getFixed(12));
  EXPECT_EQ(type.getABIAlignment(layout, entries), 8u);
  // No entry describes a preferred alignment, so the result falls back to 1 rather than to the
  // alignment of 8.
  EXPECT_EQ(type.getPreferredAlignment(layout, entries), 1u);
  // The size in bytes is rounded up: 12 bits need 2 bytes.
  EXPECT_EQ(cast<DataLayoutTypeInterface>(type).getTypeSize(layout, entries), dosk::TypeSize::getFixed(2));

  // Data that is aligned to 8 satisfies an alignment of 4, but not of 16.
  DataLayoutEntryInterface stricter[] = {entry("alignment", 16)}, looser[] = {entry("alignment", 4)};
  EXPECT_FALSE(type.areCompatible(entries, stricter, {}, {}));
  EXPECT_TRUE(type.areCompatible(entries, looser, {}, {}));
  // Without an earlier alignment there is nothing to contradict, so 16 is accepted here although
  // it fails against 8.
  EXPECT_TRUE(type.areCompatible({}, stricter, {}, {}));
}

TEST_F(TypeTest, ElementsAreStoredAs32Bits) {
  auto type = TestDenseElementType::get(&context);
  dosk::SmallVector<char> bytes;
  EXPECT_TRUE(succeeded(type.convertFromAttribute(builder.getI32IntegerAttr(-2), bytes)));
  EXPECT_EQ(bytes.size(), 4u);
  // Reading the four bytes back must restore the sign as well as the value.
  EXPECT_EQ(type.convertToAttribute(bytes), builder.getI32IntegerAttr(-2));
  // Attributes of other integer types are refused even if the value would fit in 32 bits. `bytes`
  // isn't cleared between the calls, so its unchanged size shows that a refused attribute adds
  // nothing.
  EXPECT_TRUE(failed(type.convertFromAttribute(builder.getI64IntegerAttr(1), bytes)));
  EXPECT_TRUE(failed(type.convertFromAttribute(builder.getIndexAttr(1), bytes)));
  EXPECT_EQ(bytes.size(), 4u);
}

TEST_F(TypeTest, BuffersMatchTensorsByShapeAndElement) {
  int64_t shape[] = {2, 3}, turned[] = {3, 2};
  Type f32 = builder.getF32Type();
  auto tensor = TestTensorType::get(&context, shape, f32);
  auto matches = [&](Type buffer) {
    return succeeded(tensor.verifyCompatibleBufferType(cast<bufferization::BufferLikeType>(buffer), report));
  };
  // The memory space of the buffer plays no part in the match. Only one of the two buffers that
  // match has one.
  EXPECT_TRUE(matches(TestMemrefType::get(&context, shape, f32, builder.getUnitAttr())));
  EXPECT_TRUE(matches(MemRefType::get(shape, f32)));
  // Both shapes have six elements, but the order of the dimensions counts. The mismatch is
  // returned as a failure without a message.
  EXPECT_FALSE(matches(TestMemrefType::get(&context, turned, f32, {})));
  EXPECT_EQ(takeMessages(), Messages());

  auto buffer = TestMemrefType::get(&context, shape, f32, builder.getUnitAttr());
  // Without a new shape, the clone keeps the old one. It also keeps the memory space, and only the
  // element type changes.
  EXPECT_EQ(Type(cast<ShapedType>(buffer).cloneWith(std::nullopt, builder.getI32Type())),
            TestMemrefType::get(&context, shape, builder.getI32Type(), builder.getUnitAttr()));
}

TEST_F(TypeTest, OnlyOneTypeIsAPointerElement) {
  DataLayout layout;
  Type simple = SimpleAType::get(&context);
  // The interface must agree with the data layout, whatever size that gives, so no number is fixed
  // here.
  EXPECT_EQ(cast<DOSK::PointerElementTypeInterface>(simple).getSizeInBytes(layout),
            layout.getTypeSize(simple).getFixedValue());
  EXPECT_FALSE(isa<DOSK::PointerElementTypeInterface>(TestType::get(&context)));
}

TEST_F(TypeTest, OnlyCheckedConstructionVerifies) {
  Type i64 = builder.getI64Type();
  // `get` creates the type even though its parameter is invalid. `getChecked` reports the same
  // parameter and returns a null type.
  EXPECT_TRUE(TestTypeVerificationType::get(&context, i64));
  EXPECT_FALSE(TestTypeVerificationType::getChecked(report, &context, i64));
  EXPECT_EQ(takeMessages(),
            Messages{"failed to verify 'param': 16-bit signless integer or 32-bit signless integer"});
  // TestIntegerType also refuses these parameters, but without an error message.
  EXPECT_FALSE(
      TestIntegerType::getChecked(report, &context, 9, TestIntegerType::SignednessSemantics::Signed));
  EXPECT_EQ(takeMessages(), Messages());
}

TEST_F(TypeTest, FloatsDifferByTheirBitsAndFormat) {
  auto zero = TestTypeAPFloatType::get(&context, dosk::APFloat(0.0));
  EXPECT_EQ(zero, TestTypeAPFloatType::get(&context, dosk::APFloat(0.0)));
  // The two zeros are equal as numbers but differ in the sign bit, so comparing by value would
  // wrongly merge the types.
  EXPECT_NE(zero, TestTypeAPFloatType::get(&context, dosk::APFloat(-0.0)));
  // The value is the same again, but it is stored in single instead of double precision.
  EXPECT_NE(zero, TestTypeAPFloatType::get(&context, dosk::APFloat(0.0f)));
}

}  // namespace
