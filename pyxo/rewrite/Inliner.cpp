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

/// Operations that turn some values into others, made ahead of their place. The values that go in are the
/// arguments of the block they wait in.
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

  /// Puts the operations in front of another one and gives them their real inputs.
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

/// Everything that must be known, and everything that can fail, before a call is replaced.
class InlinePlan {
public:
  InlinePlan(Operation *call, SymbolTableCollection &symbolTables)
      : call(call), symbolTables(symbolTables), arguments(call->getLoc()), results(call->getLoc()) {}

  /// `budget` is how many operations may still be looked at, and copied; what this call takes is taken off.
  bool prepare(size_t &budget) {
    auto callInterface = dyn_cast<CallOpInterface>(call);
    if (!callInterface || !call->getParentRegion() || call->isKnownTerminator() || call->hasSuccessors())
      return false;
    callee = callInterface.resolveCallableInTable(&symbolTables);
    auto callable = callee ? dyn_cast<CallableOpInterface>(callee) : CallableOpInterface();
    body = callable ? callable.getCallableRegion() : nullptr;
    inliner = getInliner(call);
    // Control that went back to the start of the body would go back to before the call.
    if (!body || body->empty() || !body->front().use_empty() || !inliner || hasEffects() ||
        !takeBodyFrom(budget) || !staysShallow() || !isAllowed() ||
        !(isSingleBlock() || mayHoldSeveralBlocks()) || !keepsMeaning())
      return false;

    for (Value operand : callInterface.getArgOperands()) {
      // Where order means nothing a call may take its own results. Nothing could stand for them then.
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
    // The body may hold the call itself, so it is copied before anything changes.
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

  /// Whether the call itself does something to memory, beside what the callee does.
  bool hasEffects() const {
    dosk::SmallVector<SideEffects::EffectInstance<MemoryEffects::Effect>, 4> effects;
    if (auto interface = dyn_cast<MemoryEffectOpInterface>(call))
      interface.getEffects(effects);
    return !effects.empty();
  }

  /// Whether names mean where the call is what they mean in the callee.
  bool keepsMeaning() {
    for (Block &block : *body)
      for (Operation &op : block)
        if (!SymbolTable::keepsMeaningIn(&op, call->getParentOp(), symbolTables))
          return false;
    return true;
  }

  bool takeBodyFrom(size_t &budget) const {
    for (Block &block : *body)
      for (Operation &op : block) {
        WalkResult result = op.walk([&](Operation *) {
          if (budget == 0)
            return WalkResult::Interrupt;
          --budget;
          return WalkResult::Advance;
        });
        if (result == WalkResult::Interrupt)
          return false;
      }
    return true;
  }

  /// Whether the regions of the body may nest in those around the call. Functions that each hold the call of
  /// the next one deep inside would else pile up.
  bool staysShallow() const {
    unsigned levels = 0;
    for (Operation *holder = call->getParentOp(); holder && levels < detail::deepestNesting;
         holder = holder->getParentOp())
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

  /// Whether the region around the call could be split into blocks.
  bool mayHoldSeveralBlocks() const {
    Operation *holder = call->getParentOp();
    if (!holder)
      return true;
    auto kind = dyn_cast<RegionKindInterface>(holder);
    return !holder->getName().getFacts().limitsBlocks &&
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
  /// Values from around the function may not be there where the call is.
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

  /// Values of the types `from` become values of the types `to`, and the dialect has its say on each.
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

  /// Tries the hook on a copy of each terminator that leaves the body: some dialects don't know how to go on
  /// after it.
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
                          : !canGoOn(own, place.back(), continuation))
        return false;
    }
    return true;
  }

  /// Whether a terminator has something for each result, here an argument of `results`.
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
  /// Whether control can go from a terminator to the block that follows the call, with what that takes.
  static bool canGoOn(DialectInlinerInterface *own, Operation &terminator, Block &continuation) {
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

  /// The operations of the body stand where the call stood; the operands of its terminator are the results.
  void replaceByOneBlock(Block *inlined) {
    Operation *terminator = &inlined->back();
    SmallVector<Value, 4> finalResults = newResults;
    // Something must stand for the results until the terminator says what they are.
    SmallVector<Type, 4> resultTypes;
    for (BlockArgument input : results.getInputs())
      resultTypes.push_back(input.getType());
    OpBuilder builder(call);
    Operation *stand =
        builder.create(call->getLoc(), "builtin.unrealized_conversion_cast", {}, TypeRange(resultTypes));
    SmallVector<Value, 4> standing(stand->getResults().begin(), stand->getResults().end());
    results.moveBefore(call, ValueRange(standing), finalResults);
    call->replaceAllUsesWith(ValueRange(finalResults));
    getInliner(terminator)->handleTerminator(terminator, ValueRange(standing));
    terminator->erase();
    // What was made of the results stands between here and the call; the body comes before that.
    if (!inlined->empty())
      call->getBlock()->splice(stand, *inlined, &inlined->front(), nullptr);
    inlined->erase();
    stand->erase();
    call->erase();
  }

  /// Control enters the first inlined block and comes back to what followed the call.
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

/// The calls nested in an operation, except those in operations whose dialect keeps them to itself. They come
/// in their order: from the last one to the first, each would hand on all uses of those behind it.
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
  // Forty functions that each call the next one twice would make a million million copies of the last.
  size_t budget = std::max<size_t>(100'000, 10 * size);
  SymbolTableCollection symbolTables;
  for (Operation *call : calls) {
    // Symbol tables in a call go with it, and others may come to lie where they were.
    if (call->getNumRegions() != 0)
      symbolTables = SymbolTableCollection();
    InlinePlan plan(call, symbolTables);
    if (plan.prepare(budget))
      plan.apply();
  }
}

}  // namespace pyxo
