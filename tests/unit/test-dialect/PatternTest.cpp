/*
 * Tries single rewrite patterns on small parsed modules and checks what they create or why they
 * refuse. The fixture loads the dialect through a registry and fills one pattern set, from which
 * tests pick a pattern by its debug name. While a pattern is tried, a listener on the rewriter
 * turns each reason for a failed match into a line of text, which is compared with a table. The
 * last two tests run whole pass pipelines instead, on input nested so deeply that the work must be
 * cut off by a limit.
 */
#include "test-dialect/patterns/TestPatterns.h"

#include <gtest/gtest.h>

#include "dosk/Stream.h"
#include "pyxo/ir/Builders.h"
#include "pyxo/ir/BuiltinLocations.h"
#include "pyxo/pass/PassManager.h"
#include "pyxo/rewrite/PatternRewriter.h"
#include "pyxo/text/Parser.h"
#include "test-dialect/TestDialect.h"
#include "test-dialect/behaviour/Recursive.h"
#include "test-dialect/patterns/Passes.h"

using namespace pyxo;

namespace {

/// Records why patterns don't match, each reason with the line of the operation.
struct FailureLog : RewriterBase::Listener {
  // The reason is a callback that writes into a diagnostic. It runs on a local one here, so the
  // text is recorded without being emitted. The cast requires a file location, which operations
  // have when they come from parsed text. An entry looks like `2: Operands 'a' and 'a1' must be
  // equal`.
  void notifyMatchFailure(Location location, dosk::function_ref<void(Diagnostic &)> reason) override {
    Diagnostic diagnostic(location, DiagnosticSeverity::Remark);
    reason(diagnostic);
    lines.push_back(std::to_string(cast<FileLineColLoc>(location.getAttribute()).getLine()) + ": " +
                    diagnostic.str());
  }
  std::vector<std::string> lines;
};

class PatternTest : public testing::Test {
protected:
  PatternTest() {
    // The inputs use names such as `x.value` that belong to no dialect, and parsing them would
    // fail without this.
    context.allowUnregisteredDialects();
    context.getOrLoadDialect("test");
    test::populateTestReductionPatterns(patterns);
  }

  // Returns the first pattern with this name, so it still finds the original after the set has
  // been filled twice. The prefix is part of the debug names because the pattern classes are in an
  // anonymous namespace.
  const RewritePattern &find(const std::string &name) {
    for (auto &pattern : patterns.getNativePatterns())
      if (pattern->getDebugName() == "(anonymous namespace)::" + name)
        return *pattern;
    // The failure is recorded but doesn't end the test, and a reference has to refer to something,
    // so the first pattern is returned. This relies on the set not being empty.
    ADD_FAILURE() << name;
    return *patterns.getNativePatterns().front();
  }

  // Called while the context is being initialized, before the constructor body runs. Being static,
  // it can't touch members that don't exist yet.
  static DialectRegistry makeRegistry() {
    DialectRegistry registry;
    test::registerTestDialect(registry);
    return registry;
  }

