/*
 * Keeps the descriptions in one place so that different definition files can name the same
 * enumeration. They are inline variables, defined above any static object of an including file, so
 * they are initialized before that object uses them.
 */
#pragma once

#include "generator/Definitions.h"

// The C++ name of each enumeration, and the text by which error messages describe the allowed values.

namespace generator {

// The header is the same for all enumerations named through this function.
inline EnumerationName dialectEnum(const std::string &name, const std::string &summary) {
  return {name, summary, "test-dialect/attributes/Enumerations.h"};
}
inline const EnumerationName MultiResultOpEnum = dialectEnum("MultiResultOpEnum", "Multi-result op kinds");
// The numbers are typed by hand and are not derived from the cases. When a case is added to the
// definition, this text has to change with it.
inline const EnumerationName SomeI32Enum =
    dialectEnum("SomeI32Enum", "allowed 32-bit signless integer cases: 5, 10, 2147483648, 4294967295");
inline const EnumerationName SomeI64Enum =
    dialectEnum("SomeI64Enum", "allowed 64-bit signless integer cases: 5, 10, 4294967296");
inline const EnumerationName TestEnum = dialectEnum("test::TestEnum", "a test enum");
inline const EnumerationName TestOtherEnum = dialectEnum("test::TestOtherEnum", "another test enum");
inline const EnumerationName SimpleEnum8 = dialectEnum("test::SimpleEnum8", "allowed i8 cases: 254, 255");
inline const EnumerationName SimpleEnum16 =
    dialectEnum("test::SimpleEnum16", "allowed i16 cases: 65534, 65535");
inline const EnumerationName TestBitEnum = dialectEnum("test::TestBitEnum", "a test bit enum");
inline const EnumerationName TestBitEnumVerticalBar =
    dialectEnum("test::TestBitEnumVerticalBar", "another test bit enum");

}  // namespace generator
