#include <gtest/gtest.h>

#include <random>

#include "pyxo/bytecode/Bytecode.h"
#include "pyxo/ir/Context.h"
#include "pyxo/text/Printer.h"
#include "test-dialect/TestDialect.h"
#include "test-dialect/ops/Enumerations.h"
#include "test-dialect/ops/Properties.h"
#include "tests/unit/pyxo/CollectedErrors.h"

// Tests numbers of every width, signedness and notation, in attributes, properties and enumerations. The
// expected numbers are computed in 128 bits, which is more than any of the types has.

using namespace pyxo;
using namespace test;

namespace {

using Wide = __int128;

struct NumberType {
  char sign;
  unsigned width;

  std::string getText() const {
    return (sign ? std::string(1, sign) : std::string()) + "i" + std::to_string(width);
  }
  /// Whether the number fits. A signless type accepts all signed and unsigned numbers of its width.
  bool holds(Wide value) const {
    Wide half = Wide(1) << (width - 1);
    return value >= (sign == 'u' ? 0 : -half) && value < (sign == 's' ? half : 2 * half);
  }
  Wide getBits(Wide value) const { return value & ((Wide(1) << width) - 1); }
  /// The number that an attribute of this type returns if it stores `value`.
  Wide getMeaning(Wide value) const {
    bool canBeNegative = sign == 's' || (!sign && width != 1);
    Wide bits = getBits(value);
    return canBeNegative && bits >> (width - 1) ? bits - (Wide(1) << width) : bits;
  }
};

std::string toText(Wide value, bool isHexadecimal) {
  std::string digits;
  Wide rest = value < 0 ? -value : value;
  int base = isHexadecimal ? 16 : 10;
  do
    digits.insert(digits.begin(), "0123456789aBcDeF"[rest % base]);
  while (rest /= base);
  return (value < 0 ? "-" : "") + std::string(isHexadecimal ? "0x" : "") + digits;
}

class NumbersTest : public testing::Test {
protected:
  NumbersTest() { context.getOrLoadDialect<TestDialect>(); }

  /// Calls `check` with numbers around the limits of every type, and with random numbers.
  void forEachNumber(const std::function<void(NumberType type, Wide value, const std::string &text)> &check) {
    std::mt19937_64 random(1);
    for (char sign : {'\0', 's', 'u'})
      for (unsigned width : {1, 2, 7, 8, 9, 16, 31, 32, 33, 63, 64, 65, 100}) {
        Wide half = Wide(1) << (width - 1);
        std::vector<Wide> values = {0,     1,         -1,           2,        half - 1, half,
                                    -half, -half - 1, 2 * half - 1, 2 * half, 254};
        for (int i = 0; i < 8; ++i)
          values.push_back((Wide(random()) << 36 ^ Wide(random())) >> (random() % 100));
        for (Wide value : values)
          for (bool isHexadecimal : {false, true})
            check({sign, width}, value,
                  toText(value, isHexadecimal) + " : " + NumberType{sign, width}.getText());
      }
  }

  /// Parses a text and returns its first operation, or null if the text is refused.
  Operation *read(const std::string &text) {
    module = parseSourceText(&context, "input", text);
    return module ? &module->getRegion(0).front().front() : nullptr;
  }
  /// Checks that the operation stays the same if it is written and read as text, as generic form and as
  /// bytecode.
  void expectReadsBack(Operation *op, const std::string &text) {
    OwnedOperation original = std::move(module);
    Attribute properties = op->getPropertiesAsAttribute();
    auto compare = [&](Operation *back, const char *form) {
      ASSERT_TRUE(back) << text << " as " << form;
      EXPECT_EQ(back->getPropertiesAsAttribute(), properties) << text << " as " << form;
      EXPECT_EQ(back->getDiscardableAttrDictionary(), op->getDiscardableAttrDictionary())
          << text << " as " << form;
    };
    for (bool isGeneric : {false, true}) {
      dosk::raw_buffer_ostream stream;
      printOperation(original.get(), stream, {.genericForm = isGeneric});
      compare(read(std::string(stream.str())), isGeneric ? "generic form" : "text");
    }
    dosk::raw_buffer_ostream stream;
    ASSERT_TRUE(succeeded(writeBytecode(original.get(), stream))) << text;
    module = readBytecode(std::string(stream.str()), "file", &context);
    ASSERT_TRUE(module) << text;
    compare(&module->getRegion(0).front().front(), "bytecode");
  }

  PYXOContext context;
  CollectedErrors errors{context};
  OwnedOperation module;
};

TEST_F(NumbersTest, AttributesKeepNumbersThatFit) {
  context.allowUnregisteredDialects();
  forEachNumber([&](NumberType type, Wide value, const std::string &text) {
    Operation *op = read("\"some.op\"() {a = " + text + "} : () -> ()");
    ASSERT_EQ(op != nullptr, type.holds(value)) << text;
    if (!op)
      return;
    auto number = op->getAttrOfType<IntegerAttr>("a");
    uint64_t words[] = {static_cast<uint64_t>(type.getBits(value)),
                        static_cast<uint64_t>(type.getBits(value) >> 64)};
    EXPECT_EQ(number.getValue(), dosk::APInt(type.width, words)) << text;
    EXPECT_EQ(number.getNumber(), static_cast<int64_t>(type.getMeaning(value))) << text;
    expectReadsBack(op, text);
  });
}

/// Checks that a property accepts and stores a number if it fits, and refuses it otherwise.
template <class T, class Get>
void checkProperty(const char *name, NumberType type, Wide value, Operation *op, Get get) {
  // An unsigned property reads a signless number as unsigned.
  Wide meaning = std::is_unsigned_v<T> && !type.sign ? type.getBits(value) : type.getMeaning(value);
  bool fits = meaning >= std::numeric_limits<T>::min() && meaning <= std::numeric_limits<T>::max();
  ASSERT_EQ(op != nullptr, type.holds(value) && fits) << name;
  if (!op)
    return;
  EXPECT_EQ(Wide(*get(op->getProperties<TestOpWithOptionalProperties::Properties>())), meaning) << name;
}

TEST_F(NumbersTest, PropertiesAcceptNumbersThatFit) {
  forEachNumber([&](NumberType type, Wide value, const std::string &text) {
    auto readInto = [&](const char *name) {
      return read("\"test.with_optional_properties\"() <{" + std::string(name) + " = [" + text +
                  "]}> : () -> ()");
    };
    SCOPED_TRACE(text);
    checkProperty<int64_t>("simple", type, value, readInto("simple"), [](auto &all) { return all.simple; });
    checkProperty<int8_t>("simplei8", type, value, readInto("simplei8"),
                          [](auto &all) { return all.simplei8; });
    Operation *op = readInto("simpleui8");
    checkProperty<uint8_t>("simpleui8", type, value, op, [](auto &all) { return all.simpleui8; });
    if (op)
      expectReadsBack(op, text);
  });
}

TEST_F(NumbersTest, EnumerationsUseTheLowBits) {
  forEachNumber([&](NumberType type, Wide value, const std::string &text) {
    Operation *op = read("\"test.op_with_simple_enum_16_prop\"() <{value = " + text + "}> : () -> ()");
    ASSERT_EQ(op != nullptr, type.holds(value)) << text;
    if (!op)
      return;
    EXPECT_EQ(static_cast<uint16_t>(op->getProperties<OpWithSimpleEnum16Prop::Properties>().value),
              static_cast<uint16_t>(type.getMeaning(value)))
        << text;
    expectReadsBack(op, text);
  });
}

}  // namespace
