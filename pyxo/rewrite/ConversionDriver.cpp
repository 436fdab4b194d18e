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
/// How many patterns may fail within others before no operation is tried twice there.
constexpr unsigned maxFailures = 100;

ConversionDriver::ConversionDriver(Operation *root, const ConversionTarget &target,
                                   const FrozenRewritePatternSet &patterns, const ConversionConfig &config,
                                   ConversionMode mode)
    : ForwardingListener(config.listener),
      log(root),
      promises(log, root->getContext()),
      root(root),
      target(target),
      patterns(patterns),
      config(config),
      mode(mode),
      materializer(log, promises, config.listener),
      rewriter(*this, root->getContext(), this) {}

// What it hears.

void ConversionDriver::notifyOperationInserted(Operation *op, OpBuilder::InsertPoint previous) {
  log.addInserted(op, previous);
  // It belongs to whoever started the conversion.
  refuseIf(op == root);
  if (previous.isSet())
    promises.clearEnd(previous.getBlock());
  if (!promises.isPromise(op))
    ForwardingListener::notifyOperationInserted(op, previous);
}

void ConversionDriver::notifyOperationsMoved(Operation *first, Operation *last, Block *previous) {
  log.addMoved(first, last, previous);
  refuseIf(root->getBlock() == first->getBlock() && !root->isBeforeInBlock(first) &&
           !last->isBeforeInBlock(root));
  for (Operation *op = config.listener ? first : nullptr, *next; op; op = next) {
    next = op == last ? nullptr : op->getNextNode();
    if (!promises.isPromise(op))
      config.listener->notifyOperationInserted(op, OpBuilder::InsertPoint(previous, next));
  }
  promises.clearEnd(previous);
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
  promises.forgetUndone();
  for (; !settled.empty() && settled.back().first > start; settled.pop_back())
    isSettled.erase(settled.back().second);
  return false;
}

bool ConversionDriver::legalize(Operation *op, Legality legality) {
  if (legality == Legality::Legal)
    return true;
  bool foldsFirst = config.foldingMode == DialectConversionFoldingMode::BeforePatterns;
  bool foldsLast = config.foldingMode == DialectConversionFoldingMode::AfterPatterns;
  if (depth == maxDepth) {
    isEndless = !isAcceptable(legality);
    return !isEndless;
  }
  ++depth;
  bool isLegalized =
      (foldsFirst && fold(op)) || (!isStuck && applyPatterns(op)) || (!isStuck && foldsLast && fold(op));
  --depth;
  return !isStuck && (isLegalized || isAcceptable(legality));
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
  rewriter.replaceOp(op, ValueRange(values));
  return (log.isSound(start) && legalizeProducts(start)) || undo(start);
}

std::vector<uintptr_t> ConversionDriver::describe(Operation *op) const {
  if (op->getNumRegions() != 0 && !log.isOriginal(op))
    return {};
  std::vector<uintptr_t> description;
  auto add = [&](const void *part) { description.push_back(reinterpret_cast<uintptr_t>(part)); };
  // What the conversion has made may come again at another address.
  auto addOperation = [&](Operation *other) {
    add(log.isOriginal(other) ? other : nullptr);
    add(other->getName().getImpl());
    add(other->getAttrDictionary().getAsOpaquePointer());
  };
  auto addValue = [&](Value value) {
    add(value.getType().getAsOpaquePointer());
    if (Operation *definition = value.getDefiningOp()) {
      addOperation(definition);
      description.push_back(OpResult::castFrom(value).getResultNumber());
    } else {
      add(Attribute(value.getLoc()).getAsOpaquePointer());
      description.push_back(cast<BlockArgument>(value).getArgNumber());
    }
  };

  addOperation(op);
  if (Operation *holder = op->getParentOp())
    addOperation(holder);
  for (Value operand : op->getOperands())
    if (operand)
      for (Value value : promises.getNewest(operand))
        addValue(value);
  for (OpResult result : op->getResults())
    add(result.getType().getAsOpaquePointer());
  return description;
}

