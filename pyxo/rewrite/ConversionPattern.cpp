/*
 * Carries out the changes that conversion patterns request, so that the driver's log can undo them
 * and pending casts can bridge old and new types. A pattern is entered through
 * `ConversionPattern::matchAndRewrite`, which converts the operands and then calls the overload
 * that the pattern overrides. Replacements that also remove the old value pass through
 * `retireValue`, which records the new value in the log before the erasure. The member `converter`
 * is shared state: it selects the type converter for casts, so a function that changes it for a
 * while must restore it.
 */
#include "pyxo/rewrite/ConversionPattern.h"

#include <algorithm>
#include <utility>

#include "dosk/Process.h"
#include "pyxo/rewrite/ConversionDriver.h"

namespace pyxo {

using detail::PendingCasts;
using dosk::ArrayRef;
using dosk::failure;
using dosk::LogicalResult;
using dosk::SmallVector;
using dosk::success;

// Must be called before the operation changes, because the log saves the state to which an undo
// returns. `finalizeOpModification` is the counterpart after the change.
void ConversionPatternRewriter::startOpModification(Operation *op) {
  driver.pendingCasts.holdOperands(op);
  driver.log.save(op);
}

void ConversionPatternRewriter::finalizeOpModification(Operation *op) {
  // Recorded as modified, the operation becomes a product of the current step, and so must become
  // legal too.
  driver.log.addModified(op);
  if (!driver.pendingCasts.isPendingCast(op))
    PatternRewriter::finalizeOpModification(op);
}

Operation *ConversionPatternRewriter::insert(Operation *op) {
  if (getInsertionBlock() || !getInsertionOperation())
    return PatternRewriter::insert(op);
  // The insertion point is beside an operation that is in no block, such as the module. Nothing can be
  // inserted there, so the conversion will undo the pattern.
  driver.log.addInserted(op, InsertPoint());
  // The pattern gets its operation back as usual and can run to its end. The driver acts on this
  // mark afterwards, as it does after `refuseIf`.
  driver.log.addRefused();
  return op;
}

// A pending cast is copied by `PendingCasts` alone. For other operations, the walk must follow the
// cloning, because it visits the originals and needs the filled `mapping` to find their copies.
Operation *ConversionPatternRewriter::clone(Operation &op, IRMapping &mapping) {
  if (driver.pendingCasts.isPendingCast(&op))
    return driver.pendingCasts.clone(&op, mapping, saveInsertionPoint());
  PendingCasts::Placement placement(driver.pendingCasts);
  Operation *copy = PatternRewriter::clone(op, mapping);
  op.walk([&](Operation *nested) { driver.pendingCasts.completeCopy(nested, mapping); });
  return copy;
}

void ConversionPatternRewriter::cloneRegionBefore(Region &region, Region &destination, Block *before,
                                                  IRMapping &mapping) {
  PendingCasts::Placement placement(driver.pendingCasts);
  PatternRewriter::cloneRegionBefore(region, destination, before, mapping);
  region.walk([&](Operation *nested) { driver.pendingCasts.completeCopy(nested, mapping); });
}

void ConversionPatternRewriter::inlineBlockBefore(Block *source, Block *destination, Operation *before,
                                                  ValueRange values) {
  PendingCasts::Placement placement(driver.pendingCasts);
  // Arguments without a value are left alone: with three arguments and two values, only arguments
  // 0 and 1 are retired.
  for (unsigned i = 0; i < std::min<size_t>(source->getNumArguments(), values.size()); ++i)
    retireValue(source->getArgument(i), values[i]);
  PatternRewriter::inlineBlockBefore(source, destination, before);
  // The users of the arguments have moved, and may now come before the pending casts that replace the
  // arguments.
  placement.unlinkAll();
}

// Erasing an operation twice is harmless, as the second call returns at once. A refused erasure
// leaves the operation in place, but marks the log so that the pattern is undone.
void ConversionPatternRewriter::eraseOp(Operation *op) {
  if (driver.log.isErased(op) || driver.refusesToErase(op))
    return;
  leaveOperation(op);
  // A pending cast is not erased, but taken out of its block. If it stayed there, a pattern that erases
  // operations until the block is empty would never end.
  if (driver.pendingCasts.isPendingCast(op))
    return driver.pendingCasts.takeOut(op);
  // The listener is told while the operation is still in its block. It hears nothing about pending
  // casts, which have been dealt with above.
  if (Listener *rewriteListener = getRewriteListener())
    rewriteListener->notifyOperationErased(op);
  PendingCasts::Placement placement(driver.pendingCasts);
  driver.pendingCasts.takeOut(op);
  driver.log.erase(op);
  // The log keeps the erased operation, so its results can still be read. Results that still have
  // uses are replaced by an empty range. After `replaceResults`, these are at most the results for
  // which no value was given.
  for (OpResult result : op->getResults())
    replaceAllUsesWith(result, ValueRange());
}

void ConversionPatternRewriter::eraseBlock(Block *block) {
  if (driver.refusesToErase(block))
    return;
  leaveBlock(block);
  PendingCasts::Placement placement(driver.pendingCasts);
  // The iterator advances before the call, because `takeOut` removes a pending cast from the
  // block.
  for (auto op = block->begin(); op != block->end();)
    driver.pendingCasts.takeOut(&*op++);
  // Gathered after the pending casts have left, so that their results are not included, and before
  // the erasure, while the block still lists its operations.
  std::vector<Value> values(block->getArguments().begin(), block->getArguments().end());
  for (Operation &op : *block)
    values.insert(values.end(), op.getResults().begin(), op.getResults().end());
  driver.log.erase(block);
  for (Value value : values)
    replaceAllUsesWith(value, ValueRange());
}

// Sends one notification for each entry, so an operation with two operands in `uses` is announced
// twice.
void ConversionPatternRewriter::announceModified(ArrayRef<OpOperand *> uses) {
  if (Listener *rewriteListener = getRewriteListener())
    for (OpOperand *use : uses)
      if (!driver.pendingCasts.isPendingCast(use->getOwner()))
        rewriteListener->notifyOperationModified(use->getOwner());
}

// `replaceUses` makes the change and also sets `replacement`, the single value that `retireValue`
// then records for `from`. The current `converter` applies to any casts this needs.
Value ConversionPatternRewriter::replaceValue(Value from, ValueRange to) {
  Value replacement;
  announceModified(driver.pendingCasts.replaceUses(from, to, converter, replacement));
  return replacement;
}

void ConversionPatternRewriter::retireValue(Value from, ValueRange to) {
  // If the old value has no uses, records the new value directly: nothing would use a pending cast.
  bool isPlain = from.use_empty() && to.size() == 1 && to[0];
  // The log takes one value for each old value. No values, several values or a null value
  // therefore go through `replaceValue`, even if `from` has no uses.
  driver.log.setReplacement(from, isPlain ? driver.log.getLatest(to[0]) : replaceValue(from, to));
}

// The results must be retired before the erasure, since `eraseOp` replaces the uses that remain by
// nothing. With three results and two values, this happens to result 2.
void ConversionPatternRewriter::replaceResults(Operation *op, ArrayRef<ValueRange> values) {
  for (unsigned i = 0; i < std::min<size_t>(op->getNumResults(), values.size()); ++i)
    retireValue(op->getResult(i), values[i]);
  eraseOp(op);
}

/// Returns a range of length one for each value.
static SmallVector<ValueRange, 4> takeApart(ValueRange values) {
  SmallVector<ValueRange, 4> single;
  for (size_t i = 0; i < values.size(); ++i)
    single.push_back(values.slice(i, 1));
  return single;
}

void ConversionPatternRewriter::replaceOp(Operation *op, ValueRange values) {
  replaceOpWithMultiple(op, takeApart(values));
}

void ConversionPatternRewriter::replaceOp(Operation *op, Operation *replacement) {
  if (Listener *rewriteListener = getRewriteListener())
    rewriteListener->notifyOperationReplaced(op, replacement);
  replaceResults(op, takeApart(replacement->getResults()));
}

void ConversionPatternRewriter::replaceOpWithMultiple(Operation *op, ArrayRef<ValueRange> values) {
  if (Listener *rewriteListener = getRewriteListener()) {
    // The listener takes one flat range, so the borders between results are lost: {a} and {b, c}
    // become a, b, c.
    SmallVector<Value, 4> all;
    for (ValueRange range : values)
      all.append(range.begin(), range.end());
    rewriteListener->notifyOperationReplaced(op, ValueRange(all));
  }
  replaceResults(op, values);
}

// Does not record a replacement in the log itself, unlike `retireValue`. An empty `to` is allowed,
// and the erasing functions rely on it.
void ConversionPatternRewriter::replaceAllUsesWith(Value from, ValueRange to) {
  if (!from.use_empty() && !(to.size() == 1 && to[0] == from))
    replaceValue(from, to);
}

void ConversionPatternRewriter::replaceUsesWithIf(Value from, ValueRange to,
                                                  dosk::function_ref<bool(OpOperand &)> shouldReplace,
                                                  bool *allReplaced) {
  bool replacesAll;
  announceModified(driver.pendingCasts.replaceUsesWithIf(from, to, converter, shouldReplace, replacesAll));
  if (allReplaced)
    *allReplaced = replacesAll;
}

// Puts a new block with the converted arguments before the old one, moves the operations and the
// predecessors over to it, and then erases the emptied old block. The caller must go on with the
// returned block.
Block *ConversionPatternRewriter::applySignatureConversion(Block *block,
                                                           TypeConverter::SignatureConversion &conversion,
                                                           const TypeConverter *signatureConverter) {
  InsertionGuard guard(*this);
  ArrayRef<Type> types = conversion.getConvertedTypes();
  SmallVector<Location, 4> locations(types.size(), getUnknownLoc());
  // Each new argument gets the location of the old one it comes from. If argument 0 becomes inputs
  // 0 and 1, and argument 1 becomes input 2, inputs 0 and 1 share the location of argument 0. New
  // arguments without an origin keep the unknown location.
  for (unsigned i = 0; i < std::min(block->getNumArguments(), conversion.getNumArguments()); ++i) {
    const auto &argument = conversion.getArgument(i);
    for (unsigned input = 0; input < argument.inputCount; ++input)
      locations[argument.firstInput + input] = block->getArgument(i).getLoc();
  }
  Block *converted = createBlock(block->getParent(), block, TypeRange(types), locations);
  moveRestBefore(block->empty() ? nullptr : &block->front(), converted, nullptr);
  while (!block->use_empty())
    driver.log.setSuccessor(*block->getUses().begin(), converted);

  // `signatureConverter` makes the casts between the old and the new arguments.
  const TypeConverter *saved = std::exchange(converter, signatureConverter);
  for (unsigned i = 0; i < std::min(block->getNumArguments(), conversion.getNumArguments()); ++i) {
    const auto &argument = conversion.getArgument(i);
    ValueRange inputs(converted->getArguments());
    // Explicit replacements take precedence over the new arguments. An argument with neither gets
    // an empty range, which means that it is dropped.
    ValueRange values = argument.replacements.empty() ? inputs.slice(argument.firstInput, argument.inputCount)
                                                      : ValueRange(argument.replacements);
    retireValue(block->getArgument(i), values);
  }
  eraseBlock(block);
  converter = saved;
  return converted;
}

// Comparing types is not enough: swapping two arguments of the same type leaves the types equal,
// but argument 0 then has `firstInput` 1.
static bool changesNothing(const TypeConverter::SignatureConversion &conversion, Block *block) {
  for (unsigned i = 0; i < conversion.getNumArguments(); ++i)
    if (conversion.getArgument(i).inputCount != 1 || conversion.getArgument(i).firstInput != i)
      return false;
  return TypeRange(conversion.getConvertedTypes()) == block->getArgumentTypes();
}

LogicalResult ConversionPatternRewriter::convertRegionTypes(
    Region *region, const TypeConverter &regionConverter,
    TypeConverter::SignatureConversion *entryConversion) {
  // All signatures are computed before the first block changes. A failure thus leaves the region
  // as it was, and the loop over the blocks never meets the blocks that the second loop creates.
  std::vector<std::pair<Block *, TypeConverter::SignatureConversion>> conversions;
  for (Block &block : *region) {
    if (entryConversion && block.isEntryBlock()) {
      conversions.push_back({&block, *entryConversion});
      continue;
    }
    TypeConverter::SignatureConversion conversion(block.getNumArguments());
    if (failed(regionConverter.convertSignatureArgs(block.getArguments(), conversion)))
      return failure();
    conversions.push_back({&block, conversion});
  }
  for (auto &[block, conversion] : conversions)
    if (!changesNothing(conversion, block))
      applySignatureConversion(block, conversion, &regionConverter);
  return success();
}

// Returns null if the value can't be converted, or if it converts to no value or to several.
Value ConversionPatternRewriter::getRemappedValue(Value value) {
  SmallVector<Value, 1> values;
  return succeeded(getRemappedValues(value, values)) ? values.front() : Value();
}

// On failure, `results` keeps the values that were converted before the failing one.
LogicalResult ConversionPatternRewriter::getRemappedValues(ValueRange values,
                                                           dosk::SmallVectorImpl<Value> &results) {
  for (Value value : values) {
    SmallVector<Value, 1> converted;
    if (failed(driver.pendingCasts.convert(value, converter, saveInsertionPoint(), converted)) ||
        converted.size() != 1)
      return failure();
    results.push_back(converted.front());
  }
  return success();
}

LogicalResult ConversionPatternRewriter::legalize(Region *region) {
  InsertionGuard guard(*this);
  // Patterns applied inside the region use this same rewriter and set `converter` to their own.
  // The calling pattern needs its converter back for the rest of its changes.
  const TypeConverter *saved = converter;
  LogicalResult result = driver.legalize(region);
  converter = saved;
  return result;
}

LogicalResult ConversionPattern::matchAndRewrite(Operation *op, PatternRewriter &rewriter) const {
  auto *conversion = dynamic_cast<ConversionPatternRewriter *>(&rewriter);
  if (!conversion)
    dosk::report_fatal_error("conversion pattern '" + getDebugName().str() +
                             "' is applied by a driver that is no dialect conversion");
  conversion->converter = typeConverter;
  PendingCasts &casts = conversion->driver.pendingCasts;
  SmallVector<Value, 4> values;
  SmallVector<size_t, 4> ends;
  for (Value operand : op->getOperands()) {
    if (failed(casts.convert(operand, typeConverter, rewriter.saveInsertionPoint(), values)))
      return rewriter.notifyMatchFailure(op, [&](Diagnostic &reason) {
        // `ends` has one entry for each operand converted so far, so its size is the index of the
        // failing one: 2 for the third operand.
        reason << "pattern '" << getDebugName() << "' can't convert operand #" << ends.size();
        if (operand)
          reason << " of type " << operand.getType();
      });
    ends.push_back(values.size());
  }
  // The ranges refer to `values`, so they are made only when it no longer grows. If operand 0
  // became one value and operand 1 two, `ends` is {1, 3}, and the ranges cover values 0 to 0 and 1
  // to 2.
  SmallVector<ValueRange, 4> operands;
  size_t start = 0;
  for (size_t end : ends) {
    operands.push_back(ValueRange(values).slice(start, end - start));
    start = end;
  }
  return matchAndRewrite(op, ArrayRef<ValueRange>(operands), *conversion);
}

LogicalResult ConversionPattern::matchAndRewrite(Operation *op, ArrayRef<Value>,
                                                 ConversionPatternRewriter &rewriter) const {
  return rewriter.notifyMatchFailure(op, "the pattern doesn't override 'matchAndRewrite'");
}

// The default for patterns that expect one value for each operand: it forwards to the overload
// with plain values, or fails to match.
LogicalResult ConversionPattern::matchAndRewrite(Operation *op, ArrayRef<ValueRange> operands,
                                                 ConversionPatternRewriter &rewriter) const {
  return dispatchTo1To1(op, operands, rewriter,
                        [&](ArrayRef<Value> values) { return matchAndRewrite(op, values, rewriter); });
}

// Without operands, the result is an empty list and not `nullopt`, so such operations still match.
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
  // `values` lives only until `oneToOne` returns, so the callback must not keep the array it
  // receives.
  if (std::optional<SmallVector<Value, 4>> values = getOneToOneAdaptorOperands(operands))
    return oneToOne(*values);
  return rewriter.notifyMatchFailure(op, [&](Diagnostic &reason) {
    reason << "pattern '" << getDebugName() << "' does not support 1:N conversion";
  });
}

}  // namespace pyxo
