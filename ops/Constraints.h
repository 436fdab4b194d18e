#pragma once

#include "generator/Definitions.h"

// What definitions of operations share: the dialect's own attributes, types and enumerations as they refer to
// them.

namespace generator {

// Enumerations, by their names and by what messages say of their values.

inline EnumerationName dialectEnum(const std::string &name, const std::string &summary) {
  return {name, summary, "attributes/Enumerations.h"};
}
inline const EnumerationName MultiResultOpEnum = dialectEnum("MultiResultOpEnum", "Multi-result op kinds");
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

// As attributes, written as their keyword alone or under a form of their own.

inline const AttributeConstraint MultiResultOpEnumAttr = enumAttr(MultiResultOpEnum);
inline const AttributeConstraint SomeI32EnumAttr = enumAttr(SomeI32Enum);
inline const AttributeConstraint SomeI64EnumAttr = enumAttr(SomeI64Enum);
inline const AttributeConstraint TestEnumAttr = enumAttr(TestEnum, AttributeText::Short);
inline const AttributeConstraint TestBitEnumAttr = enumAttr(TestBitEnum, AttributeText::Short);
inline const AttributeConstraint TestBitEnumVerticalBarAttr =
    enumAttr(TestBitEnumVerticalBar, AttributeText::Short);

// Other attributes and types.

inline const AttributeConstraint CompoundAAttr = dialectAttr("test::CompoundAAttr", "attributes/Compound.h");
inline const AttributeConstraint CompoundAttrNestedAttr =
    dialectAttr("test::CompoundAttrNestedAttr", "attributes/Compound.h");
inline const AttributeConstraint CompoundNestedOuterAttr =
    dialectAttr("test::CompoundNestedOuterAttr", "attributes/Compound.h");
/// An attribute that stands for an array: operations read and set its elements.
inline AttributeConstraint dialectArrayAttr(const std::string &cppClass, const std::string &element) {
  AttributeConstraint attribute = dialectAttr(cppClass, "attributes/Arrays.h");
  attribute.plainType = "dosk::ArrayRef<" + element + ">";
  attribute.read = "attribute.getValue()";
  attribute.write = cppClass + "::get(builder.getContext(), value)";
  return attribute;
}
inline const TypeConstraint CompoundNestedOuterType =
    dialectType("test::CompoundNestedOuterType", "types/Compound.h");

inline const RegionConstraint oneBlock = {"region with 1 blocks", 1};

}  // namespace generator
