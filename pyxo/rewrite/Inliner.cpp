#include "pyxo/rewrite/Inliner.h"

#include <algorithm>

#include "pyxo/interfaces/BranchOpInterface.h"
#include "pyxo/interfaces/CallOpInterface.h"
#include "pyxo/interfaces/CallableOpInterface.h"
#include "pyxo/interfaces/DialectInlinerInterface.h"
#include "pyxo/interfaces/MemoryEffectOpInterface.h"
#include "pyxo/interfaces/RegionKindInterface.h"
#include "pyxo/ir/Builders.h"
#include "pyxo/ir/IRMapping.h"
#include "pyxo/ir/Nesting.h"
#include "pyxo/ir/SymbolTable.h"

namespace pyxo {

using dosk::SmallVector;

namespace {

DialectInlinerInterface *getInliner(Operation *op) {
  Dialect *dialect = op->getDialect();
  return dialect ? dialect->getInterface<DialectInlinerInterface>() : nullptr;
}

/// Operations that convert the arguments or results of a call. They are created before it is certain that the
/// call can be inlined. Until then, they are in a block outside the program, and the arguments of this block
/// represent their inputs.
class PreparedConversions {
public:
  explicit PreparedConversions(Location location) : location(location) {}

  BlockArgument addInput(Type type) { return block.addArgument(type, location); }
  OpBuilder getBuilder(PYXOContext *context) {
    OpBuilder builder(context);
    builder.setInsertionPointToEnd(&block);
    return builder;
  }
  dosk::ArrayRef<BlockArgument> getInputs() const { return block.getArguments(); }

  /// Moves the operations in front of `op`, and replaces the arguments of the block by `inputs`.
  void moveBefore(Operation *op, ValueRange inputs, SmallVector<Value, 4> &outputs) {
    for (unsigned i = 0; i < block.getNumArguments(); ++i) {
      for (Value &output : outputs)
        if (output == block.getArgument(i))
          output = inputs[i];
      block.getArgument(i).replaceAllUsesWith(inputs[i]);
    }
    if (!block.empty())
      op->getBlock()->splice(op, block, &block.front(), nullptr);
  }

private:
  Location location;
  Block block;
};

/// The inlining of one call. `prepare` does everything that can fail, without a change to the program.
/// `apply` then replaces the call.
class InlinePlan {
public:
  InlinePlan(Operation *call, SymbolTableCollection &symbolTables)
      : call(call), symbolTables(symbolTables), arguments(call->getLoc()), results(call->getLoc()) {}

  /// Returns whether the call can be inlined. `budget` is the number of operations that may still be copied;
  /// the operations of this call's body are subtracted.
  bool prepare(size_t &budget) {
    auto callInterface = dyn_cast<CallOpInterface>(call);
    if (!callInterface || !call->getParentRegion() || call->isKnownTerminator() || call->hasSuccessors())
      return false;
    callee = callInterface.resolveCallableInTable(&symbolTables);
    auto callable = callee ? dyn_cast<CallableOpInterface>(callee) : CallableOpInterface();
    body = callable ? callable.getCallableRegion() : nullptr;
    inliner = getInliner(call);
    // Rejects a body with branches to its first block: they would also repeat the operations in front of the
    // call.
    if (!body || body->empty() || !body->front().use_empty() || !inliner || hasEffects() ||
        !subtractBodySize(budget) || !staysWithinNestingLimit() || !isAllowed() ||
        !(isSingleBlock() || mayHaveSeveralBlocks()) ||
        !SymbolTable::keepsMeaningIn(*body, call->getParentOp(), symbolTables))
      return false;

    for (Value operand : callInterface.getArgOperands()) {
      // In a graph region, a call may use its own results. Inlining couldn't replace these uses.
      if (operand.getDefiningOp() == call)
        return false;
      operands.push_back(operand);
    }
    SmallVector<Type, 4> resultTypes(callable.getResultTypes().begin(), callable.getResultTypes().end());
    return convertAll(arguments, TypeRange(ValueRange(operands)), body->getArgumentTypes(),
                      callable.getArgAttrsAttr(), &DialectInlinerInterface::handleArgument, newArguments) &&
           convertAll(results, resultTypes, call->getResultTypes(), callable.getResAttrsAttr(),
                      &DialectInlinerInterface::handleResult, newResults) &&
           canReplaceTerminators(resultTypes);
  }