  // The pattern set refers to the context, so it has to be declared after it, which also makes it
  // go away first.
  PYXOContext context{makeRegistry()};
  RewritePatternSet patterns{&context};
};

// Joins the root operation, the benefit and the operations the pattern may create, separated by
// spaces. `test.op_d 11 test.op_f` is a pattern on `test.op_d` with benefit 11 that creates
// `test.op_f`. The pattern must have a root operation, because the optional root is read without a
// check.
std::string describe(const RewritePattern &pattern) {
  std::string text =
      pattern.getRootKind()->getStringRef().str() + " " + std::to_string(pattern.getBenefit().getBenefit());
  for (OperationName name : pattern.getGeneratedOps())
    text += " " + name.getStringRef().str();
  return text;
}

TEST_F(PatternTest, DescribeTheirRootAndTheirNewOperations) {
  // The count and both ends of the list are fixed, so a pattern that is added, lost or moved to
  // either end is noticed. The ends are compared by address, as `find` returns a reference into
  // the set.
  EXPECT_EQ(patterns.size(), 79u);
  EXPECT_EQ(patterns.getNativePatterns().front().get(),
            &find("TestEqualArgsCheckBeforeUserConstraintsPattern"));
  EXPECT_EQ(patterns.getNativePatterns().back().get(), &find("GeneratedConvert70"));
  EXPECT_EQ(describe(find("TestEqualArgsCheckBeforeUserConstraintsPattern")), "test.op_q 1");
  EXPECT_EQ(describe(find("GeneratedConvert4")), "test.op_d 11 test.op_f");
  EXPECT_EQ(describe(find("GeneratedConvert15")), "test.native_code_call3 1 test.op_k");
  EXPECT_EQ(describe(find("GeneratedConvert54")),
            "test.source_op 1 test.one_to_two test.op_x test.two_to_one");
  EXPECT_EQ(describe(find("GeneratedConvert70")),
            "test.prop_pattern_op_2 2 test.prop_pattern_op_1 test.prop_pattern_op_2");

  // Filling the set again appends everything once more without looking for duplicates: 79 + 79 =
  // 158.
  test::populateTestReductionPatterns(patterns);
  EXPECT_EQ(patterns.size(), 158u);
}

TEST_F(PatternTest, NumberOperationsInTheOrderOfRewriting) {
  OwnedOperation module = parseSourceText(&context, "input", R"(%x = "x.value"() : () -> i32
    %0 = "test.op_m"(%x) : (i32) -> i32
    %1 = "test.op_m"(%x) : (i32) -> i32
    "x.use"(%0, %1) : (i32, i32) -> ())");
  ASSERT_TRUE(module);
  PatternRewriter rewriter(&context);
  // The last operation isn't rewritten itself. Its operands are redirected to the replacements, so
  // it gives access to each new operation after the old one is gone.
  Operation &use = module->getRegion(0).front().back();
  // Rewrites the operation that defines the given operand, then looks the operand up again. The
  // definition is now the new operation, whose `optional_attr` holds the assigned number.
  auto rewrite = [&](unsigned operand) {
    Operation *op = use.getOperand(operand).getDefiningOp();
    rewriter.setInsertionPoint(op);
    EXPECT_TRUE(succeeded(find("GeneratedConvert9").matchAndRewrite(op, rewriter)));
    return use.getOperand(operand).getDefiningOp()->getAttrOfType<IntegerAttr>("optional_attr").getInt();
  };
  // The second operation goes first. If the numbers followed the position in the block, operand 0
  // would get the smaller one, and the check for `first + 1` would fail.
  int64_t first = rewrite(1);
  // Only a lower bound is checked, so the test doesn't depend on how many numbers were given out
  // before it.
  EXPECT_GE(first, 314159265);
  EXPECT_EQ(rewrite(0), first + 1);
}

struct FailureCase {
  const char *pattern;
  /// The IR. The pattern is tried on the last operation whose name it matches.
  const char *text;
  // The expected reasons in the order of reporting, each with its line in `text`, counted from 1.
  // The list is empty if the pattern fails without giving a reason.
  std::vector<std::string> lines;
};

TEST_F(PatternTest, ReportWhyTheyDontMatch) {
  const FailureCase cases[] = {
      {"TestMultipleEqualArgsPattern",
       R"(%0:3 = "x.v"() : () -> (i32, i32, i32)
          %1 = "test.op_p"(%0#0, %0#1, %0#1, %0#1, %0#2, %0#2) : (i32, i32, i32, i32, i32, i32) -> i32)",
       {"2: Operands 'b' and 'b0' must be equal"}},
      {"TestMultipleEqualArgsPattern",
       R"(%0:3 = "x.v"() : () -> (i32, i32, i32)
          %1 = "test.op_p"(%0#0, %0#1, %0#1, %0#0, %0#1, %0#2) : (i32, i32, i32, i32, i32, i32) -> i32)",
       {"2: Operands 'a' and 'a1' must be equal"}},
      {"UpdateAttr",
       R"("test.i32ElementsAttr"() <{attr = dense<0> : tensor<i32>}> : () -> ())",
       {"1: entities 'attr' failed to satisfy constraint: ''"}},
      {"UpdateFloatElementsAttr",
       R"("test.float_elements_attr"() <{scalar_f32_attr = dense<1.0> : tensor<2xf32>}> : () -> ())",
       {"1: op 'test.float_elements_attr' attribute 'scalar_f32_attr' failed to satisfy constraint: "
        "'constant attribute "
        "{3.0f, 4.0f}': constant attribute {3.0f, 4.0f}"}},
      {"UpdateFloatElementsAttr",
       R"("test.float_elements_attr"() <{scalar_f32_attr = dense<[3.0, 4.0]> : tensor<2xf32>}> : () -> ())",
       {"1: expected op 'test.float_elements_attr' to have attribute 'tensor_f64_attr' of type "
        "'::pyxo::DenseFPElementsAttr'"}},
      {"GeneratedConvert0",
       R"(test.op_with_enum second)",
       {"1: op 'test.op_with_enum' attribute 'value' failed to satisfy constraint: 'constant attribute "
        "test::TestEnum::First': constant attribute test::TestEnum::First"}},
      {"GeneratedConvert0", R"(test.op_with_enum first)", {}},
      {"GeneratedConvert26",
       R"(%0 = "test.i32_enum_attr"() : () -> i32)",
       {"1: expected op 'test.i32_enum_attr' to have attribute 'attr' of type '::SomeI32EnumAttr'"}},
      {"GeneratedConvert26",
       R"(%0 = "test.i32_enum_attr"() <{attr = 10 : i32}> : () -> i32)",
       {"1: op 'test.i32_enum_attr' attribute 'attr' failed to satisfy constraint: 'case case5': case "
        "case5"}},
      {"GeneratedConvert2",
       R"(%0 = "x.v"() : () -> i32
          %1 = "test.op_b"(%0) <{attr = 1 : i32}> : (i32) -> i32
          %2 = "test.op_a"(%1) <{attr = 1 : i32}> : (i32) -> i32)",
       {"2: castedOp1 is not ::test::OpA type"}},
      {"GeneratedConvert2",
       R"(%0 = "x.v"() : () -> i32
          %1 = "test.op_a"(%0) : (i32) -> i32
          %2 = "test.op_a"(%1) <{attr = 1 : i32}> : (i32) -> i32)",
       {"2: expected op 'test.op_a' to have attribute 'attr' of type '::pyxo::IntegerAttr'"}},
      {"GeneratedConvert9",
       R"(%0 = "x.v"() : () -> i32
          %1 = "test.op_m"(%0) <{optional_attr = 1 : i32}> : (i32) -> i32)",
       {"2: entities '' failed to satisfy constraint: 'Attribute is null'"}},
      {"GeneratedConvert10",
       R"(%0 = "x.v"() : () -> i64
          "test.ignore_arg_match_src"(%0, %0, %0) : (i64, i64, i64) -> ())",
       {"2: operand 2 of op 'test.ignore_arg_match_src' failed to satisfy constraint: '32-bit signless "
        "integer': 32-bit "
        "signless integer"}},
      {"GeneratedConvert16",
       R"(%0:2 = "x.v"() : () -> (f32, i32)
          %1:2 = "test.native_code_call4"(%0#1) : (i32) -> (i32, i32))",
       {"1: success(getFirstI32Result(op1, arg1_0)) return ::pyxo::failure"}},
      {"GeneratedConvert19",
       R"(%0 = "x.v"() : () -> i32
          %1 = "test.op_r"(%0, %0) : (i32, i32) -> i32)",
       {"1: ::pyxo::success(::pyxo::matchPattern(op1->getResult(0), ::pyxo::m_Constant(&arg1_0))) return "
        "::pyxo::failure"}},
      {"GeneratedConvert19",
       R"(%0 = "test.constant"() <{value = 5 : i64}> : () -> i32
          %1 = "test.op_r"(%0, %0) : (i32, i32) -> i32)",
       {"1: operand 0 of native code call '::pyxo::success(::pyxo::matchPattern($_self->getResult(0), "
        "::pyxo::m_Constant(&$0)))' failed to satisfy constraint: '32-bit signless integer attribute': "
        "32-bit signless "
        "integer attribute"}},
      {"GeneratedConvert21",
       R"(%0 = "x.v"() : () -> i32
          "test.symbol_binding_a"(%0) <{attr = 1 : i64}> : (i32) -> ())",
       {}},
      {"GeneratedConvert23",
       R"(%0 = "test.match_op_attribute1"() <{more_attr = 5 : i32}> : () -> i32)",
       {"1: expected op 'test.match_op_attribute1' to have attribute 'required_attr' of type "
        "'::pyxo::IntegerAttr'"}},
      {"GeneratedConvert39",
       R"(%0 = "x.v"() : () -> i32
          "test.mixed_variadic_in5"(%0, %0, %0) <{attr1 = 1 : i32, pattern_name = "x"}> : (i32, i32, i32) -> ())",
       {"2: op 'test.mixed_variadic_in5' attribute 'pattern_name' failed to satisfy constraint: 'constant "
        "attribute "
        "\"MatchInverseVariadic\"': constant attribute \"MatchInverseVariadic\""}},
      {"GeneratedConvert40",
       R"("x.holder"() ({
          ^bb0(%0: i32):
          "test.mixed_variadic_in4"(%0, %0, %0) <{attr1 = 1 : i32}> : (i32, i32, i32) -> ()
          }) : () -> ())",
       {"3: There's no operation that defines variadic operand 0 (variadic sub-opearnd #0) of castedOp0"}},
      {"GeneratedConvert41",
       R"(%0:2 = "x.v"() : () -> (i32, i32)
          "test.mixed_variadic_in4"(%0#0, %0#1, %0#1) <{attr1 = 2 : i32}> : (i32, i32, i32) -> ())",
       {"2: Operands 'input1' and 'input10' must be equal"}},
      {"GeneratedConvert45",
       R"(%0 = "x.v"() : () -> i16
          %1 = "test.either_op_a"(%0, %0, %0) : (i16, i16, i16) -> i32)",
       {"2: operand 0 of op 'test.either_op_a' failed to satisfy constraint: '32-bit signless integer': "
        "32-bit signless "
        "integer",
        "2: operand 0 of op 'test.either_op_a' failed to satisfy constraint: '32-bit signless integer': "
        "32-bit signless "
        "integer"}},
      {"GeneratedConvert50",
       R"("x.holder"() ({
          ^bb0(%0: i32):
          %1 = "test.loc_src"(%0) : (i32) -> i32
          %2 = "test.loc_src"(%1) : (i32) -> i32
          }) : () -> ())",
       {"3: There's no operation that defines operand 0 of castedOp1"}},
      {"GeneratedConvert69",
       R"(%0 = "test.prop_pattern_op_1"() <{tag = "a", val = -1 : i64, cond = false}> : () -> i32)",
       {"1: op 'test.prop_pattern_op_1' property 'val' failed to satisfy constraint: 'non-negative int64_t': "
        "non-negative "
        "int64_t"}},
      {"GeneratedConvert70",
       R"(%0 = "test.prop_pattern_op_1"() <{tag = "a", val = 1 : i64, cond = false}> : () -> i32
          "test.prop_pattern_op_2"(%0) <{tag = "b"}> : (i32) -> ())",
       {"1: op 'test.prop_pattern_op_1' property 'cond' failed to satisfy constraint: 'constant 'boolean': "
        "true': constant "
        "'boolean': true"}},
  };
  for (const FailureCase &test : cases) {
    SCOPED_TRACE(test.text);
    // Each case gets its own module, log and rewriter, so nothing from one case can show up in the
    // next.
    OwnedOperation module = parseSourceText(&context, "input", test.text);
    ASSERT_TRUE(module);
    const RewritePattern &pattern = find(test.pattern);
    Operation *root = nullptr;
    // Each hit overwrites the one before, so the last matching operation of the walk stays. Inputs
    // with two operations of the same name rely on this to start at the outer end of the chain.
    module->walk([&](Operation *op) {
      if (op->getName() == *pattern.getRootKind())
        root = op;
    });
    ASSERT_TRUE(root);
    FailureLog log;
    PatternRewriter rewriter(&context, &log);
    // A pattern may create operations before it gives up, so the rewriter needs a valid position.
    rewriter.setInsertionPoint(root);
    EXPECT_TRUE(failed(pattern.matchAndRewrite(root, rewriter)));
    EXPECT_EQ(log.lines, test.lines);
  }
}

