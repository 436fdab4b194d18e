#pragma once

#include "test-dialect/attributes/EnumerationNames.h"

// The dialect's own attributes and types, as constraints for the definitions of operations.

namespace generator {

// Enumeration attributes. In the form of an operation, their text is only the keyword or, with
// `AttributeText::Short`, what their own class prints, such as `<read, write>`.

inline const AttributeConstraint MultiResultOpEnumAttr = enumAttr(MultiResultOpEnum);
inline const AttributeConstraint SomeI32EnumAttr = enumAttr(SomeI32Enum);
inline const AttributeConstraint SomeI64EnumAttr = enumAttr(SomeI64Enum);
inline const AttributeConstraint TestEnumAttr = enumAttr(TestEnum, AttributeText::Short);
inline const AttributeConstraint TestBitEnumAttr = enumAttr(TestBitEnum, AttributeText::Short);
inline const AttributeConstraint TestBitEnumVerticalBarAttr =
    enumAttr(TestBitEnumVerticalBar, AttributeText::Short);

// Other attributes and types.

/// Removes the summary, so that messages don't say which class of this dialect is expected.
template <class Constraint>
Constraint withoutSummary(Constraint constraint) {
  constraint.summary.clear();
  return constraint;
}

inline const AttributeConstraint CompoundAAttr = withoutSummary(dialectAttr("test::CompoundAAttr"));
inline const AttributeConstraint CompoundAttrNestedAttr =
    withoutSummary(dialectAttr("test::CompoundAttrNestedAttr"));
inline const AttributeConstraint CompoundNestedOuterAttr =
    withoutSummary(dialectAttr("test::CompoundNestedOuterAttr"));
/// An attribute class that wraps an array. The operation's getters and setters work on the elements.
inline AttributeConstraint dialectArrayAttr(const std::string &cppClass, const std::string &element) {
  AttributeConstraint attribute = withoutSummary(dialectAttr(cppClass));
  attribute.plainType = "dosk::ArrayRef<" + element + ">";
  attribute.read = "attribute.getValue()";
  attribute.write = cppClass + "::get(builder.getContext(), value)";
  return attribute;
}
inline const TypeConstraint CompoundNestedOuterType =
    withoutSummary(dialectType("test::CompoundNestedOuterType"));

inline const RegionConstraint oneBlock = {"region with 1 blocks", 1};

}  // namespace generator
