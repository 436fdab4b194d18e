/*
 * Stores properties in bytecode and leaves out the second one when the dialect version is before
 * 2. The reader asks for the version of the file, the writer for the version it is to produce.
 * Each read function must take the values in the order and under the version condition of its
 * write function, or it would consume data that belongs to something else.
 */
#include "dialect/TestDialectVersion.h"
#include "dosk/Stream.h"
#include "ops/Properties.h"
#include "ops/Versions.h"
#include "pyxo/bytecode/DialectBytecodeReader.h"
#include "pyxo/bytecode/DialectBytecodeWriter.h"

// Properties whose bytecode differs between versions of the dialect.

using namespace pyxo;

namespace test {

dosk::LogicalResult TestVersionedOpA::readProperties(DialectBytecodeReader &reader, OperationState &state) {
  auto &properties = state.getOrAddProperties<Properties>();
  if (failed(reader.readAttribute(properties.dims)))
    return dosk::failure();
  // What older files lack is supplied when the whole file has been read.
  return TestDialectVersion::of(reader).isBefore2() ? dosk::success()
                                                    : reader.readAttribute(properties.modifier);
}

// `dims` is in every version and comes first. For an older target the modifier is dropped, with a
// note on standard output.
void TestVersionedOpA::writeProperties(DialectBytecodeWriter &writer) {
  writer.writeAttribute(getDimsAttr());
  if (TestDialectVersion::of(writer).isBefore2())
    dosk::outs() << "downgrading op properties...\n";
  else
    writer.writeAttribute(getModifierAttr());
}

// Reads straight into the operation state, through the counterpart of the function that
// `printProperties` calls.
dosk::ParseResult TestOpWithVersionedProperties::parseProperties(OpAsmParser &parser, OperationState &state) {
  return customParseProperties(parser, state.getOrAddProperties<Properties>().prop);
}

void TestOpWithVersionedProperties::printProperties(PYXOContext *, OpAsmPrinter &printer,
                                                    const Properties &properties,
                                                    dosk::ArrayRef<dosk::StringRef>) {
  customPrintProperties(printer, properties.prop);
}

dosk::LogicalResult TestOpWithVersionedProperties::readFromPyxoBytecode(DialectBytecodeReader &reader,
                                                                        VersionedProperties &properties) {
  // The zeros matter: `value2` keeps its zero when the file is too old to hold it.
  uint64_t value1 = 0, value2 = 0;
  // The version is tested before the second read, so nothing is taken from an older file.
  if (failed(reader.readUnsigned(value1)) ||
      (!TestDialectVersion::of(reader).isBefore2() && failed(reader.readUnsigned(value2))))
    return dosk::failure();
  // Undoes the widening done when writing: -1 is stored as 18446744073709551615, and the cast
  // brings back -1.
  properties = {static_cast<int32_t>(value1), static_cast<int32_t>(value2)};
  return dosk::success();
}

void TestOpWithVersionedProperties::writeToPyxoBytecode(DialectBytecodeWriter &writer,
                                                        const VersionedProperties &properties) {
  writer.writeUnsigned(static_cast<uint64_t>(int64_t{properties.value1}));
  // Writing {3, 7} for a version before 2 stores only the 3, which is read back as {3, 0}.
  if (!TestDialectVersion::of(writer).isBefore2())
    writer.writeUnsigned(static_cast<uint64_t>(int64_t{properties.value2}));
}

}  // namespace test
