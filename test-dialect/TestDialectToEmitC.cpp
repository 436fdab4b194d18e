/*
 * Adds one type conversion to the shared converter when a conversion to emitc collects its
 * patterns; the conversion target and the pattern set stay untouched.
 */
#include "pyxo/dialects/emitc/EmitCDialect.h"
#include "pyxo/interfaces/ConvertToEmitCPatternInterface.h"
#include "pyxo/rewrite/TypeConverter.h"
#include "test-dialect/TestDialect.h"
#include "test-dialect/TestDialectInterfaces.h"
#include "test-dialect/types/Interfaces.h"

// Converts the dialect's types to those of the dialect emitc.

using namespace pyxo;

namespace test {

namespace {

struct TestToEmitCDialectInterface : ConvertToEmitCPatternInterface {
  using ConvertToEmitCPatternInterface::ConvertToEmitCPatternInterface;

  void populateConvertToEmitCConversionPatterns(ConversionTarget &, TypeConverter &typeConverter,
                                                RewritePatternSet &, std::optional<bool>) const final {
    // The parameter type selects what is converted: every `TestMemRefElementTypeType` becomes the
    // opaque type with the text `TestElementT`, and this rule leaves other types alone.
    typeConverter.addConversion([](TestMemRefElementTypeType type) -> Type {
      return emitc::OpaqueType::get(type.getContext(), "TestElementT");
    });
  }
};

}  // namespace

void addToEmitCInterface(TestDialect &dialect) { dialect.addInterfaces<TestToEmitCDialectInterface>(); }

}  // namespace test
