/*
 * Declares the handle classes for numbers, tuples, functions, vectors, tensors and memrefs. A
 * handle wraps a pointer to a storage object: a static `get` takes the parameters, and the const
 * accessors read them back. Because equal parameters share one storage, comparing two handles
 * compares the types. `FloatType`, `TensorType` and `BaseMemRefType` are groups: concrete classes
 * derive from them, and their own `classof` lets `isa` and `cast` work on the whole group. The
 * shaped classes repeat the same small set of methods, such as `getShape`, `hasRank` and
 * `cloneWith`, so that generic code can treat them alike through `ShapedType`.
 */
#pragma once

#include <cstdint>

#include "dosk/APFloat.h"
#include "dosk/ArrayRef.h"
#include "dosk/SmallVector.h"
#include "pyxo/interfaces/BufferLikeType.h"
#include "pyxo/interfaces/DestructurableTypeInterface.h"
#include "pyxo/interfaces/ShapedType.h"
#include "pyxo/interfaces/TensorLikeType.h"
#include "pyxo/ir/Attribute.h"
#include "pyxo/ir/ParametricStorage.h"
#include "pyxo/ir/Type.h"

// The types that every program may use. They are uniqued: equal parameters give the identical handle.

namespace pyxo {

// The classes are declared early because the type ID declarations below name them before their
// definitions.
class IntegerType;
class IndexType;
class NoneType;
class TokenType;
class BFloat16Type;
class Float16Type;
class Float32Type;
class Float64Type;
class Float80Type;
class ComplexType;
class TupleType;
class FunctionType;
class VectorType;
class RankedTensorType;
class UnrankedTensorType;
class MemRefType;
class UnrankedMemRefType;

}  // namespace pyxo

// These lines stand outside the namespace, so the names are fully qualified. The groups
// `FloatType`, `TensorType` and `BaseMemRefType` have no entry: a type belongs to one of the
// concrete classes, and a group only tests for those.
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::IntegerType)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::IndexType)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::NoneType)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::TokenType)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::BFloat16Type)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::Float16Type)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::Float32Type)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::Float64Type)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::Float80Type)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::ComplexType)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::TupleType)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::FunctionType)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::VectorType)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::RankedTensorType)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::UnrankedTensorType)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::MemRefType)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::UnrankedMemRefType)

namespace pyxo {

/// Marks shaped types that hold their elements themselves (tensors and vectors), unlike types that refer to
/// memory (memrefs).
template <class Concrete>
class ValueSemantics {};

namespace detail {

/// Stores the width and the signedness.
struct IntegerTypeStorage : ParametricStorage<IntegerTypeStorage, TypeStorage, unsigned, unsigned> {};
// Declarations are enough for these storages, since the accessors that read them are not defined
// inline here. `IntegerTypeStorage` is complete because `getWidth` and `getSignedness` read it in
// this header.
struct ComplexTypeStorage;
struct TupleTypeStorage;
struct FunctionTypeStorage;
struct VectorTypeStorage;
struct RankedTensorTypeStorage;
struct UnrankedTensorTypeStorage;
struct MemRefTypeStorage;
struct UnrankedMemRefTypeStorage;

}  // namespace detail

// Width and signedness together identify the type. A signless and a signed integer of 32 bits are
// therefore two different types, and comparing their handles gives false.
class PYXO_EXPORT IntegerType : public TypeBase<IntegerType, detail::IntegerTypeStorage> {
public:
  // The storage keeps the enumerator as a plain number: 0, 1 or 2 in this order.
  enum SignednessSemantics : uint32_t { Signless, Signed, Unsigned };
  static constexpr dosk::StringRef name = "builtin.integer";

  using Base::Base;
  // Leaving out the signedness gives a signless integer, so `get(context, 32)` equals
  // `get(context, 32, Signless)` but not `get(context, 32, Signed)`.
  static IntegerType get(PYXOContext *context, unsigned width, SignednessSemantics signedness = Signless);

