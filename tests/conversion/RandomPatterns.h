#pragma once

#include <cstdint>

#include "pyxo/rewrite/DialectConversion.h"
#include "tests/conversion/DataFlow.h"
#include "tests/random/Dice.h"

namespace pyxo::tests {

/// Keeps, changes, splits and drops types, and makes casts "x.cast" in all the ways in which one may. Tells
/// `flow` which block arguments it drops.
class RandomConverter : public TypeConverter {
public:
  RandomConverter(uint64_t seed, DataFlow &flow);
};

/// Patterns that do to a random program whatever patterns may do, and tell `flow` where that changes what
/// operations compute from.
void addRandomPatterns(RewritePatternSet &patterns, dosk::ArrayRef<const TypeConverter *> converters,
                       DataFlow &flow, Dice &dice);

}  // namespace pyxo::tests
