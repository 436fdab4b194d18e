/*
 * Carries one property, a label with a number, between the operation and its text or bytecode. The
 * text side hands the work to two functions for this property. In bytecode the label comes first
 * and the number second, and reading must keep to that order.
 */
#include "ops/Properties.h"
#include "pyxo/bytecode/DialectBytecodeReader.h"
#include "pyxo/bytecode/DialectBytecodeWriter.h"

// Properties that are written as a person would say them: label is 3.

using namespace pyxo;

namespace test {

dosk::ParseResult TestOpWithNiceProperties::parseProperties(OpAsmParser &parser, OperationState &state) {
  return customParseProperties(parser, state.getOrAddProperties<Properties>().prop);
}

void TestOpWithNiceProperties::printProperties(PYXOContext *, OpAsmPrinter &printer,
                                               const Properties &properties,
                                               dosk::ArrayRef<dosk::StringRef>) {
  customPrintProperties(printer, properties.prop);
}

dosk::LogicalResult TestOpWithNiceProperties::readFromPyxoBytecode(DialectBytecodeReader &reader,
                                                                   PropertiesWithCustomPrint &properties) {
  dosk::StringRef label;
  uint64_t value = 0;
  if (failed(reader.readString(label)) || failed(reader.readUnsigned(value)))
    return dosk::failure();
  // The label is copied into a string of its own, as `label` only refers to characters elsewhere.
  properties = {std::make_shared<const std::string>(label.str()), static_cast<int32_t>(value)};
  return dosk::success();
}

void TestOpWithNiceProperties::writeToPyxoBytecode(DialectBytecodeWriter &writer,
                                                   const PropertiesWithCustomPrint &properties) {
  writer.writeOwnedString(properties.getLabel());
  // Widening keeps the sign: -1 is written as 2^64 - 1, and the cast on reading brings back -1.
  writer.writeUnsigned(static_cast<uint64_t>(int64_t{properties.value}));
}

}  // namespace test
