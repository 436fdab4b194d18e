#pragma once

#include "pyxo/ir/Dialect.h"

namespace pyxo {

class OpFoldResult;
class Region;

/// What a dialect has to say about folding.
class PYXO_EXPORT DialectFoldInterface : public DialectInterface::Base<DialectFoldInterface> {
public:
  explicit DialectFoldInterface(Dialect *dialect) : Base(dialect) {}

  /// Folds an operation of the dialect that did not fold by itself.
  virtual dosk::LogicalResult fold(Operation *op, dosk::ArrayRef<Attribute> constants,
                                   dosk::SmallVectorImpl<OpFoldResult> &results) const;
  /// Whether constants that are found in the region stay there, where they would else move to an outer one.
  virtual bool shouldMaterializeInto(Region *region) const;
};

}  // namespace pyxo
