/*
 * Implements the builtin types: scalars, tuples, functions, vectors, tensors and memrefs. The
 * parameters of a composite type are stored by position, and its getters read them back with the
 * same index. Several `get` functions first bring their parameters into one normal form, and other
 * methods rely on it, for example by treating a null layout as the identity. The `getChecked`
 * functions verify first and return a null type on failure. Cloning a shaped type goes through
 * `get` again, so the normal form is kept.
 */
#include "pyxo/ir/BuiltinTypes.h"

#include "pyxo/interfaces/MemRefElementTypeInterface.h"
#include "pyxo/interfaces/VerifiableTensorEncoding.h"
#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/ir/BuiltinDialect.h"
#include "pyxo/ir/ContextImpl.h"
#include "pyxo/ir/Diagnostics.h"
#include "pyxo/ir/ParametricStorage.h"
#include "pyxo/ir/Value.h"

PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::IntegerType)
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::IndexType)
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::NoneType)
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::TokenType)
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::BFloat16Type)
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::Float16Type)
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::Float32Type)
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::Float64Type)
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::Float80Type)
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::ComplexType)
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::TupleType)
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::FunctionType)
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::VectorType)
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::RankedTensorType)
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::UnrankedTensorType)
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::MemRefType)
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::UnrankedMemRefType)

