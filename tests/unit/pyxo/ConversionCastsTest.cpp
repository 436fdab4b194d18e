/*
 * Runs dialect conversions on small parsed programs and checks which casts remain and where they
 * stand. A test usually parses a program, registers a type converter and patterns written as
 * lambdas, converts, and compares `outline()`, which lists operation names with nested regions in
 * braces and blocks separated by bars. The program, patterns, target and configuration belong to
 * the fixture. Many checks run inside a pattern, because they concern casts that are still
 * pending, before the conversion decides which of them to create.
 */
#include "DialectConversionTest.h"
#include "pyxo/dialects/StructuralConversions.h"
#include "pyxo/dialects/func/FuncOps.h"
#include "pyxo/ir/BuiltinOps.h"

using namespace pyxo;
using dosk::failure;
using dosk::SmallVector;
using dosk::success;
using Action = ConversionTarget::LegalizationAction;

namespace {

/// Tests where casts between old and new types are created, and how patterns see them before that.
using ConversionCastsTest = DialectConversionTest;

/// Each case has a pattern and the expected program. Each pattern uses its converted operands differently.
TEST_F(ConversionCastsTest, CreatesTheNecessaryCasts) {
  using Function = FunctionConversion::Function;
  // For patterns that keep "x.root". The target accepts this operation only with the "done"
  // attribute, and the change goes through the rewriter so that the conversion knows of it.
  auto markDone = [](Operation *op, PatternRewriter &rewriter) {
    rewriter.modifyOpInPlace(op, [&] { op->setAttr("done", rewriter.getUnitAttr()); });
    return success();
  };
  // One program, the pattern for its "x.root", and the outline after the conversion.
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
         // The same original value used three times must give the same converted value, also when
         // the pattern asks the rewriter for it.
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
         // The filter leaves out "x.behind", whose result must not become its own input. The other
         // uses, in "x.root" and "x.user", switch to the new value.
         rewriter.replaceUsesWithIf(op->getOperand(0), behind->getResult(0),
                                    [&](OpOperand &use) { return use.getOwner() != behind; });
         // The replacement must be visible at once, while the pattern still runs.
         EXPECT_EQ(find("user")->getOperand(0), behind->getResult(0));
         return markDone(op, rewriter);
       },
       "value cast behind root user"},
      {"an operation behind the definition of an operand",
       R"(%a = "x.value"() : () -> i32 "x.root"(%a) : (i32) -> ())",
       [&](Operation *op, auto operands, auto &rewriter) {
         // The operand is still a pending cast here, but it has a position. The new operation must
         // land between the cast and "x.root".
         rewriter.setInsertionPointAfterValue(operands[0][0]);
         rewriter.create(op->getLoc(), "x.new", operands[0]);
         return markDone(op, rewriter);
       },
       "value cast new root"},
      {"a copy of the definition of an operand", R"(%a = "x.value"() : () -> i32 "x.root"(%a) : (i32) -> ())",
       [&](Operation *op, auto operands, auto &rewriter) {
         // Copies the pending cast. Only the copy has a user afterwards, so the outline has one
         // cast, not two.
         Operation *copy = rewriter.clone(*operands[0][0].getDefiningOp());
         rewriter.replaceOp(op, rewriter.create(op->getLoc(), "x.new", copy->getResults()));
         return success();
       },
       "value cast new"},
      {"a converted operand in place of the original one",
       R"(%a = "x.value"() : () -> i32 "x.root"(%a) : (i32) -> () "x.user"(%a) : (i32) -> ())",
       [&](Operation *op, auto operands, auto &rewriter) {
         // The converted operand is itself derived from the original one. Replacing the original
         // by it must not build a cycle, and since the users can read the original value directly,
         // no cast remains.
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
         // The argument becomes two values, one from outside the region and one from the block
         // itself. The cast needs both, so it can't stand at the start of the block where the
         // argument was, but only after "x.inner".
         conversion.remapInput(0, {find("value")->getResult(0), find("inner")->getResult(0)});
         rewriter.applySignatureConversion(&op->getRegion(0).front(), conversion, converterInUse);
         return markDone(op, rewriter);
       },
       "value root{inner cast user}"},
      {"an attribute on the operation that defines the operand",
       R"(%a = "x.value"() : () -> i32 "x.root"(%a) : (i32) -> ())",
       [&](Operation *op, auto operands, auto &rewriter) {
         // Changes the pending cast directly, without telling the rewriter. The cast must still be
         // created as usual.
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
         rewriter.replaceAllUsesWith(first->getResult(0), ValueRange(twice));
         rewriter.eraseOp(first);
         return success();
       },
       "second cast user"},
  };
  // Patterns that keep "x.root" must call `markDone`, or the operation stays illegal and the
  // conversion fails.
  target.addDynamicallyLegalOp("x.root", [](Operation *op) { return op->hasAttr("done"); });
  for (const Case &current : cases) {
    SCOPED_TRACE(current.what);
    CastingConverter converter;
    // The cases are built before this converter exists, so the pattern that converts a block
    // signature reaches it through this member.
    converterInUse = &converter;
    parse(current.program);
    patterns.add<FunctionConversion>(converter, &context, "x.root", current.function);
    EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
    EXPECT_EQ(outline(), current.outline);
    // A matching outline shows the order of operations but not their types or uses, so the
    // verifier checks the program too.
    EXPECT_TRUE(succeeded(verify(module.get())));
  }
}

