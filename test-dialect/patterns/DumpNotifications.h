#pragma once

#include "pyxo/rewrite/PatternRewriter.h"

namespace test {

/// Prints a line to standard output for each change that a rewriter reports.
class DumpNotifications : public pyxo::RewriterBase::Listener {
public:
  using InsertPoint = pyxo::OpBuilder::InsertPoint;
  using Listener::notifyOperationReplaced;

  void notifyOperationInserted(pyxo::Operation *op, InsertPoint previous) override;
  void notifyBlockInserted(pyxo::Block *block, pyxo::Region *previous, pyxo::Block *previousNext) override;
  void notifyBlockErased(pyxo::Block *block) override;
  void notifyOperationModified(pyxo::Operation *op) override;
  void notifyOperationReplaced(pyxo::Operation *op, pyxo::ValueRange values) override;
  void notifyOperationErased(pyxo::Operation *op) override;
};

}  // namespace test
