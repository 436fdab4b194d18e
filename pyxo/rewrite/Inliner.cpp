#include "pyxo/rewrite/Inliner.h"

#include <algorithm>
#include <utility>

#include "pyxo/interfaces/BranchOpInterface.h"
#include "pyxo/interfaces/CallOpInterface.h"
#include "pyxo/interfaces/CallableOpInterface.h"
#include "pyxo/interfaces/DialectInlinerInterface.h"
#include "pyxo/interfaces/MemoryEffectOpInterface.h"
#include "pyxo/ir/Builders.h"
#include "pyxo/ir/Dominance.h"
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

/// The inlining of one call. `prepare` does everything that can fail, on a copy of the body outside the
/// program. `apply` then puts the copy in the place of the call.
///
/// The copy begins with a block that converts the arguments, and ends with a block that converts the results.
/// Between them are the blocks of the body.
class InlinePlan {
public:
  InlinePlan(Operation *call, SymbolTableCollection &symbolTables) : call(call), symbolTables(symbolTables) {}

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
        !inliner->isLegalToInline(call, callee, /*wouldBeCloned=*/true) || !subtractBodySize(budget) ||
        !staysWithinNestingLimit() || !isAllowed() ||
        !SymbolTable::keepsMeaningIn(*body, call->getParentOp(), symbolTables))
      return false;
    isSingleBlock = body->hasOneBlock() && inliner->allowSingleBlockOptimization({&body->front()});
    if (!isSingleBlock && !mayHaveSeveralBlocks())
      return false;

    SmallVector<Value, 4> operands, arguments, returned;
    for (Value operand : callInterface.getArgOperands()) {
      // In a graph region, a call may use its own results. Inlining couldn't replace these uses.
      if (operand.getDefiningOp() == call)
        return false;
      operands.push_back(operand);
    }
    Block &first = copy.emplaceBlock(), &last = copy.emplaceBlock();
    return convertAll(operands, body->getArgumentTypes(), callable.getArgAttrsAttr(),
                      &DialectInlinerInterface::handleArgument, first, arguments) &&
           copyBody(arguments, callable.getResultTypes(), returned) &&
           convertAll(returned, call->getResultTypes(), callable.getResAttrsAttr(),
                      &DialectInlinerInterface::handleResult, last, results);
  }

  void apply() {
    call->replaceAllUsesWith(ValueRange(results));
    Block *around = call->getBlock();
    // The operations that convert the arguments, and those of the body's first block, join the block of the
    // call. If the body has no other blocks, those that convert the results join it, too.
    for (int i = 0, joined = isSingleBlock ? 3 : 2; i < joined; ++i) {
      Block &block = copy.front();
      if (!block.empty())
        around->splice(call, block, &block.front(), nullptr);
      block.erase();
    }
    if (!isSingleBlock) {
      if (Operation *next = call->getNextNode())
        copy.back().splice(nullptr, *around, next, nullptr);
      around->getParent()->takeBlocks(copy, around->getNextNode());
    }
    call->erase();
  }

