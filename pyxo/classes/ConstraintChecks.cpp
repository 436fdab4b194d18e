/*
 * Answers yes-or-no questions about types and attributes. The checks for containers first test the
 * class of the type and then apply the caller's test to the element types, so a type of another
 * class gives false instead of an error. The relations between several types share the loop in
 * agreeOn and differ only in the property that they compare, such as the rank or the element type.
 */
#include "pyxo/classes/ConstraintChecks.h"

#include <algorithm>

#include "pyxo/ir/Ranges.h"

namespace pyxo {

namespace {

bool hasRankAmong(ShapedType type, std::initializer_list<int64_t> ranks) {
  return ranks.size() == 0 || std::find(ranks.begin(), ranks.end(), type.getRank()) != ranks.end();
}

/// Whether `get` returns the same for all types. Ignores null types.
template <class Get>
bool agreeOn(std::initializer_list<Type> types, const Get &get) {
  // Holds the last type that was not null. Comparing neighbours is enough because equality is
  // transitive: for i32, null, i32, f32 the null is skipped, the two i32 agree and f32 fails. A
  // list with fewer than two types that are not null agrees.
  Type first;
  for (Type type : types) {
    if (!type)
      continue;
    if (first && !(get(first) == get(type)))
      return false;
    first = type;
  }
  return true;
}

// Types without a shape or rank yield an empty shape. For haveSameRank and haveSameShape, i32, an
// unranked tensor and a tensor of rank 0 are therefore alike.
dosk::ArrayRef<int64_t> getShapeOf(Type type) {
  ShapedType shaped = dyn_cast<ShapedType>(type);
  return shaped && shaped.hasRank() ? shaped.getShape() : dosk::ArrayRef<int64_t>();
}

}  // namespace

bool isSignlessIntegerLike(Type type) {
  if (type.isSignlessInteger())
    return true;
  ShapedType shaped = dyn_cast<ShapedType>(type);
  return shaped && type.hasTrait<ValueSemantics>() && shaped.getElementType().isSignlessInteger();
}

bool isIntegerOrIndexOrVectorOfThem(Type type) {
  if (type.isIntOrIndex())
    return true;
  VectorType vector = dyn_cast<VectorType>(type);
  // A vector of rank 0 is rejected: vector<4xi32> passes, vector<i32> does not.
  return vector && vector.getRank() > 0 && vector.getElementType().isIntOrIndex();
}

bool isComplexOf(Type type, TypeTest accepts) {
  ComplexType complex = dyn_cast<ComplexType>(type);
  return complex && accepts(complex.getElementType());
}
bool isShapedOf(Type type, TypeTest accepts) {
  ShapedType shaped = dyn_cast<ShapedType>(type);
  return shaped && accepts(shaped.getElementType());
}
bool isTensorOf(Type type, TypeTest accepts) { return isa<TensorType>(type) && isShapedOf(type, accepts); }
bool isRankedTensorOf(Type type, TypeTest accepts, std::initializer_list<int64_t> ranks) {
  // The class is tested first, because the conversion to ShapedType and the query of the rank need
  // a ranked shaped type.
  return isa<RankedTensorType>(type) && hasRankAmong(ShapedType(type), ranks) && isShapedOf(type, accepts);
}
bool isMemRefOf(Type type, TypeTest accepts, std::initializer_list<int64_t> ranks) {
  return isa<MemRefType>(type) && hasRankAmong(ShapedType(type), ranks) && isShapedOf(type, accepts);
}
bool isAnyMemRefOf(Type type, TypeTest accepts) {
  return isa<BaseMemRefType>(type) && isShapedOf(type, accepts);
}
bool isStaticMemRefOf(Type type, TypeTest accepts) {
  return isMemRefOf(type, accepts) && ShapedType(type).hasStaticShape();
}

static bool testAllTypes(dosk::ArrayRef<Type> types, TypeTest accepts) {
  // A null type fails without a call of the test. An empty list passes, and so does an empty
  // tuple.
  return std::all_of(types.begin(), types.end(), [&](Type type) { return type && accepts(type); });
}
bool isTupleOf(Type type, TypeTest accepts) {
  TupleType tuple = dyn_cast<TupleType>(type);
  return tuple && testAllTypes(tuple.getTypes(), accepts);
}
bool isNestedTupleOf(Type type, TypeTest accepts) {
  TupleType tuple = dyn_cast<TupleType>(type);
  if (!tuple)
    return false;
  dosk::SmallVector<Type> types;
  // Replaces inner tuples by their elements, so tuple<i32, tuple<f32>> is tested as i32 and f32.
  // isTupleOf would pass the inner tuple itself to the test.
  tuple.getFlattenedTypes(types);
  return testAllTypes(types, accepts);
}

bool isIntegerAttrOf(Attribute attribute, unsigned width) {
  IntegerAttr integer = dyn_cast<IntegerAttr>(attribute);
  // Only signless integers count: with a width of 32, i32 passes and si32 does not.
  return integer && integer.getType().isSignlessInteger(width);
}
bool isNonNegative(IntegerAttr attribute) { return attribute.getValue().isNonNegative(); }
bool isPositive(IntegerAttr attribute) { return attribute.getValue().isStrictlyPositive(); }

bool testElements(ArrayAttr attribute, bool (*accepts)(Attribute element)) {
  return std::all_of(attribute.begin(), attribute.end(),
                     [&](Attribute element) { return element && accepts(element); });
}
bool hasShape(DenseElementsAttr attribute, std::initializer_list<int64_t> shape) {
  ShapedType type = attribute.getType();
  // An empty shape stands for rank 0 here, not for any shape.
  return type.hasRank() && type.getShape() == dosk::ArrayRef<int64_t>(shape);
}

bool haveSameType(std::initializer_list<Type> types) {
  return agreeOn(types, [](Type type) { return type; });
}
bool haveSameElementType(std::initializer_list<Type> types) {
  // A type without elements stands for itself, so f32 and tensor<4xf32> agree.
  return agreeOn(types, [](Type type) { return getElementTypeOrSelf(type); });
}
bool haveSameRank(std::initializer_list<Type> types) {
  return agreeOn(types, [](Type type) { return getShapeOf(type).size(); });
}
bool haveSameShape(std::initializer_list<Type> types) { return agreeOn(types, &getShapeOf); }
bool haveSameElementCount(std::initializer_list<Type> types) {
  // This loop must come first, since the number of elements is only defined for a static shape.
  // Afterwards 2x6 and 3x4 agree, as both have 12 elements.
  for (Type type : types) {
    ShapedType shaped = dyn_cast<ShapedType>(type);
    if (!shaped || !shaped.hasStaticShape())
      return false;
  }
  return agreeOn(types, [](Type type) { return ShapedType(type).getNumElements(); });
}

}  // namespace pyxo
