#include <gtest/gtest.h>

#include "pyxo/bytecode/Bytecode.h"
#include "pyxo/ir/Builders.h"
#include "pyxo/ir/Context.h"
#include "pyxo/ir/Diagnostics.h"
#include "pyxo/text/Parser.h"
#include "pyxo/text/Printer.h"
#include "test-dialect/TestDialect.h"
#include "test-dialect/attributes/Aliases.h"
#include "test-dialect/attributes/Arrays.h"
#include "test-dialect/attributes/Attributes.h"
#include "test-dialect/attributes/Compound.h"
#include "test-dialect/attributes/Elements.h"
#include "test-dialect/attributes/Enumerations.h"
#include "test-dialect/attributes/Interfaces.h"
#include "test-dialect/attributes/Parameters.h"
#include "test-dialect/attributes/Structs.h"

using namespace pyxo;
using namespace test;

namespace {

class AttributeTest : public testing::Test {
protected:
  AttributeTest() {
    context.allowUnregisteredDialects();
    context.getOrLoadDialect<TestDialect>();
  }

  StringAttr text(dosk::StringRef value) { return StringAttr::get(&context, value); }
  template <class Value>
  static std::string print(Value value) {
    std::string text;
    dosk::raw_string_ostream stream(text);
    value.print(stream);
    return text;
  }
  /// Returns the text of each attribute and type directly inside of `attribute`, in the order in which they
  /// are visited.
  std::vector<std::string> walk(Attribute attribute) {
    std::vector<std::string> seen;
    auto note = [&](auto value) { seen.push_back(print(value)); };
    attribute.walkImmediateSubElements(note, note);
    return seen;
  }

