#pragma once

#include "generator/model/Constraints.h"

// The constraints on types that definitions use, and functions that create further ones.

namespace generator {

inline const TypeConstraint AnyType = {.summary = "any non-token type", .condition = "!isa<TokenType>(type)"};
/// Allows every type, including `TokenType`.
inline const TypeConstraint UncheckedType = {};
inline const TypeConstraint Token = {.summary = "token",
                                     .condition = "isa<TokenType>(type)",
                                     .cppClass = "pyxo::TokenType",
                                     .build = "TokenType::get(builder.getContext())"};
inline const TypeConstraint Index = {.summary = "index",
                                     .condition = "type.isIndex()",
                                     .cppClass = "pyxo::IndexType",
                                     .build = "builder.getIndexType()"};

inline const TypeConstraint AnyInteger = {
    .summary = "integer", .condition = "type.isInteger()", .cppClass = "pyxo::IntegerType"};
inline const TypeConstraint AnySignlessInteger = {
    .summary = "signless integer", .condition = "type.isSignlessInteger()", .cppClass = "pyxo::IntegerType"};
/// A signless integer, or a vector or tensor of signless integers.
inline const TypeConstraint SignlessIntegerLike = {.summary = "signless-integer",
                                                   .condition = "isSignlessIntegerLike(type)"};

/// An integer type with this width: signless, signed or unsigned.
inline TypeConstraint integerOfWidth(unsigned width) {
  std::string bits = std::to_string(width);
  return {.summary = bits + "-bit integer",
          .condition = "type.isInteger(" + bits + ")",
          .cppClass = "pyxo::IntegerType"};
}
inline TypeConstraint signlessInteger(unsigned width) {
  std::string bits = std::to_string(width);
  return {.summary = bits + "-bit signless integer",
          .condition = "type.isSignlessInteger(" + bits + ")",
          .cppClass = "pyxo::IntegerType",
          .build = "builder.getIntegerType(" + bits + ")"};
}
inline TypeConstraint signedInteger(unsigned width) {
  std::string bits = std::to_string(width);
  return {.summary = bits + "-bit signed integer",
          .condition = "type.isSignedInteger(" + bits + ")",
          .cppClass = "pyxo::IntegerType",
          .build = "builder.getIntegerType(" + bits + ", true)"};
}
inline TypeConstraint unsignedInteger(unsigned width) {
  std::string bits = std::to_string(width);
  return {.summary = bits + "-bit unsigned integer",
          .condition = "type.isUnsignedInteger(" + bits + ")",
          .cppClass = "pyxo::IntegerType",
          .build = "builder.getIntegerType(" + bits + ", false)"};
}
inline const TypeConstraint I1 = signlessInteger(1);
inline const TypeConstraint I8 = signlessInteger(8);
inline const TypeConstraint I16 = signlessInteger(16);
inline const TypeConstraint I32 = signlessInteger(32);
inline const TypeConstraint I64 = signlessInteger(64);
inline const TypeConstraint SI32 = signedInteger(32);
inline const TypeConstraint UI32 = unsignedInteger(32);
inline const TypeConstraint UI64 = unsignedInteger(64);

inline const TypeConstraint F32 = {.summary = "32-bit float",
                                   .condition = "type.isF32()",
                                   .cppClass = "pyxo::FloatType",
                                   .build = "builder.getF32Type()"};
inline const TypeConstraint F64 = {.summary = "64-bit float",
                                   .condition = "type.isF64()",
                                   .cppClass = "pyxo::FloatType",
                                   .build = "builder.getF64Type()"};
inline const TypeConstraint F80 = {
    .summary = "80-bit float", .condition = "type.isF80()", .cppClass = "pyxo::FloatType"};
inline const TypeConstraint FunctionType = {
    .summary = "function type", .condition = "isa<FunctionType>(type)", .cppClass = "pyxo::FunctionType"};

/// Returns the condition as a C++ lambda.
inline std::string asFunction(const TypeConstraint &type) {
  return "[](Type type) { return " + (type.condition.empty() ? "static_cast<bool>(type)" : type.condition) +
         "; }";
}

inline const TypeConstraint ComplexOfF64 = {.summary = "complex type with 64-bit float elements",
                                            .condition = "isComplexOf(type, " + asFunction(F64) + ")",
                                            .cppClass = "pyxo::ComplexType",
                                            .build = "ComplexType::get(builder.getF64Type())"};

/// Allows any of several types. Joins their summaries with "or".
inline TypeConstraint anyTypeOf(const std::vector<TypeConstraint> &types) {
  TypeConstraint result;
  std::vector<std::string> conditions;
  for (const TypeConstraint &type : types) {
    bool isFirst = &type == &types.front();
    result.summary += (isFirst ? "" : " or ") + type.summary;
    conditions.push_back(type.condition);
    result.headers.insert(type.headers.begin(), type.headers.end());
    result.cppClass = isFirst || type.cppClass == result.cppClass ? type.cppClass : "pyxo::Type";
  }
  result.condition = anyOf(conditions);
  return result;
}

/// A type with elements. `summary` is placed before the summary of the element type. `function` is the name
/// of a C++ function that tests the type and its elements, and gets `moreArguments`.
inline TypeConstraint containerOf(const std::string &summary, const TypeConstraint &element,
                                  const std::string &function, const std::string &cppClass,
                                  const std::string &moreArguments = {}) {
  return {.summary = summary + " of " + element.summary + " values",
          .condition = function + "(type, " + asFunction(element) + moreArguments + ")",
          .cppClass = cppClass,
          .headers = element.headers};
}

inline TypeConstraint shapedOf(const TypeConstraint &element) {
  return containerOf("shaped", element, "isShapedOf", "pyxo::ShapedType");
}
inline TypeConstraint tensorOf(const TypeConstraint &element) {
  return containerOf("tensor", element, "isTensorOf", "pyxo::TensorType");
}
inline TypeConstraint rankedTensorOf(const TypeConstraint &element) {
  return containerOf("ranked tensor", element, "isRankedTensorOf", "pyxo::RankedTensorType");
}
inline TypeConstraint memrefOf(const TypeConstraint &element) {
  return containerOf("memref", element, "isMemRefOf", "pyxo::MemRefType");
}
inline TypeConstraint rankedOrUnrankedMemrefOf(const TypeConstraint &element) {
  return containerOf("ranked or unranked memref", element, "isAnyMemRefOf", "pyxo::BaseMemRefType");
}
inline TypeConstraint staticMemrefOf(const TypeConstraint &element) {
  return containerOf("statically shaped memref", element, "isStaticMemRefOf", "pyxo::MemRefType");
}

/// For the ranks 0 and 1: returns "0D/1D" for the summary, and ", {0, 1}" as an argument of the condition.
inline std::pair<std::string, std::string> describeRanks(const std::vector<unsigned> &ranks) {
  std::string words, list;
  for (unsigned rank : ranks) {
    words += (words.empty() ? "" : "/") + std::to_string(rank) + "D";
    list += (list.empty() ? "" : ", ") + std::to_string(rank);
  }
  return {words, ", {" + list + "}"};
}
inline TypeConstraint tensorOfRank(const std::vector<unsigned> &ranks, const TypeConstraint &element) {
  auto [words, list] = describeRanks(ranks);
  return containerOf(words + " tensor", element, "isRankedTensorOf", "pyxo::RankedTensorType", list);
}
inline TypeConstraint memrefOfRank(const std::vector<unsigned> &ranks, const TypeConstraint &element) {
  auto [words, list] = describeRanks(ranks);
  return containerOf(words + " memref", element, "isMemRefOf", "pyxo::MemRefType", list);
}

inline TypeConstraint tupleOf(const TypeConstraint &element) {
  return containerOf("tuple with any combination", element, "isTupleOf", "pyxo::Type");
}
/// A tuple that may contain other tuples. Only elements that are not tuples are tested.
inline TypeConstraint nestedTupleOf(const TypeConstraint &element) {
  return containerOf("nested tuple with any combination", element, "isNestedTupleOf", "pyxo::Type");
}
inline const TypeConstraint IntegerOrIndexOrVectorOfThem = {
    .summary = "integer or index or vector of integer or index values",
    .condition = "isIntegerOrIndexOrVectorOfThem(type)"};

inline const TypeConstraint TensorLike = {.summary = "TensorLikeType instance",
                                          .condition = "isa<bufferization::TensorLikeType>(type)",
                                          .cppClass = "pyxo::bufferization::TensorLikeType",
                                          .headers = {"pyxo/interfaces/TensorLikeType.h"}};
inline const TypeConstraint BufferLike = {.summary = "BufferLikeType instance",
                                          .condition = "isa<bufferization::BufferLikeType>(type)",
                                          .cppClass = "pyxo::bufferization::BufferLikeType",
                                          .headers = {"pyxo/interfaces/BufferLikeType.h"}};

/// A type class of a dialect, such as "test::CompoundAType". `header` is only needed if no definition of the
/// same library creates the class.
inline TypeConstraint dialectType(const std::string &cppClass, const std::string &header = {}) {
  return {.summary = cppClass,
          .condition = "isa<" + cppClass + ">(type)",
          .cppClass = cppClass,
          .headers = {header},
          .hasShortForm = true};
}

}  // namespace generator