namespace pyxo {

using detail::WalkAttributesFn;
using detail::WalkTypesFn;
using dosk::ArrayRef;
using dosk::LogicalResult;

using Shape = ArrayRef<int64_t>;

namespace detail {

// In all these structs, the order of the parameters is a contract with `Base::get` and with the
// numbers in `getImpl()->get<N>()`. Change them together.
struct ComplexTypeStorage : ParametricStorage<ComplexTypeStorage, TypeStorage, Type> {};
struct TupleTypeStorage : ParametricStorage<TupleTypeStorage, TypeStorage, ArrayRef<Type>> {};
// Inputs come first, then results. Both have the same C++ type, so the compiler wouldn't notice if
// they were swapped.
struct FunctionTypeStorage
    : ParametricStorage<FunctionTypeStorage, TypeStorage, ArrayRef<Type>, ArrayRef<Type>> {};
// The flags at the end are either empty or contain at least one true entry; see `VectorType::get`.
struct VectorTypeStorage : ParametricStorage<VectorTypeStorage, TypeStorage, Shape, Type, ArrayRef<bool>> {};
struct RankedTensorTypeStorage
    : ParametricStorage<RankedTensorTypeStorage, TypeStorage, Shape, Type, Attribute> {};
struct UnrankedTensorTypeStorage : ParametricStorage<UnrankedTensorTypeStorage, TypeStorage, Type> {};
// The first attribute is the layout, null for the identity, and the second is the memory space.
// They too could be swapped without a compiler error.
struct MemRefTypeStorage
    : ParametricStorage<MemRefTypeStorage, TypeStorage, Shape, Type, Attribute, Attribute> {};
struct UnrankedMemRefTypeStorage
    : ParametricStorage<UnrankedMemRefTypeStorage, TypeStorage, Type, Attribute> {};

}  // namespace detail

// Queries for all types.

bool Type::isIndex() const { return isa<IndexType>(*this); }
bool Type::isF32() const { return isa<Float32Type>(*this); }
bool Type::isF64() const { return isa<Float64Type>(*this); }
bool Type::isF80() const { return isa<Float80Type>(*this); }
bool Type::isInteger() const { return isa<IntegerType>(*this); }
bool Type::isInteger(unsigned width) const {
  return isInteger() && cast<IntegerType>(*this).getWidth() == width;
}
bool Type::isSignlessInteger() const { return isInteger() && cast<IntegerType>(*this).isSignless(); }
bool Type::isSignlessInteger(unsigned width) const { return isSignlessInteger() && isInteger(width); }
bool Type::isSignedInteger() const { return isInteger() && cast<IntegerType>(*this).isSigned(); }
bool Type::isSignedInteger(unsigned width) const { return isSignedInteger() && isInteger(width); }
bool Type::isUnsignedInteger() const { return isInteger() && cast<IntegerType>(*this).isUnsigned(); }
bool Type::isUnsignedInteger(unsigned width) const { return isUnsignedInteger() && isInteger(width); }
bool Type::isIntOrIndex() const { return isInteger() || isIndex(); }
bool Type::isIntOrFloat() const { return isInteger() || isa<FloatType>(*this); }
bool Type::isIntOrIndexOrFloat() const { return isIntOrIndex() || isa<FloatType>(*this); }
// The type must be an integer or a float. `index` has no width here and would fail the cast to
// `FloatType`.
unsigned Type::getIntOrFloatBitWidth() const {
  return isInteger() ? cast<IntegerType>(*this).getWidth() : cast<FloatType>(*this).getWidth();
}

// Scalars.

IntegerType IntegerType::get(PYXOContext *context, unsigned width, SignednessSemantics signedness) {
  // The table is indexed by width and holds signless types only, so a signed 8-bit integer skips
  // it. The bounds test must come before the access, and an entry that is still null falls through
  // to the normal lookup.
  const auto &common = context->getImpl().signlessIntegers;
  if (signedness == Signless && width < std::size(common) && common[width])
    return IntegerType(common[width].getImpl());
  return Base::get(context, width, signedness);
}

// `FloatType` is only a group, so membership is this list. A new float type must be added here and
// also to `getFloatSemantics`.
bool FloatType::classof(Type type) {
  return isa<BFloat16Type, Float16Type, Float32Type, Float64Type, Float80Type>(type);
}

const dosk::fltSemantics &FloatType::getFloatSemantics() const {
  using dosk::APFloatBase;
  if (isF32())
    return APFloatBase::semIEEEsingle;
  if (isF64())
    return APFloatBase::semIEEEdouble;
  if (isF80())
    return APFloatBase::semX87DoubleExtended;
  // Only the two 16-bit formats are left at this point. Any other float type that isn't tested
  // above would be treated as `bf16`.
  return isa<Float16Type>(*this) ? APFloatBase::semIEEEhalf : APFloatBase::semBFloat;
}

// Composite types.

ComplexType ComplexType::get(Type elementType) { return Base::get(elementType.getContext(), elementType); }
Type ComplexType::getElementType() const { return getImpl()->get<0>(); }

TupleType TupleType::get(PYXOContext *context, ArrayRef<Type> types) { return Base::get(context, types); }
ArrayRef<Type> TupleType::getTypes() const { return getImpl()->get<0>(); }
// Goes depth first and appends without clearing `types`. For example, `tuple<i32, tuple<f32,
// tuple<>>, index>` adds `i32`, `f32`, `index`; the empty tuple adds nothing.
void TupleType::getFlattenedTypes(dosk::SmallVectorImpl<Type> &types) const {
  for (Type type : getTypes()) {
    if (auto nested = dyn_cast<TupleType>(type))
      nested.getFlattenedTypes(types);
    else
      types.push_back(type);
  }
}

FunctionType FunctionType::get(PYXOContext *context, ArrayRef<Type> inputs, ArrayRef<Type> results) {
  return Base::get(context, inputs, results);
}
// Null has no inputs and no results. This is needed because an unverified function might lack its type.
ArrayRef<Type> FunctionType::getInputs() const { return *this ? getImpl()->get<0>() : ArrayRef<Type>(); }
ArrayRef<Type> FunctionType::getResults() const { return *this ? getImpl()->get<1>() : ArrayRef<Type>(); }
FunctionType FunctionType::clone(ArrayRef<Type> inputs, ArrayRef<Type> results) const {
  return get(getContext(), inputs, results);
}

// Vectors.

VectorType VectorType::get(Shape shape, Type elementType, ArrayRef<bool> scalable) {
  // A list with only false entries means the same as no list, so it is stored as empty. Otherwise,
  // a 4x8 vector with the flags {false, false} would differ from one without flags, and
  // `isScalable` would return true for it.
  bool hasScalable = std::find(scalable.begin(), scalable.end(), true) != scalable.end();
  return Base::get(elementType.getContext(), shape, elementType, hasScalable ? scalable : ArrayRef<bool>());
}
Shape VectorType::getShape() const { return getImpl()->get<0>(); }
Type VectorType::getElementType() const { return getImpl()->get<1>(); }
ArrayRef<bool> VectorType::getScalableDims() const { return getImpl()->get<2>(); }
bool VectorType::isScalable() const { return !getScalableDims().empty(); }
ShapedType VectorType::cloneWith(std::optional<Shape> shape, Type elementType) const {
  // There is one flag for each dimension, so the flags only make sense for the same rank. Cloning
  // a 4x8 vector to 2x16 keeps them; cloning it to 4x8x2 drops them and gives a vector of fixed
  // size.
  bool keepsRank = !shape || shape->size() == getShape().size();
  return get(shape.value_or(getShape()), elementType, keepsRank ? getScalableDims() : ArrayRef<bool>());
}

// Tensors.

bool TensorType::classof(Type type) { return isa<RankedTensorType, UnrankedTensorType>(type); }

RankedTensorType RankedTensorType::get(Shape shape, Type elementType, Attribute encoding) {
  return Base::get(elementType.getContext(), shape, elementType, encoding);
}
RankedTensorType RankedTensorType::getChecked(EmitErrorFn emitError, Shape shape, Type elementType,
                                              Attribute encoding) {
  // The check comes before the type is created, so rejected parameters result in a null type that
  // the caller must test for.
  if (failed(verifyInvariants(emitError, shape, elementType, encoding)))
    return RankedTensorType();
  return get(shape, elementType, encoding);
}
LogicalResult RankedTensorType::verify(EmitErrorFn emitError, Shape shape, Type elementType,
                                       Attribute encoding) {
  // An encoding decides for itself whether it fits the shape and element type. One without this
  // interface is accepted as it is, unlike a memref layout, which is then rejected.
  if (auto judge = dyn_cast<VerifiableTensorEncoding>(encoding))
    return judge.verifyEncoding(shape, elementType, emitError);
  return dosk::success();
}
Shape RankedTensorType::getShape() const { return getImpl()->get<0>(); }
Type RankedTensorType::getElementType() const { return getImpl()->get<1>(); }
Attribute RankedTensorType::getEncoding() const { return getImpl()->get<2>(); }
// The encoding is kept even if the rank changes, whereas `MemRefType::cloneWith` drops the layout
// in that case.
ShapedType RankedTensorType::cloneWith(std::optional<Shape> shape, Type elementType) const {
  return get(shape.value_or(getShape()), elementType, getEncoding());
}
LogicalResult RankedTensorType::verifyCompatibleBufferType(bufferization::BufferLikeType, EmitErrorFn) const {
  return dosk::success();
}

UnrankedTensorType UnrankedTensorType::get(Type elementType) {
  return Base::get(elementType.getContext(), elementType);
}
Type UnrankedTensorType::getElementType() const { return getImpl()->get<0>(); }
// A shape turns the result into a ranked tensor, without an encoding. Without a shape, the result
// stays unranked.
ShapedType UnrankedTensorType::cloneWith(std::optional<Shape> shape, Type elementType) const {
  if (shape)
    return RankedTensorType::get(*shape, elementType);
  return get(elementType);
}
LogicalResult UnrankedTensorType::verifyCompatibleBufferType(bufferization::BufferLikeType,
                                                             EmitErrorFn) const {
  return dosk::success();
}

// Memrefs.

bool BaseMemRefType::classof(Type type) { return isa<MemRefType, UnrankedMemRefType>(type); }

/// Builtin types can be elements of a memref. Types of other dialects must implement an interface for that.
static LogicalResult verifyMemRefElement(EmitErrorFn emitError, Type elementType) {
  if (elementType.getDialect().getNamespace() == "builtin" || isa<MemRefElementTypeInterface>(elementType))
    return dosk::success();
  return emitOptionalError(emitError, "invalid memref element type");
}

MemRefType MemRefType::get(Shape shape, Type elementType, Attribute layout, Attribute memorySpace) {
  // The identity layout is stored as null, and created when it is needed.
  auto map = dyn_cast<AffineMapAttr>(layout);
  // The number of dimensions must match too. A one-dimensional identity map on a 4x8 memref is
  // kept, because dropping it would silently turn it into the two-dimensional identity.
  if (map && map.getValue().getNumDims() == shape.size() && map.isIdentity())
    layout = Attribute();
  return Base::get(elementType.getContext(), shape, elementType, layout, memorySpace);
}
MemRefType MemRefType::getChecked(EmitErrorFn emitError, Shape shape, Type elementType, Attribute layout,
                                  Attribute memorySpace) {
  if (failed(verifyInvariants(emitError, shape, elementType, layout, memorySpace)))
    return MemRefType();
  return get(shape, elementType, layout, memorySpace);
}
LogicalResult MemRefType::verify(EmitErrorFn emitError, Shape shape, Type elementType, Attribute layout,
                                 Attribute) {
  if (failed(verifyMemRefElement(emitError, elementType)))
    return dosk::failure();
  // Null stands for the identity, which fits every shape, so there is nothing more to check.
  if (!layout)
    return dosk::success();
  if (auto judge = dyn_cast<MemRefLayoutAttrInterface>(layout))
    return judge.verifyLayout(shape, emitError);
  return emitOptionalError(emitError, "memref layout has no layout interface");
}
Shape MemRefType::getShape() const { return getImpl()->get<0>(); }
Type MemRefType::getElementType() const { return getImpl()->get<1>(); }
// A test for null is enough, because `get` replaces a matching identity map by null.
bool MemRefType::hasIdentityLayout() const { return !getImpl()->get<2>(); }
// Never returns the stored null. For rank 2, for example, it builds the map `(d0, d1) -> (d0,
// d1)`. Passing that map back to `get` with a shape of the same rank leads to the same stored null
// again. Code that needs the stored form must read parameter 2 directly.
Attribute MemRefType::getLayout() const {
  if (Attribute layout = getImpl()->get<2>())
    return layout;
  return AffineMapAttr::get(
      AffineMap::getMultiDimIdentityMap(static_cast<unsigned>(getRank()), getContext()));
}
Attribute MemRefType::getMemorySpace() const { return getImpl()->get<3>(); }
ShapedType MemRefType::cloneWith(std::optional<Shape> shape, Type elementType) const {
  // If the rank changes, the new type gets the identity layout, because any other layout is only valid for
  // the old rank.
  bool keepsRank = !shape || shape->size() == getShape().size();
  // Passes on the stored layout instead of calling `getLayout`, which would build an identity map
  // just for `get` to remove it again. The memory space doesn't depend on the shape, so it is
  // always kept.
  return get(shape.value_or(getShape()), elementType, keepsRank ? getImpl()->get<2>() : Attribute(),
             getMemorySpace());
}
std::optional<dosk::MapVector<Attribute, Type>> MemRefType::getSubelementIndexMap() const {
  // If a memref is split, each element becomes a variable. A larger memref would make the program too long.
  constexpr int64_t mostElements = 16;
  // The order of the tests matters: a memref of rank 0 has no first dimension to read, and a
  // dynamic size isn't a number of elements that could be compared with the limit.
  if (getRank() != 1 || !hasStaticShape() || getShape()[0] > mostElements)
    return std::nullopt;
  dosk::MapVector<Attribute, Type> elements;
  Type index = IndexType::get(getContext());
  // A memref of 4 `f32` gives the keys 0 to 3 of type `index`, in this order, each with the type
  // `f32`. A size of 0 gives an empty map, which is different from `nullopt`: it can be split, but
  // into nothing.
  for (int64_t i = 0; i < getShape()[0]; ++i)
    elements.insert({IntegerAttr::get(index, i), getElementType()});
  return elements;
}
void MemRefType::walkImmediateSubElements(WalkAttributesFn walkAttributes, WalkTypesFn walkTypes) const {
  getImpl()->walk(walkAttributes, walkTypes);
}
// Counterpart of `walkImmediateSubElements`: the two lists hold the replacements for what that
// walk visits. The shape contains neither attributes nor types, so it is copied.
MemRefType MemRefType::replaceImmediateSubElements(ArrayRef<Attribute> attributes,
                                                   ArrayRef<Type> types) const {
  // The calls follow the order of the stored parameters, with the layout before the memory space,
  // since both are attributes. The stored layout is used because the walk also goes over the
  // stored parameters, not over a map built by `getLayout`.
  ParameterReplacer replacer(attributes, types);
  Type elementType = replacer.replace(getElementType());
  Attribute layout = replacer.replace(getImpl()->get<2>());
  Attribute memorySpace = replacer.replace(getMemorySpace());
  // If the replacer reports a failure, the result is null. Otherwise, `get` normalizes again,
  // since the new layout may be an identity map.
  return replacer ? get(getShape(), elementType, layout, memorySpace) : MemRefType();
}

UnrankedMemRefType UnrankedMemRefType::get(Type elementType, Attribute memorySpace) {
  return Base::get(elementType.getContext(), elementType, memorySpace);
}
UnrankedMemRefType UnrankedMemRefType::getChecked(EmitErrorFn emitError, Type elementType,
                                                  Attribute memorySpace) {
  // Only the element type can be wrong here: without a rank there is no layout to verify.
  if (failed(verifyMemRefElement(emitError, elementType)))
    return UnrankedMemRefType();
  return get(elementType, memorySpace);
}
Type UnrankedMemRefType::getElementType() const { return getImpl()->get<0>(); }
Attribute UnrankedMemRefType::getMemorySpace() const { return getImpl()->get<1>(); }
ShapedType UnrankedMemRefType::cloneWith(std::optional<Shape> shape, Type elementType) const {
  // Once a shape is known, the result is a ranked memref with the identity layout in the same
  // memory space.
  if (shape)
    return MemRefType::get(*shape, elementType, Attribute(), getMemorySpace());
  return get(elementType, getMemorySpace());
}

// Helpers.

Type getElementTypeOrSelf(Type type) {
  if (auto shaped = dyn_cast<ShapedType>(type))
    return shaped.getElementType();
  return type;
}
Type getElementTypeOrSelf(Value value) { return getElementTypeOrSelf(value.getType()); }

dosk::SmallVector<Type, 10> getFlattenedTypes(TupleType tuple) {
  dosk::SmallVector<Type, 10> types;
  tuple.getFlattenedTypes(types);
  return types;
}

// The dialect's constructor calls this first, before it asks for the `none` type. A new type class
// must be added to this list. `FloatType`, `TensorType` and `BaseMemRefType` are missing on
// purpose, as they only group the concrete types through `classof`.
void BuiltinDialect::registerTypes() {
  addTypes<IntegerType, IndexType, NoneType, TokenType, BFloat16Type, Float16Type, Float32Type, Float64Type,
           Float80Type, ComplexType, TupleType, FunctionType, VectorType, RankedTensorType,
           UnrankedTensorType, MemRefType, UnrankedMemRefType>();
}

}  // namespace pyxo
