#pragma once

#include "pyxo/rewrite/DialectConversion.h"

// Patterns that convert the types of what holds a program together, for conversions of types by any
// converter. The converter must outlive the patterns.

namespace pyxo {

/// Functions of every kind: their type, their arguments and the attributes of arguments and results. Other
/// blocks are the business of those who branch to them.
PYXO_EXPORT void populateAnyFunctionOpInterfaceTypeConversionPattern(RewritePatternSet &patterns,
                                                                     const TypeConverter &converter,
                                                                     PatternBenefit benefit = 1);
/// "func.call".
PYXO_EXPORT void populateCallOpTypeConversionPattern(RewritePatternSet &patterns,
                                                     const TypeConverter &converter,
                                                     PatternBenefit benefit = 1);

namespace cf {

/// "cf.br", which is legal as soon as the types of its operands are.
PYXO_EXPORT void populateCFStructuralTypeConversionsAndLegality(const TypeConverter &converter,
                                                                RewritePatternSet &patterns,
                                                                ConversionTarget &target,
                                                                PatternBenefit benefit = 1);

}  // namespace cf

namespace scf {

/// There are no operations of this dialect yet, and so nothing to convert.
PYXO_EXPORT void populateSCFStructuralTypeConversionsAndLegality(const TypeConverter &converter,
                                                                 RewritePatternSet &patterns,
                                                                 ConversionTarget &target,
                                                                 PatternBenefit benefit = 1);

}  // namespace scf
}  // namespace pyxo