  void apply() {
    // The body may contain the call itself, so it is copied before anything changes.
    Region copy;
    IRMapping mapping;
    body->cloneInto(&copy, nullptr, mapping);
    arguments.moveBefore(call, ValueRange(operands), newArguments);
    for (unsigned i = 0; i < newArguments.size(); ++i)
      copy.getArgument(i).replaceAllUsesWith(newArguments[i]);
    SmallVector<Block *, 4> blocks;
    for (Block &block : copy)
      blocks.push_back(&block);

    Block *before = call->getBlock();
    bool joinsBlock = isSingleBlock();
    Block *after = joinsBlock ? before->getNextNode() : before->splitBlock(call);
    before->getParent()->takeBlocks(copy, after);
    inliner->processInlinedCallBlocks(call, blocks);
    if (joinsBlock)
      replaceByOneBlock(blocks.front());
    else
      replaceByBlocks(before, blocks, after);
  }

private:
  using HandleValueFn = Value (DialectInlinerInterface::*)(OpBuilder &, Operation *, Operation *, Value,
                                                           DictionaryAttr) const;

  bool isSingleBlock() const {
    return body->hasOneBlock() && inliner->allowSingleBlockOptimization({&body->front()});
  }

  /// Whether the call has memory effects of its own, in addition to those of the callee.
  bool hasEffects() const {
    dosk::SmallVector<SideEffects::EffectInstance<MemoryEffects::Effect>, 4> effects;
    if (auto interface = dyn_cast<MemoryEffectOpInterface>(call))
      interface.getEffects(effects);
    return !effects.empty();
  }

  /// Returns whether the budget is not used up.
  bool subtractBodySize(size_t &budget) const {
    if (budget != 0)
      body->walk([&](Operation *) { budget -= budget != 0; });
    return budget != 0;
  }

  /// Whether the inlined regions stay within the nesting limit. Otherwise, functions that each call the next
  /// one from a nested region could exceed it.
  bool staysWithinNestingLimit() const {
    unsigned levels = 0;
    for (Operation *parent = call->getParentOp(); parent && levels < detail::deepestNesting;
         parent = parent->getParentOp())
      ++levels;
    return nestsWithin(*body, detail::deepestNesting - levels);
  }
  static bool nestsWithin(Region &region, unsigned levels) {
    for (Block &block : region)
      for (Operation &op : block)
        for (Region &nested : op.getRegions())
          if (levels == 0 || !nestsWithin(nested, levels - 1))
            return false;
    return true;
  }

  /// Whether the region around the call may have several blocks.
  bool mayHaveSeveralBlocks() const {
    Operation *parent = call->getParentOp();
    if (!parent)
      return true;
    auto kind = dyn_cast<RegionKindInterface>(parent);
    return !parent->getName().getFacts().limitsBlocks &&
           (!kind || kind.getRegionKind(call->getParentRegion()->getRegionNumber()) == RegionKind::SSACFG);
  }

  bool isAllowed() {
    IRMapping mapping;
    if (!inliner->isLegalToInline(call, callee, /*wouldBeCloned=*/true) ||
        !inliner->isLegalToInline(call->getParentRegion(), body, /*wouldBeCloned=*/true, mapping))
      return false;
    return isAllowed(*body, mapping) &&
           (callee->getName().getFacts().isIsolatedFromAbove || isSelfContained());
  }
  /// Whether the body uses no values from outside the function. These may not be available at the call.
  bool isSelfContained() const {
    WalkResult result = callee->walk([&](Operation *op) {
      for (Value operand : op->getOperands())
        if (op != callee && !body->isAncestor(operand.getParentRegion()))
          return WalkResult::Interrupt;
      return WalkResult::Advance;
    });
    return result != WalkResult::Interrupt;
  }
  bool isAllowed(Region &region, IRMapping &mapping) {
    for (Block &block : region) {
      for (Operation &op : block) {
        DialectInlinerInterface *own = getInliner(&op);
        if (!own || !own->isLegalToInline(&op, call->getParentRegion(), /*wouldBeCloned=*/true, mapping))
          return false;
        if (!own->shouldAnalyzeRecursively(&op))
          continue;
        for (Region &nested : op.getRegions())
          if (!isAllowed(nested, mapping))
            return false;
      }
    }
    return true;
  }

