/*
 * Writes programs as bytecode, reads them back and checks what is kept, upgraded or refused. A
 * program goes from text through parseSourceText and writeBytecode into a string, and from there
 * through readBytecode into a new module. Between the two steps, tests vary the dialect version,
 * replace bytes or change the context. Emitted errors pile up in the fixture's list, so a test
 * that expects several failures has to clear it or count on. The last part defines a small dialect
 * of its own to test how lists of numbers are stored.
 */
#include <gtest/gtest.h>

#include "dosk/Stream.h"
#include "pyxo/bytecode/Bytecode.h"
#include "pyxo/interfaces/BytecodeDialectInterface.h"
#include "pyxo/ir/Context.h"
#include "pyxo/ir/Diagnostics.h"
#include "pyxo/ir/ExtensibleDialect.h"
#include "pyxo/text/AsmPrinter.h"
#include "test-dialect/TestDialect.h"
#include "test-dialect/TestDialectVersion.h"
#include "test-dialect/attributes/Enumerations.h"
#include "test-dialect/attributes/Parameters.h"
#include "test-dialect/ops/Properties.h"
#include "test-dialect/ops/ValueGroups.h"
#include "test-dialect/ops/Versions.h"
#include "test-dialect/ops/syntax/OptionalAttributes.h"
#include "test-dialect/ops/syntax/Results.h"
#include "tests/unit/pyxo/CollectedErrors.h"

using namespace pyxo;
using namespace test;

namespace {

/// Writes programs as bytecode for other versions of the dialect, and reads the bytecode.
class BytecodeTest : public testing::Test {
protected:
  BytecodeTest() { context.getOrLoadDialect<TestDialect>(); }

  // Parses the text with the current dialect and then encodes it as the given version would. A
  // failure is recorded without ending the test, and the bytes written so far are returned.
  std::string write(std::string text, TestDialectVersion version) {
    OwnedOperation module = parseSourceText(&context, "source", std::move(text));
    BytecodeWriterOptions options;
    options.dialectVersions["test"] = std::make_shared<TestDialectVersion>(version);
    dosk::raw_buffer_ostream stream;
    EXPECT_TRUE(module && succeeded(writeBytecode(module.get(), stream, options)));
    return std::string(stream.str());
  }
  OwnedOperation read(std::string bytes) { return readBytecode(std::move(bytes), "input", &context); }
  // Returns the last operation of the class that the walk meets, or a null one if there is none.
  // The result points into the module, which has to outlive it.
  template <class OpT>
  static OpT find(const OwnedOperation &module) {
    OpT found;
    module->walk([&](OpT op) { found = op; });
    return found;
  }

