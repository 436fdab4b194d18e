/*
 * Builds constants for whole tensors and vectors, stores them and reads them back. The `get`
 * overloads for numbers and attributes pack their values into a byte string and pass it to
 * `getFromRawBuffer`, which checks the count and brings the bytes into one normal form before the
 * attribute is created. Strings are kept as a list of texts in a storage of their own. If all
 * elements are equal, only one is stored, and `isSplat` later derives this from the stored size
 * alone. For reading, `getValuesImpl` returns an indexer that points into the storage or computes
 * each value on demand.
 */
#include <algorithm>
#include <cstring>

#include "dosk/Process.h"
#include "dosk/Stream.h"
#include "pyxo/interfaces/DenseElementType.h"
#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/ir/BuiltinDialect.h"
#include "pyxo/ir/ParametricStorage.h"

PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::DenseIntOrFPElementsAttr)
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::DenseStringElementsAttr)

namespace pyxo {

using detail::WalkAttributesFn;
using detail::WalkTypesFn;
using dosk::APFloat;
using dosk::APInt;
using dosk::ArrayRef;
using dosk::StringRef;

namespace detail {

/// The nesting depth of what the printed attribute contains: the depth of its type, or of its lists of
/// elements (one level for each dimension), whichever is larger.
static unsigned countElementLevels(Type type) {
  // A type with three dimensions and one level of its own gives 3. The conversion to `ShapedType`
  // requires a shaped type.
  return std::max(type.getLevels(), static_cast<unsigned>(ShapedType(type).getShape().size()));
}

/// The shaped type, and the bytes of one element (a splat) or of all elements.
struct DenseIntOrFPElementsAttrStorage
    : ParametricStorage<DenseIntOrFPElementsAttrStorage, AttributeStorage, Type, ArrayRef<char>> {
  /// Aligns the bytes, so that they can be read as machine numbers.
  static DenseIntOrFPElementsAttrStorage *construct(StorageUniquer::StorageAllocator &allocator,
                                                    KeyTy &&key) {
    // The key still refers to the caller's bytes, for example to a local string in `get`, so the
    // storage needs its own copy.
    ArrayRef<char> bytes = std::get<1>(key);
    char *copy = static_cast<char *>(allocator.allocate(bytes.size(), alignof(uint64_t)));
    std::copy(bytes.begin(), bytes.end(), copy);
    auto *storage =
        new (allocator.allocate<DenseIntOrFPElementsAttrStorage>()) DenseIntOrFPElementsAttrStorage();
    // The stored key must refer to the copy. With the old key, it would dangle as soon as the
    // caller's buffer is gone.
    storage->parameters = KeyTy(std::get<0>(key), ArrayRef<char>(copy, bytes.size()));
    storage->setContentLevels(countElementLevels(std::get<0>(key)));
    return storage;
  }
};

struct DenseStringElementsAttrStorage
    : ParametricStorage<DenseStringElementsAttrStorage, AttributeStorage, Type, ArrayRef<StringRef>> {
  static DenseStringElementsAttrStorage *construct(StorageUniquer::StorageAllocator &allocator, KeyTy &&key) {
    auto *storage = ParametricStorage::construct(allocator, std::move(key));
    // Takes the type from the storage, because `key` has been moved from.
    storage->setContentLevels(countElementLevels(storage->get<0>()));
    return storage;
  }
};

}  // namespace detail

// The callers go on without a check after this call, so they rely on it not to return.
void detail::refuseElements(Type type, StringRef why) {
  std::string text;
  dosk::raw_string_ostream(text) << "elements of " << type << ' ' << why;
  dosk::report_fatal_error(text);
}

namespace {

/// Whether elements of the type are stored as bytes. Other types can only have strings as elements.
bool hasBytes(Type type) { return type.isIntOrIndexOrFloat() || isa<DenseElementType>(type); }

/// Whether a constant of the type can have `count` entries: one for each element, or a single one for all.
bool canHold(Type type, size_t count) {
  // The shape must be static before the next line asks for the number of elements.
  if (!isa<RankedTensorType, VectorType>(type) || !ShapedType(type).hasStaticShape())
    return false;
  // A 2x3 shape accepts 1 or 6 entries. A shape without elements accepts 0 or 1.
  return count == 1 || count == static_cast<uint64_t>(ShapedType(type).getNumElements());
}
// For callers that treat a wrong count as fatal. `replaceImmediateSubElements` uses `canHold`
// directly and returns a null attribute instead.
void checkCount(ShapedType type, size_t count) {
  if (!canHold(type, count))
    detail::refuseElements(type, "can't be a list of " + std::to_string(count));
}

/// The width of an element in bits.
size_t getElementBits(Type type) {
  // The interface is asked first, so its size counts for every type that implements it.
  if (auto dense = dyn_cast<DenseElementType>(type))
    return dense.getDenseElementBitSize();
  if (type.isIntOrFloat())
    return type.getIntOrFloatBitWidth();
  // Of the types that `hasBytes` accepts, only `index` is left here.
  return IndexType::kInternalStorageBitWidth;
}

/// The size of an element in bytes: the smallest of 1, 2, 4 and 8 that holds it, or else a multiple of 8.
size_t getElementBytes(Type type) {
  // 1 bit takes 1 byte, 17 bits take 4 and 80 bits take (80 + 63) / 64 * 8 = 16. The result is at
  // least 1, even for width 0, so callers can divide by it.
  size_t bits = getElementBits(type);
  for (size_t bytes = 1; bytes <= 8; bytes *= 2)
    if (bits <= bytes * 8)
      return bytes;
  return (bits + 63) / 64 * 8;
}

/// Clears the bits of each element that its width doesn't use.
void clearUnusedBits(size_t elementBits, size_t elementBytes, std::string &bytes) {
  for (size_t element = 0; element + elementBytes <= bytes.size(); element += elementBytes) {
    // Handles the byte that is only partly used. With 17 bits, byte 2 is masked with (1 << 1) - 1
    // = 1, so just its lowest bit stays.
    if (elementBits % 8)
      bytes[element + elementBits / 8] &= static_cast<char>((1 << elementBits % 8) - 1);
    // Clears the bytes that are not used at all. With 17 bits in 4 bytes, this is byte 3.
    for (size_t i = (elementBits + 7) / 8; i < elementBytes; ++i)
      bytes[element + i] = 0;
  }
}

void appendBits(const APInt &value, size_t size, std::string &bytes) {
  ArrayRef<uint64_t> words = value.getRawData();
  size_t start = bytes.size();
  bytes.resize(start + size);
  // The value consists of whole 64-bit words, but an element may be smaller: for 8 bits, only the
  // first byte of the word is copied.
  std::memcpy(bytes.data() + start, words.data(), std::min(size, words.size() * 8));
}

APInt readBits(const char *bytes, unsigned width) {
  // `APInt` takes whole words, so the bytes are copied into zeroed ones. 80 bits give three words,
  // of which 10 bytes are filled. The extra word keeps the list from being empty for width 0.
  dosk::SmallVector<uint64_t, 4> words((width + 63) / 64 + 1, 0);
  std::memcpy(words.data(), bytes, (width + 7) / 8);
  return APInt(width, words);
}

}  // namespace

bool DenseElementsAttr::classof(Attribute attribute) {
  return isa<DenseIntOrFPElementsAttr, DenseStringElementsAttr>(attribute);
}

DenseElementsAttr DenseElementsAttr::get(ShapedType type, ArrayRef<APInt> values) {
  if (!type.getElementType().isIntOrIndex())
    detail::refuseElements(type, "are no integers");
  unsigned width = static_cast<unsigned>(getElementBits(type.getElementType()));
  size_t size = getElementBytes(type.getElementType());
  std::string bytes;
  // The values may have another width than the elements. Each is resized first, so that it fills
  // exactly one slot of `size` bytes.
  for (const APInt &value : values)
    appendBits(detail::resizeInteger(value, width, type.getElementType()), size, bytes);
  return getFromRawBuffer(type, bytes);
}

DenseElementsAttr DenseElementsAttr::get(ShapedType type, ArrayRef<APFloat> values) {
  if (!isa<FloatType>(type.getElementType()))
    detail::refuseElements(type, "are no floats");
  auto floatType = cast<FloatType>(type.getElementType());
  const dosk::fltSemantics &semantics = floatType.getFloatSemantics();
  size_t size = getElementBytes(type.getElementType());
  std::string bytes;
  for (const APFloat &value : values) {
    // Formats are compared by address, and only a value in another format is converted.
    bool hasFormat = &value.getSemantics() == &semantics;
    appendBits((hasFormat ? value : value.convert(semantics)).bitcastToAPInt(), size, bytes);
  }
  return getFromRawBuffer(type, bytes);
}

DenseElementsAttr DenseElementsAttr::get(ShapedType type, ArrayRef<StringRef> values) {
  if (type.getNumElements() == 0) {
    // Stores an empty constant as bytes if its element type allows that, otherwise as strings.
    if (hasBytes(type.getElementType()))
      return getFromRawBuffer(type, {});
    values = {};
  }
  checkCount(type, values.size());
  // `all_of` is also true for an empty list, which has no first element to take, so that case is
  // excluded.
  if (!values.empty() &&
      std::all_of(values.begin(), values.end(), [&](StringRef text) { return text == values[0]; }))
    values = values.take_front();
  return DenseStringElementsAttr::get(type.getContext(), Type(type), values);
}

// Returns a null attribute if the element type has no bytes or a value doesn't fit it. A wrong
// number of values is still fatal, in `getFromRawBuffer`.
DenseElementsAttr DenseElementsAttr::get(ShapedType type, ArrayRef<Attribute> values) {
  Type elementType = type.getElementType();
  if (!hasBytes(elementType))
    return DenseElementsAttr();
  auto dense = dyn_cast<DenseElementType>(elementType);
  size_t size = getElementBytes(elementType);
  std::string bytes;
  for (Attribute value : values) {
    if (dense) {
      dosk::SmallVector<char, 16> element;
      if (failed(dense.convertFromAttribute(value, element)))
        return DenseElementsAttr();
      // Gives each element the same size, since readers find element i at byte i * `size`.
      element.resize(size);
      bytes.append(element.data(), size);
      continue;
    }
    auto integer = dyn_cast<IntegerAttr>(value);
    auto number = dyn_cast<FloatAttr>(value);
    // The types must be identical: a 32-bit integer attribute isn't widened for 64-bit elements,
    // but gives a null attribute.
    if (integer && integer.getType() == elementType)
      appendBits(integer.getValue(), size, bytes);
    else if (number && number.getType() == elementType)
      appendBits(number.getValue().bitcastToAPInt(), size, bytes);
    else
      return DenseElementsAttr();
  }
  return getFromRawBuffer(type, bytes);
}

DenseElementsAttr DenseElementsAttr::getFromRawBuffer(ShapedType type, ArrayRef<char> bytes) {
  // Stores a single element if all are equal, and clears unused bits. So equal constants are identical, no
  // matter how they were created.
  if (!hasBytes(type.getElementType()))
    detail::refuseElements(type, "can't be made of bytes");
  size_t bits = getElementBits(type.getElementType());
  size_t size = getElementBytes(type.getElementType());
  if (bytes.size() % size)
    detail::refuseElements(type, "have " + std::to_string(size) + " bytes each");
  checkCount(type, bytes.size() / size);
  // `bytes` may refer to this string until the attribute is created, so it must live as long as
  // the function.
  std::string cleared;
  // Must come before the comparison below. Two 1-bit elements stored as 1 and 3 both become 1, and
  // are then recognized as equal.
  if (bits != size * 8) {
    cleared.assign(bytes.begin(), bytes.end());
    clearUnusedBits(bits, size, cleared);
    bytes = cleared;
  }
  // Compares the bytes with themselves, shifted by one element. So each element is compared with
  // the next one, and if all these pairs are equal, all elements are. Only bits count: 0.0 and
  // -0.0 stay different.
  if (bytes.size() > size && std::memcmp(bytes.data(), bytes.data() + size, bytes.size() - size) == 0)
    bytes = bytes.take_front(size);
  // `checkCount` also accepts a single entry for a shape without elements. It is dropped, so that
  // all empty constants of a type are identical.
  if (type.getNumElements() == 0)
    bytes = {};
  return DenseIntOrFPElementsAttr::get(type.getContext(), Type(type), bytes);
}

// The two flags are ignored: whether there is a single element follows from the number of bytes.
// `elementBytes` is only used by the assertion.
DenseElementsAttr DenseElementsAttr::getRawIntOrFloat(ShapedType type, ArrayRef<char> bytes,
                                                      [[maybe_unused]] int64_t elementBytes, bool, bool) {
  assert(static_cast<size_t>(elementBytes) == getElementBytes(type.getElementType()) &&
         "elements of another width");
  return getFromRawBuffer(type, bytes);
}

ShapedType DenseElementsAttr::getShapedType() const { return ElementsAttr(*this).getShapedType(); }
bool DenseElementsAttr::isSplat() const { return ElementsAttr(*this).isSplat(); }

// Elements of a type that is neither a number nor `index`, but implements `DenseElementType`, are
// also stored as bytes. Such a constant is accepted neither here nor by `DenseFPElementsAttr`.
bool DenseIntElementsAttr::classof(Attribute attribute) {
  return isa<DenseIntOrFPElementsAttr>(attribute) &&
         cast<DenseIntOrFPElementsAttr>(attribute).getElementType().isIntOrIndex();
}
bool DenseFPElementsAttr::classof(Attribute attribute) {
  return isa<DenseIntOrFPElementsAttr>(attribute) &&
         isa<FloatType>(cast<DenseIntOrFPElementsAttr>(attribute).getElementType());
}

// Numbers.

ShapedType DenseIntOrFPElementsAttr::getShapedType() const { return ShapedType(getImpl()->get<0>()); }
ArrayRef<char> DenseIntOrFPElementsAttr::getRawData() const { return getImpl()->get<1>(); }
bool DenseIntOrFPElementsAttr::isSplat() const {
  // Also true for a shape with exactly one element. An empty constant is no splat.
  return !getRawData().empty() && getRawData().size() == getElementBytes(getElementType());
}

void DenseIntOrFPElementsAttr::walkImmediateSubElements(WalkAttributesFn, WalkTypesFn walkTypes) const {
  walkTypes(getType());
}
DenseElementsAttr DenseIntOrFPElementsAttr::replaceImmediateSubElements(ArrayRef<Attribute>,
                                                                        ArrayRef<Type> types) const {
  // Counts the stored elements, not those of the shape. A splat has 1 and so fits any static
  // shape, while 6 different elements fit 3x2 but not 2x4. The element type must stay the same,
  // since the bytes only have a meaning together with it.
  size_t count = getRawData().size() / getElementBytes(getElementType());
  return canHold(types[0], count) && ShapedType(types[0]).getElementType() == getElementType()
             ? getFromRawBuffer(ShapedType(types[0]), getRawData())
             : DenseElementsAttr();
}

/// Whether elements of the type have the same format in memory as the C++ type T.
template <class T>
static bool areStoredAs(Type type) {
  // Signedness isn't compared, so 32-bit integers can be read as `int32_t` and as `uint32_t`.
  // `bool` only matches a width of 1, although it takes a whole byte.
  if constexpr (std::is_floating_point_v<T>)
    return std::is_same_v<T, float> ? type.isF32() : type.isF64();
  else
    return type.isIntOrIndex() && getElementBits(type) == (std::is_same_v<T, bool> ? 1 : sizeof(T) * 8);
}

// Fails if the elements can't be read as the requested type. The indexers keep pointers into the
// storage and don't own the bytes.
dosk::FailureOr<ElementsIndexer> DenseIntOrFPElementsAttr::getValuesImpl(TypeID valueType) const {
  Type elementType = getElementType();
  size_t size = getElementBytes(elementType);
  const char *data = getRawData().data();
  size_t count = getRawData().size() / size;

  // If the formats are the same, the elements are read in place.
  std::optional<ElementsIndexer> inPlace;
  // Tries each number type in turn. The cast relies on the alignment from `construct`, and reading
  // `bool` relies on `getFromRawBuffer`, which leaves only 0 or 1 in a 1-bit element.
  auto readInPlace = [&]<class... Numbers>(std::type_identity<std::tuple<Numbers...>>) {
    ((valueType == TypeID::get<Numbers>() && areStoredAs<Numbers>(elementType)
          ? void(inPlace = ElementsIndexer::contiguous(
                     isSplat(), ArrayRef<Numbers>(reinterpret_cast<const Numbers *>(data), count)))
          : void()),
     ...);
  };
  readInPlace(std::type_identity<std::tuple<bool, int8_t, int16_t, int32_t, int64_t, uint8_t, uint16_t,
                                            uint32_t, uint64_t, float, double>>());
  if (inPlace)
    return *inPlace;

  bool isInteger = elementType.isIntOrIndex();
  // Stays 0 for other types, because `getIntOrFloatBitWidth` must not be asked about a type that
  // only implements `DenseElementType`.
  unsigned width = isInteger ? (elementType.isIndex() ? 64 : elementType.getIntOrFloatBitWidth()) : 0;
  if (valueType == TypeID::get<APInt>() && isInteger)
    return ElementsIndexer::computed<APInt>(
        isSplat(), count, [=](size_t index) { return readBits(data + index * size, width); });
  auto floatType = dyn_cast<FloatType>(elementType);
  if (valueType == TypeID::get<APFloat>() && floatType) {
    const dosk::fltSemantics &semantics = floatType.getFloatSemantics();
    // The captured reference is bound to the object that `getFloatSemantics` returned, not to a
    // local variable, so it can be used after this function has ended.
    return ElementsIndexer::computed<APFloat>(isSplat(), count, [=, &semantics](size_t index) {
      return APFloat(semantics, readBits(data + index * size, semantics.bits));
    });
  }
  if (valueType == TypeID::get<Attribute>()) {
    return ElementsIndexer::computed<Attribute>(isSplat(), count, [=](size_t index) -> Attribute {
      const char *element = data + index * size;
      // Same order as in `getElementBits` and `get`: the interface comes first, so elements are
      // read back in the way they were written.
      if (auto dense = dyn_cast<DenseElementType>(elementType))
        return dense.convertToAttribute(ArrayRef<char>(element, size));
      if (isInteger)
        return IntegerAttr::get(elementType, readBits(element, width));
      if (floatType) {
        const dosk::fltSemantics &semantics = floatType.getFloatSemantics();
        return FloatAttr::get(elementType, APFloat(semantics, readBits(element, semantics.bits)));
      }
      return Attribute();
    });
  }
  return dosk::failure();
}

// Strings.

ShapedType DenseStringElementsAttr::getShapedType() const { return ShapedType(getImpl()->get<0>()); }
ArrayRef<StringRef> DenseStringElementsAttr::getRawStringData() const { return getImpl()->get<1>(); }
bool DenseStringElementsAttr::isSplat() const { return getRawStringData().size() == 1; }

void DenseStringElementsAttr::walkImmediateSubElements(WalkAttributesFn, WalkTypesFn walkTypes) const {
  walkTypes(getType());
}
// Unlike for numbers, the element type may change, since the texts don't depend on it. If the new
// shape has no elements, `get` may return a constant that is stored as bytes.
DenseElementsAttr DenseStringElementsAttr::replaceImmediateSubElements(ArrayRef<Attribute>,
                                                                       ArrayRef<Type> types) const {
  return canHold(types[0], getRawStringData().size())
             ? DenseElementsAttr::get(ShapedType(types[0]), getRawStringData())
             : DenseElementsAttr();
}

dosk::FailureOr<ElementsIndexer> DenseStringElementsAttr::getValuesImpl(TypeID valueType) const {
  ArrayRef<StringRef> texts = getRawStringData();
  if (valueType == TypeID::get<StringRef>())
    return ElementsIndexer::contiguous(isSplat(), texts);
  if (valueType == TypeID::get<Attribute>()) {
    Type elementType = getElementType();
    // Copies only the reference to the list of texts. A string attribute is created each time an
    // element is read.
    return ElementsIndexer::computed<Attribute>(isSplat(), texts.size(), [=](size_t index) -> Attribute {
      return StringAttr::get(texts[index], elementType);
    });
  }
  return dosk::failure();
}

// Only the two kinds with a storage are registered. The `classof` functions of the other dense
// classes merely test for these two.
void BuiltinDialect::registerDenseElements() {
  addAttributes<DenseIntOrFPElementsAttr, DenseStringElementsAttr>();
}

}  // namespace pyxo
