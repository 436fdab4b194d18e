#include "pyxo/rewrite/ConversionPromises.h"

namespace pyxo::detail {

using dosk::failure;
using dosk::LogicalResult;
using dosk::SmallVector;
using dosk::success;
using InsertPoint = OpBuilder::InsertPoint;

/// A value may become two, each of these two again, and so on. No more than this are followed.
constexpr size_t maxValues = 1000;

ConversionPromises::ConversionPromises(ChangeLog &log, PYXOContext *context)
    : log(log),
      name("builtin.unrealized_conversion_cast", context),
      markName(StringAttr::get(context, "promise")) {}

const ConversionPromises::Terms *ConversionPromises::getTerms(const Operation *op) const {
  if (!op || op->getName() != name)
    return nullptr;
  const Terms *terms = termsByMark.find(op->getDiscardableAttr(markName).getAsOpaquePointer());
  return terms && !log.isOriginal(op) ? terms : nullptr;
}

DictionaryAttr ConversionPromises::getMark(const Terms &terms) {
  DictionaryAttr &mark = marks[{terms.converter, terms.originalType.getAsOpaquePointer()}];
  if (!mark) {
    Builder builder(name.getContext());
    Attribute number = builder.getI64IntegerAttr(static_cast<int64_t>(marks.size()));
    mark = builder.getDictionaryAttr(NamedAttribute(markName, number));
    termsByMark.insert(number.getAsOpaquePointer(), terms);
  }
  return mark;
}

SmallVector<Value, 2> ConversionPromises::getNewest(Value value) const {
  SmallVector<Value, 2> newest;
  SmallVector<Value, 2> waiting = {value};
  for (size_t steps = 0; !waiting.empty(); ++steps) {
    Value next = waiting.pop_back_val();
    const Terms *terms = getTerms(next.getDefiningOp());
    if (!terms || !terms->isStandIn()) {
      newest.push_back(next);
    } else {
      OperandRange inputs = next.getDefiningOp()->getOperands();
      for (size_t i = inputs.size(); i-- > 0;)
        waiting.push_back(inputs[i]);
    }
    if (steps + waiting.size() > maxValues)
      return {value};
  }
  return newest;
}

// Making promises.

Operation *ConversionPromises::make(Location location, ValueRange inputs, TypeRange types, const Terms &terms,
                                    size_t turn, InsertPoint place) {
  OperationState state(location, name);
  state.addOperands(inputs);
  state.addTypes(types);
  Operation *promise = Operation::create(state);
  promise->setDiscardableAttrs(getMark(terms));
  if (place.isSet())
    place.getBlock()->insert(place.getOperation(), promise);
  add(promise, log.size(), turn);
  log.addPromise(promise);
  if (place.isSet())
    clearEnd(place.getBlock());
  return promise;
}

Operation *ConversionPromises::findEqual(ValueRange inputs, TypeRange types, size_t turn) const {
  if (inputs.empty())
    return nullptr;
  // The latest uses come first. Another promise does no harm, but a long search would.
  constexpr unsigned maxSteps = 64;
  unsigned steps = 0;
  for (Operation *user : inputs[0].getUsers()) {
    if (++steps > maxSteps)
      return nullptr;
    const size_t *made = turns.find(user);
    if (made && *made == turn && user->getOperands() == inputs && user->getResultTypes() == types)
      return user;
  }
  return nullptr;
}

LogicalResult ConversionPromises::convert(Value value, const TypeConverter *converter, size_t turn,
                                          InsertPoint place, dosk::SmallVectorImpl<Value> &results) {
  if (!value)
    return failure();
  value = log.getLiving(value);
  SmallVector<Value, 2> newest = getNewest(value);
  if (!converter) {
    results.append(newest.begin(), newest.end());
    return success();
  }
  SmallVector<Type, 2> types;
  if (failed(converter->convertType(value, types)))
    return failure();
  // Whoever replaced the value without a converter leaves it to others to say how to get back.
  Operation *definition = value.getDefiningOp();
  if (const Terms *terms = getTerms(definition); terms && terms->isStandIn() && !terms->converter)
    definition->setDiscardableAttrs(getMark({converter, {}}));

  if (types.empty())
    return success();
  if (ValueRange(newest).getTypes() == TypeRange(types)) {
    results.append(newest.begin(), newest.end());
  } else if (types.size() == 1 && types[0] == value.getType()) {
    results.push_back(value);
  } else {
    if (!place.isSet())
      place = InsertPoint(value.getParentBlock(), nullptr);
    if (!place.isSet())
      return failure();
    Operation *promise = findEqual(ValueRange(newest), TypeRange(types), turn);
    if (!promise) {
      promise = make(value.getLoc(), ValueRange(newest), TypeRange(types), {converter, value.getType()}, turn,
                     place);
    }
    for (OpResult result : promise->getResults())
      results.push_back(result);
  }
  return success();
}

Value ConversionPromises::makeStandIn(Value old, ValueRange values, const TypeConverter *converter,
                                      InsertPoint place) {
  if (values.size() == 1 && values[0] != old && values[0].getType() == old.getType())
    return values[0];
  SmallVector<Value, 4> newest;
  for (Value value : values)
    for (Value part : getNewest(value))
      newest.push_back(part);
  ValueRange inputs(newest);
  if (newest.size() > maxValues)
    inputs = values;
  return make(old.getLoc(), inputs, TypeRange(old.getType()), {converter, {}}, noTurn, place)->getResult(0);
}

void ConversionPromises::leadAround(Value old, Value standIn) {
  dosk::SetVector<Operation *> users;
  for (Operation *user : old.getUsers())
    if (isPromise(user))
      users.insert(user);
  if (users.empty())
    return;
  SmallVector<Value, 2> newest = getNewest(standIn);
  for (Operation *user : users) {
    SmallVector<Value, 4> inputs;
    for (Value input : user->getOperands()) {
      if (input != old) {
        inputs.push_back(input);
      } else if (user == standIn.getDefiningOp()) {
        // Nothing stands for itself.
      } else if (inputs.size() + newest.size() > maxValues) {
        inputs.push_back(standIn);
      } else {
        for (Value part : newest)
          if (part != old)
            inputs.push_back(part);
      }
    }
    log.save(user);
    user->setOperands(ValueRange(inputs));
  }
}

// Keeping track of them.

void ConversionPromises::clearEnd(Block *block) {
  Operation *end = block->getTerminator();
  while (isPromise(end))
    end = end->getPrevNode();
  if (!end)
    return;
  // What something else in the block is made of doesn't end it.
  for (Operation *promise = end->getNextNode(); promise && !end->hasSuccessors();
       promise = promise->getNextNode())
    for (Value input : promise->getOperands())
      if (input && input.getDefiningOp() == end)
        return;
  while (Operation *promise = end->getNextNode()) {
    InsertPoint previous(block, promise->getNextNode());
    promise->moveBefore(end);
    log.addInserted(promise, previous);
  }
}

void ConversionPromises::moveOut(Operation *op, dosk::function_ref<bool(Operation *)> isGoing) {
  std::vector<Operation *> waiting;
  op->walk([&](Operation *nested) {
    if (isPromise(nested))
      waiting.push_back(nested);
  });
  while (!waiting.empty()) {
    Operation *promise = waiting.back();
    waiting.pop_back();
    if (!isGoing(promise))
      continue;
    for (Operation *user : promise->getUsers()) {
      if (isGoing(user))
        continue;
      InsertPoint previous(promise->getBlock(), promise->getNextNode());
      promise->remove();
      if (user->getBlock())
        user->getBlock()->insert(user, promise);
      log.addInserted(promise, previous);
      // What it is made of must come along.
      for (Value input : promise->getOperands())
        if (isPromise(input.getDefiningOp()))
          waiting.push_back(input.getDefiningOp());
      break;
    }
  }
}

void ConversionPromises::forEach(size_t start, dosk::function_ref<void(Operation *)> callback) const {
  for (size_t i = made.size(); i-- > 0 && made[i].change >= start;)
    if (!log.isErased(made[i].promise) && isPromise(made[i].promise))
      callback(made[i].promise);
}

void ConversionPromises::forgetUndone() {
  for (; !made.empty() && made.back().change >= log.size(); made.pop_back())
    turns.erase(made.back().promise);
}

}  // namespace pyxo::detail
