/*
 * Hands each notification unchanged to the next listener, or to a member that ignores it if there
 * is none, so the methods need no null test. `GreedyDriver` and `SweepListener` derive from this
 * class: their overrides forward first and then update their own worklists. Notifications that
 * they don't override, such as the start of a pattern, go straight through.
 */
#pragma once

#include "pyxo/rewrite/PatternRewriter.h"

namespace pyxo {

/// Forwards all notifications to another listener, if there is one. The base class of drivers that are
/// listeners themselves.
class ForwardingListener : public RewriterBase::Listener {
public:
  explicit ForwardingListener(RewriterBase::Listener *next) : next(next ? *next : ignoringListener) {}

  void notifyOperationInserted(Operation *op, OpBuilder::InsertPoint previous) override {
    next.notifyOperationInserted(op, previous);
  }
  void notifyOperationsMoved(Operation *first, Operation *last, Block *previous) override {
    next.notifyOperationsMoved(first, last, previous);
  }
  void notifyBlockInserted(Block *block, Region *previous, Block *previousNext) override {
    next.notifyBlockInserted(block, previous, previousNext);
  }
  // The block must still hold its operations here, because derived drivers walk them after
  // forwarding.
  void notifyBlockErased(Block *block) override { next.notifyBlockErased(block); }
  void notifyOperationModified(Operation *op) override { next.notifyOperationModified(op); }
  void notifyOperationReplaced(Operation *op, Operation *replacement) override {
    next.notifyOperationReplaced(op, replacement);
  }
  void notifyOperationReplaced(Operation *op, ValueRange values) override {
    next.notifyOperationReplaced(op, values);
  }
  void notifyOperationErased(Operation *op) override { next.notifyOperationErased(op); }
  void notifyPatternBegin(const Pattern &pattern, Operation *op) override {
    next.notifyPatternBegin(pattern, op);
  }
  void notifyPatternEnd(const Pattern &pattern, dosk::LogicalResult status) override {
    next.notifyPatternEnd(pattern, status);
  }
  // Passes `reason` on without calling it, so forwarding builds no message.
  void notifyMatchFailure(Location location, dosk::function_ref<void(Diagnostic &)> reason) override {
    next.notifyMatchFailure(location, reason);
  }

private:
  /// Ignores all notifications.
  struct IgnoringListener : RewriterBase::Listener {
    void notifyOperationsMoved(Operation *, Operation *, Block *) override {}
  };
  IgnoringListener ignoringListener;
  // Must stay declared after `ignoringListener`, which has to be constructed before this binds to
  // it. Without a next listener, a copied object would still refer to the original's member.
  RewriterBase::Listener &next;
};

}  // namespace pyxo
