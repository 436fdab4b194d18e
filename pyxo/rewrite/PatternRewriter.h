#pragma once

#include "pyxo/ir/Builders.h"
#include "pyxo/rewrite/Pattern.h"

namespace pyxo {

/// Changes IR and announces every change when it is made.
///
/// The virtual functions are the primitives: everything else is made of them, so a rewriter that overrides
/// them sees, and can take back, all that a pattern does.
class PYXO_EXPORT RewriterBase : public OpBuilder {
public:
  /// Hears of every change. Whatever a notification names is alive while it runs. One call of the rewriter
  /// announces the outermost thing that it makes, moves or erases, never what is nested in it.
  class PYXO_EXPORT Listener : public OpBuilder::Listener {
  public:
    Listener() : OpBuilder::Listener(Kind::Rewriter) {}

    virtual void notifyBlockErased([[maybe_unused]] Block *block) {}
    virtual void notifyOperationModified([[maybe_unused]] Operation *op) {}
    virtual void notifyOperationReplaced(Operation *op, Operation *replacement) {
      notifyOperationReplaced(op, ValueRange(replacement->getResults()));
    }
    virtual void notifyOperationReplaced([[maybe_unused]] Operation *op,
                                         [[maybe_unused]] ValueRange replacement) {}
    virtual void notifyOperationErased([[maybe_unused]] Operation *op) {}
    virtual void notifyPatternBegin([[maybe_unused]] const Pattern &pattern, [[maybe_unused]] Operation *op) {
    }
    virtual void notifyPatternEnd([[maybe_unused]] const Pattern &pattern,
                                  [[maybe_unused]] dosk::LogicalResult status) {}
    /// The reason is put into words only when the callback is called.
    virtual void notifyMatchFailure([[maybe_unused]] Location location,
                                    [[maybe_unused]] dosk::function_ref<void(Diagnostic &)> reason) {}

    static bool classof(const OpBuilder::Listener *listener) { return listener->getKind() == Kind::Rewriter; }
  };

  // Replacing and erasing.

  /// Value i takes over the uses of result i, then `op` goes. Types are not compared; results without a value
  /// count as erased, surplus values are ignored. The values may be operands of `op`.
  virtual void replaceOp(Operation *op, ValueRange values);
  virtual void replaceOp(Operation *op, Operation *replacement);
  template <class OpT, class... Args>
  OpT replaceOpWithNewOp(Operation *op, Args &&...arguments) {
    OpT replacement = create<OpT>(op->getLoc(), std::forward<Args>(arguments)...);
    replaceOp(op, replacement.getOperation());
    return replacement;
  }
  /// Erases an operation with all that is nested in it. Uses of its results that remain get a value of the
  /// same type that comes from nowhere.
  virtual void eraseOp(Operation *op);
  /// Erases a block with its operations. One that is still a successor of an outside operation stays.
  virtual void eraseBlock(Block *block);

  // Changes in place: everything that is changed by hand stands between a start and its end.

  virtual void startOpModification([[maybe_unused]] Operation *op) {}
  virtual void finalizeOpModification(Operation *op);
  template <class Change>
  void modifyOpInPlace(Operation *op, Change &&change) {
    startOpModification(op);
    change();
    finalizeOpModification(op);
  }
  /// Gives each use another value, as a modification of its own.
  virtual void replaceAllUsesWith(Value from, Value to);
  void replaceAllUsesWith(ValueRange from, ValueRange to);
  /// Announced like the replacement of the operation, which stays all the same.
  void replaceAllOpUsesWith(Operation *op, ValueRange values);
  virtual void replaceUsesWithIf(Value from, Value to, dosk::function_ref<bool(OpOperand &)> shouldReplace,
                                 bool *allReplaced = nullptr);

  // Moving.

  /// Moves an operation to the place before `before`, or to the end of the block.
  virtual void moveOpBefore(Operation *op, Block *block, Operation *before);
  void moveOpBefore(Operation *op, Operation *other);
  void moveOpAfter(Operation *op, Operation *other);
  virtual void moveBlockBefore(Block *block, Region *region, Block *before);
  /// The operation and all after it start the new block.
  virtual Block *splitBlock(Block *block, Operation *before);
  /// Moves all operations of `source` before `before`, or to the end of `destination`, and removes the block.
  /// Its arguments become the given values, its users name `destination`.
  virtual void inlineBlockBefore(Block *source, Block *destination, Operation *before,
                                 ValueRange values = {});
  void inlineBlockBefore(Block *source, Operation *before, ValueRange values = {}) {
    inlineBlockBefore(source, before->getBlock(), before, values);
  }
  void mergeBlocks(Block *source, Block *destination, ValueRange values = {}) {
    inlineBlockBefore(source, destination, nullptr, values);
  }
  /// Moves all blocks of `region`; the destination may belong to no operation yet. Within one region nothing
  /// moves.
  void inlineRegionBefore(Region &region, Region &parent, Block *before);

  /// Always a failure; the reason goes to the listener, if it is one for rewriters.
  template <class Where>
  dosk::LogicalResult notifyMatchFailure(Where &&where, dosk::function_ref<void(Diagnostic &)> reason) {
    if constexpr (std::is_convertible_v<Where, Location>)
      return reportMatchFailure(where, reason);
    else
      return reportMatchFailure(where->getLoc(), reason);
  }
  template <class Where>
  dosk::LogicalResult notifyMatchFailure(Where &&where, dosk::StringRef reason) {
    return notifyMatchFailure(std::forward<Where>(where),
                              [&](Diagnostic &diagnostic) { diagnostic << reason; });
  }

protected:
  explicit RewriterBase(PYXOContext *context, OpBuilder::Listener *listener = nullptr)
      : OpBuilder(context, listener) {}

  Listener *getRewriteListener() const {
    return listener && Listener::classof(listener) ? static_cast<Listener *>(listener) : nullptr;
  }
  /// Moves insertion points off an operation that is about to go.
  void leaveOperation(Operation *op);
  /// The same for a block, of which listeners hear.
  void leaveBlock(Block *block);
  /// Moves an operation, if there is one, and all after it.
  void moveRestBefore(Operation *first, Block *block, Operation *before);
  /// A value of the same type that comes from nowhere, for uses of something that is about to go. Not
  /// announced.
  Value makePlaceholder(Value value, Operation *before);
  void replaceRemainingUses(Value value);
  /// The same for the results of an operation and for all values in it.
  void replaceRemainingUses(Operation *op);

private:
  dosk::LogicalResult reportMatchFailure(Location location, dosk::function_ref<void(Diagnostic &)> reason);
};

/// The rewriter that patterns get.
class PYXO_EXPORT PatternRewriter : public RewriterBase {
public:
  explicit PatternRewriter(PYXOContext *context, OpBuilder::Listener *listener = nullptr)
      : RewriterBase(context, listener) {}
};

/// A rewriter for code that is no pattern.
class PYXO_EXPORT IRRewriter : public RewriterBase {
public:
  explicit IRRewriter(PYXOContext *context, OpBuilder::Listener *listener = nullptr)
      : RewriterBase(context, listener) {}
};

}  // namespace pyxo
