#pragma once

#include <cstdint>
#include <vector>

#include "pyxo/ir/AffineMap.h"
#include "pyxo/ir/Ranges.h"

namespace pyxo {

/// The kind of bound that is requested.
enum class BoundType {
  /// The exact number. `LB` and `UB` mean a lower and an upper bound.
  EQ,
  LB,
  UB,
};

/// Collects the bounds that operations state for their values, such as `x < 8`.
class PYXO_EXPORT ValueBoundsConstraintSet {
public:
  enum ComparisonOperator { LT, LE, EQ, GT, GE };

  /// A number that can have bounds: a value, a dimension of a shaped value, or the result of a map over
  /// values.
  class PYXO_EXPORT Variable {
  public:
    Variable(Value value, std::optional<int64_t> dimension = std::nullopt)
        : operands{value}, dimension(dimension) {}
    Variable(AffineMap map, ValueRange operands) : map(map), operands(operands.begin(), operands.end()) {}

    /// Null if the variable is a value or a dimension.
    AffineMap getMap() const { return map; }
    dosk::ArrayRef<Value> getOperands() const { return operands; }
    std::optional<int64_t> getDimension() const { return dimension; }

  private:
    AffineMap map;
    dosk::SmallVector<Value> operands;
    std::optional<int64_t> dimension;
  };

  struct Bound {
    Value value;
    ComparisonOperator comparison;
    int64_t constant;

    friend bool operator==(const Bound &, const Bound &) = default;
  };

  void addBound(Value value, ComparisonOperator comparison, int64_t constant) {
    bounds.push_back({value, comparison, constant});
  }
  /// The bounds, in the order in which they were added.
  dosk::ArrayRef<Bound> getBounds() const { return bounds; }

private:
  std::vector<Bound> bounds;
};

}  // namespace pyxo