bool ConversionDriver::applyPatterns(Operation *op) {
  std::vector<uintptr_t> description;
  if (depth > 1 && failures >= maxFailures) {
    description = describe(op);
    if (inVain.count(description))
      return false;
  }
  for (const RewritePattern *pattern : patterns.getPatternsFor(op->getName())) {
    if (!pattern->hasBoundedRewriteRecursion() &&
        std::find(inProgress.begin(), inProgress.end(), pattern) != inProgress.end())
      continue;
    if (applyPattern(op, *pattern)) {
      isEndless = false;
      return true;
    }
    isEndless &= depth > 1;
    if (isStuck || isEndless)
      return false;
    ++failures;
  }
  if (!description.empty())
    inVain.insert(std::move(description));
  return false;
}

bool ConversionDriver::applyPattern(Operation *op, const RewritePattern &pattern) {
  size_t start = log.size();
  inProgress.push_back(&pattern);
  bool isLegalized = applyRepeatedly(op, pattern) && legalizeProducts(start) && canKeepPromises(start) &&
                     (log.isErased(op) || target.getLegality(op) != Legality::Illegal);
  inProgress.pop_back();
  if (isLegalized)
    return true;
  isStuck |= !config.allowPatternRollback && mode != ConversionMode::Analysis && log.hasChanges(start);
  return !isStuck && undo(start);
}

bool ConversionDriver::applyRepeatedly(Operation *op, const RewritePattern &pattern) {
  for (unsigned i = 0; i < maxRepetitions; ++i) {
    size_t start = log.size();
    rewriter.setInsertionPoint(op);
    rewriter.turn = {nullptr, start};
    notifyPatternBegin(pattern, op);
    LogicalResult status = pattern.matchAndRewrite(op, rewriter);
    notifyPatternEnd(pattern, status);
    // A pattern that has come to its end says so by not matching any more.
    if (failed(status) && i > 0 && !log.hasChanges(start))
      return true;
    if (failed(status) || !log.isSound(start))
      return false;
    if (!pattern.hasBoundedRewriteRecursion() || log.isErased(op) ||
        target.getLegality(op) == Legality::Legal)
      return true;
  }
  return false;
}

/// Whether an operation passes the checks of its class.
static bool isValid(Operation *op) {
  DiagnosticSilence silence;
  return !op->isRegistered() || (succeeded(op->getName().getImpl()->verifyInvariants(op)) &&
                                 succeeded(op->getName().getImpl()->verifyRegionInvariants(op)));
}

/// Whether the operation, if it is a branch, passes what its successors take.
static bool isSoundBranch(Operation *op) {
  if (!op->hasSuccessors() || !isa<BranchOpInterface>(op))
    return true;
  DiagnosticSilence silence;
  return succeeded(verifyBranchOpInterface(op));
}

bool ConversionDriver::areSettled(dosk::ArrayRef<Operation *> hopeless) const {
  return !isStuck && !isEndless && std::all_of(hopeless.begin(), hopeless.end(), [&](Operation *op) {
    return log.isErased(op) || isAcceptable(target.getLegality(op));
  });
}

bool ConversionDriver::legalizeProducts(size_t start) {
  bool hasBranches = false;
  dosk::SmallVector<Operation *, 1> hopeless;
  for (Operation *op : log.getProducts(start)) {
    if (promises.isPromise(op))
      promises.addCopy(op);
    hasBranches |= op->hasSuccessors();
    if (log.isErased(op) || promises.isPromise(op) || isNestedInLegal(op))
      continue;
    Legality legality = target.getLegality(op);
    if (!legalize(op, legality)) {
      // Only who uses it might take it along.
      if (op->use_empty() || isStuck || isEndless)
        return false;
      hopeless.push_back(op);
      continue;
    }
    // Nobody has vouched for it, so it must at least make sense.
    if (legality == Legality::Unknown && !log.isErased(op) && !log.isOriginal(op) && !isValid(op))
      return false;
  }
  if (!areSettled(hopeless))
    return false;
  // Who leads a branch to another block answers for what it passes there.
  if (hasBranches)
    for (Operation *branch : log.getRedirected(start))
      if (!isSoundBranch(branch))
        return false;
  return true;
}

/// Whether the operation that a value comes from is still to be converted, so that nobody knows what the
/// value will be.
bool ConversionDriver::mayChange(Value value) const {
  constexpr unsigned maxSteps = 100;
  for (unsigned steps = 0; steps < maxSteps; ++steps) {
    Operation *source = value.getDefiningOp();
    if (!source)
      source = value.getParentBlock()->getParentOp();
    if (!source || !promises.isPromise(source))
      return source && !isHopeless.find(source) && target.getLegality(source) == Legality::Illegal;
    if (source->getNumOperands() == 0)
      return false;
    value = source->getOperand(0);
  }
  return false;
}

