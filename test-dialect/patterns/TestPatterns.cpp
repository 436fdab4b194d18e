/*
 * Declares rewrite patterns for the test dialect as one table of rules. Each entry states which
 * operation it matches, under which conditions, what replaces it, and under which name the pattern
 * is known. The functions before the table supply constants, checks on operands, and computed
 * attributes and locations. They receive a `Builder`, `Match` or `Rewrite` as an argument, because
 * the table is built once and shared by all pattern sets, so its entries can't hold anything that
 * belongs to one context. The functions after the table hand it to `addRules`, either whole or
 * restricted to one name, and also offer it as reduction patterns.
 */
#include "test-dialect/patterns/TestPatterns.h"

#include <atomic>

#include "pyxo/interfaces/DialectReductionPatternInterface.h"
#include "pyxo/ir/BuiltinLocations.h"
#include "pyxo/ir/Matchers.h"
#include "test-dialect/TestDialect.h"
#include "test-dialect/TestDialectInterfaces.h"
#include "test-dialect/attributes/Enumerations.h"
#include "test-dialect/ops/AttributeConstraints.h"
#include "test-dialect/ops/Builders.h"
#include "test-dialect/ops/Conversions.h"
#include "test-dialect/ops/Enumerations.h"
#include "test-dialect/ops/Folding.h"
#include "test-dialect/ops/Locations.h"
#include "test-dialect/ops/Patterns.h"
#include "test-dialect/ops/ValueGroups.h"
#include "test-dialect/patterns/SharedPatterns.h"
#include "test-dialect/patterns/rules/Rule.h"

using namespace pyxo;
using namespace test;
using namespace test::rules;

