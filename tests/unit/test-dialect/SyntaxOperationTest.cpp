/*
 * Creates operations through many builder overloads, changes them through setters and operand
 * ranges, and compares the printed result. The fixture parses a module whose first operation
 * supplies the operands `a`, `b` and `i32Value`. New operations are added behind it, and `getText`
 * prints just those, so expected texts follow the order of the calls. Further tests use adaptors,
 * which read or verify operands and properties apart from an operation, set attributes by name,
 * and parse printed text again.
 */
#include <gtest/gtest.h>

#include "pyxo/interfaces/InferTypeOpInterface.h"
#include "pyxo/ir/Builders.h"
#include "pyxo/ir/Context.h"
#include "pyxo/ir/Diagnostics.h"
#include "pyxo/ir/Verifier.h"
#include "pyxo/text/Parser.h"
#include "pyxo/text/Printer.h"
#include "test-dialect/TestDialect.h"
#include "test-dialect/ops/Locations.h"
#include "test-dialect/ops/Naming.h"
#include "test-dialect/ops/TypeInference.h"
#include "test-dialect/ops/syntax/Attributes.h"
#include "test-dialect/ops/syntax/ClauseSets.h"
#include "test-dialect/ops/syntax/CustomDirectives.h"
#include "test-dialect/ops/syntax/Literals.h"
#include "test-dialect/ops/syntax/OptionalAttributes.h"
#include "test-dialect/ops/syntax/Properties.h"
#include "test-dialect/ops/syntax/Regions.h"
#include "tests/unit/pyxo/CollectedErrors.h"

// Tests the C++ functions of generated operation classes. The printed operations show the effect of the
// calls.

using namespace pyxo;
using namespace test;

namespace {

class SyntaxOperationTest : public testing::Test {
protected:
  SyntaxOperationTest() {
    context.getOrLoadDialect<TestDialect>();
    // The first two values are i64 and the third is i32. The types matter, because some operations
    // print them or take their result types from them.
    module = parseSourceText(&context, "source", "%0, %1, %2 = \"some.values\"() : () -> (i64, i64, i32)");
    Block &body = module->getRegion(0).front();
    a = body.front().getResult(0);
    b = body.front().getResult(1);
    i32Value = body.front().getResult(2);
    // Builders insert at the end of the module's body, so operations are printed in the order in
    // which they are created.
    builder.setInsertionPointToEnd(&body);
  }

  /// Prints the operations that follow "some.values", whose results are printed as "%0#0" to "%0#2".
  std::string getText() {
    dosk::raw_buffer_ostream stream;
    printOperation(module.get(), stream);
    // Starts with a line break because the expected raw strings do, which lets their text begin on
    // a line of its own.
    std::string text(stream.str()), result = "\n";
    // Moves to the start of the line after "some.values".
    size_t line = text.find('\n', text.find("some.values")) + 1;
    // Stops at the brace that closes the module. Each line loses its indentation of two spaces and
    // keeps its line break: for "  test.x", `end - line` is 8, so 7 characters are copied,
    // "test.x" and the break.
    for (size_t end; (end = text.find('\n', line)) != std::string::npos && text[line] != '}'; line = end + 1)
      result += text.substr(line + 2, end - line - 1);
    return result;
  }
  // An empty text gives a null attribute, which the tests use to remove one.
  Attribute read(dosk::StringRef text) { return text.empty() ? Attribute() : parseAttribute(&context, text); }

