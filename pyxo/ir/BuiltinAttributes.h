#pragma once

#include <cstdint>

#include "dosk/APFloat.h"
#include "dosk/APInt.h"
#include "pyxo/interfaces/ElementsAttr.h"
#include "pyxo/interfaces/MemRefLayoutAttrInterface.h"
#include "pyxo/interfaces/TypedAttr.h"
#include "pyxo/ir/AffineMap.h"
#include "pyxo/ir/BuiltinTypes.h"

// The attributes that every program may use. They are uniqued: equal contents give the identical handle, no
// matter whether an attribute comes from text, from a builder or from raw bytes.

namespace pyxo {

class AsmParser;
class AsmPrinter;

class AffineMapAttr;
class ArrayAttr;
class DictionaryAttr;
class FloatAttr;
class IntegerAttr;
class StringAttr;
class SymbolRefAttr;
class TypeAttr;
class UnitAttr;
class DenseIntOrFPElementsAttr;
class DenseStringElementsAttr;

namespace detail {
template <class T>
class DenseArrayAttrImpl;
}

}  // namespace pyxo

PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::AffineMapAttr)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::ArrayAttr)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::DictionaryAttr)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::FloatAttr)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::IntegerAttr)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::StringAttr)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::SymbolRefAttr)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::TypeAttr)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::UnitAttr)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::DenseIntOrFPElementsAttr)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::DenseStringElementsAttr)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::detail::DenseArrayAttrImpl<bool>)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::detail::DenseArrayAttrImpl<int8_t>)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::detail::DenseArrayAttrImpl<int16_t>)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::detail::DenseArrayAttrImpl<int32_t>)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::detail::DenseArrayAttrImpl<int64_t>)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::detail::DenseArrayAttrImpl<float>)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::detail::DenseArrayAttrImpl<double>)

namespace pyxo {

namespace detail {

struct AffineMapAttrStorage;
struct ArrayAttrStorage;
struct DictionaryAttrStorage;
struct FloatAttrStorage;
/// Stores the type, the lowest 64 bits, and the higher bits of wider integers.
struct IntegerAttrStorage
    : ParametricStorage<IntegerAttrStorage, AttributeStorage, Type, uint64_t, dosk::ArrayRef<uint64_t>> {
  /// Hashes consecutive integers, which are common, so that four of them share a cache line of the table.
  static dosk::hash_code hashKey(const KeyTy &key) {
    const auto &[type, low, rest] = key;
    return hashParameters(type, low / 4, rest) * 4 + low % 4;
  }
};
struct StringAttrStorage : ParametricStorage<StringAttrStorage, AttributeStorage, dosk::StringRef, Type> {};
struct SymbolRefAttrStorage;
struct TypeAttrStorage;
struct DenseIntOrFPElementsAttrStorage;
struct DenseStringElementsAttrStorage;

/// Whether integers of the type can be negative. Signless integers can, except for `i1`.
PYXO_EXPORT bool hasSign(Type type);
/// The integer with another width. It is sign-extended if integers of `signType` can be negative.
PYXO_EXPORT dosk::APInt resizeInteger(const dosk::APInt &value, unsigned width, Type signType);

}  // namespace detail

/// An attribute without content: only its presence matters.
class PYXO_EXPORT UnitAttr : public AttributeBase<UnitAttr, AttributeStorage> {
public:
  static constexpr dosk::StringRef name = "builtin.unit";
  using Base::Base;
  static UnitAttr get(PYXOContext *context) { return Base::get(context); }
};

/// A string of any bytes, with an optional type.
class PYXO_EXPORT StringAttr : public AttributeBase<StringAttr, detail::StringAttrStorage, TypedAttr::Trait> {
public:
  static constexpr dosk::StringRef name = "builtin.string";
  using Base::Base;
  static StringAttr get(PYXOContext *context, dosk::StringRef text = {});
  static StringAttr get(dosk::StringRef text, Type type);