private:
  using HandleValueFn = Value (DialectInlinerInterface::*)(OpBuilder &, Operation *, Operation *, Value,
                                                           DictionaryAttr) const;

  /// Whether the call has memory effects of its own, in addition to those of the callee.
  bool hasEffects() const {
    dosk::SmallVector<SideEffects::EffectInstance<MemoryEffects::Effect>, 4> effects;
    if (auto interface = dyn_cast<MemoryEffectOpInterface>(call))
      interface.getEffects(effects);
    return !effects.empty();
  }

  /// Subtracts the number of operations in the body. Returns false if nothing is left.
  bool subtractBodySize(size_t &budget) const {
    if (budget != 0)
      body->walk([&](Operation *) { budget -= budget != 0; });
    return budget != 0;
  }

  /// Whether the inlined regions stay within the nesting limit. Without this check, functions that each call
  /// the next one from a nested region could exceed it.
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
    return !parent || (!parent->getName().getFacts().limitsBlocks &&
                       getRegionKind(*call->getParentRegion()) != RegionKind::Graph);
  }

  /// Whether the dialects allow the body in the region around the call.
  bool isAllowed() {
    IRMapping mapping;
    return inliner->isLegalToInline(call->getParentRegion(), body, /*wouldBeCloned=*/true, mapping) &&
           isAllowed(*body, mapping) &&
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

  /// Converts `values` to `types`, by operations at the end of `block`. Then passes each converted value to
  /// `handle`, a function of the dialect, and stores what it returns. Returns false if a value can't be
  /// converted.
  bool convertAll(dosk::ArrayRef<Value> values, TypeRange types, ArrayAttr attributes, HandleValueFn handle,
                  Block &block, SmallVector<Value, 4> &converted) {
    if (values.size() != types.size())
      return false;
    OpBuilder builder(call->getContext());
    builder.setInsertionPointToEnd(&block);
    for (unsigned i = 0; i < values.size(); ++i) {
      Value value = values[i];
      if (value.getType() != types[i]) {
        Operation *cast = inliner->materializeCallConversion(builder, value, types[i], call->getLoc());
        if (!cast || cast->getNumResults() != 1 || cast->getResult(0).getType() != types[i])
          return false;
        value = cast->getResult(0);
      }
      auto own =
          attributes && i < attributes.size() ? dyn_cast<DictionaryAttr>(attributes[i]) : DictionaryAttr();
      if (!own)
        own = DictionaryAttr::get(call->getContext());
      converted.push_back((inliner->*handle)(builder, call, callee, value, own));
    }
    return true;
  }

  /// Copies the body, with `arguments` in place of its own, and lets the dialects replace the terminators
  /// that return. Stores the returned values. Returns false if a dialect can't replace a terminator.
  bool copyBody(dosk::ArrayRef<Value> arguments, TypeRange resultTypes, SmallVector<Value, 4> &returned) {
    Block &last = copy.back();
    IRMapping mapping;
    body->cloneInto(&copy, &last, mapping);
    SmallVector<Block *, 4> blocks;
    for (Block *block = copy.front().getNextNode(); block != &last; block = block->getNextNode()) {
      if (block->empty())
        return false;
      blocks.push_back(block);
    }
    for (unsigned i = 0; i < arguments.size(); ++i)
      blocks.front()->getArgument(i).replaceAllUsesWith(arguments[i]);
    inliner->processInlinedCallBlocks(call, blocks);

    for (Type type : resultTypes)
      returned.push_back(last.addArgument(type, call->getLoc()));
    if (isSingleBlock)
      return replaceReturned(&blocks.front()->back(), returned);
    return std::ranges::all_of(
        blocks, [&](Block *block) { return block->back().hasSuccessors() || continueInLast(*block); });
  }

  /// For a body with one block. `returned` contains the arguments of the last block. Replaces each of them by
  /// the value that the terminator returns. Fails if a value has the wrong type, or if the dialect doesn't
  /// know the terminator.
  bool replaceReturned(Operation *terminator, SmallVector<Value, 4> &returned) {
    OpBuilder builder(call->getContext());
    builder.setInsertionPointToEnd(&copy.back());
    // A temporary operation that uses the arguments. The dialect replaces all uses of the arguments. After
    // that, the operands of this operation are the returned values.
    Operation *user =
        builder.create(call->getLoc(), "builtin.unrealized_conversion_cast", ValueRange(returned));
    getInliner(terminator)->handleTerminator(terminator, ValueRange(returned));
    for (unsigned i = 0; i < returned.size(); ++i) {
      Value argument = std::exchange(returned[i], user->getOperand(i));
      if (returned[i] == argument || returned[i].getType() != argument.getType())
        return false;
    }
    user->erase();
    terminator->erase();
    return true;
  }

  /// Lets the dialect replace the terminator of `block` by a branch to the last block.
  bool continueInLast(Block &block) {
    getInliner(&block.back())->handleTerminator(&block.back(), &copy.back());
    if (block.empty() || !block.back().hasSuccessors())
      return false;
    DiagnosticSilence silence;
    return !isa<BranchOpInterface>(&block.back()) ||
           succeeded(detail::verifyBranchOpInterface(&block.back()));
  }

  Operation *call;
  SymbolTableCollection &symbolTables;
  Operation *callee = nullptr;
  Region *body = nullptr;
  DialectInlinerInterface *inliner = nullptr;
  /// Whether the body has one block, whose operations can join the block of the call.
  bool isSingleBlock = false;
  /// The copy of the body, with the two blocks around it. The arguments of the last block are the returned
  /// values. Belongs to the operation around the call, so that dialects can look up symbols from the copy.
  Region copy{call->getParentOp()};
  /// The values that replace the results of the call.
  SmallVector<Value, 4> results;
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
