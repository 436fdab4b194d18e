/*
 * Builds the uniqued builtin attributes and reads their contents back. Where the same content can
 * be given in several forms, `get` first reduces it to one: dictionaries are sorted, integers cut
 * to their width, floats converted to the format of their type. The result goes to `Base::get`, so
 * handles can only be compared for equality because this step comes first. Accessors read the
 * parameters back from the storage by position, in the order of the storage's template arguments.
 * `walkImmediateSubElements` and `replaceImmediateSubElements` are pairs: the second expects
 * replacements in exactly the order in which the first visited the parts.
 */
#include "pyxo/ir/BuiltinAttributes.h"

#include <algorithm>
#include <string>

#include "dosk/Process.h"
#include "dosk/Stream.h"
#include "pyxo/ir/BuiltinDialect.h"
#include "pyxo/ir/ContextImpl.h"
#include "pyxo/ir/ParametricStorage.h"

// Each definition here matches a declaration in the header. `BoolAttr` and `FlatSymbolRefAttr`
// have none: they share the storage and identity of `IntegerAttr` and `SymbolRefAttr`, and their
// `classof` looks at the contents.
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::AffineMapAttr)
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::ArrayAttr)
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::DictionaryAttr)
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::FloatAttr)
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::IntegerAttr)
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::StringAttr)
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::SymbolRefAttr)
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::TypeAttr)
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::UnitAttr)
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::detail::DenseArrayAttrImpl<bool>)
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::detail::DenseArrayAttrImpl<int8_t>)
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::detail::DenseArrayAttrImpl<int16_t>)
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::detail::DenseArrayAttrImpl<int32_t>)
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::detail::DenseArrayAttrImpl<int64_t>)
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::detail::DenseArrayAttrImpl<float>)
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::detail::DenseArrayAttrImpl<double>)

