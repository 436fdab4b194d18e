/*
 * Describes the enumerations first, with their width, cases and spellings, and then the attributes
 * that hold them. Enumerations marked `integerAttribute` are not wrapped by an attribute below;
 * most others are. An attribute's parameter names its enumeration by C++ type, so the two have to
 * match. Names used elsewhere come from the shared header, while two are written in place.
 */
#include "test-dialect/attributes/EnumerationNames.h"

using namespace generator;

static const Definitions enumerationAttributes = [] {
  enumeration(MultiResultOpEnum, 64)
      .value("Kind1", 1)
      .value("Kind2", 2)
      .value("Kind3", 3)
      .value("Kind4", 4)
      .value("Kind5", 5)
      .value("Kind6", 6)
      .integerAttribute();
  // The last two cases lie beyond the signed range. 2147483648 is 2^31, one more than the largest
  // signed 32-bit value, and 4294967295 has all 32 bits set, which reads as -1 when signed.
  enumeration(SomeI32Enum, 32)
      .value("Case5", 5)
      .value("Case10", 10)
      .value("CaseSignedMaxPlusOne", 2147483648, "caseSignedMaxPlusOne")
      .value("CaseUnsignedMax", 4294967295, "caseUnsignedMax")
      .integerAttribute();
  // 4294967296 is 2^32, the first value that does not fit in 32 bits, so a truncation to 32 bits
  // would turn it into 0.
  enumeration(SomeI64Enum, 64)
      .value("Case5", 5)
      .value("Case10", 10)
      .value("CaseLarse", 4294967296, "caseLarse")
      .integerAttribute();

  enumeration(TestEnum, 32).value("First", 0).value("Second", 1).value("Third", 2);
  enumeration(TestOtherEnum, 32).value("Dog", 0).value("Cat", 1).value("Fish", 2);
  // `+` and `dash-separated-sentence` are no C++ identifiers, so these cases have a separate
  // spelling for the text.
  enumeration({"test::SimpleEnum", "allowed i32 cases: 0, 1, 2, 3"}, 32)
      .value("A", 0)
      .value("B", 1)
      .value("Plus", 2, "+")
      .value("DashSeparatedSentence", 3, "dash-separated-sentence");
  // The cases use the top of the unsigned range: as signed 8-bit numbers, 254 and 255 read as -2
  // and -1. The 16-bit cases below do the same with 65534 and 65535.
  enumeration(SimpleEnum8, 8).named("::test::SimpleEnum8").value("A", 254).value("B", 255);
  enumeration(SimpleEnum16, 16).named("::test::SimpleEnum16").value("A", 65534).value("B", 65535);
  enumeration({"test::SimpleEnum64", "allowed i64 cases: 4294967296, 4294967297"}, 64)
      .value("A", 4294967296)
      .value("B", 4294967297);
  // Each case is a single bit, so cases can be combined: Read and Execute together are 1 + 4 = 5.
  // A new case needs the next free power of two. The comma separates combined cases in the text.
  enumeration(TestBitEnum, 32).bits(',').value("Read", 1).value("Write", 2).value("Execute", 4);
  enumeration(TestBitEnumVerticalBar, 32).bits('|').value("User", 1).value("Group", 2).value("Other", 4);

  // The attributes that hold enumerations.
  const ParameterOptions namedCase = {.parser = "parseNamedCase"};
  // Starts as a copy, so it keeps the parser `parseNamedCase` and adds what this enumeration needs
  // besides.
  ParameterOptions iteratorType = namedCase;
  iteratorType.declaredType = "::pyxo::utils::IteratorType";
  iteratorType.printer = "printIteratorType";
  iteratorType.header = "pyxo/interfaces/IteratorType.h";
  attribute("TestEnumAttr", "enum")
      .named("TestEnumAttr")
      .parameter("value", "test::TestEnum", namedCase)
      .blankAfterMnemonic()
      .form("value");
  attribute("TestBitEnumAttr", "bit_enum")
      .named("TestBitEnumAttr")
      .parameter("value", "test::TestBitEnum")
      .form("`<` value `>`");
  attribute("TestBitEnumVerticalBarAttr", "bit_enum_vbar")
      .named("TestBitEnumVerticalBarAttr")
      .parameter("value", "test::TestBitEnumVerticalBar")
      .form("`<` value `>`");
  attribute("IteratorTypeAttr", "iterator_type")
      .named("Test_IteratorTypeEnum")
      .parameter("value", "pyxo::utils::IteratorType", iteratorType)
      .form("`<` value `>`");
  attribute("TestAttrWithOptionalEnumAttr", "attr_with_optional_enum")
      .parameter("value", "std::optional<test::SimpleEnum>", {.declaredType = "std::optional<SimpleEnum>"})
      .form("`<` value `>`");

  // A blank separates the mnemonic from a case that is printed as a keyword. A case that is printed in quotes
  // needs none.
  attribute("SimpleEnumAttr", "simple_enum")
      .named("TestSimpleEnumAttr")
      .parameter("value", "test::SimpleEnum", {.declaredType = "::test::SimpleEnum"})
      .blankAfterMnemonic("pyxo::detail::isKeyword(stringifySimpleEnum(value.getValue()))")
      .form("value");
  // The cases are spelled `A` and `B`, both plain words, so the blank is needed without any
  // condition. The 16-bit attribute below is alike.
  attribute("SimpleEnum8Attr", "simple_enum_8")
      .named("TestSimpleEnum8Attr")
      .parameter("value", "test::SimpleEnum8", {.declaredType = "::test::SimpleEnum8"})
      .blankAfterMnemonic()
      .form("value");
  attribute("SimpleEnum16Attr", "simple_enum_16")
      .named("TestSimpleEnum16Attr")
      .parameter("value", "test::SimpleEnum16", {.declaredType = "::test::SimpleEnum16"})
      .blankAfterMnemonic()
      .form("value");
};