  /// Creates operations that convert values of the types `from` to the types `to`, and calls the dialect's
  /// hook `handle` for each result. Returns false if that is impossible.
  bool convertAll(PreparedConversions &conversions, TypeRange from, TypeRange to, ArrayAttr attributes,
                  HandleValueFn handle, SmallVector<Value, 4> &outputs) {
    if (from.size() != to.size())
      return false;
    for (Type type : from)
      conversions.addInput(type);
    OpBuilder builder = conversions.getBuilder(call->getContext());
    for (unsigned i = 0; i < from.size(); ++i) {
      Value value = conversions.getInputs()[i];
      if (from[i] != to[i]) {
        Operation *converted = inliner->materializeCallConversion(builder, value, to[i], call->getLoc());
        if (!converted || converted->getNumResults() != 1 || converted->getResult(0).getType() != to[i])
          return false;
        value = converted->getResult(0);
      }
      auto own =
          attributes && i < attributes.size() ? dyn_cast<DictionaryAttr>(attributes[i]) : DictionaryAttr();
      if (!own)
        own = DictionaryAttr::get(call->getContext());
      outputs.push_back((inliner->*handle)(builder, call, callee, value, own));
    }
    return true;
  }

  /// Tests the dialect's hook on a copy of each terminator that leaves the body, because some dialects can't
  /// replace every terminator.
  bool canReplaceTerminators(dosk::ArrayRef<Type> resultTypes) {
    for (Block &block : *body) {
      if (block.empty())
        return false;
      Operation &terminator = block.back();
      if (terminator.getNumSuccessors())
        continue;
      DialectInlinerInterface *own = getInliner(&terminator);
      Region trial;
      Block &place = trial.emplaceBlock();
      Block &continuation = trial.emplaceBlock();
      for (Type type : resultTypes)
        continuation.addArgument(type, call->getLoc());
      place.push_back(terminator.clone());
      if (isSingleBlock() ? !canReplaceResults(own, place.back(), continuation)
                          : !canBranchTo(own, place.back(), continuation))
        return false;
    }
    return true;
  }

  /// Whether the hook replaces each result of the call by a value of the correct type. For this test, the
  /// arguments of the block `results` take the place of the call's results.
  bool canReplaceResults(DialectInlinerInterface *own, Operation &terminator, Block &results) const {
    OpBuilder builder(call->getContext());
    builder.setInsertionPointToEnd(&results);
    Operation *user = builder.create(call->getLoc(), "builtin.unrealized_conversion_cast",
                                     ValueRange(results.getArguments()));
    own->handleTerminator(&terminator, ValueRange(results.getArguments()));
    for (unsigned i = 0; i < results.getNumArguments(); ++i) {
      Value value = user->getOperand(i);
      if (value.getParentBlock() == &results || value.getType() != results.getArgument(i).getType())
        return false;
    }
    return true;
  }
  /// Whether the hook replaces the terminator by a branch to the block behind the call, with correct operands
  /// for this block.
  static bool canBranchTo(DialectInlinerInterface *own, Operation &terminator, Block &continuation) {
    Block *place = terminator.getBlock();
    own->handleTerminator(&terminator, &continuation);
    if (place->empty() || !place->back().getNumSuccessors())
      return false;
    auto branch = dyn_cast<BranchOpInterface>(&place->back());
    if (!branch)
      return true;
    SuccessorOperands given = branch.getSuccessorOperands(0);
    if (given.size() != continuation.getNumArguments())
      return false;
    for (unsigned i = 0; i < given.size(); ++i)
      if (given[i] && given[i].getType() != continuation.getArgument(i).getType())
        return false;
    return true;
  }

