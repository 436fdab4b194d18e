#include "pyxo/rewrite/ConversionPattern.h"

#include <utility>

#include "pyxo/rewrite/ConversionDriver.h"

namespace pyxo {

using dosk::ArrayRef;
using dosk::failure;
using dosk::LogicalResult;
using dosk::SmallVector;
using dosk::success;

// The primitives.

void ConversionPatternRewriter::announceModified(Operation *op) {
  if (driver.casts.isCast(op))
    return;
  if (Listener *rewriteListener = getRewriteListener())
    rewriteListener->notifyOperationModified(op);
}

void ConversionPatternRewriter::startOpModification(Operation *op) { driver.log.save(op); }

void ConversionPatternRewriter::finalizeOpModification(Operation *op) {
  driver.log.addModified(op);
  announceModified(op);
}

void ConversionPatternRewriter::replaceUse(OpOperand &use, Value value) {
  Operation *user = use.getOwner();
  Value replacement =
      driver.casts.makeOldValue(use.get(), ValueRange(value), converter, {user->getBlock(), user});
  driver.log.setOperand(use, replacement);
  announceModified(user);
}

void ConversionPatternRewriter::moveRest(Operation *first, Block *destination, Operation *before) {
  if (!first)
    return;
  Block *source = first->getBlock();
  Operation *last = &source->back();
  driver.moveRest(first, destination, before);
  driver.log.addMoved(first, last, source);
}

Block *ConversionPatternRewriter::splitBlock(Block *block, Operation *before) {
  InsertionGuard guard(*this);
  Block *rest = createBlock(block->getParent(), block->getNextNode());
  moveRest(before, rest, nullptr);
  return rest;
}

void ConversionPatternRewriter::inlineBlockBefore(Block *source, Block *destination, Operation *before,
                                                  ValueRange values) {
  for (unsigned i = 0; i < std::min<size_t>(source->getNumArguments(), values.size()); ++i)
    replaceAllUsesWith(source->getArgument(i), values[i]);
  moveRest(source->empty() ? nullptr : &source->front(), destination, before);
  // Nothing is left to move.
  PatternRewriter::inlineBlockBefore(source, destination, before);
}

static SmallVector<OpOperand *, 4> getUses(Value value) {
  SmallVector<OpOperand *, 4> uses;
  for (OpOperand &use : value.getUses())
    uses.push_back(&use);
  return uses;
}

void ConversionPatternRewriter::replaceUses(ArrayRef<OpOperand *> uses, Value from, ValueRange to,
                                            const TypeConverter *usedConverter, InsertPoint place) {
  if (uses.empty())
    return;
  Value replacement = driver.casts.makeOldValue(from, to, usedConverter, place);
  if (replacement.use_empty())
    driver.log.setOperands(uses, from, replacement);
  else
    for (OpOperand *use : uses)
      driver.log.setOperand(*use, replacement);
  for (OpOperand *use : uses)
    announceModified(use->getOwner());
}

void ConversionPatternRewriter::eraseOp(Operation *op) {
  if (driver.log.isErased(op))
    return;
  if (driver.isRoot(op)) {
    driver.log.addRefused();
    return;
  }
  leaveOperation(op);
  if (Listener *rewriteListener = getRewriteListener())
    rewriteListener->notifyOperationErased(op);
  InsertPoint place(op->getBlock(), op->getNextNode());
  driver.log.erase(op);
  if (place.isSet())
    for (OpResult result : op->getResults())
      replaceUses(getUses(result), result, {}, converter, place);
}

void ConversionPatternRewriter::eraseBlock(Block *block) {
  leaveBlock(block);

  driver.log.erase(block);
  // No place is sure to come before all users.
  auto replaceRemaining = [&](Value value) {
    for (OpOperand *use : getUses(value))
      replaceUses(use, value, {}, converter, {use->getOwner()->getBlock(), use->getOwner()});
  };
  for (BlockArgument argument : block->getArguments())
    replaceRemaining(argument);
  for (Operation &op : *block)
    for (OpResult result : op.getResults())
      replaceRemaining(result);
}

// One value in place of another or several.

/// Right behind the value.
static OpBuilder::InsertPoint getPlaceOf(Value value) {
  if (Operation *definition = value.getDefiningOp())
    return {definition->getBlock(), definition->getNextNode()};
  Block *block = value.getParentBlock();
  return {block, block->empty() ? nullptr : &block->front()};
}

void ConversionPatternRewriter::replaceOpWithMultiple(Operation *op, ArrayRef<ValueRange> values) {
  if (Listener *rewriteListener = getRewriteListener()) {
    SmallVector<Value, 4> all;
    for (ValueRange range : values)
      all.append(range.begin(), range.end());
    rewriteListener->notifyOperationReplaced(op, ValueRange(all));
  }
  for (unsigned i = 0; i < std::min<size_t>(op->getNumResults(), values.size()); ++i)
    replaceUses(getUses(op->getResult(i)), op->getResult(i), values[i], converter,
                getPlaceOf(op->getResult(i)));
  eraseOp(op);
}

void ConversionPatternRewriter::replaceAllUsesWith(Value from, ValueRange to) {
  replaceUsesWithIf(from, to, [](OpOperand &) { return true; });
}

void ConversionPatternRewriter::replaceUsesWithIf(Value from, ValueRange to,
                                                  dosk::function_ref<bool(OpOperand &)> shouldReplace,
                                                  bool *allReplaced) {
  bool all = true;
  SmallVector<OpOperand *, 4> chosen;
  for (OpOperand &use : from.getUses()) {
    // Whoever was converted with the value keeps it: the new ones may come too late.
    if (driver.casts.isCast(use.getOwner()))
      continue;
    if (shouldReplace(use))
      chosen.push_back(&use);
    else
      all = false;
  }
  replaceUses(chosen, from, to, converter, getPlaceOf(from));
  if (allReplaced)
    *allReplaced = all;
}

// Signatures.

Block *ConversionPatternRewriter::applySignatureConversion(Block *block,
                                                           TypeConverter::SignatureConversion &conversion,
                                                           const TypeConverter *signatureConverter) {
  InsertionGuard guard(*this);
  ArrayRef<Type> types = conversion.getConvertedTypes();
  SmallVector<Location, 4> locations(types.size(), getUnknownLoc());
  for (unsigned i = 0; i < std::min(block->getNumArguments(), conversion.getNumArguments()); ++i) {
    const auto &argument = conversion.getArgument(i);
    for (unsigned input = 0; input < argument.inputCount; ++input)
      locations[argument.firstInput + input] = block->getArgument(i).getLoc();
  }
  Block *converted = createBlock(block->getParent(), block, TypeRange(types), locations);
  moveRest(block->empty() ? nullptr : &block->front(), converted, nullptr);
  while (!block->use_empty())
    driver.log.setSuccessor(*block->getUses().begin(), converted);

  for (unsigned i = 0; i < std::min(block->getNumArguments(), conversion.getNumArguments()); ++i) {
    const auto &argument = conversion.getArgument(i);
    ValueRange inputs(converted->getArguments());
    ValueRange values = argument.replacements.empty() ? inputs.slice(argument.firstInput, argument.inputCount)
                                                      : ValueRange(argument.replacements);
    replaceUses(getUses(block->getArgument(i)), block->getArgument(i), values, signatureConverter,
                getPlaceOf(block->getArgument(i)));
  }
  // It also says what becomes of arguments that nothing replaces.
  const TypeConverter *saved = std::exchange(converter, signatureConverter);
  eraseBlock(block);
  converter = saved;
  return converted;
}

/// Whether each argument becomes one of the same type.
static bool changesNothing(const TypeConverter::SignatureConversion &conversion, Block *block) {
  for (unsigned i = 0; i < conversion.getNumArguments(); ++i)
    if (conversion.getArgument(i).inputCount != 1 || conversion.getArgument(i).firstInput != i)
      return false;
  return TypeRange(conversion.getConvertedTypes()) == block->getArgumentTypes();
}

LogicalResult ConversionPatternRewriter::convertRegionTypes(
    Region *region, const TypeConverter &regionConverter,
    TypeConverter::SignatureConversion *entryConversion) {
  std::vector<std::pair<Block *, TypeConverter::SignatureConversion>> conversions;
  for (Block &block : *region) {
    if (entryConversion && block.isEntryBlock()) {
      conversions.push_back({&block, *entryConversion});
      continue;
    }
    TypeConverter::SignatureConversion conversion(block.getNumArguments());
    if (failed(regionConverter.convertSignatureArgs(block.getArgumentTypes(), conversion)))
      return failure();
    conversions.push_back({&block, conversion});
  }
  for (auto &[block, conversion] : conversions)
    if (!changesNothing(conversion, block))
      applySignatureConversion(block, conversion, &regionConverter);
  return success();
}

// What has become of values.

LogicalResult ConversionPatternRewriter::getConvertedValues(Operation *user, Value value,
                                                            const TypeConverter *usedConverter,
                                                            dosk::SmallVectorImpl<Value> &results) {
  return driver.casts.convert(user, value, usedConverter, results);
}

Value ConversionPatternRewriter::getRemappedValue(Value value) {
  SmallVector<Value, 1> values;
  return succeeded(getRemappedValues(value, values)) ? values.front() : Value();
}

LogicalResult ConversionPatternRewriter::getRemappedValues(ValueRange values,
                                                           dosk::SmallVectorImpl<Value> &results) {
  for (Value value : values) {
    SmallVector<Value, 1> converted;
    Operation *user = getInsertionOperation();
    if (!user && value && value.getParentBlock() && !value.getParentBlock()->empty())
      user = &value.getParentBlock()->back();
    if (!user || failed(driver.casts.convert(user, value, converter, converted)) || converted.size() != 1)
      return failure();
    results.push_back(converted.front());
  }
  return success();
}

LogicalResult ConversionPatternRewriter::legalize(Region *region) {
  InsertionGuard guard(*this);
  const TypeConverter *saved = converter;
  LogicalResult result = driver.legalize(region);
  converter = saved;
  return result;
}

// Patterns.

LogicalResult ConversionPattern::matchAndRewrite(Operation *op, PatternRewriter &rewriter) const {
  auto &conversion = static_cast<ConversionPatternRewriter &>(rewriter);
  conversion.converter = typeConverter;
  SmallVector<Value, 4> values;
  SmallVector<size_t, 4> ends;
  for (Value operand : op->getOperands()) {
    if (failed(conversion.getConvertedValues(op, operand, typeConverter, values)))
      return failure();
    ends.push_back(values.size());
  }
  SmallVector<ValueRange, 4> operands;
  size_t start = 0;
  for (size_t end : ends) {
    operands.push_back(ValueRange(values).slice(start, end - start));
    start = end;
  }
  return matchAndRewrite(op, ArrayRef<ValueRange>(operands), conversion);
}

LogicalResult ConversionPattern::matchAndRewrite(Operation *, ArrayRef<Value>,
                                                 ConversionPatternRewriter &) const {
  return failure();
}

LogicalResult ConversionPattern::matchAndRewrite(Operation *op, ArrayRef<ValueRange> operands,
                                                 ConversionPatternRewriter &rewriter) const {
  return dispatchTo1To1(op, operands, rewriter,
                        [&](ArrayRef<Value> values) { return matchAndRewrite(op, values, rewriter); });
}

std::optional<SmallVector<Value, 4>> ConversionPattern::getOneToOneAdaptorOperands(
    ArrayRef<ValueRange> operands) {
  SmallVector<Value, 4> values;
  for (ValueRange range : operands) {
    if (range.size() != 1)
      return std::nullopt;
    values.push_back(range.front());
  }
  return values;
}

LogicalResult ConversionPattern::dispatchTo1To1(
    Operation *op, ArrayRef<ValueRange> operands, ConversionPatternRewriter &rewriter,
    dosk::function_ref<LogicalResult(ArrayRef<Value>)> oneToOne) const {
  if (std::optional<SmallVector<Value, 4>> values = getOneToOneAdaptorOperands(operands))
    return oneToOne(*values);
  return rewriter.notifyMatchFailure(op, [&](Diagnostic &reason) {
    reason << "pattern '" << getDebugName() << "' does not support 1:N conversion";
  });
}

}  // namespace pyxo
