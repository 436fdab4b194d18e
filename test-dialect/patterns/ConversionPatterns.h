#pragma once

#include <variant>

#include "pyxo/rewrite/DialectConversion.h"

// The patterns of "test-legalize-patterns", by family, and what it takes to write one in a few lines.

namespace test {

/// A conversion pattern that is a function.
struct ConversionFunction {
  /// Gets a value for each operand.
  using OneToOne = dosk::LogicalResult (*)(pyxo::Operation *, dosk::ArrayRef<pyxo::Value>,
                                           const pyxo::TypeConverter *, pyxo::ConversionPatternRewriter &);
  /// Gets as many as the conversion has made of it.
  using OneToMany = dosk::LogicalResult (*)(pyxo::Operation *, dosk::ArrayRef<pyxo::ValueRange>,
                                            const pyxo::TypeConverter *, pyxo::ConversionPatternRewriter &);

  const char *name;
  const char *root;
  std::variant<OneToOne, OneToMany> function;
  unsigned benefit = 1;
};

/// Adds them in order, all with the converter, if there is one.
void addConversions(pyxo::RewritePatternSet &patterns, dosk::ArrayRef<ConversionFunction> functions,
                    const pyxo::TypeConverter *converter = nullptr);

/// Says of each operation what came of it: that it "is legalizable", or not.
void remarkOn(const dosk::SetVector<pyxo::Operation *> &operations, dosk::StringRef verdict);

/// Changes to regions, blocks and operations in place, most of which must be undone.
void addRegionConversions(pyxo::RewritePatternSet &patterns);
/// Replacements of operations and changes of types, the last one with the converter.
void addReplacementConversions(pyxo::RewritePatternSet &patterns, const pyxo::TypeConverter &converter);
/// Values that become none or several.
void addOneToManyConversions(pyxo::RewritePatternSet &patterns, const pyxo::TypeConverter &converter);

/// Makes f64 producers of f32 ones.
void addProducerF32ToF64(pyxo::RewritePatternSet &patterns);
/// Makes consumers anew whose operand has become f64.
void addUpdateConsumerType(pyxo::RewritePatternSet &patterns);

}  // namespace test