namespace pyxo {

using detail::WalkAttributesFn;
using detail::WalkTypesFn;
using dosk::APFloat;
using dosk::APInt;
using dosk::ArrayRef;
using dosk::StringRef;

namespace detail {

// The header only declares these storages, so the accessors that call `getImpl()->get<N>()` on
// them must be defined in this file, after the storages.
struct AffineMapAttrStorage : ParametricStorage<AffineMapAttrStorage, AttributeStorage, AffineMap> {};
struct ArrayAttrStorage : ParametricStorage<ArrayAttrStorage, AttributeStorage, ArrayRef<Attribute>> {};
struct DictionaryAttrStorage
    : ParametricStorage<DictionaryAttrStorage, AttributeStorage, ArrayRef<NamedAttribute>> {};
struct FloatAttrStorage : ParametricStorage<FloatAttrStorage, AttributeStorage, Type, APFloat> {};
struct SymbolRefAttrStorage
    : ParametricStorage<SymbolRefAttrStorage, AttributeStorage, StringAttr, ArrayRef<FlatSymbolRefAttr>> {};
struct TypeAttrStorage : ParametricStorage<TypeAttrStorage, AttributeStorage, Type> {};

}  // namespace detail

// Strings.

StringAttr StringAttr::get(PYXOContext *context, StringRef text) {
  // A string without a type gets `none`, not a null type, so it is the same attribute as one
  // explicitly created with `none`.
  return Base::get(context, text, Type(context->getImpl().none));
}
StringAttr StringAttr::get(StringRef text, Type type) { return Base::get(type.getContext(), text, type); }

// Dictionaries and arrays.

DictionaryAttr DictionaryAttr::get(PYXOContext *context, ArrayRef<NamedAttribute> entries) {
  // True for neighbours that are equal or in the wrong order. If no such pair exists, the names
  // are strictly ascending, and the entries can be used without a copy.
  auto isNotAscending = [](const NamedAttribute &left, const NamedAttribute &right) {
    return !(left < right);
  };
  if (std::adjacent_find(entries.begin(), entries.end(), isNotAscending) == entries.end())
    return getWithSorted(context, entries);
  dosk::SmallVector<NamedAttribute, 8> sorted(entries.begin(), entries.end());
  // The sort must be stable so that the first of several equal names stays in front. For b=1, a=2,
  // b=3 it gives a=2, b=1, b=3, and `unique` then leaves a=2, b=1.
  std::stable_sort(sorted.begin(), sorted.end());
  // Entries with the same name are now neighbours. Only the first of them stays.
  sorted.truncate(
      static_cast<size_t>(std::unique(sorted.begin(), sorted.end(), isNotAscending) - sorted.begin()));
  return getWithSorted(context, sorted);
}
DictionaryAttr DictionaryAttr::getWithSorted(PYXOContext *context, ArrayRef<NamedAttribute> entries) {
  // Returns the context's shared empty dictionary if it is set. While it is still null, an empty
  // dictionary is made through the uniquer like any other.
  if (Attribute common = context->getImpl().emptyDictionary; entries.empty() && common)
    return castFrom(common);
  return Base::get(context, entries);
}
ArrayRef<NamedAttribute> DictionaryAttr::getValue() const { return getImpl()->get<0>(); }
// A binary search by the text of the name, so it depends on the sorted order. Returns null if the
// name is missing; an entry with a null value looks the same, also to `contains`.
Attribute DictionaryAttr::get(StringRef key) const {
  ArrayRef<NamedAttribute> entries = getValue();
  const NamedAttribute *found = std::lower_bound(
      entries.begin(), entries.end(), key,
      [](const NamedAttribute &entry, StringRef name) { return entry.getName().getValue() < name; });
  return found != entries.end() && found->getName().getValue() == key ? found->getValue() : Attribute();
}
// Visits only the values, not the names, and skips null values.
void DictionaryAttr::walkImmediateSubElements(WalkAttributesFn walkAttributes, WalkTypesFn) const {
  for (const NamedAttribute &entry : getValue())
    if (entry.getValue())
      walkAttributes(entry.getValue());
}
DictionaryAttr DictionaryAttr::replaceImmediateSubElements(ArrayRef<Attribute> attributes,
                                                           ArrayRef<Type>) const {
  // Skips the same null values as the walk, to keep `next` in step. With a=x, b=null, c=y,
  // `attributes` has two elements: a takes the first and c the second. The names don't change, so
  // the order stays valid for `getWithSorted`.
  dosk::SmallVector<NamedAttribute, 8> entries(begin(), end());
  size_t next = 0;
  for (NamedAttribute &entry : entries)
    if (entry.getValue())
      entry.setValue(attributes[next++]);
  return getWithSorted(getContext(), entries);
}

ArrayAttr ArrayAttr::get(PYXOContext *context, ArrayRef<Attribute> elements) {
  return Base::get(context, elements);
}
ArrayRef<Attribute> ArrayAttr::getValue() const { return getImpl()->get<0>(); }

// Numbers.

namespace {

[[noreturn]] void refuseType(StringRef kind, Type type) {
  std::string text;
  dosk::raw_string_ostream(text) << "making " << kind << " of type " << type;
  dosk::report_fatal_error(text);
}

// The number of bits in which a value of the type is stored. Types other than integers and `index`
// are a fatal error, so callers need no check of their own.
unsigned getIntegerWidth(Type type) {
  if (isa<IntegerType>(type))
    return cast<IntegerType>(type).getWidth();
  if (!isa<IndexType>(type))
    refuseType("an integer", type);
  return IndexType::kInternalStorageBitWidth;
}

const dosk::fltSemantics &getFloatSemantics(Type type) {
  if (!isa<FloatType>(type))
    refuseType("a float", type);
  return cast<FloatType>(type).getFloatSemantics();
}

}  // namespace

bool detail::hasSign(Type type) { return !type.isUnsignedInteger() && !type.isSignlessInteger(1); }
// Only widening depends on the sign. The 8-bit value 0xFF becomes 0xFFFF in 16 bits if `signType`
// is `i16`, but 0x00FF if it is `ui16`.
APInt detail::resizeInteger(const APInt &value, unsigned width, Type signType) {
  return hasSign(signType) ? value.sextOrTrunc(width) : value.zextOrTrunc(width);
}

IntegerAttr IntegerAttr::get(Type type, int64_t value) {
  unsigned width = getIntegerWidth(type);
  // The sign must fill the higher words too, so wide types go through `APInt`. The other overload
  // doesn't call back, because it handles widths above 64 itself.
  if (width > 64)
    return get(type, APInt(width, static_cast<uint64_t>(value), /*isSigned=*/true));
  // Clears the bits above the width, so that equal values have equal keys: for `i8`, 300 is stored
  // as 44 and -1 as 255. Width 0 is separate because shifting by 64 bits is undefined.
  uint64_t bits = width == 0 ? 0 : static_cast<uint64_t>(value) & (~uint64_t(0) >> (64 - width));
  return Base::get(type.getContext(), type, bits, ArrayRef<uint64_t>());
}
IntegerAttr IntegerAttr::get(Type type, const APInt &value) {
  unsigned width = getIntegerWidth(type);
  // The value is extended according to its own width, then cut by the other overload. `i1` needs
  // no special case: a one-bit 1 becomes -1, and the mask makes it 1 again.
  if (width <= 64)
    return get(type,
               type.isUnsignedInteger() ? static_cast<int64_t>(value.getZExtValue()) : value.getSExtValue());
  APInt fitting = detail::resizeInteger(value, width, type);
  ArrayRef<uint64_t> words = fitting.getRawData();
  // The lowest word is stored apart from the others, so `getUInt` works for every width. An `i128`
  // has one word in the rest.
  return Base::get(type.getContext(), type, words[0], words.drop_front());
}
APInt IntegerAttr::getValue() const {
  unsigned width = getIntegerWidth(getType());
  if (width <= 64)
    return APInt(width, getUInt());
  // Puts the words together in the order in which `get` split them, lowest first.
  dosk::SmallVector<uint64_t, 8> words = {getUInt()};
  words.append(getImpl()->get<2>());
  return APInt(width, words);
}
int64_t IntegerAttr::getInt() const {
  unsigned width = getIntegerWidth(getType());
  // Shifting by 64 bits would be undefined for width 0, and from 64 bits on the low word needs no
  // extension.
  if (width == 0 || width >= 64)
    return static_cast<int64_t>(getUInt());
  // Moves the sign bit to the top and back with an arithmetic shift. A stored 200 in 8 bits gives
  // -56, and a true `i1` gives -1; `getNumber` avoids this for types without a sign.
  return static_cast<int64_t>(getUInt() << (64 - width)) >> (64 - width);
}
void IntegerAttr::walkImmediateSubElements(WalkAttributesFn, WalkTypesFn walkTypes) const {
  walkTypes(getType());
}
IntegerAttr IntegerAttr::replaceImmediateSubElements(ArrayRef<Attribute>, ArrayRef<Type> types) const {
  // The stored bits only fit the width and sign of the old type, so a different type gives null
  // instead of a converted number.
  return types[0] == getType() ? *this : IntegerAttr();
}

BoolAttr BoolAttr::get(PYXOContext *context, bool value) {
  return castFrom(IntegerAttr::get(IntegerType::get(context, 1), value));
}
// `si1` and `ui1` are not booleans; only the signless type is.
bool BoolAttr::classof(Attribute attribute) {
  return isa<IntegerAttr>(attribute) && cast<IntegerAttr>(attribute).getType().isSignlessInteger(1);
}

FloatAttr FloatAttr::get(Type type, double value) {
  return get(type, APFloat::fromDouble(getFloatSemantics(type), value));
}
FloatAttr FloatAttr::get(Type type, const APFloat &value) {
  const dosk::fltSemantics &semantics = getFloatSemantics(type);
  // Formats are compared by address, and a number that already has the right one is stored
  // unchanged. `getValue` therefore has the format of the type.
  return Base::get(type.getContext(), type,
                   &value.getSemantics() == &semantics ? value : value.convert(semantics));
}
APFloat FloatAttr::getValue() const { return getImpl()->get<1>(); }
Type FloatAttr::getType() const { return getImpl()->get<0>(); }
void FloatAttr::walkImmediateSubElements(WalkAttributesFn, WalkTypesFn walkTypes) const {
  walkTypes(getType());
}
FloatAttr FloatAttr::replaceImmediateSubElements(ArrayRef<Attribute>, ArrayRef<Type> types) const {
  return types[0] == getType() ? *this : FloatAttr();
}

// Types, symbols and maps.

TypeAttr TypeAttr::get(Type type) { return type ? Base::get(type.getContext(), type) : TypeAttr(); }
Type TypeAttr::getValue() const { return getImpl()->get<0>(); }

SymbolRefAttr SymbolRefAttr::get(StringAttr root, ArrayRef<FlatSymbolRefAttr> nested) {
  return Base::get(root.getContext(), root, nested);
}
SymbolRefAttr SymbolRefAttr::get(PYXOContext *context, StringRef root, ArrayRef<FlatSymbolRefAttr> nested) {
  return get(StringAttr::get(context, root), nested);
}
StringAttr SymbolRefAttr::getRootReference() const { return getImpl()->get<0>(); }
ArrayRef<FlatSymbolRefAttr> SymbolRefAttr::getNestedReferences() const { return getImpl()->get<1>(); }
// Any symbol reference without nested names counts as flat, whichever `get` created it.
bool FlatSymbolRefAttr::classof(Attribute attribute) {
  return isa<SymbolRefAttr>(attribute) && cast<SymbolRefAttr>(attribute).getNestedReferences().empty();
}

AffineMapAttr AffineMapAttr::get(AffineMap map) { return Base::get(map.getContext(), map); }
AffineMap AffineMapAttr::getValue() const { return getImpl()->get<0>(); }
dosk::LogicalResult AffineMapAttr::verifyLayout(ArrayRef<int64_t> shape, EmitErrorFn emitError) const {
  return detail::verifyAffineMapAsLayout(getValue(), shape, emitError);
}
dosk::LogicalResult AffineMapAttr::getStridesAndOffset(ArrayRef<int64_t> shape,
                                                       dosk::SmallVectorImpl<int64_t> &strides,
                                                       int64_t &offset) const {
  return detail::getAffineMapStridesAndOffset(getValue(), shape, strides, offset);
}

// Dense arrays.

namespace detail {

/// Floats are stored as their bits, so that 0.0 and -0.0, and different NaNs, are different attributes.
template <class T>
using BitsOf = std::conditional_t<std::is_same_v<T, float>, uint32_t,
                                  std::conditional_t<std::is_same_v<T, double>, uint64_t, T>>;

// The substitute types have the same size as `T`, so the number of elements is the same in both
// views.
template <class T>
struct DenseArrayAttrStorage
    : ParametricStorage<DenseArrayAttrStorage<T>, AttributeStorage, ArrayRef<BitsOf<T>>> {};

template <class T>
DenseArrayAttrImpl<T> DenseArrayAttrImpl<T>::get(PYXOContext *context, ArrayRef<T> values) {
  return Base::get(context,
                   ArrayRef<BitsOf<T>>(reinterpret_cast<const BitsOf<T> *>(values.data()), values.size()));
}

template <class T>
ArrayRef<T> DenseArrayAttrImpl<T>::asArrayRef() const {
  ArrayRef<BitsOf<T>> bits = this->getImpl()->template get<0>();
  return ArrayRef<T>(reinterpret_cast<const T *>(bits.data()), bits.size());
}

template <class T>
StringRef DenseArrayAttrImpl<T>::getElementKeyword() {
  // `bool` must come first: it is one byte wide and would otherwise be called "i8".
  if constexpr (std::is_same_v<T, bool>)
    return "i1";
  else if constexpr (std::is_floating_point_v<T>)
    return sizeof(T) == 4 ? "f32" : "f64";
  else
    return sizeof(T) == 1 ? "i8" : sizeof(T) == 2 ? "i16" : sizeof(T) == 4 ? "i32" : "i64";
}

template <class T>
const StringRef DenseArrayAttrImpl<T>::name = "builtin.dense_array";

// The members are defined in this file, so other files can only use the element types instantiated
// here. `parse` and `print` are not included, since their definitions aren't visible at this
// point. A new element type also needs a type ID, a keyword and a place in `registerAttributes`.
template class DenseArrayAttrImpl<bool>;
template class DenseArrayAttrImpl<int8_t>;
template class DenseArrayAttrImpl<int16_t>;
template class DenseArrayAttrImpl<int32_t>;
template class DenseArrayAttrImpl<int64_t>;
template class DenseArrayAttrImpl<float>;
template class DenseArrayAttrImpl<double>;

}  // namespace detail
// `BoolAttr` and `FlatSymbolRefAttr` are left out because their instances are registered as
// `IntegerAttr` and `SymbolRefAttr`.
void BuiltinDialect::registerAttributes() {
  addAttributes<UnitAttr, StringAttr, DictionaryAttr, ArrayAttr, IntegerAttr, FloatAttr, TypeAttr,
                SymbolRefAttr, AffineMapAttr, DenseBoolArrayAttr, DenseI8ArrayAttr, DenseI16ArrayAttr,
                DenseI32ArrayAttr, DenseI64ArrayAttr, DenseF32ArrayAttr, DenseF64ArrayAttr>();
}

}  // namespace pyxo
