/*
 * Lets patterns change a program in ways that must not last, and compares the program afterwards
 * with its state before. Patterns reach other operations through `find`, by name and at the time
 * of the call, so the programs use distinct names. A pattern that is undone doesn't by itself make
 * the conversion fail: a partial conversion succeeds if the operation may stay as it is. It fails
 * where a replacement was accepted but can't be put in place, and then the whole program must come
 * back.
 */
#include "DialectConversionTest.h"

using namespace pyxo;
using dosk::failure;
using dosk::success;
using Action = ConversionTarget::LegalizationAction;

namespace {

/// Tests that changes are undone, and that changes that would break the program are refused.
using ConversionUndoTest = DialectConversionTest;

/// If a pattern fails, or creates an illegal operation, the conversion undoes all changes of the pattern.
TEST_F(ConversionUndoTest, UndoesEveryKindOfChange) {
  // The pattern runs on x.root, the last operation outside, and changes what comes before it. %b
  // is used both outside and inside the region of x.holder, so undoing must also reach nested
  // uses.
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
         // The names are in the order of definition, so x.first is erased while x.second still
         // reads %a.
         for (const char *name : {"first", "second", "holder", "user"})
           rewriter.eraseOp(find(name));
       }},
      {"erase blocks",
       [&](auto &rewriter) {
         Region &region = find("holder")->getRegion(0);
         // The last block goes first, while x.branch in the first block still names it as its
         // successor.
         rewriter.eraseBlock(&region.back());
         rewriter.eraseBlock(&region.front());
       }},
      {"split and merge",
       [&](auto &rewriter) {
         Operation *holder = find("holder");
         Block *outer = holder->getBlock();
         Block *rest = rewriter.splitBlock(outer, holder);
         rewriter.mergeBlocks(rest, outer);
         Block *first = &holder->getRegion(0).front();
         Operation *branch = first->getTerminator();
         // This operand takes the place of %e in the merged block, so it is read before x.branch
         // is erased. x.last then uses %d instead of %e. The branch must go because it would end
         // up in the middle of the block.
         Value argument = branch->getOperand(0);
         rewriter.eraseOp(branch);
         rewriter.mergeBlocks(first->getNextNode(), first, ValueRange(argument));
       }},
      {"move a region to an operation that is made afterwards",
       [&](auto &rewriter) {
         Operation *holder = find("holder");
         OperationState state(holder->getLoc(), "x.new");
         Region *region = state.addRegion();
         rewriter.inlineRegionBefore(holder->getRegion(0), *region, nullptr);
         TypeConverter::SignatureConversion conversion(1);
         // The single argument %c becomes two i32 arguments. The block already belongs to the
         // region of `state`, although x.new doesn't exist yet.
         conversion.addInputs(0, {i32, i32});
         rewriter.applySignatureConversion(region->getEntryBlock(), conversion);
         rewriter.setInsertionPoint(holder);
         rewriter.create(state);
         rewriter.eraseOp(holder);
       }},
      {"fill regions for an operation that is never made",
       [&](auto &rewriter) {
         Operation *holder = find("holder"), *first = find("first");
         // No operation takes over the regions of `state`, which ends with this call. The blocks
         // and x.user, which move into these regions, must still be there when the changes are
         // undone.
         OperationState state(holder->getLoc(), "x.new");
         rewriter.inlineRegionBefore(holder->getRegion(0), *state.addRegion(), nullptr);
         Block *block = rewriter.createBlock(state.addRegion(), nullptr, {i32});
         rewriter.create(holder->getLoc(), "x.made", first->getResults());
         rewriter.moveOpBefore(find("user"), block, nullptr);
       }},
      {"clone and move out",
       [&](auto &rewriter) {
         Operation *inner = find("inner");
         // x.inner leaves before x.holder is copied, so the copy doesn't contain it, and the
         // copied x.branch still reads the result of the one x.inner. For a while, x.inner itself
         // reads %c from outside the region that defines it.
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
         // The branch now leads to its own block, ^bb0, instead of ^bb1.
         rewriter.modifyOpInPlace(branch, [&] { branch->setSuccessor(branch->getBlock(), 0); });
       }},
      {"replace a value, and then take away the operand",
       [&](auto &rewriter) {
         Operation *user = find("user");
         rewriter.modifyOpInPlace(user, [&] {
           // Puts %a in place of %b everywhere, also in x.user itself. The next line removes that
           // operand, so undoing can't rely on finding it where the replacement left it.
           rewriter.replaceAllUsesWith(user->getOperand(1), user->getOperand(0));
           user->setOperands({});
         });
       }},
      {"set types in place",
       [&](auto &rewriter) {
         Operation *holder = find("holder");
         rewriter.modifyOpInPlace(
             holder, [&] { holder->getRegion(0).getArgument(0).setType(rewriter.getI64Type()); });
         Operation *first = find("first");
         rewriter.modifyOpInPlace(first, [&] { first->getResult(0).setType(rewriter.getI64Type()); });
       }},
      {"add an argument",
       [&](auto &rewriter) {
         Operation *holder = find("holder"), *inner = find("inner");
         rewriter.modifyOpInPlace(holder, [&] {
           Value added = inner->getBlock()->insertArgument(0, i32, holder->getLoc());
           // %c has moved to index 1, and its uses now read the new argument at index 0. To undo
           // this, the uses must return to %c before the new argument can go.
           rewriter.replaceAllUsesWith(inner->getOperand(0), added);
         });
       }},
      {"values in place of others",
       [&](auto &rewriter) {
         Value first = find("first")->getResult(0);
         // %a is replaced by two values, %b and %a itself. After that, uses of %b as first
         // operand, as in x.holder, are replaced by no value at all.
         const Value two[] = {find("second")->getResult(0), first};
         rewriter.replaceAllUsesWith(first, ValueRange(two));
         rewriter.replaceUsesWithIf(two[0], ValueRange(),
                                    [](OpOperand &use) { return use.getOperandNumber() == 0; });
       }},
      {"replace the operation that the conversion was started on",
       [&](auto &rewriter) {
         rewriter.setInsertionPoint(module.get());
         rewriter.replaceOp(module.get(), rewriter.create(module->getLoc(), "x.module", {}));
       }},
  };
  // Each change is undone for two causes: the pattern returns failure, or it returns success but
  // has created an illegal operation.
  for (const Case &current : cases)
    for (bool failsItself : {true, false}) {
      SCOPED_TRACE(current.what);
      parse(text);
      std::string before = print();
      // Without this flag, the test would also pass if the pattern never ran, because the program
      // would then be unchanged too.
      bool hasRun = false;
      addPattern("x.root", [&](Operation *op, PatternRewriter &rewriter) {
        hasRun = true;
        auto &conversion = static_cast<ConversionPatternRewriter &>(rewriter);
        current.change(conversion);
        // This still uses `module` after the change, so even a replaced module must stay alive
        // until the pattern returns.
        rewriter.setInsertionPointToStart(&module->getRegion(0).front());
        rewriter.create(op->getLoc(), "x.illegal", {});
        return success(!failsItself);
      });
      target.setOpAction("x.illegal", Action::Illegal);
      // x.root isn't marked illegal, so it may stay when its only pattern is undone.
      EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
      EXPECT_TRUE(hasRun);
      // The printed text also shows types, attributes and operands, which `outline` leaves out.
      EXPECT_EQ(print(), before);
    }
}