  // The positions 0 and 1 follow the order of the parameters in `IntegerTypeStorage`. Both are
  // `unsigned`, so swapping them would still compile.
  unsigned getWidth() const { return getImpl()->get<0>(); }
  SignednessSemantics getSignedness() const { return static_cast<SignednessSemantics>(getImpl()->get<1>()); }
  // Exactly one of these three tests holds for an integer type made from an enumerator.
  // `!isSigned()` doesn't imply `isUnsigned()`, because the type may be signless.
  bool isSignless() const { return getSignedness() == Signless; }
  bool isSigned() const { return getSignedness() == Signed; }
  bool isUnsigned() const { return getSignedness() == Unsigned; }
};

// Not a kind of `IntegerType`: code that accepts both has to test for both, as constant folding
// does for its result type.
class PYXO_EXPORT IndexType : public TypeBase<IndexType, TypeStorage> {
public:
  static constexpr dosk::StringRef name = "builtin.index";
  /// The width of `index` numbers in computations.
  static constexpr unsigned kInternalStorageBitWidth = 64;

  using Base::Base;
  // There are no parameters, so repeated calls with one context give the same handle.
  static IndexType get(PYXOContext *context) { return Base::get(context); }
};

// Uses the plain `TypeStorage`, because the class alone says everything about the type.
class PYXO_EXPORT NoneType : public TypeBase<NoneType, TypeStorage> {
public:
  static constexpr dosk::StringRef name = "builtin.none";
  using Base::Base;
  static NoneType get(PYXOContext *context) { return Base::get(context); }
};

/// The type of values without data. They only connect operations.
class PYXO_EXPORT TokenType : public TypeBase<TokenType, TypeStorage> {
public:
  static constexpr dosk::StringRef name = "builtin.token";
  using Base::Base;
  static TokenType get(PYXOContext *context) { return Base::get(context); }
};

/// Any floating-point type.
class PYXO_EXPORT FloatType : public Type {
public:
  using Type::Type;
  // Called by `isa` when the static class of the handle doesn't already derive from `FloatType`.
  // For a `Float32Type` handle, the answer is known at compile time and only null is tested.
  static bool classof(Type type);
  // Puts the same storage into a handle of the group and checks nothing. `cast` asserts membership
  // first, and `dyn_cast` tests it.
  static FloatType castFrom(Type type) { return FloatType(type.getImpl()); }

  // Use this rather than the width to tell formats apart: `BFloat16Type` and `Float16Type` are
  // both 16 bits wide but divide the bits differently between exponent and fraction.
  const dosk::fltSemantics &getFloatSemantics() const;
  unsigned getWidth() const { return getFloatSemantics().bits; }
};

namespace detail {

// Inserts `FloatType` between the concrete class and `Type`. This lets a concrete float convert to
// `FloatType` implicitly and gives it `getFloatSemantics` and `getWidth`.
template <class Concrete>
using FloatTypeBase = StorageUserBase<Concrete, FloatType, TypeStorage, TypeUniquer>;

}  // namespace detail

// The concrete float classes have no parameters in their storage. What distinguishes them is the
// class itself.
class PYXO_EXPORT BFloat16Type : public detail::FloatTypeBase<BFloat16Type> {
public:
  static constexpr dosk::StringRef name = "builtin.bf16";
  using Base::Base;
};
class PYXO_EXPORT Float16Type : public detail::FloatTypeBase<Float16Type> {
public:
  static constexpr dosk::StringRef name = "builtin.f16";
  using Base::Base;
};
class PYXO_EXPORT Float32Type : public detail::FloatTypeBase<Float32Type> {
public:
  static constexpr dosk::StringRef name = "builtin.f32";
  using Base::Base;
};
class PYXO_EXPORT Float64Type : public detail::FloatTypeBase<Float64Type> {
public:
  static constexpr dosk::StringRef name = "builtin.f64";
  using Base::Base;
};
class PYXO_EXPORT Float80Type : public detail::FloatTypeBase<Float80Type> {
public:
  static constexpr dosk::StringRef name = "builtin.f80";
  using Base::Base;
};

class PYXO_EXPORT ComplexType : public TypeBase<ComplexType, detail::ComplexTypeStorage> {
public:
  static constexpr dosk::StringRef name = "builtin.complex";
  using Base::Base;
  // Takes no context, so the context has to come from the element type, which therefore must not
  // be null.
  static ComplexType get(Type elementType);

