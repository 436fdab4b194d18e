#pragma once

#include "pyxo/rewrite/PatternRewriter.h"

namespace pyxo {

/// Forwards all notifications to another listener, if there is one. The base class of drivers that are
/// listeners themselves.
class ForwardingListener : public RewriterBase::Listener {
public:
  explicit ForwardingListener(RewriterBase::Listener *next) : next(next) {}

  void notifyOperationInserted(Operation *op, OpBuilder::InsertPoint previous) override {
    if (next)
      next->notifyOperationInserted(op, previous);
  }
  void notifyOperationsMoved(Operation *first, Operation *last, Block *previous) override {
    if (next)
      next->notifyOperationsMoved(first, last, previous);
  }
  void notifyBlockInserted(Block *block, Region *previous, Block *previousNext) override {
    if (next)
      next->notifyBlockInserted(block, previous, previousNext);
  }
  void notifyBlockErased(Block *block) override {
    if (next)
      next->notifyBlockErased(block);
  }
  void notifyOperationModified(Operation *op) override {
    if (next)
      next->notifyOperationModified(op);
  }
  void notifyOperationReplaced(Operation *op, Operation *replacement) override {
    if (next)
      next->notifyOperationReplaced(op, replacement);
  }
  void notifyOperationReplaced(Operation *op, ValueRange values) override {
    if (next)
      next->notifyOperationReplaced(op, values);
  }
  void notifyOperationErased(Operation *op) override {
    if (next)
      next->notifyOperationErased(op);
  }
  void notifyPatternBegin(const Pattern &pattern, Operation *op) override {
    if (next)
      next->notifyPatternBegin(pattern, op);
  }
  void notifyPatternEnd(const Pattern &pattern, dosk::LogicalResult status) override {
    if (next)
      next->notifyPatternEnd(pattern, status);
  }
  void notifyMatchFailure(Location location, dosk::function_ref<void(Diagnostic &)> reason) override {
    if (next)
      next->notifyMatchFailure(location, reason);
  }

private:
  RewriterBase::Listener *next;
};

}  // namespace pyxo
