#include "tests/conversion/RandomPatterns.h"

#include "pyxo/ir/BuiltinLocations.h"
#include "pyxo/ir/BuiltinOps.h"
#include "pyxo/ir/Dominance.h"
#include "pyxo/ir/IRMapping.h"
#include "tests/conversion/RandomProgram.h"

namespace pyxo::tests {

using dosk::ArrayRef;
using dosk::failure;
using dosk::LogicalResult;
using dosk::SmallVector;
using dosk::success;

std::string getNextName(const std::string &name) {
  static const std::map<std::string, std::string> nextNames = {{"x.old", "x.new"},
                                                               {"x.new", "x.newer"},
                                                               {"x.br", "x.goto"},
                                                               {"x.goto", "x.jump"},
                                                               {"r.fold", "x.new"}};
  auto found = nextNames.find(name);
  return found == nextNames.end() ? name : found->second;
}

// Types.

/// Creates a cast and returns its results. If the cast would only undo an earlier one, may return the input
/// of the earlier one instead. For some values of `choice`, a random number, also creates other operations,
/// as converters may.
///
/// With `leavesCasts`, the cast stays for the next conversion. Its attribute "keep" tells
/// `expectNoUnusedCasts` to ignore it.
static SmallVector<Value> makeCast(OpBuilder &builder, Location location, TypeRange types, ValueRange inputs,
                                   size_t choice, bool leavesCasts) {
  if (leavesCasts) {
    Operation *cast = UnrealizedConversionCastOp::create(builder, location, types, inputs);
    cast->setAttr("keep", builder.getUnitAttr());
    return SmallVector<Value>(cast->getResults());
  }
  Operation *earlier = choice >= 4 && choice < 8 && inputs.size() == 1 ? inputs[0].getDefiningOp() : nullptr;
  if (earlier && earlier->getName().getStringRef() == "x.cast" && earlier->getNumResults() == 1 &&
      earlier->getNumOperands() == 1 && earlier->getOperands().getTypes() == types)
    return {earlier->getOperand(0)};
  OpBuilder::InsertPoint place = builder.saveInsertionPoint();
  Operation *helper = choice < 2 ? builder.create(location, "x.helper", inputs, types) : nullptr;
  OperationState state(location, "x.cast");
  state.addOperands(inputs);
  state.addTypes(types);
  if (choice == 2) {
    builder.createBlock(state.addRegion());
    builder.create(location, "x.inner", inputs);
    builder.restoreInsertionPoint(place);
  }
  Operation *cast = builder.create(state);
  if (choice == 0)
    helper->erase();
  if (choice == 3) {
    builder.setInsertionPointToStart(cast->getBlock());
    builder.create(location, "x.elsewhere", {});
  }
  return SmallVector<Value>(cast->getResults());
}

/// Fails if the value is in no block. Patterns may ask for the block of each value that they get.
static void expectBlock(Value value) {
  if (value.getParentBlock())
    return;
  std::fputs("a value is in no block\n", stderr);
  std::abort();
}

/// Fails if an operand is used before its definition. Patterns may look at the whole program, including
/// pending casts.
static void expectOrder(Operation *op) {
  while (op->getParentOp())
    op = op->getParentOp();
  Dominance dominance;
  // Some patterns create very many operations. Checking all of them each time would take minutes.
  unsigned count = 0;
  op->walk([&](Operation *user) {
    if (++count > 1000)
      return WalkResult::Interrupt;
    // Skips pending casts that only other pending casts use. They may stay until the end of the conversion.
    Operation *last = user;
    for (int i = 0; i < 100 && isa<UnrealizedConversionCastOp>(last) && !last->use_empty(); ++i)
      last = *last->getUsers().begin();
    if (isa<UnrealizedConversionCastOp>(last))
      return WalkResult::Advance;
    for (Value operand : user->getOperands()) {
      if (operand && dominance.isDefined(operand, user))
        continue;
      std::fputs("an operand is used before its definition by\n", stderr);
      user->dump();
      op->dump();
      std::abort();
    }
    return WalkResult::Advance;
  });
}

/// Fails if a pending cast without users is left, because patterns may count the users of the cast's inputs.
static void expectNoUnusedCasts(Operation *op) {
  while (op->getParentOp())
    op = op->getParentOp();
  unsigned count = 0;
  op->walk([&](Operation *user) {
    if (++count > 1000)
      return WalkResult::Interrupt;
    if (!user->use_empty() || !isa<UnrealizedConversionCastOp>(user) || user->hasAttr("keep"))
      return WalkResult::Advance;
    std::fputs("an unused pending cast is left\n", stderr);
    user->dump();
    op->dump();
    std::abort();
  });
}

RandomConverter::RandomConverter(uint64_t seed, DataFlow &flow, bool leavesCasts, bool looksAtValues) {
  // All decisions about a type depend only on the type and the seed.
  auto getDice = [seed](Type type) { return Dice(seed * 1000 + type.getIntOrFloatBitWidth()); };
  addConversion([=](Type type, dosk::SmallVectorImpl<Type> &results) -> ConversionResult {
    Dice dice = getDice(type);
    constexpr size_t counts[] = {0, 1, 1, 1, 2, 2, 3};
    size_t choice = dice.roll(14);
    if (choice == 13)
      return failure();
    if (choice >= 7)
      results.push_back(type);
    else
      for (size_t i = 0; i < counts[choice]; ++i)
        results.push_back(makeRandomType(type.getContext(), dice));
    return success();
  });
  addConversion([=, this, &flow](Value value, dosk::SmallVectorImpl<Type> &results) -> ConversionResult {
    expectBlock(value);
    Operation *definition = value.getDefiningOp();
    Attribute number = definition ? definition->getAttr("value") : Attribute();
    Dice dice(seed + value.getType().getIntOrFloatBitWidth() +
              (number ? static_cast<uint64_t>(cast<IntegerAttr>(number).getInt()) : 0));
    if (looksAtValues && (!definition || number) && dice.roll(3) == 0) {
      results.push_back(makeRandomType(value.getType().getContext(), dice));
      return success();
    }
    SmallVector<Type, 2> types;
    if (!definition && succeeded(convertType(value.getType(), types)) && types.empty())
      flow.addDropped(ValueNames().get(value));
    return std::nullopt;
  });
  bool refusesSomeCasts = Dice(seed).roll(4) == 0;
  addSourceMaterialization([=](OpBuilder &builder, Type type, ValueRange inputs, Location location) {
    size_t choice = getDice(type).roll(refusesSomeCasts ? 16 : 15);
    return choice == 15 ? Value() : makeCast(builder, location, type, inputs, choice, leavesCasts)[0];
  });
  addTargetMaterialization(
      [=](OpBuilder &builder, TypeRange types, ValueRange inputs, Location location, Type originalType) {
        size_t choice = getDice(originalType).roll(refusesSomeCasts ? 12 : 11);
        return choice == 11 ? SmallVector<Value>()
                            : makeCast(builder, location, types, inputs, choice, leavesCasts);
      });
}

// Patterns.

namespace {

using Operands = ArrayRef<ValueRange>;

class RandomPattern : public ConversionPattern {
public:
  using Action = LogicalResult (RandomPattern::*)(Operation *, Operands, ConversionPatternRewriter &) const;