/// Each operation is copied together with all copies inside of it. Without a limit, 60 levels would give 2^60
/// copies.
TEST_F(PatternTest, StopBeforeCopiesOfCopiesGrowWithoutBounds) {
  // Pipelines are given as text, so the passes must be registered before `addPipeline` can find
  // them by name. Each test that needs them does this itself and can run alone.
  test::registerPatternsTestPass();
  for (std::string name : {"test.clone_me", "test.clone_region_before"}) {
    std::string text;
    // Opens 60 operations, each in the region of the one before. The second loop closes them
    // again, so both must count to the same number.
    for (int i = 0; i < 60; ++i)
      text += "\"" + name + "\"() ({\n";
    text += "\"x.innermost\"() : () -> ()\n";
    for (int i = 0; i < 60; ++i)
      text += "}) : () -> ()\n";
    // The function is needed by the second pipeline, which runs its pass on `func.func` operations
    // inside the module.
    text = "func.func @f() {\n" + text + "\"test.return\"() : () -> () }";
    for (const char *pipeline :
         {"test-walk-pattern-rewrite-driver", "func.func(test-strict-pattern-driver)"}) {
      SCOPED_TRACE(name + " " + pipeline);
      // The pipeline changes the module, so the text is parsed anew for each one.
      OwnedOperation module = parseSourceText(&context, "input", text);
      ASSERT_TRUE(module);
      PassManager passes;
      // The callback receives the text of pipeline errors and drops it. A pipeline that can't be
      // parsed still ends the test through the assertion.
      ASSERT_TRUE(succeeded(passes.addPipeline(pipeline, [](dosk::StringRef) { return dosk::failure(); })));
      testing::internal::CaptureStdout();
      EXPECT_TRUE(succeeded(passes.run(module.get())));
      // The stream has its own buffer. Without the flush, text still held there would appear after
      // the capture has ended.
      dosk::outs().flush();
      testing::internal::GetCapturedStdout();
      size_t size = 0;
      module->walk([&](Operation *) { ++size; });
      // The input has 64 operations: 60 levels, the innermost one, the return, the function and
      // the module. The bound leaves room for a limited number of copies but is far below 2^60.
      EXPECT_LT(size, 5000u);
    }
  }
}

