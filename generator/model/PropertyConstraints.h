#pragma once

#include "generator/model/Constraints.h"

// The constraints on properties that definitions use, and functions that create more constraints.

namespace generator {

/// Returns why a property can't have the C++ type; empty if it can.
inline std::string findFault(const std::string &type, const std::vector<std::string> &types) {
  std::string list;
  for (const std::string &other : types) {
    if (type == other)
      return "";
    list += (list.empty() ? "" : ", ") + other;
  }
  return "the type " + type + " is not one of " + list;
}

inline PropertyConstraint integerProperty(const std::string &type) {
  return {.summary = type,
          .kind = "IntegerProperty<" + type + ">",
          .storage = type,
          .valueType = type,
          .fault = findFault(type, {"int8_t", "int16_t", "int32_t", "int64_t", "uint8_t", "uint16_t",
                                    "uint32_t", "uint64_t"})};
}
inline const PropertyConstraint Int64Prop = integerProperty("int64_t");
inline const PropertyConstraint Int32Prop = integerProperty("int32_t");
inline const PropertyConstraint Int16Prop = integerProperty("int16_t");
inline const PropertyConstraint Int8Prop = integerProperty("int8_t");
inline const PropertyConstraint UInt64Prop = integerProperty("uint64_t");
inline const PropertyConstraint UInt32Prop = integerProperty("uint32_t");
inline const PropertyConstraint UInt16Prop = integerProperty("uint16_t");
inline const PropertyConstraint UInt8Prop = integerProperty("uint8_t");
/// An integer that is stored as an attribute in bytecode.
inline const PropertyConstraint Int64AsAttributeProp = {.summary = "int64_t",
                                                        .kind = "IntegerAsAttributeProperty<int64_t>",
                                                        .storage = "int64_t",
                                                        .valueType = "int64_t"};
inline const PropertyConstraint BoolProp = {
    .summary = "boolean", .kind = "BooleanProperty", .storage = "bool", .valueType = "bool", .isFlag = true};
/// A flag for optional parts, as in "(`fast` x^)?". Elsewhere, its text is "unit" or "unit_absent".
inline const PropertyConstraint UnitProp = {.summary = "unit property",
                                            .kind = "UnitProperty",
                                            .storage = "bool",
                                            .valueType = "bool",
                                            .defaultValue = "false",
                                            .isFlag = true};
inline const PropertyConstraint StringProp = {
    .summary = "string", .kind = "StringProperty", .storage = "std::string", .valueType = "dosk::StringRef"};

/// A list of integers, converted to a single attribute instead of one for each element.
inline PropertyConstraint integerListProperty(const std::string &type) {
  return {.summary = "array of " + type,
          .kind = "IntegerListProperty<" + type + ">",
          .storage = "dosk::SmallVector<" + type + ">",
          .valueType = "dosk::ArrayRef<" + type + ">",
          .fault = findFault(type, {"int32_t", "int64_t"})};
}
inline const PropertyConstraint Int64ListProp = integerListProperty("int64_t");
inline const PropertyConstraint Int32ListProp = integerListProperty("int32_t");

/// Returns why a list or an optional property can't contain `inner`; empty if it can.
inline std::string findInnerFault(const PropertyConstraint &inner) {
  bool isWrittenByHand = inner.kind.starts_with("StructProperty<");
  return isWrittenByHand ? inner.storage +
                               " is written by hand, so it can't be optional or in a list; write a "
                               "class that contains the list or std::optional"
                         : inner.fault;
}

/// A list of properties that satisfy `element`. Each of them is converted to an attribute of its own.
inline PropertyConstraint arrayOf(const PropertyConstraint &element) {
  return {.summary = "array of " + element.summary,
          .kind = "ArrayProperty<" + element.kind + ">",
          .storage = "dosk::SmallVector<" + element.storage + ">",
          .valueType = "dosk::ArrayRef<" + element.storage + ">",
          .condition = element.condition.empty()
                           ? ""
                           : "testAll(value, [](const auto &value) { return " + element.condition + "; })",
          .headers = element.headers,
          .fault = findInnerFault(element)};
}

/// Returns the constraint of a list with the condition that the list is not empty.
inline PropertyConstraint nonEmpty(PropertyConstraint list) {
  list.summary = "non-empty " + list.summary;
  list.condition = allOf({"!value.empty()", list.condition});
  return list;
}

/// An optional property. If it is absent, its text is "none".
inline PropertyConstraint optional(const PropertyConstraint &inner) {
  return {.summary = "optional " + inner.summary,
          .kind = "OptionalProperty<" + inner.kind + ">",
          .storage = "std::optional<" + inner.storage + ">",
          .valueType = "std::optional<" + inner.valueType + ">",
          .condition = inner.condition.empty()
                           ? ""
                           : "testPresent(value, [](const auto &value) { return " + inner.condition + "; })",
          .defaultValue = "std::nullopt",
          .headers = inner.headers,
          .isOptional = true,
          .fault = inner.isOptional ? "its text \"none\" would have two meanings; use delimitedOptional()"
                                    : findInnerFault(inner)};
}
/// Like `optional`, for kinds whose own text could begin with "none": a property that is present is written
/// as "some<...>".
inline PropertyConstraint delimitedOptional(const PropertyConstraint &inner) {
  PropertyConstraint result = optional(inner);
  result.kind = "DelimitedOptionalProperty<" + inner.kind + ">";
  result.fault = findInnerFault(inner);
  return result;
}

/// A property whose C++ class is written by hand. `StructProperty` lists the functions that this class needs.
/// If the operation class reads and writes the property in bytecode, pass it as `bytecodeClass`.
inline PropertyConstraint structProperty(const std::string &type, const std::string &header,
                                         const std::string &bytecodeClass = {}) {
  return {.kind = "StructProperty<" + type + (bytecodeClass.empty() ? "" : ", " + bytecodeClass) + ">",
          .storage = type,
          .valueType = "const " + type + " &",
          .headers = {header}};
}

/// An enumeration case or a set of bits. `kind` decides how it is written as text and as an attribute. In
/// `kind`, "$" stands for the enumeration.
inline PropertyConstraint enumProperty(const EnumerationName &enumeration,
                                       std::string kind = "EnumProperty<$>") {
  return {.summary = enumeration.summary,
          .kind = kind.replace(kind.find('$'), 1, enumeration.name),
          .storage = enumeration.name,
          .valueType = enumeration.name,
          .condition = "isCase(value)",
          .headers = {enumeration.header}};
}

inline const PropertyConstraint NonNegativeInt64Prop = Int64Prop.where("value >= 0", "non-negative int64_t");

}  // namespace generator
