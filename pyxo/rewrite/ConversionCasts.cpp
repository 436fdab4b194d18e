#include "pyxo/rewrite/ConversionCasts.h"

#include <algorithm>

namespace pyxo::detail {

using dosk::failure;
using dosk::LogicalResult;
using dosk::success;

static LogicalResult reportUndefined(OpOperand &use, bool isCycle = false) {
  return use.getOwner()->emitOpError("operand #")
         << use.getOperandNumber()
         << (isCycle ? " depends only on itself after the conversion" : " is used before its definition");
}

/// Reports that no type converter can make the real cast that `user` needs.
static void reportMissing(Operation *cast, ValueRange inputs, Operation *user) {
  InFlightDiagnostic error = emitError(cast->getLoc());
  error << "the conversion still needs " << Materializer::describe(cast->getResultTypes())
        << ", and can't make it from " << Materializer::describe(inputs.getTypes());
  error.attachNote(user->getLoc()) << "'" << user->getName() << "' needs it";
}

Operation *ConversionCasts::findNext(Operation *cast) {
  Operation *next = cast;
  while (pendingCasts.isPendingCast(next) && !nextBehind.find(next))
    next = next->getNextNode();
  if (Operation *const *behind = nextBehind.find(next))
    next = *behind;
  // Also stores the result for all casts in between, so that a long row of casts is searched only once.
  for (; cast != next && nextBehind.insert(cast, next).second; cast = cast->getNextNode()) {
  }
  return next;
}

ConversionCasts::Values ConversionCasts::makeCast(Operation *cast, ValueRange inputs, Operation *next) {
  const PendingCasts::CastInfo &info = *pendingCasts.getInfo(cast);
  OpBuilder::InsertPoint place(cast->getBlock(), next);
  if (config.buildMaterializations)
    return materializer.make(cast, info.converter, inputs, place);

  OpBuilder builder(cast->getContext());
  builder.restoreInsertionPoint(place);
  Operation *copy = builder.create(cast->getLoc(), cast->getName(), inputs, cast->getResultTypes());
  log.addInserted(copy, OpBuilder::InsertPoint());
  if (config.attachDebugMaterializationKind)
    copy->setAttr("materialization", builder.getStringAttr(info.isStandIn() ? "source" : "target"));
  return Values(copy->getResults());
}

const ConversionCasts::Values &ConversionCasts::makeCastOnce(Operation *cast, ValueRange inputs) {
  Operation *next = findNext(cast);
  std::vector<const void *> key = {cast->getBlock(), next, inputs.empty() ? cast : nullptr,
                                   pendingCasts.getInfo(cast)->isStandIn() ? this : nullptr};
  for (Value input : inputs)
    key.push_back(input.getAsOpaquePointer());
  for (Type type : cast->getResultTypes())
    key.push_back(type.getAsOpaquePointer());
  auto [equal, isNew] = made.emplace(std::move(key), Values());
  if (isNew) {
    Operation *previous = next ? next->getPrevNode() : &cast->getBlock()->back();
    equal->second = makeCast(cast, inputs, next);
    for (Operation *op = previous->getNextNode(); op != next; op = op->getNextNode())
      nextBehind.insert(op, next);
  }
  return equal->second;
}

const ConversionCasts::Values *ConversionCasts::getReplacements(Operation *first, OpOperand &use) {
  // A stack in place of recursion, because chains of casts may be long. A cast stays on it until the casts
  // that define its inputs are replaced, and is then visited again.
  std::vector<Operation *> waiting = {first};
  dosk::SetVector<Operation *> visited;
  bool isCycle = false;
  // Replaces those values that come from other pending casts. If one of these casts has no replacement yet,
  // puts it on the stack and returns false.
  auto replaceCasts = [&](Values &values) {
    size_t count = waiting.size();
    for (Value &value : values) {
      Operation *definition = value.getDefiningOp();
      if (const Values *found = results.find(definition)) {
        value = (*found)[OpResult::castFrom(value).getResultNumber()];
      } else if (pendingCasts.isPendingCast(definition)) {
        // In a graph region, pending casts may form a cycle.
        isCycle |= visited.contains(definition);
        waiting.push_back(definition);
      }
    }
    return waiting.size() == count;
  };
  while (!waiting.empty() && !isCycle) {
    Operation *cast = waiting.back();
    if (results.find(cast)) {
      waiting.pop_back();
      continue;
    }
    visited.insert(cast);
    Values inputs = pendingCasts.getInputs(cast);
    Values replacement =
        pendingCasts.findOriginals(inputs, cast->getResultTypes(), *pendingCasts.getInfo(cast));
    Values &values = replacement.empty() ? inputs : replacement;
    bool isBehindInputs = std::ranges::all_of(values, [&](Value value) { return isDefined(value, cast); });
    if (!replaceCasts(values))
      continue;
    // In unreachable code, a pending cast might be before one of its inputs. If so, moves it before its user.
    if (!isBehindInputs) {
      for (Value value : values)
        if (!isDefined(value, use.getOwner()))
          return (void)reportUndefined(use), nullptr;
      nextBehind.erase(cast);
      pendingCasts.insert(cast, {use.getOwner()->getBlock(), use.getOwner()});
    }
    if (replacement.empty())
      replacement = makeCastOnce(cast, ValueRange(inputs));
    if (replacement.empty())
      return reportMissing(cast, ValueRange(inputs), use.getOwner()), nullptr;
    // A materialization function may return an existing value, which may itself come from a pending cast.
    if (replaceCasts(replacement))
      results.insert(cast, replacement);
  }
  if (isCycle)
    return (void)reportUndefined(use, /*isCycle=*/true), nullptr;
  return results.find(first);
}

void ConversionCasts::copyCastsBeforeUser(OpOperand &first) {
  std::vector<OpOperand *> uses = {&first};
  for (size_t i = 0; i < uses.size() && i < PendingCasts::maxValues; ++i) {
    OpOperand &use = *uses[i];
    Operation *user = use.getOwner(), *cast = use.get() ? use.get().getDefiningOp() : nullptr;
    if (!pendingCasts.isPendingCast(cast))
      continue;
    unsigned number = OpResult::castFrom(use.get()).getResultNumber();
    // If an earlier user already needed this cast, `results` has the values that replaced it. They may be at
    // another place, so this checks them instead of the cast.
    const Values *known = results.find(cast);
    if (isDefined(known ? (*known)[number] : use.get(), user))
      continue;
    Operation *copy = pendingCasts.copy(cast, cast->getOperands(), {user->getBlock(), user});
    log.setOperand(use, copy->getResult(number));
    for (OpOperand &input : copy->getOpOperands())
      uses.push_back(&input);
  }
}

LogicalResult ConversionCasts::provideOperands(Operation *op) {
  for (OpOperand &use : op->getOpOperands()) {
    if (use.get() && pendingCasts.isPendingCast(use.get().getDefiningOp())) {
      copyCastsBeforeUser(use);
      const Values *values = getReplacements(use.get().getDefiningOp(), use);
      if (!values)
        return failure();
      log.setOperand(use, (*values)[OpResult::castFrom(use.get()).getResultNumber()]);
    }
    if (use.get() && !isDefined(use.get(), op))
      return reportUndefined(use);
  }
  return success();
}

}  // namespace pyxo::detail
