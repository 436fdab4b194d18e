#pragma once

#include "generator/Definitions.h"

// What definitions of operations share: the dialect's own attributes, types and enumerations as they refer to
// them.

namespace generator {

// Attributes that hold a case of an enumeration, written as its keyword.

inline const AttributeConstraint SomeI32EnumAttr =
    enumAttr("allowed 32-bit signless integer cases: 5, 10, 2147483648, 4294967295", "SomeI32EnumAttr",
             "SomeI32Enum", "attributes/Enumerations.h");
inline const AttributeConstraint SomeI64EnumAttr =
    enumAttr("allowed 64-bit signless integer cases: 5, 10, 4294967296", "SomeI64EnumAttr", "SomeI64Enum",
             "attributes/Enumerations.h");
inline const AttributeConstraint MultiResultOpEnumAttr = enumAttr(
    "Multi-result op kinds", "MultiResultOpEnumAttr", "MultiResultOpEnum", "attributes/Enumerations.h");

// The same for attributes with a text of their own.

inline const AttributeConstraint TestEnumAttr = enumAttr(
    "a test enum", "test::TestEnumAttr", "test::TestEnum", "attributes/Enumerations.h", AttributeText::Short);
inline const AttributeConstraint TestBitEnumAttr =
    enumAttr("a test bit enum", "test::TestBitEnumAttr", "test::TestBitEnum", "attributes/Enumerations.h",
             AttributeText::Short);
inline const AttributeConstraint TestBitEnumVerticalBarAttr =
    enumAttr("another test bit enum", "test::TestBitEnumVerticalBarAttr", "test::TestBitEnumVerticalBar",
             "attributes/Enumerations.h", AttributeText::Short);

// Properties.

inline const PropertyConstraint TestEnumProp =
    enumProperty("test::TestEnum", "a test enum", "attributes/Enumerations.h");
inline const PropertyConstraint TestOtherEnumProp =
    enumProperty("test::TestOtherEnum", "another test enum", "attributes/Enumerations.h");
inline const PropertyConstraint TestBitEnumProp =
    enumProperty("test::TestBitEnum", "a test bit enum", "attributes/Enumerations.h");
inline const PropertyConstraint TestBitEnumVerticalBarProp =
    enumProperty("test::TestBitEnumVerticalBar", "another test bit enum", "attributes/Enumerations.h");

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