/// If an input of a cast needs a cast itself, both casts are created in the same block, not beside the user.
TEST_F(ConversionCastsTest, CreatesInputsAtThePlaceOfTheCast) {
  CastingConverter converter;
  parse(R"(%a = "x.gone"() : () -> i32  %b = "x.root"(%a) : (i32) -> i1
           "x.holder"() ({ "x.user"(%b) : (i1) -> () }) : () -> ())");
  // Erases an operation whose result "x.root" still uses. The conversion has no replacement for
  // that value and must supply one with a cast.
  addPattern("x.gone", [](Operation *op, PatternRewriter &rewriter) {
    rewriter.eraseOp(op);
    return success();
  });
  patterns.add<FunctionConversion>(
      converter, &context, "x.root", [](Operation *op, auto operands, auto &rewriter) {
        Value made = rewriter.create(op->getLoc(), "x.made", {}, op->getResultTypes())->getResult(0);
        // The second part is the converted form of the erased value, so it is a pending cast that
        // becomes an input of another cast.
        const Value parts[] = {made, operands[0][0]};
        rewriter.replaceOpWithMultiple(op, {ValueRange(parts)});
        return success();
      });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  // The first cast stands for the erased value and the second combines it with "x.made". Both
  // stand before "x.holder", although the only user is inside it.
  EXPECT_EQ(outline(), "cast made cast holder{user}");
}

