#include "pyxo/rewrite/ConversionDriver.h"

#include <algorithm>

#include "pyxo/interfaces/BranchOpInterface.h"
#include "pyxo/ir/Folding.h"

namespace pyxo {

using dosk::failure;
using dosk::LogicalResult;
using dosk::success;

namespace detail {

/// How often a pattern that says it comes to an end may be applied to its own product.
constexpr unsigned maxRepetitions = 10000;
/// How many patterns may be at work inside each other, by the products of one or the regions of another.
constexpr unsigned maxDepth = 500;
/// How many patterns may be undone in a small conversion, and for each operation of a large one.
constexpr size_t maxUndone = 10'000, maxUndoneForEach = 100;

ConversionDriver::ConversionDriver(Operation *root, const ConversionTarget &target,
                                   const FrozenRewritePatternSet &patterns, const ConversionConfig &config,
                                   ConversionMode mode)
    : ForwardingListener(config.listener),
      log(root),
      pendingCasts(log, root->getContext()),
      root(root),
      target(target),
      patterns(patterns),
      config(config),
      mode(mode),
      materializer(log, pendingCasts, config.listener),
      rewriter(*this, root->getContext(), this) {}

// What it hears.

void ConversionDriver::notifyOperationInserted(Operation *op, OpBuilder::InsertPoint previous) {
  log.addInserted(op, previous);
  // It belongs to whoever started the conversion.
  refuseIf(op == root);
  if (!pendingCasts.isPendingCast(op))
    ForwardingListener::notifyOperationInserted(op, previous);
}

void ConversionDriver::notifyOperationsMoved(Operation *first, Operation *last, Block *previous) {
  log.addMoved(first, last, previous);
  refuseIf(root->getBlock() == first->getBlock() && !root->isBeforeInBlock(first) &&
           !last->isBeforeInBlock(root));
  for (Operation *op = config.listener ? first : nullptr, *next; op; op = next) {
    next = op == last ? nullptr : op->getNextNode();
    if (!pendingCasts.isPendingCast(op))
      config.listener->notifyOperationInserted(op, OpBuilder::InsertPoint(previous, next));
  }
}

void ConversionDriver::notifyBlockInserted(Block *block, Region *previous, Block *previousNext) {
  log.addInserted(block, previous, previousNext);
  ForwardingListener::notifyBlockInserted(block, previous, previousNext);
}

void ConversionDriver::notifyMatchFailure(Location location, dosk::function_ref<void(Diagnostic &)> reason) {
  if (config.notifyCallback) {
    Diagnostic diagnostic(location, DiagnosticSeverity::Remark);
    reason(diagnostic);
    config.notifyCallback(diagnostic);
  }
  ForwardingListener::notifyMatchFailure(location, reason);
}

// One operation.

bool ConversionDriver::isNestedInLegal(Operation *op) const {
  while (op != root && (op = op->getParentOp()))
    if (target.isRecursivelyLegal(op))
      return true;
  return false;
}

bool ConversionDriver::undo(size_t start) {
  log.undo(start);
  pendingCasts.forgetUndone();
  for (; !settled.empty() && settled.back().first > start; settled.pop_back())
    changedWhenSettled.erase(settled.back().second);
  return false;
}

bool ConversionDriver::stop(std::string reason) {
  if (whyStopped.empty())
    whyStopped = std::move(reason);
  return false;
}

bool ConversionDriver::legalize(Operation *op, Legality legality) {
  if (legality == Legality::Legal)
    return true;
  if (depth == maxDepth)
    return stop("needs more than " + std::to_string(maxDepth) + " patterns, each for what another has made");
  bool foldsFirst = config.foldingMode == DialectConversionFoldingMode::BeforePatterns;
  bool foldsLast = config.foldingMode == DialectConversionFoldingMode::AfterPatterns;
  ++depth;
  bool isLegalized = (foldsFirst && fold(op)) || applyPatterns(op) || (foldsLast && fold(op));
  --depth;
  return !isStopped() && (isLegalized || isAcceptable(legality));
}

bool ConversionDriver::fold(Operation *op) {
  if (!op->isRegistered() || op->getName().getFacts().isConstantLike)
    return false;
  size_t start = log.size();
  const SavedOperation &saved = log.save(op);
  dosk::SmallVector<OpFoldResult, 4> answers;
  bool folds = succeeded(foldWithConstants(op, answers));
  if (!folds || (answers.empty() && saved.isUnchanged())) {
    log.undo(start);
    return false;
  }
  if (answers.empty()) {
    rewriter.finalizeOpModification(op);
    return target.getLegality(op) == Legality::Legal || undo(start);
  }

  rewriter.setInsertionPoint(op);
  dosk::SmallVector<Value, 4> values;
  for (unsigned i = 0; i < answers.size(); ++i) {
    Value value = answers[i].getValue();
    if (!value) {
      Operation *constant = makeFoldedConstant(op, answers[i].getAttribute(), op->getResult(i).getType());
      if (!constant)
        return undo(start);
      value = rewriter.insert(constant)->getResult(0);
    }
    values.push_back(value);
  }
  size_t turn = pendingCasts.beginTurn(op);
  rewriter.replaceOp(op, ValueRange(values));
  pendingCasts.endTurn(turn);
  return (log.checkSoundness(start) && legalizeNewOrModified(start)) || undo(start);
}

bool ConversionDriver::applyPatterns(Operation *op) {
  for (const RewritePattern *pattern : patterns.getPatternsFor(op->getName())) {
    if (isStopped())
      return false;
    if (!pattern->hasBoundedRewriteRecursion() &&
        std::find(inProgress.begin(), inProgress.end(), pattern) != inProgress.end())
      continue;
    if (applyPattern(op, *pattern))
      return true;
  }
  return false;
}

bool ConversionDriver::applyPattern(Operation *op, const RewritePattern &pattern) {
  size_t start = log.size(), turn = ++turns;
  inProgress.push_back(&pattern);
  bool isLegalized = applyRepeatedly(op, pattern) && legalizeNewOrModified(start) &&
                     canMakeCasts(op, start) &&
                     (log.isErased(op) || target.getLegality(op) != Legality::Illegal);
  inProgress.pop_back();
  if (isLegalized)
    return true;
  bool hasChanges = log.hasChanges(start);
  if (hasChanges && !config.allowPatternRollback && mode != ConversionMode::Analysis)
    return stop("needs a pattern to be undone, which is not allowed");
  if ((hasChanges || turns != turn) && undone++ == mostUndone)
    return stop("needs more than " + std::to_string(mostUndone) + " patterns to be undone");
  return undo(start);
}

bool ConversionDriver::applyRepeatedly(Operation *op, const RewritePattern &pattern) {
  for (unsigned i = 0; i < maxRepetitions; ++i) {
    size_t start = log.size(), turn = pendingCasts.beginTurn(op);
    rewriter.setInsertionPoint(op);
    rewriter.turn = {nullptr, start};
    notifyPatternBegin(pattern, op);
    LogicalResult status = pattern.matchAndRewrite(op, rewriter);
    notifyPatternEnd(pattern, status);
    pendingCasts.endTurn(turn);
    bool checkSoundness = log.checkSoundness(start);
    // A pattern that has come to its end says so by not matching any more.
    if (failed(status) && i > 0 && !log.hasChanges(start))
      return true;
    if (failed(status) || !checkSoundness)
      return false;
    if (!pattern.hasBoundedRewriteRecursion() || log.isErased(op) ||
        target.getLegality(op) == Legality::Legal)
      return true;
  }
  return stop("needs the same pattern more than " + std::to_string(maxRepetitions) + " times");
}

/// Whether the operation, if it is a branch, passes what its successors take.
static bool isSoundBranch(Operation *op) {
  if (!op->hasSuccessors() || !isa<BranchOpInterface>(op))
    return true;
  DiagnosticSilence silence;
  return succeeded(verifyBranchOpInterface(op));
}

bool ConversionDriver::areSettled(dosk::ArrayRef<Operation *> unconverted) {
  return !isStopped() && std::all_of(unconverted.begin(), unconverted.end(), [&](Operation *op) {
    return log.isErased(op) || isAcceptable(target.getLegality(op));
  });
}

bool ConversionDriver::legalizeNewOrModified(size_t start) {
  bool hasBranches = false;
  dosk::SmallVector<Operation *, 1> unconverted;
  for (Operation *op : log.getNewOrModified(start)) {
    hasBranches |= op->hasSuccessors();
    if (log.isErased(op) || pendingCasts.isPendingCast(op))
      continue;
    for (Value operand : op->getOperands())
      if (operand && log.isGone(operand))
        return false;
    Legality legality = isNestedInLegal(op) ? Legality::Legal : target.getLegality(op);
    if (!legalize(op, legality)) {
      // Only who uses it might take it along.
      if (op->use_empty() || isStopped())
        return false;
      unconverted.push_back(op);
      continue;
    }
    // Nobody has vouched for it, so it must at least make sense.
    if (legality == Legality::Unknown && !log.isErased(op) && !log.isOriginal(op) && !isValid(op))
      return false;
  }
  if (!areSettled(unconverted))
    return false;
  // Who leads a branch to another block answers for what it passes there.
  if (hasBranches)
    for (Operation *branch : log.getWithNewSuccessors(start))
      if (!isSoundBranch(branch))
        return false;
  return true;
}

/// Whether the operation that a value comes from is still to be converted, so that nobody knows what the
/// value will be.
bool ConversionDriver::mayChange(Value value) {
  while (true) {
    Operation *source = value.getDefiningOp();
    if (!source)
      source = value.getParentBlock()->getParentOp();
    if (!source || !pendingCasts.isPendingCast(source))
      return source && !obstacles.count(source) && target.getLegality(source) == Legality::Illegal;
    if (source->getNumOperands() == 0)
      return false;
    value = source->getOperand(0);
  }
}

/// Whether there are ways to keep what patterns were promised since then, or no need to. Where there is none,
/// it is better not to have begun.
bool ConversionDriver::canMakeCasts(Operation *op, size_t start) {
  Operation *unkept = nullptr;
  if (config.buildMaterializations)
    pendingCasts.forEach(start, [&](Operation *cast) {
      if (unkept || pendingCasts.getInfo(cast)->isStandIn() || cast->use_empty())
        return;
      PendingCasts::Values inputs = pendingCasts.getInputs(cast);
      if (pendingCasts.findSource(inputs, cast->getResultTypes()).empty() &&
          std::none_of(inputs.begin(), inputs.end(), [&](Value input) { return mayChange(input); }) &&
          !materializer.canMake(cast, ValueRange(inputs)))
        unkept = cast;
    });
  if (!unkept)
    return true;
  PendingCasts::Values inputs = pendingCasts.getInputs(unkept);
  pendingCasts.whyNoPatternWorked =
      "a pattern for it needs " + Materializer::describe(unkept->getResultTypes()) +
      ", which can't be made from " + Materializer::describe(ValueRange(inputs).getTypes());
  notifyMatchFailure(op->getLoc(), [&](Diagnostic &reason) { reason << pendingCasts.whyNoPatternWorked; });
  return false;
}

// Many operations.

void ConversionDriver::collect(Operation *op, std::vector<Operation *> &found) const {
  op->walk<WalkOrder::PreOrder>([&](Operation *nested) {
    if (!pendingCasts.isPendingCast(nested))
      found.push_back(nested);
    return isLegalInside(nested) ? WalkResult::Skip : WalkResult::Advance;
  });
}

LogicalResult ConversionDriver::legalize(Region *region) {
  // These are no products: each pattern may have its turn at them.
  std::vector<const RewritePattern *> outer;
  outer.swap(inProgress);
  std::vector<Operation *> nested, unconverted;
  for (Block &block : *region)
    for (Operation &op : block)
      collect(&op, nested);
  for (Operation *op : nested) {
    if (log.isErased(op) || changedWhenSettled.find(op))
      continue;
    size_t start = log.size();
    if (!legalize(op, target.getLegality(op))) {
      unconverted.push_back(op);
      if (isStopped())
        break;
      continue;
    }
    settled.push_back({log.size(), op});
    changedWhenSettled.insert(op, log.size() > start);
  }
  outer.swap(inProgress);
  return success(areSettled(unconverted));
}

std::vector<std::pair<Operation *, ConversionTarget::Legality>> ConversionDriver::findUnlegalized() {
  std::vector<std::pair<Operation *, Legality>> unlegalized;
  root->walk<WalkOrder::PreOrder>([&](Operation *op) {
    Legality legality = pendingCasts.isPendingCast(op) ? Legality::Legal : target.getLegality(op);
    if (legality != Legality::Legal)
      unlegalized.push_back({op, legality});
    return isLegalInside(op) ? WalkResult::Skip : WalkResult::Advance;
  });
  return unlegalized;
}

void ConversionDriver::recordUnlegalized(
    const std::vector<std::pair<Operation *, Legality>> &operations) const {
  if (config.unlegalizedOps)
    for (auto [op, legality] : operations)
      config.unlegalizedOps->insert(op);
}

void ConversionDriver::report(Operation *op, Legality legality) const {
  bool isIllegal = legality == Legality::Illegal;
  auto found = obstacles.find(op);
  op->emitOpError(isIllegal ? "is illegal, and " : "is not known to be legal, and ")
      << (found != obstacles.end() && !found->second.empty() ? found->second.c_str()
          : isIllegal                                        ? "no pattern makes it legal"
                                                             : "no pattern makes it so");
}

/// Gives each operation what it was promised.
bool ConversionDriver::makeCasts() {
  pendingCasts.takeAllOut();
  ConversionCasts casts(log, pendingCasts, materializer, config);
  auto keep = [&](Operation *op) {
    // Where a block has other arguments now, whoever leads there must have been converted too.
    if (!isSoundBranch(op)) {
      op->emitOpError("does not pass what its successor takes after the conversion");
      return WalkResult::Interrupt;
    }
    return succeeded(casts.provideOperands(op)) ? WalkResult::Advance : WalkResult::Interrupt;
  };
  bool areKept = root->walk<WalkOrder::PreOrder>(keep) != WalkResult::Interrupt;
  // Patterns may have put something beside the root, or changed what is there.
  for (Operation *op : log.getNewOrModified(0, root))
    areKept = areKept && keep(op) != WalkResult::Interrupt;
  for (Operation *op : operations)
    if (areKept && log.isOutside(op, root))
      areKept = op->walk<WalkOrder::PreOrder>(keep) != WalkResult::Interrupt;
  return areKept;
}

LogicalResult ConversionDriver::giveUp() {
  undo(0);
  if (config.unlegalizedOps)
    recordUnlegalized(findUnlegalized());
  return failure();
}

LogicalResult ConversionDriver::run() {
  collect(root, operations);
  mostUndone = std::max(maxUndone, maxUndoneForEach * operations.size());
  std::vector<Operation *> legalizable;
  for (Operation *op : operations) {
    if (const bool *isConverted = changedWhenSettled.find(op)) {
      if (*isConverted)
        legalizable.push_back(op);
      continue;
    }
    if (log.isErased(op))
      continue;
    Legality legality = target.getLegality(op);
    size_t start = log.size();
    pendingCasts.whyNoPatternWorked.clear();
    if (!legalize(op, legality))
      obstacles[op] = pendingCasts.whyNoPatternWorked;
    else if (legality != Legality::Legal && log.size() > start)
      legalizable.push_back(op);
    if (isStopped()) {
      op->emitOpError(whyStopped);
      return giveUp();
    }
  }

  if (mode == ConversionMode::Analysis) {
    undo(0);
    if (config.legalizableOps)
      config.legalizableOps->insert(legalizable.begin(), legalizable.end());
    return success();
  }
  // What counts is what is left: an operation for which there was no way may have gone with another one.
  std::vector<std::pair<Operation *, Legality>> unlegalized = findUnlegalized();
  bool areAcceptable = true;
  for (auto [op, legality] : unlegalized) {
    if (isAcceptable(legality))
      continue;
    report(op, legality);
    areAcceptable = false;
    if (mode == ConversionMode::Full)
      return giveUp();
  }
  if (!makeCasts())
    return giveUp();
  log.commit();
  recordUnlegalized(unlegalized);
  return success(areAcceptable);
}

}  // namespace detail

using detail::ConversionDriver;
using detail::ConversionMode;

LogicalResult applyFullConversion(Operation *op, const ConversionTarget &target,
                                  const FrozenRewritePatternSet &patterns, ConversionConfig config) {
  return ConversionDriver(op, target, patterns, config, ConversionMode::Full).run();
}
LogicalResult applyPartialConversion(Operation *op, const ConversionTarget &target,
                                     const FrozenRewritePatternSet &patterns, ConversionConfig config) {
  return ConversionDriver(op, target, patterns, config, ConversionMode::Partial).run();
}
LogicalResult applyAnalysisConversion(Operation *op, const ConversionTarget &target,
                                      const FrozenRewritePatternSet &patterns, ConversionConfig config) {
  return ConversionDriver(op, target, patterns, config, ConversionMode::Analysis).run();
}

}  // namespace pyxo