/// An erased block argument can't be restored. So the conversion refuses the change at once, not later when
/// it undoes the pattern.
TEST_F(ConversionUndoTest, RefusesToEraseArgumentsInPlace) {
  parse(R"("x.root"() ({ ^0(%a: i32): "x.user"(%a) : (i32) -> () }) : () -> ())");
  addPattern("x.root", [&](Operation *op, PatternRewriter &rewriter) {
    // The argument must have no users left when it is erased.
    rewriter.eraseOp(find("user"));
    rewriter.modifyOpInPlace(op, [&] { op->getRegion(0).front().eraseArgument(0); });
    return failure();
  });
  // The death test runs the conversion in a child process and looks for this text in its error
  // output.
  EXPECT_DEATH((void)convert(applyPartialConversion), "erased an argument in 'x.root'");
}

/// The caller still needs the operation on which it started the conversion. So patterns can't erase it or
/// move it to another block.
TEST_F(ConversionUndoTest, KeepsItsStartOperation) {
  const std::function<void(PatternRewriter &, Operation *)> changes[] = {
      [](PatternRewriter &rewriter, Operation *start) { rewriter.eraseOp(start); },
      [](PatternRewriter &rewriter, Operation *start) { rewriter.eraseOp(start->getParentOp()); },
      [](PatternRewriter &rewriter, Operation *start) { rewriter.eraseBlock(start->getBlock()); },
      [](PatternRewriter &rewriter, Operation *start) { rewriter.splitBlock(start->getBlock(), start); },
  };
  size_t reasons = 0;
  // Counts the refusals by the start of their text. The total must equal the number of changes, so
  // none may be undone for another reason.
  config.notifyCallback = [&](Diagnostic &reason) {
    reasons += reason.str().starts_with("patterns can't erase or move the operation");
  };
  for (const auto &change : changes) {
    // x.start lies inside x.outer, so that it has a parent and a block that the changes can
    // attack.
    parse(R"("x.outer"() ({ "x.start"() ({ "x.inner"() : () -> () }) : () -> () }) : () -> ())");
    addPattern("x.inner", [&](Operation *op, PatternRewriter &rewriter) {
      change(rewriter, op->getParentOp());
      return success();
    });
    EXPECT_TRUE(succeeded(applyPartialConversion(find("start"), target, takePatterns(), config)));
    EXPECT_EQ(outline(), "outer{start{inner}}");
  }
  EXPECT_EQ(reasons, std::size(changes));
}