  RandomPattern(const TypeConverter &converter, dosk::StringRef root, PatternBenefit benefit, Action action,
                uint64_t seed, DataFlow &flow, PYXOContext *context)
      : ConversionPattern(converter, root, benefit, context), action(action), seed(seed), flow(flow) {
    setHasBoundedRewriteRecursion(action == &RandomPattern::repeat);
  }
  RandomPattern(dosk::StringRef root, PatternBenefit benefit, Action action, uint64_t seed, DataFlow &flow,
                PYXOContext *context)
      : ConversionPattern(root, benefit, context), action(action), seed(seed), flow(flow) {
    setHasBoundedRewriteRecursion(action == &RandomPattern::repeat);
  }

  using ConversionPattern::matchAndRewrite;
  LogicalResult matchAndRewrite(Operation *op, PatternRewriter &rewriter) const override {
    // While a pattern converts a region, its own pending casts may still be unused.
    static unsigned depth = 0;
    if (depth++ == 0)
      expectNoUnusedCasts(op);
    LogicalResult result = ConversionPattern::matchAndRewrite(op, rewriter);
    --depth;
    return result;
  }
  LogicalResult matchAndRewrite(Operation *op, Operands operands,
                                ConversionPatternRewriter &rewriter) const override {
    Dice dice = getDice(op);
    // Refuses some operations at random. Also refuses operations with many operands, results or arguments,
    // because each of these may be replaced by several.
    constexpr unsigned mostValues = 50;
    if (dice.roll(3) == 0 || op->getNumOperands() > mostValues || op->getNumResults() > mostValues)
      return failure();
    for (Region &region : op->getRegions())
      for (Block &block : region)
        if (block.getNumArguments() > mostValues)
          return failure();
    // Checks that each operand is in a block, also the operands of the neighbouring operations.
    for (ValueRange range : operands)
      for (Value value : range)
        expectBlock(value);
    for (Operation *other : {op->getPrevNode(), op, op->getNextNode()})
      if (other)
        other->walk([](Operation *nested) {
          for (Value operand : nested->getOperands())
            expectBlock(operand);
        });
    if (flow.isOrderly && !flow.hasRaisedUser)
      expectOrder(op);
    ValueNames names;
    for (unsigned i = 0; i < operands.size(); ++i)
      if (operands[i].empty())
        flow.addDropped(names.get(op->getOperand(i)));
    Location location = op->getLoc();
    LogicalResult result = (this->*action)(op, operands, rewriter);
    size_t end = dice.roll(16);
    if (end == 0) {
      // The pattern may have erased the operation.
      if (op->getBlock())
        rewriter.modifyOpInPlace(op, [&] { setTypes(op, dice); });
      return failure();
    }
    if (end == 1 && rewriter.getInsertionBlock())
      rewriter.create(location, "x.illegal", {});
    return result;
  }

  /// Replaces the operation by one with other result types, and often with another name. The new operation
  /// may have to be converted again.
  LogicalResult rebuild(Operation *op, Operands operands, ConversionPatternRewriter &rewriter) const {
    std::string name = op->getName().getStringRef().str();
    size_t choice = getDice(op).roll(16);
    if (choice < 3 && op->getNextNode())
      return rebuildAs("r.fold", op, operands, rewriter);
    return rebuildAs(choice < 12 ? getNextName(name) : name, op, operands, rewriter);
  }

