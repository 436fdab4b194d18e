#pragma once

#include <functional>

#include "dosk/Stream.h"
#include "pyxo/bytecode/Bytecode.h"
#include "pyxo/bytecode/DialectBytecodeReader.h"
#include "pyxo/bytecode/DialectBytecodeWriter.h"
#include "pyxo/interfaces/BytecodeDialectInterface.h"
#include "tests/unit/pyxo/SmallDialect.h"

namespace pyxo {

struct ProbedOp : SmallOp<ProbedOp> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "t.op"; }
};

/// Lets a test write and read a record: that of the dialect's version.
struct Probe : BytecodeDialectInterface {
  using BytecodeDialectInterface::BytecodeDialectInterface;
  void writeVersion(DialectBytecodeWriter &writer) const override { write(writer); }
  std::unique_ptr<DialectVersion> readVersion(DialectBytecodeReader &reader) const override {
    return succeeded(read(reader)) ? std::make_unique<DialectVersion>() : nullptr;
  }

  std::function<void(DialectBytecodeWriter &)> write = [](DialectBytecodeWriter &) {};
  std::function<dosk::LogicalResult(DialectBytecodeReader &)> read;
};

/// Writes files of small operations and reads them, or other files.
class BytecodeProbeTest : public SmallDialectTest<ProbedOp> {
protected:
  BytecodeProbeTest() {
    context.allowUnregisteredDialects();
    Dialect *dialect = context.getLoadedDialect("t");
    dialect->addInterfaces<Probe>();
    probe = dialect->getInterface<Probe>();
  }

  OwnedOperation makeOp(TypeRange results = {}, ValueRange operands = {}, unsigned regions = 0) {
    return OwnedOperation(builder.create<ProbedOp>(location, results, operands, regions).getOperation());
  }
  std::string write(Operation *op, const BytecodeWriterOptions &options = {}) {
    errors.clear();
    dosk::raw_buffer_ostream stream;
    bool isWritten = succeeded(writeBytecode(op, stream, options));
    EXPECT_EQ(isWritten, errors.empty());
    return std::string(stream.str());
  }
  OwnedOperation read(std::string bytes) {
    return readBytecode(BytecodeBuffer::own(std::move(bytes)), "input", &context);
  }
  /// A file that holds one "t.op", and the dialect's record.
  std::string writeProbe() { return write(makeOp().get()); }
  /// What reading says, or nothing when it succeeds. A fault is one error, whoever finds it; notes may
  /// follow.
  std::string getReadError(std::string bytes) {
    errors.clear();
    ErrorCounter counter;
    bool isRead = static_cast<bool>(read(std::move(bytes)));
    EXPECT_EQ(isRead, errors.empty());
    EXPECT_EQ(counter.getCount(), isRead ? 0u : 1u);
    return errors.empty() ? "" : errors.front();
  }

  Probe *probe;
};

}  // namespace pyxo
