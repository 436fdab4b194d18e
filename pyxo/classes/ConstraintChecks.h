#pragma once

#include <cstdint>

#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/ir/BuiltinTypes.h"
#include "pyxo/ir/Value.h"

// The checks that constraints consist of. Checks for containers take another check for the element type.

namespace pyxo {

using TypeTest = bool (*)(Type type);

inline bool testType(Type type, TypeTest accepts) { return type && accepts(type); }
/// Whether the attribute belongs to the class `AttributeT` and passes the test.
template <class AttributeT>
bool testAs(Attribute attribute, bool (*accepts)(AttributeT attribute)) {
  AttributeT typed = dyn_cast<AttributeT>(attribute);
  return typed && accepts(typed);
}

// Types.

PYXO_EXPORT bool isSignlessIntegerLike(Type type);
PYXO_EXPORT bool isIntegerOrIndexOrVectorOfThem(Type type);
PYXO_EXPORT bool isComplexOf(Type type, TypeTest accepts);
PYXO_EXPORT bool isShapedOf(Type type, TypeTest accepts);
PYXO_EXPORT bool isTensorOf(Type type, TypeTest accepts);
/// An empty list of ranks allows any rank.
PYXO_EXPORT bool isRankedTensorOf(Type type, TypeTest accepts, std::initializer_list<int64_t> ranks = {});
PYXO_EXPORT bool isMemRefOf(Type type, TypeTest accepts, std::initializer_list<int64_t> ranks = {});
PYXO_EXPORT bool isAnyMemRefOf(Type type, TypeTest accepts);
PYXO_EXPORT bool isStaticMemRefOf(Type type, TypeTest accepts);
PYXO_EXPORT bool isTupleOf(Type type, TypeTest accepts);
PYXO_EXPORT bool isNestedTupleOf(Type type, TypeTest accepts);

// Attributes.

PYXO_EXPORT bool isIntegerAttrOf(Attribute attribute, unsigned width);
PYXO_EXPORT bool isNonNegative(IntegerAttr attribute);
PYXO_EXPORT bool isPositive(IntegerAttr attribute);
template <class T>
bool isNonNegative(detail::DenseArrayAttrImpl<T> attribute) {
  return std::all_of(attribute.begin(), attribute.end(), [](T value) { return value >= 0; });
}
template <class T>
bool isPositive(detail::DenseArrayAttrImpl<T> attribute) {
  return std::all_of(attribute.begin(), attribute.end(), [](T value) { return value > 0; });
}
template <class T>
bool isIncreasing(detail::DenseArrayAttrImpl<T> attribute) {
  return std::adjacent_find(attribute.begin(), attribute.end(),
                            [](T left, T right) { return !(left < right); }) == attribute.end();
}
template <class T>
bool isNonDecreasing(detail::DenseArrayAttrImpl<T> attribute) {
  return std::is_sorted(attribute.begin(), attribute.end());
}
PYXO_EXPORT bool testElements(ArrayAttr attribute, bool (*accepts)(Attribute element));
PYXO_EXPORT bool hasShape(DenseElementsAttr attribute, std::initializer_list<int64_t> shape);

// Properties.

template <class List, class Accepts>
bool testAll(const List &elements, const Accepts &accepts) {
  return std::all_of(elements.begin(), elements.end(), accepts);
}
template <class Optional, class Accepts>
bool testPresent(const Optional &value, const Accepts &accepts) {
  return !value || accepts(*value);
}

// Relations between types. A null type means that an optional operand, result or attribute is absent. It is
// ignored.

PYXO_EXPORT bool haveSameType(std::initializer_list<Type> types);
PYXO_EXPORT bool haveSameElementType(std::initializer_list<Type> types);
PYXO_EXPORT bool haveSameRank(std::initializer_list<Type> types);
PYXO_EXPORT bool haveSameShape(std::initializer_list<Type> types);
/// Whether all types have a static shape and the same number of elements. A null type isn't ignored here: it
/// has no shape.
PYXO_EXPORT bool haveSameElementCount(std::initializer_list<Type> types);

/// The type of a value or of a typed attribute. Null for attributes without a type.
template <class T>
Type typeOf(const T &value) {
  if constexpr (std::is_base_of_v<Attribute, T>) {
    TypedAttr typed = dyn_cast<TypedAttr>(value);
    return typed ? typed.getType() : Type();
  } else {
    return value ? Type(value.getType()) : Type();
  }
}
/// Null for an absent attribute.
template <class T>
Type typeOf(const std::optional<T> &attribute) {
  return attribute ? typeOf(*attribute) : Type();
}

namespace detail {

template <class T>
dosk::SmallVector<Type, 1> listTypes(const T &values) {
  if constexpr (requires { values.begin(); } && !std::is_base_of_v<Attribute, T>) {
    dosk::SmallVector<Type, 1> types;
    for (auto value : values)
      types.push_back(typeOf(value));
    return types;
  } else {
    return {typeOf(values)};
  }
}

}  // namespace detail

/// Whether each target type equals `compute` of the source type at the same position. If one of the two types
/// is null, they count as related, unless `isInferred`: then both must be null.
template <class Source, class Target>
bool typesRelate(const Source &source, const Target &target, Type (*compute)(Type type),
                 bool isInferred = false) {
  dosk::SmallVector<Type, 1> from = detail::listTypes(source), to = detail::listTypes(target);
  if (from.size() != to.size())
    return false;
  for (size_t i = 0; i < from.size(); ++i)
    if (from[i] && to[i] ? compute(from[i]) != to[i] : isInferred && (from[i] || to[i]))
      return false;
  return true;
}

}  // namespace pyxo