  /// Replaces the operation by one with the same name, up to four times in a row, and then by one with the
  /// next name.
  LogicalResult repeat(Operation *op, Operands operands, ConversionPatternRewriter &rewriter) const {
    auto rounds = op->getAttrOfType<IntegerAttr>("rounds");
    int64_t left = rounds ? rounds.getInt() : static_cast<int64_t>(getDice(op).roll(5));
    std::string name = op->getName().getStringRef().str();
    return rebuildAs(left > 0 ? name : getNextName(name), op, operands, rewriter, left - 1);
  }

  LogicalResult rebuildAs(dosk::StringRef rebuiltName, Operation *op, Operands operands,
                          ConversionPatternRewriter &rewriter, int64_t rounds = 0) const {
    Dice dice = getDice(op);
    if (endsCall(op) && !getOneToOneAdaptorOperands(operands))
      return failure();
    OperationState state(op->getLoc(), rebuiltName);
    state.addSuccessors(op->getSuccessors());
    SmallVector<Attribute, 4> names;
    SmallVector<size_t, 4> resultCounts;
    for (ValueRange range : operands)
      state.addOperands(range);
    for (OpResult result : op->getResults()) {
      SmallVector<Type, 2> types;
      if (!getTypeConverter() || dice.roll(8) == 0)
        for (size_t i = dice.roll(8) ? 1 : dice.roll(3); i > 0; --i)
          types.push_back(makeRandomType(op->getContext(), dice));
      else if (failed(getTypeConverter()->convertType(Value(result), types)))
        return failure();
      auto name = cast<StringAttr>(op->getAttrOfType<ArrayAttr>("names")[result.getResultNumber()]);
      if (types.empty())
        flow.addDropped(name.getValue().str());
      for (size_t i = 0; i < types.size(); ++i)
        names.push_back(rewriter.getStringAttr(ValueNames::getPart(name.getValue().str(), i, types.size())));
      state.addTypes(types);
      resultCounts.push_back(types.size());
    }
    size_t choice = dice.roll(32);
    if (choice < 8) {
      // Inserts directly after the last operand, if that is defined directly before the operation.
      Operation *previous = op->getPrevNode();
      if (previous && !operands.empty() && !operands.back().empty() &&
          operands.back().back().getDefiningOp() == previous)
        rewriter.setInsertionPointAfterValue(operands.back().back());
    } else if (choice == 8 && !flow.isOrderly) {
      // Inserts the new operation at the end of the block, where it may come after its users.
      rewriter.setInsertionPoint(op->getBlock()->getTerminator());
    }
    Operation *rebuilt = rewriter.create(state);
    rebuilt->setAttr("rounds", rewriter.getI64IntegerAttr(rounds));
    rebuilt->setAttr("id", op->getAttr("id"));
    rebuilt->setAttr("names", rewriter.getArrayAttr(names));
    rebuilt->setAttr("counts", countOperands(op, operands));
    if (Attribute value = op->getAttr("value"))
      rebuilt->setAttr("value", value);
    SmallVector<ValueRange, 4> replacements;
    ValueRange rest(rebuilt->getResults());
    for (size_t count : resultCounts) {
      replacements.push_back(rest.take_front(count));
      rest = rest.drop_front(count);
    }
    if (dice.roll(4) == 0) {
      for (OpResult result : op->getResults())
        rewriter.replaceAllUsesWith(result, replacements[result.getResultNumber()]);
      rewriter.eraseOp(op);
    } else if (getOneToOneAdaptorOperands(replacements) && dice.roll(2))
      rewriter.replaceOp(op, rebuilt);
    else
      rewriter.replaceOpWithMultiple(op, replacements);
    return success();
  }

  /// Replaces the results by the operands.
  LogicalResult forward(Operation *op, Operands operands, ConversionPatternRewriter &rewriter) const {
    if (getDice(op).roll(2) && operands[0].size() == 1)
      rewriter.replaceOp(op, operands[0]);
    else
      rewriter.replaceOpWithMultiple(op, operands);
    return success();
  }

  /// Gives the operation its converted operands, without replacing it.
  LogicalResult update(Operation *op, Operands operands, ConversionPatternRewriter &rewriter) const {
    SmallVector<Value, 4> values;
    for (ValueRange range : operands)
      values.append(range.begin(), range.end());
    if (endsCall(op) && !getOneToOneAdaptorOperands(operands))
      return failure();
    Attribute counts = countOperands(op, operands);
    rewriter.modifyOpInPlace(op, [&] {
      op->setOperands(ValueRange(values));
      op->setAttr("counts", counts);
      op->setAttr("done", rewriter.getUnitAttr());
    });
    return success();
  }

  /// Creates a copy of an operand, and replaces all later uses of the operand by the copy.
  LogicalResult copyOperand(Operation *op, Operands operands, ConversionPatternRewriter &rewriter) const {
    if (op->getNumOperands() == 0 || operands[0].empty())
      return failure();
    Value operand = op->getOperand(0);
    Operation *copy = rewriter.create(op->getLoc(), "x.pass", operands[0], operand.getType());
    Dominance dominance;
    rewriter.replaceUsesWithIf(operand, copy->getResult(0), [&](OpOperand &use) {
      return use.getOwner() != copy && dominance.isDefined(copy->getResult(0), use.getOwner());
    });
    return markDone(op, rewriter);
  }