namespace {

// Attributes that rules match or create.

/// A case of an enumeration, as an attribute of the class `AttributeT`. `name` is used in messages.
template <class AttributeT, class Value>
Constant enumAttr(const char *name, Value value) {
  // The attribute is created inside the lambda because it needs a context, which isn't known while
  // the table is being built. Both parameters are captured by copy, so the lambda stays valid
  // after this function has returned.
  return {name, [=](Builder &builder) -> Attribute { return AttributeT::get(builder.getContext(), value); }};
}

// A constant tensor of rank 1 with one f32 element for each number in `values`. For `{3, 4}` that
// is a tensor with the shape 2. `text` describes the constant and isn't parsed, so it has to be
// kept in step with `values` by hand.
Constant floats(const char *text, std::vector<float> values) {
  // `values` must be captured by copy: the parameter is gone when the lambda runs, and the byte
  // view below points into the captured vector.
  return {text, [=](Builder &builder) -> Attribute {
            // The cast is needed because `size()` is unsigned, and a braced list doesn't accept
            // the narrowing conversion to a signed dimension.
            auto type = RankedTensorType::get({static_cast<int64_t>(values.size())}, builder.getF32Type());
            // The floats are viewed as bytes in the order of the host, without conversion. The
            // length has to agree with the type: two elements of four bytes each give 8 bytes for
            // a tensor of two f32 values.
            dosk::ArrayRef<char> bytes(reinterpret_cast<const char *>(values.data()),
                                       values.size() * sizeof(float));
            return DenseElementsAttr::getFromRawBuffer(type, bytes);
          }};
}

/// A constant tensor of rank 0 that contains the integer 0.
Attribute getZeroElements(Rewrite &rewrite) {
  // Only the builder is used here. The attribute that is being replaced has no influence on the
  // new one, neither by its shape nor by its values.
  Builder &builder = rewrite.getBuilder();
  // An empty shape means rank 0, which still holds exactly one element, so one value is passed.
  // The rank matters to the rule `UpdateAttr`: it requires a rank above 0, and therefore doesn't
  // match the operation that it has created itself. A replacement of rank 1 would match again and
  // again.
  return DenseElementsAttr::get(RankedTensorType::get({}, builder.getI32Type()),
                                {builder.getI32IntegerAttr(0)});
}

// Expects an attribute that is present and an integer, since `cast` doesn't test this at run time
// in the way `dyn_cast` does. The rule that uses it applies it to `more_attr` of `OpAttrMatch1`.
bool isFour(Attribute attribute) { return cast<IntegerAttr>(attribute).getInt() == 4; }
// Whether an array begins with the integers 0 and 1. Further elements are ignored, so `[0, 1]` and
// `[0, 1, 7]` are accepted, while `[0]`, `[1, 0]` and an empty array are rejected. The width of
// the integers isn't compared.
bool startsWith01(Attribute attribute) {
  // The attribute itself has to be an array already. Only its length and its elements are tested
  // below.
  auto array = cast<ArrayAttr>(attribute);
  // `i` is both the index and the value expected there. This works only because the wanted prefix
  // is 0, 1.
  for (int64_t i = 0; i < 2; ++i) {
    // The length is checked before the element is read, so a short array is never indexed past its
    // end. A missing element and an element of another kind both become a null attribute, which
    // leaves one test for both cases. For `[0]`, the second round yields null.
    auto element = i < static_cast<int64_t>(array.size()) ? dyn_cast<IntegerAttr>(array[i]) : IntegerAttr();
    // The null test has to come first, because `getInt` needs an attribute to read from.
    if (!element || element.getInt() != i)
      return false;
  }
  return true;
}

// Packs two attributes of the replaced operation into one array, `attr1` before `attr2`. The rule
// that uses it matches only if `choice` is true. If `choice` is false, another rule replaces the
// operation by its operand `b`, and this function isn't needed.
Attribute getBothAttributes(Rewrite &rewrite) {
  // The root is wrapped in a fixed class, so only rules that match `OpNativeCodeCall1` at the root
  // may use this function.
  OpNativeCodeCall1 root(rewrite.getRoot());
  return rewrite.getBuilder().getArrayAttr({root.getAttr1Attr(), root.getAttr2Attr()});
}

/// A number that is different for each rewritten operation in this process.
Attribute getNextNumber(Rewrite &rewrite) {
  // The counter is static and thus shared by all contexts, and atomic because patterns may run on
  // several threads at once. It isn't reset between runs, so the numbers depend on how many
  // operations were rewritten before and in which order.
  static std::atomic<int64_t> next = 314159265;
  // The old value is used and the counter then moves on in a single atomic step, so two threads
  // can't get the same number. The first call yields 314159265, the second 314159266. The rule
  // that uses this requires `optional_attr` to be null, so an operation that has received its
  // number isn't numbered again.
  return rewrite.getBuilder().getIntegerAttr(rewrite.getBuilder().getI32Type(), next++);
}

// Operands with conditions that are written in C++.

/// An operand that is defined by an operation whose first result is an i32.
Argument firstI32Result(const char *name) {
  // The check looks at result 0 of the defining operation, even if the operand is a later result.
  // An operand that is the second result passes if the first one is an i32, whatever its own type
  // is. Result 0 exists, since the operation defines at least the operand.
  return definedBy(name, [](Match &match, Operation *definition) {
    // Only signless i32 counts, not the signed or unsigned variants. Because of the short circuit,
    // a failure is reported only if the type is wrong.
    return definition->getResult(0).getType().isSignlessInteger(32) ||
           match.fail(definition, [](Diagnostic &reason) {
             // The text is fixed. `op1` and `arg1_0` are part of the message and aren't replaced
             // by names from the matched operation.
             reason << "success(getFirstI32Result(op1, arg1_0)) return ::pyxo::failure";
           });
  });
}

/// An operand that is an i32 constant.
Argument i32Constant(const char *name) {
  // The constraint is built once and kept in the lambda, because it is needed twice: for the test
  // and for the summary in the message. `GeneratedConvert19` uses this operand under the name
  // `constant` and copies its value into an attribute of the new operation.
  return definedBy(name, [isI32 = integerOf(32)](Match &match, Operation *definition) {
    // As in `firstI32Result`, result 0 is examined and not the operand itself.
    Attribute value = getConstantValue(definition->getResult(0));
    // There are two ways to fail, each with its own message. An operand from an operation that
    // isn't a constant stops here. A constant of another type, such as an i64, gets past this test
    // and is rejected by the constraint below.
    if (!value)
      return match.fail(definition, [](Diagnostic &reason) {
        reason
            << "::pyxo::success(::pyxo::matchPattern(op1->getResult(0), ::pyxo::m_Constant(&arg1_0))) return "
               "::pyxo::failure";
      });
    // By now the value isn't null, so the constraint always has an attribute to look at.
    return isI32.accepts(value) || match.failConstraint(definition, isI32.summary, [](Diagnostic &reason) {
      reason << "operand 0 of native code call '::pyxo::success(::pyxo::matchPattern($_self->getResult(0), "
                "::pyxo::m_Constant(&$0)))'";
    });
  });
}

// Functions that compute properties of new operations. Integers wrap around.

TestPropPatternOp1 getInner(Rewrite &rewrite) { return TestPropPatternOp1(rewrite.match.operations.back()); }
// `getInner` takes the last matched operation, so this works for two rules. `GeneratedConvert69`
// matches a single operation, which is then the root itself. `GeneratedConvert70` matches a nested
// pair, where the last one is the operation that defines the operand.
Attribute getTag(Rewrite &rewrite) { return rewrite.getBuilder().getStringAttr(getInner(rewrite).getTag()); }
// The increment comes together with `cond` being set to true. As `GeneratedConvert69` demands
// false, it doesn't match its own result, and a value is raised once and not endlessly.
Attribute getIncremented(Rewrite &rewrite) {
  // The sum is computed unsigned because overflow of a signed integer is undefined. 4 becomes 5,
  // and the largest int64_t becomes the smallest one.
  return rewrite.getBuilder().getI64IntegerAttr(
      static_cast<int64_t>(uint64_t(getInner(rewrite).getVal()) + 1));
}
// The new operation has `cond` set to false, so `GeneratedConvert69` can match it again if the
// value isn't negative. 5 becomes -5, which that rule rejects, but 0 stays 0 and is accepted.
Attribute getNegative(Rewrite &rewrite) {
  // Negating as unsigned is defined for every input. The smallest int64_t has no positive
  // counterpart and is mapped to itself.
  return rewrite.getBuilder().getI64IntegerAttr(static_cast<int64_t>(-uint64_t(getInner(rewrite).getVal())));
}
// Joins the tags with a dot, the inner one first: an inner tag `a` and an outer tag `b` give
// `a.b`. `GeneratedConvert70` requires the outer tag to be non-empty, whereas an empty inner tag
// is possible and leaves a leading dot.
Attribute joinTags(Rewrite &rewrite) {
  // The inner tag comes from the operation that defines the operand, the outer one from the root.
  // The two have different classes, so the operations can't be swapped here. `str()` makes a
  // string that `+` can extend.
  std::string tag =
      getInner(rewrite).getTag().str() + "." + TestPropPatternOp2(rewrite.getRoot()).getTag().str();
  return rewrite.getBuilder().getStringAttr(tag);
}

// Functions that compute locations of new operations.

Location getRootLocation(Rewrite &rewrite) { return rewrite.getRoot()->getLoc(); }
// Requires a rule that matches at least three operations, since it reads the entries 1 and 2
// without a check. `GeneratedConvert50` matches a chain of three. It gives each new operation a
// different kind of location: the root's for the innermost, a named one for the middle, and this
// one for the outermost.
Location fuseInnerLocations(Rewrite &rewrite) {
  dosk::ArrayRef<Operation *> operations = rewrite.match.operations;
  // The location of the root isn't included. The string is attached to the fused location as
  // metadata.
  return rewrite.getBuilder().getFusedLoc({operations[2]->getLoc(), operations[1]->getLoc()},
                                          rewrite.getBuilder().getStringAttr("fused"));
}

// The table is created by the first call, and C++ guarantees that this happens once even if
// several threads call at the same time. Later calls return a view of the same array.
dosk::ArrayRef<NamedRule> getRules() {
  // Where several rules match one operation, `benefit` ranks them: for `OpD`, `GeneratedConvert4`
  // with 11 is preferred to `GeneratedConvert3`, which sets none. Other rules for one class
  // exclude each other by an attribute, such as `kind` of `ThreeResultOp`. A rule that creates the
  // class it matches has to change what it tests, or it would match its own result:
  // `GeneratedConvert11` requires 42 and writes 24. Names in `becomes` refer to operands of the
  // match or to results named by `as` earlier in the same rule.
  static const NamedRule rules[] = {
      // Rules for operands. If a rule uses a name twice, both operands must be the same value.
      match<OpQ>("x", "x").becomes("x").named("TestEqualArgsCheckBeforeUserConstraintsPattern"),
      match<OpN>("a", "a").becomes(make<OpO>("a")).named("TestEqualArgsPattern"),
      match<OpP>("a", "b", "a", "a", "b", "c")
          .becomes(make<OpN>("c", "b"))
          .named("TestMultipleEqualArgsPattern"),
      match<OpA>("x").becomes(make<OpB>("x", attr("attr"))).named("TestNamedPatternRule"),
      match<OpN>("b", from<OpP>(any(), "b")).becomes("b").benefit(2).named("TestNestedOpEqualArgsPattern"),
      match<OpN>(from<OpN>(any(), "x"), "x")
          .becomes("x")
          .benefit(2)
          .named("TestNestedSameOpAndSameArgEqualityPattern"),

      // Constants and enumerations.
      match<I32ElementsAttrOp>()
          .where("attr", "",
                 [](Operation *op) { return I32ElementsAttrOp(op).getAttr().getShapedType().getRank() > 0; })
          .becomes(make<I32ElementsAttrOp>(attr("attr", getZeroElements)))
          .named("UpdateAttr"),
      match<FloatElementsAttrOp>(attr("scalar_f32_attr", floats("{3.0f, 4.0f}", {3, 4})))
          .becomes(
              make<FloatElementsAttrOp>(attr("scalar_f32_attr", floats("", {5, 6})), attr("tensor_f64_attr")))
          .named("UpdateFloatElementsAttr"),
      match<OpWithEnum>(attr("value", enumAttr<TestEnumAttr>("test::TestEnum::First", TestEnum::First)),
                        attr("tag", i32(0)))
          .becomes(make<OpWithEnum>(attr("value", enumAttr<TestEnumAttr>("", TestEnum::Second)),
                                    attr("tag", i32(1))))
          .named("GeneratedConvert0"),
      match<OpWithBitEnum>(
          attr("value", enumAttr<TestBitEnumAttr>("test::TestBitEnum::Write|test::TestBitEnum::Execute",
                                                  TestBitEnum(6))),
          attr("tag", i32(0)))
          .becomes(make<OpWithBitEnum>(attr("value", enumAttr<TestBitEnumAttr>("", TestBitEnum(5))),
                                       attr("tag", i32(1))))
          .named("GeneratedConvert1"),

      // Chains of operations, and rules that match the same operation.
      match<OpA>(from<OpA>("x")).becomes(make<OpB>("x", attr("attr"))).benefit(2).named("GeneratedConvert2"),
      match<OpD>("x").becomes(make<OpE>("x")).named("GeneratedConvert3"),
      match<OpD>("x").becomes(make<OpF>("x")).benefit(11).named("GeneratedConvert4"),
      match<OpG>("x").becomes(make<OpB>("x", attr("attr", i32(20)))).named("GeneratedConvert5"),
      match<OpG>(from<OpG>("x"))
          .becomes(make<OpB>("x", attr("attr", i32(34))))
          .benefit(2)
          .named("GeneratedConvert6"),
      match<OpH>("x").becomes(make<OpI>("x")).named("GeneratedConvert7"),
      match<OpJ>().becomes(make<OpK>()).named("GeneratedConvert8"),
      match<OpM>("x")
          .where("", "Attribute is null", [](Operation *op) { return !OpM(op).getOptionalAttrAttr(); })
          .becomes(make<OpM>("x", attr("optional_attr", getNextNumber)))
          .named("GeneratedConvert9"),

      // Operands that are checked but not used, long lists of operands, and attributes between operands.
      match<TestIgnoreArgMatchSrcOp>(any(), "b", typed(32), attr("d", integerOf(64)))
          .becomes(make<TestIgnoreArgMatchDstOp>("b", attr("f")))
          .named("GeneratedConvert10"),
      match<ManyArgsOp>("a", "b", "c", "d", "e", "f", "g", "h", "i", attr("attr1", i64(42)))
          .becomes(make<ManyArgsOp>("a", "b", "c", "d", "e", "f", "g", "h", "i", attr("attr1", i64(24)),
                                    attr("attr2"), attr("attr3"), attr("attr4"), attr("attr5"), attr("attr6"),
                                    attr("attr7"), attr("attr8"), attr("attr9")))
          .named("GeneratedConvert11"),
      match<OpInterleavedOperandAttribute1>("a", "b")
          .becomes(make<OpInterleavedOperandAttribute2>("a", "b", attr("attr1"), attr("attr2")))
          .named("GeneratedConvert12"),

      // Attributes and values that C++ functions compute.
      match<OpNativeCodeCall1>("a", "b", attr("choice", boolean(true)))
          .becomes(make<OpNativeCodeCall2>("a", attr("attr", getBothAttributes)))
          .named("GeneratedConvert13"),
      match<OpNativeCodeCall1>("a", "b", attr("choice", boolean(false)))
          .becomes("b")
          .named("GeneratedConvert14"),
      match<OpNativeCodeCall3>("x")
          .becomes(make<OpI>("x").unlisted(), make<OpK>())
          .named("GeneratedConvert15"),
      match<OpNativeCodeCall4>(firstI32Result("x"))
          .becomes(make<OpNativeCodeCall5>("x", "x"))
          .named("GeneratedConvert16"),
      match<OpNativeCodeCall6>("a", "b")
          .becomes(make<OpNativeCodeCall7>("b"), make<OpNativeCodeCall7>("a"))
          .named("GeneratedConvert17"),
      match<OpAllAttrConstraint1>(attr("attr", AttributeTest{"[0] == 0 and [1] == 1", startsWith01}))
          .becomes(make<OpAllAttrConstraint2>(attr("attr")))
          .named("GeneratedConvert18"),
      match<OpR>("x", i32Constant("constant"))
          .becomes(make<OpS>("x", attr("value", constantOf("constant"))))
          .named("GeneratedConvert19"),
      match<TestOpInPlaceSelfFold>()
          .becomes(make<TestOpConstant>(attr("value", i32(97))))
          .named("GeneratedConvert20"),

      // Rules that create several operations, which refer to each other by name.
      match<OpSymbolBindingA>("x")
          .where("res_a", "has one use", [](Operation *op) { return op->getResult(0).hasOneUse(); })
          .becomes(make<OpSymbolBindingB>("x").as({"b"}), make<OpSymbolBindingC>("b").as({"c"}),
                   make<OpSymbolBindingD>("b", "c", attr("attr")))
          .named("GeneratedConvert21"),
      match<OpSymbolBindingNoResult>("x")
          .becomes(make<OpSymbolBindingB>("x").types({typeOf("x")}).at(getRootLocation).unlisted())
          .named("GeneratedConvert22"),

      // Optional attributes.
      match<OpAttrMatch1>(attr("required_attr"), attr("more_attr", AttributeTest{"more constraint", isFour}))
          .becomes(make<OpAttrMatch2>(attr("required_attr"), attr("optional_attr"),
                                      attr("default_valued_attr"), attr("more_attr")))
          .named("GeneratedConvert23"),
      match<OpAttrMatch3>()
          .becomes(make<OpAttrMatch4>(attr("attr1", unit()), attr("attr2", given("attr"))))
          .named("GeneratedConvert24"),
      match<OpC>("x").becomes(make<OpB>("x", attr("attr", i32(17)))).named("GeneratedConvert25"),
      match<I32EnumAttrOp>(attr("attr", enumCase("case5", 5)))
          .becomes(make<I32EnumAttrOp>(attr("attr", i32(10))))
          .named("GeneratedConvert26"),
      match<I64EnumAttrOp>(attr("attr", enumCase("case5", 5)))
          .becomes(make<I64EnumAttrOp>(attr("attr", i64(10))))
          .named("GeneratedConvert27"),

      // Several results, of one operation or of several.
      match<ThreeResultOp>(attr("kind", enumCase("kind1", 1)))
          .becomes(make<AnotherThreeResultOp>(attr("kind")))
          .named("GeneratedConvert28"),
      match<ThreeResultOp>(attr("kind", enumCase("kind2", 2)))
          .becomes(make<TwoResultOp>(attr("kind")), make<OneResultOp1>(attr("kind")))
          .named("GeneratedConvert29"),
      match<ThreeResultOp>(attr("kind", enumCase("kind3", 3)))
          .becomes(make<OneResultOp2>(attr("kind")), make<AnotherTwoResultOp>(attr("kind")))
          .named("GeneratedConvert30"),
      match<ThreeResultOp>(attr("kind", enumCase("kind4", 4)))
          .becomes(make<TwoResultOp>(attr("kind")).as({"first"}), "first", make<OneResultOp1>(attr("kind")),
                   make<TwoResultOp>(attr("kind")).as({"unused", "second"}), "second")
          .named("GeneratedConvert31"),
      match<TwoResultOp>(attr("kind", enumCase("kind5", 5)))
          .where("", "has no use", [](Operation *op) { return op->getResult(1).use_empty(); })
          .becomes(make<OneResultOp2>(attr("kind")), make<OneResultOp1>(attr("kind")))
          .named("GeneratedConvert32"),
      match<ThreeResultOp>(attr("kind", enumCase("kind6", 6)))
          .becomes(make<TwoResultOp>(attr("kind")).as({"unused", "second"}), make<OneResultOp3>("second"),
                   make<AnotherTwoResultOp>(attr("kind")))
          .named("GeneratedConvert33"),

      // Rules that give one name to all operands of a group.
      match<OneVResOneVOperandOp1>("inputs")
          .becomes(make<OneVResOneVOperandOp2>("inputs"))
          .named("GeneratedConvert34"),
      match<MixedVOperandOp1>("a", "b", "c")
          .becomes(make<MixedVOperandOp2>("a", "b", "c"))
          .named("GeneratedConvert35"),
      match<MixedVResultOp1>().becomes(make<MixedVResultOp2>()).named("GeneratedConvert36"),
      match<OneI32ResultOp>()
          .becomes(make<MixedVOperandOp3>(make<MixedVResultOp3>(attr("count", i32(2)))
                                              .types({integerType(32), integerType(32), integerType(32),
                                                      integerType(32), integerType(32)}),
                                          attr("count", i32(2))))
          .named("GeneratedConvert37"),

      // Single operands in variadic groups.
      match<MixedVOperandOp4>(group({"a", "b"}), "c", attr("attr1", i32(0)))
          .becomes(make<MixedVOperandOp5>("a", "b", "c", attr("attr1"),
                                          attr("pattern_name", string("MatchVariadic"))))
          .named("GeneratedConvert38"),
      match<MixedVOperandOp5>("a", "b", "c", attr("attr1"),
                              attr("pattern_name", string("MatchInverseVariadic")))
          .becomes(make<MixedVOperandOp3>("c", "b", "a", attr("count", i32(1))))
          .named("GeneratedConvert39"),
      match<MixedVOperandOp4>(group({from<MixedVOperandInOutI32Op>("a"), from<MixedVOperandInOutI32Op>("b")}),
                              "c", attr("attr1", i32(1)))
          .becomes(make<MixedVOperandOp5>("a", "b", "c", attr("attr1"),
                                          attr("pattern_name", string("MatchVariadicSubDag"))))
          .benefit(3)
          .named("GeneratedConvert40"),
      match<MixedVOperandOp4>(group({"input1", "input1"}), "c", attr("attr1", i32(2)))
          .becomes(make<MixedVOperandOp5>("input1", "input1", "c", attr("attr1"),
                                          attr("pattern_name", string("MatchVariadicSameSymbol"))))
          .named("GeneratedConvert41"),
      match<MixedVOperandOp6>(group({"a", "b"}), group({"c", "d"}), attr("attr1", i32(1)))
          .becomes(make<MixedVOperandOp6>("c", "d", "a", "b", attr("attr1", i32(-1))))
          .named("GeneratedConvert42"),
      match<MixedVOperandOp6>(group({"a", "b"}), group({"c", "d"}), attr("attr1", i32(2)))
          .becomes(make<MixedVOperandOp5>("c", "d", "b", attr("attr1"),
                                          attr("pattern_name", string("MatchMultiVariadicSubSymbol"))))
          .named("GeneratedConvert43"),
      match<MixedVOperandOp7>("a", "b", attr("attr1", i32(2)))
          .where("input2", "",
                 [](Operation *op) { return static_cast<bool>(MixedVOperandOp7(op).getInput2()); })
          .becomes(make<MixedVOperandOp6>("a", "b", attr("attr1")))
          .named("GeneratedConvert44"),

      // Operands that match in either order.
      match<TestEitherOpA>(either(typed(32), typed(16, "x")), "y")
          .becomes(make<TestEitherOpB>("x", "y"))
          .named("GeneratedConvert45"),
      match<TestEitherOpA>(either(from<TestEitherOpB>(typed(32)), typed(16, "x")), "y")
          .becomes(make<TestEitherOpB>("x", "y"))
          .benefit(2)
          .named("GeneratedConvert46"),
      match<TestEitherOpA>(either(from<TestEitherOpB>(typed(32)), from<TestEitherOpB>(typed(16, "x"))), "y")
          .becomes(make<TestEitherOpB>("x", "y"))
          .benefit(3)
          .named("GeneratedConvert47"),
      match<TestEitherOpC>(attr("attr", i32(0)), either("x", typed(32, "y")))
          .becomes(make<TestEitherOpB>("x", "y"))
          .named("GeneratedConvert48"),
      match<TestEitherOpB>(either(from<TestEitherHelperOpA>("x"), from<TestEitherHelperOpB>("y")))
          .becomes(make<TestEitherOpB>("x", "y"))
          .benefit(3)
          .named("GeneratedConvert49"),

      // Locations.
      match<TestLocationSrcOp>(from<TestLocationSrcOp>(from<TestLocationSrcOp>("x")))
          .becomes(make<TestLocationDstOp>(
                       make<TestLocationDstOp>(make<TestLocationDstOp>("x").at(getRootLocation))
                           .at(namedLocation("named")))
                       .at(fuseInnerLocations))
          .benefit(3)
          .named("GeneratedConvert50"),
      match<TestLocationSrcNoResOp>(from<TestLocationSrcOp>(from<TestLocationSrcOp>("x")))
          .becomes(make<TestLocationDstNoResOp>("x").at(getRootLocation))
          .benefit(3)
          .named("GeneratedConvert51"),

      // Small graphs of operations. The types of their results are given, or copied from `x` or from the
      // replaced result.
      match<SourceOp>("x", attr("tag", i32(11)))
          .becomes(make<OpX>(make<OpX>("x").types({integerType(32)})))
          .named("GeneratedConvert52"),
      match<SourceOp>("x", attr("tag", i32(22)))
          .becomes(make<OpX>(make<OpX>("x").types({typeOf("x")})))
          .named("GeneratedConvert53"),
      match<SourceOp>("x", attr("tag", i32(33)))
          .becomes(make<OneToTwo>("x").types({integerType(64), integerType(32)}).as({"a", "b"}),
                   make<TwoToOne>(make<OpX>("a").types({integerType(32)}),
                                  make<OpX>("b").types({integerType(64)})))
          .named("GeneratedConvert54"),
      match<SourceOp>("x", attr("tag", i32(44)))
          .becomes(make<OpX>(make<OpX>("x").types({typeOf("x")})))
          .named("GeneratedConvert55"),
      match<SourceOp>("x", attr("tag", i32(55)))
          .becomes(make<TwoToOne>(make<OneToTwo>("x").types({typeOf("x"), integerType(64)})))
          .named("GeneratedConvert56"),
      match<SourceOp>("x", attr("tag", i32(66)))
          .becomes(make<TwoToOne>(make<OpX>("x").types({typeOf("x")}).at(namedLocation("loc1")),
                                  make<OpX>("x").types({typeOf("x")}).at(namedLocation("loc2"))))
          .named("GeneratedConvert57"),

      // Rules for dialect conversion: some lead to legal operations, others don't.
      match<ILLegalOpA>()
          .becomes(make<LegalOpA>(attr("status", string("Success"))))
          .named("GeneratedConvert58"),
      match<ILLegalOpA>().becomes(make<ILLegalOpB>()).named("GeneratedConvert59"),
      match<ILLegalOpB>()
          .becomes(make<LegalOpA>(attr("status", string("Failure"))))
          .named("GeneratedConvert60"),
      match<ILLegalOpC>().becomes(make<ILLegalOpD>()).named("GeneratedConvert61"),
      match<ILLegalOpD>()
          .becomes(make<LegalOpA>(attr("status", string("Failure"))))
          .named("GeneratedConvert62"),
      match<ILLegalOpC>().becomes(make<ILLegalOpE>()).benefit(11).named("GeneratedConvert63"),
      match<ILLegalOpE>()
          .becomes(make<LegalOpA>(attr("status", string("Success"))))
          .named("GeneratedConvert64"),

      // Other rules.
      match<TestRewriteOp>("x").becomes("x").named("GeneratedConvert65"),
      match<OpCrashLong>().becomes(make<OpCrashShort>()).named("GeneratedConvert66"),
      match<TestDefaultStrAttrNoValueOp>()
          .becomes(make<TestDefaultStrAttrHasValueOp>(attr("value", string("foo"))))
          .named("GeneratedConvert67"),
      match<TestVariadicRewriteSrcOp>("a", "b", "c")
          .becomes(make<TestVariadicRewriteDstOp>("b", "c", "a"))
          .named("GeneratedConvert68"),

      // Properties that are not attributes.
      match<TestPropPatternOp1>(property("val", "non-negative int64_t",
                                         [](Operation *op) { return TestPropPatternOp1(op).getVal() >= 0; }),
                                property("cond", "constant 'boolean': false",
                                         [](Operation *op) { return !TestPropPatternOp1(op).getCond(); }))
          .becomes(make<TestPropPatternOp1>(attr("tag", getTag), attr("val", getIncremented),
                                            attr("cond", boolean(true))))
          .named("GeneratedConvert69"),
      match<TestPropPatternOp2>(
          from<TestPropPatternOp1>(property("cond", "constant 'boolean': true",
                                            [](Operation *op) { return TestPropPatternOp1(op).getCond(); })),
          property("tag", "non-empty string",
                   [](Operation *op) { return !TestPropPatternOp2(op).getTag().empty(); }))
          .becomes(
              make<TestPropPatternOp2>(make<TestPropPatternOp1>(attr("tag", getTag), attr("val", getNegative),
                                                                attr("cond", boolean(false))),
                                       attr("tag", joinTags)))
          .benefit(2)
          .named("GeneratedConvert70"),
  };
  // The returned view doesn't own the rules. It stays valid because the array is static; with a
  // local array it would dangle.
  return rules;
}

}  // namespace

