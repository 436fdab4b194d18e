/*
 * Runs the verifiers and folds behind operation traits directly on small parsed programs, without
 * defining operations that have these traits. Most tests fill a table of checks, source texts and
 * expected errors; `expectErrors` parses a text, passes its last "t.op" to the check and compares
 * the result with what the diagnostic handler collected in `errors`. The fold tests at the end
 * call `parse` themselves and look at the returned values or the reordered operands. `parse`
 * clears `errors` and replaces `module`, so operations from an earlier call must not be used after
 * the next one.
 */
#include "pyxo/ir/Traits.h"

#include <gtest/gtest.h>

#include "pyxo/ir/BuiltinOps.h"
#include "pyxo/text/Parser.h"

namespace pyxo {
namespace {

using namespace OpTrait::impl;

/// A check of the last "t.op" in a text, and the expected error.
struct CheckCase {
  dosk::LogicalResult (*check)(Operation *op);
  const char *text;
  // Empty if the check must succeed. Otherwise it is the message without the prefix "'t.op' op ",
  // which `expectErrors` adds.
  const char *error;
};

class TraitsTest : public testing::Test {
protected:
  // The "t." operations belong to no dialect that is loaded here, so the context must be told to
  // accept them.
  TraitsTest() { context.allowUnregisteredDialects(); }

  Operation *parse(const std::string &text) {
    errors.clear();
    module = parseSourceText(&context, "test", text);
    EXPECT_TRUE(module) << errors << text;
    Operation *last = nullptr;
    // In pre-order, an operation is visited before those in its regions, so the last match is the
    // one that begins last in the text. If one "t.op" contained another, the inner one would be
    // returned.
    module->walk<WalkOrder::PreOrder>([&](Operation *op) {
      if (op->getName().getStringRef() == "t.op")
        last = op;
    });
    return last;
  }
  template <size_t count>
  void expectErrors(const CheckCase (&cases)[count]) {
    for (const CheckCase &test : cases) {
      // Parsing clears the old errors before the check adds its own, so `errors` must be read
      // after this line.
      bool succeeds = succeeded(test.check(parse(test.text)));
      EXPECT_EQ(errors, *test.error ? std::string("'t.op' op ") + test.error : "") << test.text;
      // The result and the messages must agree: a failure without a message is wrong, and so is a
      // success with one.
      EXPECT_EQ(succeeds, errors.empty()) << test.text;
    }
  }