  /// Looks for another operation that uses the first operand of `op`. Moves it up, directly after the
  /// operation that defines the converted operand.
  LogicalResult raiseUser(Operation *op, Operands operands, ConversionPatternRewriter &rewriter) const {
    Operation *producer = findProducer(op, operands);
    if (!producer || operands[0].size() != 1)
      return failure();
    Value operand = op->getOperand(0);
    // From the operand back to `producer`, all definitions must be pending casts. Otherwise, the user would
    // move in front of a cast that stays.
    for (Value value = operand; value.getDefiningOp() != producer;) {
      Operation *cast = value.getDefiningOp();
      if (!cast || !isa<UnrealizedConversionCastOp>(cast) || cast->hasAttr("keep") ||
          cast->getNumOperands() != 1)
        return failure();
      value = cast->getOperand(0);
    }
    for (Operation *user : operand.getUsers())
      if (user != op && user->hasAttr("id") && user->getNumOperands() == 1 && user->getNumRegions() == 0 &&
          user->getNextNode()) {
        rewriter.moveOpAfter(user, producer);
        flow.hasRaisedUser = true;
        return markDone(op, rewriter);
      }
    return failure();
  }

  /// Replaces later uses of an operand by one or two new values, and repeats this with the new values.
  LogicalResult replaceOften(Operation *op, Operands operands, ConversionPatternRewriter &rewriter) const {
    if (op->getNumOperands() == 0 || operands[0].empty())
      return failure();
    Dice dice = getDice(op);
    Value operand = op->getOperand(0);
    SmallVector<Value, 2> values = {operand};
    Dominance dominance;
    std::vector<Operation *> copies;
    for (size_t rounds = 2 + dice.roll(2); rounds > 0; --rounds) {
      SmallVector<Type, 2> types;
      for (size_t parts = 1 + dice.roll(2); parts > 0; --parts)
        types.push_back(makeRandomType(op->getContext(), dice));
      Operation *copy = rewriter.create(op->getLoc(), "x.pass", ValueRange(values), TypeRange(types));
      copies.push_back(copy);
      // `replaceUsesWithIf` replaces one value at a time. If the previous round has made two, this round
      // replaces the original operand again.
      Value replaced = values.size() == 1 ? values[0] : operand;
      rewriter.replaceUsesWithIf(replaced, ValueRange(copy->getResults()), [&](OpOperand &use) {
        return std::find(copies.begin(), copies.end(), use.getOwner()) == copies.end() &&
               dominance.isDefined(copy->getResult(0), use.getOwner());
      });
      values = SmallVector<Value, 2>(copy->getResults().begin(), copy->getResults().end());
    }
    return markDone(op, rewriter);
  }

  /// Replaces the operation that defines an operand by a copy, for all its users.
  LogicalResult copyProducer(Operation *op, Operands operands, ConversionPatternRewriter &rewriter) const {
    Operation *producer = findProducer(op, operands);
    if (!producer)
      return failure();
    rewriter.setInsertionPoint(producer);
    Operation *copy = rewriter.clone(*producer);
    for (OpResult result : producer->getResults()) {
      Value renewed = copy->getResult(result.getResultNumber());
      if (getDice(op).roll(2))
        rewriter.replaceAllUsesWith(result, renewed);
      else
        rewriter.replaceUsesWithIf(result, renewed, [](OpOperand &) { return true; });
    }
    rewriter.eraseOp(producer);
    return markDone(op, rewriter);
  }

  /// If the operand has no other user, replaces the operation that defines it by a copy directly before `op`.
  LogicalResult copyProducerToUser(Operation *op, Operands operands,
                                   ConversionPatternRewriter &rewriter) const {
    Operation *producer = findProducer(op, operands);
    if (!producer || producer->getNumResults() != 1 || !producer->getResult(0).hasOneUse() ||
        op->getNumOperands() != 1 || operands[0].size() != 1)
      return failure();
    Operation *copy = rewriter.clone(*producer);
    rewriter.modifyOpInPlace(op, [&] {
      op->setOperands(copy->getResults());
      op->setAttr("done", rewriter.getUnitAttr());
    });
    rewriter.eraseOp(producer);
    return success();
  }

  /// Moves the operation that defines an operand directly before `op`, if no user is earlier.
  LogicalResult sinkProducer(Operation *op, Operands, ConversionPatternRewriter &rewriter) const {
    Operation *producer = op->getNumOperands() ? op->getOperand(0).getDefiningOp() : nullptr;
    if (!producer || producer->getBlock() != op->getBlock() || producer->hasSuccessors() ||
        !producer->isBeforeInBlock(op))
      return failure();
    for (Operation *user : producer->getUsers()) {
      Operation *holder = op->getBlock()->findAncestorOpInBlock(*user);
      if (!holder || holder->isBeforeInBlock(op))
        return failure();
    }
    rewriter.moveOpBefore(producer, op);
    return markDone(op, rewriter);
  }

