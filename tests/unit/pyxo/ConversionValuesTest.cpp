/*
 * Runs small conversion programs and checks which value a pattern, a user or `getRemappedValue`
 * sees after arguments and results were replaced or got new types. Each test parses a program into
 * the module of the fixture, registers patterns, runs a partial conversion, and then looks at the
 * result through `outline()` and `find()`. Tests that loop over several programs register their
 * patterns again in each round, because a run takes them with `takePatterns()`. The lambdas
 * capture converters and other locals by reference, so these must live until the conversion
 * returns.
 */
#include "DialectConversionTest.h"

using namespace pyxo;
using dosk::success;

namespace {

/// Tests which values patterns receive for values that were replaced or converted.
using ConversionValuesTest = DialectConversionTest;

/// The functions of a type converter may take a value instead of a type. They also set the types of block
/// arguments.
TEST_F(ConversionValuesTest, ConvertsArgumentsByTheirValues) {
  TypeConverter converter;
  converter.addConversion([](Type type) { return type; });
  // Both functions could answer for the i32 argument, and the test expects f32. So the function
  // for values, which was added last, has to be asked before the general one. For other values it
  // returns `nullopt`, and the general function keeps their types.
  converter.addConversion([](Value value) -> std::optional<Type> {
    return isa<BlockArgument>(value) ? std::optional<Type>(Float32Type::get(value.getType().getContext()))
                                     : std::nullopt;
  });
  parse(R"("x.loop"() ({ ^0(%a: i32): "x.user"(%a) : (i32) -> () }) : () -> ())");
  patterns.add<FunctionConversion>(converter, &context, "x.loop", [&](Operation *op, auto, auto &rewriter) {
    return rewriter.convertRegionTypes(&op->getRegion(0), converter);
  });
  addConversion(converter, "x.user", "x.new");
  EXPECT_TRUE(succeeded(applyPartialConversion(module.get(), target, takePatterns(), config)));
  EXPECT_EQ(outline(), "loop{new}");
  // The new operation reads f32 without a cast in the outline. So the pattern for "x.user" got the
  // new argument itself, not a value that was cast back.
  EXPECT_EQ(find("new")->getOperand(0).getType(), Float32Type::get(&context));
}

/// Replacing a value affects all its users: those that wait for a cast to their type, those whose pattern
/// already got the value converted to another type, and those that use the value directly.
TEST_F(ConversionValuesTest, ReplacesConvertedValuesForAllUsers) {
  const char *loop = R"("x.root"() ({ ^0(%i: i32): "x.user"(%i) : (i32) -> () }) : () -> ())";
  const char *value = R"(%a = "x.value"() : () -> i32 "x.root"(%a) : (i32) -> () "x.user"(%a) : (i32) -> ())";
  using Replace = std::function<Value(Operation *, dosk::ArrayRef<ValueRange>, ConversionPatternRewriter &)>;
  // `convertRegionTypes` gives the block a new argument, so the argument must be read from the
  // region after the call. In the programs with i32 the returned value has type f32. In the
  // program with f32 the type stays, and the replacement needs no cast.
  auto convertArgument = [&](Operation *op, auto, ConversionPatternRewriter &rewriter) -> Value {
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
         // This runs the pattern for "x.early" before the argument is converted. The resulting
         // "x.user" then already reads an f32 value made from the i32 argument, and the later
         // replacement must still reach it.
         EXPECT_TRUE(succeeded(rewriter.legalize(&op->getRegion(0))));
         return convertArgument(op, operands, rewriter);
       }},
      {"an operand", value, [](Operation *, auto operands, auto &) { return operands[0][0]; }},
      {"an operand in its old type", value, [](Operation *op, auto, auto &) { return op->getOperand(0); }},
  };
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
            // The counter must be defined before its users. If the operation has a region, the
            // user is inside, so the counter goes to the start of that block. Otherwise the
            // insertion point stays at "x.root", which comes before "x.user".
            if (op->getNumRegions() != 0)
              rewriter.setInsertionPointToStart(&op->getRegion(0).front());
            Value counter = rewriter.create(op->getLoc(), "x.counter", {}, replaced.getType())->getResult(0);
            if (isEverywhere)
              rewriter.replaceAllUsesWith(replaced, counter);
            else
              rewriter.replaceUsesWithIf(replaced, counter, [&](OpOperand &use) {
                // The filter accepts a use by the name of the operation that reads it. "x.user"
                // may read the value through a pending cast, so the rewriter has to present
                // "x.user" as the owner, not the cast. Otherwise the filter would refuse the use,
                // and the check for the counter below would fail.
                return use.getOwner()->getName().stripDialect() == "user";
              });
            rewriter.modifyOpInPlace(op, [&] { op->setAttr("done", rewriter.getUnitAttr()); });
            return success();
          });
      EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
      Operation *source = find("user")->getOperand(0).getDefiningOp();
      // The counter may be f32 while "x.user" still reads i32, so casts may lie between them. The
      // loop skips these. It ends with null if the chain starts at a block argument, and then the
      // comparison fails, as it should.
      while (source && source->getName().stripDialect() == "cast")
        source = source->getOperand(0).getDefiningOp();
      EXPECT_EQ(source, find("counter"));
    }
}

