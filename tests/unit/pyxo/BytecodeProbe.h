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

/// Lets a test write and read any data. They are stored where bytecode has the version of a dialect.
struct Probe : BytecodeDialectInterface {
  using BytecodeDialectInterface::BytecodeDialectInterface;
  void writeVersion(DialectBytecodeWriter &writer) const override { write(writer); }
  std::unique_ptr<DialectVersion> readVersion(DialectBytecodeReader &reader) const override {
    return succeeded(read(reader)) ? std::make_unique<DialectVersion>() : nullptr;
  }

  std::function<void(DialectBytecodeWriter &)> write = [](DialectBytecodeWriter &) {};
  std::function<dosk::LogicalResult(DialectBytecodeReader &)> read;
};

/// The error for a part of a file that can't be read.
inline std::string cannotRead(const std::string &part, size_t offset) {
  return "can't read " + part + " at byte " + std::to_string(offset) +
         ": the file is incomplete, damaged or too new";
}
/// The error for a record that the probe refuses or doesn't read to its end.
inline std::string cannotReadProbe(size_t offset) {
  return "can't read the version of dialect 't' at byte " + std::to_string(offset) +
         ": the file is damaged or too new, or the dialect doesn't read what it writes";
}

/// Writes small operations as bytecode, and reads bytecode.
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
  OwnedOperation read(std::string bytes) { return readBytecode(std::move(bytes), "input", &context); }
  /// Writes one "t.op" and the record of `probe`.
  std::string writeProbe() { return write(makeOp().get()); }
  /// Reads bytecode and returns the error, or an empty text on success. Checks that each fault is reported as
  /// exactly one error, which notes may follow.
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