  LogicalResult hoist(Operation *op, Operands operands, ConversionPatternRewriter &rewriter) const {
    Operation *place = &op->getBlock()->front();
    Dominance dominance;
    for (ValueRange range : operands)
      for (Value value : range)
        if (!dominance.isDefined(value, place))
          return failure();
    for (Value operand : op->getOperands())
      if (!dominance.isDefined(operand, place))
        return failure();
    rewriter.moveOpBefore(op, place);
    rewriter.setInsertionPoint(op);
    return rebuild(op, operands, rewriter);
  }

  /// Creates an "r.scope" in place of the operation, and moves the operation into its region.
  LogicalResult outline(Operation *op, Operands, ConversionPatternRewriter &rewriter) const {
    // Operations that were already moved into a new scope are not moved again.
    if (!op->use_empty() || op->getParentOp()->getAttr("outlined"))
      return failure();
    OperationState state(op->getLoc(), "r.scope");
    Region *region = state.addRegion();
    rewriter.createBlock(region);
    rewriter.create(op->getLoc(), "x.end", {});
    rewriter.setInsertionPoint(op);
    Operation *scope = rewriter.create(state);
    scope->setAttr("done", rewriter.getUnitAttr());
    scope->setAttr("outlined", rewriter.getUnitAttr());
    rewriter.moveOpBefore(op, &scope->getRegion(0).front().front());
    return markDone(op, rewriter);
  }

  LogicalResult erase(Operation *op, Operands, ConversionPatternRewriter &rewriter) const {
    for (OpResult result : op->getResults())
      flow.addDropped(ValueNames().get(result));
    rewriter.eraseOp(op);
    return success();
  }

  LogicalResult eraseWithProducer(Operation *op, Operands operands,
                                  ConversionPatternRewriter &rewriter) const {
    Operation *producer = op->getNumOperands() ? op->getOperand(0).getDefiningOp() : nullptr;
    if (!producer || producer->getName().getStringRef() != "x.old")
      return failure();
    return success(succeeded(erase(op, operands, rewriter)) &&
                   succeeded(erase(producer, operands, rewriter)));
  }

  // Operations with a region.

  LogicalResult convertRegion(Operation *op, Operands, ConversionPatternRewriter &rewriter) const {
    if (failed(convertTypes(op, rewriter)))
      return failure();
    return markDone(op, rewriter);
  }

  LogicalResult convertTypes(Operation *op, ConversionPatternRewriter &rewriter) const {
    if (!getTypeConverter())
      return failure();
    for (Block &block : op->getRegion(0))
      for (BlockArgument argument : block.getArguments()) {
        SmallVector<Type, 2> types;
        if (succeeded(getTypeConverter()->convertType(argument.getType(), types)) && types.empty())
          flow.addDropped(ValueNames().get(argument));
      }
    return rewriter.convertRegionTypes(&op->getRegion(0), *getTypeConverter());
  }

  /// Replaces each argument of a random block by up to two new arguments, or by another value.
  LogicalResult changeSignature(Operation *op, Operands, ConversionPatternRewriter &rewriter) const {
    Dice dice = getDice(op);
    std::vector<Block *> blocks;
    for (Block &block : op->getRegion(0))
      blocks.push_back(&block);
    Block *block = dice.choose(blocks);
    std::vector<Value> visible;
    for (Operation &other : *op->getBlock())
      if (!isa<UnrealizedConversionCastOp>(&other) && other.isBeforeInBlock(op))
        visible.insert(visible.end(), other.getResults().begin(), other.getResults().end());
    TypeConverter::SignatureConversion conversion(block->getNumArguments());
    for (BlockArgument argument : block->getArguments()) {
      std::string name = ValueNames().get(argument);
      size_t count = dice.roll(3);
      if (!visible.empty() && dice.roll(2)) {
        Value value = dice.choose(visible);
        std::string replacement = ValueNames().get(value);
        if (name.find(':') == name.npos && replacement.find(':') == replacement.npos)
          flow.addReplacement(name, replacement);
        else
          // If a value was split into several, the name of each part contains ":". `flow` can't predict what
          // the users of such a part read later, so it doesn't check them.
          flow.addDropped(name);
        conversion.remapInput(argument.getArgNumber(), value);
        continue;
      }
      if (count == 0)
        flow.addDropped(name);
      SmallVector<Type, 2> types;
      for (; count > 0; --count)
        types.push_back(makeRandomType(op->getContext(), dice));
      conversion.addInputs(argument.getArgNumber(), types);
    }
    SmallVector<Value, 4> old(block->getArguments().begin(), block->getArguments().end());
    rewriter.applySignatureConversion(block, conversion, getTypeConverter());
    for (Value argument : old)
      rewriter.getRemappedValue(argument);
    return markDone(op, rewriter);
  }

  LogicalResult convertNested(Operation *op, Operands, ConversionPatternRewriter &rewriter) const {
    if (failed(rewriter.legalize(&op->getRegion(0))))
      return failure();
    return markDone(op, rewriter);
  }

  /// Moves the body into a new "r.scope". If the body uses no values from outside, the new operation is
  /// inserted directly in the module, otherwise before `op`.
  LogicalResult moveOut(Operation *op, Operands, ConversionPatternRewriter &rewriter) const {
    Region &body = op->getRegion(0);
    bool isClosed = true;
    body.walk([&](Operation *nested) {
      for (Value operand : nested->getOperands())
        isClosed = isClosed && body.isAncestor(operand.getParentRegion());
    });
    if (failed(convertTypes(op, rewriter)))
      return failure();
    Operation *place = op;
    while (isClosed && place->getParentOp()->getParentOp())
      place = place->getParentOp();
    OperationState state(op->getLoc(), "r.scope");
    moveOrCopy(body, *state.addRegion(), op, rewriter);
    rewriter.setInsertionPoint(place);
    Operation *scope = rewriter.create(state);
    scope->setDiscardableAttrs(op->getDiscardableAttrDictionary());
    scope->setAttr("done", rewriter.getUnitAttr());
    rewriter.eraseOp(op);
    return success();
  }