  PYXOContext context;
  CollectedErrors errors{context};
};

TEST_F(BytecodeTest, OlderFilesAreUpgraded) {
  // Has to exist before the program is written, because the writer prints its message during that
  // step.
  dosk::OutsCapture output;
  std::string bytes = write(R"(
    "test.versionedA"() <{dims = 5 : i64, modifier = true}> : () -> ()
    "test.versionedB"() <{attribute = #test.attr_params<10, 12>}> : () -> ()
    test.with_versioned_properties 3 | 4
  )",
                            {1, 3});
  EXPECT_EQ(output.str(), "downgrading op properties...\n");
  // In the older version, the two parameters were in reverse order.
  EXPECT_NE(bytes.find(std::string("\3\0\14\12", 4)), std::string::npos);

  OwnedOperation module = read(bytes);
  ASSERT_TRUE(module) << errors.front();
  // Version 1.3 doesn't carry everything: `modifier = true` comes back as false, and the 4 in `3 |
  // 4` as 0. The two parameters are swapped back into their current order.
  EXPECT_FALSE(find<TestVersionedOpA>(module).getModifier());
  EXPECT_EQ(find<TestVersionedOpB>(module).getAttribute(), TestAttrParamsAttr::get(&context, 10, 12));
  EXPECT_EQ(find<TestOpWithVersionedProperties>(module).getProp(), (VersionedProperties{3, 0}));
}

TEST_F(BytecodeTest, NewerFilesAreRefused) {
  EXPECT_FALSE(read(write("\"test.versionedA\"() <{dims = 5 : i64, modifier = true}> : () -> ()", {2, 1})));
  EXPECT_EQ(errors,
            std::vector<std::string>{"current test dialect version is 2.0, can't parse version: 2.1"});
  // The list still holds the error about version 2.1, and the next check expects exactly one
  // error.
  errors.clear();
  EXPECT_FALSE(
      read(write("\"test.versionedB\"() <{attribute = #test.attr_params<1, 2>}> : () -> ()", {3, 0})));
  ASSERT_EQ(errors.size(), 1u);
  // The message goes on with a byte position that depends on the encoding, so only its beginning
  // is compared. Unlike version 2.1 above, this file is refused at a record and not for its
  // version number.
  EXPECT_TRUE(errors.front().starts_with("can't read a record of dialect 'test' at byte ")) << errors.front();
}

TEST_F(BytecodeTest, OlderFilesMayHaveFewerGroupSizesButNotMore) {
  OwnedOperation module =
      parseSourceText(&context, "source", "%0:2 = test.format_multiple_variadic_results : (i64, i64), () ");
  BytecodeWriterOptions options;
  // With this format version, the group sizes stand in the file as the text of an attribute, which
  // the test can find and replace.
  options.formatVersion = 5;
  dosk::raw_buffer_ostream stream;
  ASSERT_TRUE(succeeded(writeBytecode(module.get(), stream, options)));

  const std::string written = "dense_array<i32, [2, 0]>";
  // Reads a fresh copy of the bytes in which the group sizes are replaced. The new text must be as
  // long as the old one, so the callers pad it with spaces or leave spaces out.
  auto readWith = [&](const std::string &sizes) {
    std::string bytes(stream.str());
    EXPECT_EQ(sizes.size(), written.size());
    return read(bytes.replace(bytes.find(written), written.size(), sizes));
  };
  // One size for two groups: the first keeps its two results, and the missing size must do no
  // harm. The module is a temporary that lives until the end of the full expression, so the size
  // is taken within it.
  EXPECT_EQ(find<FormatMultipleVariadicResults>(readWith("dense_array<i32, [2   ]>")).getResult0().size(),
            2u);
  EXPECT_TRUE(errors.empty());
  EXPECT_FALSE(readWith("dense_array<i32,[2,0,0]>"));
  EXPECT_FALSE(readWith("dense_array<i64, [2, 0]>"));
  ASSERT_EQ(errors.size(), 4u);
  // errors[0] comes from the file with three sizes, and errors[2] from the one whose sizes have 64
  // bits instead of 32.
  EXPECT_EQ(errors[0], "size mismatch for operand/result_segment_size");
  EXPECT_EQ(errors[2],
            "expected pyxo::detail::DenseArrayAttrImpl<int32_t>, but got: dense_array<i64, [2, 0]>");
}

TEST_F(BytecodeTest, PropertiesOfAnotherOperationAreRefused) {
  // In each case, the properties written for one operation are read as those of another, which
  // expects an attribute of a different kind. The error must name the expected kind and the
  // attribute found.
  struct Case {
    const char *text;
    // `written` is the operation's name in the file. The test overwrites it by `read`, which is as long.
    const char *written, *read, *error;
  } cases[] = {
      {"%0 = test.format_types_match_attr 5 : i32", "format_types_match_attr", "format_cpmd_nested_attr",
       "expected test::CompoundNestedOuterAttr, but got: 5 : i32"},
      {"test.format_opt_symbol_ref_attr_op @a", "format_opt_symbol_ref_attr_op",
       "format_optional_default_attrs", "expected SomeI64EnumAttr, but got: @a"},
  };
  for (const Case &test : cases) {
    std::string bytes = write(test.text, {2, 0});
    size_t name = bytes.find(test.written);
    ASSERT_NE(name, std::string::npos) << test.written;
    // The equal length keeps everything behind the name at its position, so the properties are the
    // first thing that doesn't fit.
    bytes.replace(name, strlen(test.written), test.read);
    errors.clear();
    EXPECT_FALSE(read(bytes)) << test.read;
    ASSERT_FALSE(errors.empty());
    EXPECT_EQ(errors.front(), test.error);
  }
}

TEST_F(BytecodeTest, PropertiesNeedTheirClass) {
  std::string bytes = write("test.format_optional_unit_property", {2, 0});
  // The dialect is not loaded in this context, so the operation has no class that could take the
  // properties. Errors go to the context that reads, which is why it needs a list of its own.
  PYXOContext other;
  CollectedErrors otherErrors{other};
  EXPECT_FALSE(readBytecode(bytes, "input", &other));
  ASSERT_FALSE(otherErrors.empty());
  EXPECT_EQ(otherErrors.front(),
            "operation 'test.format_optional_unit_property' is of no registered dialect");
}

TEST_F(BytecodeTest, InherentAttributesAreReadAsProperties) {
  // A context without the operation class writes inherent attributes among the discardable ones.
  PYXOContext other;
  other.allowUnregisteredDialects();
  // Parses and writes in the context without classes. The bytes don't depend on that context, so
  // `read` can load them into the fixture's context, where the classes exist.
  auto writeProgramWithoutClasses = [&](const std::string &text) {
    OwnedOperation module = parseSourceText(&other, "source", text);
    dosk::raw_buffer_ostream stream;
    EXPECT_TRUE(module && succeeded(writeBytecode(module.get(), stream)));
    return std::string(stream.str());
  };
  auto writeWithoutClass = [&](const std::string &attributes) {
    return writeProgramWithoutClasses("\"test.format_opt_attr_op_a\"() {" + attributes + "} : () -> ()");
  };
  OwnedOperation module = read(writeWithoutClass("opt_attr = 5 : i64, x"));
  ASSERT_TRUE(module) << errors.front();
  EXPECT_EQ(find<FormatOptAttrAOp>(module).getOptAttr(), 5u);
  // `x` means nothing to the operation and stays discardable, while `opt_attr` has moved to the
  // properties. Without the move, there would be two discardable attributes.
  EXPECT_EQ(find<FormatOptAttrAOp>(module)->getDiscardableAttrs().size(), 1u);
  // The constraint is checked during the move as well, so a string in place of the integer is
  // refused.
  EXPECT_FALSE(read(writeWithoutClass("opt_attr = \"5\"")));
  ASSERT_EQ(errors.size(), 1u);
  EXPECT_EQ(
      errors.front(),
      "'test.format_opt_attr_op_a' op attribute 'opt_attr' failed to satisfy constraint: 64-bit signless "
      "integer attribute");
  errors.clear();

  // As in text, the current name of an attribute takes precedence over its older name.
  module = read(writeProgramWithoutClasses(R"(%0 = "x.operand"() : () -> i32
    "test.attr_sized_operands"(%0) {operandSegmentSizes = dense_array<i32, [0, 1, 0, 0]>,
                                    operand_segment_sizes = dense_array<i32, [1, 0, 0, 0]>} : (i32) -> ())"));
  ASSERT_TRUE(module) << errors.front();
  // The sizes [0, 1, 0, 0] put the single operand into the second group. The sizes under the older
  // name, [1, 0, 0, 0], would put it into the first.
  EXPECT_EQ(find<AttrSizedOperandOp>(module).getB().size(), 1u);

  // If the properties contain the attribute as well, the file contradicts itself and is refused.
  module = parseSourceText(&context, "source", "test.format_opt_attr_op_a(5)");
  Operation *op = find<FormatOptAttrAOp>(module);
  NamedAttribute contradiction(StringAttr::get(&context, "opt_attr"), StringAttr::get(&context, "x"));
  // Takes over the properties, where opt_attr is 5, and adds an attribute of the same name to the
  // dictionary. Creating the operation directly keeps the two side by side, which makes the
  // contradiction.
  OwnedOperation forged(Operation::create(op->getLoc(), op->getName(), {}, {},
                                          DictionaryAttr::get(&context, contradiction),
                                          op->getPropertiesStorage()));
  dosk::raw_buffer_ostream stream;
  ASSERT_TRUE(succeeded(writeBytecode(forged.get(), stream)));
  EXPECT_FALSE(read(std::string(stream.str())));
  ASSERT_EQ(errors.size(), 1u);
  EXPECT_EQ(errors.front(),
            "'opt_attr' stands beside the properties of 'test.format_opt_attr_op_a' that it belongs to");
}

TEST_F(BytecodeTest, OnlyExistingVersionsCanBeParsed) {
  auto *interface = context.getOrLoadDialect("test")->getInterface<BytecodeDialectInterface>();
  // For an older major version, the minor version has no upper limit here, so 1.99 is accepted.
  // For the current one it has: 2.0 is accepted, but 2.1 is refused below.
  for (const char *text : {"0.1", "1.2", "1.99", "2.0"})
    EXPECT_TRUE(interface->parseVersion(text)) << text;
  // Both numbers are required, with nothing before, between or after them, not even a space. The
  // last text has a major version that doesn't fit into 32 bits.
  for (const char *text : {"", "1", "1.", ".2", "-1.0", "1.2.3", "2.1", "3.0", "1.2 ", "99999999999.0"})
    EXPECT_FALSE(interface->parseVersion(text)) << text;
}

TEST_F(BytecodeTest, AttributesThatDontReadBackAreRefused) {
  // Without any bit set, the attribute prints as #test.bit_enum<>, which the parser doesn't turn
  // back into the same attribute.
  Attribute none = TestBitEnumAttr::get(&context, TestBitEnum());
  OwnedOperation module = parseSourceText(&context, "source", "\"test.op\"() {text = \"kept\"} : () -> ()");
  // The walk also visits the module itself. The dictionary in the error is the module's, because
  // it lacks the `text` attribute of the inner operation.
  module->walk([&](Operation *op) { op->setAttr("none", none); });
  dosk::raw_buffer_ostream stream;
  EXPECT_FALSE(succeeded(writeBytecode(module.get(), stream)));
  // The failure must be found before the first byte goes out, so that no partial file is left
  // behind.
  EXPECT_TRUE(stream.str().empty());
  ASSERT_EQ(errors.size(), 1u);
  EXPECT_EQ(errors.front(),
            "can't be written as bytecode: the text of {none = #test.bit_enum<>} doesn't read back "
            "unchanged");
}

TEST_F(BytecodeTest, ResourcesNeedADialectThatCanStoreThem) {
  auto *dialect = context.getOrLoadDialect<TestDialect>();
  // Names the builtin dialect as the owner of the resource, although the attribute that prints the
  // handle belongs to the test dialect.
  AsmDialectResourceHandle handle(&context, TypeID::get<PYXOContext>(), context.getLoadedDialect("builtin"));
  // The verifier accepts all parameters and the parser fails every time. Printing is what matters
  // here, since it brings the handle into the text of the attribute.
  auto definition = DynamicAttrDefinition::get(
      "stray", dialect, [](EmitErrorFn, dosk::ArrayRef<Attribute>) { return dosk::success(); },
      [](AsmParser &, dosk::SmallVectorImpl<Attribute> &) { return dosk::failure(); },
      [handle](AsmPrinter &printer, dosk::ArrayRef<Attribute>) { printer.printResourceHandle(handle); });
  // Taken before the move below, which leaves `definition` empty. The dialect owns the object from
  // then on.
  DynamicAttrDefinition *stray = definition.get();
  dialect->registerDynamicAttr(std::move(definition));

  OwnedOperation module = parseSourceText(&context, "source", "");
  module->setAttr("stray", DynamicAttr::get(stray));
  dosk::raw_buffer_ostream stream;
  EXPECT_FALSE(succeeded(writeBytecode(module.get(), stream)));
}

/// A dialect with one type, whose record is a list of numbers.
struct NumbersType
    : pyxo::detail::StorageUserBase<NumbersType, Type, TypeStorage, pyxo::detail::TypeUniquer> {
  static constexpr dosk::StringRef name = "numbers.list";
  using Base::Base;
};
// Stores the static list `numbers` as the record of its type. The type itself has no parameters,
// so a test sets the list before writing and inspects it after reading.
struct NumbersDialect : Dialect {
  struct Interface : BytecodeDialectInterface {
    using BytecodeDialectInterface::BytecodeDialectInterface;
    dosk::LogicalResult writeType(Type, DialectBytecodeWriter &writer) const override {
      writeToPyxoBytecode(writer, dosk::ArrayRef<int64_t>(numbers));
      return dosk::success();
    }
    // Reads into the elements that the list already has, so its current size is the number of
    // elements expected. A null type reports the failure to the caller.
    Type readType(DialectBytecodeReader &reader) const override {
      bool isRead = succeeded(readFromPyxoBytecode(reader, dosk::MutableArrayRef<int64_t>(numbers)));
      return isRead ? Type(NumbersType::get(reader.getContext())) : Type();
    }
  };
  explicit NumbersDialect(PYXOContext *context)
      : Dialect(getDialectNamespace(), context, TypeID::get<NumbersDialect>()) {
    addTypes<NumbersType>();
    addInterfaces<Interface>();
  }
  static dosk::StringRef getDialectNamespace() { return "numbers"; }

  // Shared by writing and reading. Being static, it can be changed from the const methods of the
  // interface.
  static inline std::vector<int64_t> numbers;
};

TEST_F(BytecodeTest, ArraysOfNumbersKeepTheirLength) {
  context.getOrLoadDialect<NumbersDialect>();
  OwnedOperation module = parseSourceText(&context, "source", "%0 = \"test.op\"() : () -> i32");
  // The program is parsed with i32 as a placeholder, and the result then gets the type whose
  // record is tested.
  module->getRegion(0).front().front().getResult(0).setType(NumbersType::get(&context));
  std::vector<int64_t> &numbers = NumbersDialect::numbers;
  numbers = {1, -2, INT64_MIN};
  dosk::raw_buffer_ostream stream;
  ASSERT_TRUE(succeeded(writeBytecode(module.get(), stream)));
  // Keeps the length but wipes the values, so the numbers compared below must come from the file.
  numbers = {0, 0, 0};
  EXPECT_TRUE(read(std::string(stream.str())));
  EXPECT_EQ(numbers, (std::vector<int64_t>{1, -2, INT64_MIN}));

  // Room for two numbers, while the file holds three. The reader must refuse this rather than
  // write past the end or drop a number.
  numbers = {0, 0};
  EXPECT_FALSE(read(std::string(stream.str())));
  ASSERT_FALSE(errors.empty());
  EXPECT_EQ(errors.front(), "array size mismach when reading properties: 3 vs expected 2");
}

}  // namespace
