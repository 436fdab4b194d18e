#pragma once

#include "pyxo/ir/Builders.h"
#include "pyxo/rewrite/Pattern.h"

namespace pyxo {

/// Changes IR, and notifies a listener of every change.
///
/// The virtual functions are the basic changes, and all other functions call them. So a derived class can
/// override the virtual functions to observe and undo every change.
class PYXO_EXPORT RewriterBase : public OpBuilder {
public:
  /// Is notified of every change. The operations and blocks in a notification exist until it returns. If
  /// something is created, moved or erased together with nested operations, there is only a notification for
  /// the outermost one.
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
    /// `reason` writes the message, and is only called if the message is needed.
    virtual void notifyMatchFailure([[maybe_unused]] Location location,
                                    [[maybe_unused]] dosk::function_ref<void(Diagnostic &)> reason) {}

    static bool classof(const OpBuilder::Listener *listener) { return listener->getKind() == Kind::Rewriter; }
  };

  // Replacing and erasing.

  /// Replaces the uses of each result by the value with the same index, then erases `op`. Doesn't compare
  /// types. Surplus values are ignored. If there are too few, uses of the other results get a placeholder, as
  /// in `eraseOp`. `values` may be operands of `op`.
  virtual void replaceOp(Operation *op, ValueRange values);
  virtual void replaceOp(Operation *op, Operation *replacement);
  template <class OpT, class... Args>
  OpT replaceOpWithNewOp(Operation *op, Args &&...arguments) {
    OpT replacement = create<OpT>(op->getLoc(), std::forward<Args>(arguments)...);
    replaceOp(op, replacement.getOperation());
    return replacement;
  }
  /// Erases an operation and everything nested in it. Remaining uses of its results get a placeholder of the
  /// same type: the result of a cast without operands. The placeholder takes the place of the erased
  /// operation. So a loop that erases the first operation of a block until the block is empty may never end.
  /// Erase the last operation first, or call `eraseBlock`.
  virtual void eraseOp(Operation *op);
  /// Erases a block with its operations. Does nothing if the block is a successor of an operation outside it.
  virtual void eraseBlock(Block *block);

  // Changes in place. If a pattern changes an operation directly, it must do so between `startOpModification`
  // and `finalizeOpModification`.

  virtual void startOpModification([[maybe_unused]] Operation *op) {}
  virtual void finalizeOpModification(Operation *op);
  template <class Change>
  void modifyOpInPlace(Operation *op, Change &&change) {
    startOpModification(op);
    change();
    finalizeOpModification(op);
  }
  /// Replaces all uses, and notifies the listener that each user was modified.
  virtual void replaceAllUsesWith(Value from, Value to);
  void replaceAllUsesWith(ValueRange from, ValueRange to);
  /// Replaces all uses of the results and notifies the listener, but doesn't erase the operation.
  void replaceAllOpUsesWith(Operation *op, ValueRange values);
  virtual void replaceUsesWithIf(Value from, Value to, dosk::function_ref<bool(OpOperand &)> shouldReplace,
                                 bool *allReplaced = nullptr);

  // Moving.

  /// Moves an operation in front of `before`. If `before` is null, moves it to the end of the block.
  virtual void moveOpBefore(Operation *op, Block *block, Operation *before);
  void moveOpBefore(Operation *op, Operation *other);
  void moveOpAfter(Operation *op, Operation *other);
  virtual void moveBlockBefore(Block *block, Region *region, Block *before);
  /// Moves `before` and all operations behind it into a new block. Returns the new block.
  virtual Block *splitBlock(Block *block, Operation *before);
  /// Moves all operations of `source` in front of `before`, or to the end of `destination` if `before` is
  /// null. Then erases `source`. `values` replace its arguments, and `destination` replaces it as a
  /// successor.
  virtual void inlineBlockBefore(Block *source, Block *destination, Operation *before,
                                 ValueRange values = {});
  void inlineBlockBefore(Block *source, Operation *before, ValueRange values = {}) {
    inlineBlockBefore(source, before->getBlock(), before, values);
  }
  void mergeBlocks(Block *source, Block *destination, ValueRange values = {}) {
    inlineBlockBefore(source, destination, nullptr, values);
  }
  /// Moves all blocks of `region` in front of `before`. `parent` need not belong to an operation. Does
  /// nothing if both regions are the same.
  void inlineRegionBefore(Region &region, Region &parent, Block *before);

  /// Tells the listener, if it is a `RewriterBase::Listener`, why a pattern didn't match. Returns failure.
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
  /// Moves insertion points away from an operation that will be erased.
  void leaveOperation(Operation *op);
  /// Moves insertion points away from a block that will be erased. Also notifies the listener.
  void leaveBlock(Block *block);
  /// Moves `first` and all operations behind it. Does nothing if `first` is null.
  void moveRestBefore(Operation *first, Block *block, Operation *before);
  /// Creates a value of the same type, for uses of a value that will be erased. Doesn't notify the listener.
  Value makePlaceholder(Value value, Operation *before);
  void replaceRemainingUses(Value value);
  /// Replaces the remaining uses of an operation's results and of all values nested in it.
  void replaceRemainingUses(Operation *op);

private:
  dosk::LogicalResult reportMatchFailure(Location location, dosk::function_ref<void(Diagnostic &)> reason);
};

class PYXO_EXPORT PatternRewriter : public RewriterBase {
public:
  explicit PatternRewriter(PYXOContext *context, OpBuilder::Listener *listener = nullptr)
      : RewriterBase(context, listener) {}
};

}  // namespace pyxo
