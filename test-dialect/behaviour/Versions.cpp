#include "test-dialect/ops/Versions.h"

#include "dosk/Stream.h"
#include "pyxo/bytecode/DialectBytecodeReader.h"
#include "pyxo/bytecode/DialectBytecodeWriter.h"
#include "test-dialect/TestDialectVersion.h"

// Operations whose bytecode differs between versions of the dialect.

using namespace pyxo;

namespace test {

dosk::LogicalResult TestVersionedOpA::readProperties(DialectBytecodeReader &reader, OperationState &state) {
  auto &properties = state.getOrAddProperties<Properties>();
  if (failed(reader.readAttribute(properties.dims)))
    return dosk::failure();
  // Bytecode of an older version has no `modifier`. It is added when the whole file has been read.
  return TestDialectVersion::of(reader).isBefore2() ? dosk::success()
                                                    : reader.readAttribute(properties.modifier);
}

void TestVersionedOpA::writeProperties(DialectBytecodeWriter &writer) {
  writer.writeAttribute(getDimsAttr());
  if (TestDialectVersion::of(writer).isBefore2())
    dosk::outs() << "downgrading op properties...\n";
  else
    writer.writeAttribute(getModifierAttr());
}

}  // namespace test