/// Whether there are ways to keep what patterns were promised since then, or no need to. Where there is none,
/// it is better not to have begun.
bool ConversionDriver::canKeepPromises(size_t start) {
  bool areKept = true;
  if (config.buildMaterializations)
    promises.forEach(start, [&](Operation *promise) {
      OperandRange inputs = promise->getOperands();
      areKept = areKept &&
                (promises.getTerms(promise)->isStandIn() || promise->use_empty() ||
                 inputs.getTypes() == promise->getResultTypes() ||
                 std::any_of(inputs.begin(), inputs.end(), [&](Value input) { return mayChange(input); }) ||
                 materializer.canMake(promise));
    });
  return areKept;
}

// Many operations.

std::vector<Operation *> ConversionDriver::collect(dosk::MutableArrayRef<Region> regions) const {
  std::vector<Operation *> operations;
  for (Region &region : regions)
    for (Block &block : region)
      for (Operation &op : block)
        op.walk<WalkOrder::PreOrder>([&](Operation *nested) {
          if (!promises.isPromise(nested))
            operations.push_back(nested);
          return isLegalInside(nested) ? WalkResult::Skip : WalkResult::Advance;
        });
  return operations;
}

LogicalResult ConversionDriver::legalize(Region *region) {
  // These are no products: each pattern may have its turn at them.
  std::vector<const RewritePattern *> outer;
  outer.swap(inProgress);
  std::vector<Operation *> hopeless;
  for (Operation *op : collect({region, 1})) {
    if (log.isErased(op) || isSettled.find(op))
      continue;
    size_t start = log.size();
    if (!legalize(op, target.getLegality(op))) {
      hopeless.push_back(op);
      if (isStuck || isEndless)
        break;
      continue;
    }
    settled.push_back({log.size(), op});
    isSettled.insert(op, log.size() > start);
  }
  outer.swap(inProgress);
  return success(areSettled(hopeless));
}

std::vector<std::pair<Operation *, ConversionTarget::Legality>> ConversionDriver::findUnlegalized() const {
  std::vector<std::pair<Operation *, Legality>> unlegalized;
  root->walk<WalkOrder::PreOrder>([&](Operation *op) {
    Legality legality = promises.isPromise(op) ? Legality::Legal : target.getLegality(op);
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
  const char *reason = isStuck ? "needs a pattern to be undone, which is not allowed"
                       : legality == Legality::Illegal
                           ? "is illegal, and no pattern makes it legal"
                           : "is not known to be legal, and no pattern makes it so";
  op->emitOpError(reason);
}

/// Whether blocks get what they take. Where one has other arguments now, whoever leads there must have been
/// converted too.
static bool areBranchesSound(Operation *root) {
  WalkResult result = root->walk([&](Operation *op) {
    if (isSoundBranch(op))
      return WalkResult::Advance;
    op->emitOpError("does not pass what its successor takes after the conversion");
    return WalkResult::Interrupt;
  });
  return result != WalkResult::Interrupt;
}

LogicalResult ConversionDriver::giveUp() {
  undo(0);
  if (config.unlegalizedOps)
    recordUnlegalized(findUnlegalized());
  return failure();
}

LogicalResult ConversionDriver::run() {
  std::vector<Operation *> operations = {root};
  if (!target.isRecursivelyLegal(root)) {
    std::vector<Operation *> nested = collect(root->getRegions());
    operations.insert(operations.end(), nested.begin(), nested.end());
  }
  std::vector<Operation *> legalizable;
  for (Operation *op : operations) {
    if (const bool *isConverted = isSettled.find(op)) {
      if (*isConverted)
        legalizable.push_back(op);
      continue;
    }
    if (log.isErased(op))
      continue;
    Legality legality = target.getLegality(op);
    size_t start = log.size();
    failures = 0;
    inVain.clear();
    if (!legalize(op, legality))
      isHopeless.insert(op, true);
    else if (legality != Legality::Legal && log.size() > start)
      legalizable.push_back(op);
    if (isStuck && mode != ConversionMode::Analysis) {
      report(op, legality);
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
  if (!areBranchesSound(root) || failed(ConversionCasts(log, promises, materializer, config).make()))
    return giveUp();
  log.keepAll();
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
