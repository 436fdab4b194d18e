#pragma once

#include <cstdint>

#include "pyxo/rewrite/DialectConversion.h"
#include "tests/conversion/DataFlow.h"
#include "tests/random-support/Dice.h"

namespace pyxo::tests {

/// Keeps, changes, splits and drops types, and makes casts "x.cast" in all the ways in which one may, or
/// leaves unrealized casts to the next conversion. Tells `flow` which block arguments it drops.
class RandomConverter : public TypeConverter {
public:
  RandomConverter(uint64_t seed, DataFlow &flow, bool leavesCasts);
};

/// The name of what the patterns make of operations of another name. Most keep theirs.
std::string getSuccessorName(const std::string &name);

/// Patterns that do to a random program whatever patterns may do, and tell `flow` where that changes what
/// operations compute from. A second conversion starts from what the first one has made.
void addRandomPatterns(RewritePatternSet &patterns, dosk::ArrayRef<const TypeConverter *> converters,
                       DataFlow &flow, Dice &dice, bool isSecond);

}  // namespace pyxo::tests
