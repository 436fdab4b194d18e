#include "DialectConversionTest.h"
#include "pyxo/ir/IRMapping.h"

using namespace pyxo;
using dosk::failure;
using dosk::SmallVector;
using dosk::success;

namespace {

/// Tests patterns that move, copy or erase regions, or operations in them.
using ConversionRegionsTest = DialectConversionTest;

/// A region that uses no outer values can move out of its function, even after its types were converted.
TEST_F(ConversionRegionsTest, MovesRegionsOut) {
  parse(R"(func.func @f(%a: i32) {
    "x.body"() ({ ^0(%i: i32): "x.add"(%i) : (i32) -> () }) : () -> ()
    "x.end"() : () -> ()
  })");
  CastingConverter converter;
  patterns.add<FunctionConversion>(converter, &context, "x.body", [&](Operation *op, auto, auto &rewriter) {
    Region &body = op->getRegion(0);
    EXPECT_TRUE(succeeded(rewriter.convertRegionTypes(&body, converter)));
    EXPECT_TRUE(body.isAncestor(find("add")->getOperand(0).getParentRegion()));
    OperationState state(op->getLoc(), "x.function");
    rewriter.inlineRegionBefore(body, *state.addRegion(), nullptr);
    rewriter.setInsertionPoint(op->getParentOp());
    rewriter.create(state);
    rewriter.eraseOp(op);
    return success();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_EQ(outline(), "function{cast add} func{end}");
}

/// A region can also move out of the operation on which the conversion was started.
TEST_F(ConversionRegionsTest, MovesRegionsOutOfTheStartOperation) {
  parse(R"("x.start"() ({ "x.body"() ({ ^0(%i: i32): "x.add"(%i) : (i32) -> () }) : () -> () }) : () -> ())");
  CastingConverter converter;
  patterns.add<FunctionConversion>(converter, &context, "x.body", [&](Operation *op, auto, auto &rewriter) {
    EXPECT_TRUE(succeeded(rewriter.convertRegionTypes(&op->getRegion(0), converter)));
    rewriter.moveOpBefore(op, op->getParentOp());
    return success();
  });
  EXPECT_TRUE(succeeded(applyPartialConversion(find("start"), target, takePatterns())));
  EXPECT_EQ(outline(), "body{cast add} start{}");
}

/// If an IRMapping replaces a converted argument, the replacement also reaches users that read the argument
/// through a cast.
TEST_F(ConversionRegionsTest, MapsValuesThroughCasts) {
  CastingConverter converter;
  parse(R"("x.root"() ({ ^0(%i: i32): "x.user"(%i) : (i32) -> () }) : () -> ())");
  patterns.add<FunctionConversion>(converter, &context, "x.root", [&](Operation *op, auto, auto &rewriter) {
    EXPECT_TRUE(succeeded(rewriter.convertRegionTypes(&op->getRegion(0), converter)));
    IRMapping mapping;
    Operation *other = rewriter.create(op->getLoc(), "x.other", {}, rewriter.getF32Type());
    mapping.map(op->getRegion(0).getArgument(0), other->getResult(0));
    rewriter.clone(*find("user"), mapping);
    rewriter.eraseOp(op);
    return success();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_EQ(outline(), "other cast user");
}

/// An operation that moved out of a region keeps valid operands when the region is erased.
TEST_F(ConversionRegionsTest, MovesUsersOut) {
  CastingConverter converter;
  parse(R"(%a = "x.value"() : () -> i32
    "x.root"(%a) ({ ^0(%i: i32): "x.user"(%i) : (i32) -> () }) : (i32) -> ())");
  patterns.add<FunctionConversion>(converter, &context, "x.root",
                                   [&](Operation *op, auto operands, auto &rewriter) {
                                     Region &body = op->getRegion(0);
                                     EXPECT_TRUE(succeeded(rewriter.convertRegionTypes(&body, converter)));
                                     rewriter.replaceAllUsesWith(body.getArgument(0), operands[0][0]);
                                     rewriter.moveOpBefore(find("user"), op);
                                     rewriter.eraseOp(op);
                                     EXPECT_EQ(find("user")->getOperand(0).getParentRegion(), &this->body());
                                     return success();
                                   });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_EQ(outline(), "value user");
}

/// A copied operation uses the copies of converted values, or the values that the IRMapping sets for them.
TEST_F(ConversionRegionsTest, CopiesConvertedRegions) {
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
      if (failed(rewriter.convertRegionTypes(&body, converter)) || failed(rewriter.legalize(&body)))
        return failure();
      if (isUnrolled) {
        IRMapping mapping;
        Operation *first = rewriter.create(op->getLoc(), "x.first", {}, rewriter.getF32Type());
        mapping.map(body.getArgument(0), first->getResult(0));
        for (Operation &nested : body.front())
          rewriter.clone(nested, mapping);
      } else {
        OperationState state(op->getLoc(), "x.copy");
        rewriter.cloneRegionBefore(body, *state.addRegion(), nullptr);
        rewriter.create(state);
      }
      rewriter.eraseOp(op);
      return success();
    });
    EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
    EXPECT_EQ(outline(), isUnrolled ? "first cast new cast user" : "copy{cast new cast user}");
    EXPECT_EQ(find("cast")->getOperand(0), find("new")->getOperand(0));
  }
}

/// A copy of a copy also uses the copied values.
TEST_F(ConversionRegionsTest, CopiesCopies) {
  CastingConverter converter;
  parse(R"("x.root"() ({ %a = "x.value"() : () -> i32
    "x.copy"(%a) : (i32) -> ()
    "x.user"(%a) : (i32) -> () }) : () -> ())");
  addConversion(converter, "x.value", "x.new");
  patterns.add<FunctionConversion>(converter, &context, "x.copy", [&](Operation *op, auto, auto &rewriter) {
    for (int i = 0; i < 2; ++i) {
      std::vector<Operation *> operations;
      for (Operation &other : *op->getBlock())
        if (&other != op)
          operations.push_back(&other);
      rewriter.setInsertionPointToEnd(op->getBlock());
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

/// An erased region leaves unused pending casts. Their inputs may come from inside and outside of the region.
TEST_F(ConversionRegionsTest, ErasesConvertedRegions) {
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
    rewriter.replaceOp(invoke, rewriter.create(op->getLoc(), "y.invoke", {}, rewriter.getF32Type(), {},
                                               BlockRange(invoke->getSuccessors())));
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
TEST_F(ConversionRegionsTest, UnrollsConvertedLoops) {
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
    Value value = op->getOperand(0);
    for (int i = 0; i < 3; ++i) {
      IRMapping mapping;
      mapping.map(body.getArgument(0), value);
      for (Operation &nested : body)
        if (&nested != body.getTerminator())
          rewriter.clone(nested, mapping);
      value = mapping.lookupOrDefault(body.getTerminator()->getOperand(0));
    }
    rewriter.replaceOp(op, value);
    return success();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_EQ(outline(), "new new new new new");
}

/// A pattern may copy a converted region, ask where the operands in both regions are defined, and erase both.
TEST_F(ConversionRegionsTest, CopiesAndEmptiesConvertedRegions) {
  CastingConverter converter;
  parse(R"("x.root"() ({ ^0(%i: i32):
    %a = "x.value"() : () -> i32
    "y.user"(%i, %a) : (i32, i32) -> ()
  }) : () -> ())");
  addConversion(converter, "x.value", "y.new");
  patterns.add<FunctionConversion>(converter, &context, "x.root", [&](Operation *op, auto, auto &rewriter) {
    Region &body = op->getRegion(0);
    auto expectPlaces = [](Region &region) {
      for (Value operand : region.front().back().getOperands())
        EXPECT_EQ(operand.getParentRegion(), &region);
    };
    EXPECT_TRUE(succeeded(rewriter.legalize(&body)));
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
    for (int i = 0; i < 10 && !block.empty(); ++i)
      rewriter.eraseOp(&block.back());
    EXPECT_TRUE(block.empty());
    rewriter.eraseOp(op);
    return success();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_EQ(outline(), "");
}

/// A pattern moves a region to a new operation. The outer values that the region uses become operands of this
/// operation, and the region gets an argument for each. One of these values is a pair, the other is a part of
/// the pair.
TEST_F(ConversionRegionsTest, CapturesValuesAndTheirParts) {
  SplittingConverter converter;
  for (bool isPartFirst : {false, true}) {
    parse(R"(%a = "y.value"() : () -> i32  %b = "y.value"() : () -> i32
             %pair = "x.pair"(%a, %b) : (i32, i32) -> i64
             "x.body"() ({ "y.user"(%a, %pair) : (i32, i64) -> () }) : () -> ())");
    patterns.add<FunctionConversion>(converter, &context, "x.pair", [](Operation *op, auto, auto &rewriter) {
      rewriter.replaceOpWithMultiple(op, {ValueRange(op->getOperands())});
      return success();
    });
    addPattern("x.body", [&](Operation *op, PatternRewriter &rewriter) {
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
    for (Value operand : find("user")->getOperands())
      EXPECT_TRUE(isa<BlockArgument>(operand));
  }
}

}  // namespace