  /// Passes all values that the body uses from outside as arguments of the body.
  LogicalResult capture(Operation *op, Operands, ConversionPatternRewriter &rewriter) const {
    Region &body = op->getRegion(0);
    Dice dice = getDice(op);
    if (!body.front().use_empty() || (dice.roll(2) && failed(convertTypes(op, rewriter))) ||
        (dice.roll(2) && failed(rewriter.legalize(&body))))
      return failure();
    std::map<std::string, Value> captured;
    bool areNamesDistinct = true;
    ValueNames names;
    body.walk([&](Operation *nested) {
      for (Value operand : nested->getOperands())
        if (!body.isAncestor(operand.getParentRegion()))
          areNamesDistinct &= captured.insert({names.get(operand), operand}).first->second == operand;
    });
    // `flow` tells values apart by their names. So this fails if a value from outside is a part of another
    // value, has no name of its own, or has the name of an argument.
    for (auto &[name, value] : captured)
      areNamesDistinct &= name.find_first_of(":,") == name.npos && name != "nothing";
    for (BlockArgument argument : body.getArguments())
      areNamesDistinct &= captured.count(dosk::StringRef(names.get(argument)).split(':').first.str()) == 0;
    if (!areNamesDistinct)
      return failure();
    OperationState state(op->getLoc(), flow.isOrderly ? "r.scope" : "x.hold");
    SmallVector<Value, 4> values;
    for (auto &[name, value] : captured)
      values.push_back(value);
    // Either moves the body out of all scopes, as if it became a function, or leaves it where it is.
    if (dice.roll(2)) {
      rewriter.create(op->getLoc(), "x.call", ValueRange(values));
      Operation *place = op;
      while (place->getParentOp()->getParentOp())
        place = place->getParentOp();
      rewriter.setInsertionPoint(place);
    } else {
      state.addOperands(ValueRange(values));
    }
    rewriter.inlineRegionBefore(body, *state.addRegion(), nullptr);
    Operation *holder = rewriter.create(state);
    holder->setDiscardableAttrs(op->getDiscardableAttrDictionary());
    holder->removeAttr("id");
    holder->setAttr("done", rewriter.getUnitAttr());
    for (auto &[name, value] : captured) {
      Value argument;
      rewriter.modifyOpInPlace(holder, [&] {
        argument = holder->getRegion(0).front().addArgument(value.getType(),
                                                            NameLoc::get(rewriter.getStringAttr(name)));
      });
      rewriter.replaceUsesWithIf(value, argument,
                                 [&](OpOperand &use) { return holder->isProperAncestor(use.getOwner()); });
    }
    rewriter.eraseOp(op);
    return success();
  }

  /// If an operation of the body uses no values from the body, moves it in front of the scope.
  LogicalResult hoistInvariants(Operation *op, Operands, ConversionPatternRewriter &rewriter) const {
    Region &body = op->getRegion(0);
    if (getDice(op).roll(2) && failed(convertTypes(op, rewriter)))
      return failure();
    std::vector<Operation *> nested;
    for (Operation &other : body.front())
      if (!other.hasSuccessors() && other.getNextNode())
        nested.push_back(&other);
    for (Operation *other : nested) {
      bool isInvariant = true;
      other->walk([&](Operation *user) {
        for (Value operand : user->getOperands())
          isInvariant &= other->isAncestor(operand.getParentBlock()->getParentOp()) ||
                         !body.isAncestor(operand.getParentRegion());
      });
      if (isInvariant)
        rewriter.moveOpBefore(other, op);
    }
    return markDone(op, rewriter);
  }

  /// If the scope has a single block, copies its operations in front of the scope. The scope may stay.
  LogicalResult unroll(Operation *op, Operands, ConversionPatternRewriter &rewriter) const {
    Region &body = op->getRegion(0);
    Dice dice = getDice(op);
    if (!body.hasOneBlock() || !body.front().use_empty() ||
        (dice.roll(2) && failed(convertTypes(op, rewriter))) ||
        (dice.roll(2) && failed(rewriter.legalize(&body))))
      return failure();
    IRMapping mapping;
    ValueNames names;
    for (BlockArgument argument : body.getArguments()) {
      Operation *value = rewriter.create(op->getLoc(), "x.value", {}, argument.getType());
      value->setAttr("names", rewriter.getArrayAttr({rewriter.getStringAttr(names.get(argument))}));
      mapping.map(argument, value->getResult(0));
    }
    Operation *end = body.front().getTerminator();
    for (Operation &nested : body.front())
      if (&nested != end)
        rewriter.clone(nested, mapping);
    // If a copied operation has regions, the scope must be erased. If it stayed, its copies could be copied
    // again without end.
    bool isFlat = true;
    for (Operation &nested : body.front())
      isFlat &= nested.getNumRegions() == 0;
    if (isFlat && dice.roll(2))
      return markDone(op, rewriter);
    rewriter.eraseOp(op);
    return success();
  }

