/*
 * Tests the dialect conversion: patterns rewrite a parsed program until the target accepts it, and
 * failed changes are undone. The fixture holds the target, the configuration and the patterns. A
 * test parses a program, adds patterns, runs a conversion through `convert()` or directly, and
 * compares `outline()` or the printed text. Values whose type changes are connected by pending
 * casts during the run, and converters turn those that are still needed into "x.cast" or "x.join"
 * at the end. Patterns and rules capture locals by reference, so these must outlive the run.
 */
#include "pyxo/rewrite/DialectConversion.h"

#include "RewritingTest.h"
#include "TimeLimit.h"
#include "dosk/Stream.h"
#include "pyxo/dialects/StructuralConversions.h"
#include "pyxo/dialects/cf/ControlFlowDialect.h"
#include "pyxo/dialects/func/FuncDialect.h"
#include "pyxo/dialects/func/FuncOps.h"
#include "pyxo/interfaces/FunctionOpInterface.h"
#include "pyxo/ir/BuiltinLocations.h"
#include "pyxo/ir/BuiltinOps.h"
#include "pyxo/ir/IRMapping.h"

using namespace pyxo;
using dosk::failure;
using dosk::LogicalResult;
using dosk::SmallVector;
using dosk::success;
using Action = ConversionTarget::LegalizationAction;

namespace {

/// A function whose type is a pair of tuples.
struct PairFunction : SmallOp<PairFunction, SymbolOpInterface::Trait, ArgAndResultAttrsOpInterface::Trait,
                              CallableOpInterface::Trait, FunctionOpInterface::Trait> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "s.function"; }

  // The function has no attributes for arguments or results. The getters return null and the
  // setters drop what they get, so the signature conversion has nothing to carry over.
  ArrayAttr getArgAttrsAttr() const { return {}; }
  ArrayAttr getResAttrsAttr() const { return {}; }
  void setArgAttrsAttr(ArrayAttr) const {}
  void setResAttrsAttr(ArrayAttr) const {}
  Attribute removeArgAttrsAttr() const { return {}; }
  Attribute removeResAttrsAttr() const { return {}; }

  Region *getCallableRegion() const { return &getOperation()->getRegion(0); }
  // The attribute "type" must exist and hold a type, since its value is read without a check.
  Type getFunctionType() const { return getOperation()->getAttrOfType<TypeAttr>("type").getValue(); }
  void setFunctionTypeAttr(TypeAttr type) const { getOperation()->setAttr("type", type); }
  dosk::ArrayRef<Type> getArgumentTypes() const { return getTypes(0); }
  dosk::ArrayRef<Type> getResultTypes() const { return getTypes(1); }
  // Index 0 selects the inputs and 1 the results. For tuple<tuple<i32>, tuple<i32, i1>>,
  // `getTypes(1)` returns i32 and i1.
  dosk::ArrayRef<Type> getTypes(size_t index) const {
    return cast<TupleType>(cast<TupleType>(getFunctionType()).getType(index)).getTypes();
  }
  // Builds the same pair of tuples as `getTypes` expects. So the function stays readable after its
  // type was converted.
  Type cloneTypeWith(TypeRange inputs, TypeRange results) const {
    PYXOContext *context = getOperation()->getContext();
    return TupleType::get(context, {TupleType::get(context, SmallVector<Type>(inputs)),
                                    TupleType::get(context, SmallVector<Type>(results))});
  }
};

// Its namespace must match the prefix of "s.function". One test loads this dialect, and the others
// do without it.
struct SignatureDialect : Dialect {
  explicit SignatureDialect(PYXOContext *context)
      : Dialect(getDialectNamespace(), context, TypeID::get<SignatureDialect>()) {
    addOperations<PairFunction>();
  }
  static dosk::StringRef getDialectNamespace() { return "s"; }
};

/// Converts integer types to f32, and inserts "x.cast" where a user expects another type than the value has.
/// The function that takes a `Value` checks that the value is in a block, because such functions may look up
/// where a value is defined.
struct CastingConverter : TypeConverter {
  CastingConverter() {
    addConversion([](Type type) { return type; });
    // i32 becomes f32 although the general function above would keep it. So functions that were
    // added later have precedence, and the order of these calls matters.
    addConversion([](IntegerType type) -> Type { return Float32Type::get(type.getContext()); });
    addConversion([](Value value) -> std::optional<Type> {
      EXPECT_TRUE(value.getParentBlock());
      return std::nullopt;
    });
    // A source materialization gives a remaining user the old type back, and a target
    // materialization gives a pattern the type it asked for. Both create "x.cast", so "cast" in an
    // outline may be either of them.
    addSourceMaterialization([](OpBuilder &builder, Type type, ValueRange inputs, Location location) {
      return builder.create(location, "x.cast", inputs, type)->getResult(0);
    });
    addTargetMaterialization([](OpBuilder &builder, Type type, ValueRange inputs, Location location) {
      return builder.create(location, "x.cast", inputs, type)->getResult(0);
    });
  }
};

struct FunctionConversion : ConversionPattern {
  using Function =
      std::function<LogicalResult(Operation *, dosk::ArrayRef<ValueRange>, ConversionPatternRewriter &)>;
  FunctionConversion(const TypeConverter &converter, PYXOContext *context, dosk::StringRef root,
                     Function function)
      : ConversionPattern(converter, root, 1, context), function(std::move(function)) {}
  using ConversionPattern::matchAndRewrite;
  // Receives a range for each operand, because a value may have been replaced by none, one or
  // several values. Functions that expect exactly one read `operands[i][0]`.
  LogicalResult matchAndRewrite(Operation *op, dosk::ArrayRef<ValueRange> operands,
                                ConversionPatternRewriter &rewriter) const override {
    return function(op, operands, rewriter);
  }
  Function function;
};

class DialectConversionTest : public RewritingTest {
protected:
  DialectConversionTest() {
    context.getOrLoadDialect<func::FuncDialect>();
    context.getOrLoadDialect<cf::ControlFlowDialect>();
    // The callback decides nothing. It checks that each operand of an operation in question is
    // defined somewhere in the program, also while it is the result of a pending cast. Tests that
    // set a callback of their own give up this check.
    target.setLegalityCallback([](Operation *op) -> std::optional<bool> {
      for (Value operand : op->getOperands())
        EXPECT_TRUE(operand.getParentBlock());
      return std::nullopt;
    });
  }

  std::string print() {
    std::string text;
    dosk::raw_string_ostream stream(text);
    module->print(stream);
    return text;
  }

  /// Runs a conversion, and suppresses its diagnostics.
  template <class Convert>
  LogicalResult convert(Convert &&apply) {
    // Errors are expected in many tests, so they are swallowed here. Tests that look at error
    // messages call the conversion directly. The patterns are handed over to the run, so a second
    // run needs new ones.
    DiagnosticSilence silence;
    return apply(module.get(), target, takePatterns(), config);
  }

  /// Adds a pattern that replaces the operation `from` by `to`, with its first operand and its result types
  /// converted.
  void addConversion(const TypeConverter &converter, dosk::StringRef from, dosk::StringRef to) {
    // The pattern keeps a reference to the converter and the name `to` without a copy of its
    // characters. Both must live until the run is over. Callers in this file pass literals as
    // names.
    patterns.add<FunctionConversion>(
        converter, &context, from, [&converter, to](Operation *op, auto operands, auto &rewriter) {
          SmallVector<Type, 1> types;
          if (failed(converter.convertTypes(op->getResultTypes(), types)))
            return failure();
          // Passes on whatever the first operand became, which may be several values. Further
          // operands are dropped. An operation without operands leads to a new one without
          // operands.
          ValueRange operand = operands.empty() ? ValueRange() : operands[0];
          rewriter.replaceOp(op, rewriter.create(op->getLoc(), to, operand, TypeRange(types)));
          return success();
        });
  }

  /// Keeps all types. If a value was replaced by several values or by a value of another type, "x.join"
  /// creates a value of the original type.
  struct SplittingConverter : TypeConverter {
    SplittingConverter() {
      // The types stay, so a pattern gets its operands in their original types. A "join" appears
      // where a value was replaced by something that doesn't fit its remaining users.
      addConversion([](Type type) { return type; });
      addSourceMaterialization([](OpBuilder &builder, Type type, ValueRange inputs, Location location) {
        return builder.create(location, "x.join", inputs, type)->getResult(0);
      });
    }
  };

  ConversionTarget target{&context};
  ConversionConfig config;
  // Lambdas in a table of cases are created before the loop that makes a new converter for each
  // case. They reach the current one through this pointer, so it must be set before the run.
  const TypeConverter *converterInUse = nullptr;
};

/// If a pattern fails, or creates an illegal operation, the conversion undoes all changes of the pattern.
TEST_F(DialectConversionTest, UndoesEveryKindOfChange) {
  // The operation names differ, so that `find()` reaches each of them in the changes below. The
  // program contains what an undo has to restore: attributes, operands, results with users, nested
  // regions, arguments and successors.
  const char *text = R"(
    %a = "x.first"() {mark = 1} : () -> i32
    %b = "x.second"(%a) : (i32) -> i32
    "x.holder"(%b) ({
    ^bb0(%c: i32):
      %d = "x.inner"(%c) : (i32) -> i32
      "x.branch"(%d)[^bb1] : (i32) -> ()
    ^bb1(%e: i32):
      "x.last"(%e, %b) : (i32, i32) -> ()
    }) : (i32) -> ()
    "x.user"(%a, %b) : (i32, i32) -> ()
    "x.root"(%b) ({
    ^bb0(%f: i32):
      "x.end"(%f) : (i32) -> ()
    }) : (i32) -> ()
  )";
  using Change = std::function<void(ConversionPatternRewriter &)>;
  struct Case {
    const char *what;
    Change change;
  };
  const Case cases[] = {
      {"erase an operation in use", [&](auto &rewriter) { rewriter.eraseOp(find("second")); }},
      {"erase producers first",
       [&](auto &rewriter) {
         // Each of these operations is erased while later ones still use its results. The undo
         // must connect the users to the results again.
         for (const char *name : {"first", "second", "holder", "user"})
           rewriter.eraseOp(find(name));
       }},
      {"erase blocks",
       [&](auto &rewriter) {
         // The last block goes first, although the branch in the first block still refers to it.
         Region &region = find("holder")->getRegion(0);
         rewriter.eraseBlock(&region.back());
         rewriter.eraseBlock(&region.front());
       }},
      {"split and merge",
       [&](auto &rewriter) {
         Operation *holder = find("holder");
         Block *outer = holder->getBlock();
         // Splitting before "holder" and merging again gives the same block. After that the branch
         // is erased, and the second block moves to the end of the first one. The operand of the
         // branch takes the place of the argument %e, so it must be read before the branch is
         // gone.
         Block *rest = rewriter.splitBlock(outer, holder);
         rewriter.mergeBlocks(rest, outer);
         Block *first = &holder->getRegion(0).front();
         Operation *branch = first->getTerminator();
         Value argument = branch->getOperand(0);
         rewriter.eraseOp(branch);
         rewriter.mergeBlocks(first->getNextNode(), first, ValueRange(argument));
       }},
      {"move a region to an operation that is made afterwards",
       [&](auto &rewriter) {
         Operation *holder = find("holder");
         OperationState state(holder->getLoc(), "x.new");
         Region *region = state.addRegion();
         // The blocks move into a region that belongs to a local `OperationState`, not yet to an
         // operation. The signature conversion then turns %c into two arguments there. The
         // operation is created from the state afterwards, so the undo has to go through all these
         // owners.
         rewriter.inlineRegionBefore(holder->getRegion(0), *region, nullptr);
         TypeConverter::SignatureConversion conversion(1);
         conversion.addInputs(0, {i32, i32});
         rewriter.applySignatureConversion(region->getEntryBlock(), conversion);
         rewriter.setInsertionPoint(holder);
         rewriter.create(state);
         rewriter.eraseOp(holder);
       }},
      {"fill regions for an operation that is never made",
       [&](auto &rewriter) {
         Operation *holder = find("holder"), *first = find("first");
         // No operation is created from this state, and it dies at the end of the lambda together
         // with its regions. By then they contain the blocks of "holder", a new block and the
         // moved "user". The conversion must be able to bring back the original operations
         // nevertheless.
         OperationState state(holder->getLoc(), "x.new");
         rewriter.inlineRegionBefore(holder->getRegion(0), *state.addRegion(), nullptr);
         Block *block = rewriter.createBlock(state.addRegion(), nullptr, {i32});
         rewriter.create(holder->getLoc(), "x.made", first->getResults());
         rewriter.moveOpBefore(find("user"), block, nullptr);
       }},
      {"clone and move out",
       [&](auto &rewriter) {
         Operation *inner = find("inner");
         // "inner" leaves its block but still uses the argument %c of that block. The copy of
         // "holder" is then made from the changed original, before this one is erased.
         rewriter.moveOpBefore(inner, find("holder"));
         rewriter.setInsertionPointToEnd(&find("root")->getRegion(0).front());
         rewriter.clone(*find("holder"));
         rewriter.eraseOp(find("holder"));
       }},
      {"change in place",
       [&](auto &rewriter) {
         Operation *first = find("first");
         rewriter.modifyOpInPlace(first, [&] { first->removeAttr("mark"); });
         Operation *user = find("user");
         rewriter.modifyOpInPlace(user, [&] { user->setOperands({}); });
         Operation *branch = find("branch");
         // The branch gets its own block as successor. So the undo must restore the operands and
         // attributes as well as the successors of an operation.
         rewriter.modifyOpInPlace(branch, [&] { branch->setSuccessor(branch->getBlock(), 0); });
       }},
      {"replace a value, and then take away the operand",
       [&](auto &rewriter) {
         Operation *user = find("user");
         rewriter.modifyOpInPlace(user, [&] {
           // The replacement is recorded while the operation is being modified, and its operands
           // vanish right after. The undo must restore the operands from before both changes.
           rewriter.replaceAllUsesWith(user->getOperand(1), user->getOperand(0));
           user->setOperands({});
         });
       }},
      {"set types in place",
       [&](auto &rewriter) {
         Operation *holder = find("holder");
         // Types are set directly on an argument and on a result that have users. Both must be i32
         // again after the undo.
         rewriter.modifyOpInPlace(
             holder, [&] { holder->getRegion(0).getArgument(0).setType(rewriter.getI64Type()); });
         Operation *first = find("first");
         rewriter.modifyOpInPlace(first, [&] { first->getResult(0).setType(rewriter.getI64Type()); });
       }},
      {"add an argument",
       [&](auto &rewriter) {
         Operation *holder = find("holder"), *inner = find("inner");
         rewriter.modifyOpInPlace(holder, [&] {
           // The new argument at index 0 moves %c to index 1. The undo has to remove the added one
           // and give "inner" its old operand back.
           Value added = inner->getBlock()->insertArgument(0, i32, holder->getLoc());
           rewriter.replaceAllUsesWith(inner->getOperand(0), added);
         });
       }},
      {"values in place of others",
       [&](auto &rewriter) {
         Value first = find("first")->getResult(0);
         // %a is replaced by %b and %a itself, so the replacement contains the replaced value.
         // Then %b is replaced by nothing, but just where it is the first operand.
         const Value two[] = {find("second")->getResult(0), first};
         rewriter.replaceAllUsesWith(first, ValueRange(two));
         rewriter.replaceUsesWithIf(two[0], ValueRange(),
                                    [](OpOperand &use) { return use.getOperandNumber() == 0; });
       }},
      {"replace the operation that the conversion was started on",
       [&](auto &rewriter) {
         // The module is the operation that the caller passed to the conversion, so it must still
         // be there and unchanged after the run.
         rewriter.setInsertionPoint(module.get());
         rewriter.replaceOp(module.get(), rewriter.create(module->getLoc(), "x.module", {}));
       }},
  };
  // Each change is undone in two ways. First the pattern itself returns failure. Then it returns
  // success, but leaves "x.illegal", which no pattern converts, so the conversion must reject the
  // result.
  for (const Case &current : cases)
    for (bool failsItself : {true, false}) {
      SCOPED_TRACE(current.what);
      parse(text);
      std::string before = print();
      // Without this flag, the test would also pass if the pattern were not called at all, because
      // the program would stay the same then.
      bool hasRun = false;
      addPattern("x.root", [&](Operation *op, PatternRewriter &rewriter) {
        hasRun = true;
        auto &conversion = static_cast<ConversionPatternRewriter &>(rewriter);
        current.change(conversion);
        // The change may have left the insertion point in a block that it erased or moved. So the
        // pattern sets a new one before it creates the illegal operation.
        rewriter.setInsertionPointToStart(&module->getRegion(0).front());
        rewriter.create(op->getLoc(), "x.illegal", {});
        return success(!failsItself);
      });
      target.setOpAction("x.illegal", Action::Illegal);
      // The target has no rule for "x.root", and a partial conversion may keep such operations. So
      // the run succeeds although its pattern was undone.
      EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
      EXPECT_TRUE(hasRun);
      EXPECT_EQ(print(), before);
    }
}

