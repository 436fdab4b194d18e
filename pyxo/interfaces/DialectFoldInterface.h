#pragma once

#include "pyxo/ir/Dialect.h"

namespace pyxo {

class OpFoldResult;
class Region;

/// Lets a dialect take part in folding.
class PYXO_EXPORT DialectFoldInterface : public DialectInterface::Base<DialectFoldInterface> {
public:
  explicit DialectFoldInterface(Dialect *dialect) : Base(dialect) {}

  /// Folds an operation of the dialect whose own `fold` failed.
  virtual dosk::LogicalResult fold(Operation *op, dosk::ArrayRef<Attribute> constants,
                                   dosk::SmallVectorImpl<OpFoldResult> &results) const;
  /// Whether constants that result from folding are placed in this region. Otherwise, they are placed in an
  /// outer region.
  virtual bool shouldMaterializeInto(Region *region) const;
};

}  // namespace pyxo
