/*
 * Runs a type converter's callback for a cast and accepts its values only if none is null, the new
 * operations pass their verifiers and the types equal those of the cast's results. During the
 * callback, a listener notes where operations are inserted. Those still in place afterwards go
 * into the change log, so a trial can be undone by cutting the log back to its earlier size.
 * Trials and real runs share this path and differ in the listener that hears of the insertions.
 */
#include "pyxo/rewrite/Materializer.h"

#include <algorithm>

#include "dosk/Stream.h"

namespace pyxo::detail {

using InsertPoint = OpBuilder::InsertPoint;

namespace {

/// Finds the operations that a materialization function has inserted. Records their places, because the
/// function may erase some of them again without a notification.
class InsertionWatch : public ForwardingListener {
public:
  InsertionWatch(Operation *outermost, RewriterBase::Listener *next)
      : ForwardingListener(next), outermost(outermost) {}

  // Walks backwards from each place to the first old operation, so erased operations are never
  // read. If x and y were inserted between the old A and B, the walk from B collects y and x,
  // stops at A, and the final reversal gives x, y.
  std::vector<Operation *> getOperations() const {
    std::vector<Operation *> operations;
    for (auto [block, behind] : places)
      for (Operation *op = behind ? behind->getPrevNode() : block->getTerminator(); op && isNew(op);
           op = op->getPrevNode())
        operations.push_back(op);
    std::reverse(operations.begin(), operations.end());
    return operations;
  }

private:
  bool isNew(Operation *op) const {
    return std::find(inserted.begin(), inserted.end(), op) != inserted.end();
  }
  void notifyOperationInserted(Operation *op, InsertPoint previous) override {
    ForwardingListener::notifyOperationInserted(op, previous);
    // Skips operations nested in new ones: they are erased together.
    Operation *parent = op->getParentOp();
    while (parent && parent != outermost && !isNew(parent))
      parent = parent->getParentOp();
    if (parent != outermost)
      return;
    inserted.push_back(op);
    // The anchor must be an old operation, because a new one may be erased later. If x is inserted
    // before B and then y before x, both get the place B, which is stored once so that neither is
    // returned twice.
    std::pair<Block *, Operation *> place(op->getBlock(), op->getNextNode());
    while (place.second && isNew(place.second))
      place.second = place.second->getNextNode();
    if (std::find(places.begin(), places.end(), place) == places.end())
      places.insert(places.begin(), place);
  }

  /// The outermost operation.
  Operation *outermost;
  /// May contain erased operations, so the pointers are only compared.
  std::vector<Operation *> inserted;
  /// Where new operations are, latest first: the block, and the first old operation behind them.
  std::vector<std::pair<Block *, Operation *>> places;
};

}  // namespace

std::optional<std::string> findFault(Operation *op) {
  // Must exist before the verifiers run, since it holds the error they report.
  DiagnosticSilence silence;
  if (!op->isRegistered() || (succeeded(op->getName().getImpl()->verifyInvariants(op)) &&
                              succeeded(op->getName().getImpl()->verifyRegionInvariants(op))))
    return std::nullopt;
  return silence.getLastError();
}

Materializer::Values Materializer::call(Operation *cast, const TypeConverter *converter, ValueRange inputs,
                                        InsertPoint place, RewriterBase::Listener *next) {
  if (!converter)
    return {};
  // Climbs to the top, so that insertions far from `place` are noticed too.
  Operation *outermost = place.getBlock()->getParentOp();
  while (outermost && outermost->getParentOp())
    outermost = outermost->getParentOp();
  InsertionWatch watch(outermost, next);
  OpBuilder builder(cast->getContext(), &watch);
  builder.restoreInsertionPoint(place);
  TypeRange types = cast->getResultTypes();
  Values results;
  // An original type selects the target conversion, which may return several values. The source
  // conversion returns one, so it suits only casts with a single result.
  if (Type originalType = pendingCasts.getInfo(cast)->originalType) {
    dosk::SmallVector<Value> values =
        converter->materializeTargetConversion(builder, cast->getLoc(), types, inputs, originalType);
    results.append(values.begin(), values.end());
  } else {
    results.push_back(converter->materializeSourceConversion(builder, cast->getLoc(), types[0], inputs));
  }
  bool isComplete = std::find(results.begin(), results.end(), Value()) == results.end();
  // Logs all operations even after a fault, since an undo has to remove them as well.
  for (Operation *op : watch.getOperations()) {
    log.addInserted(op, InsertPoint());
    isComplete &= !findFault(op);
  }
  // The types are read only if no value is null.
  return isComplete && ValueRange(results).getTypes() == types ? results : Values();
}

std::string Materializer::describe(TypeRange types) {
  if (types.empty())
    return "nothing";
  std::string text;
  dosk::raw_string_ostream stream(text);
  for (size_t i = 0; i < types.size(); ++i)
    stream << (i ? ", " : "") << types[i];
  return text;
}

bool Materializer::canMake(Operation *cast, ValueRange inputs) {
  const PendingCasts::CastInfo &infos = *pendingCasts.getInfo(cast);
  std::vector<const void *> question = {infos.converter, infos.originalType.getAsOpaquePointer()};
  for (Type type : inputs.getTypes())
    question.push_back(type.getAsOpaquePointer());
  // Separates inputs from results. Without it, (i32) to (i32, f32) and (i32, i32) to (f32) would
  // be the same question.
  question.push_back(nullptr);
  for (Type type : cast->getResultTypes())
    question.push_back(type.getAsOpaquePointer());
  // A cast outside a block offers no place for a trial and counts as possible. Failures aren't
  // stored, so they are tried again.
  if (!cast->getBlock() || possible.count(question))
    return true;

  size_t start = log.size();
  bool isPossible = !call(cast, infos.converter, inputs, {cast->getBlock(), cast}, nullptr).empty();
  log.undo(start);
  if (isPossible)
    possible.insert(std::move(question));
  return isPossible;
}

}  // namespace pyxo::detail