/// An erased block argument can't be restored. So the conversion refuses the change at once, not later when
/// it undoes the pattern.
TEST_F(DialectConversionTest, RefusesToEraseArgumentsInPlace) {
  parse(R"("x.root"() ({ ^0(%a: i32): "x.user"(%a) : (i32) -> () }) : () -> ())");
  addPattern("x.root", [&](Operation *op, PatternRewriter &rewriter) {
    // The user goes first, so that the argument has no uses when it is erased. The refusal is then
    // about the argument alone.
    rewriter.eraseOp(find("user"));
    rewriter.modifyOpInPlace(op, [&] { op->getRegion(0).front().eraseArgument(0); });
    return failure();
  });
  // The conversion ends the program here, so the check runs it in a child process. The message
  // names the operation that was being modified.
  EXPECT_DEATH((void)convert(applyPartialConversion), "erased an argument in 'x.root'");
}

/// The caller still needs the operation on which it started the conversion. So patterns can't erase it or
/// move it to another block.
TEST_F(DialectConversionTest, KeepsItsStartOperation) {
  // The four changes erase the start operation, its parent or its block, or split the block so
  // that the start operation would land in a new one.
  const std::function<void(PatternRewriter &, Operation *)> changes[] = {
      [](PatternRewriter &rewriter, Operation *start) { rewriter.eraseOp(start); },
      [](PatternRewriter &rewriter, Operation *start) { rewriter.eraseOp(start->getParentOp()); },
      [](PatternRewriter &rewriter, Operation *start) { rewriter.eraseBlock(start->getBlock()); },
      [](PatternRewriter &rewriter, Operation *start) { rewriter.splitBlock(start->getBlock(), start); },
  };
  size_t reasons = 0;
  config.notifyCallback = [&](Diagnostic &reason) {
    // Adds 1 for each reason with this beginning. At the end the sum must equal the number of
    // changes, so each refusal was explained exactly once.
    reasons += reason.str().starts_with("patterns can't erase or move the operation");
  };
  for (const auto &change : changes) {
    parse(R"("x.outer"() ({ "x.start"() ({ "x.inner"() : () -> () }) : () -> () }) : () -> ())");
    addPattern("x.inner", [&](Operation *op, PatternRewriter &rewriter) {
      change(rewriter, op->getParentOp());
      return success();
    });
    // The conversion starts at "x.start", not at the module. So the parent and the block that the
    // changes touch lie outside of the converted part.
    EXPECT_TRUE(succeeded(applyPartialConversion(find("start"), target, takePatterns(), config)));
    EXPECT_EQ(outline(), "outer{start{inner}}");
  }
  EXPECT_EQ(reasons, std::size(changes));
}

TEST_F(DialectConversionTest, UsesTheMostSpecificLegalityRule) {
  parse(R"("a.one"() : () -> ()  "a.two"() : () -> ()  "b.three"() : () -> ())");
  auto judge = [&](const char *name) { return target.getLegality(find(name)); };
  using Legality = ConversionTarget::Legality;
  EXPECT_EQ(judge("one"), Legality::Unknown);
  // The callback is the most general rule. It answers for dialect "b" and leaves "a" unknown.
  target.setLegalityCallback([](Operation *op) {
    return op->getName().getDialectNamespace() == "b" ? std::optional<bool>(true) : std::nullopt;
  });
  EXPECT_EQ(judge("one"), Legality::Unknown);
  EXPECT_EQ(judge("three"), Legality::Legal);
  // From here on, a more specific rule wins over an earlier one: the rule for the dialect makes
  // "b.three" illegal despite the callback, and the rule for "a.two" makes it legal while "a.one"
  // stays illegal.
  target.setDialectAction({"a", "b"}, Action::Illegal);
  EXPECT_EQ(judge("three"), Legality::Illegal);
  target.setOpAction("a.two", Action::Legal);
  EXPECT_EQ(judge("one"), Legality::Illegal);
  EXPECT_EQ(judge("two"), Legality::Legal);
  target.addDynamicallyLegalOp("a.two", [](Operation *) { return false; });
  EXPECT_EQ(judge("two"), Legality::Illegal);
  // If a rule has no answer, the next more general rule decides.
  target.addDynamicallyLegalOp("a.two", [](Operation *) { return std::nullopt; });
  EXPECT_EQ(judge("two"), Legality::Illegal);
  // A dynamic dialect without a function of its own gives no answer. "a.two" has no answer either
  // since the previous step, so the question goes on to the general callback, which says that it
  // is legal.
  target.setDialectAction({"a"}, Action::Dynamic);
  target.setLegalityCallback([](Operation *) { return true; });
  EXPECT_EQ(judge("two"), Legality::Legal);
}

/// A pattern with bounded recursion is applied again to its own results, until it fails. Other patterns are
/// never applied to their own results. If a pattern never ends, the conversion stops it and fails.
TEST_F(DialectConversionTest, StopsPatternsThatNeverEnd) {
  struct Counting : RewritePattern {
    Counting(PYXOContext *context, unsigned &count, unsigned limit)
        : RewritePattern("x.count", 1, context), count(count), limit(limit) {
      // With this flag the conversion applies the pattern to the operation that it has just
      // changed. Otherwise it would stop after the first application.
      setHasBoundedRewriteRecursion();
    }
    LogicalResult matchAndRewrite(Operation *op, PatternRewriter &rewriter) const override {
      if (count == limit)
        return failure();
      // `count` belongs to the test and isn't undone, but the attribute is. That is how the test
      // can tell how often the pattern ran after the program was restored.
      rewriter.modifyOpInPlace(op, [&] { op->setAttr("n", rewriter.getI64IntegerAttr(++count)); });
      return success();
    }
    unsigned &count;
    unsigned limit;
  };
  parse(R"("x.count"() : () -> ()  "x.same"() : () -> ())");
  std::string before = print();
  target.setDialectAction({"x"}, Action::Illegal);
  // With the limit ~0u the pattern doesn't give up by itself, so the conversion has to stop it and
  // restore the program. With 5 the pattern fails at its sixth call, and the five changes before
  // that are kept.
  for (unsigned limit : {~0u, 5u}) {
    unsigned count = 0;
    patterns.add(std::make_unique<Counting>(&context, count, limit));
    // The renaming creates the name that it converts, without claiming bounded recursion. It adds
    // a pattern that must not be repeated on its own result.
    addRenaming("x.same", "x.same");
    bool goesOn = limit == ~0u;
    EXPECT_EQ(succeeded(convert(applyPartialConversion)), !goesOn);
    EXPECT_EQ(count > 1000, goesOn);
    if (goesOn) {
      EXPECT_EQ(print(), before);
    }
    // In the next round, the target has no rule for the operations of dialect "x", so they may stay.
    target.setDialectAction({"x"}, Action::Dynamic);
  }
  EXPECT_EQ(find("count")->getAttrOfType<IntegerAttr>("n").getInt(), 5);
}

/// The pattern and the fold undo each other. The conversion stops them, whichever of them comes first.
TEST_F(DialectConversionTest, StopsPatternsThatUndoFolds) {
  struct Unfolding : RewritePattern {
    explicit Unfolding(PYXOContext *context) : RewritePattern("t.constant", 1, context) {
      setHasBoundedRewriteRecursion();
    }
    LogicalResult matchAndRewrite(Operation *op, PatternRewriter &rewriter) const override {
      // The new "t.drop" gets the attribute `value`, with which it folds to a "t.constant" again.
      // So each pattern application is followed by a fold that recreates the illegal start.
      rewriter.replaceOp(op,
                         rewriter.create(op->getLoc(), "t.drop", {}, op->getResultTypes(), op->getAttrs()));
      return success();
    }
  };
  target.setDialectAction({"t"}, Action::Illegal);
  // With "constant" the pattern comes first, with "drop" the fold. Both runs must fail and leave
  // the one original operation.
  for (const char *name : {"constant", "drop"}) {
    parse("%a = \"t." + std::string(name) + "\"() {value = 1 : i32} : () -> i32");
    patterns.add<Unfolding>(&context);
    EXPECT_TRUE(failed(convert(applyPartialConversion)));
    EXPECT_EQ(outline(), name);
  }
}

/// A pattern with bounded recursion may create its own root operation again, also inside other operations.
TEST_F(DialectConversionTest, AppliesBoundedPatternsToTheirProducts) {
  struct Peeling : RewritePattern {
    Peeling(PYXOContext *context, int64_t step) : RewritePattern("x.parallel", 1, context), step(step) {
      setHasBoundedRewriteRecursion();
    }
    LogicalResult matchAndRewrite(Operation *op, PatternRewriter &rewriter) const override {
      int64_t rank = op->getAttrOfType<IntegerAttr>("rank").getInt() - step;
      OperationState state(op->getLoc(), "x.for");
      // `createBlock` also moves the insertion point into the new block. So the inner "x.parallel"
      // is created there, and the insertion point must return to `op` before the "x.for" is made.
      rewriter.createBlock(state.addRegion());
      if (rank > 0)
        rewriter.create(op->getLoc(), "x.parallel", {}, {},
                        rewriter.getNamedAttr("rank", rewriter.getI64IntegerAttr(rank)));
      rewriter.setInsertionPoint(op);
      rewriter.create(state);
      rewriter.eraseOp(op);
      return success();
    }
    int64_t step;
  };
  // With step 1, rank 3 leads to 2, 1 and then 0, where no inner operation is created. This gives
  // three nested loops. With step 0 the rank stays 3, and with -1 it grows to 4, 5 and so on.
  parse(R"("x.parallel"() {rank = 3} : () -> ())");
  target.setOpAction("x.parallel", Action::Illegal);
  // These two patterns also claim bounded recursion, but never end. The conversion must not try all
  // combinations of them.
  patterns.add<Peeling>(&context, 0);
  patterns.add<Peeling>(&context, -1);
  EXPECT_TRUE(failed(convert(applyPartialConversion)));
  EXPECT_EQ(outline(), "parallel");
  // The earlier patterns went away with the failed run, so now the pattern that ends is alone.
  patterns.add<Peeling>(&context, 1);
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_EQ(outline(), "for{for{for{}}}");
}

/// Each application of the pattern replaces a loop by its first iteration and a shorter loop, which uses the
/// converted result of that iteration.
TEST_F(DialectConversionTest, PeelsLoops) {
  // Each loop is created by the pattern for the previous one, so this is a chain of 9,000
  // applications. It stays below the 10,000 patterns in a row at which the conversion gives up, as
  // another test shows.
  constexpr int64_t count = 9'000;
  struct Peeling : ConversionPattern {
    Peeling(const TypeConverter &converter, PYXOContext *context)
        : ConversionPattern(converter, "x.loop", 1, context) {
      setHasBoundedRewriteRecursion();
    }
    using ConversionPattern::matchAndRewrite;
    LogicalResult matchAndRewrite(Operation *op, dosk::ArrayRef<Value> operands,
                                  ConversionPatternRewriter &rewriter) const override {
      int64_t left = op->getAttrOfType<IntegerAttr>("count").getInt();
      // `operands[0]` is already f32. The new body has this type, too, and feeds the next loop, so
      // that loop needs no cast.
      Operation *body = rewriter.create(op->getLoc(), "x.body", ValueRange(operands), operands[0].getType());
      if (left > 1)
        rewriter.create(op->getLoc(), "x.loop", body->getResults(), {},
                        rewriter.getNamedAttr("count", rewriter.getI64IntegerAttr(left - 1)));
      rewriter.eraseOp(op);
      return success();
    }
  };
  parse("%a = \"x.value\"() : () -> i32 \"x.loop\"(%a) {count = " + std::to_string(count) +
        "} : (i32) -> ()");
  target.setOpAction("x.loop", Action::Illegal);
  CastingConverter converter;
  patterns.add<Peeling>(converter, &context);
  TimeLimit limit;
  EXPECT_TRUE(succeeded(applyPartialConversion(module.get(), target, takePatterns())));
  // The 2 further operations are "x.value" and the single cast from its i32 to the f32 of the
  // first body.
  EXPECT_EQ(body().front().size(), count + 2u);
}

