#pragma once

#include <optional>
#include <unordered_map>
#include <utility>

#include "dosk/APInt.h"
#include "dosk/Function.h"
#include "pyxo/ir/Value.h"

namespace pyxo {

/// The range of an integer at run time, in two forms: the smallest and the largest number if the bits are
/// read as unsigned, and the smallest and the largest number if they are read as signed. All four numbers
/// must have the same width. The class doesn't check whether both forms agree.
class ConstantIntRanges {
public:
  ConstantIntRanges(dosk::APInt umin, dosk::APInt umax, dosk::APInt smin, dosk::APInt smax)
      : minimum(std::move(umin)),
        maximum(std::move(umax)),
        signedMinimum(std::move(smin)),
        signedMaximum(std::move(smax)) {}

  const dosk::APInt &umin() const { return minimum; }
  const dosk::APInt &umax() const { return maximum; }
  const dosk::APInt &smin() const { return signedMinimum; }
  const dosk::APInt &smax() const { return signedMaximum; }
  friend bool operator==(const ConstantIntRanges &, const ConstantIntRanges &) = default;

private:
  dosk::APInt minimum;
  dosk::APInt maximum;
  dosk::APInt signedMinimum;
  dosk::APInt signedMaximum;
};

/// The range of an integer value, or nothing if the range is unknown.
class IntegerValueRange {
public:
  IntegerValueRange() = default;
  IntegerValueRange(ConstantIntRanges range) : range(std::move(range)) {}

  bool isUninitialized() const { return !range; }
  /// Must only be called if the range is known.
  const ConstantIntRanges &getValue() const { return *range; }
  friend bool operator==(const IntegerValueRange &, const IntegerValueRange &) = default;

private:
  std::optional<ConstantIntRanges> range;
};

using SetIntRangeFn = dosk::function_ref<void(Value, const ConstantIntRanges &)>;
using SetIntLatticeFn = dosk::function_ref<void(Value, const IntegerValueRange &)>;

/// Infers the ranges of integer values in `root`. Visits each operation once, in the order of the program,
/// and asks for the ranges of its results and block arguments. A constant has a range with a single number.
/// Values with an unknown range are missing in the result.
PYXO_EXPORT std::unordered_map<Value, ConstantIntRanges> inferIntegerRanges(Operation *root);

}  // namespace pyxo
