#include "pyxo/rewrite/PendingCasts.h"

#include "pyxo/ir/BuiltinOps.h"

namespace pyxo::detail {

using dosk::failure;
using dosk::LogicalResult;
using dosk::SmallVector;
using dosk::success;
using InsertPoint = OpBuilder::InsertPoint;

Operation *PendingCasts::make(Location location, ValueRange inputs, TypeRange types, const CastInfo &newInfo,
                              InsertPoint otherwise) {
  OperationState state(location, name);
  state.addOperands(inputs);
  state.addTypes(types);
  Operation *cast = Operation::create(state);
  add(cast, newInfo);
  place(cast, otherwise);
  return cast;
}

void PendingCasts::add(Operation *cast, const CastInfo &newInfo) {
  infos.insert(cast, newInfo).first->holders = 0;
  made.push_back({cast, log.size()});
  hold(cast);
  log.addPendingCast(cast);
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

void PendingCasts::place(Operation *cast, InsertPoint otherwise) {
  InsertPoint place = cast->getBlock() ? InsertPoint() : getPlace(cast->getOperands(), otherwise);
  if (!place.isSet())
    return;
  place.getBlock()->insert(place.getOperation(), cast);
  log.addMoved(cast, InsertPoint());
}

void PendingCasts::use(Value value, InsertPoint otherwise) {
  Operation *cast = value.getDefiningOp();
  if (!isPendingCast(cast))
    return;
  hold(cast);
  place(cast, otherwise);
}

void PendingCasts::remove(Operation *cast) {
  if (!cast->getBlock())
    return;
  log.addMoved(cast, InsertPoint(cast->getBlock(), cast->getNextNode()));
  cast->remove();
}

void PendingCasts::takeOut(Operation *cast) {
  hold(cast);
  remove(cast);
}

void PendingCasts::takeAllOut() {
  for (const Made &entry : made)
    remove(entry.cast);
}

size_t PendingCasts::beginTurn(Operation *op) {
  size_t turn = inUse.size();
  for (Value operand : op->getOperands())
    if (operand)
      use(operand, InsertPoint(op->getBlock(), op));
  return turn;
}

/// A place in front of somebody who uses a pending cast; none where nobody stands anywhere.
static InsertPoint getPlaceOfUser(Value value) {
  for (OpOperand &use : value.getUses())
    if (use.getOwner()->getBlock())
      return InsertPoint(use.getOwner()->getBlock(), use.getOwner());
  return InsertPoint();
}

void PendingCasts::placeUsed(size_t start) {
  // Some are used by later ones only.
  for (size_t i = inUse.size(); i-- > start;)
    for (OpResult result : inUse[i]->getResults())
      place(inUse[i], getPlaceOfUser(result));
}

void PendingCasts::endTurn(size_t turn) {
  placeUsed(turn);
  while (inUse.size() > turn) {
    Operation *cast = inUse.back();
    inUse.pop_back();
    // A turn around this one may still want it.
    bool isHeld = --infos.find(cast)->holders > 0;
    if (isHeld || !cast->use_empty())
      continue;
    remove(cast);
    // Who asks how often a value is used must not hear of pending casts that nobody needs any more.
    for (OpOperand &operand : cast->getOpOperands())
      if (operand.get())
        log.setOperand(operand, Value());
  }
}

bool PendingCasts::findNewest(Value value, Values &newest, bool &isShared) const {
  Values waiting = {value};
  for (size_t steps = 0; !waiting.empty(); ++steps) {
    if (steps > maxValues)
      return false;
    Value next = waiting.pop_back_val();
    const CastInfo *standIn = getInfo(next.getDefiningOp());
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

PendingCasts::Values PendingCasts::getInputs(Operation *cast) const {
  Values inputs;
  bool isShared = false;
  for (Value operand : cast->getOperands())
    if (!findNewest(operand, inputs, isShared))
      return Values(cast->getOperands().begin(), cast->getOperands().end());
  return inputs;
}

PendingCasts::Values PendingCasts::findSource(Values values, TypeRange types,
                                              dosk::function_ref<ValueRange(Operation *)> getInputs) {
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

LogicalResult PendingCasts::convert(Value value, const TypeConverter *converter, InsertPoint point,
                                    dosk::SmallVectorImpl<Value> &results) {
  if (!value)
    return failure();
  value = log.getLatest(value);
  // What nobody needed any more has been forgotten.
  Operation *source = value.getDefiningOp();
  if (isPendingCast(source) && source->getNumOperands() != 0 && !source->getOperand(0))
    return failure();
  use(value, point);
  Values parts;
  bool isShared = false;
  if (!findNewest(value, parts, isShared)) {
    whyNoPatternWorked = "a value that it uses has become more than " + std::to_string(maxValues) + " others";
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

LogicalResult PendingCasts::adapt(Value value, Values &parts, const TypeConverter &converter,
                                  InsertPoint point) {
  SmallVector<Type, 2> types;
  if (failed(converter.convertType(value, types)))
    return failure();
  // Whoever replaced the value without a converter leaves it to others to say how to get back.
  if (CastInfo *own = infos.find(value.getDefiningOp()); own && !own->converter)
    own->converter = &converter;

  if (ValueRange(parts).getTypes() != TypeRange(types) && types.size() == 1 && types[0] == value.getType())
    parts = {value};
  // An earlier conversion may have left a cast from just these types.
  Values source = findSource(parts, TypeRange(types));
  if (source.empty() && !types.empty()) {
    // The same question has the same answer, but who counts the uses of a value must hear of all that wait.
    Operation *&answer = *answers.insert(value.getAsOpaquePointer(), nullptr).first;
    CastInfo *given = infos.find(answer);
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

SmallVector<OpOperand *, 4> PendingCasts::getUses(Value value, ValueRange replacements) const {
  dosk::SetVector<Operation *> makers;
  auto addMakers = [&](ValueRange values) {
    for (Value made : values)
      if (made && isPendingCast(made.getDefiningOp()))
        makers.insert(made.getDefiningOp());
  };
  // Few values are used by pending casts, and what stands for others may have a long history.
  auto users = value.getUsers();
  if (std::any_of(users.begin(), users.end(), [&](Operation *user) { return isPendingCast(user); }))
    addMakers(replacements);
  for (size_t i = 0; i < makers.size(); ++i)
    addMakers(makers[i]->getOperands());
  SmallVector<OpOperand *, 4> uses;
  for (OpOperand &use : value.getUses())
    if (makers.empty() || !makers.count(use.getOwner()))
      uses.push_back(&use);
  return uses;
}

Value PendingCasts::makeStandIn(Value old, ValueRange values, const TypeConverter *converter) {
  if (values.size() == 1 && values[0].getType() == old.getType())
    return values[0];
  return make(old.getLoc(), values, TypeRange(old.getType()), {converter, {}}, getPlaceOfUser(old))
      ->getResult(0);
}

Value PendingCasts::getCopy(Value value, IRMapping &mapping, InsertPoint otherwise) {
  Operation *cast = value.getDefiningOp();
  if (mapping.contains(value) || !isPendingCast(cast))
    return mapping.lookupOrDefault(value);
  Values inputs;
  for (Value input : cast->getOperands())
    inputs.push_back(input ? getCopy(input, mapping, otherwise) : input);
  hold(cast);
  if (!(ValueRange(inputs) == cast->getOperands()))
    cast = make(cast->getLoc(), ValueRange(inputs), cast->getResultTypes(), *getInfo(cast), otherwise);
  mapping.mapRange(value.getDefiningOp()->getResults(), cast->getResults());
  return mapping.lookupOrNull(value);
}

void PendingCasts::addCopy(Operation *original, IRMapping &mapping) {
  Operation *copy = mapping.lookupOrNull(original);
  if (!copy)
    return;
  // Pending casts that were not copied may be made of values that others stand for.
  for (OpOperand &operand : original->getOpOperands())
    if (operand.get() && isPendingCast(operand.get().getDefiningOp()))
      copy->setOperand(operand.getOperandNumber(),
                       getCopy(operand.get(), mapping, InsertPoint(copy->getBlock(), copy)));
  if (isPendingCast(original))
    add(copy, *getInfo(original));
}

// Keeping track of them.

void PendingCasts::forEach(size_t start, dosk::function_ref<void(Operation *)> callback) const {
  for (size_t i = made.size(); i-- > 0 && made[i].change >= start;)
    callback(made[i].cast);
}

void PendingCasts::forgetUndone() {
  for (; !made.empty() && made.back().change >= log.size(); made.pop_back())
    infos.erase(made.back().cast);
}

}  // namespace pyxo::detail
