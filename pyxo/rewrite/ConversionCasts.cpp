#include "pyxo/rewrite/ConversionCasts.h"

#include "dosk/Stream.h"

namespace pyxo::detail {

using dosk::failure;
using dosk::LogicalResult;
using dosk::SmallVector;
using dosk::success;
using InsertPoint = OpBuilder::InsertPoint;

/// A value may become two, each of these two again, and so on. No more than this are followed.
constexpr size_t maxValues = 1000;

static bool haveTypes(ValueRange values, TypeRange types) { return values.getTypes() == types; }

const ConversionCasts::Cast *ConversionCasts::find(Value value) const {
  Operation *op = value ? value.getDefiningOp() : nullptr;
  if (!op || op->getName() != castName)
    return nullptr;
  const size_t *number = byOperation.find(op);
  return number ? &casts[*number - 1] : nullptr;
}

SmallVector<Value, 2> ConversionCasts::getNewest(Value value) const {
  SmallVector<Value, 2> newest;
  std::vector<Value> waiting = {value};
  while (!waiting.empty()) {
    Value next = waiting.back();
    waiting.pop_back();
    const Cast *cast = find(next);
    if (!cast || cast->originalType) {
      newest.push_back(next);
    } else {
      for (size_t i = cast->op->getNumOperands(); i-- > 0;)
        waiting.push_back(cast->op->getOperand(static_cast<unsigned>(i)));
    }
    if (newest.size() + waiting.size() > maxValues)
      return {value};
  }
  return newest;
}

// Making casts.

InsertPoint ConversionCasts::getPlaceBehind(ValueRange values, InsertPoint otherwise) const {
  Block *block = nullptr;
  Operation *last = nullptr;
  for (Value value : values) {
    if (!value.getParentBlock() || (block && value.getParentBlock() != block))
      return otherwise;
    block = value.getParentBlock();
    Operation *definition = value.getDefiningOp();
    if (definition && (!last || last->isBeforeInBlock(definition)))
      last = definition;
  }
  if (!block || (last && last->hasSuccessors()))
    return otherwise;
  // Casts of several values from one place keep the order of the values.
  constexpr unsigned maxSteps = 32;
  Operation *next = last ? last->getNextNode() : block->empty() ? nullptr : &block->front();
  for (unsigned steps = 0; next && byOperation.find(next) && steps < maxSteps; ++steps)
    next = next->getNextNode();
  return InsertPoint(block, next);
}

Operation *ConversionCasts::make(Location location, ValueRange inputs, TypeRange types,
                                 const TypeConverter *converter, Type originalType, InsertPoint place) {
  OperationState state(location, castName);
  state.addOperands(inputs);
  state.addTypes(types);
  Operation *op = Operation::create(state);
  place.getBlock()->insert(place.getOperation(), op);

  size_t number = casts.size() + 1;
  const void *input = inputs.size() == 1 ? inputs[0].getAsOpaquePointer() : nullptr;
  size_t previous = 0;
  if (input)
    std::swap(previous = number, *byInput.insert(input, 0).first);
  casts.push_back({op, log.size(), input, previous, converter, originalType});
  byOperation.insert(op, number);
  log.addCast(op);
  return op;
}

Operation *ConversionCasts::findEqual(Value input, TypeRange types, bool isTarget) const {
  const size_t *number = byInput.find(input.getAsOpaquePointer());
  // Another one does no harm, but a long search would, for each user of a value.
  constexpr unsigned maxSteps = 16;
  size_t i = number ? *number : 0;
  for (unsigned steps = 0; i != 0 && steps < maxSteps; i = casts[i - 1].previous, ++steps) {
    const Cast &cast = casts[i - 1];
    // Its operand may be another one by now, and one that nobody used may not be possible.
    if (static_cast<bool>(cast.originalType) == isTarget && (!isTarget || cast.isPossible) && isAlive(cast) &&
        cast.op->getOperand(0) == input && cast.op->getResultTypes() == types)
      return cast.op;
  }
  return nullptr;
}

/// Tries it out and leaves nothing behind.
bool ConversionCasts::canMaterialize(const Cast &cast) const {
  struct Collector : OpBuilder::Listener {
    SmallVector<Operation *, 2> made;
    void notifyOperationInserted(Operation *op, InsertPoint) override { made.push_back(op); }
  } collector;
  OpBuilder builder(cast.op, &collector);
  SmallVector<Value> values = cast.converter->materializeTargetConversion(
      builder, cast.op->getLoc(), cast.op->getResultTypes(), cast.op->getOperands(), cast.originalType);
  bool fits = !values.empty() && haveTypes(ValueRange(values), cast.op->getResultTypes());
  while (!collector.made.empty()) {
    collector.made.back()->erase();
    collector.made.pop_back();
  }
  return fits;
}

bool ConversionCasts::canMaterialize(size_t start) {
  if (!config.buildMaterializations)
    return true;
  for (size_t i = casts.size(); i-- > 0 && casts[i].change >= start;) {
    Cast &cast = casts[i];
    if (cast.isPossible || !cast.originalType || !isAlive(cast) || cast.op->use_empty())
      continue;
    cast.isPossible = canMaterialize(cast);
    if (!cast.isPossible)
      return false;
  }
  return true;
}

LogicalResult ConversionCasts::convert(Operation *user, Value value, const TypeConverter *converter,
                                       dosk::SmallVectorImpl<Value> &results) {
  if (!value)
    return failure();
  SmallVector<Value, 2> newest = getNewest(value);
  SmallVector<Type, 2> types;
  if (!converter) {
    results.append(newest.begin(), newest.end());
    return success();
  }
  if (failed(converter->convertType(value, types)))
    return failure();
  if (types.empty())
    return success();
  if (haveTypes(ValueRange(newest), TypeRange(types))) {
    results.append(newest.begin(), newest.end());
    return success();
  }
  if (types.size() == 1 && types[0] == value.getType()) {
    results.push_back(value);
    return success();
  }
  // Whoever replaced the value without a converter leaves it to others to say how to get back.
  if (const Cast *cast = find(value); cast && !cast->converter)
    const_cast<Cast *>(cast)->converter = converter;

  Operation *cast = newest.size() == 1 ? findEqual(newest[0], TypeRange(types), true) : nullptr;
  if (!cast) {
    InsertPoint beforeUser(user->getBlock(), user);
    InsertPoint place = newest.size() == 1 ? getPlaceBehind(ValueRange(newest), beforeUser) : beforeUser;
    if (!place.isSet())
      return failure();
    cast = make(value.getLoc(), ValueRange(newest), TypeRange(types), converter, value.getType(), place);
  }
  for (OpResult result : cast->getResults())
    results.push_back(result);
  return success();
}

Value ConversionCasts::makeOldValue(Value old, ValueRange values, const TypeConverter *converter,
                                    InsertPoint place) {
  if (values.size() == 1) {
    if (values[0].getType() == old.getType())
      return values[0];
    Operation *cast = findEqual(values[0], TypeRange(old.getType()), false);
    if (cast && cast->getResult(0) != old)
      return cast->getResult(0);
  }
  place = getPlaceBehind(values, place);
  return make(old.getLoc(), values, TypeRange(old.getType()), converter, Type(), place)->getResult(0);
}

void ConversionCasts::forgetUndone() {
  while (!casts.empty() && casts.back().change >= log.size()) {
    const Cast &cast = casts.back();
    byOperation.erase(cast.op);
    if (cast.previous)
      *byInput.find(cast.input) = cast.previous;
    else if (cast.input)
      byInput.erase(cast.input);
    casts.pop_back();
  }
}

// At the end.

void ConversionCasts::replaceResults(Operation *op, ValueRange values) {
  for (unsigned i = 0; i < op->getNumResults(); ++i)
    while (!op->getResult(i).use_empty())
      log.setOperand(*op->getResult(i).getUses().begin(), values[i]);
}

void ConversionCasts::eraseUnused() {
  std::vector<const Cast *> waiting;
  for (const Cast &cast : casts)
    waiting.push_back(&cast);
  while (!waiting.empty()) {
    const Cast *cast = waiting.back();
    waiting.pop_back();
    if (!isAlive(*cast) || !cast->op->use_empty())
      continue;
    for (Value input : cast->op->getOperands())
      if (const Cast *producer = find(input))
        waiting.push_back(producer);
    log.erase(cast->op);
  }
}

/// Leads around the casts that it is made of, and drops it where that gives the wanted types.
void ConversionCasts::simplify(Cast &cast) {
  if (!isAlive(cast))
    return;
  SmallVector<Value, 4> inputs;
  for (Value input : cast.op->getOperands()) {
    SmallVector<Value, 2> newest = getNewest(input);
    inputs.append(newest.begin(), newest.end());
  }
  const Cast *producer = inputs.size() == 1 ? find(inputs[0]) : nullptr;
  if (haveTypes(ValueRange(inputs), cast.op->getResultTypes())) {
    replaceResults(cast.op, ValueRange(inputs));
  } else if (producer && haveTypes(producer->op->getOperands(), cast.op->getResultTypes())) {
    replaceResults(cast.op, producer->op->getOperands());
  } else if (inputs.size() <= maxValues && !(cast.op->getOperands() == inputs)) {
    log.save(cast.op);
    cast.op->setOperands(ValueRange(inputs));
  }
}

/// "i32, f32", or "nothing".
static std::string describe(TypeRange types) {
  if (types.empty())
    return "nothing";
  std::string text;
  dosk::raw_string_ostream stream(text);
  for (size_t i = 0; i < types.size(); ++i)
    stream << (i ? ", " : "") << types[i];
  return text;
}

LogicalResult ConversionCasts::materialize(Cast &cast, RewriterBase &rewriter) {
  Operation *op = cast.op;
  rewriter.setInsertionPoint(op);
  SmallVector<Value> values;
  if (cast.converter && cast.originalType)
    values = cast.converter->materializeTargetConversion(rewriter, op->getLoc(), op->getResultTypes(),
                                                         op->getOperands(), cast.originalType);
  else if (cast.converter)
    if (Value value = cast.converter->materializeSourceConversion(
            rewriter, op->getLoc(), op->getResult(0).getType(), op->getOperands()))
      values.push_back(value);
  if (!values.empty() && haveTypes(ValueRange(values), op->getResultTypes())) {
    replaceResults(op, ValueRange(values));
    log.erase(op);
    return success();
  }

  InFlightDiagnostic error = emitError(op->getLoc());
  error << "the conversion still needs " << describe(op->getResultTypes()) << ", and can't make it from "
        << describe(op->getOperandTypes());
  for (OpResult result : op->getResults())
    if (!result.use_empty()) {
      Operation *user = result.getUses().begin()->getOwner();
      error.attachNote(user->getLoc()) << "'" << user->getName() << "' needs it";
      break;
    }
  return failure();
}

LogicalResult ConversionCasts::finish(RewriterBase &rewriter) {
  eraseUnused();
  for (Cast &cast : casts)
    simplify(cast);
  eraseUnused();
  for (Cast &cast : casts) {
    if (!isAlive(cast))
      continue;
    if (config.buildMaterializations) {
      if (failed(materialize(cast, rewriter)))
        return failure();
    } else if (config.attachDebugMaterializationKind) {
      cast.op->setDiscardableAttr("materialization",
                                  rewriter.getStringAttr(cast.originalType ? "target" : "source"));
    }
  }
  return success();
}

}  // namespace pyxo::detail