  PYXOContext context;
  Builder builder{&context};
  std::vector<std::string> messages;
  ScopedDiagnosticHandler handler{context.getDiagEngine(), [this](Diagnostic &diagnostic) {
                                    messages.push_back(diagnostic.str());
                                    return dosk::success();
                                  }};
  std::function<InFlightDiagnostic()> report = [this] { return emitError(builder.getUnknownLoc()); };
};

TEST_F(AttributeTest, EqualParametersGiveTheSameAttribute) {
  std::vector<int> here = {1, 2}, there = {1, 2};
  Type type = builder.getI32Type();
  EXPECT_EQ(CompoundAAttr::get(&context, 1, type, here), CompoundAAttr::get(&context, 1, type, there));
  EXPECT_NE(CompoundAAttr::get(&context, 1, type, here), CompoundAAttr::get(&context, 1, type, {}));
  EXPECT_EQ(parseAttribute(&context, "#test.array_of_ints[]"), ArrayOfIntsAttr::get(&context, {}));
  EXPECT_NE(TestAttrWithOptionalEnumAttr::get(&context, std::nullopt),
            TestAttrWithOptionalEnumAttr::get(&context, SimpleEnum::A));
  // Different signs of zero, and different float formats, give different attributes.
  StringAttr name = text("float");
  EXPECT_NE(TestCustomFloatAttr::get(&context, name, dosk::APFloat(0.0)),
            TestCustomFloatAttr::get(&context, name, dosk::APFloat(-0.0)));
  EXPECT_NE(TestCustomFloatAttr::get(&context, name, dosk::APFloat(0.0)),
            TestCustomFloatAttr::get(&context, name, dosk::APFloat(0.0f)));
}

TEST_F(AttributeTest, EmptyArraysHaveNoData) {
  int none = 0;
  EXPECT_EQ(ArrayOfIntsAttr::get(&context, dosk::ArrayRef<int>(&none, 0)).getValue().data(), nullptr);
}

TEST_F(AttributeTest, SubElementsComeInOrderAndAreReplacedInOrder) {
  Attribute format = parseAttribute(
      &context, "#test.attr_with_format<1 : two = \"x\", four = [1] : 2 : i8 : 5 : [7], [1 : i4, 2 : i4]>");
  EXPECT_EQ(walk(format), (std::vector<std::string>{"2 : i8", "#test.attr_with_type_builder 1 : i4 : i4",
                                                    "#test.attr_with_type_builder 2 : i4 : i4"}));
  EXPECT_EQ(walk(parseAttribute(&context, "#test.attr_with_type<i3, f32>")),
            (std::vector<std::string>{"i3", "f32"}));

  Attribute three = TestSubElementsAccessAttr::get(&context, text("a"), text("b"), text("c"));
  EXPECT_EQ(three.replaceImmediateSubElements({text("x"), text("y"), text("z")}, {}),
            TestSubElementsAccessAttr::get(&context, text("x"), text("y"), text("z")));
  // If the second part is missing, it stays missing, and the next replacement is for the third part.
  Attribute absent = TestSubElementsAccessAttr::get(&context, text("a"), Attribute(), text("c"));
  EXPECT_EQ(absent.replaceImmediateSubElements({text("x"), text("z")}, {}),
            TestSubElementsAccessAttr::get(&context, text("x"), Attribute(), text("z")));

  auto ugly = [&](const char *value) { return TestAttrUglyAttr::get(&context, text(value)); };
  Attribute list = ArrayOfUglyAttrsAttr::get(&context, {ugly("a"), ugly("b")});
  EXPECT_EQ(list.replaceImmediateSubElements({ugly("c"), ugly("d")}, {}),
            ArrayOfUglyAttrsAttr::get(&context, {ugly("c"), ugly("d")}));
}

TEST_F(AttributeTest, NullParametersCanBePrinted) {
  EXPECT_EQ(print(TestConditionalAliasAttr::get(&context, {})), "#test.conditional_alias<<<null>>>");
  EXPECT_EQ(print(TestNestedAliasAttr::get(&context, {}, {})), "#test.nested_alias<<<null>>>");
}

TEST_F(AttributeTest, ANumberThatIsNoCaseIsNotPrintedAsAbsent) {
  EXPECT_EQ(print(TestAttrWithOptionalEnumAttr::get(&context, std::nullopt)),
            "#test.attr_with_optional_enum<>");
  EXPECT_EQ(print(TestAttrWithOptionalEnumAttr::get(&context, SimpleEnum(9))),
            "#test.attr_with_optional_enum<\"\">");
}

TEST_F(AttributeTest, OnlyCheckedConstructionVerifies) {
  auto type = cast<ShapedType>(Type(RankedTensorType::get({3}, builder.getI64Type())));
  EXPECT_TRUE(TestI64ElementsAttr::getChecked(report, &context, type, {1, 2, 3}));
  EXPECT_FALSE(TestI64ElementsAttr::getChecked(report, &context, type, {1, 2}));
  EXPECT_EQ(messages, std::vector<std::string>{"number of elements does not match the provided shape type, "
                                               "got: 2, but expected: 3"});
  // The error callback may be null.
  EXPECT_FALSE(TestI64ElementsAttr::getChecked(nullptr, &context, type, {1, 2}));
  EXPECT_TRUE(TestI64ElementsAttr::get(&context, type, {1, 2}));
}

TEST_F(AttributeTest, ElementsAreReadInPlace) {
  auto type = cast<ShapedType>(Type(RankedTensorType::get({2}, builder.getI64Type())));
  TestI64ElementsAttr attribute = TestI64ElementsAttr::get(&context, type, {7, ~uint64_t(0)});
  ElementsAttr elements = cast<ElementsAttr>(Attribute(attribute));
  EXPECT_FALSE(elements.isSplat());

  auto numbers = elements.getValues<uint64_t>();
  ASSERT_TRUE(succeeded(numbers));
  EXPECT_EQ(std::vector<uint64_t>(numbers->begin(), numbers->end()),
            (std::vector<uint64_t>{7, ~uint64_t(0)}));
  EXPECT_EQ((*elements.getValues<Attribute>())[0], builder.getI64IntegerAttr(7));
  EXPECT_EQ((*elements.getValues<dosk::APInt>())[1], dosk::APInt(64, ~uint64_t(0)));
  EXPECT_TRUE(failed(elements.getValues<float>()));

  // The type has more elements than the attribute stores.
  Attribute tooShort = TestI64ElementsAttr::get(&context, type, {7});
  EXPECT_EQ(cast<ElementsAttr>(tooShort).getValues<uint64_t>()->size(), 1u);
  EXPECT_EQ(cast<ElementsAttr>(tooShort).getValues<dosk::APInt>()->size(), 1u);
}

TEST_F(AttributeTest, ElementsOfResourcesEndWithTheData) {
  auto *dialect = context.getLoadedDialect<TestDialect>();
  DialectResourceBlobManager resources;
  auto read = [&](size_t size) {
    std::vector<char> bytes(size, 1);
    auto &entry = resources.insert("blob", AsmResourceBlob::copyToHeap(bytes, 8));
    auto type = cast<ShapedType>(Type(RankedTensorType::get({3}, builder.getI64Type())));
    Attribute attribute =
        TestExtern1DI64ElementsAttr::get(&context, type, TestDialectResourceBlobHandle(&entry, dialect));
    EXPECT_EQ(cast<TestExtern1DI64ElementsAttr>(attribute).getElements().data(),
              reinterpret_cast<const uint64_t *>(entry.getBlob()->getData().data()));
    return cast<ElementsAttr>(attribute).getValues<uint64_t>()->size();
  };
  EXPECT_EQ(read(24), 3u);
  EXPECT_EQ(read(12), 1u);

  auto type = cast<ShapedType>(Type(RankedTensorType::get({1}, builder.getI64Type())));
  Attribute empty = TestExtern1DI64ElementsAttr::get(
      &context, type, TestDialectResourceBlobHandle(&resources.insert("none"), dialect));
  EXPECT_TRUE(cast<ElementsAttr>(empty).getValues<uint64_t>()->empty());
  EXPECT_TRUE(failed(cast<ElementsAttr>(empty).getValues<Attribute>()));
}

TEST_F(AttributeTest, BytecodeContainsResources) {
  OwnedOperation module =
      parseSourceText(&context, "text",
                      "\"some.op\"() {a = #test.e1di64_elements<numbers> : tensor<2xi64>} : () -> ()\n"
                      "resources {test = {numbers = [8, \"AQAAAAAAAAACAAAAAAAAAA==\"]}}");
  ASSERT_TRUE(module);
  dosk::raw_buffer_ostream bytes;
  ASSERT_TRUE(succeeded(writeBytecode(module.get(), bytes)));

  PYXOContext other;
  other.allowUnregisteredDialects();
  other.getOrLoadDialect<TestDialect>();
  std::string file = bytes.str().str();
  auto fileStart = reinterpret_cast<uintptr_t>(file.data());
  OwnedOperation copy = readBytecode(std::move(file), "bytecode", &other);
  ASSERT_TRUE(copy);
  auto elements =
      copy->getRegion(0).front().front().getAttrOfType<TestExtern1DI64ElementsAttr>("a").getElements();
  EXPECT_EQ(std::vector<uint64_t>(elements.begin(), elements.end()), (std::vector<uint64_t>{1, 2}));
  EXPECT_GE(reinterpret_cast<uintptr_t>(elements.data()) - fileStart, bytes.str().size())
      << "small data must not keep the whole file in memory";
}

TEST_F(AttributeTest, CompletionOffersAllMnemonicsInOrder) {
  std::vector<std::string> offered;
  auto offer = [&](dosk::ArrayRef<dosk::StringRef> words) {
    for (dosk::StringRef word : words)
      offered.push_back(word.str());
  };
  std::string text = "\"some.op\"() {a = #test.";
  CompletionRequest request = {text.size(), offer};
  EXPECT_FALSE(parseSourceText(&context, "text", text, &request));
  std::vector<std::string> registered;
  for (const AttributeClassEntry *entry : getAttributeClasses())
    registered.push_back(entry->mnemonic.str());
  EXPECT_EQ(offered, registered);
}

TEST_F(AttributeTest, DeepNestingIsRefused) {
  std::string text;
  for (int level = 0; level < 100000; ++level)
    text += level ? ", <\"\"" : "#test.nested_alias<\"\"";
  EXPECT_FALSE(parseAttribute(&context, text + std::string(100000, '>')));
  EXPECT_FALSE(messages.empty());

  text = "!test.";
  for (int level = 0; level < 100000; ++level)
    text += "test_rec<a" + std::to_string(level) + ", ";
  EXPECT_FALSE(parseType(&context, text + "i32" + std::string(100000, '>')));
}

TEST_F(AttributeTest, AliasesHaveTheSameNestingLimitAsText) {
  auto readLevels = [&](int count) {
    std::string text = "!a0 = !test.smpla\n";
    for (int i = 1; i <= count; ++i) {
      // Defines each type twice, as `!b` and as `!a`. The parser may reuse the first type, but must still
      // count its levels.
      std::string value = " = (!a" + std::to_string(i - 1) + ") -> i32\n";
      text += "!b" + std::to_string(i) + value + "!a" + std::to_string(i) + value;
    }
    text += "\"some.op\"() : () -> !a" + std::to_string(count);
    messages.clear();
    parseSourceText(&context, "text", text);
    return messages.empty() ? "" : messages.front();
  };
  EXPECT_EQ(readLevels(200), "");
  EXPECT_EQ(readLevels(100000), "text is nested too deeply");
}

/// Types inside of a recursive type are created before the recursive type has its body. So their depth is not
/// known yet.
TEST_F(AttributeTest, RecursiveTypesHaveTheSameNestingLimitAsText) {
  auto readLevels = [&](int count) {
    std::string text = "!x0 = i32\n";
    for (int i = 1; i <= count; ++i) {
      std::string number = std::to_string(i), type = "!test.test_rec_alias<d" + number;
      text += "!d" + number + " = " + type + ", tuple<tuple<" + type + ">, i32>, !x" + std::to_string(i - 1) +
              ">>\n";
      text += "!x" + number + " = tuple<!d" + number + ", i32>\n";
    }
    text += "%0 = \"some.op\"() : () -> !x" + std::to_string(count) + "\n";
    messages.clear();
    OwnedOperation program = parseSourceText(&context, "text", text);
    if (!program)
      return messages.front();
    dosk::raw_buffer_ostream printed;
    printOperation(program.get(), printed);
    EXPECT_TRUE(parseSourceText(&context, "text", printed.str().str()));
    return messages.empty() ? "" : messages.front();
  };
  EXPECT_EQ(readLevels(80), "");
  EXPECT_EQ(readLevels(10'000), "text is nested too deeply");
}

/// The text has a few megabytes. With the type in place of each alias, it would be twenty times as long.
TEST_F(AttributeTest, AliasesMayBeUsedOften) {
  std::string text = "!a = tuple<i32";
  for (int i = 1; i < 120; ++i)
    text += ", i32";
  text += ">\n";
  for (int i = 0; i < 150'000; ++i)
    text += "\"some.op\"() : () -> !a\n";
  EXPECT_TRUE(parseSourceText(&context, "text", text)) << messages.front();
}

TEST_F(AttributeTest, AliasesKeepPrintedTextAndBytecodeShort) {
  std::string text = "!t = tuple<!test.smpla";
  for (int i = 1; i < 100; ++i)
    text += ", !test.smpla";
  text += ">\n\"some.op\"() : () -> (!t";
  for (int i = 1; i < 100'000; ++i)
    text += ", !t";
  OwnedOperation program = parseSourceText(&context, "text", text + ")");
  ASSERT_TRUE(program) << messages.front();
  dosk::raw_buffer_ostream printed;
  printOperation(program.get(), printed);
  EXPECT_TRUE(parseSourceText(&context, "text", printed.str().str()));

  // Each type contains the previous type twice.
  text = "!a0 = !test.test_rec_alias<a0, i32>\n";
  for (int i = 1; i < 24; ++i) {
    std::string inner = "!a" + std::to_string(i - 1);
    text += "!a" + std::to_string(i) + " = !test.test_rec_alias<a" + std::to_string(i) + ", tuple<" + inner +
            ", " + inner + ">>\n";
  }
  program = parseSourceText(&context, "text", text + "\"some.op\"() : () -> !a23");
  ASSERT_TRUE(program) << messages.front();
  printed.clear();
  printOperation(program.get(), printed);
  EXPECT_TRUE(parseSourceText(&context, "text", printed.str().str()));

  dosk::raw_buffer_ostream bytecode;
  ASSERT_TRUE(succeeded(writeBytecode(program.get(), bytecode))) << messages.front();
  EXPECT_LT(bytecode.str().size(), 2 * text.size());
  OwnedOperation copy = readBytecode(bytecode.str().str(), "bytecode", &context);
  ASSERT_TRUE(copy) << messages.front();
  auto getType = [](const OwnedOperation &module) {
    return module->getRegion(0).front().front().getResult(0).getType();
  };
  EXPECT_EQ(getType(copy), getType(program));

  // Older formats have no aliases, so the text of this type would be too large. A long string is still
  // allowed.
  BytecodeWriterOptions options;
  options.formatVersion = 6;
  EXPECT_TRUE(failed(writeBytecode(program.get(), bytecode, options)));
  EXPECT_EQ(messages.back(), "can't be written as bytecode: it has an attribute or type that is too large");
  program->setAttr("a", StringAttr::get(&context, std::string(20'000'000, 'a')));
  program->getRegion(0).front().front().erase();
  EXPECT_TRUE(succeeded(writeBytecode(program.get(), bytecode, options)));
}

TEST_F(AttributeTest, CopiesAreCounted) {
  auto countCopies = [](auto &&run) {
    int before = CopyCount::counter;
    run();
    return CopyCount::counter - before;
  };
  TestCopyCountAttr attribute;
  EXPECT_EQ(countCopies([&] { attribute = TestCopyCountAttr::get(&context, CopyCount("a")); }), 0);
  EXPECT_EQ(countCopies([&] { TestCopyCountAttr::getChecked(report, &context, CopyCount("a")); }), 2);
  EXPECT_EQ(countCopies([&] { parseAttribute(&context, "#test.copy_count<b>"); }), 3);
  EXPECT_EQ(countCopies([&] { walk(attribute); }), 1);
  EXPECT_EQ(countCopies([&] { attribute.replaceImmediateSubElements({}, {}); }), 2);
  EXPECT_EQ(countCopies([&] { EXPECT_EQ(attribute.getCopyCount().value, "a"); }), 0);
  std::string printed;
  EXPECT_EQ(countCopies([&] { printed = print(Attribute(attribute)); }), 1);
  EXPECT_EQ(printed, "#test.copy_count<a>");
}

TEST_F(AttributeTest, ReadOnlyMemorySpacesRefuseWrites) {
  auto space = cast<ptr::MemorySpaceAttrInterface>(Attribute(TestConstMemorySpaceAttr::get(&context, 0)));
  Type type = builder.getI32Type();
  auto ordering = ptr::AtomicOrdering::NotAtomic;
  EXPECT_TRUE(succeeded(space.isValidLoad(type, ordering, std::nullopt, nullptr, report)));
  EXPECT_TRUE(failed(space.isValidStore(type, ordering, std::nullopt, nullptr, report)));
  EXPECT_TRUE(failed(space.isValidAtomicOp(ptr::AtomicBinOp::Add, type, ordering, 4, nullptr, report)));
  EXPECT_TRUE(failed(space.isValidAtomicXchg(type, ordering, ordering, 4, nullptr, report)));
  EXPECT_TRUE(failed(space.isValidAddrSpaceCast(type, type, report)));
  EXPECT_TRUE(failed(space.isValidPtrIntCast(type, type, report)));
  EXPECT_TRUE(failed(space.isValidPtrIntCast(type, type, nullptr)));
  EXPECT_EQ(messages,
            (std::vector<std::string>{
                "memory space is read-only", "memory space is read-only", "memory space is read-only",
                "memory space doesn't allow addrspace casts", "memory space doesn't allow int-ptr casts"}));
}

TEST_F(AttributeTest, TraitsAreThoseOfTheClass) {
  EXPECT_TRUE(Attribute(AttrWithTraitAttr::get(&context)).hasTrait<AttributeTrait::TestAttrTrait>());
  EXPECT_FALSE(Attribute(SimpleAAttr::get(&context)).hasTrait<AttributeTrait::TestAttrTrait>());
}

TEST(EnumerationTest, CasesConvertToAndFromKeywordsAndNumbers) {
  EXPECT_EQ(stringifyTestEnum(TestEnum(3)), "");
  EXPECT_EQ(symbolizeTestEnum("First"), std::nullopt);
  EXPECT_EQ(symbolizeTestEnum(" first"), std::nullopt);
  EXPECT_EQ(symbolizeTestEnum(2), TestEnum::Third);
  EXPECT_EQ(symbolizeSomeI32Enum(4294967295), SomeI32Enum::CaseUnsignedMax);
  EXPECT_EQ(stringifySomeI64Enum(SomeI64Enum::CaseLarse), "caseLarse");
  EXPECT_EQ(symbolizeMultiResultOpEnum(0), std::nullopt);
  EXPECT_EQ(symbolizeSimpleEnum8(254), SimpleEnum8::A);
  EXPECT_EQ(symbolizeSimpleEnum64("b"), SimpleEnum64::B);
}

TEST(EnumerationTest, SetsConvertToAndFromText) {
  EXPECT_EQ(stringifyTestBitEnum(TestBitEnum(15)), "read, write, execute");
  EXPECT_EQ(stringifyTestBitEnumVerticalBar(TestBitEnumVerticalBar(7)), "user | group | other");
  EXPECT_EQ(symbolizeTestBitEnum("\twrite ,read"), TestBitEnum(3));
  for (const char *wrong : {"", " ", "read,", ",read", "read,,write", "READ", "read|write"})
    EXPECT_EQ(symbolizeTestBitEnum(wrong), std::nullopt) << wrong;
  EXPECT_EQ(symbolizeTestBitEnum(0), TestBitEnum(0));
  EXPECT_EQ(symbolizeTestBitEnum(8), std::nullopt);
}

TEST_F(AttributeTest, IntegersAreCasesWhenWidthAndValueFit) {
  auto isKind = [&](Type type, int64_t value) {
    return isa<MultiResultOpEnumAttr>(IntegerAttr::get(type, value));
  };
  EXPECT_TRUE(isKind(builder.getI64Type(), 6));
  EXPECT_FALSE(isKind(builder.getI64Type(), 7));
  EXPECT_FALSE(isKind(builder.getI32Type(), 1));
  EXPECT_FALSE(isKind(IntegerType::get(&context, 64, IntegerType::Signed), 1));
  SomeI32EnumAttr largest = SomeI32EnumAttr::get(&context, SomeI32Enum::CaseUnsignedMax);
  EXPECT_EQ(largest, builder.getI32IntegerAttr(-1));
  EXPECT_EQ(largest.getValue(), SomeI32Enum::CaseUnsignedMax);
}

}  // namespace