/// A pattern may ask for the replacement of a value that it read before other patterns ran.
TEST_F(ConversionValuesTest, RemapsReplacedArguments) {
  CastingConverter converter;
  // In the first round the argument has no users. Its replacement must be found even then, when no
  // operation needs a cast from it.
  for (const char *use : {"", "\"x.user\"(%i) : (i32) -> ()"}) {
    parse(R"("x.root"() ({ "x.loop"() ({ ^0(%i: i32): )" + std::string(use) + "}) : () -> () }) : () -> ()");
    patterns.add<FunctionConversion>(converter, &context, "x.loop", [&](Operation *op, auto, auto &rewriter) {
      return rewriter.convertRegionTypes(&op->getRegion(0), converter);
    });
    patterns.add<FunctionConversion>(converter, &context, "x.root", [&](Operation *op, auto, auto &rewriter) {
      // `old` is the i32 argument from before the conversion. `legalize` runs the pattern for
      // "x.loop", and after that the same expression yields the new f32 argument. The remapped
      // value must be equal to the latter.
      Value old = find("loop")->getRegion(0).getArgument(0);
      EXPECT_TRUE(succeeded(rewriter.legalize(&op->getRegion(0))));
      EXPECT_EQ(rewriter.getRemappedValue(old), find("loop")->getRegion(0).getArgument(0));
      return success();
    });
    EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  }
}

/// The replacement of a value may later be replaced as well.
TEST_F(ConversionValuesTest, FollowsReplacements) {
  CastingConverter converter;
  for (const char *use : {"", "\"x.user\"(%i) : (i32) -> ()"}) {
    parse(R"(%a = "x.value"() : () -> i32
      "x.loop"(%a) ({ ^0(%i: i32): )" +
          std::string(use) + R"(}) : (i32) -> ()
      "x.root"() : () -> ())");
    // Both values are read before the conversion starts. The chain has two steps: inlining
    // replaces the argument by the result of "x.value", and "x.root" later replaces that result by
    // the one of "x.new". Both lookups must end at "x.new".
    Value argument = find("loop")->getRegion(0).getArgument(0), result = find("value")->getResult(0);
    addPattern("x.loop", [](Operation *op, PatternRewriter &rewriter) {
      rewriter.inlineBlockBefore(&op->getRegion(0).front(), op, op->getOperands());
      rewriter.eraseOp(op);
      return success();
    });
    patterns.add<FunctionConversion>(converter, &context, "x.root", [&](Operation *op, auto, auto &rewriter) {
      Operation *value = find("value");
      rewriter.replaceOp(value, rewriter.create(op->getLoc(), "x.new", {}, rewriter.getF32Type()));
      for (Value old : {argument, result})
        EXPECT_EQ(rewriter.getRemappedValue(old), find("new")->getResult(0));
      // "x.new" was created at "x.root", behind the inlined "x.user". It must move to the front of
      // the block, or it would be defined after its use.
      rewriter.moveOpBefore(find("new"), &this->body().front().front());
      rewriter.eraseOp(op);
      return success();
    });
    EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  }
}

/// Two arguments that replace each other form a cycle, so neither has a final replacement.
TEST_F(ConversionValuesTest, ReplacesArgumentsByEachOther) {
  CastingConverter converter;
  parse(R"("x.root"() ({ ^0(%i: i32, %j: i1): "x.user"(%i, %j) : (i32, i1) -> () }) : () -> ())");
  addPattern("x.root", [&](Operation *op, PatternRewriter &rewriter) {
    Block &block = op->getRegion(0).front();
    TypeConverter::SignatureConversion conversion(2);
    // %i is replaced by %j and %j by %i. The mapping needs an entry for both old arguments, hence
    // the size 2. Following the replacements would go round forever, so the lookup has to notice
    // the cycle.
    conversion.remapInput(0, Value(block.getArgument(1)));
    conversion.remapInput(1, Value(block.getArgument(0)));
    // `addPattern` passes a plain `PatternRewriter`. The cast is valid because the pattern runs
    // inside a conversion, whose rewriter is a `ConversionPatternRewriter`.
    static_cast<ConversionPatternRewriter &>(rewriter).applySignatureConversion(&block, conversion,
                                                                                &converter);
    return success();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_EQ(outline(), "root{cast cast user}");
}

/// The converted operands and arguments of a pattern stay valid while the pattern converts its region.
TEST_F(ConversionValuesTest, KeepsValuesWhileARegionIsConverted) {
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
                                     // %j is f32, and so is the converted operand, which is a
                                     // pending cast of %a. The pattern keeps using `operands[0]`
                                     // after the two calls below have changed the block and erased
                                     // "x.gone", so that cast must survive both.
                                     rewriter.replaceAllUsesWith(body.getArgument(1), operands[0][0]);
                                     EXPECT_TRUE(succeeded(rewriter.convertRegionTypes(&body, converter)));
                                     EXPECT_TRUE(succeeded(rewriter.legalize(&body)));
                                     EXPECT_EQ(rewriter.getRemappedValue(old), body.getArgument(0));
                                     rewriter.create(op->getLoc(), "y.user", operands[0]);
                                     rewriter.eraseOp(op);
                                     return success();
                                   });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_EQ(outline(), "value cast user");
  // One cast with one input remains: from the i32 of "y.value" to the f32 that "y.user" reads.
  EXPECT_EQ(find("cast")->getNumOperands(), 1u);
}

}  // namespace