  /// Moves the operations of the body in front of the call. The operands of the terminator replace the
  /// results of the call.
  void replaceByOneBlock(Block *inlined) {
    Operation *terminator = &inlined->back();
    SmallVector<Value, 4> finalResults = newResults;
    // The results of a placeholder represent the results of the call until the terminator's hook replaces
    // them.
    SmallVector<Type, 4> resultTypes;
    for (BlockArgument input : results.getInputs())
      resultTypes.push_back(input.getType());
    OpBuilder builder(call);
    Operation *placeholder =
        builder.create(call->getLoc(), "builtin.unrealized_conversion_cast", {}, TypeRange(resultTypes));
    SmallVector<Value, 4> placeholders(placeholder->getResults().begin(), placeholder->getResults().end());
    results.moveBefore(call, ValueRange(placeholders), finalResults);
    call->replaceAllUsesWith(ValueRange(finalResults));
    getInliner(terminator)->handleTerminator(terminator, ValueRange(placeholders));
    terminator->erase();
    // Inserts the body in front of the placeholder. The operations that convert the results are behind it,
    // because they use values of the body.
    if (!inlined->empty())
      call->getBlock()->splice(placeholder, *inlined, &inlined->front(), nullptr);
    inlined->erase();
    placeholder->erase();
    call->erase();
  }

  /// Replaces the call by several blocks. Control enters the first one, and continues in `after`, which
  /// contains the operations behind the call.
  void replaceByBlocks(Block *before, dosk::ArrayRef<Block *> inlined, Block *after) {
    SmallVector<Value, 4> returned;
    for (BlockArgument input : results.getInputs())
      returned.push_back(after->addArgument(input.getType(), call->getLoc()));
    SmallVector<Value, 4> finalResults = newResults;
    results.moveBefore(call, ValueRange(returned), finalResults);
    call->replaceAllUsesWith(ValueRange(finalResults));
    call->erase();
    for (Block *block : inlined)
      if (!block->back().getNumSuccessors())
        getInliner(&block->back())->handleTerminator(&block->back(), after);
    Block *entry = inlined.front();
    before->splice(nullptr, *entry, &entry->front(), nullptr);
    entry->replaceAllUsesWith(before);
    entry->erase();
  }

  Operation *call;
  SymbolTableCollection &symbolTables;
  Operation *callee = nullptr;
  Region *body = nullptr;
  DialectInlinerInterface *inliner = nullptr;
  SmallVector<Value, 4> operands;
  PreparedConversions arguments;
  PreparedConversions results;
  SmallVector<Value, 4> newArguments;
  SmallVector<Value, 4> newResults;
};

/// Collects the calls nested in an operation, except those in operations whose dialect excludes them.
///
/// The calls are inlined from first to last, because a function may return its argument. If `%1` is f(%0),
/// `%2` is f(%1) and `%3` is f(%2), each use changes only once, to `%0`. From last to first, the uses of `%3`
/// would change three times: to `%2`, to `%1` and to `%0`.
void collectCalls(Operation *op, std::vector<Operation *> &calls) {
  DialectInlinerInterface *inliner = getInliner(op);
  if (inliner && !inliner->shouldAnalyzeRecursively(op))
    return;
  for (Region &region : op->getRegions())
    for (Block &block : region)
      for (Operation &nested : block) {
        collectCalls(&nested, calls);
        if (isa<CallOpInterface>(&nested))
          calls.push_back(&nested);
      }
}

}  // namespace

void inlineCalls(Operation *op) {
  std::vector<Operation *> calls;
  collectCalls(op, calls);
  size_t size = 0;
  op->walk([&](Operation *) { ++size; });
  // Limits exponential growth: if each of 40 functions calls the next one twice, the last one would be copied
  // 2^40 times.
  size_t budget = std::max<size_t>(100'000, 10 * size);
  SymbolTableCollection symbolTables;
  for (Operation *call : calls) {
    // Symbol tables inside the call are erased with it. New operations may get their addresses, so the cached
    // tables are discarded.
    if (call->getNumRegions() != 0)
      symbolTables = SymbolTableCollection();
    InlinePlan plan(call, symbolTables);
    if (plan.prepare(budget))
      plan.apply();
  }
}

}  // namespace pyxo
