#pragma once

#include <optional>
#include <unordered_map>
#include <utility>

#include "dosk/APInt.h"
#include "dosk/Function.h"
#include "pyxo/ir/Value.h"

namespace pyxo {

/// The values that an integer can have at run time, as an interval of its bits read without and with a sign.
/// The four bounds are of one width; nothing checks that they fit together.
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

/// A range, or nothing when nothing is known of the value.
class IntegerValueRange {
public:
  IntegerValueRange() = default;
  IntegerValueRange(ConstantIntRanges range) : range(std::move(range)) {}

  bool isUninitialized() const { return !range; }
  /// Only of a known range.
  const ConstantIntRanges &getValue() const { return *range; }
  friend bool operator==(const IntegerValueRange &, const IntegerValueRange &) = default;

private:
  std::optional<ConstantIntRanges> range;
};

using SetIntRangeFn = dosk::function_ref<void(Value, const ConstantIntRanges &)>;
using SetIntLatticeFn = dosk::function_ref<void(Value, const IntegerValueRange &)>;

/// What the operations in and below one say of their results and of the arguments of their blocks, each asked
/// once, after those before it. Constants are what they are. Values of which nobody knows anything are
/// missing.
PYXO_EXPORT std::unordered_map<Value, ConstantIntRanges> inferIntegerRanges(Operation *root);

}  // namespace pyxo
