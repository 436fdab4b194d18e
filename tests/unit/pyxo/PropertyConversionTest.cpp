/*
 * Round-trips C++ property values through attributes and checks which attributes a property
 * refuses. `expectReadsBack` builds an attribute, compares it with parsed text and passes it to
 * `read`, which the other tests call directly with chosen attributes. A refusal has to leave the
 * storage as it was, so those tests first fill it with a value that no accepted attribute holds.
 */
#include "pyxo/ir/PropertyConversion.h"

#include <gtest/gtest.h>

#include "pyxo/ir/BuiltinLocations.h"
#include "pyxo/text/Parser.h"

namespace pyxo {
namespace {

class PropertyConversionTest : public testing::Test {
protected:
  /// Reads an attribute into `storage`. Returns the error message, which begins with "for `x`: ", or an empty
  /// text on success.
  template <class T>
  std::string read(T &&storage, Attribute attribute) {
    std::string message;
    // `message` stays empty unless a diagnostic is reported while this handler exists.
    ScopedDiagnosticHandler handler(context.getDiagEngine(), [&](Diagnostic &diagnostic) {
      message = diagnostic.str();
      return dosk::success();
    });
    auto emitError = [&] { return pyxo::emitError(UnknownLoc::get(&context), "for `x`: "); };
    bool succeeds = dosk::succeeded(convertFromAttribute(storage, attribute, emitError));
    // A failure without a message is as wrong as a success with one.
    EXPECT_EQ(succeeds, message.empty());
    // Converts again without an emitter, which must not change the outcome. On success the storage
    // is written twice, so a list that appended would end as {1, -2, 1, -2} in `expectReadsBack`.
    EXPECT_EQ(dosk::succeeded(convertFromAttribute(storage, attribute, EmitErrorFn())), succeeds);
    return message;
  }
  template <class T>
  void expectReadsBack(T value, const char *text) {
    Attribute attribute = convertToAttribute(&context, value);
    EXPECT_EQ(attribute, parseAttribute(&context, text)) << text;
    T storage = T();
    EXPECT_EQ(read(storage, attribute), "");
    EXPECT_EQ(storage, value) << text;
  }

  PYXOContext context;
};

TEST_F(PropertyConversionTest, PropertiesReadBackFromTheirAttributes) {
  expectReadsBack<int64_t>(INT64_MIN, "-9223372036854775808 : i64");
  expectReadsBack<int32_t>(-1, "-1 : i32");
  expectReadsBack<int8_t>(-128, "-128 : i8");
  // Both 8-bit types use `i8`. The sign comes from the C++ type, not from the attribute.
  expectReadsBack<uint8_t>(255, "255 : i8");
  expectReadsBack<bool>(true, "true");
  // The explicit length 3 keeps the null byte and the "b" after it.
  expectReadsBack<std::string>(std::string("a\0b", 3), "\"a\\00b\"");
  expectReadsBack<dosk::SmallVector<int64_t>>({1, -2}, "dense_array<i64, [1, -2]>");
  expectReadsBack<dosk::SmallVector<int32_t>>({}, "dense_array<i32, []>");
}

TEST_F(PropertyConversionTest, RefusedAttributesDontChangeTheStorage) {
  // 200 exceeds the `int8_t` maximum of 127 but fits in `uint8_t`, and -1 is the reverse. 2^64 - 1
  // is too large even for `int64_t`.
  int8_t narrow = 5;
  uint8_t byte = 5;
  int64_t wide = 5;
  struct Case {
    const char *text;
    const char *forNarrow, *forByte, *forWide;
  } cases[] = {
      {"7 : i64", "", "", ""},
      {"200 : i64", "for `x`: expected IntegerAttr that fits in 8 bits", "", ""},
      {"-1 : i64", "", "for `x`: expected IntegerAttr that fits in 8 bits", ""},
      {"18446744073709551615 : ui64", "for `x`: expected IntegerAttr that fits in 8 bits",
       "for `x`: expected IntegerAttr that fits in 8 bits",
       "for `x`: expected IntegerAttr that fits in 64 bits"},
      {"\"7\"", "for `x`: expected IntegerAttr", "for `x`: expected IntegerAttr",
       "for `x`: expected IntegerAttr"},
  };
  for (const Case &test : cases) {
    Attribute attribute = parseAttribute(&context, test.text);
    narrow = 5;
    byte = 5;
    wide = 5;
    EXPECT_EQ(read(narrow, attribute), test.forNarrow) << test.text;
    // An expected message means that the old 5 must remain. This works in both directions because
    // no case contains 5.
    EXPECT_EQ(narrow == 5, *test.forNarrow != 0) << test.text;
    EXPECT_EQ(read(byte, attribute), test.forByte) << test.text;
    EXPECT_EQ(byte == 5, *test.forByte != 0) << test.text;
    EXPECT_EQ(read(wide, attribute), test.forWide) << test.text;
    EXPECT_EQ(wide == 5, *test.forWide != 0) << test.text;
  }
  EXPECT_EQ(read(wide, Attribute()), "for `x`: expected IntegerAttr");
}

TEST_F(PropertyConversionTest, ListsReplaceTheirOldElements) {
  dosk::SmallVector<int64_t> list = {9, 9, 9};
  EXPECT_EQ(read(list, DenseI64ArrayAttr::get(&context, {1, 2})), "");
  EXPECT_EQ(list, (dosk::SmallVector<int64_t>{1, 2}));

  // A view can't grow, so two elements don't fit its three. The `i64` list has the right length
  // but the wrong element type.
  int32_t segments[3] = {9, 9, 9};
  dosk::MutableArrayRef<int32_t> view(segments);
  EXPECT_NE(read(view, DenseI32ArrayAttr::get(&context, {1, 2})), "");
  EXPECT_NE(read(view, DenseI64ArrayAttr::get(&context, {1, 2, 3})), "");
  EXPECT_EQ(segments[0], 9);
  EXPECT_EQ(read(view, DenseI32ArrayAttr::get(&context, {1, 2, 3})), "");
  EXPECT_EQ(segments[2], 3);
}

}  // namespace
}  // namespace pyxo
