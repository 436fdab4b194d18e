#include "pyxo/rewrite/ConversionCasts.h"

#include <algorithm>

#include "pyxo/ir/BuiltinOps.h"

namespace pyxo::detail {

using dosk::failure;
using dosk::LogicalResult;
using dosk::success;
using InsertPoint = OpBuilder::InsertPoint;

// What pending casts come to.

void ConversionCasts::settle(Operation *first) {
  // Each comes after those that it is made of.
  std::vector<Operation *> waiting = {first};
  while (!waiting.empty()) {
    Operation *cast = waiting.back();
    size_t count = waiting.size();
    for (Value input : cast->getOperands())
      if (input && pendingCasts.isPendingCast(input.getDefiningOp()) && !find(input))
        waiting.push_back(input.getDefiningOp());
    if (waiting.size() != count)
      continue;
    waiting.pop_back();
    if (!byPendingCast.find(cast))
      add(cast);
  }
}

/// Whether a value comes behind another one, of which each is there where the other's users are.
static bool comesBehind(Value value, Value other, Dominance &dominance) {
  Block *block = value.getParentBlock(), *otherBlock = other.getParentBlock();
  // What is gone comes too late for everybody.
  if (!block || !otherBlock)
    return !block;
  if (block == otherBlock) {
    Operation *definition = value.getDefiningOp(), *otherDefinition = other.getDefiningOp();
    return definition && (!otherDefinition || otherDefinition->isBeforeInBlock(definition));
  }
  Region *region = block->getParent(), *otherRegion = otherBlock->getParent();
  return region == otherRegion ? region && dominance.getTree(*region).dominates(otherBlock, block)
                               : otherRegion && otherRegion->isProperAncestor(region);
}

void ConversionCasts::add(Operation *cast) {
  const PendingCasts::CastInfo &infos = *pendingCasts.getInfo(cast);
  NeededCast &need = needs.emplace_back(NeededCast{cast, infos.converter, {}, {}, {}});
  byPendingCast.insert(cast, &need);
  for (Value input : cast->getOperands()) {
    NeededCast *source = input ? find(input) : nullptr;
    if (!input)
      continue;
    if (!source)
      need.inputs.push_back(input);
    else if (pendingCasts.getInfo(source->cast)->isStandIn() &&
             need.inputs.size() + source->inputs.size() <= PendingCasts::maxValues)
      need.inputs.append(source->inputs.begin(), source->inputs.end());
    else
      need.inputs.push_back(source->results[OpResult::castFrom(input).getResultNumber()]);
  }
  findResults(need);
  for (Value input : need.inputs) {
    NeededCast *source = find(input);
    Value last = source ? source->last : input;
    if (last && (!need.last || comesBehind(last, need.last, dominance)))
      need.last = last;
  }
}

void ConversionCasts::findResults(NeededCast &need) {
  TypeRange types = need.cast->getResultTypes();
  // Casts that lead somewhere and back are none.
  need.results = PendingCasts::findSource(need.inputs, types, [&](Operation *cast) {
    NeededCast *const *source = byPendingCast.find(cast);
    return source ? ValueRange((*source)->inputs) : ValueRange(cast->getOperands());
  });
  if (!need.results.empty())
    return;

  // Equal needs share a cast, but a value that comes from nothing is like no other.
  if (!need.inputs.empty()) {
    std::vector<const void *> question = {pendingCasts.getInfo(need.cast)->isStandIn() ? this : nullptr};
    for (Value input : need.inputs)
      question.push_back(input.getAsOpaquePointer());
    question.push_back(nullptr);
    for (Type type : types)
      question.push_back(type.getAsOpaquePointer());
    auto [equal, isNew] = byKey.emplace(std::move(question), &need);
    if (!isNew) {
      NeededCast &other = *equal->second;
      if (!other.converter)
        other.converter = need.converter;
      need.results = other.results;
      return;
    }
  }
  need.results.append(need.cast->getResults().begin(), need.cast->getResults().end());
}

// Making casts.

InsertPoint ConversionCasts::getPlace(const NeededCast &need, Operation *user) {
  Operation *definition = need.last.getDefiningOp();
  Block *block = need.last ? need.last.getParentBlock() : &user->getParentRegion()->front();
  if (block && definition && !definition->getNextNode() && definition->mightBeTerminator()) {
    // Nothing comes behind it but other blocks.
    Operation *holder = block->getParent()->findAncestorOpInRegion(*user);
    const DominatorTree &tree = dominance.getTree(*block->getParent());
    Block *place = holder ? holder->getBlock() : nullptr;
    for (Block *successor : block->getSuccessors())
      if (place && successor != block && tree.dominates(block, successor) && tree.dominates(successor, place))
        place = successor;
    block = place;
    definition = nullptr;
  }
  if (!block)
    return InsertPoint();
  // Casts that belong behind the same value come in the order in which they are made.
  Operation *next = definition ? definition->getNextNode() : block->empty() ? nullptr : &block->front();
  const void *previous = definition ? static_cast<const void *>(definition) : block;
  return InsertPoint(block, *nextBehind.insert(previous, next).first);
}

ConversionCasts::Values ConversionCasts::makeCast(const NeededCast &need, ValueRange inputs,
                                                  InsertPoint point) {
  if (config.buildMaterializations)
    return materializer.make(need.cast, need.converter, inputs, point);

  OperationState state(need.cast->getLoc(), need.cast->getName());
  state.addOperands(inputs);
  state.addTypes(need.cast->getResultTypes());
  Operation *cast = Operation::create(state);
  if (config.attachDebugMaterializationKind) {
    const char *kind = pendingCasts.getInfo(need.cast)->isStandIn() ? "source" : "target";
    cast->setAttr("materialization", StringAttr::get(cast->getContext(), kind));
  }
  point.getBlock()->insert(point.getOperation(), cast);
  log.addInserted(cast, OpBuilder::InsertPoint());
  return Values(cast->getResults().begin(), cast->getResults().end());
}

Value ConversionCasts::findMade(Value value, Operation *user) {
  if (NeededCast *need = find(value)) {
    auto cast = casts.find({need, getPlace(*need, user).getBlock()});
    if (cast == casts.end())
      return Value();
    value = cast->second[OpResult::castFrom(value).getResultNumber()];
  }
  return !log.isGone(value) && dominance.isDefined(value, user) ? value : Value();
}

Value ConversionCasts::provide(Value value, OpOperand &use) {
  Operation *user = use.getOwner();
  if (pendingCasts.isPendingCast(value.getDefiningOp())) {
    if (!find(value))
      settle(value.getDefiningOp());
    value = find(value)->results[OpResult::castFrom(value).getResultNumber()];
  }
  if (Value made = findMade(value, user))
    return made;
  // Each is made after those that it is made of, which must be there where it is made.
  std::vector<std::pair<Value, Operation *>> waiting = {{value, user}};
  while (!waiting.empty()) {
    auto [wanted, place] = waiting.back();
    if (findMade(wanted, place)) {
      waiting.pop_back();
      continue;
    }
    NeededCast *need = find(wanted);
    if (!need) {
      user->emitOpError("operand #") << use.getOperandNumber() << " is used before its definition";
      return Value();
    }
    InsertPoint point = getPlace(*need, place);
    Operation *next = point.getOperation() ? point.getOperation() : place;
    size_t count = waiting.size();
    Values inputs;
    for (Value input : need->inputs)
      if (Value made = findMade(input, next))
        inputs.push_back(made);
      else
        waiting.push_back({input, next});
    if (waiting.size() != count)
      continue;

    Values cast = makeCast(*need, ValueRange(inputs), point);
    if (!cast.empty())
      casts[{need, point.getBlock()}] = cast;
    if (cast.empty() || !findMade(wanted, place)) {
      InFlightDiagnostic error = emitError(need->cast->getLoc());
      error << "the conversion still needs " << Materializer::describe(need->cast->getResultTypes())
            << ", and can't make it from " << Materializer::describe(ValueRange(inputs).getTypes());
      error.attachNote(user->getLoc()) << "'" << user->getName() << "' needs it";
      return Value();
    }
  }
  return findMade(value, user);
}

LogicalResult ConversionCasts::provideOperands(Operation *op) {
  for (OpOperand &use : op->getOpOperands()) {
    if (!use.get())
      continue;
    // This is quickly said of most values.
    Operation *definition = use.get().getDefiningOp();
    if (definition && definition->getBlock() == op->getBlock() && definition->isBeforeInBlock(op))
      continue;
    Value value = provide(use.get(), use);
    if (!value)
      return failure();
    if (value != use.get())
      log.setOperand(use, value);
  }
  return success();
}

}  // namespace pyxo::detail