  dosk::StringRef getValue() const { return getImpl()->get<0>(); }
  std::string str() const { return getValue().str(); }
  bool empty() const { return getValue().empty(); }
  operator dosk::StringRef() const { return getValue(); }
  /// The type `none` if the string was created without a type.
  Type getType() const { return getImpl()->get<1>(); }
};

class NamedAttribute {
public:
  NamedAttribute() = default;
  NamedAttribute(StringAttr name, Attribute value) : name(name), value(value) {}

  StringAttr getName() const { return name; }
  Attribute getValue() const { return value; }
  void setValue(Attribute newValue) { value = newValue; }

  friend bool operator==(const NamedAttribute &, const NamedAttribute &) = default;
  friend bool operator<(const NamedAttribute &left, const NamedAttribute &right) {
    return left.name.getValue() < right.name.getValue();
  }
  friend dosk::hash_code hash_value(const NamedAttribute &attribute) {
    return dosk::detail::mixHashes(reinterpret_cast<uintptr_t>(attribute.name.getAsOpaquePointer()),
                                   reinterpret_cast<uintptr_t>(attribute.value.getAsOpaquePointer()));
  }
  friend unsigned countLevels(const NamedAttribute &attribute) { return attribute.value.getLevels(); }

private:
  StringAttr name;
  Attribute value;
};

/// A list of named attributes, sorted by name. Each name occurs once.
class PYXO_EXPORT DictionaryAttr : public AttributeBase<DictionaryAttr, detail::DictionaryAttrStorage> {
public:
  static constexpr dosk::StringRef name = "builtin.dictionary";
  using Base::Base;
  /// If several entries have the same name, the first is used.
  static DictionaryAttr get(PYXOContext *context, dosk::ArrayRef<NamedAttribute> entries = {});
  /// Like `get`, but the entries must already be sorted and have different names.
  static DictionaryAttr getWithSorted(PYXOContext *context, dosk::ArrayRef<NamedAttribute> entries);

  dosk::ArrayRef<NamedAttribute> getValue() const;
  Attribute get(dosk::StringRef key) const;
  template <class AttributeT>
  AttributeT getAs(dosk::StringRef key) const {
    return dyn_cast<AttributeT>(get(key));
  }
  bool contains(dosk::StringRef key) const { return static_cast<bool>(get(key)); }
  bool contains(StringAttr key) const { return static_cast<bool>(get(key)); }
  size_t size() const { return getValue().size(); }
  bool empty() const { return getValue().empty(); }
  const NamedAttribute *begin() const { return getValue().begin(); }
  const NamedAttribute *end() const { return getValue().end(); }
  void walkImmediateSubElements(detail::WalkAttributesFn walkAttributes, detail::WalkTypesFn) const;
  DictionaryAttr replaceImmediateSubElements(dosk::ArrayRef<Attribute> attributes,
                                             dosk::ArrayRef<Type>) const;
};

class PYXO_EXPORT ArrayAttr : public AttributeBase<ArrayAttr, detail::ArrayAttrStorage> {
public:
  static constexpr dosk::StringRef name = "builtin.array";
  using Base::Base;
  static ArrayAttr get(PYXOContext *context, dosk::ArrayRef<Attribute> elements);

