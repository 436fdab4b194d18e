#pragma once

#include <cstdint>
#include <vector>

#include "pyxo/ir/AffineMap.h"
#include "pyxo/ir/Ranges.h"

namespace pyxo {

/// Which bound of a number is asked for.
enum class BoundType {
  /// The number itself.
  EQ,
  LB,
  UB,
};

/// What operations say of the numbers that they make, as comparisons with constants.
class PYXO_EXPORT ValueBoundsConstraintSet {
public:
  enum ComparisonOperator { LT, LE, EQ, GT, GE };

  /// Something that can be bounded: a number, one dimension of a shaped value, or what a map makes of
  /// numbers.
  class PYXO_EXPORT Variable {
  public:
    Variable(Value value, std::optional<int64_t> dimension = std::nullopt)
        : operands{value}, dimension(dimension) {}
    Variable(AffineMap map, ValueRange operands) : map(map), operands(operands.begin(), operands.end()) {}

    /// Null where the variable is a value itself, or a dimension of one.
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
  /// In the order in which they were added.
  dosk::ArrayRef<Bound> getBounds() const { return bounds; }

private:
  std::vector<Bound> bounds;
};

}  // namespace pyxo
