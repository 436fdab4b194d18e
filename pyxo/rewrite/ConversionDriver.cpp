#include "pyxo/rewrite/ConversionDriver.h"

#include <algorithm>

#include "pyxo/interfaces/BranchOpInterface.h"
#include "pyxo/ir/BuiltinOps.h"

namespace pyxo {

using dosk::failure;
using dosk::LogicalResult;
using dosk::success;

namespace detail {

/// How many patterns may be applied in a row, each to the result of the last. Loop peeling needs thousands.
constexpr size_t maxPatternsInARow = 10'000;
/// How many patterns that convert a region may be nested. Each of them calls the driver recursively.
constexpr unsigned maxRegionDepth = 500;
/// How many patterns may be undone: in a small conversion, and for each operation of a large one.
constexpr size_t maxUndone = 10'000, maxUndoneForEach = 100;

ConversionDriver::ConversionDriver(Operation *startOperation, const ConversionTarget &target,
                                   const FrozenRewritePatternSet &patterns, const ConversionConfig &config,
                                   ConversionMode mode)
    : ForwardingListener(config.listener),
      log(startOperation),
      pendingCasts(log, startOperation->getContext()),
      startOperation(startOperation),
      target(target),
      patterns(patterns),
      config(config),
      mode(mode),
      materializer(log, pendingCasts, config.listener),
      rewriter(*this, startOperation->getContext(), this) {}

void ConversionDriver::notifyOperationInserted(Operation *op, OpBuilder::InsertPoint previous) {
  log.addInserted(op, previous);
  // The start operation must not be moved, because the caller still needs it at its place.
  refuseIf(op == startOperation);
  if (!pendingCasts.isPendingCast(op))
    ForwardingListener::notifyOperationInserted(op, previous);
}

void ConversionDriver::notifyOperationsMoved(Operation *first, Operation *last, Block *previous) {
  log.addMoved(first, last, previous);
  refuseIf(startOperation->getBlock() == first->getBlock() && !startOperation->isBeforeInBlock(first) &&
           !last->isBeforeInBlock(startOperation));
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

bool ConversionDriver::isNestedInLegal(Operation *op) const {
  while (op != startOperation && (op = op->getParentOp()))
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

bool ConversionDriver::stopEndless(const RewritePattern &pattern, size_t limit) {
  return stop("is still not legal after " + std::to_string(limit) + " patterns in a row, the last of them '" +
              pattern.getDebugName().str() + "'");
}

bool ConversionDriver::legalize(Operation *op, Legality legality) {
  if (legality == Legality::Legal)
    return true;
  size_t outer = attempts.size();
  beginAttempt(op, legality);
  while (true) {
    Attempt &attempt = attempts.back();
    // If `beginNextProduct` adds an attempt for a product, the loop continues with this attempt.
    if (attempt.step && beginNextProduct(*attempt.step))
      continue;
    bool isConverted = attempt.step && finishStep(attempt);
    if (!isConverted && beginNextStep(attempt))
      continue;
    bool isLegalized = !isStopped() && (isConverted || isAcceptable(attempt.legality));
    Operation *finished = attempt.op;
    Legality before = attempt.legality;
    attempts.pop_back();
    if (attempts.size() == outer)
      return isLegalized;
    judgeProduct(*attempts.back().step, finished, before, isLegalized);
  }
}

void ConversionDriver::beginAttempt(Operation *op, Legality legality) {
  Attempt &attempt = attempts.emplace_back(Attempt{op, legality});
  bool mayFold = op->isRegistered() && !op->getName().getFacts().isConstantLike;
  if (mayFold && config.foldingMode == DialectConversionFoldingMode::BeforePatterns)
    attempt.candidates.push_back(nullptr);
  dosk::ArrayRef<const RewritePattern *> found = patterns.getPatternsFor(op->getName());
  attempt.candidates.append(found.begin(), found.end());
  if (mayFold && config.foldingMode == DialectConversionFoldingMode::AfterPatterns)
    attempt.candidates.push_back(nullptr);
}

bool ConversionDriver::enter(const RewritePattern *pattern, const Attempt &attempt) {
  if (!pattern || pattern->hasBoundedRewriteRecursion())
    return true;
  if (std::ranges::find(inProgress, pattern) == inProgress.end()) {
    inProgress.push_back(pattern);
    return true;
  }
  if (!isAcceptable(attempt.legality))
    notifyMatchFailure(attempt.op->getLoc(), [&](Diagnostic &reason) {
      reason << "pattern '" << pattern->getDebugName()
             << "' needs setHasBoundedRewriteRecursion() to be applied to operations that it created";
    });
  return false;
}

bool ConversionDriver::beginNextStep(Attempt &attempt) {
  while (!isStopped() && attempt.nextCandidate < attempt.candidates.size()) {
    const RewritePattern *pattern = attempt.candidates[attempt.nextCandidate++];
    if (!enter(pattern, attempt))
      continue;
    Step &step = attempt.step.emplace(Step{pattern, log.size(), pattern ? ++patternCount : patternCount});
    if (apply(pattern, attempt.op)) {
      step.end = log.size();
      step.products = log.getNewOrModified(step.start).takeEntries();
      return true;
    }
    undo(step);
  }
  return false;
}

LogicalResult ConversionDriver::fold(Operation *op) {
  const SavedOperation &saved = log.save(op);
  dosk::SmallVector<Value, 4> values;
  if (succeeded(rewriter.tryFold(op, values)))
    rewriter.replaceOp(op, ValueRange(values));
  else if (saved.isUnchanged())
    return failure();
  else
    rewriter.finalizeOpModification(op);
  return success();
}

LogicalResult ConversionDriver::applyOnce(const RewritePattern *pattern, Operation *op) {
  PendingCasts::Turn turn(pendingCasts, op);
  rewriter.setInsertionPoint(op);
  rewriter.converter = nullptr;
  if (!pattern)
    return fold(op);
  notifyPatternBegin(*pattern, op);
  LogicalResult status = pattern->matchAndRewrite(op, rewriter);
  notifyPatternEnd(*pattern, status);
  return status;
}

bool ConversionDriver::apply(const RewritePattern *pattern, Operation *op) {
  for (size_t i = 0; i < maxPatternsInARow; ++i) {
    size_t start = log.size();
    LogicalResult status = applyOnce(pattern, op);
    bool isSound = log.checkSoundness(start);
    // Folds and patterns with bounded recursion are repeated until they change nothing any more.
    if (failed(status) && i > 0 && !log.hasChanges(start))
      return true;
    if (succeeded(status) && !isSound)
      status = rewriter.notifyMatchFailure(op,
                                           "patterns can't erase or move the operation that the conversion "
                                           "started on, nor erase a block that is still a successor");
    if (failed(status))
      return false;
    if ((pattern && !pattern->hasBoundedRewriteRecursion()) || log.isErased(op) ||
        target.getLegality(op) == Legality::Legal)
      return true;
  }
  return pattern && stopEndless(*pattern, maxPatternsInARow);
}

bool ConversionDriver::beginNextProduct(Step &step) {
  while (!step.hasFailed && step.nextProduct < step.products.size()) {
    Operation *op = step.products[step.nextProduct++];
    if (log.isErased(op) || pendingCasts.isPendingCast(op))
      continue;
    for (Value operand : op->getOperands())
      if (operand && log.isGone(operand))
        return fail(step, op, "with an erased operand");
    Legality legality = isNestedInLegal(op) ? Legality::Legal : target.getLegality(op);
    if (legality == Legality::Legal)
      continue;
    if (step.pattern && attempts.size() >= maxPatternsInARow)
      return stopEndless(*step.pattern, maxPatternsInARow);
    beginAttempt(op, legality);
    return true;
  }
  return false;
}

static dosk::StringRef describe(ConversionTarget::Legality legality) {
  return legality == ConversionTarget::Legality::Illegal ? "illegal" : "unknown to the target";
}

void ConversionDriver::judgeProduct(Step &step, Operation *op, Legality before, bool isLegalized) {
  if (isLegalized) {
    // If the target doesn't know a new operation, the operation must at least be valid.
    bool mustBeValid = before == Legality::Unknown && !log.isErased(op) && !log.isOriginal(op);
    // The driver keeps the reason for each operation that it can't convert, so a long one is cut.
    if (std::optional<std::string> fault = mustBeValid ? findFault(op) : std::nullopt)
      fail(step, op, fault->empty() ? "invalid" : "invalid: " + fault->substr(0, 1000));
  } else if (op->use_empty() || isStopped()) {
    fail(step, op, describe(before));
  } else {
    // Not a failure yet: converting the users of its results may erase this operation.
    step.toRecheck.push_back(op);
  }
}

bool ConversionDriver::fail(Step &step, Operation *op, dosk::StringRef state) {
  step.hasFailed = true;
  if (step.pattern && !isStopped()) {
    whyUndone = "pattern '" + step.pattern->getDebugName().str() + "' leaves '" +
                op->getName().getStringRef().str() + "' " + state.str();
    notifyMatchFailure(op->getLoc(), [&](Diagnostic &reason) { reason << whyUndone; });
  }
  return false;
}

/// Whether a branch passes the right operands to its successors. True for all other operations.
static bool isSoundBranch(Operation *op) {
  if (!op->hasSuccessors() || !isa<BranchOpInterface>(op))
    return true;
  DiagnosticSilence silence;
  return succeeded(verifyBranchOpInterface(op));
}

Operation *ConversionDriver::findUnsettled(dosk::ArrayRef<Operation *> unconverted) {
  for (Operation *op : unconverted)
    if (!log.isErased(op) && !isAcceptable(target.getLegality(op)))
      return op;
  return nullptr;
}

bool ConversionDriver::finishStep(Attempt &attempt) {
  Step &step = *attempt.step;
  if (step.pattern)
    step.toRecheck.push_back(attempt.op);
  if (Operation *op = step.hasFailed ? nullptr : findUnsettled(step.toRecheck))
    fail(step, op, describe(target.getLegality(op)));
  // A pattern that changes the successors of a branch must also pass the right operands.
  for (Operation *op : log.getWithNewSuccessors(step.start, step.end))
    if (!step.hasFailed && !isSoundBranch(op))
      fail(step, op, "with wrong operands for a successor");
  if (step.hasFailed || isStopped() || (step.pattern && !canMakeCasts(attempt.op, step)))
    return undo(step);
  leave(step.pattern);
  return true;
}

bool ConversionDriver::undo(const Step &step) {
  leave(step.pattern);
  bool hasChanges = step.pattern && log.hasChanges(step.start);
  // `undone` counts patterns that changed something, and steps during which other patterns were tried.
  if (hasChanges && !config.allowPatternRollback && mode != ConversionMode::Analysis)
    stop("needs a pattern to be undone, which is not allowed: " +
         (step.end != 0 ? whyUndone
                        : "pattern '" + step.pattern->getDebugName().str() + "' failed after a change"));
  else if ((hasChanges || patternCount != step.patternNumber) && undone++ == mostUndone)
    stop("needs more than " + std::to_string(mostUndone) + " patterns to be undone");
  return undo(step.start);
}

/// Whether the operation that defines a value may still be converted, and so change the value's type.
bool ConversionDriver::mayChange(Value value) {
  while (true) {
    Operation *source = value.getDefiningOp();
    if (!source)
      source = value.getParentBlock()->getParentOp();
    if (!source || !pendingCasts.isPendingCast(source))
      return source && !unconvertible.count(source) && target.getLegality(source) == Legality::Illegal;
    if (source->getNumOperands() == 0)
      return false;
    value = source->getOperand(0);
  }
}

/// Whether all pending casts that a pattern needs can be made. If not, the driver tries another pattern.
bool ConversionDriver::canMakeCasts(Operation *op, const Step &step) {
  if (!config.buildMaterializations)
    return true;
  // A cast is left out if existing values can be used instead, or if all its users are left out. `getMade`
  // returns the newest cast first, so the loop reaches each cast after the casts that use it.
  dosk::SetVector<Operation *> leftOut;
  auto isLeftOut = [&](Operation *user) { return leftOut.contains(user); };
  for (Operation *cast : pendingCasts.getMade(step.start, step.end)) {
    if (pendingCasts.getInfo(cast)->isStandIn() || cast->use_empty())
      continue;
    PendingCasts::Values inputs = pendingCasts.getInputs(cast);
    if (!pendingCasts.findOriginals(inputs, cast->getResultTypes(), *pendingCasts.getInfo(cast)).empty() ||
        std::ranges::all_of(cast->getUsers(), isLeftOut)) {
      leftOut.insert(cast);
      continue;
    }
    if (std::any_of(inputs.begin(), inputs.end(), [&](Value input) { return mayChange(input); }) ||
        materializer.canMake(cast, ValueRange(inputs)))
      continue;
    whyUndone = "a pattern for it needs " + Materializer::describe(cast->getResultTypes()) +
                ", which can't be made from " + Materializer::describe(ValueRange(inputs).getTypes());
    notifyMatchFailure(op->getLoc(), [&](Diagnostic &reason) { reason << whyUndone; });
    return false;
  }
  return true;
}

void ConversionDriver::collect(Operation *op, std::vector<Operation *> &found) const {
  op->walk<WalkOrder::PreOrder>([&](Operation *nested) {
    if (!pendingCasts.isPendingCast(nested))
      found.push_back(nested);
    return isLegalInside(nested) ? WalkResult::Skip : WalkResult::Advance;
  });
}

LogicalResult ConversionDriver::legalize(Region *region) {
  if (regionDepth == maxRegionDepth)
    return success(stopEndless(*attempts.back().step->pattern, maxRegionDepth));
  ++regionDepth;
  // In the region, the patterns in progress may be applied again, so this empties their list for now.
  std::vector<const RewritePattern *> outer = std::exchange(inProgress, {});
  std::vector<Operation *> nested;
  for (Block &block : *region)
    for (Operation &op : block)
      collect(&op, nested);
  std::vector<Operation *> unconverted = legalize(nested);
  inProgress = std::move(outer);
  --regionDepth;
  return success(!isStopped() && !findUnsettled(unconverted));
}

std::vector<Operation *> ConversionDriver::legalize(const std::vector<Operation *> &found) {
  std::vector<Operation *> unconverted;
  for (Operation *op : found) {
    if (isStopped())
      break;
    if (log.isErased(op))
      continue;
    size_t start = log.size();
    Legality legality = target.getLegality(op);
    // Skips converted operations, unless converting an enclosing operation made them illegal again.
    if (isAcceptable(legality) && changedWhenSettled.find(op))
      continue;
    whyUndone.clear();
    if (legalize(op, legality)) {
      // The conversion of an outer region will visit the operations of this region again. Records that `op`
      // is done, so that it is skipped then. An analysis returns these records as its result.
      if (regionDepth != 0 || mode == ConversionMode::Analysis) {
        settled.push_back({log.size(), op});
        *changedWhenSettled.insert(op, false).first |= legality != Legality::Legal && log.size() > start;
      }
      continue;
    }
    unconverted.push_back(op);
    if (regionDepth == 0)
      unconvertible[op] = whyUndone;
  }
  return unconverted;
}

std::vector<std::pair<Operation *, ConversionTarget::Legality>> ConversionDriver::findUnlegalized() {
  std::vector<std::pair<Operation *, Legality>> unlegalized;
  startOperation->walk<WalkOrder::PreOrder>([&](Operation *op) {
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
  std::string reason = legality == Legality::Illegal ? "no pattern makes it legal" : "no pattern makes it so";
  if (auto found = unconvertible.find(op); found != unconvertible.end() && !found->second.empty())
    reason = found->second;
  op->emitOpError(legality == Legality::Illegal ? "is illegal, and " : "is not known to be legal, and ")
      << reason;
}

/// Removes casts of earlier conversions that only reverse pending casts.
void ConversionDriver::removeRoundTrips() {
  dosk::SetVector<Operation *> casts;
  for (Operation *inner : pendingCasts.getMade(0, log.size()))
    for (Operation *user : inner->getUsers())
      if (isa<UnrealizedConversionCastOp>(user) && !pendingCasts.isPendingCast(user))
        casts.insert(user);
  for (Operation *cast : casts) {
    PendingCasts::Values source =
        UnrealizedConversionCastOp::findOriginals(cast->getOperands(), cast->getResultTypes());
    if (source.empty())
      continue;
    PendingCasts::Turn turn(pendingCasts, cast);
    // An undone pattern may have left the insertion point at an operation that no longer exists.
    rewriter.setInsertionPoint(cast);
    rewriter.replaceOp(cast, ValueRange(source));
  }
}

/// Replaces all pending casts, and checks the operands of all remaining operations.
bool ConversionDriver::makeCasts() {
  ConversionCasts casts(log, pendingCasts, materializer, config);
  auto finish = [&](Operation *op) {
    if (pendingCasts.isPendingCast(op))
      return WalkResult::Advance;
    // The conversion may have changed the arguments of a block, but not the branches to it.
    if (!isSoundBranch(op)) {
      op->emitOpError("does not pass what its successor takes after the conversion");
      return WalkResult::Interrupt;
    }
    return succeeded(casts.provideOperands(op)) ? WalkResult::Advance : WalkResult::Interrupt;
  };
  bool areFinished = startOperation->walk<WalkOrder::PreOrder>(finish) != WalkResult::Interrupt;
  // Patterns may also have changed operations outside of the start operation, or moved operations there. If
  // several moved together, the log only names the first. So this also checks the users of pending casts, and
  // all operations that existed before the conversion.
  dosk::SetVector<Operation *> outside = log.getNewOrModified(0, startOperation);
  for (Operation *cast : pendingCasts.getMade(0, log.size()))
    for (Operation *user : cast->getUsers())
      if (log.isOutside(user, startOperation))
        outside.insert(user);
  for (Operation *op : outside)
    areFinished = areFinished && finish(op) != WalkResult::Interrupt;
  for (Operation *op : operations)
    if (areFinished && log.isOutside(op, startOperation))
      areFinished = op->walk<WalkOrder::PreOrder>(finish) != WalkResult::Interrupt;
  pendingCasts.removeAll();
  return areFinished;
}

LogicalResult ConversionDriver::giveUp() {
  undo(0);
  if (config.unlegalizedOps)
    recordUnlegalized(findUnlegalized());
  return failure();
}

LogicalResult ConversionDriver::run() {
  collect(startOperation, operations);
  mostUndone = std::max(maxUndone, maxUndoneForEach * operations.size());
  std::vector<Operation *> unconverted = legalize(operations);
  std::vector<std::pair<Operation *, Legality>> unlegalized;
  for (size_t round = 0; !isStopped() && mode != ConversionMode::Analysis; ++round) {
    removeRoundTrips();
    unlegalized = findUnlegalized();
    // The conversion of other operations may have made an operation illegal, for example by moving it.
    std::vector<Operation *> untried;
    for (auto [op, legality] : unlegalized)
      if (!isAcceptable(legality) && !unconvertible.count(op))
        untried.push_back(op);
    if (untried.empty() || round == maxPatternsInARow)
      break;
    unconverted = legalize(untried);
  }
  if (isStopped()) {
    unconverted.back()->emitOpError(whyStopped);
    return giveUp();
  }
  if (mode == ConversionMode::Analysis) {
    for (Operation *op : operations)
      if (const bool *isConverted = changedWhenSettled.find(op);
          config.legalizableOps && isConverted && *isConverted)
        config.legalizableOps->insert(op);
    undo(0);
    return success();
  }
  bool areAcceptable = true;
  for (auto [op, legality] : unlegalized)
    if (!isAcceptable(legality)) {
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