/// Without a limit, converting the type would exhaust the stack.
TEST_F(PatternTest, TooDeepRecursiveTypesAreNotConverted) {
  test::registerPatternsTestPass();
  // Keeps the head of the chain, while `type` moves on to the newest link in the loop.
  auto outermost = test::TestRecursiveType::get(&context, "0");
  test::TestRecursiveType type = outermost;
  // Builds a chain of 100,000 types, named 0 to 99999, where each body is the next type. The names
  // must differ, because a repeated name would refer to a type whose body is already set.
  for (int i = 1; i < 100'000; ++i) {
    auto body = test::TestRecursiveType::get(&context, std::to_string(i));
    EXPECT_TRUE(dosk::succeeded(type.setBody(body)));
    type = body;
  }
  // The chain ends in `index` and never leads back to itself, so only its depth is a problem, not
  // a cycle.
  EXPECT_TRUE(dosk::succeeded(type.setBody(IndexType::get(&context))));
  // Empty text still gives a module with one empty block, which the builder can append to.
  OwnedOperation module = parseSourceText(&context, "input", "");
  OpBuilder builder(&context);
  builder.setInsertionPointToEnd(&module->getRegion(0).front());
  // The single result has the outermost type, so the conversion has to deal with the whole chain.
  // The operation is created by name, without operands.
  builder.create(builder.getUnknownLoc(), "test.type_producer", ValueRange(), TypeRange(Type(outermost)));
  PassManager passes;
  ASSERT_TRUE(succeeded(
      passes.addPipeline("test-legalize-type-conversion", [](dosk::StringRef) { return dosk::failure(); })));
  // The pass must return a failure in the ordinary way. Reaching this check at all shows that the
  // stack was sufficient.
  EXPECT_TRUE(failed(passes.run(module.get())));
}

}  // namespace