// No name is given, so the whole table is used, including the rules for dialect conversion that
// lead to operations such as `ILLegalOpD`.
void test::populateWithGenerated(RewritePatternSet &patterns) { addRules(getRules(), patterns); }
// Provides a single rule in isolation. It turns `OpA` into `OpB` one by one: a chain of two `OpA`
// becomes a chain of two `OpB`. With the whole table, `GeneratedConvert2` competes for the same
// chain and replaces it by one `OpB`.
void test::addTestNamedPatternRule(RewritePatternSet &patterns) {
  // The string has to equal the one passed to `named` in the table. The compiler doesn't check
  // this, so a rename must be made in both places.
  addRules(getRules(), patterns, "TestNamedPatternRule");
}
// Reduction works with the same rules as `populateWithGenerated`, so a new entry in the table
// takes effect here without further changes.
void test::populateTestReductionPatterns(RewritePatternSet &patterns) { populateWithGenerated(patterns); }

namespace {

// Lets code that knows only the dialect ask it for reduction patterns. It has no state of its own,
// and inherits its constructors so that it can be created for a dialect.
struct TestReductionPatternInterface : DialectReductionPatternInterface {
  using DialectReductionPatternInterface::DialectReductionPatternInterface;

  // The patterns go into the set that the caller passes in. Nothing is cached here, so each call
  // hands over the rules anew.
  void populateReductionPatterns(RewritePatternSet &patterns) const final {
    test::populateTestReductionPatterns(patterns);
  }
};

}  // namespace

// The interface class is in an unnamed namespace, so other code can't name it. This function is
// the way to attach it to a dialect, and has to be called before reduction patterns are requested
// from that dialect.
void test::addReductionInterface(TestDialect &dialect) {
  dialect.addInterfaces<TestReductionPatternInterface>();
}
