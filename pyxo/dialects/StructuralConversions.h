#pragma once

#include "pyxo/rewrite/DialectConversion.h"

// Patterns that convert the types of functions, calls and branches. The converter must outlive them.

namespace pyxo {

/// Converts the type, the arguments and the argument and result attributes of all operations that implement
/// the function interface. Of the blocks, converts only the first.
PYXO_EXPORT void populateAnyFunctionOpInterfaceTypeConversionPattern(RewritePatternSet &patterns,
                                                                     const TypeConverter &converter,
                                                                     PatternBenefit benefit = 1);
/// Converts "func.call".
PYXO_EXPORT void populateCallOpTypeConversionPattern(RewritePatternSet &patterns,
                                                     const TypeConverter &converter,
                                                     PatternBenefit benefit = 1);

namespace cf {

/// Converts "cf.br" and the arguments of its successor. "cf.br" is legal if its operand types are. If other
/// operations also branch to this successor, another pattern must convert its arguments first, for example a
/// pattern for the function that calls `convertRegionTypes`.
PYXO_EXPORT void populateCFStructuralTypeConversionsAndLegality(const TypeConverter &converter,
                                                                RewritePatternSet &patterns,
                                                                ConversionTarget &target,
                                                                PatternBenefit benefit = 1);

}  // namespace cf

namespace scf {

/// Does nothing, because the dialect "scf" has no operations yet.
PYXO_EXPORT void populateSCFStructuralTypeConversionsAndLegality(const TypeConverter &converter,
                                                                 RewritePatternSet &patterns,
                                                                 ConversionTarget &target,
                                                                 PatternBenefit benefit = 1);

}  // namespace scf
}  // namespace pyxo
