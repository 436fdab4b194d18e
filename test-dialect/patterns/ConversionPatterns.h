#pragma once

#include <variant>

#include "pyxo/rewrite/DialectConversion.h"

// The patterns of the pass "test-legalize-patterns", in groups, and a short way to write such patterns.

namespace test {

/// One converted value for each operand.
using Operands = dosk::ArrayRef<pyxo::Value>;
/// For each operand, all values that it was converted to.
using OperandRanges = dosk::ArrayRef<pyxo::ValueRange>;

/// A pattern that is a plain function.
struct ConversionFunction {
  using OneToOne = dosk::LogicalResult (*)(pyxo::Operation *, Operands, const pyxo::TypeConverter *,
                                           pyxo::ConversionPatternRewriter &);
  using OneToMany = dosk::LogicalResult (*)(pyxo::Operation *, OperandRanges, const pyxo::TypeConverter *,
                                            pyxo::ConversionPatternRewriter &);
  /// For patterns that don't need the converted operands.
  using Rewrite = dosk::LogicalResult (*)(pyxo::Operation *, pyxo::PatternRewriter &);

  const char *name;
  const char *root;
  std::variant<OneToOne, OneToMany, Rewrite> function;
  unsigned benefit = 1;
};

/// Adds the functions as patterns, in order. Functions that take a converter get `converter`.
void addConversions(pyxo::RewritePatternSet &patterns, dosk::ArrayRef<ConversionFunction> functions,
                    const pyxo::TypeConverter *converter = nullptr);

/// Emits a remark on each operation: "op", then the verdict, such as "is legalizable".
void remarkOn(const dosk::SetVector<pyxo::Operation *> &operations, dosk::StringRef verdict);

/// Patterns that change regions, blocks and operations in place. The conversion has to undo most changes.
void addRegionConversions(pyxo::RewritePatternSet &patterns);
/// Patterns that replace operations and change types. Only the last pattern uses the converter.
void addReplacementConversions(pyxo::RewritePatternSet &patterns, const pyxo::TypeConverter &converter);
/// Patterns that replace one value by none or by several.
void addOneToManyConversions(pyxo::RewritePatternSet &patterns, const pyxo::TypeConverter &converter);

/// Replaces producers of f32 by producers of f64.
void addProducerF32ToF64(pyxo::RewritePatternSet &patterns);
/// If a consumer's operand was converted to f64, replaces the consumer by one that uses the new value.
void addUpdateConsumerType(pyxo::RewritePatternSet &patterns);

}  // namespace test