  PYXOContext context;
  OwnedOperation module;
  std::string errors;
  // Declared after `context` and `errors`, so that it is destroyed before the two objects it uses.
  // A note is added behind its message in parentheses, as in "message (note)".
  ScopedDiagnosticHandler handler{context.getDiagEngine(), [this](Diagnostic &diagnostic) {
                                    errors += diagnostic.str();
                                    for (const auto &note : diagnostic.getNotes())
                                      errors += " (" + note->str() + ")";
                                    return dosk::success();
                                  }};
};

TEST_F(TraitsTest, Counts) {
  // The "t.op" has one operand, one result and one region without blocks. The one in `none` has
  // nothing at all.
  const char *one = R"(%0 = "t.value"() : () -> i32  %1 = "t.op"(%0) ({}) : (i32) -> i32)";
  const char *none = R"("t.op"() : () -> ())";
  const CheckCase cases[] = {
      {verifyZeroOperands, none, ""},
      {verifyZeroOperands, one, "expected 0 operands, but had 1"},
      {verifyOneResult, one, ""},
      {verifyOneResult, none, "expected 1 result, but had 0"},
      {[](Operation *op) { return verifyNRegions(op, 2); }, one, "expected 2 regions, but had 1"},
      {[](Operation *op) { return verifyAtLeastNOperands(op, 2); }, one,
       "expected at least 2 operands, but had 1"},
      {[](Operation *op) { return verifyAtLeastNSuccessors(op, 1); }, none,
       "expected at least 1 successor, but had 0"},
  };
  expectErrors(cases);
}

TEST_F(TraitsTest, SegmentSizes) {
  // The total of 3 is passed in and not taken from the operation, so the texts for this check need
  // no operands.
  auto ofGroup = [](Operation *op) { return verifyValueSizeAttr(op, "sizes", "inputs", 3); };
  // This check compares with the real number of results: the sizes 1 and 2 cover the three results
  // of `%0:3`.
  auto ofResults = [](Operation *op) { return verifyResultSizeAttr(op, "sizes"); };
  // The sizes 4 and -1 do add up to 3, so a check of the sum alone would accept them. An array of
  // i64 counts as having no sizes, which is why `[3]` is reported as 0.
  const CheckCase cases[] = {
      {ofResults, R"(%0:3 = "t.op"() {sizes = dense_array<i32, [1, 2]>} : () -> (i32, i32, i32))", ""},
      {ofGroup, R"("t.op"() {sizes = dense_array<i32, [1, 0, 2]>} : () -> ())", ""},
      {ofGroup, R"("t.op"() {sizes = dense_array<i32, [1, 1]>} : () -> ())",
       "expected sizes in 'sizes' of 'inputs' to add up to 3, but had 2"},
      {ofGroup, R"("t.op"() {sizes = dense_array<i32, [4, -1]>} : () -> ())",
       "expected non-negative sizes in 'sizes' of 'inputs', but had -1"},
      // With 32-bit numbers, the sum would overflow to 3, and the error would be missed.
      {ofGroup, R"("t.op"() {sizes = dense_array<i32, [2147483647, 2147483647, 5]>} : () -> ())",
       "expected sizes in 'sizes' of 'inputs' to add up to 3, but had 4294967299"},
      {ofGroup, R"("t.op"() {sizes = dense_array<i64, [3]>} : () -> ())",
       "expected sizes in 'sizes' of 'inputs' to add up to 3, but had 0"},
  };
  expectErrors(cases);
}

TEST_F(TraitsTest, ParentsAncestorsAndBlocks) {
  auto inModule = [](Operation *op) {
    return verifyHasParent(op, {TypeID::get<ModuleOp>()}, {ModuleOp::getOperationName()});
  };
  auto underModule = [](Operation *op) {
    return verifyHasAncestor(op, {TypeID::get<ModuleOp>()}, {ModuleOp::getOperationName()});
  };
  // The names serve the message and needn't belong to the given classes. With two candidates, the
  // message says "to be one of" and lists both.
  auto underCast = [](Operation *op) {
    return verifyHasAncestor(op, {TypeID::get<UnrealizedConversionCastOp>(), TypeID::get<OpState>()},
                             {"a.b", "c.d"});
  };
  // Here a module plays the part of the terminator. A region without blocks has nothing to end and
  // is accepted.
  auto endsInModule = [](Operation *op) {
    return verifyImplicitTerminator(op, TypeID::get<ModuleOp>(), ModuleOp::getOperationName());
  };
  // A region without blocks passes. Regions are counted from 0, so an error in the second one
  // names region #1. A block without operations is an error here, but not if `hasNoTerminator` is
  // true.
  auto singleBlock = [](Operation *op) { return verifySingleBlock(op, /*hasNoTerminator=*/false); };
  // The direct parent of "t.op" is "t.hold", and the module around the parsed text is further out.
  // So `inModule` must fail and `underModule` must succeed.
  const char *nested = R"("t.hold"() ({ "t.op"() : () -> () }) : () -> ())";
  const CheckCase cases[] = {
      {inModule, R"("t.op"() : () -> ())", ""},
      {inModule, nested, "expects parent op 'builtin.module'"},
      {underModule, nested, ""},
      {underCast, nested, "expects ancestor op to be one of 'a.b, c.d'"},
      {endsInModule, R"("t.op"() ({}, { builtin.module {} }) : () -> ())", ""},
      {endsInModule, R"("t.op"() ({ builtin.module {} "t.end"() : () -> () }) : () -> ())",
       "expects regions to end with 'builtin.module', found 't.end'"
       " (in custom textual format, the absence of terminator implies 'builtin.module')"},
      {singleBlock, R"("t.op"() ({}, { "t.in"() : () -> () }) : () -> ())", ""},
      {singleBlock, R"("t.op"() ({}, { ^a: "t.in"() : () -> () ^b: }) : () -> ())",
       "expects region #1 to have 0 or 1 blocks"},
      {singleBlock, R"("t.op"() ({ ^a: }) : () -> ())", "expects a non-empty block"},
      {[](Operation *op) { return verifySingleBlock(op, /*hasNoTerminator=*/true); },
       R"("t.op"() ({ ^a: }) : () -> ())", ""},
  };
  expectErrors(cases);
}

TEST_F(TraitsTest, TypeRelations) {
  // Builds a text whose "t.op" takes two operands, so `operands` must list exactly two types. For
  // "i32, i32" and "i64", the last line is `%1 = "t.op"(%0#0, %0#1) : (i32, i32) -> i64`. The
  // returned pointer must outlive the call, so the text is kept in a static vector. When the
  // vector grows, it moves its strings; texts this long have a heap buffer that moves along, while
  // a short text stored inside the string object would change its address.
  auto withValues = [](const char *operands, const char *results) {
    static std::vector<std::string> kept;
    std::string types = std::string("(") + operands + ")";
    return kept
        .emplace_back("%0:2 = \"t.value\"() : () -> " + types + "\n%1 = \"t.op\"(%0#0, %0#1) : " + types +
                      " -> " + results)
        .c_str();
  };
  // The checks differ in how strict they are. The one for equal shapes tells `?` from 4, while the
  // elementwise one accepts `?` beside any size and lets scalars mix with tensors. Equal rank
  // ignores sizes, but i1 doesn't match rank 1. In a broadcast, 3x1 and 4 give 3x4, since a size
  // of 1 stretches and missing leading dimensions are filled in; 3 and 4 don't fit because neither
  // is 1. With an unranked operand, the result shape can't be refuted.
  const CheckCase cases[] = {
      {verifySameOperandsAndResultType, withValues("i32, i32", "i32"), ""},
      {verifySameOperandsAndResultType, withValues("i32, i32", "i64"),
       "failed to verify that all of {operands, results} have same type"},
      {verifySameOperandsAndResultType, R"(%0:2 = "t.op"() : () -> (i32, i64))", ""},
      {verifySameOperandsAndResultElementType, withValues("tensor<4xi32>, i32", "vector<2xi32>"), ""},
      {verifySameOperandsElementType, withValues("tensor<4xi32>, i64", "i32"),
       "failed to verify that all of {operands} have same element type"},
      {verifySameOperandsAndResultShape, withValues("tensor<4xi32>, tensor<4xf32>", "tensor<5xi32>"),
       "failed to verify that all of {operands, results} have same shape"},
      {verifySameOperandsShape, withValues("tensor<?xi32>, tensor<4xf32>", "i32"),
       "failed to verify that all of {operands} have same shape"},
      {verifySameOperandsAndResultRank, withValues("tensor<?xi32>, tensor<4xf32>", "tensor<5xi1>"), ""},
      {verifySameOperandsAndResultRank, withValues("tensor<?xi32>, tensor<4xf32>", "i1"),
       "failed to verify that all of {operands, results} have same rank"},

      {verifyElementwise, R"("t.op"() : () -> ())", ""},
      {verifyElementwise, withValues("tensor<?x4xi32>, i32", "tensor<2x?xi1>"), ""},
      {verifyElementwise, withValues("tensor<4xi32>, tensor<5xi32>", "tensor<4xi32>"),
       "failed to verify that all of {operands, results} have same shape"},
      {verifyElementwise, withValues("tensor<4xi32>, i32", "i32"),
       "failed to verify that results have elements exactly when operands have"},

      {verifyCompatibleOperandBroadcast, R"(%0 = "t.op"() : () -> tensor<4xi32>)", ""},
      {verifyCompatibleOperandBroadcast, withValues("tensor<3x1xi32>, tensor<4xi32>", "tensor<3x4xi32>"), ""},
      {verifyCompatibleOperandBroadcast, withValues("tensor<?xi32>, tensor<4xi32>", "tensor<4xi32>"), ""},
      {verifyCompatibleOperandBroadcast, withValues("tensor<*xi32>, tensor<4xi32>", "tensor<2xi32>"), ""},
      {verifyCompatibleOperandBroadcast, withValues("tensor<3xi32>, tensor<4xi32>", "tensor<4xi32>"),
       "failed to verify that operands have broadcast-compatible shapes"},
      {verifyCompatibleOperandBroadcast, withValues("tensor<3x1xi32>, tensor<4xi32>", "tensor<4xi32>"),
       "failed to verify that operands broadcast to the shape of result #0"},
  };
  expectErrors(cases);
}

TEST_F(TraitsTest, Isolation) {
  const char *wrong =
      "expects no use of a value defined outside the operation ('t.in' uses one as operand #0)";
  // In the first text, `%1` is used before its definition and `%a` from a nested region, but both
  // are defined inside "t.op", which is what counts. The second text hides the outside use two
  // levels down. In the last one, the operation's own result counts as defined outside.
  const CheckCase cases[] = {
      {verifyIsIsolatedFromAbove, R"(%0 = "t.op"() ({
          ^entry(%a: i32):
            "t.in"(%1) ({ "t.in"(%a, %1) : (i32, i32) -> () }) : (i32) -> ()
            %1 = "t.in"() : () -> i32
          }) : () -> i32)",
       ""},
      {verifyIsIsolatedFromAbove, R"(%0 = "t.value"() : () -> i32
          "t.op"() ({ "t.in"() ({ "t.in"(%0) : (i32) -> () }) : () -> () }) : () -> ())",
       wrong},
      {verifyIsIsolatedFromAbove, R"(%0 = "t.op"() ({ "t.in"(%0) : (i32) -> () }) : () -> i32)", wrong},
  };
  expectErrors(cases);
}