  LogicalResult fold(Operation *op, Operands, ConversionPatternRewriter &rewriter) const {
    SmallVector<Value, 4> values;
    rewriter.startOpModification(op);
    if (failed(rewriter.tryFold(op, values)))
      return failure();
    rewriter.replaceOp(op, ValueRange(values));
    return success();
  }

  LogicalResult clone(Operation *op, Operands, ConversionPatternRewriter &rewriter) const {
    Operation *copy = rewriter.clone(*op);
    copy->setAttr("done", rewriter.getUnitAttr());
    rewriter.replaceOp(op, copy);
    return success();
  }

  /// Splits the block with the scope, and moves the blocks of the scope between the two halves.
  LogicalResult flatten(Operation *op, Operands, ConversionPatternRewriter &rewriter) const {
    Block *before = op->getBlock();
    if (before->getParentOp()->getName().getStringRef() != "r.scope")
      return failure();
    Region &region = op->getRegion(0);
    Block *entry = &region.front(), *after = rewriter.splitBlock(before, op);
    std::vector<Operation *> ends;
    for (Block &block : region)
      if (!block.getTerminator()->hasSuccessors())
        ends.push_back(block.getTerminator());
    rewriter.inlineRegionBefore(region, *before->getParent(), after);
    rewriter.setInsertionPointToEnd(before);
    rewriter.create(op->getLoc(), "x.goto", {}, {}, {}, BlockRange(entry));
    for (Operation *end : ends) {
      rewriter.setInsertionPoint(end);
      Operation *branch =
          rewriter.create(end->getLoc(), "x.goto", end->getOperands(), {}, {}, BlockRange(after));
      branch->setAttr("id", end->getAttr("id"));
      if (Attribute counts = end->getAttr("counts"))
        branch->setAttr("counts", counts);
      rewriter.eraseOp(end);
    }
    rewriter.eraseOp(op);
    return success();
  }

  /// Replaces an "r.call" by a new one. Its operands, the arguments of its body and its results get new
  /// types, and each operand may be replaced by several.
  LogicalResult rebuildCall(Operation *op, Operands operands, ConversionPatternRewriter &rewriter) const {
    Region &body = op->getRegion(0);
    if (!getTypeConverter() || !body.hasOneBlock() || body.getNumArguments() != operands.size())
      return failure();
    OperationState state(op->getLoc(), "r.call");
    TypeConverter::SignatureConversion signature(body.getNumArguments());
    for (unsigned i = 0; i < operands.size(); ++i) {
      state.addOperands(operands[i]);
      signature.addInputs(i, SmallVector<Type, 2>(operands[i].getTypes()));
      if (operands[i].empty())
        flow.addDropped(ValueNames().get(body.getArgument(i)));
    }
    for (OpResult result : op->getResults()) {
      Type type = getTypeConverter()->convertType(Value(result));
      if (!type)
        return failure();
      state.addTypes(type);
    }
    moveOrCopy(body, *state.addRegion(), op, rewriter);
    Operation *rebuilt = rewriter.create(state);
    rebuilt->setDiscardableAttrs(op->getDiscardableAttrDictionary());
    rebuilt->setAttr("counts", countOperands(op, operands));
    rebuilt->setAttr("done", rewriter.getUnitAttr());
    rewriter.applySignatureConversion(&rebuilt->getRegion(0).front(), signature, getTypeConverter());
    rewriter.replaceOp(op, rebuilt);
    return success();
  }

  LogicalResult inlineCall(Operation *op, Operands operands, ConversionPatternRewriter &rewriter) const {
    Block *body = &op->getRegion(0).front();
    SmallVector<Value, 4> arguments, results;
    for (ValueRange range : operands) {
      if (range.size() != 1)
        return failure();
      arguments.push_back(range[0]);
    }
    Operation *end = body->getTerminator();
    if (getDice(op).roll(2)) {
      rewriter.inlineBlockBefore(body, op, ValueRange(arguments));
    } else {
      Block *before = op->getBlock(), *after = rewriter.splitBlock(before, op);
      rewriter.mergeBlocks(body, before, ValueRange(arguments));
      rewriter.mergeBlocks(after, before);
    }
    rewriter.setInsertionPoint(end);
    if (failed(rewriter.getRemappedValues(end->getOperands(), results)))
      return failure();
    rewriter.eraseOp(end);
    rewriter.replaceOp(op, ValueRange(results));
    return success();
  }

private:
  Dice getDice(Operation *op) const {
    auto id = op->getAttrOfType<IntegerAttr>("id");
    return Dice(seed * 1000 + static_cast<uint64_t>(id ? id.getInt() : 999));
  }

  /// Returns the operation that defines the first converted operand. Returns null if patterns can't simply
  /// copy it.
  static Operation *findProducer(Operation *op, Operands operands) {
    Operation *producer = operands.empty() || operands[0].empty() ? nullptr : operands[0][0].getDefiningOp();
    bool isSimple = producer && producer != op && producer->hasAttr("names") && !producer->hasSuccessors();
    return isSimple ? producer : nullptr;
  }

