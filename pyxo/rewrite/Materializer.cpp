#include "pyxo/rewrite/Materializer.h"

#include <algorithm>

#include "dosk/Stream.h"

namespace pyxo::detail {

using InsertPoint = OpBuilder::InsertPoint;

namespace {

/// Finds out what functions have made that may do so in several places, put operations into others and erase
/// some again, of which nobody hears. It is what stands between the operations that were there before.
class GapWatch : public OpBuilder::Listener {
public:
  GapWatch(Block *block, OpBuilder::Listener *next) : root(getRoot(block)), next(next) {}

  dosk::SmallVector<Operation *, 2> getOperations() const {
    dosk::SmallVector<Operation *, 2> operations;
    for (size_t i = gaps.size(); i-- > 0;) {
      Operation *op = gaps[i].next ? gaps[i].next->getPrevNode() : gaps[i].block->getTerminator();
      for (; op != gaps[i].previous; op = op->getPrevNode())
        operations.push_back(op);
    }
    std::reverse(operations.begin(), operations.end());
    return operations;
  }

private:
  struct Gap {
    Block *block;
    Operation *previous;
    Operation *next;
  };

  static Operation *getRoot(Block *block) {
    Operation *root = block->getParentOp();
    while (root && root->getParentOp())
      root = root->getParentOp();
    return root;
  }
  bool isNew(Operation *op) const {
    return std::find(inserted.begin(), inserted.end(), op) != inserted.end();
  }

  void notifyOperationInserted(Operation *op, InsertPoint previous) override {
    if (next)
      next->notifyOperationInserted(op, previous);
    // What is in a new operation, or in one that is yet to be made, goes with it.
    for (Operation *holder = op->getParentOp(); holder; holder = holder->getParentOp())
      if (isNew(holder))
        return;
    if (getRoot(op->getBlock()) != root)
      return;
    inserted.push_back(op);
    Gap gap = {op->getBlock(), op->getPrevNode(), op->getNextNode()};
    while (gap.previous && isNew(gap.previous))
      gap.previous = gap.previous->getPrevNode();
    while (gap.next && isNew(gap.next))
      gap.next = gap.next->getNextNode();
    if (std::none_of(gaps.begin(), gaps.end(),
                     [&](const Gap &other) { return other.block == gap.block && other.next == gap.next; }))
      gaps.push_back(gap);
  }
  void notifyBlockInserted(Block *block, Region *previous, Block *previousNext) override {
    if (next)
      next->notifyBlockInserted(block, previous, previousNext);
  }

  /// The outermost operation.
  Operation *root;
  OpBuilder::Listener *next;
  /// Some of them may be gone.
  dosk::SmallVector<Operation *, 4> inserted;
  dosk::SmallVector<Gap, 2> gaps;
};

}  // namespace

bool isValid(Operation *op) {
  DiagnosticSilence silence;
  return !op->isRegistered() || (succeeded(op->getName().getImpl()->verifyInvariants(op)) &&
                                 succeeded(op->getName().getImpl()->verifyRegionInvariants(op)));
}

Materializer::Values Materializer::call(Operation *cast, const TypeConverter *converter, ValueRange inputs,
                                        InsertPoint place, OpBuilder::Listener *next) {
  if (!converter)
    return {};
  GapWatch watch(place.getBlock(), next);
  OpBuilder builder(cast->getContext(), &watch);
  builder.restoreInsertionPoint(place);
  TypeRange types = cast->getResultTypes();
  Values results;
  if (Type originalType = pendingCasts.getInfo(cast)->originalType) {
    dosk::SmallVector<Value> values =
        converter->materializeTargetConversion(builder, cast->getLoc(), types, inputs, originalType);
    results.append(values.begin(), values.end());
  } else {
    results.push_back(converter->materializeSourceConversion(builder, cast->getLoc(), types[0], inputs));
  }
  bool isComplete = std::find(results.begin(), results.end(), Value()) == results.end();
  for (Operation *op : watch.getOperations()) {
    log.addInserted(op, InsertPoint());
    isComplete &= isValid(op);
  }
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
  question.push_back(nullptr);
  for (Type type : cast->getResultTypes())
    question.push_back(type.getAsOpaquePointer());
  if (possible.count(question))
    return true;

  Operation *place = cast;
  while (pendingCasts.isPendingCast(place) && !place->use_empty())
    place = *place->getUsers().begin();
  if (!place->getBlock())
    return true;
  size_t start = log.size();
  bool isPossible = !call(cast, infos.converter, inputs, {place->getBlock(), place}, nullptr).empty();
  log.undo(start);
  if (isPossible)
    possible.insert(std::move(question));
  return isPossible;
}

}  // namespace pyxo::detail