TEST_F(TraitsTest, FoldsOfTraits) {
  const char *twice =
      R"(%0 = "t.value"() : () -> i32  %1 = "t.op"(%0) : (i32) -> i32  %2 = "t.op"(%1) : (i32) -> i32)";
  Operation *outer = parse(twice);
  Operation *inner = outer->getPrevNode();
  // With f for "t.op" and x for `%0`, `outer` is f(f(x)). An idempotent f gives f(x), the result
  // of `inner`, and an involution gives back x. The operand of `inner` comes from "t.value", so
  // nothing folds there.
  EXPECT_EQ(foldIdempotent(outer), OpFoldResult(inner->getResult(0)));
  EXPECT_EQ(foldInvolution(outer), OpFoldResult(inner->getOperand(0)));
  EXPECT_FALSE(foldIdempotent(inner));
  EXPECT_FALSE(foldInvolution(inner));

  // In a graph region an operation may be its own operand.
  Operation *loop = parse(R"(%0 = "t.op"(%0) : (i32) -> i32)");
  // The operand does come from a "t.op", but from this one itself, so a fold would replace the
  // result with itself.
  EXPECT_FALSE(foldIdempotent(loop));
  EXPECT_FALSE(foldInvolution(loop));

  const char *pairs = R"(%0:2 = "t.value"() : () -> (i32, i32)
      "t.op"(%0#0, %0#1) : (i32, i32) -> ()
      "t.op"(%0#0, %0#0) : (i32, i32) -> ())";
  Operation *alike = parse(pairs);
  // An idempotent operation on two equal operands, like x and x, gives x. The operation before it
  // has two different operands and must stay.
  EXPECT_EQ(foldIdempotent(alike), OpFoldResult(alike->getOperand(0)));
  EXPECT_FALSE(foldIdempotent(alike->getPrevNode()));
}

TEST_F(TraitsTest, ConstantsMoveBehindOtherOperands) {
  Operation *op = parse(R"(%0:5 = "t.value"() : () -> (i32, i32, i32, i32, i32)
      "t.op"(%0#0, %0#1, %0#2, %0#3, %0#4) : (i32, i32, i32, i32, i32) -> ())");
  dosk::SmallVector<OpFoldResult, 1> results;
  // Writes the operands as the result numbers of "t.value". The numbers have one digit, so the
  // initial order reads "01234".
  auto getOrder = [&] {
    std::string order;
    for (Value operand : op->getOperands())
      order += std::to_string(cast<OpResult>(operand).getResultNumber());
    return order;
  };
  Attribute one = UnitAttr::get(&context);
  // An attribute marks its operand as constant, and a null one marks it as not constant. Operands
  // 0 and 2 move behind 1, 3 and 4, and both groups keep their inner order. The operation is
  // changed in place, so `results` stays empty even on success.
  EXPECT_TRUE(succeeded(foldCommutative(op, {one, Attribute(), one, Attribute(), Attribute()}, results)));
  EXPECT_EQ(getOrder(), "13402");
  // The constants are already at the end. The fold fails, so that a driver doesn't repeat it forever.
  EXPECT_TRUE(failed(foldCommutative(op, {Attribute(), Attribute(), Attribute(), one, one}, results)));
  EXPECT_EQ(getOrder(), "13402");
  EXPECT_TRUE(results.empty());
}

}  // namespace
}  // namespace pyxo