/// A value may be several inputs of one pending cast, some of them because it replaced other values. If the
/// value is replaced, all these inputs must change.
TEST_F(ConversionCastsTest, ReplacesAllInputsOfAPendingCast) {
  SplittingConverter converter;
  parse(R"(%a = "x.value"() : () -> i32  "x.root"() : () -> ()  "x.user"(%a) : (i32) -> ())");
  patterns.add<FunctionConversion>(converter, &context, "x.value", [](Operation *op, auto, auto &rewriter) {
    Value half = rewriter.create(op->getLoc(), "x.half", {}, rewriter.getF32Type())->getResult(0);
    Operation *whole = rewriter.create(op->getLoc(), "x.whole", {}, rewriter.getI64Type());
    // "x.value" is replaced by {whole, half}, and then "x.whole" by {half, half}. So the pending
    // cast for "x.user" ends up with the inputs half, half, half, two of them through "x.whole".
    const Value twice[] = {half, half}, all[] = {whole->getResult(0), half};
    rewriter.replaceOpWithMultiple(op, {ValueRange(all)});
    rewriter.replaceOpWithMultiple(whole, {ValueRange(twice)});
    return success();
  });
  addPattern("x.root", [&](Operation *op, PatternRewriter &rewriter) {
    Value other = rewriter.create(op->getLoc(), "x.other", {}, rewriter.getF32Type())->getResult(0);
    bool areAllReplaced = false;
    // The filter accepts each use, so the flag must report that no use of "x.half" is left. This
    // includes the inputs of the pending cast.
    rewriter.replaceUsesWithIf(
        find("half")->getResult(0), other, [](OpOperand &) { return true; }, &areAllReplaced);
    EXPECT_TRUE(areAllReplaced);
    return success();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_EQ(outline(), "half other join root user");
  EXPECT_EQ(find("join")->getNumOperands(), 3u);
  for (Value part : find("join")->getOperands())
    EXPECT_EQ(part, find("other")->getResult(0));
}

/// A pattern may erase an operation if its result has no other use. So `hasOneUse` must also count users that
/// still wait for a cast, whatever their types.
TEST_F(ConversionCastsTest, CountsUsersThatWaitForACast) {
  // With "fuse", two equal operations share the value and neither may erase its definition. With
  // "erase", the first user is gone before "x.fuse" runs, so the definition can go.
  for (const char *type : {"i32", "f32"})
    for (auto [other, result] : {std::pair("fuse", "new plain plain"), {"erase", "fused"}}) {
      SCOPED_TRACE(std::string(type) + other);
      CastingConverter converter;
      // For i32 and "erase", the program has "x.value" with an i32 result, then "x.erase" and
      // "x.fuse", which each take that result.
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
            // Erasing the definition is allowed only for the last user. If the other user were not
            // counted, it would lose its operand.
            if (operands[0][0].hasOneUse()) {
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
TEST_F(ConversionCastsTest, CountsUsersOfEarlierCasts) {
  TypeConverter converter;
  // Converts each type to i64, so the i32 operand of "x.user" must be converted back to the type
  // that the earlier cast started from.
  converter.addConversion([](Type type) { return IntegerType::get(type.getContext(), 64); });
  parse(R"(%a = "x.value"() : () -> i64
    %b = "builtin.unrealized_conversion_cast"(%a) : (i64) -> i32
    "x.user"(%b) : (i32) -> ()
    "x.other"(%b) : (i32) -> ())");
  // Starts as true so that the final check fails if the pattern never runs.
  bool isOnlyUser = true;
  patterns.add<FunctionConversion>(converter, &context, "x.user", [&](Operation *, auto operands, auto &) {
    // The operand is read through the existing cast, so the pattern gets the i64 value itself.
    // "x.other" still depends on that value through the same cast.
    EXPECT_EQ(operands[0][0], find("value")->getResult(0));
    isOnlyUser = operands[0][0].hasOneUse();
    return failure();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_FALSE(isOnlyUser);
}

/// An operation is not a user any more after it lost its operand, even if it read the operand through a
/// pending cast. Here "other" loses its operand when it folds, or when the pattern for "root" changes it.
TEST_F(ConversionCastsTest, CountsNoFormerUsers) {
  // Ways for the operation `other` to lose its operand. The first entry changes nothing, because
  // "t.drop" loses the operand by folding.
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
         // Gives the operand's users a new value of the same type. The old operand was a pending
         // cast from "x.value", which then has no reader.
         Operation *value = rewriter.create(other->getLoc(), "x.new", {}, operand.getType());
         rewriter.replaceAllUsesWith(operand, value->getResult(0));
       }},
  };
  SplittingConverter converter;
  for (auto &[other, change] : cases) {
    // "x.copy" is replaced by its i64 operand, so the i32 user of %b reads %a through a pending
    // cast. Until that user loses its operand, %a has two users: this one and "x.user".
    parse(R"(%a = "x.value"() : () -> i64
      %b = "x.copy"(%a) : (i64) -> i32
      %c = ")" +
          std::string(other) + R"("(%b) : (i32) -> i32
      "x.root"(%c) : (i32) -> ()
      "x.user"(%a) : (i64) -> ())");
    patterns.add<FunctionConversion>(converter, &context, "x.copy",
                                     [](Operation *op, auto operands, auto &rewriter) {
                                       rewriter.replaceOp(op, operands[0]);
                                       return success();
                                     });
    addPattern("x.root", [&](Operation *op, PatternRewriter &rewriter) {
      // The producer must be looked up before the root is erased. The root goes first because it
      // uses the producer's result, which may be erased next.
      Operation *producer = getProducer(op);
      rewriter.eraseOp(op);
      change(producer, rewriter);
      return success();
    });
    bool isOnlyUser = false;
    addPattern("x.user", [&](Operation *op, PatternRewriter &) {
      // By now only "x.user" itself may count as a user of "x.value".
      isOnlyUser = op->getOperand(0).hasOneUse();
      return failure();
    });
    EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
    EXPECT_TRUE(isOnlyUser) << print();
  }
}

/// The result of a pending cast belongs to a block, like other values. So a pattern can insert operations
/// behind the cast.
TEST_F(ConversionCastsTest, PendingCastsHaveAPlaceInTheProgram) {
  CastingConverter converter;
  parse(R"("x.holder"() ({
    %a = "x.value"() : () -> i32
    "x.root"() ({ "x.inner"(%a) : (i32) -> () }) : () -> ()
    "x.user"(%a) : (i32) -> ()
  }) : () -> ())");
  addConversion(converter, "x.value", "x.new");
  addPattern("x.root", [&](Operation *op, PatternRewriter &rewriter) {
    // Both users read the new value through a pending cast. "x.inner" is nested one region deeper,
    // but its cast must still belong to the region that contains "x.root".
    for (Operation *user : {find("inner"), find("user")}) {
      Value value = user->getOperand(0);
      EXPECT_EQ(value.getParentRegion(), op->getParentRegion());
      rewriter.setInsertionPointAfterValue(value);
      rewriter.create(op->getLoc(), "x.made", value);
    }
    // This also removes "x.inner", so "x.user" and the two new operations are the remaining users
    // of the cast.
    rewriter.eraseOp(op);
    return success();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  // One cast serves both "x.made" operations and the remaining user.
  EXPECT_EQ(outline(), "holder{new cast made made user}");
}

/// If a value was replaced several times and its user is erased, the pending casts that the user needed may
/// stay for a while. All their inputs must belong to a block, too, since patterns may look at all operations.
TEST_F(ConversionCastsTest, InputsOfUnusedPendingCastsHaveAPlace) {
  SplittingConverter converter;
  parse(R"(%a = "x.value"() : () -> i64
    "x.holder"() ({
      %b = "x.first"() : () -> i32
      "x.user"(%b) : (i32) -> ()
    }) : () -> ()
    "x.root"() : () -> ())");
  patterns.add<FunctionConversion>(converter, &context, "x.root", [&](Operation *op, auto, auto &rewriter) {
    // Places the new operations inside "x.holder", so they disappear with it when the holder is
    // erased below.
    rewriter.setInsertionPoint(find("first"));
    Operation *second = rewriter.create(op->getLoc(), "x.second", {}, rewriter.getI1Type());
    Operation *third = rewriter.create(op->getLoc(), "x.third", {}, rewriter.getI1Type());
    // Builds a chain: "x.first" becomes "x.second", which becomes "x.third" and "x.value".
    // "x.third" is then erased while a pending cast may still list its result as an input.
    rewriter.replaceOp(find("first"), second);
    const Value parts[] = {third->getResult(0), find("value")->getResult(0)};
    rewriter.replaceOpWithMultiple(second, {ValueRange(parts)});
    rewriter.eraseOp(third);
    rewriter.eraseOp(find("holder"));
    // Visits the whole program in the middle of the pattern, including casts that have no user any
    // more. An operand without a block would belong to an operation that is already gone.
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

/// Casts that an earlier conversion left behind don't prevent the next conversion.
TEST_F(ConversionCastsTest, ReadsThroughCastsOfAnEarlierConversion) {
  // Turns each type into f32 but registers no way to create casts. A conversion that has to build
  // one with this converter can't do so.
  struct WithoutCasts : TypeConverter {
    WithoutCasts() {
      addConversion([](Type type) { return Float32Type::get(type.getContext()); });
    }
  };
  parse(R"(%a = "x.first"() : () -> i32  "x.second"(%a) : (i32) -> ())");
  WithoutCasts converter;
  // Only the first round runs without materializations, so it leaves a cast between the new f32
  // value and the old i32 user. The second round turns them on again and has to read through that
  // cast.
  config.buildMaterializations = false;
  for (const char *root : {"x.first", "x.second"}) {
    addConversion(converter, root, "x.new");
    EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
    config.buildMaterializations = true;
  }
  // Both rounds create an "x.new". The second one is the last operation and must take the result
  // of the first directly.
  EXPECT_EQ(body().front().back().getOperand(0), find("new")->getResult(0));
}

/// A converter may create a value only for some original types. If it can't create the value, the pattern
/// doesn't match.
TEST_F(ConversionCastsTest, MaterializationsMayDependOnTheOriginalType) {
  struct Choosy : SplittingConverter {
    Choosy() {
      // Conversions added later are tried first, so this one takes precedence for integer types.
      addConversion([](IntegerType type) { return Float32Type::get(type.getContext()); });
      addTargetMaterialization(
          [](OpBuilder &builder, Type type, ValueRange inputs, Location location, Type originalType) {
            // The wanted type is f32 for both users, so only the original type tells them apart. A
            // null value means that this callback can't create the cast.
            bool isKnown = originalType == builder.getI32Type();
            return isKnown ? builder.create(location, "x.cast", inputs, type)->getResult(0) : Value();
          });
    }
  };
  parse(R"(%a = "x.value"() : () -> i32  %b = "x.value"() : () -> i16
           "x.user"(%a) : (i32) -> ()  "x.user"(%b) : (i16) -> ())");
  addPattern("x.value", [](Operation *op, PatternRewriter &rewriter) {
    // Replaces i32 and i16 results by i1 values, so neither user can take its new operand without
    // a cast.
    rewriter.replaceOp(op, rewriter.create(op->getLoc(), "x.bit", {}, rewriter.getI1Type()));
    return success();
  });
  Choosy converter;
  addConversion(converter, "x.user", "x.new");
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  // The i32 user gets a cast and becomes "x.new". For the i16 user, the f32 value can't be
  // created, so its pattern doesn't apply and it keeps its type, which needs a join from i1 back
  // to i16.
  EXPECT_EQ(outline(), "bit cast bit join new user");
}

/// A pending cast is placed where all users of its result can use it. So a pattern may move or outline each
/// of these users.
TEST_F(ConversionCastsTest, PlacesPendingCastsBeforeAllUsers) {
  // A cast without inputs goes into the innermost block that encloses all its users, before the
  // first of them. If two loops and a later operation use it, it stands before the first loop. If
  // all users are within one loop, it stands inside that loop, before the nested one. A cast with
  // inputs also has to follow them.
  const struct {
    const char *what;
    const char *program;
    /// The operations whose results replace the result of "x.value".
    std::vector<const char *> parts;
    // The outline while the casts are pending. With inputs in two blocks, the cast follows the
    // later one. If the input is the result of an operation that ends its block, nothing can
    // follow it there, so the cast opens the successor block that uses it.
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
    // The probe is appended as the last operation, so its pattern runs after "x.value" was
    // replaced.
    parse(std::string(current.program) + R"( "x.probe"() : () -> ())");
    SplittingConverter converter;
    patterns.add<FunctionConversion>(converter, &context, "x.value",
                                     [&](Operation *op, auto, auto &rewriter) {
                                       SmallVector<Value, 2> parts;
                                       for (const char *name : current.parts)
                                         parts.push_back(find(name)->getResult(0));
                                       // An empty list of parts is allowed: the value then
                                       // disappears without any replacement.
                                       rewriter.replaceOpWithMultiple(op, {ValueRange(parts)});
                                       return success();
                                     });
    std::string seen;
    // Takes the outline in the middle of the conversion, since the finished program could have its
    // casts elsewhere. The failure leaves the probe as it is.
    addPattern("x.probe", [&](Operation *, PatternRewriter &) {
      seen = outline();
      return failure();
    });
    EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
    EXPECT_EQ(seen, current.outline);
  }
}

/// A pattern may move an operation before a pending cast that it uses. At the end, the operation gets a cast
/// of its own. If the old value was replaced by the result of another cast, the operation gets two.
TEST_F(ConversionCastsTest, GivesMovedUsersTheirOwnCasts) {
  CastingConverter converter;
  // With f32, the value that replaces %a is the result of "x.new" itself, so a user needs one
  // cast. With i1, the converted operand of "x.copy" is already a cast, so a user needs a chain of
  // two.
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
      // Directly after "x.new" is before the pending cast, so the moved operation can't use that
      // cast any more. "x.user" stays behind it and keeps it.
      rewriter.moveOpAfter(find("moved"), find("new"));
      rewriter.eraseOp(op);
      return success();
    });
    EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
    // The moved operation's casts stand directly before it, and the casts for "x.user" are
    // separate from them.
    EXPECT_EQ(outline(), result);
  }
}

/// An earlier conversion left a cast of the argument from i32 to i64. This conversion changes the argument
/// itself to i64, so the cast must disappear.
TEST_F(ConversionCastsTest, RemovesCastsOfEarlierConversions) {
  struct Widening : TypeConverter {
    Widening() {
      // Includes i64, which stays as it is. So the function's signature is legal as soon as its
      // argument is i64.
      addConversion([](IntegerType type) { return IntegerType::get(type.getContext(), 64); });
    }
  } converter;
  target.addDynamicallyLegalOp<func::FuncOp>([&](func::FuncOp function) {
    return converter.isSignatureLegal(cast<FunctionType>(function.getFunctionType()));
  });
  // A full conversion fails if any operation is left that isn't legal, so the remaining ones must
  // be declared legal as well.
  target.setOpAction("x.user", Action::Legal);
  target.setOpAction("builtin.module", Action::Legal);
  using Folding = DialectConversionFoldingMode;
  // The cast must disappear without folding, with folding, and even if it is legal and so needs no
  // conversion. The legal case has to be last, because the target keeps that setting for later
  // rounds.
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
      rewriter.setInsertionPoint(rewriter.create(op->getLoc(), "x.new", {}));
      return failure();
    });
    EXPECT_TRUE(succeeded(applyFullConversion(module.get(), target, takePatterns(), config)));
    // The i64 argument can be used directly, so neither the old cast nor the undone "x.new" may
    // remain.
    EXPECT_EQ(outline(), "func{user}");
  }
}

/// A materialization may return the operand of an earlier cast. In a graph region, that operand may itself
/// still need a materialization.
TEST_F(ConversionCastsTest, MaterializationsMayReturnOperandsOfCasts) {
  struct FoldingConverter : TypeConverter {
    explicit FoldingConverter(Type converted) {
      addConversion([converted](Type) { return converted; });
      addTargetMaterialization(materialize);
      addSourceMaterialization(materialize);
    }
    // Returns the operand of an earlier "x.cast" if it already has the wanted type, and creates a
    // cast otherwise. It needs at least one input, and the first must be the result of an
    // operation, not a block argument.
    static Value materialize(OpBuilder &builder, Type type, ValueRange inputs, Location location) {
      Operation *earlier = inputs[0].getDefiningOp();
      return earlier->getName().stripDialect() == "cast" && earlier->getOperand(0).getType() == type
                 ? earlier->getOperand(0)
                 : builder.create(location, "x.cast", inputs, type)->getResult(0);
    }
  } toFloat(Float32Type::get(&context)), toBit(IntegerType::get(&context, 1));
  // The uses come before the definitions, which a graph region allows. So "x.user" is converted
  // while %a still has to be replaced.
  parse(R"("x.graph"() ({
    "x.user"(%b) : (i64) -> ()
    %b = "x.cast"(%a) : (i1) -> i64
    %a = "x.value"() : () -> i1
  }) : () -> ())");
  // "x.value" becomes an f32 "x.new", so the earlier cast needs %a turned back into i1. "x.user"
  // wants i1 for its i64 operand, and the materialization returns %a, the operand of the earlier
  // cast, which is itself being replaced.
  addConversion(toFloat, "x.value", "x.new");
  addConversion(toBit, "x.user", "x.done");
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_EQ(outline(), "graph{done cast new cast}");
  // Both read the i1 value that the second cast makes from "x.new". If "x.done" kept the old %a,
  // it would use a value that no longer exists.
  EXPECT_EQ(find("done")->getOperand(0), find("cast")->getOperand(0));
}

/// Unreachable code can use every value, so its use of two values doesn't tell which one is defined first.
TEST_F(ConversionCastsTest, PlacesCastsOfUnreachableCode) {
  // Only "x.pair" has a pattern here. The operations named "y." just define values, use them and
  // form the control flow.
  const struct {
    const char *what;
    const char *body;
    // In the first case, the reachable user decides: the join follows %b, the later of its inputs,
    // and the unreachable block uses it from there. In the second case, the inputs lie in two
    // branches and neither comes before the other, so the join goes into the unreachable block
    // with its user.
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
      // Replaces one i64 result by two i32 values, so the users need a join. This leaves the
      // operation in place, so it is erased separately.
      rewriter.replaceAllUsesWith(op->getResult(0), ValueRange(op->getOperands()));
      rewriter.eraseOp(op);
      return success();
    });
    EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
    EXPECT_EQ(outline(), current.outline);
  }
}

}  // namespace
