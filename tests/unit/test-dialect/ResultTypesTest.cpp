/*
 * Checks the result types that operation classes work out for themselves. `infer` finds the
 * interface methods by operation name and calls them with a block's arguments as sample operands,
 * so no operation has to exist. `build` takes the other way: it creates an operation through a
 * builder, copies its result types and destroys it. The remaining tests compare given types with
 * inferred ones, and expect the process to end if a builder can't infer any.
 */
#include <gtest/gtest.h>

#include "pyxo/ir/Builders.h"
#include "pyxo/ir/Diagnostics.h"
#include "pyxo/text/Parser.h"
#include "test-dialect/TestDialect.h"
#include "test-dialect/ops/syntax/TypeInference.h"
#include "tests/unit/pyxo/CollectedErrors.h"

// Tests inferred result types: before the operation exists, and in builders.

using namespace pyxo;
using namespace test;

namespace {

using Types = std::vector<Type>;

class ResultTypesTest : public testing::Test {
protected:
  ResultTypesTest() {
    context.getOrLoadDialect<TestDialect>();
    // The tests rely on this order: argument 0 is i32, argument 1 is f32 and argument 2 is i16.
    // Block arguments provide typed values without an operation that defines them.
    for (Type type : {i32, f32, i16})
      block.addArgument(type, location);
  }

  /// Returns the first `count` of three values, which have the types i32, f32 and i16.
  ValueRange firstValues(unsigned count) { return ValueRange(block.getArguments()).take_front(count); }

  /// Returns the result types that the class of operation `name` infers, or nothing if that fails.
  std::optional<Types> infer(dosk::StringRef name, ValueRange operands, DictionaryAttr attributes = {},
                             PropertyRef properties = {}, RegionRange regions = {}) {
    dosk::SmallVector<Type> types;
    // The methods are called through the interface's table, because there is no operation to call
    // them on.
    if (failed(getMethods(name)->inferReturnTypes(&context, location, operands, attributes, properties,
                                                  regions, types)))
      return std::nullopt;
    return Types(types.begin(), types.end());
  }
  // Finds the inference methods by operation name. The name must belong to an operation with this
  // interface, since callers use the result without testing it.
  const InferTypeOpInterface::Concept *getMethods(dosk::StringRef name) {
    return static_cast<const InferTypeOpInterface::Concept *>(
        OperationName(name, &context).getInterface(InferTypeOpInterface::getInterfaceID()));
  }
  DictionaryAttr parseAttributes(dosk::StringRef text) {
    return cast<DictionaryAttr>(parseAttribute(&context, text));
  }