  /// Moves or copies the blocks of `body` to `region`. Either way, the pattern then erases `op`.
  void moveOrCopy(Region &body, Region &region, Operation *op, ConversionPatternRewriter &rewriter) const {
    if (getDice(op).roll(2))
      rewriter.inlineRegionBefore(body, region, nullptr);
    else
      rewriter.cloneRegionBefore(body, region, nullptr);
  }

  static LogicalResult markDone(Operation *op, ConversionPatternRewriter &rewriter) {
    rewriter.modifyOpInPlace(op, [&] { op->setAttr("done", rewriter.getUnitAttr()); });
    return success();
  }

  /// Whether the operation is the terminator in the body of an "r.call". It must have one operand for each
  /// result of the "r.call".
  static bool endsCall(Operation *op) {
    return op->getParentOp()->getName().getStringRef() == "r.call" && !op->getNextNode();
  }

  static void setTypes(Operation *op, Dice &dice) {
    for (OpResult result : op->getResults())
      result.setType(makeRandomType(op->getContext(), dice));
    for (Region &region : op->getRegions())
      for (BlockArgument argument : region.getArguments())
        argument.setType(makeRandomType(op->getContext(), dice));
  }

  /// Returns how many operands there are now for each operand of the original operation.
  static ArrayAttr countOperands(Operation *op, Operands operands) {
    Builder builder(op);
    SmallVector<Attribute, 4> counts;
    auto previous = op->getAttrOfType<ArrayAttr>("counts");
    size_t next = 0;
    for (size_t i = 0; i < (previous ? previous.size() : operands.size()); ++i) {
      int64_t count = 0;
      for (int64_t part = previous ? cast<IntegerAttr>(previous[i]).getInt() : 1; part > 0; --part)
        count += static_cast<int64_t>(operands[next++].size());
      counts.push_back(builder.getI64IntegerAttr(count));
    }
    return builder.getArrayAttr(counts);
  }

  Action action;
  uint64_t seed;
  DataFlow &flow;
};

struct Choice {
  const char *root;
  RandomPattern::Action action;
};

}  // namespace

void addRandomPatterns(RewritePatternSet &patterns, ArrayRef<const TypeConverter *> converters,
                       DataFlow &flow, Dice &dice, bool isSecond) {
  using P = RandomPattern;
  static const std::vector<Choice> choices = {
      {"x.old", &P::rebuild},
      {"x.old", &P::rebuild},
      {"x.old", &P::update},
      {"x.old", &P::copyOperand},
      {"x.old", &P::sinkProducer},
      {"x.old", &P::hoist},
      {"x.old", &P::outline},
      {"x.old", &P::erase},
      {"x.old", &P::repeat},
      {"x.old", &P::eraseWithProducer},
      {"x.copy", &P::forward},
      {"x.copy", &P::forward},
      {"x.copy", &P::forward},
      {"x.br", &P::rebuild},
      {"x.br", &P::rebuild},
      {"x.br", &P::update},
      {"x.br", &P::update},
      {"x.br", &P::update},
      {"x.br", &P::update},
      {"r.scope", &P::convertRegion},
      {"r.scope", &P::flatten},
      {"r.scope", &P::changeSignature},
      {"r.scope", &P::convertNested},
      {"r.scope", &P::clone},
      {"r.call", &P::inlineCall},
      {"r.call", &P::inlineCall},
      {"r.call", &P::inlineCall},
      {"r.call", &P::rebuildCall},
      {"r.call", &P::rebuildCall},
      {"r.graph", &P::convertRegion},
      {"r.graph", &P::clone},
      {"r.graph", &P::convertNested},
      {"x.old", &P::copyProducer},
      {"x.old", &P::copyProducerToUser},
      {"r.scope", &P::moveOut},
      {"x.hold", &P::convertRegion},
      {"x.hold", &P::changeSignature},
      {"x.hold", &P::convertNested},
      {"x.hold", &P::moveOut},
      {"x.old", &P::replaceOften},
      {"r.scope", &P::capture},
      {"r.scope", &P::unroll},
      {"r.scope", &P::hoistInvariants},
      {"r.scope", &P::hoistInvariants},
      {"x.hold", &P::capture},
      {"x.hold", &P::unroll},
      {"r.fold", &P::rebuild},
      {"r.fold", &P::rebuild},
      {"r.fold", &P::update},
      {"r.fold", &P::repeat},
      {"r.fold", &P::copyOperand},
      {"r.fold", &P::copyProducer},
      {"r.fold", &P::copyProducerToUser},
      {"r.fold", &P::fold},
      {"r.constant", &P::rebuild},
      {"r.constant", &P::update},
      {"x.old", &P::raiseUser},
  };
  PYXOContext *context = patterns.getContext();
  for (const Choice &choice : choices) {
    PatternBenefit benefit = static_cast<unsigned short>(1 + dice.roll(3));
    uint64_t seed = dice.roll(1u << 30);
    size_t converter = dice.roll(converters.size() + 1);
    if (dice.roll(6) == 0)
      continue;
    std::string root = isSecond ? getNextName(choice.root) : choice.root;
    if (converter == converters.size())
      patterns.add(std::make_unique<P>(root, benefit, choice.action, seed, flow, context));
    else
      patterns.add(
          std::make_unique<P>(*converters[converter], root, benefit, choice.action, seed, flow, context));
  }
}

}  // namespace pyxo::tests
