#include "pyxo/rewrite/ConversionPromises.h"

#include "pyxo/ir/BuiltinOps.h"

namespace pyxo::detail {

using dosk::failure;
using dosk::LogicalResult;
using dosk::SmallVector;
using dosk::success;
using InsertPoint = OpBuilder::InsertPoint;

Operation *ConversionPromises::make(Location location, ValueRange inputs, TypeRange types,
                                    const Terms &newTerms, InsertPoint otherwise) {
  OperationState state(location, name);
  state.addOperands(inputs);
  state.addTypes(types);
  Operation *promise = Operation::create(state);
  add(promise, newTerms);
  place(promise, otherwise);
  return promise;
}

void ConversionPromises::add(Operation *cast, const Terms &newTerms) {
  terms.insert(cast, newTerms).first->holders = 0;
  made.push_back({cast, log.size()});
  hold(cast);
  log.addPromise(cast);
}

// A pattern's turn.

/// Where the cast will be: behind what the last input comes from, if all are in one block.
static InsertPoint getPlace(OperandRange inputs, InsertPoint otherwise) {
  Block *block = inputs.empty() || !inputs[0] ? nullptr : inputs[0].getParentBlock();
  if (!block)
    return otherwise;
  Operation *definition = nullptr;
  for (Value input : inputs) {
    if (!input || input.getParentBlock() != block)
      return otherwise;
    Operation *source = input.getDefiningOp();
    if (source && (!definition || definition->isBeforeInBlock(source)))
      definition = source;
  }
  if (!definition)
    return InsertPoint(block, block->empty() ? nullptr : &block->front());
  bool isEnd = !definition->getNextNode() || definition->hasSuccessors();
  return isEnd ? otherwise : InsertPoint(block, definition->getNextNode());
}

void ConversionPromises::place(Operation *promise, InsertPoint otherwise) {
  InsertPoint place = promise->getBlock() ? InsertPoint() : getPlace(promise->getOperands(), otherwise);
  if (!place.isSet())
    return;
  place.getBlock()->insert(place.getOperation(), promise);
  log.addMoved(promise, InsertPoint());
}

void ConversionPromises::use(Value value, InsertPoint otherwise) {
  Operation *promise = value.getDefiningOp();
  if (!isPromise(promise))
    return;
  hold(promise);
  place(promise, otherwise);
}

void ConversionPromises::remove(Operation *promise) {
  if (!promise->getBlock())
    return;
  log.addMoved(promise, InsertPoint(promise->getBlock(), promise->getNextNode()));
  promise->remove();
}

void ConversionPromises::takeOut(Operation *promise) {
  hold(promise);
  remove(promise);
}

void ConversionPromises::takeAllOut() {
  for (const Made &entry : made)
    remove(entry.promise);
}

size_t ConversionPromises::beginTurn(Operation *op) {
  size_t turn = inUse.size();
  for (Value operand : op->getOperands())
    if (operand)
      use(operand, InsertPoint(op->getBlock(), op));
  return turn;
}

/// A place in front of somebody who uses a promise; none where nobody stands anywhere.
static InsertPoint getPlaceOfUser(Value value) {
  for (OpOperand &use : value.getUses())
    if (use.getOwner()->getBlock())
      return InsertPoint(use.getOwner()->getBlock(), use.getOwner());
  return InsertPoint();
}

void ConversionPromises::placeUsed(size_t start) {
  // Some are used by later ones only.
  for (size_t i = inUse.size(); i-- > start;)
    for (OpResult result : inUse[i]->getResults())
      place(inUse[i], getPlaceOfUser(result));
}

void ConversionPromises::endTurn(size_t turn) {
  placeUsed(turn);
  while (inUse.size() > turn) {
    Operation *promise = inUse.back();
    inUse.pop_back();
    // A turn around this one may still want it.
    bool isHeld = --terms.find(promise)->holders > 0;
    if (isHeld || !promise->use_empty())
      continue;
    remove(promise);
    // Who asks how often a value is used must not hear of promises that nobody needs any more.
    for (OpOperand &operand : promise->getOpOperands())
      if (operand.get())
        log.setOperand(operand, Value());
  }
}

bool ConversionPromises::findNewest(Value value, Values &newest, bool &isShared) const {
  Values waiting = {value};
  for (size_t steps = 0; !waiting.empty(); ++steps) {
    if (steps > maxValues)
      return false;
    Value next = waiting.pop_back_val();
    const Terms *standIn = getTerms(next.getDefiningOp());
    if (!standIn || !standIn->isStandIn()) {
      newest.push_back(next);
      continue;
    }
    isShared |= !next.hasOneUse();
    OperandRange inputs = next.getDefiningOp()->getOperands();
    for (size_t i = inputs.size(); i-- > 0;)
      if (inputs[i])
        waiting.push_back(inputs[i]);
  }
  return true;
}

ConversionPromises::Values ConversionPromises::getInputs(Operation *promise) const {
  Values inputs;
  bool isShared = false;
  for (Value operand : promise->getOperands())
    if (!findNewest(operand, inputs, isShared))
      return Values(promise->getOperands().begin(), promise->getOperands().end());
  return inputs;
}

ConversionPromises::Values ConversionPromises::findSource(
    Values values, TypeRange types, dosk::function_ref<ValueRange(Operation *)> getInputs) {
  // In a graph, casts may lead in a circle.
  dosk::SetVector<Operation *> seen;
  while (!(ValueRange(values).getTypes() == types)) {
    Operation *cast = values.empty() || !values[0] ? nullptr : values[0].getDefiningOp();
    if (!cast || !isa<UnrealizedConversionCastOp>(cast) || !seen.insert(cast) ||
        !(ValueRange(cast->getResults()) == ValueRange(values)))
      return {};
    ValueRange inputs = getInputs(cast);
    values = Values(inputs.begin(), inputs.end());
  }
  return values;
}

LogicalResult ConversionPromises::convert(Value value, const TypeConverter *converter, InsertPoint point,
                                          dosk::SmallVectorImpl<Value> &results) {
  if (!value)
    return failure();
  value = log.getLiving(value);
  // What nobody needed any more has been forgotten.
  Operation *source = value.getDefiningOp();
  if (isPromise(source) && source->getNumOperands() != 0 && !source->getOperand(0))
    return failure();
  use(value, point);
  Values parts;
  bool isShared = false;
  if (!findNewest(value, parts, isShared)) {
    obstacle = "a value that it uses has become more than " + std::to_string(maxValues) + " others";
    return failure();
  }
  if (converter && failed(adapt(value, parts, *converter, point)))
    return failure();
  for (Value part : parts) {
    results.push_back(part);
    use(part, point);
  }
  // Who asks whether a value has only one use must hear of all that wait for it.
  if (isShared && std::any_of(parts.begin(), parts.end(), [](Value part) { return part.hasOneUse(); }))
    make(value.getLoc(), ValueRange(parts), {}, {}, point);
  return success();
}

LogicalResult ConversionPromises::adapt(Value value, Values &parts, const TypeConverter &converter,
                                        InsertPoint point) {
  SmallVector<Type, 2> types;
  if (failed(converter.convertType(value, types)))
    return failure();
  // Whoever replaced the value without a converter leaves it to others to say how to get back.
  if (Terms *own = terms.find(value.getDefiningOp()); own && !own->converter)
    own->converter = &converter;

  if (ValueRange(parts).getTypes() != TypeRange(types) && types.size() == 1 && types[0] == value.getType())
    parts = {value};
  // An earlier conversion may have left a cast from just these types.
  Values source = findSource(parts, TypeRange(types));
  if (source.empty() && !types.empty()) {
    // The same question has the same answer, but who counts the uses of a value must hear of all that wait.
    Operation *&answer = *answers.insert(value.getAsOpaquePointer(), nullptr).first;
    Terms *given = terms.find(answer);
    if (!given || !answer->use_empty() || given->converter != &converter ||
        !(answer->getOperands() == ValueRange(parts)) || !(answer->getResultTypes() == TypeRange(types)))
      answer =
          make(value.getLoc(), ValueRange(parts), TypeRange(types), {&converter, value.getType()}, point);
    source.append(answer->getResults().begin(), answer->getResults().end());
  }
  parts = source;
  return success();
}

// Replacing values.

SmallVector<OpOperand *, 4> ConversionPromises::getUses(Value value, ValueRange replacements) const {
  dosk::SetVector<Operation *> makers;
  auto addMakers = [&](ValueRange values) {
    for (Value made : values)
      if (made && isPromise(made.getDefiningOp()))
        makers.insert(made.getDefiningOp());
  };
  // Few values are used by promises, and what stands for others may have a long history.
  auto users = value.getUsers();
  if (std::any_of(users.begin(), users.end(), [&](Operation *user) { return isPromise(user); }))
    addMakers(replacements);
  for (size_t i = 0; i < makers.size(); ++i)
    addMakers(makers[i]->getOperands());
  SmallVector<OpOperand *, 4> uses;
  for (OpOperand &use : value.getUses())
    if (makers.empty() || !makers.count(use.getOwner()))
      uses.push_back(&use);
  return uses;
}

Value ConversionPromises::makeStandIn(Value old, ValueRange values, const TypeConverter *converter) {
  if (values.size() == 1 && values[0].getType() == old.getType())
    return values[0];
  return make(old.getLoc(), values, TypeRange(old.getType()), {converter, {}}, getPlaceOfUser(old))
      ->getResult(0);
}

Value ConversionPromises::getCopy(Value value, IRMapping &mapping, InsertPoint otherwise) {
  Operation *promise = value.getDefiningOp();
  if (mapping.contains(value) || !isPromise(promise))
    return mapping.lookupOrDefault(value);
  Values inputs;
  for (Value input : promise->getOperands())
    inputs.push_back(input ? getCopy(input, mapping, otherwise) : input);
  hold(promise);
  if (!(ValueRange(inputs) == promise->getOperands()))
    promise =
        make(promise->getLoc(), ValueRange(inputs), promise->getResultTypes(), *getTerms(promise), otherwise);
  mapping.mapRange(value.getDefiningOp()->getResults(), promise->getResults());
  return mapping.lookupOrNull(value);
}

void ConversionPromises::addCopy(Operation *original, IRMapping &mapping) {
  Operation *copy = mapping.lookupOrNull(original);
  if (!copy)
    return;
  // Promises that were not copied may be made of values that others stand for.
  for (OpOperand &operand : original->getOpOperands())
    if (operand.get() && isPromise(operand.get().getDefiningOp()))
      copy->setOperand(operand.getOperandNumber(),
                       getCopy(operand.get(), mapping, InsertPoint(copy->getBlock(), copy)));
  if (isPromise(original))
    add(copy, *getTerms(original));
}

// Keeping track of them.

void ConversionPromises::forEach(size_t start, dosk::function_ref<void(Operation *)> callback) const {
  for (size_t i = made.size(); i-- > 0 && made[i].change >= start;)
    callback(made[i].promise);
}

void ConversionPromises::forgetUndone() {
  for (; !made.empty() && made.back().change >= log.size(); made.pop_back())
    terms.erase(made.back().promise);
}

}  // namespace pyxo::detail
