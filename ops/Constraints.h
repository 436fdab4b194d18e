#pragma once

#include "generator/Definitions.h"

// The dialect's own attributes, types and enumerations, as definitions of operations refer to them.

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

/// The limits of an integer, without and with a sign.
inline OperationDefinition &withBounds(OperationDefinition &definition,
                                       const AttributeConstraint &bound = AnyIntegerAttr) {
  for (const char *name : {"umin", "umax", "smin", "smax"})
    definition.attribute(name, bound);
  return definition;
}

/// Control goes through the only region of the operation once.
inline const Method runsRegionOnce = {"getSuccessorRegions",
                                      "successors.push_back(passThrough(*this, point));"};
/// Into the region again and again; only from there one gets out.
inline const Method repeatsRegion = {"getSuccessorRegions", "runAgainOrLeave(*this, point, successors);"};
/// The results of the operation take what comes out of it, the arguments of its region what goes in.
inline const Method takesResultsOrArguments = {"getSuccessorInputs",
                                               "return resultsOrArguments(*this, successor);"};

/// One integer may take the place of another, whatever their widths.
inline const Method mixesIntegers = {"areTypesCompatible", "return areIntegersOrEqual(value, input);"};

/// Runs only on a device of one of these versions.
inline OperationDefinition &needsDevice(const std::string &className, const std::string &mnemonic,
                                        const std::vector<unsigned> &versions, Place place = {}) {
  return op(className, "nvvm_requires_sm_" + mnemonic, place)
      .traits(nvvmRequiresSM(versions))
      .form("attr-dict");
}

/// A second name for a piece of memory, which goes once its own uses are gone.
inline OperationDefinition &slotAlias(const std::string &className, const std::string &mnemonic,
                                      const TypeConstraint &source, std::vector<Method> projections = {},
                                      Place place = {}) {
  projections.emplace_back("getPromotableSlotAliases", "appendSlotAliases(*this, use, aliases);");
  return op(className, mnemonic, place)
      .operand("source", source, place)
      .implements("PromotableOpInterface",
                  {{"canUsesBeRemoved", "return blockOnResults(*this, newBlockingUses);"},
                   {"removeBlockingUses", "return DeletionKind::Delete;"}},
                  place)
      .implements("PromotableAliaserInterface", projections, place)
      .includeInSource("dialect/MemorySlots.h")
      .form("source attr-dict `:` function-type(source, results)");
}

/// An operation that makes one integer of any number of them, for patterns to match in chains.
inline OperationDefinition &chainLink(const std::string &className, const std::string &mnemonic,
                                      unsigned operandCount, const std::string &resultName = "",
                                      Place place = {}) {
  OperationDefinition &link = op(className, mnemonic, place);
  for (unsigned i = 0; i < operandCount; ++i)
    link.operand("", I32, place);
  return link.result(resultName, I32, place);
}

/// Each result has the sizes of the operand at its place counted from the end, which one method tells.
inline OperationDefinition &reifiesSizes(const std::string &method, const std::string &mnemonic,
                                         const std::vector<Method> &methods, Place place = {}) {
  const TypeConstraint tensor = rankedTensorOf(AnyType);
  return op("ReifyShapedTypeUsingReify" + method + "Op", "reify_shaped_type_using_reify_" + mnemonic, place)
      .operand("operand1", tensor, place)
      .operand("operand2", tensor, place)
      .result("result1", tensor, place)
      .result("result2", tensor, place)
      .implements("ReifyRankedShapedTypeOpInterface", methods, place);
}

}  // namespace generator