/// No pattern converts "x.illegal". But the pattern for the next new operation erases it, so the conversion
/// succeeds.
TEST_F(DialectConversionTest, LaterPatternsMayEraseIllegalOperations) {
  parse(R"("x.root"() : () -> ())");
  target.setOpAction("x.illegal", Action::Illegal);
  addPattern("x.root", [&](Operation *op, PatternRewriter &rewriter) {
    // This operation is illegal and has no pattern. When the conversion reaches it, it must not
    // give up yet, because "x.user" comes next.
    Operation *illegal = rewriter.create(op->getLoc(), "x.illegal", {}, i32);
    rewriter.create(op->getLoc(), "x.user", illegal->getResults());
    rewriter.eraseOp(op);
    return success();
  });
  addPattern("x.user", [](Operation *op, PatternRewriter &rewriter) {
    // The producer must be looked up while `op` still exists. It is erased last, when its result
    // has no user any more.
    Operation *producer = op->getOperand(0).getDefiningOp();
    rewriter.create(op->getLoc(), "x.done", {});
    rewriter.eraseOp(op);
    rewriter.eraseOp(producer);
    return success();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_EQ(outline(), "done");
}

/// If patterns fail in exponentially many combinations, or create operations for each other without end, the
/// conversion stops and reports an error.
TEST_F(DialectConversionTest, StopsAtItsLimits) {
  constexpr unsigned depth = 30;
  // Collects the errors of all three runs below. They are compared at the end, one for each run
  // and in this order.
  CollectedErrors errors(context);
  // Each pattern tries to convert its region, which fails because of the innermost operation.
  std::string nested = "\"x.illegal\"() : () -> ()";
  // Builds 30 operations around the illegal one. The pattern for each of them depends on the
  // conversion of the next inner one, so the failure in the middle travels through all levels.
  for (unsigned i = 0; i < depth; ++i)
    nested = "\"x.holder\"() ({" + nested + "}) : () -> ()";
  parse(nested);
  std::string before = print();
  target.setOpAction("x.illegal", Action::Illegal);
  target.setOpAction("x.holder", Action::Illegal);
  addPattern("x.holder", [&](Operation *op, PatternRewriter &rewriter) {
    return static_cast<ConversionPatternRewriter &>(rewriter).legalize(&op->getRegion(0));
  });
  EXPECT_TRUE(failed(applyPartialConversion(module.get(), target, takePatterns())));
  EXPECT_EQ(print(), before);

  // For each operation name, there are two ways to convert it to the next name. No pattern converts the last
  // name. The conversion must not try all 2^N combinations.
  parse(R"("x.0"() : () -> ())");
  for (unsigned i = 0; i < depth; ++i) {
    std::string from = "x." + std::to_string(i), to = "x." + std::to_string(i + 1);
    // Step i leads directly from "x.i" to the next name, or by the detour "x.ia". With 30 steps
    // there are 2^30 ways to "x.30". All these names are illegal, and none of the patterns starts
    // at the last one.
    for (const auto &[start, end] : {std::pair(from, to), {from, from + "a"}, {from + "a", to}})
      addPattern(start, [end](Operation *op, PatternRewriter &rewriter) {
        rewriter.replaceOp(op, makeLike(op, end, rewriter));
        return success();
      });
    target.setOpAction(to, Action::Illegal);
    target.setOpAction(from + "a", Action::Illegal);
  }
  EXPECT_TRUE(failed(applyPartialConversion(module.get(), target, takePatterns())));

  parse(R"("x.long"() : () -> ())");
  target.setOpAction("x.long", Action::Illegal);
  struct Nesting : RewritePattern {
    explicit Nesting(PYXOContext *context) : RewritePattern("x.long", 1, context) {
      // The name appears in the expected error below, so that a user can see which pattern doesn't
      // come to an end.
      setDebugName("Nesting");
      setHasBoundedRewriteRecursion();
    }
    LogicalResult matchAndRewrite(Operation *op, PatternRewriter &rewriter) const override {
      // Each application creates another "x.long". So this is a single endless chain, in contrast
      // to the many short ways of the previous program.
      rewriter.replaceOp(op, makeLike(op, "x.long", rewriter));
      return success();
    }
  };
  patterns.add<Nesting>(&context);
  EXPECT_TRUE(failed(applyPartialConversion(module.get(), target, takePatterns())));
  // The first two runs are stopped because too many patterns had to be undone, and the third
  // because too many were applied in a row.
  EXPECT_EQ(errors,
            (std::vector<std::string>{
                "'x.holder' op needs more than 10000 patterns to be undone",
                "'x.0' op needs more than 10000 patterns to be undone",
                "'x.long' op is still not legal after 10000 patterns in a row, the last of them 'Nesting'",
            }));
}

/// The replacement of a value must be defined before the users of the value, whether it has the same type or
/// another one.
TEST_F(DialectConversionTest, RefusesReplacementsDefinedAfterTheirUses) {
  // With i32 the user could take the new value directly, and with i64 it would need a cast.
  // Neither is possible, because the value is defined behind the user.
  for (Type type : {i32, Type(IntegerType::get(&context, 64))}) {
    parse(R"(func.func @f() {
      %a = "x.early"() : () -> i32
      "x.user"(%a) : (i32) -> ()
      "x.end"() : () -> ()
    })");
    addPattern("x.early", [&](Operation *op, PatternRewriter &rewriter) {
      // "x.end" is the last operation of the function, so "x.late" would follow "x.user".
      rewriter.setInsertionPoint(find("end"));
      rewriter.replaceOp(op, rewriter.create(op->getLoc(), "x.late", {}, type));
      return success();
    });
    EXPECT_TRUE(failed(convert(applyPartialConversion)));
    // The failed conversion has restored "x.early" at its old place.
    EXPECT_EQ(outline(), "func{early user end}");
  }
}

/// If a pattern moves an operation to a new block, the conversion doesn't treat the operation as new.
/// Otherwise, a pattern that copies an operation and moves its converted blocks into the copy would never
/// end.
TEST_F(DialectConversionTest, TriesPatternsOnceForEachNewOperation) {
  parse(R"("x.holder"() ({ "x.first"() : () -> ()  "x.second"() : () -> () }) : () -> ())");
  addRenaming("x.first", "x.made");
  addPattern("x.second", [](Operation *op, PatternRewriter &rewriter) {
    // The block has no arguments, so this conversion changes no types. It still moves the
    // operations, with the "x.made" among them, to a new block.
    TypeConverter::SignatureConversion conversion(0);
    static_cast<ConversionPatternRewriter &>(rewriter).applySignatureConversion(op->getBlock(), conversion);
    return success();
  });
  unsigned count = 0;
  addPattern("x.made", [&](Operation *, PatternRewriter &) {
    ++count;
    return failure();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  // "x.made" was tried when it was created and failed. The move must not lead to a second attempt.
  EXPECT_EQ(count, 1u);
}

/// Here a pattern legalizes operations and then erases them. The conversion must not ask whether erased
/// operations are legal.
TEST_F(DialectConversionTest, DoesNotCheckErasedOperations) {
  parse(R"("x.root"() ({ %a = "x.value"() : () -> i32  "x.end"(%a) : (i32) -> () }) : () -> ())");
  target.setLegalityCallback([](Operation *op) -> std::optional<bool> {
    // An erased operation isn't in a block any more, so this catches questions about it. The
    // module has no enclosing block either and is excepted.
    EXPECT_TRUE(op->getBlock() || op->getName().stripDialect() == "module");
    return std::nullopt;
  });
  addPattern("x.root", [&](Operation *op, PatternRewriter &rewriter) {
    // The two operations are found legal or unknown here, and may be remembered for a later check.
    // The pattern then erases them, the user before its operand.
    EXPECT_TRUE(succeeded(static_cast<ConversionPatternRewriter &>(rewriter).legalize(&op->getRegion(0))));
    rewriter.eraseOp(find("end"));
    rewriter.eraseOp(find("value"));
    return success();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_EQ(outline(), "root{}");
}

/// Each value is replaced by two copies of the next value. So the first value stands for 2^60 values, and the
/// conversion must not create them all.
TEST_F(DialectConversionTest, DoesNotExpandAllNestedReplacements) {
  std::string text = "%0 = \"x.value\"() : () -> i32\n";
  for (int i = 1; i <= 60; ++i)
    text += "%" + std::to_string(i) + " = \"x.value\"() : () -> i32\n";
  text += "\"x.user\"(%0) : (i32) -> ()";
  parse(text);

  struct Split : ConversionPattern {
    Split(const TypeConverter &converter, PYXOContext *context)
        : ConversionPattern(converter, "x.value", 1, context) {}
    using ConversionPattern::matchAndRewrite;
    LogicalResult matchAndRewrite(Operation *op, dosk::ArrayRef<ValueRange>,
                                  ConversionPatternRewriter &rewriter) const override {
      // The last "x.value" is followed by "x.user", which has no result, so the pattern fails
      // there and %60 stays. Each %i before it becomes two copies of %(i+1).
      Operation *next = op->getNextNode();
      if (next->getNumResults() == 0)
        return failure();
      const Value twice[] = {next->getResult(0), next->getResult(0)};
      rewriter.replaceOpWithMultiple(op, {ValueRange(twice)});
      return success();
    }
  };
  SplittingConverter converter;
  patterns.add<Split>(converter, &context);
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  // The user keeps its type i32. So it must get one "x.join", however the inputs of that join are
  // represented.
  EXPECT_TRUE(find("user")->getOperand(0).getDefiningOp()->getName().stripDialect() == "join");
}

TEST_F(DialectConversionTest, ReportsWhyAPatternDoesNotMatch) {
  struct OneToOne : ConversionPattern {
    explicit OneToOne(PYXOContext *context) : ConversionPattern("x.user", 1, context) {
      // The name of the pattern is part of the reason that the test expects.
      setDebugName("OneToOne");
    }
    using ConversionPattern::matchAndRewrite;
    // This overload takes one value for each operand. If an operand became two values, the call
    // can't be passed on to it, and the conversion reports this instead.
    LogicalResult matchAndRewrite(Operation *, dosk::ArrayRef<Value>,
                                  ConversionPatternRewriter &) const override {
      return success();
    }
  };
  parse(R"(%0 = "x.value"() : () -> i32  "x.user"(%0) : (i32) -> ())");
  addPattern("x.value", [](Operation *op, PatternRewriter &rewriter) {
    Operation *pair =
        rewriter.create(op->getLoc(), "x.pair", {}, {op->getResult(0).getType(), rewriter.getI1Type()});
    // The i32 result is replaced by an i32 and an i1. "x.user" stays, since its pattern can't
    // match, and it would need one i32 again.
    static_cast<ConversionPatternRewriter &>(rewriter).replaceOpWithMultiple(
        op, {ValueRange(pair->getResults())});
    return success();
  });
  patterns.add<OneToOne>(&context);
  std::vector<std::string> reasons;
  config.notifyCallback = [&](Diagnostic &reason) { reasons.push_back(reason.str()); };
  // No type converter turns the two values back into one, so the conversion undoes all changes.
  EXPECT_TRUE(failed(convert(applyPartialConversion)));
  EXPECT_EQ(reasons, std::vector<std::string>{"pattern 'OneToOne' does not support 1:N conversion"});
  EXPECT_EQ(outline(), "value user");
}

/// Each case is a frequent mistake in a conversion, with the reason that the callback receives.
TEST_F(DialectConversionTest, ExplainsFrequentMistakes) {
  // Overrides none of the `matchAndRewrite` functions, so the one of the base class is called and
  // has to explain the mistake.
  struct Unfinished : ConversionPattern {
    explicit Unfinished(PYXOContext *context) : ConversionPattern("x.value", 1, context) {}
  };
  TypeConverter converter;
  // This converter has an answer for float types only. The program uses i32, so each attempt to
  // convert an operand, a function type or a result type with it fails.
  converter.addConversion([](FloatType type) -> Type { return type; });
  // Returns a pattern function that replaces an operation by one with the given name and the same
  // result types. For "builtin.module" this yields a module with a result, which can't pass the
  // verifier.
  auto create = [](dosk::StringRef name) {
    return [name](Operation *op, PatternRewriter &rewriter) {
      rewriter.replaceOp(op, rewriter.create(op->getLoc(), name, {}, op->getResultTypes()));
      return success();
    };
  };
  const struct {
    std::function<void()> addPatterns;
    const char *reason;
  } cases[] = {
      {[&] { addPattern("x.value", create("x.other")); }, "pattern 'P' leaves 'x.other' illegal"},
      {[&] { addPattern("x.value", create("builtin.module")); },
       "pattern 'P' leaves 'builtin.module' invalid"},
      {[&] { addPattern("x.value", [](Operation *, PatternRewriter &) { return success(); }); },
       "pattern 'P' leaves 'x.value' illegal"},
      {[&] { addConversion(converter, "x.user", "x.new"); },
       "pattern 'P' can't convert operand #0 of type i32"},
      {[&] { patterns.add<Unfinished>(&context); }, "the pattern doesn't override 'matchAndRewrite'"},
      {[&] { populateAnyFunctionOpInterfaceTypeConversionPattern(patterns, converter); },
       "the type converter can't convert all types of the function"},
      {[&] { populateCallOpTypeConversionPattern(patterns, converter); },
       "the type converter can't convert all result types"},
  };
  // The listed operations are illegal in all cases, and a case adds patterns for at most some of
  // them. So each run fails, and the interesting part is the single reason.
  for (const char *name : {"x.value", "x.other", "x.user", "func.func", "func.call"})
    target.setOpAction(name, Action::Illegal);
  for (const auto &[addPatterns, reason] : cases) {
    parse(R"(%0 = "x.value"() : () -> i32  "x.user"(%0) : (i32) -> ()
             func.func @f() -> i32  %1 = func.call @f() : () -> i32)");
    std::vector<std::string> reasons;
    config.notifyCallback = [&](Diagnostic &given) { reasons.push_back(given.str()); };
    addPatterns();
    // Some reasons name the pattern. A fixed name for the first one makes them predictable.
    patterns.getNativePatterns().front()->setDebugName("P");
    EXPECT_TRUE(failed(convert(applyPartialConversion)));
    EXPECT_EQ(reasons, std::vector<std::string>{reason});
  }
}

/// A pattern that creates the kind of operation that it converts must say that this comes to an end.
TEST_F(DialectConversionTest, ExplainsWhyAPatternIsNotRepeated) {
  parse(R"("x.loop"() : () -> ())");
  target.setOpAction("x.loop", Action::Illegal);
  addRenaming("x.loop", "x.loop");
  patterns.getNativePatterns().front()->setDebugName("P");
  std::vector<std::string> reasons;
  config.notifyCallback = [&](Diagnostic &reason) { reasons.push_back(reason.str()); };
  EXPECT_TRUE(failed(convert(applyPartialConversion)));
  // The pattern is applied once and creates a new "x.loop". The first reason tells why it isn't
  // applied to this one, and the second why its result was rejected.
  EXPECT_EQ(
      reasons,
      (std::vector<std::string>{
          "pattern 'P' needs setHasBoundedRewriteRecursion() to be applied to operations that it created",
          "pattern 'P' leaves 'x.loop' illegal"}));
}

/// The functions of a type converter may take a value instead of a type. They also set the types of block
/// arguments.
TEST_F(DialectConversionTest, ConvertsArgumentsByTheirValues) {
  TypeConverter converter;
  converter.addConversion([](Type type) { return type; });
  // Returning `nullopt` passes the question on, so results of operations keep their types. A block
  // argument becomes f32, whatever its type was.
  converter.addConversion([](Value value) -> std::optional<Type> {
    return isa<BlockArgument>(value) ? std::optional<Type>(Float32Type::get(value.getType().getContext()))
                                     : std::nullopt;
  });
  parse(R"("x.loop"() ({ ^0(%a: i32): "x.user"(%a) : (i32) -> () }) : () -> ())");
  patterns.add<FunctionConversion>(converter, &context, "x.loop", [&](Operation *op, auto, auto &rewriter) {
    // The pattern returns the outcome of the type conversion directly. "x.loop" itself stays,
    // which the target allows, as it has no rule for it.
    return rewriter.convertRegionTypes(&op->getRegion(0), converter);
  });
  addConversion(converter, "x.user", "x.new");
  EXPECT_TRUE(succeeded(applyPartialConversion(module.get(), target, takePatterns(), config)));
  EXPECT_EQ(outline(), "loop{new}");
  EXPECT_EQ(find("new")->getOperand(0).getType(), Float32Type::get(&context));
}

/// Each case has a pattern and the expected program. Each pattern uses its converted operands differently.
TEST_F(DialectConversionTest, CreatesTheNecessaryCasts) {
  using Function = FunctionConversion::Function;
  auto markDone = [](Operation *op, PatternRewriter &rewriter) {
    // The rule for "x.root" looks for this attribute. The change goes through the rewriter, so the
    // conversion knows of it and can undo it.
    rewriter.modifyOpInPlace(op, [&] { op->setAttr("done", rewriter.getUnitAttr()); });
    return success();
  };
  struct Case {
    const char *what;
    const char *program;
    Function function;
    const char *outline;
  };
  const Case cases[] = {
      {"one cast for three operands",
       R"(%a = "x.value"() : () -> i32 "x.root"(%a, %a, %a) : (i32, i32, i32) -> ())",
       [&](Operation *op, auto operands, auto &rewriter) {
         // Three operands with the same value must share one converted value. `getRemappedValue`
         // has to return this one, too, instead of another cast.
         EXPECT_EQ(operands[0][0], operands[2][0]);
         EXPECT_EQ(rewriter.getRemappedValue(op->getOperand(0)), operands[0][0]);
         const Value values[] = {operands[0][0], operands[1][0], operands[2][0]};
         rewriter.replaceOp(op, rewriter.create(op->getLoc(), "x.new", ValueRange(values)));
         return success();
       },
       "value cast new"},
      {"an operation behind a value",
       R"(%a = "x.value"() : () -> i32 "x.root"(%a) : (i32) -> () "x.user"(%a) : (i32) -> ())",
       [&](Operation *op, auto operands, auto &rewriter) {
         Operation *behind = rewriter.create(op->getLoc(), "x.behind", operands[0], i32);
         // "x.behind" itself uses the operand through a cast. Without the exception for it, it
         // would depend on its own result.
         rewriter.replaceUsesWithIf(op->getOperand(0), behind->getResult(0),
                                    [&](OpOperand &use) { return use.getOwner() != behind; });
         EXPECT_EQ(find("user")->getOperand(0), behind->getResult(0));
         return markDone(op, rewriter);
       },
       "value cast behind root user"},
      {"an operation behind the definition of an operand",
       R"(%a = "x.value"() : () -> i32 "x.root"(%a) : (i32) -> ())",
       [&](Operation *op, auto operands, auto &rewriter) {
         // The converted operand is the result of a pending cast. It needs a place in a block
         // already, so that "x.new" can be put between the cast and "x.root".
         rewriter.setInsertionPointAfterValue(operands[0][0]);
         rewriter.create(op->getLoc(), "x.new", operands[0]);
         return markDone(op, rewriter);
       },
       "value cast new root"},
      {"a copy of the definition of an operand", R"(%a = "x.value"() : () -> i32 "x.root"(%a) : (i32) -> ())",
       [&](Operation *op, auto operands, auto &rewriter) {
         // Patterns may treat the pending cast like an ordinary operation and copy it. The copy is
         // used and the original is not, so one cast remains in the end.
         Operation *copy = rewriter.clone(*operands[0][0].getDefiningOp());
         rewriter.replaceOp(op, rewriter.create(op->getLoc(), "x.new", copy->getResults()));
         return success();
       },
       "value cast new"},
      {"a converted operand in place of the original one",
       R"(%a = "x.value"() : () -> i32 "x.root"(%a) : (i32) -> () "x.user"(%a) : (i32) -> ())",
       [&](Operation *op, auto operands, auto &rewriter) {
         // %a becomes f32 for its users, which then need i32 again. The way from i32 to f32 and
         // back leads to the original value, so no cast remains.
         rewriter.replaceAllUsesWith(op->getOperand(0), operands[0][0]);
         return markDone(op, rewriter);
       },
       "value root user"},
      {"values of two blocks in place of an argument",
       R"(%a = "x.value"() : () -> i32
          "x.root"() ({
          ^bb0(%b: i32):
            %c = "x.inner"() : () -> i32
            "x.user"(%b) : (i32) -> ()
          }) : () -> ())",
       [&](Operation *op, auto, auto &rewriter) {
         TypeConverter::SignatureConversion conversion(1);
         // The argument is replaced by one value from outside and one from its own block. The cast
         // needs both, so it must come after "x.inner" and not at the start of the block.
         conversion.remapInput(0, {find("value")->getResult(0), find("inner")->getResult(0)});
         rewriter.applySignatureConversion(&op->getRegion(0).front(), conversion, converterInUse);
         return markDone(op, rewriter);
       },
       "value root{inner cast user}"},
      {"an attribute on the operation that defines the operand",
       R"(%a = "x.value"() : () -> i32 "x.root"(%a) : (i32) -> ())",
       [&](Operation *op, auto operands, auto &rewriter) {
         // Sets the attribute without the rewriter, directly on the pending cast. This must
         // neither disturb the conversion nor keep the cast from being replaced by "x.cast".
         operands[0][0].getDefiningOp()->setAttr("mark", rewriter.getUnitAttr());
         rewriter.replaceOp(op, rewriter.create(op->getLoc(), "x.new", operands[0]));
         return success();
       },
       "value cast new"},
      {"all uses replaced, and then the operation erased",
       R"(%a = "x.root"() : () -> i32 "x.user"(%a) : (i32) -> ())",
       [&](Operation *op, auto, auto &rewriter) {
         // "x.second" replaces "x.first". By then, the user already has a pending cast from "x.first".
         Operation *first = rewriter.create(op->getLoc(), "x.first", {}, rewriter.getI64Type());
         rewriter.replaceOp(op, first);
         Operation *second = rewriter.create(op->getLoc(), "x.second", {}, rewriter.getI64Type());
         const Value twice[] = {second->getResult(0), second->getResult(0)};
         // The user waits for a cast from the i64 of "x.first" to i32. Now the input of this cast
         // becomes two values, and "x.first" can go. One cast from "x.second" remains.
         rewriter.replaceAllUsesWith(first->getResult(0), ValueRange(twice));
         rewriter.eraseOp(first);
         return success();
       },
       "second cast user"},
  };
  // "x.root" is illegal until its pattern replaces or marks it. So a case whose pattern isn't
  // applied can't pass unnoticed.
  target.addDynamicallyLegalOp("x.root", [](Operation *op) { return op->hasAttr("done"); });
  for (const Case &current : cases) {
    SCOPED_TRACE(current.what);
    CastingConverter converter;
    converterInUse = &converter;
    parse(current.program);
    patterns.add<FunctionConversion>(converter, &context, "x.root", current.function);
    EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
    EXPECT_EQ(outline(), current.outline);
    // The outline shows order and nesting, but not types or operands. The verifier checks those
    // parts that the outline leaves out.
    EXPECT_TRUE(succeeded(verify(module.get())));
  }
}

/// Replacing a value affects all its users: those that wait for a cast to their type, those whose pattern
/// already got the value converted to another type, and those that use the value directly.
TEST_F(DialectConversionTest, ReplacesConvertedValuesForAllUsers) {
  const char *loop = R"("x.root"() ({ ^0(%i: i32): "x.user"(%i) : (i32) -> () }) : () -> ())";
  const char *value = R"(%a = "x.value"() : () -> i32 "x.root"(%a) : (i32) -> () "x.user"(%a) : (i32) -> ())";
  using Replace = std::function<Value(Operation *, dosk::ArrayRef<ValueRange>, ConversionPatternRewriter &)>;
  auto convertArgument = [&](Operation *op, auto, ConversionPatternRewriter &rewriter) -> Value {
    // The old argument is replaced in this call. Reading it from the region again yields the value
    // that the conversion has put in its place.
    EXPECT_TRUE(succeeded(rewriter.convertRegionTypes(&op->getRegion(0), *converterInUse)));
    return op->getRegion(0).getArgument(0);
  };
  const struct {
    const char *what;
    std::string program;
    Replace getValue;
  } cases[] = {
      {"an argument", loop, convertArgument},
      {"an argument of the same type",
       R"("x.root"() ({ ^0(%i: f32): "x.user"(%i) : (f32) -> () }) : () -> ())", convertArgument},
      {"an argument with a user that was already converted",
       R"("x.root"() ({ ^0(%i: i32): "x.early"(%i) : (i32) -> () }) : () -> ())",
       [&](Operation *op, auto operands, auto &rewriter) {
         // "x.early" is converted while the argument still has type i32. Its replacement has asked
         // for f32, so it depends on a cast of the old argument, which the next line replaces.
         EXPECT_TRUE(succeeded(rewriter.legalize(&op->getRegion(0))));
         return convertArgument(op, operands, rewriter);
       }},
      {"an operand", value, [](Operation *, auto operands, auto &) { return operands[0][0]; }},
      {"an operand in its old type", value, [](Operation *op, auto, auto &) { return op->getOperand(0); }},
  };
  // Both ways to replace a value must lead to the same result. The second one chooses the uses by
  // a function.
  for (const auto &current : cases)
    for (bool isEverywhere : {true, false}) {
      SCOPED_TRACE(current.what);
      CastingConverter converter;
      converterInUse = &converter;
      parse(current.program);
      addConversion(converter, "x.value", "x.new");
      addConversion(converter, "x.early", "x.user");
      patterns.add<FunctionConversion>(
          converter, &context, "x.root", [&](Operation *op, auto operands, auto &rewriter) {
            Value replaced = current.getValue(op, operands, rewriter);
            if (op->getNumRegions() != 0)
              rewriter.setInsertionPointToStart(&op->getRegion(0).front());
            // The counter takes the type of the replaced value, so the replacement itself doesn't
            // ask for a cast. Casts come from users that expect another type.
            Value counter = rewriter.create(op->getLoc(), "x.counter", {}, replaced.getType())->getResult(0);
            if (isEverywhere)
              rewriter.replaceAllUsesWith(replaced, counter);
            else
              rewriter.replaceUsesWithIf(replaced, counter, [&](OpOperand &use) {
                // For a user behind a pending cast, the condition must see the user. A condition
                // that were asked about the cast would return false here.
                return use.getOwner()->getName().stripDialect() == "user";
              });
            rewriter.modifyOpInPlace(op, [&] { op->setAttr("done", rewriter.getUnitAttr()); });
            return success();
          });
      EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
      Operation *source = find("user")->getOperand(0).getDefiningOp();
      while (source && source->getName().stripDialect() == "cast")
        source = source->getOperand(0).getDefiningOp();
      // The source must be the counter itself. If one replacement had been lost, it would be
      // "x.new" or null for an argument.
      EXPECT_EQ(source, find("counter"));
    }
}

/// If an input of a cast needs a cast itself, both casts are created in the same block, not beside the user.
TEST_F(DialectConversionTest, CreatesInputsAtThePlaceOfTheCast) {
  CastingConverter converter;
  parse(R"(%a = "x.gone"() : () -> i32  %b = "x.root"(%a) : (i32) -> i1
           "x.holder"() ({ "x.user"(%b) : (i1) -> () }) : () -> ())");
  // Erases the definition of %a while "x.root" still needs it. The converted operand of "x.root"
  // must then be made from nothing.
  addPattern("x.gone", [](Operation *op, PatternRewriter &rewriter) {
    rewriter.eraseOp(op);
    return success();
  });
  patterns.add<FunctionConversion>(
      converter, &context, "x.root", [](Operation *op, auto operands, auto &rewriter) {
        Value made = rewriter.create(op->getLoc(), "x.made", {}, op->getResultTypes())->getResult(0);
        // %b has type i1 and is replaced by an i1 and an f32, so its user needs a cast with two
        // inputs.
        const Value parts[] = {made, operands[0][0]};
        rewriter.replaceOpWithMultiple(op, {ValueRange(parts)});
        return success();
      });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  // The first cast makes the f32 that replaced %a, without inputs. The second one combines it with
  // "x.made". It stands in the outer block, and so must the cast for its input, although the user
  // is inside "x.holder".
  EXPECT_EQ(outline(), "cast made cast holder{user}");
}

/// A value may be several inputs of one pending cast, some of them because it replaced other values. If the
/// value is replaced, all these inputs must change.
TEST_F(DialectConversionTest, ReplacesAllInputsOfAPendingCast) {
  SplittingConverter converter;
  parse(R"(%a = "x.value"() : () -> i32  "x.root"() : () -> ()  "x.user"(%a) : (i32) -> ())");
  patterns.add<FunctionConversion>(converter, &context, "x.value", [](Operation *op, auto, auto &rewriter) {
    Value half = rewriter.create(op->getLoc(), "x.half", {}, rewriter.getF32Type())->getResult(0);
    Operation *whole = rewriter.create(op->getLoc(), "x.whole", {}, rewriter.getI64Type());
    // %a is replaced by "whole" and "half", and "whole" then by "half" twice. So the cast for the
    // user ends up with "half" as all three inputs.
    const Value twice[] = {half, half}, all[] = {whole->getResult(0), half};
    rewriter.replaceOpWithMultiple(op, {ValueRange(all)});
    rewriter.replaceOpWithMultiple(whole, {ValueRange(twice)});
    return success();
  });
  addPattern("x.root", [&](Operation *op, PatternRewriter &rewriter) {
    Value other = rewriter.create(op->getLoc(), "x.other", {}, rewriter.getF32Type())->getResult(0);
    bool areAllReplaced = false;
    // The flag reports whether the condition accepted all uses. The uses that are inputs of the
    // pending cast must be counted and changed, too.
    rewriter.replaceUsesWithIf(
        find("half")->getResult(0), other, [](OpOperand &) { return true; }, &areAllReplaced);
    EXPECT_TRUE(areAllReplaced);
    return success();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  // The join stands behind "x.other", because it can't come before its new inputs.
  EXPECT_EQ(outline(), "half other join root user");
  EXPECT_EQ(find("join")->getNumOperands(), 3u);
  for (Value part : find("join")->getOperands())
    EXPECT_EQ(part, find("other")->getResult(0));
}

/// A pattern may erase an operation if its result has no other use. So `hasOneUse` must also count users that
/// still wait for a cast, whatever their types.
TEST_F(DialectConversionTest, CountsUsersThatWaitForACast) {
  for (const char *type : {"i32", "f32"})
    for (auto [other, result] : {std::pair("fuse", "new plain plain"), {"erase", "fused"}}) {
      SCOPED_TRACE(std::string(type) + other);
      CastingConverter converter;
      std::string use = std::string("(%a) : (") + type + ") -> ()\n";
      parse(std::string("%a = \"x.value\"() : () -> ") + type + "\n\"x." + other + "\"" + use + "\"x.fuse\"" +
            use);
      addConversion(converter, "x.value", "x.new");
      addPattern("x.erase", [](Operation *op, PatternRewriter &rewriter) {
        rewriter.eraseOp(op);
        return success();
      });
      patterns.add<FunctionConversion>(
          converter, &context, "x.fuse", [](Operation *op, auto operands, auto &rewriter) {
            // With i32 the value changes to f32 and the other user still waits for a cast. With
            // f32 no cast is involved. The count must be the same in both cases.
            if (operands[0][0].hasOneUse()) {
              // Erasing the producer is correct only for a single user. Otherwise the other user
              // would lose its operand.
              rewriter.eraseOp(operands[0][0].getDefiningOp());
              rewriter.replaceOp(op, rewriter.create(op->getLoc(), "x.fused", {}));
            } else {
              rewriter.replaceOp(op, rewriter.create(op->getLoc(), "x.plain", operands[0]));
            }
            return success();
          });
      EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
      EXPECT_EQ(outline(), result);
    }
}

/// An earlier conversion left a cast with two users. So the input of the cast has two users, too.
TEST_F(DialectConversionTest, CountsUsersOfEarlierCasts) {
  TypeConverter converter;
  // All types become i64, so the pattern wants %b as i64. This is just the type of %a, from which
  // the old cast was made.
  converter.addConversion([](Type type) { return IntegerType::get(type.getContext(), 64); });
  parse(R"(%a = "x.value"() : () -> i64
    %b = "builtin.unrealized_conversion_cast"(%a) : (i64) -> i32
    "x.user"(%b) : (i32) -> ()
    "x.other"(%b) : (i32) -> ())");
  // Starts with the wrong answer, so the test fails if the pattern doesn't run.
  bool isOnlyUser = true;
  patterns.add<FunctionConversion>(converter, &context, "x.user", [&](Operation *, auto operands, auto &) {
    // The pattern gets the input of the old cast. "x.other" reads the same value through that
    // cast, and `hasOneUse` must count it.
    EXPECT_EQ(operands[0][0], find("value")->getResult(0));
    isOnlyUser = operands[0][0].hasOneUse();
    return failure();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_FALSE(isOnlyUser);
}

/// An operation is not a user any more after it lost its operand, even if it read the operand through a
/// pending cast. Here "other" loses its operand when it folds, or when the pattern for "root" changes it.
TEST_F(DialectConversionTest, CountsNoFormerUsers) {
  // The four ways to lose the operand: the fold of "t.drop" does it without help, or the pattern
  // erases the operation, clears its operands, or replaces the value it reads.
  struct {
    const char *other;
    std::function<void(Operation *other, PatternRewriter &)> change;
  } cases[] = {
      {"t.drop", [](Operation *, PatternRewriter &) {}},
      {"x.other", [](Operation *other, PatternRewriter &rewriter) { rewriter.eraseOp(other); }},
      {"x.other",
       [](Operation *other, PatternRewriter &rewriter) {
         rewriter.modifyOpInPlace(other, [&] { other->setOperands(ValueRange()); });
       }},
      {"x.other",
       [](Operation *other, PatternRewriter &rewriter) {
         rewriter.setInsertionPoint(other);
         Value operand = other->getOperand(0);
         Operation *value = rewriter.create(other->getLoc(), "x.new", {}, operand.getType());
         rewriter.replaceAllUsesWith(operand, value->getResult(0));
       }},
  };
  SplittingConverter converter;
  for (auto &[other, change] : cases) {
    parse(R"(%a = "x.value"() : () -> i64
      %b = "x.copy"(%a) : (i64) -> i32
      %c = ")" +
          std::string(other) + R"("(%b) : (i32) -> i32
      "x.root"(%c) : (i32) -> ()
      "x.user"(%a) : (i64) -> ())");
    patterns.add<FunctionConversion>(converter, &context, "x.copy",
                                     [](Operation *op, auto operands, auto &rewriter) {
                                       // %b is replaced by %a, but has another type. So the
                                       // operation under test now reads %a through a pending cast
                                       // from i64 to i32.
                                       rewriter.replaceOp(op, operands[0]);
                                       return success();
                                     });
    addPattern("x.root", [&](Operation *op, PatternRewriter &rewriter) {
      // The producer of the operand is the operation under test. It must be found before "x.root"
      // is erased, and is changed only after its result has lost this user.
      Operation *producer = getProducer(op);
      rewriter.eraseOp(op);
      change(producer, rewriter);
      return success();
    });
    bool isOnlyUser = false;
    addPattern("x.user", [&](Operation *op, PatternRewriter &) {
      // "x.user" comes last, when the other operation no longer reads %a. So it must be the only
      // user left. The flag starts as false, so a pattern that isn't called fails the test.
      isOnlyUser = op->getOperand(0).hasOneUse();
      return failure();
    });
    EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
    EXPECT_TRUE(isOnlyUser) << print();
  }
}

/// If an operation that folds in place is still illegal, it is folded again, or converted by a pattern.
TEST_F(DialectConversionTest, ContinuesAfterFoldsInPlace) {
  target.setOpAction("t.drop", Action::Illegal);
  addPattern("t.drop", [](Operation *op, PatternRewriter &rewriter) {
    // Refuses the operation as long as it has an operand. So the pattern can match only after the
    // fold has removed the operand in place.
    if (op->getNumOperands() != 0)
      return failure();
    rewriter.replaceOp(op, makeLike(op, "x.new", rewriter));
    return success();
  });
  parse(R"(%a = "x.value"() : () -> i32
    %b = "t.drop"(%a) {value = 1 : i32} : (i32) -> i32
    %c = "t.drop"(%a) : (i32) -> i32
    "x.user"(%b, %c) : (i32, i32) -> ())");
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  // Both operations lose their operand first. The one with the attribute `value` then folds to a
  // constant, and the other one is converted by the pattern.
  EXPECT_EQ(outline(), "value constant new user");
}

/// A pattern may ask for the replacement of a value that it read before other patterns ran.
TEST_F(DialectConversionTest, RemapsReplacedArguments) {
  CastingConverter converter;
  // Runs once without and once with a user of the argument. A lookup that relied on the pending
  // cast of a user would fail in the first run.
  for (const char *use : {"", "\"x.user\"(%i) : (i32) -> ()"}) {
    parse(R"("x.root"() ({ "x.loop"() ({ ^0(%i: i32): )" + std::string(use) + "}) : () -> () }) : () -> ()");
    patterns.add<FunctionConversion>(converter, &context, "x.loop", [&](Operation *op, auto, auto &rewriter) {
      return rewriter.convertRegionTypes(&op->getRegion(0), converter);
    });
    patterns.add<FunctionConversion>(converter, &context, "x.root", [&](Operation *op, auto, auto &rewriter) {
      Value old = find("loop")->getRegion(0).getArgument(0);
      EXPECT_TRUE(succeeded(rewriter.legalize(&op->getRegion(0))));
      // The right side is read again after the conversion of the loop and yields its current
      // argument. `old` must lead to the same value, because the converted type is wanted.
      EXPECT_EQ(rewriter.getRemappedValue(old), find("loop")->getRegion(0).getArgument(0));
      return success();
    });
    EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  }
}

/// The replacement of a value may later be replaced as well.
TEST_F(DialectConversionTest, FollowsReplacements) {
  CastingConverter converter;
  for (const char *use : {"", "\"x.user\"(%i) : (i32) -> ()"}) {
    parse(R"(%a = "x.value"() : () -> i32
      "x.loop"(%a) ({ ^0(%i: i32): )" +
          std::string(use) + R"(}) : (i32) -> ()
      "x.root"() : () -> ())");
    // These values stay valid as keys after their definitions were replaced. The pattern for
    // "x.root" asks for them at the very end.
    Value argument = find("loop")->getRegion(0).getArgument(0), result = find("value")->getResult(0);
    addPattern("x.loop", [](Operation *op, PatternRewriter &rewriter) {
      // The operand of the loop takes the place of the argument. With the later replacement of
      // "x.value" this makes a chain of two steps.
      rewriter.inlineBlockBefore(&op->getRegion(0).front(), op, op->getOperands());
      rewriter.eraseOp(op);
      return success();
    });
    patterns.add<FunctionConversion>(converter, &context, "x.root", [&](Operation *op, auto, auto &rewriter) {
      Operation *value = find("value");
      rewriter.replaceOp(value, rewriter.create(op->getLoc(), "x.new", {}, rewriter.getF32Type()));
      // The argument needs two steps to reach "x.new" and the result needs one. The converted type
      // of i32 is f32, which "x.new" has, so neither lookup adds a cast.
      for (Value old : {argument, result})
        EXPECT_EQ(rewriter.getRemappedValue(old), find("new")->getResult(0));
      // The pattern runs at the end of the program, and so "x.new" is created there. Before the
      // pattern ends, it must stand in front of its users.
      rewriter.moveOpBefore(find("new"), &this->body().front().front());
      rewriter.eraseOp(op);
      return success();
    });
    EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  }
}

/// A region that uses no outer values can move out of its function, even after its types were converted.
TEST_F(DialectConversionTest, MovesRegionsOut) {
  parse(R"(func.func @f(%a: i32) {
    "x.body"() ({ ^0(%i: i32): "x.add"(%i) : (i32) -> () }) : () -> ()
    "x.end"() : () -> ()
  })");
  CastingConverter converter;
  patterns.add<FunctionConversion>(converter, &context, "x.body", [&](Operation *op, auto, auto &rewriter) {
    Region &body = op->getRegion(0);
    EXPECT_TRUE(succeeded(rewriter.convertRegionTypes(&body, converter)));
    // "x.add" still wants i32 and reads the new f32 argument through a pending cast. The cast must
    // be inside the region, or it would stay behind when the region moves.
    EXPECT_TRUE(body.isAncestor(find("add")->getOperand(0).getParentRegion()));
    OperationState state(op->getLoc(), "x.function");
    rewriter.inlineRegionBefore(body, *state.addRegion(), nullptr);
    // The new operation goes in front of the whole function. This works because nothing in the
    // region refers to %a of the function.
    rewriter.setInsertionPoint(op->getParentOp());
    rewriter.create(state);
    rewriter.eraseOp(op);
    return success();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  // The cast moved along with its user.
  EXPECT_EQ(outline(), "function{cast add} func{end}");
}

/// A region can also move out of the operation on which the conversion was started.
TEST_F(DialectConversionTest, MovesRegionsOutOfTheStartOperation) {
  parse(R"("x.start"() ({ "x.body"() ({ ^0(%i: i32): "x.add"(%i) : (i32) -> () }) : () -> () }) : () -> ())");
  CastingConverter converter;
  patterns.add<FunctionConversion>(converter, &context, "x.body", [&](Operation *op, auto, auto &rewriter) {
    EXPECT_TRUE(succeeded(rewriter.convertRegionTypes(&op->getRegion(0), converter)));
    // Moves the operation to a place that the conversion doesn't walk through. The pending cast in
    // its region must become an "x.cast" all the same.
    rewriter.moveOpBefore(op, op->getParentOp());
    return success();
  });
  EXPECT_TRUE(succeeded(applyPartialConversion(find("start"), target, takePatterns())));
  EXPECT_EQ(outline(), "body{cast add} start{}");
}

/// If a pattern moves or creates operations outside of the operation on which the conversion was started, the
/// conversion checks them, too.
TEST_F(DialectConversionTest, ChecksOperationsOutsideOfTheStartOperation) {
  // A separate program with one empty block, owned by the test. The third case creates an
  // operation in it.
  OperationState state(Location(UnknownLoc::get(&context)), "x.program");
  state.addRegion()->emplaceBlock();
  OwnedOperation program(Operation::create(state));
  struct {
    const char *name;
    const char *body;
    std::function<void(Operation *op, ValueRange operands, ConversionPatternRewriter &rewriter)> change;
    const char *outline;
  } cases[] = {
      {"the second operation of a block", R"("x.first"() : () -> () "x.second"(%a) : (i32) -> ())",
       [](Operation *op, auto, auto &rewriter) {
         // "x.first" would be valid at the new place, but "x.second" uses %a, which is defined
         // inside of "x.start". So the conversion must look further than the first moved
         // operation.
         rewriter.inlineBlockBefore(&op->getRegion(0).front(), op->getParentOp());
       },
       "start{value body{first second}}"},
      {"what is in an operation", R"("x.first"() ({ "x.second"(%a) : (i32) -> () }) : () -> ())",
       [&](Operation *op, auto, auto &rewriter) { rewriter.moveOpBefore(find("first"), op->getParentOp()); },
       "start{value body{first{second}}}"},
      {"another program", R"("x.first"() : () -> () "x.second"() : () -> ())",
       [&](Operation *op, ValueRange operands, auto &rewriter) {
         // The new operation is in another program, but its operand is defined in the module. A
         // check of the converted operation alone wouldn't find it.
         rewriter.setInsertionPointToEnd(&program->getRegion(0).front());
         rewriter.create(op->getLoc(), "x.user", operands);
       },
       "start{value body{first second}}"},
  };
  CastingConverter converter;
  for (const auto &current : cases) {
    SCOPED_TRACE(current.name);
    parse(R"("x.start"() ({ %a = "x.value"() : () -> i32 "x.body"(%a) ({)" + std::string(current.body) +
          "}) : (i32) -> () }) : () -> ()");
    patterns.add<FunctionConversion>(converter, &context, "x.body",
                                     [&](Operation *op, auto operands, auto &rewriter) {
                                       current.change(op, operands[0], rewriter);
                                       rewriter.eraseOp(op);
                                       return success();
                                     });
    // The conversion is called directly, so its errors must be silenced here.
    DiagnosticSilence silence;
    EXPECT_TRUE(failed(applyPartialConversion(find("start"), target, takePatterns())));
    // All changes are undone, including those outside of the start operation.
    EXPECT_EQ(outline(), current.outline);
  }
}

/// The converted operands of a pattern are valid only during its call. A later pattern that uses them fails.
TEST_F(DialectConversionTest, RefusesOperandsKeptFromAnEarlierCall) {
  CastingConverter converter;
  parse(R"(%a = "x.value"() : () -> i32  "x.first"(%a) : (i32) -> ()  "x.second"() : () -> ())");
  Value kept;
  patterns.add<FunctionConversion>(converter, &context, "x.first",
                                   [&](Operation *op, auto operands, auto &rewriter) {
                                     // Keeps the result of a pending cast beyond the call. After
                                     // "x.first" is erased, nothing needs this cast any more.
                                     kept = operands[0][0];
                                     rewriter.eraseOp(op);
                                     return success();
                                   });
  addPattern("x.second", [&](Operation *op, PatternRewriter &rewriter) {
    rewriter.replaceOp(op, rewriter.create(op->getLoc(), "x.new", kept));
    return success();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  // The second pattern was undone, and the target has no rule for "x.second". So the run still
  // succeeds.
  EXPECT_EQ(outline(), "value second");

  // If all users of a value were erased, later patterns can't get the replacement of the value.
  parse(R"(%a = "x.value"() : () -> i32  "x.first"(%a) : (i32) -> ()  "x.second"() : () -> ())");
  Value old = find("value")->getResult(0);
  addConversion(converter, "x.value", "x.new");
  addPattern("x.first", [&](Operation *op, PatternRewriter &rewriter) {
    rewriter.eraseOp(op);
    return success();
  });
  patterns.add<FunctionConversion>(converter, &context, "x.second", [&](Operation *, auto, auto &rewriter) {
    // The replacement has the right type, but with its last user gone the connection from `old` is
    // dropped. A null result tells the pattern so.
    EXPECT_FALSE(rewriter.getRemappedValue(old));
    return failure();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_EQ(outline(), "new second");

  // A copied operation can't use a value that is erased together with the operation around it.
  parse(R"("x.root"() ({ %a = "x.value"() : () -> i32  "x.user"(%a) : (i32) -> () }) : () -> ())");
  addPattern("x.root", [&](Operation *op, PatternRewriter &rewriter) {
    // The copy lands in front of "x.root" and still refers to "x.value" inside of it. When
    // "x.root" is erased, the operand is lost, and the pattern must be undone.
    rewriter.clone(*find("user"));
    rewriter.eraseOp(op);
    return success();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_EQ(outline(), "root{value user}");

  parse(R"(%a = "x.root"() ({ ^0(%i: f32): "x.end"() : () -> () }) : () -> i32  "x.user"(%a) : (i32) -> ())");
  patterns.add<FunctionConversion>(converter, &context, "x.root", [](Operation *op, auto, auto &rewriter) {
    Value argument = op->getRegion(0).getArgument(0);
    rewriter.eraseBlock(argument.getParentBlock());
    // The replacement is an argument of a block that was just erased. "x.user" would have to read
    // it, so here the whole run fails instead of a single pattern.
    rewriter.replaceOp(op, argument);
    return success();
  });
  EXPECT_TRUE(failed(convert(applyPartialConversion)));
  EXPECT_EQ(outline(), "root{end} user");
}

/// If an IRMapping replaces a converted argument, the replacement also reaches users that read the argument
/// through a cast.
TEST_F(DialectConversionTest, MapsValuesThroughCasts) {
  CastingConverter converter;
  parse(R"("x.root"() ({ ^0(%i: i32): "x.user"(%i) : (i32) -> () }) : () -> ())");
  patterns.add<FunctionConversion>(converter, &context, "x.root", [&](Operation *op, auto, auto &rewriter) {
    EXPECT_TRUE(succeeded(rewriter.convertRegionTypes(&op->getRegion(0), converter)));
    IRMapping mapping;
    Operation *other = rewriter.create(op->getLoc(), "x.other", {}, rewriter.getF32Type());
    // The mapping knows the f32 argument, while "x.user" reads an i32 that was cast from it. The
    // copy must get a new cast from "x.other".
    mapping.map(op->getRegion(0).getArgument(0), other->getResult(0));
    rewriter.clone(*find("user"), mapping);
    rewriter.eraseOp(op);
    return success();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_EQ(outline(), "other cast user");
}

/// An operation that moved out of a region keeps valid operands when the region is erased.
TEST_F(DialectConversionTest, MovesUsersOut) {
  CastingConverter converter;
  parse(R"(%a = "x.value"() : () -> i32
    "x.root"(%a) ({ ^0(%i: i32): "x.user"(%i) : (i32) -> () }) : (i32) -> ())");
  patterns.add<FunctionConversion>(converter, &context, "x.root",
                                   [&](Operation *op, auto operands, auto &rewriter) {
                                     Region &body = op->getRegion(0);
                                     EXPECT_TRUE(succeeded(rewriter.convertRegionTypes(&body, converter)));
                                     // The argument and the converted operand are both f32. So the
                                     // user reads %a through a cast to f32 and another one back to
                                     // i32, and in the end both disappear.
                                     rewriter.replaceAllUsesWith(body.getArgument(0), operands[0][0]);
                                     rewriter.moveOpBefore(find("user"), op);
                                     rewriter.eraseOp(op);
                                     // Checks this while casts are still pending. The region of
                                     // "x.root" is gone, so a cast that stayed in it would leave
                                     // the user without a valid operand.
                                     EXPECT_EQ(find("user")->getOperand(0).getParentRegion(), &this->body());
                                     return success();
                                   });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_EQ(outline(), "value user");
}

/// Two arguments that replace each other form a cycle, so neither has a final replacement.
TEST_F(DialectConversionTest, ReplacesArgumentsByEachOther) {
  CastingConverter converter;
  parse(R"("x.root"() ({ ^0(%i: i32, %j: i1): "x.user"(%i, %j) : (i32, i1) -> () }) : () -> ())");
  addPattern("x.root", [&](Operation *op, PatternRewriter &rewriter) {
    // Reads both arguments from the original block. They serve as inputs and as replacements of
    // the same signature conversion.
    Block &block = op->getRegion(0).front();
    TypeConverter::SignatureConversion conversion(2);
    conversion.remapInput(0, Value(block.getArgument(1)));
    conversion.remapInput(1, Value(block.getArgument(0)));
    static_cast<ConversionPatternRewriter &>(rewriter).applySignatureConversion(&block, conversion,
                                                                                &converter);
    return success();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  // The types differ, so the two operands can't share a cast. Each one gets its own, instead of a
  // search that doesn't end.
  EXPECT_EQ(outline(), "root{cast cast user}");
}

/// A copied operation uses the copies of converted values, or the values that the IRMapping sets for them.
TEST_F(DialectConversionTest, CopiesConvertedRegions) {
  CastingConverter converter;
  for (bool isUnrolled : {true, false}) {
    SCOPED_TRACE(isUnrolled);
    parse(R"("x.loop"() ({ ^0(%i: i32):
      %a = "x.value"(%i) : (i32) -> i32
      "x.user"(%i, %a) : (i32, i32) -> ()
    }) : () -> ())");
    addConversion(converter, "x.value", "x.new");
    patterns.add<FunctionConversion>(converter, &context, "x.loop", [&](Operation *op, auto, auto &rewriter) {
      Region &body = op->getRegion(0);
      // The order matters: first the argument becomes f32, and then the pattern for "x.value" gets
      // it directly. "x.user" isn't converted and reads both values through casts back to i32.
      if (failed(rewriter.convertRegionTypes(&body, converter)) || failed(rewriter.legalize(&body)))
        return failure();
      if (isUnrolled) {
        IRMapping mapping;
        Operation *first = rewriter.create(op->getLoc(), "x.first", {}, rewriter.getF32Type());
        // The mapping replaces the f32 argument by "x.first". The results of copied operations are
        // added to it while the loop runs, so the copied user finds the copied "x.new".
        mapping.map(body.getArgument(0), first->getResult(0));
        for (Operation &nested : body.front())
          rewriter.clone(nested, mapping);
      } else {
        OperationState state(op->getLoc(), "x.copy");
        // Without a mapping, the copy gets an argument of its own, and its operations must refer
        // to that one. The original region is erased afterwards.
        rewriter.cloneRegionBefore(body, *state.addRegion(), nullptr);
        rewriter.create(state);
      }
      rewriter.eraseOp(op);
      return success();
    });
    EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
    EXPECT_EQ(outline(), isUnrolled ? "first cast new cast user" : "copy{cast new cast user}");
    // The first cast and "x.new" must read the same value: "x.first" in one round, and the
    // argument of the copy in the other.
    EXPECT_EQ(find("cast")->getOperand(0), find("new")->getOperand(0));
  }
}

/// A copy of a copy also uses the copied values.
TEST_F(DialectConversionTest, CopiesCopies) {
  CastingConverter converter;
  parse(R"("x.root"() ({ %a = "x.value"() : () -> i32
    "x.copy"(%a) : (i32) -> ()
    "x.user"(%a) : (i32) -> () }) : () -> ())");
  addConversion(converter, "x.value", "x.new");
  patterns.add<FunctionConversion>(converter, &context, "x.copy", [&](Operation *op, auto, auto &rewriter) {
    for (int i = 0; i < 2; ++i) {
      std::vector<Operation *> operations;
      // The copies are appended to the block that is being read. So the operations are collected
      // first, or the loop would also run over its own copies.
      for (Operation &other : *op->getBlock())
        if (&other != op)
          operations.push_back(&other);
      rewriter.setInsertionPointToEnd(op->getBlock());
      // A new mapping for each round connects a copied user to the value copied in the same round.
      // The first round makes 2 groups out of 1, and the second makes 4 out of 2.
      IRMapping mapping;
      for (Operation *other : operations)
        EXPECT_TRUE(rewriter.clone(*other, mapping));
    }
    rewriter.eraseOp(op);
    return success();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_EQ(outline(), "root{new cast user new cast user new cast user new cast user}");
}

/// The result of a pending cast belongs to a block, like other values. So a pattern can insert operations
/// behind the cast.
TEST_F(DialectConversionTest, PendingCastsHaveAPlaceInTheProgram) {
  CastingConverter converter;
  parse(R"("x.holder"() ({
    %a = "x.value"() : () -> i32
    "x.root"() ({ "x.inner"(%a) : (i32) -> () }) : () -> ()
    "x.user"(%a) : (i32) -> ()
  }) : () -> ())");
  addConversion(converter, "x.value", "x.new");
  addPattern("x.root", [&](Operation *op, PatternRewriter &rewriter) {
    for (Operation *user : {find("inner"), find("user")}) {
      Value value = user->getOperand(0);
      // "inner" is in a nested region, but it shares the cast with "user". So the cast must be in
      // the region of "x.holder", where both can use it.
      EXPECT_EQ(value.getParentRegion(), op->getParentRegion());
      rewriter.setInsertionPointAfterValue(value);
      rewriter.create(op->getLoc(), "x.made", value);
    }
    rewriter.eraseOp(op);
    return success();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  // Both new operations stand directly behind the cast. "x.inner" disappeared together with
  // "x.root".
  EXPECT_EQ(outline(), "holder{new cast made made user}");
}

/// If a value was replaced several times and its user is erased, the pending casts that the user needed may
/// stay for a while. All their inputs must belong to a block, too, since patterns may look at all operations.
TEST_F(DialectConversionTest, InputsOfUnusedPendingCastsHaveAPlace) {
  SplittingConverter converter;
  parse(R"(%a = "x.value"() : () -> i64
    "x.holder"() ({
      %b = "x.first"() : () -> i32
      "x.user"(%b) : (i32) -> ()
    }) : () -> ()
    "x.root"() : () -> ())");
  patterns.add<FunctionConversion>(converter, &context, "x.root", [&](Operation *op, auto, auto &rewriter) {
    // The replacements are created inside of "x.holder", which is erased later. "x.value" is
    // outside and stays.
    rewriter.setInsertionPoint(find("first"));
    Operation *second = rewriter.create(op->getLoc(), "x.second", {}, rewriter.getI1Type());
    Operation *third = rewriter.create(op->getLoc(), "x.third", {}, rewriter.getI1Type());
    // %b leads to "x.second", and this one leads to "x.third" and "x.value". The types differ at
    // both steps, so the user depends on a chain of pending casts.
    rewriter.replaceOp(find("first"), second);
    const Value parts[] = {third->getResult(0), find("value")->getResult(0)};
    rewriter.replaceOpWithMultiple(second, {ValueRange(parts)});
    rewriter.eraseOp(third);
    rewriter.eraseOp(find("holder"));
    // Checks the program in the middle of the pattern, after a producer and the holder are gone.
    // Leftover casts may still be part of it, and their operands must belong to a block.
    module->walk([](Operation *other) {
      for (Value operand : other->getOperands())
        EXPECT_TRUE(operand.getParentBlock());
    });
    rewriter.eraseOp(op);
    return success();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_EQ(outline(), "value");
}

/// An erased region leaves unused pending casts. Their inputs may come from inside and outside of the region.
TEST_F(DialectConversionTest, ErasesConvertedRegions) {
  SplittingConverter converter;
  parse(R"(%a = "y.value"() : () -> i32
    "x.root"() ({
      %b = "x.invoke"()[^1] : () -> i32
    ^1:
      %c = "x.pair"(%b, %a) : (i32, i32) -> i64
      %d = "x.copy"(%c) : (i64) -> i16
      "y.user"(%d) : (i16) -> ()
    }) : () -> ())");
  patterns.add<FunctionConversion>(converter, &context, "x.root", [&](Operation *op, auto, auto &rewriter) {
    Operation *invoke = find("invoke"), *pair = find("pair"), *copy = find("copy");
    rewriter.setInsertionPoint(invoke);
    // The new operation takes over the successors, because the branch to ^1 must survive. It ends
    // its block, so no cast can be placed behind it there.
    rewriter.replaceOp(invoke, rewriter.create(op->getLoc(), "y.invoke", {}, rewriter.getF32Type(), {},
                                               BlockRange(invoke->getSuccessors())));
    // "x.pair" is replaced by one value from inside and one from outside of the region, and
    // "x.copy" then by the pair. Erasing "x.root" has to take away the casts of this chain without
    // touching %a.
    rewriter.replaceOpWithMultiple(pair, {ValueRange(pair->getOperands())});
    rewriter.replaceOp(copy, copy->getOperand(0));
    rewriter.eraseOp(op);
    return success();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_EQ(outline(), "value");
}

/// Each copy of the loop body starts with the last value of the previous copy, although the types were
/// converted.
TEST_F(DialectConversionTest, UnrollsConvertedLoops) {
  CastingConverter converter;
  parse(R"(%a = "x.value"() : () -> i32
    %b = "x.loop"(%a) ({ ^0(%i: i32):
      %c = "x.step"(%i) : (i32) -> i32
      "x.next"(%c) : (i32) -> ()
    }) : (i32) -> i32
    "x.last"(%b) : (i32) -> ())");
  for (const char *name : {"x.value", "x.step", "x.last"})
    addConversion(converter, name, "x.new");
  patterns.add<FunctionConversion>(converter, &context, "x.loop", [](Operation *op, auto, auto &rewriter) {
    Block &body = op->getRegion(0).front();
    EXPECT_TRUE(succeeded(rewriter.legalize(&op->getRegion(0))));
    // Starts with the original i32 operand. The mapping accepts it for the argument, although the
    // converted operations in the body read f32.
    Value value = op->getOperand(0);
    for (int i = 0; i < 3; ++i) {
      IRMapping mapping;
      mapping.map(body.getArgument(0), value);
      for (Operation &nested : body)
        if (&nested != body.getTerminator())
          rewriter.clone(nested, mapping);
      // Yields the copy of the step's result, and the next iteration starts with it. If the body
      // returned a value from outside, the default would keep this value.
      value = mapping.lookupOrDefault(body.getTerminator()->getOperand(0));
    }
    rewriter.replaceOp(op, value);
    return success();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  // The five operations are the value, three copies of the step, and the last user. No cast
  // remains between them, because all of them use f32.
  EXPECT_EQ(outline(), "new new new new new");
}

/// The converted operands and arguments of a pattern stay valid while the pattern converts its region.
TEST_F(DialectConversionTest, KeepsValuesWhileARegionIsConverted) {
  CastingConverter converter;
  parse(R"(%a = "y.value"() : () -> i32
    "x.root"(%a) ({ ^0(%i: i32, %j: f32): "x.gone"(%i, %j) : (i32, f32) -> () }) : (i32) -> ())");
  addPattern("x.gone", [](Operation *op, PatternRewriter &rewriter) {
    rewriter.eraseOp(op);
    return success();
  });
  patterns.add<FunctionConversion>(converter, &context, "x.root",
                                   [&](Operation *op, auto operands, auto &rewriter) {
                                     Region &body = op->getRegion(0);
                                     Value old = body.getArgument(0);
                                     // The second argument already has the converted type f32. So
                                     // it can be replaced by the converted operand before the
                                     // region is touched.
                                     rewriter.replaceAllUsesWith(body.getArgument(1), operands[0][0]);
                                     EXPECT_TRUE(succeeded(rewriter.convertRegionTypes(&body, converter)));
                                     EXPECT_TRUE(succeeded(rewriter.legalize(&body)));
                                     EXPECT_EQ(rewriter.getRemappedValue(old), body.getArgument(0));
                                     // Uses the operand after two nested conversions. Its only
                                     // other user, "x.gone", is erased by then, and the cast must
                                     // exist nevertheless.
                                     rewriter.create(op->getLoc(), "y.user", operands[0]);
                                     rewriter.eraseOp(op);
                                     return success();
                                   });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_EQ(outline(), "value cast user");
  EXPECT_EQ(find("cast")->getNumOperands(), 1u);
}

/// A pattern may copy a converted region, ask where the operands in both regions are defined, and erase both.
TEST_F(DialectConversionTest, CopiesAndEmptiesConvertedRegions) {
  CastingConverter converter;
  parse(R"("x.root"() ({ ^0(%i: i32):
    %a = "x.value"() : () -> i32
    "y.user"(%i, %a) : (i32, i32) -> ()
  }) : () -> ())");
  addConversion(converter, "x.value", "y.new");
  patterns.add<FunctionConversion>(converter, &context, "x.root", [&](Operation *op, auto, auto &rewriter) {
    Region &body = op->getRegion(0);
    // Looks at the operands of the last operation of the region. They must be defined in this very
    // region, also if they come from pending casts.
    auto expectPlaces = [](Region &region) {
      for (Value operand : region.front().back().getOperands())
        EXPECT_EQ(operand.getParentRegion(), &region);
    };
    EXPECT_TRUE(succeeded(rewriter.legalize(&body)));
    // Copies the operation while "y.user" reads its operands through pending casts. The copied
    // user must get casts in the copy instead of those in the original.
    Operation *copy = rewriter.clone(*op);
    expectPlaces(body);
    expectPlaces(copy->getRegion(0));
    rewriter.eraseOp(copy);
    // At the end of the block, `getRemappedValue` may add a cast behind the last operation.
    Block &block = body.front();
    Value value = find("new")->getResult(0);
    rewriter.eraseOp(&block.back());
    rewriter.setInsertionPointToEnd(&block);
    rewriter.getRemappedValue(value);
    // The limit of 10 keeps the test from running forever if erasing a cast made the rewriter add
    // another one.
    for (int i = 0; i < 10 && !block.empty(); ++i)
      rewriter.eraseOp(&block.back());
    EXPECT_TRUE(block.empty());
    rewriter.eraseOp(op);
    return success();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_EQ(outline(), "");
}

/// The time of a conversion grows linearly with the size of the program, not quadratically.
TEST_F(DialectConversionTest, TakesLinearTime) {
  // With work that grows with the square, 50,000 operations would mean 2.5 billion steps, which
  // the time limit is meant to catch.
  constexpr unsigned count = 50'000;
  std::string bodies, blocks;
  for (unsigned i = 0; i < count; ++i) {
    bodies += "\"x.body\"() ({ \"x.add\"(%a) : (i32) -> () }) : () -> ()\n";
    blocks += "^" + std::to_string(i) + "(%" + std::to_string(i) + ": i32): \"x.mark\"() : () -> ()\n";
  }
  CastingConverter converter;
  TimeLimit limit;
  parse("\"x.root\"() ({ ^0(%a: i32):\n" + bodies + "}) : () -> ()");
  addPattern("x.body", [](Operation *op, PatternRewriter &rewriter) {
    rewriter.eraseOp(op);
    return success();
  });
  patterns.add<FunctionConversion>(converter, &context, "x.root", [&](Operation *op, auto, auto &rewriter) {
    // By now, or later, 50,000 users of %a are erased or move to the new argument. Doing this must
    // not involve a search through all users for each of them.
    return rewriter.convertRegionTypes(&op->getRegion(0), converter);
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_EQ(outline(), "root{}");

  // Each operation is replaced by its operand, which has another type.
  std::string copies = "%0 = \"x.value\"() : () -> i1\n";
  // %i has type i(i+1), so each replacement by the operand changes the type. This gives a chain of
  // 50,000 replacements. None of them has a user at the end, so "x.value" alone remains.
  for (unsigned i = 1; i <= count; ++i)
    copies += "%" + std::to_string(i) + " = \"x.copy\"(%" + std::to_string(i - 1) + ") : (i" +
              std::to_string(i) + ") -> i" + std::to_string(i + 1) + "\n";
  parse(copies);
  addPattern("x.copy", [](Operation *op, PatternRewriter &rewriter) {
    rewriter.replaceOp(op, op->getOperands());
    return success();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_EQ(outline(), "value");

  parse("\"x.root\"() ({\n" + blocks + "}) : () -> ()");
  addPattern("x.mark", [](Operation *op, PatternRewriter &rewriter) {
    Operation *root = op->getParentOp();
    // The parent has 50,000 blocks and is modified once for each of them. So recording a change in
    // place must not copy or walk through its region.
    rewriter.modifyOpInPlace(root, [&] { root->setAttr("last", rewriter.getUnitAttr()); });
    return success();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));

  // Each result of "x.pair" is replaced by two values from different blocks. Each result has a user in a
  // block of its own. These blocks come in reverse order: the first one uses the last result.
  std::string pairs, users;
  for (unsigned i = 0; i < count; ++i) {
    // For i = 0 this is 49,999. The users therefore need their values in the opposite order of the
    // definitions, so finding a place for each cast can't profit from the order.
    std::string user = std::to_string(count - 1 - i);
    pairs += "%" + std::to_string(i) + " = \"x.pair\"(%a, %b) : (i32, i32) -> i64\n";
    users += "\"x.branch\"()[^" + user + "] : () -> ()\n^" + user + ": ";
    users += "\"x.user\"(%" + user + ") : (i64) -> ()\n";
  }
  parse("\"x.root\"() ({ %a = \"x.value\"() : () -> i32 \"x.branch\"()[^b] : () -> ()\n" +
        ("^b: %b = \"x.value\"() : () -> i32\n" + pairs + users + "}) : () -> ()"));
  SplittingConverter splitting;
  patterns.add<FunctionConversion>(splitting, &context, "x.pair", [](Operation *op, auto, auto &rewriter) {
    // %a is defined in the first block and %b in the second. Each of the 50,000 casts has to find
    // a place that is behind both.
    rewriter.replaceAllUsesWith(op->getResult(0), ValueRange(op->getOperands()));
    rewriter.eraseOp(op);
    return success();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
}

/// A value or a block may have many users. The conversion doesn't look at all of them for each user.
TEST_F(DialectConversionTest, ConvertsManyUsersInLinearTime) {
  constexpr unsigned count = 90'000;
  TimeLimit limit;
  // All operations use a value that is replaced by two values.
  struct Doubling : SplittingConverter {
    Doubling() {
      // The second parameter lets a type become several ones: i32 turns into two i32. The pattern
      // for "x.user" then gets a range of two values for its operand.
      addConversion([](IntegerType type, dosk::SmallVectorImpl<Type> &results) -> ConversionResult {
        results.append(2, type);
        return success();
      });
    }
  } doubling;
  std::string uses = "%a = \"x.value\"() : () -> i32\n";
  for (unsigned i = 0; i < count; ++i)
    uses += "\"x.user\"(%a) : (i32) -> ()\n";
  parse(uses);
  patterns.add<FunctionConversion>(doubling, &context, "x.value", [&](Operation *op, auto, auto &rewriter) {
    rewriter.replaceOpWithMultiple(
        op, {ValueRange(rewriter.create(op->getLoc(), "x.pair", {}, {i32, i32})->getResults())});
    return success();
  });
  unsigned seen = 0;
  patterns.add<FunctionConversion>(doubling, &context, "x.user", [&](Operation *, auto operands, auto &) {
    // Counts the users that received both values. They fail on purpose and stay, so %a keeps all
    // its users while the conversion works on them.
    seen += operands[0].size() == 2;
    return failure();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_EQ(seen, count);

  // All blocks branch to the last one, whose argument gets a new type.
  std::string successors, branches;
  for (unsigned i = 0; i < count; ++i) {
    // The first label has no comma in front of it. The switch has 90,000 successors, and each of
    // these blocks branches to ^end.
    successors += (i ? ", ^" : "^") + std::to_string(i);
    branches += "^" + std::to_string(i) + ": \"cf.br\"(%a)[^end] : (i32) -> ()\n";
  }
  parse("func.func @f(%a: i32) { \"x.switch\"()[" + successors + "] : () -> ()\n" + branches +
        "^end(%b: i32): \"x.end\"() : () -> () }");
  CastingConverter converter;
  // Adds the patterns and the rules for branches. Each branch must pass an f32 once the argument
  // of ^end has this type.
  cf::populateCFStructuralTypeConversionsAndLegality(converter, patterns, target);
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_EQ(find("end")->getBlock()->getArgument(0).getType(), Float32Type::get(&context));
}

/// The conversion tries each new operation, even after many similar operations failed.
TEST_F(DialectConversionTest, TriesEachNewOperation) {
  parse(R"("x.root"() : () -> ())");
  addPattern("x.root", [](Operation *op, PatternRewriter &rewriter) {
    for (int i = 0; i < 200; ++i)
      rewriter.create(op->getLoc(), "x.item", {});
    rewriter.create(op->getLoc(), "x.key", {});
    rewriter.create(op->getLoc(), "x.item", {});
    rewriter.eraseOp(op);
    return success();
  });
  addPattern("x.item", [](Operation *op, PatternRewriter &rewriter) {
    // The outcome depends on the neighbour, not on the operation alone. The 201 items look alike,
    // but just the last one stands behind "x.key".
    Operation *previous = op->getPrevNode();
    if (!previous || previous->getName().stripDialect() != "key")
      return failure();
    rewriter.replaceOp(op, makeLike(op, "x.found", rewriter));
    return success();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  // 200 failures of the same pattern on equal operations came before. The conversion must not
  // conclude from them that the last one fails as well.
  EXPECT_TRUE(find("found"));
}

/// Casts that an earlier conversion left behind don't prevent the next conversion.
TEST_F(DialectConversionTest, ReadsThroughCastsOfAnEarlierConversion) {
  struct WithoutCasts : TypeConverter {
    WithoutCasts() {
      // Has no functions that create casts. So each run must do without them, or leave a cast of
      // the builtin dialect.
      addConversion([](Type type) { return Float32Type::get(type.getContext()); });
    }
  };
  parse(R"(%a = "x.first"() : () -> i32  "x.second"(%a) : (i32) -> ())");
  WithoutCasts converter;
  // In the first run, "x.second" still needs i32 while "x.new" returns f32. The switch lets the
  // run succeed with an unrealized cast between them.
  config.buildMaterializations = false;
  for (const char *root : {"x.first", "x.second"}) {
    addConversion(converter, root, "x.new");
    EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
    // Now missing casts are errors again. The second run needs f32, which is the input of the
    // leftover cast, so nothing has to be created.
    config.buildMaterializations = true;
  }
  EXPECT_EQ(body().front().back().getOperand(0), find("new")->getResult(0));
}

/// The type of a value may change in several steps: from i8 to i16, i32 and i64, with a pattern for each
/// step. In the end, no casts are needed, so the converter doesn't create any.
TEST_F(DialectConversionTest, ConvertsTypesInSeveralSteps) {
  struct Widening : TypeConverter {
    Widening() {
      addConversion([](IntegerType type) {
        // The width doubles up to 64 and stays there. So i64 is converted to itself, and
        // operations with this type are legal for the rule below.
        return IntegerType::get(type.getContext(), std::min(2 * type.getWidth(), 64u));
      });
    }
  } converter;
  target.setLegalityCallback([&](Operation *op) { return converter.isLegal(op); });
  const char *value = R"(%a = "x.value"() : () -> i8)", *copy = R"(%b = "x.copy"(%a) : (i8) -> i8)",
             *user = R"("x.user"(%b) : (i8) -> ())";
  // The second order puts users before their definitions. So the operand types change after the
  // users were converted, not before.
  for (std::string program : {std::string(value) + copy + user, std::string(user) + copy + value}) {
    parse(program);
    for (const char *name : {"x.value", "x.copy", "x.user"})
      for (int step = 0; step < 3; ++step)
        addConversion(converter, name, name);
    EXPECT_TRUE(succeeded(applyFullConversion(module.get(), target, takePatterns(), config)));
    EXPECT_EQ(find("user")->getOperand(0), find("copy")->getResult(0));
    EXPECT_EQ(find("copy")->getOperand(0), find("value")->getResult(0));
  }
}

/// A loop and the operation in it are converted in two steps, from i8 to i16 and i32. The loop's pattern
/// converts the operation before the loop's argument, so the operation first needs casts. In the end, it
/// needs none.
TEST_F(DialectConversionTest, ConvertsLoopsInSeveralSteps) {
  struct Widening : TypeConverter {
    Widening() {
      addConversion(
          [](IntegerType type) { return IntegerType::get(type.getContext(), 2 * type.getWidth()); });
      addTargetMaterialization([](OpBuilder &builder, Type type, ValueRange inputs, Location location) {
        // Creates a cast from i8 to i16 or from i16 to i32, but refuses one from i8 to i32. So the
        // conversion must keep the two steps apart while it needs casts.
        bool isStep = type.getIntOrFloatBitWidth() == 2 * inputs[0].getType().getIntOrFloatBitWidth();
        return isStep ? builder.create(location, "x.cast", inputs, type)->getResult(0) : Value();
      });
    }
  } converter;
  parse(R"("x.loop"() ({ ^0(%i: i8): "x.one"(%i) : (i8) -> () }) : () -> ())");
  for (const char *name : {"x.loop", "x.again", "x.one", "x.two"})
    target.setOpAction(name, Action::Illegal);
  addConversion(converter, "x.one", "x.two");
  addConversion(converter, "x.two", "x.three");
  for (auto [from, to] : {std::pair("x.loop", "x.again"), std::pair("x.again", "x.done")})
    patterns.add<FunctionConversion>(
        converter, &context, from,
        [&converter, to = to](Operation *op, dosk::ArrayRef<ValueRange>,
                              ConversionPatternRewriter &rewriter) {
          OperationState state(op->getLoc(), to);
          rewriter.inlineRegionBefore(op->getRegion(0), *state.addRegion(), nullptr);
          Region &body = rewriter.create(state)->getRegion(0);
          rewriter.eraseOp(op);
          // The body is converted first, while the argument has its old type. After the first loop
          // pattern the argument is i16, and after the second i32, which "x.three" expects.
          return success(succeeded(rewriter.legalize(&body)) &&
                         succeeded(rewriter.convertRegionTypes(&body, converter)));
        });
  EXPECT_TRUE(succeeded(applyPartialConversion(module.get(), target, takePatterns(), config)));
  EXPECT_EQ(outline(), "done{three}");
}

/// A user is converted in two stages, each with a converter of its own. The casts of both must stay: the
/// first may extend the sign, and the second fill up with zeros.
TEST_F(DialectConversionTest, KeepsTheCastsOfEachConverter) {
  struct Widening : TypeConverter {
    explicit Widening(unsigned from) {
      // `first` knows i8 and `second` knows i16, and both leave other types alone. So "x.two"
      // needs an i16 and "x.three" an i32.
      addConversion([from](IntegerType type) -> Type {
        return type.getWidth() == from ? IntegerType::get(type.getContext(), 2 * from) : type;
      });
      addTargetMaterialization(
          [](OpBuilder &builder, Type type, ValueRange inputs, Location location) -> Value {
            return builder.create(location, "x.extend", inputs, type)->getResult(0);
          });
    }
  } first(8), second(16);
  parse(R"(%a = "x.value"() : () -> i8 "x.one"(%a) : (i8) -> ())");
  target.setOpAction("x.one", Action::Illegal);
  target.setOpAction("x.two", Action::Illegal);
  addConversion(first, "x.one", "x.two");
  addConversion(second, "x.two", "x.three");
  EXPECT_TRUE(succeeded(applyPartialConversion(module.get(), target, takePatterns(), config)));
  // One cast from i8 to i32 would lose the difference between the converters. So there are two: i8
  // to i16 by the first one, and i16 to i32 by the second.
  EXPECT_EQ(outline(), "value extend extend three");
}

/// A user is converted from i8 to i16, to i32, and back to i8, but its operand is not converted. The casts of
/// all three steps must stay, because each may change the value.
TEST_F(DialectConversionTest, KeepsTheCastOfEachStep) {
  struct Turning : CastingConverter {
    Turning() {
      // This function comes after the ones of the base class and has precedence over the
      // conversion to f32. The widths go from 8 to 16, to 32, and back to 8.
      addConversion([](IntegerType type) {
        return IntegerType::get(type.getContext(), type.getWidth() == 32 ? 8 : 2 * type.getWidth());
      });
    }
  } converter;
  parse(R"(%a = "x.value"() : () -> i8 "x.one"(%a) : (i8) -> ())");
  for (const char *name : {"x.one", "x.two", "x.three"})
    target.setOpAction(name, Action::Illegal);
  addConversion(converter, "x.one", "x.two");
  addConversion(converter, "x.two", "x.three");
  addConversion(converter, "x.three", "x.four");
  EXPECT_TRUE(succeeded(applyPartialConversion(module.get(), target, takePatterns(), config)));
  // The last user wants i8, the type of the value itself. The casts must not cancel each other,
  // because the way through the other types was asked for by patterns.
  EXPECT_EQ(outline(), "value cast cast cast four");
}

/// A value is converted from i8 to i64 at once, but its user in three steps. The casts of these steps must
/// stay, because the value never had the types in between: the first step may convert an integer to a float.
TEST_F(DialectConversionTest, KeepsCastsToTypesThatTheValueNeverHad) {
  struct Widening : CastingConverter {
    Widening(unsigned from, unsigned to) {
      // The lambda copies both numbers, as the parameters are gone after the constructor. Other
      // widths stay as they are.
      addConversion([=](IntegerType type) -> Type {
        return type.getWidth() == from ? IntegerType::get(type.getContext(), to) : type;
      });
    }
  } whole(8, 64), first(8, 16), second(16, 32), third(32, 64);
  for (const char *name : {"x.value", "x.one", "x.two", "x.three"})
    target.setOpAction(name, Action::Illegal);
  const std::string value = R"(%a = "x.value"() : () -> i8 )", user = R"("x.one"(%a) : (i8) -> () )";
  // Both orders must give the same result. In the second one the user goes through its three steps
  // before the value is converted.
  for (const std::string &program : {value + user, user + value}) {
    parse(program);
    addConversion(whole, "x.value", "x.wide");
    addConversion(first, "x.one", "x.two");
    addConversion(second, "x.two", "x.three");
    addConversion(third, "x.three", "x.four");
    EXPECT_TRUE(succeeded(applyPartialConversion(module.get(), target, takePatterns(), config)));
    unsigned casts = 0;
    // Goes back from the final user to "x.wide" and counts what lies between. Both ends are i64,
    // but one cast for each step of the user must remain.
    for (Operation *op = getProducer(find("four")); op != find("wide"); op = getProducer(op))
      ++casts;
    EXPECT_EQ(casts, 3u);
  }
}

/// If a pattern matched but was undone, the error states the reason. It doesn't claim that a pattern is
/// missing.
TEST_F(DialectConversionTest, ReportsWhyAMatchWasUndone) {
  CollectedErrors errors(context);
  std::vector<std::string> reasons;
  config.notifyCallback = [&](Diagnostic &reason) { reasons.push_back(reason.str()); };
  // Has no functions that create casts, so an f32 can't be made from an i32.
  struct Converter : TypeConverter {
    Converter() {
      addConversion([](Type type) { return type; });
      addConversion([](IntegerType type) { return Float32Type::get(type.getContext()); });
    }
  } converter;
  target.setOpAction("x.user", Action::Illegal);
  // In the first round the pattern matches, and the missing cast is found later. In the second one
  // the pattern doesn't match at all. The messages have to differ accordingly.
  for (bool isMany : {false, true}) {
    parse(R"(%0 = "x.value"() : () -> i32  "x.user"(%0) : (i32) -> ())");
    if (isMany)
      addPattern("x.value", [](Operation *op, PatternRewriter &rewriter) {
        Operation *part = rewriter.create(op->getLoc(), "x.part", {}, rewriter.getI1Type());
        // 10,001 values in place of one are too many to be passed on. The test expects that the
        // operand counts as not convertible, even though missing casts are allowed in this round.
        SmallVector<Value, 0> parts(10'001, part->getResult(0));
        static_cast<ConversionPatternRewriter &>(rewriter).replaceOpWithMultiple(op, {ValueRange(parts)});
        return success();
      });
    addConversion(converter, "x.user", "x.new");
    patterns.getNativePatterns().back()->setDebugName("P");
    config.buildMaterializations = !isMany;
    EXPECT_TRUE(failed(applyPartialConversion(module.get(), target, takePatterns(), config)));
  }
  std::string reason = "a pattern for it needs f32, which can't be made from i32";
  EXPECT_EQ(reasons, (std::vector<std::string>{reason, "pattern 'P' can't convert operand #0 of type i32"}));
  // The first error repeats the reason from the callback. The second says that no pattern helps,
  // because none was ever applied to the operation.
  EXPECT_EQ(errors, (std::vector<std::string>{"'x.user' op is illegal, and " + reason,
                                              "'x.user' op is illegal, and no pattern makes it legal"}));
}

/// In a full conversion, the target must have a rule for each operation that patterns create.
TEST_F(DialectConversionTest, NamesTheProductThatTheTargetLacks) {
  CollectedErrors errors(context);
  for (const auto &[product, state] : {std::pair("x.new", "unknown to the target"), {"x.bad", "illegal"}}) {
    parse(R"("x.old"() : () -> ())");
    // In a full conversion, operations without a rule are errors. The module needs one as well, or
    // the error would be about the module.
    target.setOpAction("builtin.module", Action::Legal);
    target.setOpAction("x.old", Action::Illegal);
    target.setOpAction("x.bad", Action::Illegal);
    addRenaming("x.old", product);
    patterns.getNativePatterns().back()->setDebugName("P");
    // The collector lives through both rounds, so it is emptied to compare the error of this round
    // alone.
    errors.clear();
    EXPECT_TRUE(failed(applyFullConversion(module.get(), target, takePatterns(), config)));
    EXPECT_EQ(errors, std::vector<std::string>{"'x.old' op is illegal, and pattern 'P' leaves '" +
                                               std::string(product) + "' " + state});
  }
}

/// A converter may create a value only for some original types. If it can't create the value, the pattern
/// doesn't match.
TEST_F(DialectConversionTest, MaterializationsMayDependOnTheOriginalType) {
  struct Choosy : SplittingConverter {
    Choosy() {
      addConversion([](IntegerType type) { return Float32Type::get(type.getContext()); });
      addTargetMaterialization(
          [](OpBuilder &builder, Type type, ValueRange inputs, Location location, Type originalType) {
            // The fifth parameter is the type from before the conversion. The input is i1 and the
            // result f32 for both users, so this type is the only difference between them.
            bool isKnown = originalType == builder.getI32Type();
            return isKnown ? builder.create(location, "x.cast", inputs, type)->getResult(0) : Value();
          });
    }
  };
  parse(R"(%a = "x.value"() : () -> i32  %b = "x.value"() : () -> i16
           "x.user"(%a) : (i32) -> ()  "x.user"(%b) : (i16) -> ())");
  addPattern("x.value", [](Operation *op, PatternRewriter &rewriter) {
    rewriter.replaceOp(op, rewriter.create(op->getLoc(), "x.bit", {}, rewriter.getI1Type()));
    return success();
  });
  Choosy converter;
  addConversion(converter, "x.user", "x.new");
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  // The user of the former i32 gets its cast and is converted. For the former i16 the function
  // returns null. So its user stays and needs the source materialization, "x.join", from i1 back
  // to i16.
  EXPECT_EQ(outline(), "bit cast bit join new user");
}

/// The type of a function needn't be a FunctionType: `cloneTypeWith` creates the converted type.
TEST_F(DialectConversionTest, ConvertsSignaturesOfEveryKind) {
  context.getOrLoadDialect<SignatureDialect>();
  parse(R"("s.function"() ({ ^0(%a: i32): "x.user"(%a) : (i32) -> () })
           {sym_name = "f", type = tuple<tuple<i32>, tuple<i32, i1>>} : () -> ())");
  CastingConverter converter;
  populateAnyFunctionOpInterfaceTypeConversionPattern(patterns, converter);
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  Type f32 = Float32Type::get(&context);
  FunctionOpInterface function(find("function"));
  // The type was a pair of i32 and (i32, i1). All integers become f32, and the shape of two tuples
  // must be the same as before. The argument of the body has to follow.
  EXPECT_EQ(function.getFunctionType(), function.cloneTypeWith(f32, {f32, f32}));
  EXPECT_EQ(function.getCallableRegion()->getArgument(0).getType(), f32);
}

/// A pending cast is placed where all users of its result can use it. So a pattern may move or outline each
/// of these users.
TEST_F(DialectConversionTest, PlacesPendingCastsBeforeAllUsers) {
  // The place depends on the parts and the users. Without parts, the innermost block around all
  // users counts. With parts, the cast follows the last one that is defined. If this one ends its
  // block, as "x.invoke" does, the cast goes to the block behind it.
  const struct {
    const char *what;
    const char *program;
    /// The operations whose results replace the result of "x.value".
    std::vector<const char *> parts;
    // Braces enclose regions, and a bar separates blocks. Pending casts show up under the name of
    // the builtin cast.
    const char *outline;
  } cases[] = {
      {"from nothing, in two loops and behind them",
       R"(%a = "x.value"() : () -> i32
          "x.loop"() ({ "x.user"(%a) : (i32) -> () }) : () -> ()
          "x.loop"() ({ "x.user"(%a) : (i32) -> () }) : () -> ()
          "x.last"(%a) : (i32) -> ())",
       {},
       "unrealized_conversion_cast loop{user} loop{user} last probe"},
      {"from nothing, in one loop",
       R"(%a = "x.value"() : () -> i32
          "x.loop"() ({ "x.loop"() ({ "x.user"(%a) : (i32) -> () }) : () -> () "x.user"(%a) : (i32) -> () }) : () -> ())",
       {},
       "loop{unrealized_conversion_cast loop{user} user} probe"},
      {"from two regions",
       R"(%b = "x.outer"() : () -> i1
          "x.body"() ({ %c = "x.inner"() : () -> i1 %a = "x.value"() : () -> i32
            "x.loop"() ({ "x.user"(%a) : (i32) -> () }) : () -> ()
            "x.loop"() ({ "x.user"(%a) : (i32) -> () }) : () -> () }) : () -> ())",
       {"outer", "inner"},
       "outer body{inner unrealized_conversion_cast loop{user} loop{user}} probe"},
      {"from two blocks",
       R"("x.body"() ({ %b = "x.outer"() : () -> i1 "x.branch"()[^1] : () -> ()
          ^1: %c = "x.inner"() : () -> i1 "x.branch"()[^2] : () -> ()
          ^2: %a = "x.value"() : () -> i32 "x.branch"()[^3, ^4] : () -> ()
          ^3: "x.user"(%a) : (i32) -> ()
          ^4: "x.user"(%a) : (i32) -> () }) : () -> ())",
       {"outer", "inner"},
       "body{outer branch | inner unrealized_conversion_cast branch | branch | user | user} probe"},
      {"from a block behind the value",
       R"("x.body"() ({ %a = "x.value"() : () -> i32 "x.branch"()[^1] : () -> ()
          ^1: %b = "x.outer"() : () -> i1 %c = "x.inner"() : () -> i1 "x.user"(%a) : (i32) -> () }) : () -> ())",
       {"outer", "inner"},
       "body{branch | outer inner unrealized_conversion_cast user} probe"},
      {"from the end of a block",
       R"("x.body"() ({ %b = "x.invoke"()[^1, ^2] : () -> i1
          ^1: %a = "x.value"() : () -> i32 "x.loop"() ({ "x.user"(%a) : (i32) -> () }) : () -> () "x.user"(%a) : (i32) -> ()
          ^2: "x.end"() : () -> () }) : () -> ())",
       {"invoke"},
       "body{invoke | unrealized_conversion_cast loop{user} user | end} probe"},
  };
  for (const auto &current : cases) {
    SCOPED_TRACE(current.what);
    parse(std::string(current.program) + R"( "x.probe"() : () -> ())");
    SplittingConverter converter;
    patterns.add<FunctionConversion>(converter, &context, "x.value",
                                     [&](Operation *op, auto, auto &rewriter) {
                                       SmallVector<Value, 2> parts;
                                       // For the cases without parts the list stays empty, and the
                                       // value is replaced by nothing.
                                       for (const char *name : current.parts)
                                         parts.push_back(find(name)->getResult(0));
                                       rewriter.replaceOpWithMultiple(op, {ValueRange(parts)});
                                       return success();
                                     });
    std::string seen;
    addPattern("x.probe", [&](Operation *, PatternRewriter &) {
      // "x.probe" is the last operation, so its pattern sees the program after "x.value" was
      // replaced and before the casts become "x.join". It fails, because it is meant to look and
      // not to change.
      seen = outline();
      return failure();
    });
    EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
    EXPECT_EQ(seen, current.outline);
  }
}

/// A pattern may move an operation before a pending cast that it uses. At the end, the operation gets a cast
/// of its own. If the old value was replaced by the result of another cast, the operation gets two.
TEST_F(DialectConversionTest, GivesMovedUsersTheirOwnCasts) {
  CastingConverter converter;
  // With f32, the operand of the copy needs no conversion, and a user needs one cast to i32. With
  // i1, one cast to f32 comes first, so a user needs two.
  for (auto [type, result] : {std::pair("f32", "func{new cast moved cast user end}"),
                              {"i1", "func{new cast cast moved cast cast user end}"}}) {
    SCOPED_TRACE(type);
    parse("func.func @f() { %new = \"x.new\"() : () -> " + std::string(type) + R"(
      %a = "x.copy"(%new) : ()" +
          type + R"() -> i32
      "x.root"() : () -> ()
      "x.moved"(%a) : (i32) -> ()
      "x.user"(%a) : (i32) -> ()
      "x.end"() : () -> () })");
    patterns.add<FunctionConversion>(converter, &context, "x.copy",
                                     [](Operation *op, auto operands, auto &rewriter) {
                                       rewriter.replaceOp(op, operands[0]);
                                       return success();
                                     });
    addPattern("x.root", [&](Operation *op, PatternRewriter &rewriter) {
      // Puts the user directly behind "x.new", and thereby before the pending casts that it reads.
      // The conversion can't just move these casts for it, so the expected outline has separate
      // ones for both users.
      rewriter.moveOpAfter(find("moved"), find("new"));
      rewriter.eraseOp(op);
      return success();
    });
    EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
    EXPECT_EQ(outline(), result);
  }
}

/// An earlier conversion left a cast of the argument from i32 to i64. This conversion changes the argument
/// itself to i64, so the cast must disappear.
TEST_F(DialectConversionTest, RemovesCastsOfEarlierConversions) {
  struct Widening : TypeConverter {
    Widening() {
      addConversion([](IntegerType type) { return IntegerType::get(type.getContext(), 64); });
    }
  } converter;
  target.addDynamicallyLegalOp<func::FuncOp>([&](func::FuncOp function) {
    // The function counts as legal when its types are i64 already. So its pattern runs once, for
    // the i32 argument.
    return converter.isSignatureLegal(cast<FunctionType>(function.getFunctionType()));
  });
  target.setOpAction("x.user", Action::Legal);
  target.setOpAction("builtin.module", Action::Legal);
  using Folding = DialectConversionFoldingMode;
  // The cast must disappear whether it is illegal or legal, and with or without folding before
  // patterns. The legal case comes last, because the rule isn't taken back.
  for (auto [isLegal, folding] : {std::pair(false, Folding::Never),
                                  {false, Folding::BeforePatterns},
                                  {true, Folding::BeforePatterns}}) {
    config.foldingMode = folding;
    if (isLegal)
      target.addLegalOp<UnrealizedConversionCastOp>();
    parse(R"(func.func @f(%a: i32) {
      %b = "builtin.unrealized_conversion_cast"(%a) : (i32) -> i64
      "x.user"(%b) : (i64) -> ()
    })");
    populateAnyFunctionOpInterfaceTypeConversionPattern(patterns, converter);
    // This pattern is undone, and the operation at its insertion point then no longer exists.
    addPattern("builtin.unrealized_conversion_cast", [](Operation *op, PatternRewriter &rewriter) {
      // The new operation is erased when the pattern is undone. The rewriter must not keep it as
      // its insertion point for the next step.
      rewriter.setInsertionPoint(rewriter.create(op->getLoc(), "x.new", {}));
      return failure();
    });
    EXPECT_TRUE(succeeded(applyFullConversion(module.get(), target, takePatterns(), config)));
    EXPECT_EQ(outline(), "func{user}");
  }
}

/// In a graph region, patterns may replace a value by values that are computed from it. The conversion then
/// fails and undoes all changes.
TEST_F(DialectConversionTest, ReportsValuesMadeOfThemselves) {
  SplittingConverter converter;
  parse(R"("x.graph"() ({
    %a = "x.first"(%c) : (i64) -> i32
    %b = "x.second"(%a) : (i32) -> i1
    %c = "builtin.unrealized_conversion_cast"(%b) : (i1) -> i64
  }) : () -> ())");
  for (const char *name : {"x.first", "x.second"})
    patterns.add<FunctionConversion>(converter, &context, name, [](Operation *op, auto, auto &rewriter) {
      // %a is replaced by %c and %b by %a. The old cast makes %c from %b, so in the end %c would
      // be computed from itself, and no order of casts could resolve this.
      rewriter.replaceOpWithMultiple(op, {ValueRange(op->getOperands())});
      return success();
    });
  std::string before = print();
  EXPECT_TRUE(failed(convert(applyPartialConversion)));
  EXPECT_EQ(print(), before);
}

/// A materialization may return the operand of an earlier cast. In a graph region, that operand may itself
/// still need a materialization.
TEST_F(DialectConversionTest, MaterializationsMayReturnOperandsOfCasts) {
  struct FoldingConverter : TypeConverter {
    explicit FoldingConverter(Type converted) {
      addConversion([converted](Type) { return converted; });
      addTargetMaterialization(materialize);
      addSourceMaterialization(materialize);
    }
    // Returns an existing value if the input is an "x.cast" from the wanted type, and otherwise
    // creates a cast. It reads the definition of the first input without a check. This holds here,
    // since there are inputs and the program has no block arguments.
    static Value materialize(OpBuilder &builder, Type type, ValueRange inputs, Location location) {
      Operation *earlier = inputs[0].getDefiningOp();
      return earlier->getName().stripDialect() == "cast" && earlier->getOperand(0).getType() == type
                 ? earlier->getOperand(0)
                 : builder.create(location, "x.cast", inputs, type)->getResult(0);
    }
  } toFloat(Float32Type::get(&context)), toBit(IntegerType::get(&context, 1));
  // "x.user" comes before %b, and %b before %a, so values are used before they are defined.
  parse(R"("x.graph"() ({
    "x.user"(%b) : (i64) -> ()
    %b = "x.cast"(%a) : (i1) -> i64
    %a = "x.value"() : () -> i1
  }) : () -> ())");
  addConversion(toFloat, "x.value", "x.new");
  addConversion(toBit, "x.user", "x.done");
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_EQ(outline(), "graph{done cast new cast}");
  // "x.done" wants i1 instead of the i64 of %b. The function returns the operand of that cast, the
  // old %a. This was replaced by an f32, so it needs a cast back to i1, and both users must end up
  // with that same value.
  EXPECT_EQ(find("done")->getOperand(0), find("cast")->getOperand(0));
}

/// The last operation of a loop is legal until the loop is converted. The conversion must then convert this
/// operation, too, even if a pattern has created it.
TEST_F(DialectConversionTest, ConvertsOperationsThatBecomeIllegal) {
  SplittingConverter converter;
  target.setOpAction("x.loop", Action::Illegal);
  target.addDynamicallyLegalOp(
      "x.end", [](Operation *op) { return op->getParentOp()->getName().getStringRef() == "x.loop"; });
  for (bool makesEnd : {false, true}) {
    parse(R"("x.loop"() ({ "x.end"() : () -> () }) : () -> ())");
    addRenaming("x.end", "y.end");
    patterns.add<FunctionConversion>(converter, &context, "x.loop",
                                     [&](Operation *op, auto, ConversionPatternRewriter &rewriter) {
                                       Region &body = op->getRegion(0);
                                       // In the second round the pattern replaces the original
                                       // "x.end" by a new one of the same name. The product of a
                                       // pattern must be checked again just like an original
                                       // operation.
                                       if (makesEnd) {
                                         rewriter.eraseOp(&body.front().front());
                                         rewriter.setInsertionPointToEnd(&body.front());
                                         rewriter.create(op->getLoc(), "x.end", {});
                                       }
                                       // At this point "x.end" is legal, because it is still in an
                                       // "x.loop". The move into "y.loop" below makes it illegal.
                                       EXPECT_TRUE(succeeded(rewriter.legalize(&body)));
                                       OperationState state(op->getLoc(), "y.loop");
                                       rewriter.inlineRegionBefore(body, *state.addRegion(), nullptr);
                                       rewriter.setInsertionPoint(op);
                                       rewriter.create(state);
                                       rewriter.eraseOp(op);
                                       return success();
                                     });
    EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
    EXPECT_EQ(find("loop")->getRegion(0).front().front().getName().getStringRef(), "y.end");
  }

  // At first, only the last link is illegal. When a link is erased, the previous link becomes illegal.
  std::string links;
  for (int i = 0; i < 1000; ++i)
    links += "\"x.link\"() : () -> ()\n";
  parse(links + "\"x.last\"() : () -> ()");
  target.addDynamicallyLegalOp(
      "x.link", [](Operation *op) { return op->getNextNode()->getName().stripDialect() == "link"; });
  addPattern("x.link", [](Operation *op, PatternRewriter &rewriter) {
    rewriter.eraseOp(op);
    return success();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  // The 1000 links are erased one after the other from the back. Each time, the conversion has to
  // notice that an earlier operation, which it had accepted, needs a new check.
  EXPECT_EQ(outline(), "last");
}

/// A pattern moves a region to a new operation. The outer values that the region uses become operands of this
/// operation, and the region gets an argument for each. One of these values is a pair, the other is a part of
/// the pair.
TEST_F(DialectConversionTest, CapturesValuesAndTheirParts) {
  SplittingConverter converter;
  // Captures the part or the pair first. The order decides which of the two replacements could
  // disturb the other one.
  for (bool isPartFirst : {false, true}) {
    parse(R"(%a = "y.value"() : () -> i32  %b = "y.value"() : () -> i32
             %pair = "x.pair"(%a, %b) : (i32, i32) -> i64
             "x.body"() ({ "y.user"(%a, %pair) : (i32, i64) -> () }) : () -> ())");
    patterns.add<FunctionConversion>(converter, &context, "x.pair", [](Operation *op, auto, auto &rewriter) {
      rewriter.replaceOpWithMultiple(op, {ValueRange(op->getOperands())});
      return success();
    });
    addPattern("x.body", [&](Operation *op, PatternRewriter &rewriter) {
      // The operands are read from the program, so the second one is the pending cast that makes
      // the i64 from %a and %b.
      SmallVector<Value, 2> captured(find("user")->getOperands());
      if (!isPartFirst)
        std::swap(captured[0], captured[1]);
      OperationState state(op->getLoc(), "y.body");
      state.addOperands(ValueRange(captured));
      rewriter.inlineRegionBefore(op->getRegion(0), *state.addRegion(), nullptr);
      Operation *body = rewriter.create(state);
      for (Value value : captured) {
        Value argument;
        rewriter.modifyOpInPlace(
            body, [&] { argument = body->getRegion(0).front().addArgument(value.getType(), op->getLoc()); });
        rewriter.replaceUsesWithIf(value, argument,
                                   [&](OpOperand &use) { return body->isProperAncestor(use.getOwner()); });
      }
      rewriter.eraseOp(op);
      return success();
    });
    EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
    EXPECT_EQ(outline(), "value value join body{user}");
    // Both operands must be arguments of the new body. A user that still read the pair through its
    // parts would refer to a value from outside.
    for (Value operand : find("user")->getOperands())
      EXPECT_TRUE(isa<BlockArgument>(operand));
  }
}

/// Unreachable code can use every value, so its use of two values doesn't tell which one is defined first.
TEST_F(DialectConversionTest, PlacesCastsOfUnreachableCode) {
  // In the first program the cast belongs behind %b in ^1, since %a is defined in the block
  // before, and the unreachable ^2 must not change this. In the second one neither value comes
  // before the other on a common way, so the cast goes directly before its user in ^3.
  const struct {
    const char *what;
    const char *body;
    const char *outline;
  } cases[] = {
      {"a reachable and an unreachable user", R"(
          %a = "y.value"() : () -> i32
          "y.branch"()[^1] : () -> ()
        ^1:
          %b = "y.value"() : () -> i32
          %pair = "x.pair"(%b, %a) : (i32, i32) -> i64
          "y.user"(%pair) : (i64) -> ()
          "y.end"() : () -> ()
        ^2:
          "y.user"(%pair) : (i64) -> ()
          "y.end"() : () -> ())",
       "func{value branch | value join user end | user end}"},
      {"values of two branches", R"(
          "y.branch"()[^1, ^2] : () -> ()
        ^1:
          %a = "y.value"() : () -> i32
          "y.end"() : () -> ()
        ^2:
          %b = "y.value"() : () -> i32
          "y.end"() : () -> ()
        ^3:
          %pair = "x.pair"(%a, %b) : (i32, i32) -> i64
          "y.user"(%pair) : (i64) -> ()
          "y.end"() : () -> ())",
       "func{branch | value end | value end | join user end}"},
  };
  SplittingConverter converter;
  for (const auto &current : cases) {
    SCOPED_TRACE(current.what);
    parse("func.func @f() {" + std::string(current.body) + "}");
    patterns.add<FunctionConversion>(converter, &context, "x.pair", [](Operation *op, auto, auto &rewriter) {
      // Replaces the i64 pair by its two i32 operands, so that each remaining user of the pair
      // needs an "x.join" of both.
      rewriter.replaceAllUsesWith(op->getResult(0), ValueRange(op->getOperands()));
      rewriter.eraseOp(op);
      return success();
    });
    EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
    EXPECT_EQ(outline(), current.outline);
  }
}

}  // namespace
