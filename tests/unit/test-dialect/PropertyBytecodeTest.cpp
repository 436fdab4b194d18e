/*
 * Writes values to bytecode and reads them back, to check what survives the round trip and what is
 * refused. Each test stores a writing and a reading function in `probe`, then passes the result of
 * `writeProbe` to `getReadError`, which gives an empty text on success.
 */
#include "pyxo/classes/PropertyKinds.h"
#include "test-dialect/attributes/Enumerations.h"
#include "test-dialect/behaviour/Properties.h"
#include "tests/unit/pyxo/BytecodeProbe.h"

using namespace pyxo;

namespace {

/// Tests the functions that write and read the properties of operations in bytecode.
class PropertyBytecodeTest : public BytecodeProbeTest {};

TEST_F(PropertyBytecodeTest, ArraysAreReadOnlyIntoTheSameLength) {
  const std::vector<int64_t> written = {1, -2, INT64_MIN};
  probe->write = [&](DialectBytecodeWriter &writer) {
    test::writeToPyxoBytecode(writer, dosk::ArrayRef<int64_t>(written));
  };
  std::vector<int64_t> read;
  probe->read = [&](DialectBytecodeReader &reader) {
    return test::readFromPyxoBytecode(reader, dosk::MutableArrayRef<int64_t>(read.data(), read.size()));
  };
  // The reading function refers to `read` itself, so this resize sets the length it expects: 3
  // fits the three written numbers, 2 doesn't.
  read.resize(3);
  EXPECT_EQ(getReadError(writeProbe()), "");
  EXPECT_EQ(read, written);
  read.resize(2);
  EXPECT_EQ(getReadError(writeProbe()), "array size mismach when reading properties: 3 vs expected 2");
}

TEST_F(PropertyBytecodeTest, StringsMayContainAnyBytes) {
  // The length 4 is needed because the text contains a null byte, where a plain C string would end
  // after "a".
  for (const std::string &text : {std::string(), std::string("a\0\n\xFF", 4)}) {
    test::test_properties::MyPropStruct written{text}, read{"before"};
    probe->write = [&](DialectBytecodeWriter &writer) { test::writeToPyxoBytecode(writer, written); };
    probe->read = [&](DialectBytecodeReader &reader) { return test::readFromPyxoBytecode(reader, read); };
    EXPECT_EQ(getReadError(writeProbe()), "");
    EXPECT_EQ(read.content, text);
  }
}

TEST_F(PropertyBytecodeTest, EnumerationCasesThatDontFitAreRefused) {
  // 255 is the largest number that fits into eight bits. 256 needs a ninth, so reading it must
  // fail instead of wrapping to 0.
  for (uint64_t number : {255, 256}) {
    probe->write = [&](DialectBytecodeWriter &writer) { writer.writeUnsigned(number); };
    probe->read = [](DialectBytecodeReader &reader) {
      test::SimpleEnum8 value;
      return EnumProperty<test::SimpleEnum8>::read(reader, value);
    };
    EXPECT_EQ(getReadError(writeProbe()), number == 255 ? "" : cannotReadProbe(14));
  }
}

}  // namespace
