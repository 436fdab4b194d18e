#pragma once

#include "pyxo/ir/Dialect.h"

namespace pyxo {

class ConversionTarget;
class TypeConverter;

/// Lets a dialect convert its operations and types to the dialect emitc.
class PYXO_EXPORT ConvertToEmitCPatternInterface
    : public DialectInterface::Base<ConvertToEmitCPatternInterface> {
public:
  explicit ConvertToEmitCPatternInterface(Dialect *dialect) : Base(dialect) {}

  virtual void populateConvertToEmitCConversionPatterns(ConversionTarget &target,
                                                        TypeConverter &typeConverter,
                                                        RewritePatternSet &patterns,
                                                        std::optional<bool> lowerToCpp) const = 0;
};

}  // namespace pyxo
