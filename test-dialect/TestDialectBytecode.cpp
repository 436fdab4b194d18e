#include <charconv>

#include "pyxo/bytecode/DialectBytecodeReader.h"
#include "pyxo/bytecode/DialectBytecodeWriter.h"
#include "pyxo/interfaces/BytecodeDialectInterface.h"
#include "test-dialect/TestDialect.h"
#include "test-dialect/TestDialectInterfaces.h"
#include "test-dialect/TestDialectVersion.h"
#include "test-dialect/attributes/Parameters.h"
#include "test-dialect/ops/Versions.h"
#include "test-dialect/types/Compound.h"

using namespace pyxo;

namespace test {

namespace {

/// The codes of attributes and types with their own encoding. Files contain these codes: never change them.
constexpr uint64_t attrParamsCode = 0;
constexpr uint64_t i32TypeCode = 99;

/// Integers are written as the bits of their 64-bit sign extension.
uint64_t toBits(int32_t value) { return static_cast<uint64_t>(int64_t{value}); }

bool parseNumber(dosk::StringRef text, int32_t &number) {
  auto [end, error] = std::from_chars(text.begin(), text.end(), number);
  return error == std::errc() && end == text.end() && number >= 0;
}

struct TestBytecodeDialectInterface : BytecodeDialectInterface {
  using BytecodeDialectInterface::BytecodeDialectInterface;

  // Before version 2.0, the second parameter was written first.

  dosk::LogicalResult writeAttribute(Attribute attribute, DialectBytecodeWriter &writer) const final {
    auto params = dyn_cast<TestAttrParamsAttr>(attribute);
    if (!params)
      return dosk::failure();
    int32_t first = params.getV0(), second = params.getV1();
    if (TestDialectVersion::of(writer).isBefore2())
      std::swap(first, second);
    writer.writeUnsigned(attrParamsCode);
    writer.writeUnsigned(toBits(first));
    writer.writeUnsigned(toBits(second));
    return dosk::success();
  }

  Attribute readAttribute(DialectBytecodeReader &reader) const final {
    TestDialectVersion version = TestDialectVersion::of(reader);
    uint64_t code = 0, first = 0, second = 0;
    if ((!version.isBefore2() && !version.isCurrent()) || failed(reader.readUnsigned(code)) ||
        code != attrParamsCode || failed(reader.readUnsigned(first)) || failed(reader.readUnsigned(second)))
      return {};
    if (version.isBefore2())
      std::swap(first, second);
    return TestAttrParamsAttr::get(getContext(), static_cast<int32_t>(first), static_cast<int32_t>(second));
  }

  dosk::LogicalResult writeType(Type type, DialectBytecodeWriter &writer) const final {
    if (!isa<TestI32Type>(type))
      return dosk::failure();
    writer.writeUnsigned(i32TypeCode);
    return dosk::success();
  }

  Type readType(DialectBytecodeReader &reader) const final {
    uint64_t code = 0;
    if (failed(reader.readUnsigned(code)) || code != i32TypeCode)
      return {};
    return TestI32Type::get(getContext());
  }

  void writeVersion(DialectBytecodeWriter &writer) const final {
    TestDialectVersion version = TestDialectVersion::of(writer);
    writer.writeUnsigned(static_cast<uint32_t>(version.majorVersion));
    writer.writeUnsigned(static_cast<uint32_t>(version.minorVersion));
  }

  std::unique_ptr<DialectVersion> readVersion(DialectBytecodeReader &reader) const final {
    uint64_t majorVersion = 0, minorVersion = 0;
    if (failed(reader.readUnsigned(majorVersion)) || failed(reader.readUnsigned(minorVersion)))
      return nullptr;
    return std::make_unique<TestDialectVersion>(static_cast<int32_t>(majorVersion),
                                                static_cast<int32_t>(minorVersion));
  }

  dosk::LogicalResult upgradeFromVersion(Operation *topLevelOp, const DialectVersion &read) const final {
    const auto &version = static_cast<const TestDialectVersion &>(read);
    if (version.isCurrent())
      return dosk::success();
    if (!version.isBefore2())
      return topLevelOp->emitError() << "current test dialect version is 2.0, can't parse version: "
                                     << static_cast<uint32_t>(version.majorVersion) << "."
                                     << static_cast<uint32_t>(version.minorVersion);
    // Operations in older files have no "modifier", so this sets it to false.
    topLevelOp->walk([](TestVersionedOpA op) { op.setModifier(false); });
    return dosk::success();
  }

  std::unique_ptr<DialectVersion> parseVersion(dosk::StringRef text) const final {
    auto version = std::make_unique<TestDialectVersion>();
    auto [majorText, minorText] = text.split('.');
    if (!parseNumber(majorText, version->majorVersion) || !parseNumber(minorText, version->minorVersion) ||
        (!version->isBefore2() && !version->isCurrent()))
      return nullptr;
    return version;
  }
};

}  // namespace

void addBytecodeInterface(TestDialect &dialect) { dialect.addInterfaces<TestBytecodeDialectInterface>(); }

}  // namespace test
