#pragma once

#include <cstdint>

#include "pyxo/rewrite/DialectConversion.h"
#include "tests/conversion/DataFlow.h"
#include "tests/random-support/Dice.h"

namespace pyxo::tests {

/// Converts types at random: keeps, changes, splits or drops them. Creates casts named "x.cast", and
/// sometimes other operations with them. If `leavesCasts`, creates `UnrealizedConversionCastOp`s instead, for
/// the next conversion. Tells `flow` which block arguments it drops. If `looksAtValues`, the types of block
/// arguments and constants depend on the values.
class RandomConverter : public TypeConverter {
public:
  RandomConverter(uint64_t seed, DataFlow &flow, bool leavesCasts, bool looksAtValues);
};

/// Returns the name of the operations that patterns create from operations with the given name. Most names
/// stay the same.
std::string getNextName(const std::string &name);

/// Adds patterns that do all kinds of allowed changes to a random program. They tell `flow` which values they
/// drop or replace by others. In a second conversion, the patterns match the operations that the first one
/// has created.
void addRandomPatterns(RewritePatternSet &patterns, dosk::ArrayRef<const TypeConverter *> converters,
                       DataFlow &flow, Dice &dice, bool isSecond);

}  // namespace pyxo::tests