  dosk::ArrayRef<Attribute> getValue() const;
  size_t size() const { return getValue().size(); }
  bool empty() const { return getValue().empty(); }
  Attribute operator[](size_t index) const { return getValue()[index]; }
  const Attribute *begin() const { return getValue().begin(); }
  const Attribute *end() const { return getValue().end(); }
};

/// An integer with an integer type or the type `index`.
class PYXO_EXPORT IntegerAttr
    : public AttributeBase<IntegerAttr, detail::IntegerAttrStorage, TypedAttr::Trait> {
public:
  static constexpr dosk::StringRef name = "builtin.integer";
  using Base::Base;
  /// Truncates the integer to the width of the type: for `i8`, -1 and 255 give the same attribute.
  static IntegerAttr get(Type type, int64_t value);
  static IntegerAttr get(Type type, const dosk::APInt &value);

  dosk::APInt getValue() const;
  Type getType() const { return getImpl()->get<0>(); }
  /// The integer, sign-extended or truncated to 64 bits, whatever the signedness of the type.
  int64_t getInt() const;
  /// The integer, zero-extended or truncated to 64 bits.
  uint64_t getUInt() const { return getImpl()->get<1>(); }
  bool hasSign() const { return detail::hasSign(getType()); }
  /// The number as it is printed, truncated to 64 bits.
  int64_t getNumber() const { return hasSign() ? getInt() : static_cast<int64_t>(getUInt()); }
  void walkImmediateSubElements(detail::WalkAttributesFn, detail::WalkTypesFn walkTypes) const;
  IntegerAttr replaceImmediateSubElements(dosk::ArrayRef<Attribute>, dosk::ArrayRef<Type> types) const;
};

/// A one-bit integer, used as true or false.
class PYXO_EXPORT BoolAttr : public IntegerAttr {
public:
  using IntegerAttr::IntegerAttr;
  static BoolAttr get(PYXOContext *context, bool value);
  static bool classof(Attribute attribute);
  static BoolAttr castFrom(Attribute attribute) { return BoolAttr(attribute.getImpl()); }

  bool getValue() const { return getUInt() != 0; }
};

class PYXO_EXPORT FloatAttr : public AttributeBase<FloatAttr, detail::FloatAttrStorage, TypedAttr::Trait> {
public:
  static constexpr dosk::StringRef name = "builtin.float";
  using Base::Base;
  static FloatAttr get(Type type, double value);
  /// Converts the number to the format of the type.
  static FloatAttr get(Type type, const dosk::APFloat &value);

  dosk::APFloat getValue() const;
  Type getType() const;
  void walkImmediateSubElements(detail::WalkAttributesFn, detail::WalkTypesFn walkTypes) const;
  FloatAttr replaceImmediateSubElements(dosk::ArrayRef<Attribute>, dosk::ArrayRef<Type> types) const;
};

class PYXO_EXPORT TypeAttr : public AttributeBase<TypeAttr, detail::TypeAttrStorage> {
public:
  static constexpr dosk::StringRef name = "builtin.type";
  using Base::Base;
  static TypeAttr get(Type type);

  Type getValue() const;
};

class FlatSymbolRefAttr;

/// A reference to a symbol. If the symbol is in nested symbol tables, their names come first.
class PYXO_EXPORT SymbolRefAttr : public AttributeBase<SymbolRefAttr, detail::SymbolRefAttrStorage> {
public:
  static constexpr dosk::StringRef name = "builtin.symbol_ref";
  using Base::Base;
  static SymbolRefAttr get(StringAttr root, dosk::ArrayRef<FlatSymbolRefAttr> nested = {});
  static SymbolRefAttr get(PYXOContext *context, dosk::StringRef root,
                           dosk::ArrayRef<FlatSymbolRefAttr> nested = {});

  StringAttr getRootReference() const;
  dosk::ArrayRef<FlatSymbolRefAttr> getNestedReferences() const;
};

/// A reference to a symbol by a single name.
class PYXO_EXPORT FlatSymbolRefAttr : public SymbolRefAttr {
public:
  using SymbolRefAttr::SymbolRefAttr;
  static FlatSymbolRefAttr get(StringAttr symbol) { return castFrom(SymbolRefAttr::get(symbol)); }
  static FlatSymbolRefAttr get(PYXOContext *context, dosk::StringRef symbol) {
    return castFrom(SymbolRefAttr::get(context, symbol));
  }
  static bool classof(Attribute attribute);
  static FlatSymbolRefAttr castFrom(Attribute attribute) { return FlatSymbolRefAttr(attribute.getImpl()); }