  Type getElementType() const;
};

class PYXO_EXPORT TupleType : public TypeBase<TupleType, detail::TupleTypeStorage> {
public:
  static constexpr dosk::StringRef name = "builtin.tuple";
  using Base::Base;
  // The context is passed explicitly because the list may be empty, and then no element could
  // supply it.
  static TupleType get(PYXOContext *context, dosk::ArrayRef<Type> types = {});

  // A view that doesn't own the elements; copy them to change the list.
  dosk::ArrayRef<Type> getTypes() const;
  size_t size() const { return getTypes().size(); }
  // `index` must be less than `size()`. It counts direct elements only, so a nested tuple counts
  // as one.
  Type getType(size_t index) const { return getTypes()[index]; }
  /// Adds the element types to `types`. A nested tuple is replaced by its own element types.
  void getFlattenedTypes(dosk::SmallVectorImpl<Type> &types) const;
};

// Inputs and results are separate ordered lists, and both are part of the identity. Moving a type
// from one list to the other gives a different function type.
class PYXO_EXPORT FunctionType : public TypeBase<FunctionType, detail::FunctionTypeStorage> {
public:
  static constexpr dosk::StringRef name = "builtin.function";
  using Base::Base;
  // Both lists may be empty, so the context can't be taken from them.
  static FunctionType get(PYXOContext *context, dosk::ArrayRef<Type> inputs, dosk::ArrayRef<Type> results);