  PYXOContext context;
  OpBuilder builder{&context};
  Location location = builder.getUnknownLoc();
  // Owns the created operations as well, since they are inserted into its body. It is declared
  // after the context, so it is destroyed first.
  OwnedOperation module;
  Value a, b, i32Value;
  CollectedErrors errors{context};
};

TEST_F(SyntaxOperationTest, BuildersAcceptGroupsAttributesAndPlainCppTypes) {
  // Carries the location itself, so calls with `implicit` leave that argument out. It inserts at
  // the end of the same block, which keeps the printed lines in the order of the calls.
  ImplicitLocOpBuilder implicit(location, builder);
  Type i32 = builder.getI32Type(), i64 = builder.getI64Type();
  // A null value leaves out the optional operand. The text then has one operand before the arrow
  // instead of two, as in the second printed line.
  FormatCustomDirectiveOperands::create(builder, location, a, Value(), ValueRange{b, a});
  FormatCustomDirectiveOperands::create(implicit, TypeRange(), a, b, ValueRange());
  OIListSimple::create(builder, location, Value(), a, Value());
  // A flag can be given as a bool or as an attribute. `true` prints "nowait", and the null
  // attribute in the next call prints nothing.
  OIListCustom::create(builder, location, ValueRange{a}, i32Value, true);
  OIListCustom::create(builder, location, ValueRange{a}, Value(), UnitAttr());
  OIListTrivialProperties::create(builder, location, false, true, false);
  FormatCustomDirectiveResults::create(builder, location, i32, Type(), TypeRange{i64, i32});
  // The plain number 7 is stored as an i64 attribute, so it prints like the ready-made attribute
  // in the next call. A null second attribute is left out of the dictionary.
  FormatAttrDictWithKeywordOp::create(builder, location, uint64_t(7), builder.getI64IntegerAttr(8));
  FormatAttrDictWithKeywordOp::create(builder, location, builder.getI64IntegerAttr(7), IntegerAttr());
  FormatLiteralFollowingOptionalGroup::create(builder, location, i32, Attribute());
  // The second argument, "default", doesn't appear in the text, while "text" and case10 do. With
  // three null attributes, nothing follows the operation's name.
  FormatOptionalDefaultAttrs::create(builder, location, "text", "default", SomeI64Enum::Case10);
  FormatOptionalDefaultAttrs::create(builder, location, StringAttr(), StringAttr(), SomeI64EnumAttr());
  FormatOptionalPropDict::create(builder, location, std::optional<dosk::StringRef>("text"), 1);
  // The first result that is printed with a number. The results of `FormatCustomDirectiveResults`
  // have names of their own, so counting continues with %1 here.
  FormatBuildableTypeOp::create(builder, location, a);
  FormatBuildableTypeOp::create(builder, location, ValueRange{a});
  TestLocationAttrOp::create(implicit, location);
  TestOpWithPropertiesAndInferredType::create(builder, location, 3, 5, builder.getUnitAttr());
  EXPECT_EQ(getText(), R"(
test.format_custom_directive_operands %0#0 -> (%0#1, %0#0)
test.format_custom_directive_operands %0#0, %0#1 -> ()
test.oilist_with_simple_args otherKeyword %0#0 : i64
test.oilist_custom private(%0#0 : i64) reduction (%0#2)  nowait
test.oilist_custom private(%0#0 : i64)
test.oilist_with_keywords_only_properties otherKeyword
%result, %varResults:2 = test.format_custom_directive_results  : i32 -> (i64, i32)
test.format_attr_dict_w_keyword attributes {attr = 7 : i64, opt_attr = 8 : i64}
test.format_attr_dict_w_keyword attributes {attr = 7 : i64}
test.format_literal_following_optional_group : i32
test.format_optional_default_attrs "text" case10
test.format_optional_default_attrs
test.format_optional_prop_dict <{a = ["text"]}>
%1 = test.format_buildable_type_op %0#0
%2 = test.format_buildable_type_op %0#0
test.op_with_loc_attr unknown_loc
%3 = test.with_properties_and_inferred_type 3 <{packed, rhs = 5 : i64}>
)");
}

TEST_F(SyntaxOperationTest, BuildersFromListsConvertAttributesAndCopyProperties) {
  // `FormatAttrOp` takes `attr` out of this list and prints it as 5, while it doesn't know `x` and
  // prints it in braces. `pop_back` then removes `attr`, which the second operation has no use
  // for.
  std::vector<pyxo::NamedAttribute> attributes = {builder.getNamedAttr("x", builder.getUnitAttr()),
                                                  builder.getNamedAttr("attr", builder.getI64IntegerAttr(5))};
  FormatAttrOp::create(builder, location, TypeRange(), ValueRange(), attributes);
  attributes.pop_back();
  FormatOptionalUnitAttr::Properties properties{builder.getUnitAttr()};
  FormatOptionalUnitAttr::create(builder, location, TypeRange(), ValueRange(), properties, attributes);
  // The builder must copy the struct and not move from it, so the caller can use it again.
  EXPECT_TRUE(properties.is_optional);
  EXPECT_EQ(getText(), R"(
test.format_attr_op 5 {x}
test.format_optional_unit_attribute is_optional {x}
)");

  // If all operands are passed as one list, the builder doesn't know the lengths of the groups, and stores 0
  // for each.
  auto sized = FormatCustomDirectiveOperands::create(builder, location, TypeRange(), ValueRange{a, b});
  EXPECT_EQ(sized.getVarOperands().size(), 0u);
  auto results = FormatCustomDirectiveResults::create(builder, location, TypeRange{builder.getI32Type()});
  EXPECT_EQ(results->getInherentAttr("resultSegmentSizes"), read("dense_array<i32, [0, 0, 0]>"));
}

TEST_F(SyntaxOperationTest, BuildersCreateTheGivenNumberOfRegions) {
  // The number means different things. This builder counts the variable regions, so 2 gives 3
  // regions in all, whereas the builder that takes lists uses 2 as the total.
  EXPECT_EQ(FormatCustomDirectiveRegions::create(builder, location, 2u)->getNumRegions(), 3u);
  EXPECT_EQ(FormatCustomDirectiveRegions::create(builder, location, TypeRange(), ValueRange(),
                                                 dosk::ArrayRef<pyxo::NamedAttribute>(), 2u)
                ->getNumRegions(),
            2u);
  EXPECT_EQ(FormatVariadicRegionAOp::create(builder, location, 0u)->getNumRegions(), 0u);
  auto implicitTerminator = FormatFormatRegionImplicitTerminatorAOp::create(builder, location);
  // The builder leaves the region without a block, and the verifier accepts that.
  EXPECT_TRUE(implicitTerminator.getRegion().empty());
  EXPECT_TRUE(succeeded(verify(implicitTerminator.getOperation())));
}

/// The operation's own text contains the number of results, but not their types. So a few bytes could stand
/// for many results, which the parser refuses.
TEST_F(SyntaxOperationTest, ManyResultsReadBack) {
  for (size_t count : {64, 65, 1'000, 180'000}) {
    // The new module replaces the one from the fixture. `a`, `b` and `i32Value` are gone after
    // this, and the builder needs an insertion point in the new body.
    module = parseSourceText(&context, "source", "");
    builder.setInsertionPointToEnd(&module->getRegion(0).front());
    std::vector<Type> types(count, builder.getI32Type());
    // Adds operations until there are at least 200,000 results: 3,125 operations with 64 results
    // each, but just 2 with 180,000.
    for (size_t results = 0; results < 200'000; results += count)
      StringAttrPrettyNameOp::create(builder, location, types, builder.getArrayAttr({}));
    dosk::raw_buffer_ostream stream;
    printOperation(module.get(), stream);
    EXPECT_TRUE(parseSourceText(&context, "printed", std::string(stream.str()))) << count;
  }
}

TEST_F(SyntaxOperationTest, SettersStoreAttributesAndRemoveOptionalOnes) {
  auto optional = FormatOptAttrAOp::create(builder, location, IntegerAttr());
  EXPECT_EQ(optional.getOptAttr(), std::nullopt);
  // The attribute stores 64 bits without a sign of its own. The same bits print as -1 and are read
  // back as the largest unsigned number.
  optional.setOptAttr(UINT64_MAX);
  EXPECT_EQ(optional.getOptAttr(), UINT64_MAX);
  auto removed = FormatOptAttrBOp::create(builder, location, builder.getI64IntegerAttr(5));
  // Removes the attribute, so the printed operation ends after its name, without parentheses.
  removed.setOptAttr(std::nullopt);
  auto enumeration = FormatOptionalEnumAttr::create(builder, location, SomeI64EnumAttr());
  enumeration.setAttr(SomeI64Enum::CaseLarse);
  EXPECT_EQ(enumeration.getAttr(), SomeI64Enum::CaseLarse);
  auto unit = TestEllipsisOp::create(builder, location, ValueRange{a}, true);
  // Removes the flag that the builder set. The "..." at the end of the printed line stays without
  // it.
  unit.setVariadic(false);
  auto name = FormatSymbolNameAttrOp::create(builder, location, "alpha");
  EXPECT_EQ(name.getAttr(), "alpha");
  // A name with a space can't be printed bare, so the text has it in quotes after the "@".
  name.setAttr("two words");
  auto type =
      FormatLiteralFollowingOptionalGroup::create(builder, location, builder.getI32Type(), Attribute());
  type.setType(builder.getF32Type());
  EXPECT_EQ(type.getType(), builder.getF32Type());
  auto bits = OpWithTwoDefaultBitEnumProps::create(builder, location, TestBitEnum::Read,
                                                   TestBitEnumVerticalBar::User);
  bits.setValue1(TestBitEnum::Write);
  EXPECT_EQ(getText(), R"(
test.format_opt_attr_op_a(-1)
test.format_opt_attr_op_b
test.format_optional_enum_attr caseLarse
test.ellipsis(%0#0) : i64 ...
test.format_symbol_name_attr_op @"two words"
test.format_literal_following_optional_group : f32
test.op_with_two_default_bit_enum_props write
)");
}

TEST_F(SyntaxOperationTest, ChangedGroupsUpdateTheirSizes) {
  auto op = FormatCustomDirectiveOperands::create(builder, location, a, b, ValueRange{a});
  // The operands start as a, then b as the optional one, then a. The last group grows to a, b, b,
  // and clearing the optional group moves it one place forward. If the stored sizes didn't follow,
  // operands would be printed in the wrong group.
  op.getVarOperandsMutable().append(ValueRange{b, b});
  op.getOptOperandMutable().clear();
  EXPECT_EQ(getText(), "\ntest.format_custom_directive_operands %0#0 -> (%0#0, %0#1, %0#1)\n");
  op.getOptOperandMutable().assign(a);
  // The optional operand is a again, which moves the last group back. Erasing two elements from
  // index 0 of that group removes its a and its first b, so one b is left.
  op.getVarOperandsMutable().erase(0, 2);
  EXPECT_EQ(getText(), "\ntest.format_custom_directive_operands %0#0, %0#0 -> (%0#1)\n");
}

TEST_F(SyntaxOperationTest, AdaptorsReadAnOperationOrItsParts) {
  auto op = FormatCustomDirectiveOperands::create(builder, location, a, Value(), ValueRange{b, a});
  FormatCustomDirectiveOperandsAdaptor adaptor(op);
  EXPECT_EQ(adaptor.getOperand(), a);
  EXPECT_FALSE(adaptor.getOptOperand());
  EXPECT_EQ(adaptor.getVarOperands(), (ValueRange{b, a}));
  // The adaptor keeps the group sizes that the operation had when the adaptor was created.
  op.getVarOperandsMutable().clear();
  // The sizes were 1, 0 and 2, so group 2 starts at 1 + 0 = 1 and has the length 2. With the
  // current sizes of the operation, the length would be 0.
  EXPECT_EQ(adaptor.getODSOperandIndexAndLength(2, 3), std::pair(1u, 2u));

  // Adaptors can also contain a constant for each operand, or a range of values for each operand.
  Attribute constants[] = {builder.getI64IntegerAttr(1), Attribute(), builder.getI64IntegerAttr(3)};
  // One entry for each group. The last group therefore starts at index 2, which is where
  // `constants` holds the number 3.
  FormatCustomDirectiveOperands::Properties properties{{1, 1, 1}};
  FormatCustomDirectiveOperands::FoldAdaptor folding(constants, DictionaryAttr(), properties);
  EXPECT_EQ(folding.getVarOperands().front(), constants[2]);
  ValueRange ranges[] = {ValueRange{a, b}, ValueRange(), ValueRange{b}};
  FormatCustomDirectiveOperands::GenericAdaptor<dosk::ArrayRef<ValueRange>> converting(
      ranges, DictionaryAttr(), properties);
  // The group sizes count ranges and not single values. Operand 0 stands for the whole first
  // range, which has the two values a and b.
  EXPECT_EQ(converting.getOperand().size(), 2u);
}

TEST_F(SyntaxOperationTest, AdaptorsVerifyOnlyAttributesAndProperties) {
  // Both attributes of this operation must have 64 bits, so `narrow` is the wrong one below.
  IntegerAttr narrow = builder.getI32IntegerAttr(5), wide = builder.getI64IntegerAttr(5);
  using Numbers = FormatAttrDictWithKeywordOpAdaptor;
  using Words = OpWithTwoDefaultEnumPropsAdaptor;
  // These properties are empty, so the required attribute is missing. In the next call `attr` is
  // valid and the optional attribute has the wrong width.
  EXPECT_FALSE(succeeded(Numbers(ValueRange(), DictionaryAttr()).verify(location)));
  EXPECT_FALSE(
      succeeded(Numbers(ValueRange(), DictionaryAttr(), Numbers::Properties{wide, narrow}).verify(location)));
  EXPECT_FALSE(
      succeeded(Words(ValueRange(), DictionaryAttr(), Words::Properties{TestEnum(), TestOtherEnum(3)})
                    .verify(location)));
  // Default properties are valid, so this call adds no message. The three messages belong to the
  // three failures above, in the same order.
  EXPECT_TRUE(succeeded(Words(ValueRange(), DictionaryAttr()).verify(location)));
  EXPECT_EQ(
      errors,
      (std::vector<std::string>{
          "'test.format_attr_dict_w_keyword' op requires attribute 'attr'",
          "'test.format_attr_dict_w_keyword' op attribute 'opt_attr' failed to satisfy constraint: 64-bit "
          "signless integer attribute",
          "'test.op_with_two_default_enum_props' op property 'value2' failed to satisfy constraint: another "
          "test enum"}));
}

TEST_F(SyntaxOperationTest, InherentAttributesAreSetByNameAndClass) {
  struct Case {
    // `text` is parsed, then the attribute `name` is set to `value`, and `expected` is the printed
    // result. A value of the wrong class removes the old one: case5 disappears if it is set to 7 :
    // i64 or 10 : i32, as it does with a null attribute. An unknown name changes nothing. The unit
    // property is different and stays set when it is given `false`.
    const char *text, *name, *value, *expected;
  } cases[] = {
      {"test.format_opt_symbol_ref_attr_op @a", "opt_attr", "@b", "test.format_opt_symbol_ref_attr_op @b"},
      {"test.format_opt_symbol_ref_attr_op @a", "opt_attr", "\"b\"", "test.format_opt_symbol_ref_attr_op"},
      {"test.format_opt_symbol_ref_attr_op @a", "other", "@b", "test.format_opt_symbol_ref_attr_op @a"},
      {"test.format_optional_enum_attr case5", "attr", "10 : i64", "test.format_optional_enum_attr case10"},
      {"test.format_optional_enum_attr case5", "attr", "7 : i64", "test.format_optional_enum_attr"},
      {"test.format_optional_enum_attr case5", "attr", "10 : i32", "test.format_optional_enum_attr"},
      {"test.format_optional_enum_attr case5", "attr", "", "test.format_optional_enum_attr"},
      {"test.format_optional_unit_property is_optional", "is_optional", "false",
       "test.format_optional_unit_property is_optional"},
      {"test.format_literal_following_optional_group : i32", "value", "\"x\"",
       "test.format_literal_following_optional_group(\"x\") : i32"},
  };
  for (const Case &test : cases) {
    // Each case parses its own module, so no change carries over to the next case.
    OwnedOperation parsed = parseSourceText(&context, "source", test.text);
    Operation &op = parsed->getRegion(0).front().front();
    op.setInherentAttr(builder.getStringAttr(test.name), read(test.value));
    dosk::raw_buffer_ostream stream;
    printOperation(&op, stream);
    EXPECT_EQ(stream.str(), std::string(test.expected) + "\n") << test.name << " = " << test.value;
  }
}

TEST_F(SyntaxOperationTest, ResultTypesAreComparedWithInferredTypes) {
  InferTypeOpInterface op(FormatBuildableTypeOp::create(builder, location, a));
  // Takes the types by value, because the call gets a list that it could change.
  auto refine = [&](std::optional<Location> place, dosk::SmallVector<Type> types) {
    return succeeded(op.refineReturnTypes(&context, place, ValueRange{a}, {}, {}, {}, types));
  };
  EXPECT_TRUE(refine(location, {builder.getI64Type()}));
  // One type is expected and none is given. Without a location this fails silently, while the i32
  // below is reported.
  EXPECT_FALSE(refine(std::nullopt, {}));
  EXPECT_TRUE(errors.empty());
  EXPECT_FALSE(refine(location, {builder.getI32Type()}));
  EXPECT_EQ(errors, std::vector<std::string>{
                        "'test.format_buildable_type_op' op inferred type(s) i64 are incompatible "
                        "with return type(s) of operation i32"});
}

}  // namespace