  StringAttr getAttr() const { return getRootReference(); }
  dosk::StringRef getValue() const { return getRootReference().getValue(); }
};

class PYXO_EXPORT AffineMapAttr
    : public AttributeBase<AffineMapAttr, detail::AffineMapAttrStorage, MemRefLayoutAttrInterface::Trait> {
public:
  static constexpr dosk::StringRef name = "builtin.affine_map";
  using Base::Base;
  static AffineMapAttr get(AffineMap map);

  AffineMap getValue() const;
  AffineMap getAffineMap() const { return getValue(); }
  bool isIdentity() const { return getValue().isIdentity(); }
  dosk::LogicalResult verifyLayout(dosk::ArrayRef<int64_t> shape, EmitErrorFn emitError) const;
  dosk::LogicalResult getStridesAndOffset(dosk::ArrayRef<int64_t> shape,
                                          dosk::SmallVectorImpl<int64_t> &strides, int64_t &offset) const;
};

namespace detail {

template <class T>
struct DenseArrayAttrStorage;

/// A list of numbers of the same C++ type, without a shape.
template <class T>
class PYXO_EXPORT DenseArrayAttrImpl : public AttributeBase<DenseArrayAttrImpl<T>, DenseArrayAttrStorage<T>> {
public:
  using Base = AttributeBase<DenseArrayAttrImpl<T>, DenseArrayAttrStorage<T>>;
  static const dosk::StringRef name;
  /// The keyword of the element type, for example "i32".
  static dosk::StringRef getElementKeyword();

  using Base::Base;
  static DenseArrayAttrImpl get(PYXOContext *context, dosk::ArrayRef<T> values);

  dosk::ArrayRef<T> asArrayRef() const;
  operator dosk::ArrayRef<T>() const { return asArrayRef(); }
  int64_t size() const { return static_cast<int64_t>(asArrayRef().size()); }
  bool empty() const { return asArrayRef().empty(); }
  T operator[](size_t index) const { return asArrayRef()[index]; }
  const T *begin() const { return asArrayRef().begin(); }
  const T *end() const { return asArrayRef().end(); }

  /// The short form: numbers in square brackets. Defined in pyxo/text/.
  static Attribute parse(AsmParser &parser, Type type);
  using Base::print;
  void print(AsmPrinter &printer) const;
};

}  // namespace detail

using DenseBoolArrayAttr = detail::DenseArrayAttrImpl<bool>;
using DenseI8ArrayAttr = detail::DenseArrayAttrImpl<int8_t>;
using DenseI16ArrayAttr = detail::DenseArrayAttrImpl<int16_t>;
using DenseI32ArrayAttr = detail::DenseArrayAttrImpl<int32_t>;
using DenseI64ArrayAttr = detail::DenseArrayAttrImpl<int64_t>;
using DenseF32ArrayAttr = detail::DenseArrayAttrImpl<float>;
using DenseF64ArrayAttr = detail::DenseArrayAttrImpl<double>;

namespace detail {

/// Reports a fatal error: the program asks for elements that a constant of this type can't have.
[[noreturn]] PYXO_EXPORT void refuseElements(Type type, dosk::StringRef why);

}  // namespace detail

/// A constant tensor or vector with a static shape. If all elements are equal (a splat), only one is stored.
class PYXO_EXPORT DenseElementsAttr : public Attribute {
public:
  using Attribute::Attribute;
  static bool classof(Attribute attribute);
  static DenseElementsAttr castFrom(Attribute attribute) { return DenseElementsAttr(attribute.getImpl()); }

  /// Expects one entry for each element, or a single entry for all elements. Any other number is a fatal
  /// error. Converts numbers to the element type: like `IntegerAttr::get`, truncates integers that are too
  /// wide.
  static DenseElementsAttr get(ShapedType type, dosk::ArrayRef<dosk::APInt> values);
  static DenseElementsAttr get(ShapedType type, dosk::ArrayRef<dosk::APFloat> values);
  static DenseElementsAttr get(ShapedType type, dosk::ArrayRef<dosk::StringRef> values);
  /// Returns null if one of the attributes doesn't have the element type.
  static DenseElementsAttr get(ShapedType type, dosk::ArrayRef<Attribute> values);
  /// `bytes` has the elements in little-endian order, each in 1, 2, 4 or 8 bytes, or in a multiple of 8. If
  /// there is only one element, the attribute is a splat.
  static DenseElementsAttr getFromRawBuffer(ShapedType type, dosk::ArrayRef<char> bytes);
  /// Like `getFromRawBuffer`. `elementBytes` must be the size of an element. The flags are ignored.
  static DenseElementsAttr getRawIntOrFloat(ShapedType type, dosk::ArrayRef<char> bytes, int64_t elementBytes,
                                            bool isInteger, bool isSigned);