/// The replacement of a value must be defined before the users of the value, whether it has the same type or
/// another one.
TEST_F(ConversionUndoTest, RefusesReplacementsDefinedAfterTheirUses) {
  for (Type type : {i32, Type(IntegerType::get(&context, 64))}) {
    parse(R"(func.func @f() {
      %a = "x.early"() : () -> i32
      "x.user"(%a) : (i32) -> ()
      "x.end"() : () -> ()
    })");
    addPattern("x.early", [&](Operation *op, PatternRewriter &rewriter) {
      // x.late is created behind x.user, which would then read a value that is defined after it.
      rewriter.setInsertionPoint(find("end"));
      rewriter.replaceOp(op, rewriter.create(op->getLoc(), "x.late", {}, type));
      return success();
    });
    EXPECT_TRUE(failed(convert(applyPartialConversion)));
    EXPECT_EQ(outline(), "func{early user end}");
  }
}

/// In a graph region, patterns may replace a value by values that are computed from it. The conversion then
/// fails and undoes all changes.
TEST_F(ConversionUndoTest, ReportsValuesMadeOfThemselves) {
  SplittingConverter converter;
  parse(R"("x.graph"() ({
    %a = "x.first"(%c) : (i64) -> i32
    %b = "x.second"(%a) : (i32) -> i1
    %c = "builtin.unrealized_conversion_cast"(%b) : (i1) -> i64
  }) : () -> ())");
  for (const char *name : {"x.first", "x.second"})
    patterns.add<FunctionConversion>(converter, &context, name, [](Operation *op, auto, auto &rewriter) {
      // %a is replaced by %c, and %b by %a. As %c is a cast of %b, it would in the end be computed
      // from itself.
      rewriter.replaceOpWithMultiple(op, {ValueRange(op->getOperands())});
      return success();
    });
  std::string before = print();
  EXPECT_TRUE(failed(convert(applyPartialConversion)));
  EXPECT_EQ(print(), before);
}

/// The converted operands of a pattern are valid only during its call. A later pattern that uses them fails.
TEST_F(ConversionUndoTest, RefusesOperandsKeptFromAnEarlierCall) {
  CastingConverter converter;
  parse(R"(%a = "x.value"() : () -> i32  "x.first"(%a) : (i32) -> ()  "x.second"() : () -> ())");
  Value kept;
  patterns.add<FunctionConversion>(converter, &context, "x.first",
                                   [&](Operation *op, auto operands, auto &rewriter) {
                                     kept = operands[0][0];
                                     rewriter.eraseOp(op);
                                     return success();
                                   });
  addPattern("x.second", [&](Operation *op, PatternRewriter &rewriter) {
    // `kept` was set during the call for x.first, which is over. Only this pattern is undone:
    // x.first stays erased.
    rewriter.replaceOp(op, rewriter.create(op->getLoc(), "x.new", kept));
    return success();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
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
    // x.first was the only user of `old`, and it is gone by now, so the result is null although
    // x.new exists.
    EXPECT_FALSE(rewriter.getRemappedValue(old));
    return failure();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_EQ(outline(), "new second");

  // A copied operation can't use a value that is erased together with the operation around it.
  parse(R"("x.root"() ({ %a = "x.value"() : () -> i32  "x.user"(%a) : (i32) -> () }) : () -> ())");
  addPattern("x.root", [&](Operation *op, PatternRewriter &rewriter) {
    // Without an IRMapping, the copy still reads %a from inside x.root, which the next line
    // erases.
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
    // The block of `argument` is already erased, but x.user still needs a value for %a. So here
    // the conversion as a whole fails, and the erased block comes back too.
    rewriter.replaceOp(op, argument);
    return success();
  });
  EXPECT_TRUE(failed(convert(applyPartialConversion)));
  EXPECT_EQ(outline(), "root{end} user");
}

}  // namespace