  PYXOContext context;
  OpBuilder builder{&context};
  Location location = builder.getUnknownLoc();
  // These are initialised from `builder`, so they must be declared after it. The constructor's
  // body then uses them to fill `block`.
  Type i16 = builder.getIntegerType(16), i32 = builder.getI32Type(), f32 = builder.getF32Type();
  Block block;
  CollectedErrors errors{context};
};

TEST_F(ResultTypesTest, ReplaceTheOldContentsOfTheList) {
  Type tensor = RankedTensorType::get({4}, i32);
  block.addArgument(tensor, location);
  block.addArgument(tensor, location);
  for (const char *name :
       {"test.op_with_infer_type_if", "test.op_with_infer_type_adaptor_if", "test.op_with_refine_type_if",
        "test.op_with_shaped_type_infer_type_if", "test.op_with_shaped_type_infer_type_adaptor_if"}) {
    // Two old entries that must disappear. If a class appended its type instead of replacing the
    // list, the size would be 3, not 1.
    dosk::SmallVector<Type> types = {f32, f32};
    // Skips the three arguments from the fixture, which leaves the two tensors added above.
    ValueRange operands = ValueRange(block.getArguments()).drop_front(3);
    EXPECT_TRUE(succeeded(
        getMethods(name)->inferReturnTypes(&context, location, operands, {}, {}, RegionRange(), types)))
        << name;
    EXPECT_EQ(types.size(), 1u) << name;
  }
}

TEST_F(ResultTypesTest, FollowFromOperands) {
  Type tuple = TupleType::get(&context, {i32});
  struct Case {
    const char *name;
    // How many of the fixture's values are passed. For example, 2 means an i32 and an f32.
    unsigned operands;
    // No value means that inference must fail, while an empty list means that it succeeds without
    // results.
    std::optional<Types> types;
  } cases[] = {
      {"test.format_infer_type", 0, Types{i16}},
      {"test.format_infer_type2", 2, Types{i16}},
      {"test.format_infer_type_all_types", 0, Types{}},
      {"test.format_infer_type_all_types_two_operands", 3, Types{i32, f32, i16}},
      {"test.format_infer_type_regions", 0, std::nullopt},
      {"test.format_all_types_match_attr", 0, std::nullopt},
      {"test.format_all_types_match_attr", 1, Types{i32}},
      {"test.format_all_types_match_var", 1, std::nullopt},
      {"test.format_all_types_match_var", 3, Types{f32}},
      {"test.format_types_match_context", 0, std::nullopt},
      {"test.format_types_match_context", 1, Types{tuple}},
      {"test.format_types_match_var", 0, std::nullopt},
      {"test.format_types_match_var", 2, Types{i32}},
  };
  // The cases with different counts show which operand decides. "test.format_all_types_match_var"
  // fails with one operand and gives f32 with three, which is the type of the second.
  for (const Case &test : cases)
    EXPECT_EQ(infer(test.name, firstValues(test.operands)), test.types) << test.name << test.operands;
  // The failing cases stay silent even though `infer` passes a location.
  EXPECT_TRUE(errors.empty());
}

/// These operations have the trait SameOperandsAndResultType. Their constraints allow only i32, which the
/// verifier checks later.
TEST_F(ResultTypesTest, FollowFromOperandsEvenIfOnlyOneTypeIsAllowed) {
  // Takes the i32 and the f32 value and drops the first, so a single f32 operand is left.
  ValueRange withF32 = firstValues(2).drop_front(1);
  for (const char *name :
       {"test.loc_dst", "test.op_idempotent_trait", "test.op_idempotent_trait_binary",
        "test.op_involution_trait_no_operation_fold", "test.op_involution_trait_failing_operation_fold",
        "test.op_involution_trait_succesful_operation_fold"}) {
    EXPECT_EQ(infer(name, withF32), Types{f32}) << name;
    // Without operands there is no type to copy, so inference must fail instead of falling back to
    // i32.
    EXPECT_EQ(infer(name, {}), std::nullopt) << name;
  }
  // "test.loc_src" doesn't have the trait.
  EXPECT_EQ(infer("test.loc_src", withF32), Types{i32});
}

TEST_F(ResultTypesTest, FollowFromAttributesWithoutProperties) {
  dosk::StringRef name = "test.format_types_match_attr";
  DictionaryAttr typed = parseAttributes("{value = 7 : i32}");
  EXPECT_EQ(infer(name, {}, typed), Types{i32});
  // The key is there, but its value has no type that the result could take.
  EXPECT_EQ(infer(name, {}, parseAttributes("{value}")), std::nullopt);
  FormatTypesMatchAttrOp::Properties properties;
  // Properties take precedence over the dictionary once they are passed. Here they are empty, so
  // inference fails although `typed` has an i32 value. After `value` is set to an i16 number, the
  // result is i16.
  EXPECT_EQ(infer(name, {}, typed, PropertyRef::of(properties)), std::nullopt);
  properties.value = cast<TypedAttr>(builder.getIntegerAttr(i16, 7));
  EXPECT_EQ(infer(name, {}, typed, PropertyRef::of(properties)), Types{i16});
}

TEST_F(ResultTypesTest, GivenTypesAreComparedWithInferredTypes) {
  const auto *methods = getMethods("test.format_infer_type_all_types");
  // Returns whether the given types agree with those inferred from an i32 and an f32 operand.
  // `place` decides whether a disagreement is reported.
  auto refine = [&](std::optional<Location> place, Types given) {
    dosk::SmallVector<Type> types(given.begin(), given.end());
    bool agrees = succeeded(
        methods->refineReturnTypes(&context, place, firstValues(2), DictionaryAttr(), {}, {}, types));
    // The call gets a list that it could change, so this makes sure that the given types are still
    // there, whether they agree or not.
    EXPECT_EQ(Types(types.begin(), types.end()), given);
    return agrees;
  };
  EXPECT_TRUE(refine(location, {i32, f32}));
  // A type is missing, but without a location the failure is silent. The next check depends on
  // that.
  EXPECT_FALSE(refine(std::nullopt, {i32}));
  EXPECT_TRUE(errors.empty());
  // Both types occur, but in the wrong order. Types are compared by position.
  EXPECT_FALSE(refine(location, {f32, i32}));
  EXPECT_EQ(errors,
            std::vector<std::string>{"'test.format_infer_type_all_types' op inferred type(s) i32, f32 are "
                                     "incompatible with return type(s) of operation f32, i32"});
}

/// Creates an operation and returns its result types.
template <class OpT, class... Args>
Types build(OpBuilder &builder, Args &&...arguments) {
  Operation *op = OpT::create(builder, builder.getUnknownLoc(), std::forward<Args>(arguments)...);
  Types types(op->getResultTypes().begin(), op->getResultTypes().end());
  // The tests never give this builder an insertion point, so the operation belongs to no block and
  // has to be destroyed by hand. The types must be copied before that.
  op->destroy();
  return types;
}

TEST_F(ResultTypesTest, BuildersInferTypesOrUseTheGivenTypes) {
  Value first = block.getArgument(0), second = block.getArgument(1);
  TypedAttr seven = cast<TypedAttr>(builder.getI32IntegerAttr(7));
  NamedAttribute value(builder.getStringAttr("value"), seven);

  EXPECT_EQ(build<FormatInferTypeOp>(builder), Types{i16});
  // A given type replaces the inferred one: the same operation has the result i16 in the line
  // above and i32 here.
  EXPECT_EQ(build<FormatInferTypeOp>(builder, i32), Types{i32});
  // The result types follow both operand groups in order: i32 from the first group, then i32 and
  // f32 from the second.
  EXPECT_EQ(build<FormatInferTypeAllOperandsAndTypesTwoOperandsOp>(builder, firstValues(1), firstValues(2)),
            (Types{i32, i32, f32}));
  EXPECT_EQ(build<FormatInferTypeVariadicOperandsOp>(builder, firstValues(1), firstValues(2)),
            (Types{i32, i32, f32}));
  EXPECT_EQ(build<FormatInferTypeRegionsOp>(builder), Types{});
  EXPECT_EQ(build<FormatAllTypesMatchVarOp>(builder, first, second), Types{f32});
  EXPECT_EQ(build<FormatTypesMatchAttrOp>(builder, seven), Types{i32});
  // This builder gets the attribute in a list by name and must still find it in time to infer i32
  // from it.
  EXPECT_EQ(build<FormatTypesMatchAttrOp>(builder, ValueRange(), dosk::ArrayRef<NamedAttribute>(value)),
            Types{i32});
  EXPECT_EQ(build<FormatTypesMatchContextOp>(builder, first), Types{TupleType::get(&context, {i32})});
  EXPECT_EQ(build<FormatInferVariadicTypeFromNonVariadic>(builder, firstValues(2)), Types{i32});
  // A null type and a null value leave out the optional parts, so there is no result.
  EXPECT_EQ(build<FormatTypesMatchOptionalOp>(builder, Type(), Value()), Types{});

  // `build` also infers the result type from an attribute that was added to the state before.
  OperationState state(location, FormatTypesMatchAttrOp::getOperationName());
  state.addAttribute("value", seven);
  FormatTypesMatchAttrOp::build(builder, state, ValueRange());
  EXPECT_EQ(state.types, dosk::ArrayRef<Type>(i32));
}

TEST_F(ResultTypesTest, BuildersEndTheProcessIfInferenceFails) {
  // `FollowFromOperands` shows that inference fails for this operation with one operand. A builder
  // has to return an operation, so it ends the process instead. GoogleTest runs the statement in a
  // child process, and the test itself goes on.
  EXPECT_DEATH(FormatAllTypesMatchVarOp::create(builder, location, firstValues(1)),
               "Failed to infer result type\\(s\\)\\.");
  EXPECT_DEATH(FormatInferVariadicTypeFromNonVariadic::create(builder, location, ValueRange()),
               "Failed to infer result type\\(s\\)\\.");
  EXPECT_DEATH(FormatTypesMatchAttrOp::create(builder, location, TypedAttr()), "Failed to infer result type");
  // A unit attribute has no type, so it can't be stored as `value`. The builder stops at that
  // conversion, before it infers anything, which is why the message differs from those above.
  NamedAttribute value(builder.getStringAttr("value"), builder.getUnitAttr());
  EXPECT_DEATH(
      FormatTypesMatchAttrOp::create(builder, location, ValueRange(), dosk::ArrayRef<NamedAttribute>(value)),
      "Property conversion failed\\.");
}

}  // namespace