  ShapedType getShapedType() const;
  Type getType() const { return getShapedType(); }
  Type getElementType() const { return getShapedType().getElementType(); }
  int64_t getNumElements() const { return getShapedType().getNumElements(); }
  bool isSplat() const;
  /// The common element of a splat. A fatal error if the attribute is not a splat.
  template <class T>
  T getSplatValue() const {
    if (!isSplat())
      detail::refuseElements(getType(), "have no value in common");
    return getValues<T>()[0];
  }
  /// The elements as attributes, `APInt`, `APFloat`, strings, or C++ numbers of exactly the same width. Any
  /// other class is a fatal error.
  template <class T>
  ElementsRange<T> getValues() const {
    dosk::FailureOr<ElementsRange<T>> values = ElementsAttr(*this).getValues<T>();
    if (failed(values))
      detail::refuseElements(getType(), "can't be read as " + dosk::getTypeName<T>().str());
    return *std::move(values);
  }
};

/// Elements that are stored as bytes: integers, `index`, floats, and types that implement `DenseElementType`.
class PYXO_EXPORT DenseIntOrFPElementsAttr
    : public detail::StorageUserBase<DenseIntOrFPElementsAttr, DenseElementsAttr,
                                     detail::DenseIntOrFPElementsAttrStorage, detail::AttributeUniquer,
                                     TypedAttr::Trait, ElementsAttr::Trait> {
public:
  static constexpr dosk::StringRef name = "builtin.dense_elements";
  using Base::Base;
  using Base::getType;

  ShapedType getShapedType() const;
  Type getType() const { return getShapedType(); }
  bool isSplat() const;
  /// The bytes of one element for a splat; otherwise of all elements.
  dosk::ArrayRef<char> getRawData() const;
  dosk::FailureOr<ElementsIndexer> getValuesImpl(TypeID valueType) const;
  void walkImmediateSubElements(detail::WalkAttributesFn, detail::WalkTypesFn walkTypes) const;
  DenseElementsAttr replaceImmediateSubElements(dosk::ArrayRef<Attribute>, dosk::ArrayRef<Type> types) const;
};

class PYXO_EXPORT DenseStringElementsAttr
    : public detail::StorageUserBase<DenseStringElementsAttr, DenseElementsAttr,
                                     detail::DenseStringElementsAttrStorage, detail::AttributeUniquer,
                                     TypedAttr::Trait, ElementsAttr::Trait> {
public:
  static constexpr dosk::StringRef name = "builtin.dense_string_elements";
  using Base::Base;

  ShapedType getShapedType() const;
  Type getType() const { return getShapedType(); }
  bool isSplat() const;
  dosk::ArrayRef<dosk::StringRef> getRawStringData() const;
  dosk::FailureOr<ElementsIndexer> getValuesImpl(TypeID valueType) const;
  void walkImmediateSubElements(detail::WalkAttributesFn, detail::WalkTypesFn walkTypes) const;
  DenseElementsAttr replaceImmediateSubElements(dosk::ArrayRef<Attribute>, dosk::ArrayRef<Type> types) const;
};

/// Dense elements of any integer type or of `index`.
class PYXO_EXPORT DenseIntElementsAttr : public DenseElementsAttr {
public:
  using DenseElementsAttr::DenseElementsAttr;
  static bool classof(Attribute attribute);
  static DenseIntElementsAttr castFrom(Attribute attribute) {
    return DenseIntElementsAttr(attribute.getImpl());
  }
};

class PYXO_EXPORT DenseFPElementsAttr : public DenseElementsAttr {
public:
  using DenseElementsAttr::DenseElementsAttr;
  static bool classof(Attribute attribute);
  static DenseFPElementsAttr castFrom(Attribute attribute) {
    return DenseFPElementsAttr(attribute.getImpl());
  }
};

}  // namespace pyxo
