#pragma once

#include <cstdint>

#include "generator/model/TypeConstraints.h"

// The constraints on attributes that definitions use, and functions that create further ones.

namespace generator {

/// The expected type for attributes that have no type. Because of it, the parser doesn't read a ":" after the
/// attribute as the beginning of a type.
inline const std::string noneType = "builder.getNoneType()";

inline const AttributeConstraint AnyAttr = {};
inline const AttributeConstraint StringAttr = {.summary = "string attribute",
                                               .storageClass = "pyxo::StringAttr",
                                               .plainType = "dosk::StringRef",
                                               .read = "attribute.getValue()",
                                               .write = "builder.getStringAttr(value)",
                                               .expectedType = noneType};
inline const AttributeConstraint SymbolNameAttr = {.summary = "string attribute",
                                                   .storageClass = "pyxo::StringAttr",
                                                   .plainType = "dosk::StringRef",
                                                   .read = "attribute.getValue()",
                                                   .write = "builder.getStringAttr(value)",
                                                   .expectedType = noneType,
                                                   .text = AttributeText::SymbolName};
inline const AttributeConstraint UnitAttr = {.summary = "unit attribute",
                                             .storageClass = "pyxo::UnitAttr",
                                             .plainType = "bool",
                                             .read = "true",
                                             .write = "builder.getUnitAttr()",
                                             .expectedType = noneType,
                                             .isUnit = true,
                                             .presence = Presence::Optional};
inline const AttributeConstraint BoolAttr = {.summary = "bool attribute",
                                             .storageClass = "pyxo::BoolAttr",
                                             .plainType = "bool",
                                             .read = "attribute.getValue()",
                                             .write = "builder.getBoolAttr(value)"};

/// An integer attribute. `plainType` is the C++ type of its number. If `type` allows only one type, a plain
/// number is enough to create the attribute, and the text leaves out the type, unless a ":" follows.
inline AttributeConstraint integerAttr(const TypeConstraint &type, const std::string &plainType) {
  std::string getter = plainType == "int32_t" ? "getInt" : "getUInt";
  return {.summary = type.summary + " attribute",
          .storageClass = "pyxo::IntegerAttr",
          .condition = "testType(attribute.getType(), " + asFunction(type) + ")",
          .plainType = plainType,
          .read = "static_cast<" + plainType + ">(attribute." + getter + "())",
          .write = type.build.empty()
                       ? ""
                       : "builder.getIntegerAttr(" + type.build + ", static_cast<int64_t>(value))",
          .expectedType = type.build};
}
inline const AttributeConstraint I1Attr = integerAttr(I1, "bool");
inline const AttributeConstraint I32Attr = integerAttr(I32, "uint32_t");
inline const AttributeConstraint I64Attr = integerAttr(I64, "uint64_t");
inline const AttributeConstraint SI32Attr = integerAttr(SI32, "int32_t");
inline const AttributeConstraint UI32Attr = integerAttr(UI32, "uint32_t");

/// An integer attribute whose number can be read, but not set: a plain number doesn't determine the type of
/// the attribute.
inline AttributeConstraint anyIntegerAttr(const std::string &summary, const std::string &test) {
  return {.summary = summary,
          .storageClass = "pyxo::IntegerAttr",
          .condition = test,
          .plainType = "dosk::APInt",
          .read = "attribute.getValue()"};
}
inline const AttributeConstraint AnyIntegerAttr = anyIntegerAttr("arbitrary integer attribute", "");
inline const AttributeConstraint AnyI32Attr =
    anyIntegerAttr("32-bit integer attribute", "attribute.getType().isInteger(32)");
inline const AttributeConstraint AnyI64Attr =
    anyIntegerAttr("64-bit integer attribute", "attribute.getType().isInteger(64)");
inline const AttributeConstraint IndexAttr = {
    .summary = "index attribute",
    .storageClass = "pyxo::IntegerAttr",
    .condition = "attribute.getType().isIndex()",
    .plainType = "dosk::APInt",
    .read = "attribute.getValue()",
    .write = "builder.getIntegerAttr(builder.getIndexType(), value)",
    .expectedType = "builder.getIndexType()"};

/// Adds the C++ condition `test`, which can use the attribute as `attribute`. Appends `words` to the summary.
inline AttributeConstraint withCondition(AttributeConstraint attribute, const std::string &words,
                                         const std::string &test) {
  attribute.summary += " " + words;
  attribute.condition = allOf({attribute.condition, test});
  return attribute;
}
/// Adds a condition on the numbers of a dense array or, if `isForOne`, on the number of an integer attribute.
inline AttributeConstraint withNumberCondition(AttributeConstraint attribute, const std::string &words,
                                               const std::string &function, bool isForOne) {
  bool isList = attribute.storageClass.starts_with("pyxo::detail::DenseArrayAttrImpl<");
  if (!isList && !(isForOne && attribute.storageClass == "pyxo::IntegerAttr"))
    attribute.fault =
        function + "(attribute) only works for " + (isForOne ? "integers and " : "") + "dense arrays";
  return withCondition(std::move(attribute), words, function + "(attribute)");
}
inline AttributeConstraint nonNegative(AttributeConstraint attribute) {
  return withNumberCondition(std::move(attribute), "whose value is non-negative", "isNonNegative", true);
}
inline AttributeConstraint positive(AttributeConstraint attribute) {
  return withNumberCondition(std::move(attribute), "whose value is positive", "isPositive", true);
}
inline AttributeConstraint increasing(AttributeConstraint attribute) {
  return withNumberCondition(std::move(attribute), "should be in increasing order", "isIncreasing", false);
}
inline AttributeConstraint nonDecreasing(AttributeConstraint attribute) {
  return withNumberCondition(std::move(attribute), "should be in non-decreasing order", "isNonDecreasing",
                             false);
}

inline const AttributeConstraint TypeAttr = {.summary = "any type attribute",
                                             .storageClass = "pyxo::TypeAttr",
                                             .plainType = "pyxo::Type",
                                             .read = "attribute.getValue()",
                                             .write = "TypeAttr::get(value)",
                                             .expectedType = noneType};
/// A type attribute. The type that it holds must meet the constraint `type`.
inline AttributeConstraint typeAttrOf(const TypeConstraint &type) {
  return {.summary = "type attribute of " + type.summary,
          .storageClass = "pyxo::TypeAttr",
          .condition = "testType(attribute.getValue(), " + asFunction(type) + ")",
          .plainType = type.cppClass,
          .read = "dyn_cast<" + type.cppClass + ">(attribute.getValue())",
          .write = "TypeAttr::get(value)",
          .expectedType = noneType,
          .headers = type.headers};
}

/// A string attribute whose type must meet the constraint `type`, as in `"text" : i8`.
inline AttributeConstraint stringAttrOf(const TypeConstraint &type) {
  return {.summary = "string attribute of " + type.summary,
          .storageClass = "pyxo::StringAttr",
          .condition = "testType(attribute.getType(), " + asFunction(type) + ")",
          .plainType = "dosk::StringRef",
          .read = "attribute.getValue()",
          .write = "builder.getStringAttr(value)",
          .headers = type.headers};
}

inline const AttributeConstraint SymbolRefAttr = {
    .summary = "symbol reference attribute", .storageClass = "pyxo::SymbolRefAttr", .expectedType = noneType};
inline const AttributeConstraint FlatSymbolRefAttr = {
    .summary = "flat symbol reference attribute",
    .storageClass = "pyxo::FlatSymbolRefAttr",
    .plainType = "dosk::StringRef",
    .read = "attribute.getValue()",
    .write = "FlatSymbolRefAttr::get(builder.getContext(), value)",
    .expectedType = noneType};
inline const AttributeConstraint LocationAttr = {.summary = "location attribute",
                                                 .storageClass = "pyxo::LocationAttr",
                                                 .plainType = "pyxo::Location",
                                                 .read = "Location(attribute)",
                                                 .write = "LocationAttr(value)"};
inline const AttributeConstraint AffineMapAttr = {.summary = "AffineMap attribute",
                                                  .storageClass = "pyxo::AffineMapAttr",
                                                  .plainType = "pyxo::AffineMap",
                                                  .read = "attribute.getValue()",
                                                  .write = "AffineMapAttr::get(value)"};
inline const AttributeConstraint TypedAttr = {.summary = "TypedAttr instance",
                                              .storageClass = "pyxo::TypedAttr"};

/// An array attribute. The C++ condition `test` must hold for each element, which it can use as `element`.
inline AttributeConstraint arrayAttr(const std::string &summary, const std::string &test) {
  return {.summary = summary,
          .storageClass = "pyxo::ArrayAttr",
          .condition = "testElements(attribute, [](Attribute element) { return " + test + "; })"};
}
inline const AttributeConstraint DictionaryArrayAttr =
    arrayAttr("Array of dictionary attributes", "isa<DictionaryAttr>(element)");
inline const AttributeConstraint StringArrayAttr =
    arrayAttr("string array attribute", "isa<StringAttr>(element)");
inline const AttributeConstraint TypeArrayAttr = arrayAttr("type array attribute", "isa<TypeAttr>(element)");
inline const AttributeConstraint I64ArrayAttr =
    arrayAttr("64-bit integer array attribute", "isIntegerAttrOf(element, 64)");

/// A constant with integer elements. The C++ condition `elementTest` can use the element type as `type`.
/// Without a `shape`, every shape is allowed.
inline AttributeConstraint intElementsAttr(const std::string &summary, const std::string &elementTest,
                                           const std::string &shape = {}) {
  std::string test = "testType(attribute.getElementType(), [](Type type) { return " + elementTest + "; })";
  return {.summary = summary + " elements attribute" + (shape.empty() ? "" : " of shape [" + shape + "]"),
          .storageClass = "pyxo::DenseIntElementsAttr",
          .condition = test + (shape.empty() ? "" : " && hasShape(attribute, {" + shape + "})")};
}
inline AttributeConstraint floatElementsAttr(const TypeConstraint &element, const std::string &shape) {
  return {.summary = element.summary + " elements attribute of shape [" + shape + "]",
          .storageClass = "pyxo::DenseFPElementsAttr",
          .condition = "testType(attribute.getElementType(), " + asFunction(element) +
                       ") && hasShape(attribute, {" + shape + "})"};
}
inline const AttributeConstraint IndexElementsAttr = intElementsAttr("index", "type.isIndex()");
inline const AttributeConstraint AnyI32ElementsAttr = intElementsAttr("32-bit integer", "type.isInteger(32)");
inline const AttributeConstraint I32ElementsAttr =
    intElementsAttr("32-bit signless integer", "type.isSignlessInteger(32)");
inline const AttributeConstraint StringElementsAttr = {
    .summary = "string elements attribute",
    .storageClass = "pyxo::DenseElementsAttr",
    .condition = "isa<DenseStringElementsAttr>(attribute)"};

/// A dense array attribute. `word` names the elements in messages, as in "i32"; `element` is their C++ type.
inline AttributeConstraint denseArrayAttr(const std::string &word, const std::string &element,
                                          const std::string &builderName) {
  return {.summary = word + " dense array attribute",
          .storageClass = "pyxo::detail::DenseArrayAttrImpl<" + element + ">",
          .plainType = "dosk::ArrayRef<" + element + ">",
          .read = "attribute.asArrayRef()",
          .write = "builder.getDense" + builderName + "ArrayAttr(value)",
          .text = AttributeText::Short};
}
inline const AttributeConstraint DenseBoolArrayAttr = denseArrayAttr("i1", "bool", "Bool");
inline const AttributeConstraint DenseI8ArrayAttr = denseArrayAttr("i8", "int8_t", "I8");
inline const AttributeConstraint DenseI16ArrayAttr = denseArrayAttr("i16", "int16_t", "I16");
inline const AttributeConstraint DenseI32ArrayAttr = denseArrayAttr("i32", "int32_t", "I32");
inline const AttributeConstraint DenseI64ArrayAttr = denseArrayAttr("i64", "int64_t", "I64");
inline const AttributeConstraint DenseF32ArrayAttr = denseArrayAttr("f32", "float", "F32");
inline const AttributeConstraint DenseF64ArrayAttr = denseArrayAttr("f64", "double", "F64");

/// An attribute class of a dialect, such as "test::CompoundAAttr". `header` is only needed if no definition
/// of the same library creates the class.
inline AttributeConstraint dialectAttr(const std::string &cppClass, const std::string &header = {}) {
  return {.summary = cppClass, .storageClass = cppClass, .text = AttributeText::Short, .headers = {header}};
}

/// An attribute that holds a case of an enumeration.
inline AttributeConstraint enumAttr(const EnumerationName &enumeration,
                                    AttributeText text = AttributeText::Keyword) {
  return {.summary = enumeration.summary,
          .storageClass = enumeration.name + "Attr",
          .plainType = enumeration.name,
          .read = "attribute.getValue()",
          .write = enumeration.name + "Attr::get(builder.getContext(), value)",
          .text = text,
          .headers = {enumeration.header}};
}

/// Returns a condition for an attribute whose class isn't known yet: it tests the class first.
inline std::string testOfAnyClass(const AttributeConstraint &attribute) {
  if (attribute.storageClass == "pyxo::Attribute")
    return attribute.condition;
  if (attribute.condition.empty())
    return "isa<" + attribute.storageClass + ">(attribute)";
  return "testAs<" + attribute.storageClass + ">(attribute, [](" + attribute.storageClass +
         " attribute) { return " + attribute.condition + "; })";
}

/// An attribute that meets any of the constraints, stored as a plain `Attribute`.
inline AttributeConstraint anyAttrOf(const std::vector<AttributeConstraint> &attributes) {
  AttributeConstraint result;
  std::vector<std::string> conditions;
  for (const AttributeConstraint &attribute : attributes) {
    bool isFirst = &attribute == &attributes.front();
    result.summary += (isFirst ? "" : " or ") + attribute.summary;
    conditions.push_back(testOfAnyClass(attribute));
    result.fault += result.fault.empty() ? attribute.fault : "";
    result.headers.insert(attribute.headers.begin(), attribute.headers.end());
  }
  result.condition = anyOf(conditions);
  return result;
}

}  // namespace generator
