#include "pyxo/rewrite/ConversionCasts.h"

#include <algorithm>

#include "dosk/Stream.h"
#include "pyxo/ir/Traits.h"

namespace pyxo::detail {

using dosk::failure;
using dosk::LogicalResult;
using dosk::success;

ConversionCasts::Need *ConversionCasts::find(Value value) {
  Operation *definition = value.getDefiningOp();
  Need *const *need = definition ? byPromise.find(definition) : nullptr;
  return need ? *need : nullptr;
}

// What promises come to.

void ConversionCasts::settle(Need &first) {
  std::vector<Need *> waiting = {&first};
  while (!waiting.empty()) {
    Need &need = *waiting.back();
    if (need.state == Need::New) {
      need.state = Need::UnderWay;
      for (Value input : need.promise->getOperands())
        if (Need *source = input ? find(input) : nullptr; source && source->state == Need::New)
          waiting.push_back(source);
      continue;
    }
    waiting.pop_back();
    if (need.state == Need::UnderWay) {
      findInputs(need);
      findResults(need);
      need.state = Need::Settled;
    }
  }
}

void ConversionCasts::findInputs(Need &need) {
  for (Value input : need.promise->getOperands()) {
    Need *source = input ? find(input) : nullptr;
    // In a graph, values may stand for each other in a circle, and so for nothing.
    if (!input || (source && source->state != Need::Settled))
      continue;
    need.inputs.push_back(source ? source->results[OpResult::castFrom(input).getResultNumber()] : input);
  }
}

void ConversionCasts::findResults(Need &need) {
  TypeRange types = need.promise->getResultTypes();
  // Casts that lead somewhere and back are none.
  constexpr unsigned maxSteps = 100;
  const Values *inputs = &need.inputs;
  for (unsigned steps = 0; steps < maxSteps && !inputs->empty(); ++steps) {
    if (ValueRange(*inputs).getTypes() == types) {
      need.results = *inputs;
      return;
    }
    Need *source = find(inputs->front());
    if (!source || source->results != *inputs)
      break;
    inputs = &source->inputs;
  }

  // Equal needs share a cast, but a value that comes from nothing is like no other.
  if (!need.inputs.empty()) {
    std::vector<const void *> question = {promises.getTerms(need.promise)->isStandIn() ? this : nullptr};
    for (Value input : need.inputs)
      question.push_back(input.getAsOpaquePointer());
    question.push_back(nullptr);
    for (Type type : types)
      question.push_back(type.getAsOpaquePointer());
    auto [equal, isNew] = byQuestion.emplace(std::move(question), &need);
    if (!isNew) {
      Need &other = *equal->second;
      if (!other.converter)
        other.converter = need.converter;
      need.results = other.results;
      return;
    }
  }
  for (OpResult result : need.promise->getResults())
    need.results.push_back(result);
}

// Where casts go.

/// Where a value is made, so that all behind it can use it.
static Operation *getSite(Value value) {
  Operation *definition = value.getDefiningOp();
  Block *block = value.getParentBlock();
  return definition || block->empty() ? definition : &block->front();
}

OpBuilder::InsertPoint ConversionCasts::findPlaceBehind(Value value, Operation *user) {
  Operation *definition = value.getDefiningOp();
  Block *block = value.getParentBlock();
  if (definition && (definition->hasSuccessors() || definition->hasTrait<OpTrait::IsTerminator>())) {
    // Nothing comes behind it but other blocks.
    Region &region = *block->getParent();
    Operation *holder = region.findAncestorOpInRegion(*user);
    if (holder->getBlock() == block)
      return InsertPoint(block, holder);
    const DominatorTree &tree = dominance.getTree(region);
    definition = nullptr;
    Block *successor = holder->getBlock();
    for (Block *candidate : block->getSuccessors())
      if (candidate != block && tree.dominates(block, candidate) && tree.dominates(candidate, successor))
        successor = candidate;
    block = successor;
  }
  Operation *next = definition ? definition->getNextNode() : block->empty() ? nullptr : &block->front();
  // Casts that belong behind the same value come in the order in which they are made.
  const void *key = definition ? static_cast<const void *>(definition) : block;
  return InsertPoint(block, *nextBehind.insert(key, next).first);
}

OpBuilder::InsertPoint ConversionCasts::findPlace(const Need &need, ValueRange inputs, Operation *user) {
  if (inputs.empty()) {
    // It comes from nowhere, so it may as well come from where the old value was.
    bool isVisible = need.promise->getBlock() && dominance.isDefined(need.promise->getResult(0), user);
    Operation *place = isVisible ? need.promise : user;
    return InsertPoint(place->getBlock(), place);
  }
  // All inputs are defined where the user is, so one of them comes last.
  Value last = inputs[0];
  for (Value input : inputs) {
    Operation *definition = input.getDefiningOp(), *lastDefinition = last.getDefiningOp();
    Operation *site = getSite(input);
    bool isLater = input.getParentBlock() == last.getParentBlock()
                       ? definition && (!lastDefinition || lastDefinition->isBeforeInBlock(definition))
                       : site && dominance.isDefined(last, site);
    if (isLater)
      last = input;
  }
  return findPlaceBehind(last, user);
}

// Making casts.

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

ConversionCasts::Values ConversionCasts::makeCast(const Need &need, ValueRange inputs, InsertPoint place) {
  if (config.buildMaterializations)
    return materializer.make(need.promise, need.converter, inputs, place);
  OperationState state(need.promise->getLoc(), need.promise->getName());
  state.addOperands(inputs);
  state.addTypes(need.promise->getResultTypes());
  Operation *cast = Operation::create(state);
  if (config.attachDebugMaterializationKind) {
    const char *kind = promises.getTerms(need.promise)->isStandIn() ? "source" : "target";
    cast->setAttr("materialization", StringAttr::get(cast->getContext(), kind));
  }
  place.getBlock()->insert(place.getOperation(), cast);
  log.addInserted(cast, InsertPoint());
  return Values(cast->getResults().begin(), cast->getResults().end());
}

Value ConversionCasts::findMade(Value value, Operation *user) {
  Need *need = find(value);
  if (!need)
    return dominance.isDefined(value, user) ? value : Value();
  // One more does no harm where there are so many places already.
  constexpr size_t maxCasts = 100;
  size_t last = need->casts.size(), first = last > maxCasts ? last - maxCasts : 0;
  for (size_t i = last; i-- > first;) {
    const Values &cast = need->casts[i];
    if (std::all_of(cast.begin(), cast.end(), [&](Value made) { return dominance.isDefined(made, user); }))
      return cast[OpResult::castFrom(value).getResultNumber()];
  }
  return Value();
}

Value ConversionCasts::provide(Value value, OpOperand &use) {
  Operation *user = use.getOwner();
  // Each is made after those that it is made of.
  std::vector<Value> waiting = {value};
  while (!waiting.empty()) {
    if (findMade(waiting.back(), user)) {
      waiting.pop_back();
      continue;
    }
    Need *need = find(waiting.back());
    if (!need) {
      user->emitOpError("operand #") << use.getOperandNumber() << " is used before its definition";
      return Value();
    }
    size_t count = waiting.size();
    Values inputs;
    for (Value input : need->inputs)
      if (Value made = findMade(input, user))
        inputs.push_back(made);
      else
        waiting.push_back(input);
    if (waiting.size() != count)
      continue;

    Values cast = makeCast(*need, ValueRange(inputs), findPlace(*need, ValueRange(inputs), user));
    if (!cast.empty())
      need->casts.push_back(cast);
    if (cast.empty() || !findMade(waiting.back(), user)) {
      InFlightDiagnostic error = emitError(need->promise->getLoc());
      error << "the conversion still needs " << describe(need->promise->getResultTypes())
            << ", and can't make it from " << describe(ValueRange(inputs).getTypes());
      error.attachNote(user->getLoc()) << "'" << user->getName() << "' needs it";
      return Value();
    }
  }
  return findMade(value, user);
}

bool ConversionCasts::areSubstitutesInTime() {
  std::vector<Value> substitutes = log.getSubstitutes();
  for (const Need &need : needs)
    substitutes.insert(substitutes.end(), need.inputs.begin(), need.inputs.end());
  PointerMap<bool> seen;
  for (Value value : substitutes) {
    if (find(value) || !seen.insert(value.getAsOpaquePointer(), true).second)
      continue;
    for (OpOperand &use : value.getUses())
      if (!byPromise.find(use.getOwner()) && use.getOwner()->getBlock() && !provide(value, use))
        return false;
  }
  return true;
}

LogicalResult ConversionCasts::make() {
  promises.forEach(0, [&](Operation *promise) {
    needs.push_front({promise, promises.getTerms(promise)->converter, Need::New, {}, {}, {}});
    byPromise.insert(promise, &needs.front());
  });
  for (Need &need : needs)
    settle(need);

  if (!areSubstitutesInTime())
    return failure();
  std::vector<std::pair<OpOperand *, Value>> kept;
  for (Need &need : needs)
    for (OpResult result : need.promise->getResults())
      for (OpOperand &use : result.getUses()) {
        if (byPromise.find(use.getOwner()) || !use.getOwner()->getBlock())
          continue;
        kept.push_back({&use, provide(need.results[result.getResultNumber()], use)});
        if (!kept.back().second)
          return failure();
      }

  // Nothing can fail any more.
  for (auto [use, value] : kept)
    use->set(value);
  for (Need &need : needs)
    need.promise->dropAllReferences();
  for (Need &need : needs)
    need.promise->erase();
  return success();
}

}  // namespace pyxo::detail