  dosk::ArrayRef<Type> getInputs() const;
  dosk::ArrayRef<Type> getResults() const;
  unsigned getNumInputs() const { return static_cast<unsigned>(getInputs().size()); }
  unsigned getNumResults() const { return static_cast<unsigned>(getResults().size()); }
  // `index` must be less than `getNumInputs()`; likewise for `getResult` and `getNumResults()`.
  Type getInput(unsigned index) const { return getInputs()[index]; }
  Type getResult(unsigned index) const { return getResults()[index]; }
  // Leaves this type as it is and returns the type with the given lists. If both lists equal the
  // current ones, uniquing gives back the same handle.
  FunctionType clone(dosk::ArrayRef<Type> inputs, dosk::ArrayRef<Type> results) const;
};

class PYXO_EXPORT VectorType
    : public TypeBase<VectorType, detail::VectorTypeStorage, ShapedType::Trait, ValueSemantics> {
public:
  static constexpr dosk::StringRef name = "builtin.vector";
  using Base::Base;
  /// `scalable` marks the dimensions whose size is multiplied by a factor known only at run time. Empty means
  /// that there are none.
  static VectorType get(dosk::ArrayRef<int64_t> shape, Type elementType, dosk::ArrayRef<bool> scalable = {});

  // For a scalable dimension, this holds the size before the multiplication. With shape {2, 4} and
  // scalable dimensions {false, true}, a run-time factor of 2 makes the vector 2 by 8.
  dosk::ArrayRef<int64_t> getShape() const;
  Type getElementType() const;
  dosk::ArrayRef<bool> getScalableDims() const;
  bool isScalable() const;
  bool hasRank() const { return true; }
  // An empty shape means rank 0, which still counts as having a rank.
  int64_t getRank() const { return static_cast<int64_t>(getShape().size()); }
  // The result is a `ShapedType`, so callers that need the concrete class must cast it.
  ShapedType cloneWith(std::optional<dosk::ArrayRef<int64_t>> shape, Type elementType) const;
};

/// A ranked or unranked tensor.
class PYXO_EXPORT TensorType : public Type {
public:
  using Type::Type;
  static bool classof(Type type);
  // Unchecked, like the other `castFrom` functions here; go through `cast` or `dyn_cast`.
  static TensorType castFrom(Type type) { return TensorType(type.getImpl()); }
};

// Deriving from `TensorType` lets a ranked tensor be passed wherever any tensor is accepted. The
// encoding is part of the identity: tensors with equal shapes and element types but different
// encodings are different types.
class PYXO_EXPORT RankedTensorType
    : public detail::StorageUserBase<RankedTensorType, TensorType, detail::RankedTensorTypeStorage,
                                     detail::TypeUniquer, ShapedType::Trait,
                                     bufferization::TensorLikeType::Trait, ValueSemantics> {
public:
  static constexpr dosk::StringRef name = "builtin.tensor";
  using Base::Base;
  static RankedTensorType get(dosk::ArrayRef<int64_t> shape, Type elementType, Attribute encoding = {});
  // Takes the parameters of `get` after a function for error messages. `verify` takes them in the
  // same order, so a new parameter has to be added to all three.
  static RankedTensorType getChecked(EmitErrorFn emitError, dosk::ArrayRef<int64_t> shape, Type elementType,
                                     Attribute encoding = {});
  /// Calls the encoding's own check, if the encoding has one.
  static dosk::LogicalResult verify(EmitErrorFn emitError, dosk::ArrayRef<int64_t> shape, Type elementType,
                                    Attribute encoding);

  dosk::ArrayRef<int64_t> getShape() const;
  Type getElementType() const;
  // The encoding is optional and null by default in `get`, so test it before use.
  Attribute getEncoding() const;
  bool hasRank() const { return true; }
  int64_t getRank() const { return static_cast<int64_t>(getShape().size()); }
  bool hasStaticShape() const { return ShapedType(*this).hasStaticShape(); }
  // Multiplies the sizes: shape {2, 3} gives 6, and an empty shape gives 1. Call it only if
  // `hasStaticShape()` holds, since a size known only at run time can't be multiplied.
  int64_t getNumElements() const { return ShapedType::getNumElements(getShape()); }
  ShapedType cloneWith(std::optional<dosk::ArrayRef<int64_t>> shape, Type elementType) const;
  dosk::LogicalResult verifyCompatibleBufferType(bufferization::BufferLikeType buffer,
                                                 EmitErrorFn emitError) const;
};

// Has only an element type. Without a rank there is no shape to store, and this class takes no
// encoding.
class PYXO_EXPORT UnrankedTensorType
    : public detail::StorageUserBase<UnrankedTensorType, TensorType, detail::UnrankedTensorTypeStorage,
                                     detail::TypeUniquer, ShapedType::Trait,
                                     bufferization::TensorLikeType::Trait, ValueSemantics> {
public:
  static constexpr dosk::StringRef name = "builtin.unranked_tensor";
  using Base::Base;
  static UnrankedTensorType get(Type elementType);

  Type getElementType() const;
  // Empty here means that the shape is unknown, whereas for a ranked tensor it means rank 0. Check
  // `hasRank()` before drawing conclusions from the shape.
  dosk::ArrayRef<int64_t> getShape() const { return {}; }
  bool hasRank() const { return false; }
  ShapedType cloneWith(std::optional<dosk::ArrayRef<int64_t>> shape, Type elementType) const;
  dosk::LogicalResult verifyCompatibleBufferType(bufferization::BufferLikeType buffer,
                                                 EmitErrorFn emitError) const;
};

/// A ranked or unranked memref.
class PYXO_EXPORT BaseMemRefType : public Type {
public:
  using Type::Type;
  static bool classof(Type type);
  static BaseMemRefType castFrom(Type type) { return BaseMemRefType(type.getImpl()); }
};

// Refers to memory, so it lacks `ValueSemantics` and is buffer-like instead of tensor-like. Shape,
// element type, layout and memory space all belong to the identity: two memrefs that differ only
// in memory space are different types.
class PYXO_EXPORT MemRefType
    : public detail::StorageUserBase<
          MemRefType, BaseMemRefType, detail::MemRefTypeStorage, detail::TypeUniquer, ShapedType::Trait,
          bufferization::BufferLikeType::Trait, DestructurableTypeInterface::Trait> {
public:
  static constexpr dosk::StringRef name = "builtin.memref";
  using Base::Base;
  /// Without a layout, the memref has the identity layout.
  static MemRefType get(dosk::ArrayRef<int64_t> shape, Type elementType, Attribute layout = {},
                        Attribute memorySpace = {});
  static MemRefType getChecked(EmitErrorFn emitError, dosk::ArrayRef<int64_t> shape, Type elementType,
                               Attribute layout = {}, Attribute memorySpace = {});
  // Layout and memory space have no defaults here, so a direct caller must pass both, even if they
  // are null.
  static dosk::LogicalResult verify(EmitErrorFn emitError, dosk::ArrayRef<int64_t> shape, Type elementType,
                                    Attribute layout, Attribute memorySpace);

  dosk::ArrayRef<int64_t> getShape() const;
  Type getElementType() const;
  /// Never null: the identity map if no layout was given.
  Attribute getLayout() const;
  // The way to ask for a special layout. Testing `getLayout()` for null can't tell, because it
  // returns a map in either case.
  bool hasIdentityLayout() const;
  Attribute getMemorySpace() const;
  bool hasRank() const { return true; }
  int64_t getRank() const { return static_cast<int64_t>(getShape().size()); }
  bool hasStaticShape() const { return ShapedType(*this).hasStaticShape(); }
  ShapedType cloneWith(std::optional<dosk::ArrayRef<int64_t>> shape, Type elementType) const;
  /// Maps the index of each element to the element's type. Unset if the memref can't be split into its
  /// elements, for example because it is too large.
  std::optional<dosk::MapVector<Attribute, Type>> getSubelementIndexMap() const;
  // Visits only the direct parts. `replaceImmediateSubElements` receives the replacements as two
  // lists without labels, so both methods must agree on which parts are visited and in what order.
  void walkImmediateSubElements(detail::WalkAttributesFn walkAttributes, detail::WalkTypesFn walkTypes) const;
  MemRefType replaceImmediateSubElements(dosk::ArrayRef<Attribute> attributes,
                                         dosk::ArrayRef<Type> types) const;
};

// Has no layout, unlike `MemRefType`, because a layout maps a known number of indices. It can't be
// split into elements either, so it lacks the destructurable trait.
class PYXO_EXPORT UnrankedMemRefType
    : public detail::StorageUserBase<UnrankedMemRefType, BaseMemRefType, detail::UnrankedMemRefTypeStorage,
                                     detail::TypeUniquer, ShapedType::Trait,
                                     bufferization::BufferLikeType::Trait> {
public:
  static constexpr dosk::StringRef name = "builtin.unranked_memref";
  using Base::Base;
  static UnrankedMemRefType get(Type elementType, Attribute memorySpace = {});
  static UnrankedMemRefType getChecked(EmitErrorFn emitError, Type elementType, Attribute memorySpace = {});

  Type getElementType() const;
  Attribute getMemorySpace() const;
  // As with unranked tensors, an empty shape doesn't mean rank 0 here; `hasRank()` tells the two
  // cases apart.
  dosk::ArrayRef<int64_t> getShape() const { return {}; }
  bool hasRank() const { return false; }
  ShapedType cloneWith(std::optional<dosk::ArrayRef<int64_t>> shape, Type elementType) const;
};

/// The element type of a shaped type. Any other type is returned unchanged.
PYXO_EXPORT Type getElementTypeOrSelf(Type type);
// Writing `class Value` in the parameter also declares `pyxo::Value`, so this header needs no
// include for it. Callers need the full definition to pass one by value.
PYXO_EXPORT Type getElementTypeOrSelf(class Value value);
// Returns a new list, while the method of `TupleType` adds to an existing one. A tuple of i32 and
// a nested tuple of f32 and f64 gives i32, f32, f64. Up to ten types fit without a heap
// allocation.
PYXO_EXPORT dosk::SmallVector<Type, 10> getFlattenedTypes(TupleType tuple);

}  // namespace pyxo
