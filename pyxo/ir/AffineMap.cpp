#include "pyxo/ir/AffineMap.h"

#include "dosk/Stream.h"
#include "pyxo/interfaces/ShapedType.h"
#include "pyxo/ir/ContextImpl.h"
#include "pyxo/ir/Diagnostics.h"

namespace pyxo {

using dosk::ArrayRef;

namespace detail {

struct AffineMapStorage : StorageUniquer::BaseStorage {
  struct KeyTy {
    PYXOContext *context;
    unsigned dimensions;
    unsigned symbols;
    ArrayRef<int64_t> numbers;
  };

  explicit AffineMapStorage(const KeyTy &key) : key(key) {}
  bool operator==(const KeyTy &other) const {
    return key.dimensions == other.dimensions && key.symbols == other.symbols && key.numbers == other.numbers;
  }
  static dosk::hash_code hashKey(const KeyTy &key) {
    return dosk::hash_combine(key.dimensions, key.symbols, key.numbers);
  }
  static AffineMapStorage *construct(StorageUniquer::StorageAllocator &allocator, KeyTy &&key) {
    key.numbers = allocator.copyInto(key.numbers);
    return new (allocator.allocate<AffineMapStorage>()) AffineMapStorage(key);
  }

  KeyTy key;
};

}  // namespace detail

std::optional<unsigned> AffineExpr::getSingleInput() const {
  std::optional<unsigned> single;
  for (unsigned i = 0; i + 1 < numbers.size(); ++i) {
    if (numbers[i] == 0)
      continue;
    if (numbers[i] != 1 || single)
      return std::nullopt;
    single = i;
  }
  return getConstant() == 0 ? single : std::nullopt;
}

int64_t AffineExpr::evaluate(ArrayRef<int64_t> inputs) const {
  uint64_t sum = static_cast<uint64_t>(getConstant());
  for (unsigned i = 0; i + 1 < numbers.size() && i < inputs.size(); ++i)
    sum += static_cast<uint64_t>(numbers[i]) * static_cast<uint64_t>(inputs[i]);
  return static_cast<int64_t>(sum);
}

AffineMap AffineMap::get(PYXOContext *context, unsigned dimensions, unsigned symbols, ArrayRef<int64_t> numbers) {
  using detail::AffineMapStorage;
  return AffineMap(context->getImpl().uniquer.get<AffineMapStorage>(
      [](AffineMapStorage *) {}, TypeID::get<AffineMapStorage>(),
      AffineMapStorage::KeyTy{context, dimensions, symbols, numbers}));
}

AffineMap AffineMap::getMultiDimIdentityMap(unsigned dimensions, PYXOContext *context) {
  dosk::SmallVector<int64_t, 24> numbers(dimensions * (dimensions + 1), 0);
  for (unsigned i = 0; i < dimensions; ++i)
    numbers[i * (dimensions + 1) + i] = 1;
  return get(context, dimensions, 0, numbers);
}

PYXOContext *AffineMap::getContext() const { return impl->key.context; }
unsigned AffineMap::getNumDims() const { return impl->key.dimensions; }
unsigned AffineMap::getNumSymbols() const { return impl->key.symbols; }
unsigned AffineMap::getNumResults() const {
  return static_cast<unsigned>(impl->key.numbers.size() / (getNumInputs() + 1));
}
AffineExpr AffineMap::getResult(unsigned index) const {
  return AffineExpr(impl->key.numbers.slice(index * (getNumInputs() + 1), getNumInputs() + 1));
}

bool AffineMap::isIdentity() const {
  if (getNumSymbols() || getNumResults() != getNumDims())
    return false;
  for (unsigned i = 0; i < getNumResults(); ++i)
    if (getResult(i).getSingleInput() != i)
      return false;
  return true;
}

bool AffineMap::isProjectedPermutation() const {
  if (getNumSymbols() || !getNumResults() || getNumResults() > getNumDims())
    return false;
  std::vector<bool> isTaken(getNumDims());
  for (unsigned i = 0; i < getNumResults(); ++i) {
    std::optional<unsigned> input = getResult(i).getSingleInput();
    if (!input || isTaken[*input])
      return false;
    isTaken[*input] = true;
  }
  return true;
}

std::optional<unsigned> AffineMap::getResultPosition(unsigned dimension) const {
  for (unsigned i = 0; i < getNumResults(); ++i)
    if (getResult(i).getSingleInput() == dimension)
      return i;
  return std::nullopt;
}

dosk::SmallVector<int64_t> AffineMap::compose(ArrayRef<int64_t> inputs) const {
  dosk::SmallVector<int64_t> results;
  for (unsigned i = 0; i < getNumResults(); ++i)
    results.push_back(getResult(i).evaluate(inputs));
  return results;
}

void AffineMap::print(dosk::raw_ostream &stream) const {
  if (!impl) {
    stream << "<<null map>>";
    return;
  }
  auto printInput = [&](unsigned input) {
    if (input < getNumDims())
      stream << 'd' << input;
    else
      stream << 's' << input - getNumDims();
  };
  stream << '(';
  for (unsigned i = 0; i < getNumInputs(); ++i) {
    stream << (i ? ", " : "");
    printInput(i);
  }
  stream << ") -> (";
  for (unsigned i = 0; i < getNumResults(); ++i) {
    stream << (i ? ", " : "");
    AffineExpr result = getResult(i);
    bool isFirst = true;
    for (unsigned input = 0; input < getNumInputs(); ++input) {
      int64_t factor = result.getFactor(input);
      if (!factor)
        continue;
      stream << (isFirst ? "" : " + ");
      if (factor != 1)
        stream << factor << " * ";
      printInput(input);
      isFirst = false;
    }
    if (isFirst || result.getConstant())
      stream << (isFirst ? "" : " + ") << result.getConstant();
  }
  stream << ')';
}

dosk::raw_ostream &operator<<(dosk::raw_ostream &stream, AffineMap map) {
  map.print(stream);
  return stream;
}

AffineMap concatAffineMaps(ArrayRef<AffineMap> maps) {
  if (maps.empty())
    return AffineMap();
  dosk::SmallVector<int64_t, 24> numbers;
  for (AffineMap map : maps) {
    if (map.getNumDims() != maps.front().getNumDims() || map.getNumSymbols() != maps.front().getNumSymbols())
      return AffineMap();
    for (unsigned i = 0; i < map.getNumResults(); ++i) {
      for (unsigned input = 0; input < map.getNumInputs(); ++input)
        numbers.push_back(map.getResult(i).getFactor(input));
      numbers.push_back(map.getResult(i).getConstant());
    }
  }
  return AffineMap::get(maps.front().getContext(), maps.front().getNumDims(), maps.front().getNumSymbols(), numbers);
}

AffineMap inversePermutation(AffineMap map) {
  if (!map || map.getNumSymbols())
    return AffineMap();
  unsigned inputs = map.getNumResults();
  dosk::SmallVector<int64_t, 24> numbers(map.getNumDims() * (inputs + 1), 0);
  for (unsigned dimension = 0; dimension < map.getNumDims(); ++dimension) {
    std::optional<unsigned> position = map.getResultPosition(dimension);
    if (!position)
      return AffineMap();
    numbers[dimension * (inputs + 1) + *position] = 1;
  }
  return AffineMap::get(map.getContext(), inputs, 0, numbers);
}

namespace detail {

dosk::LogicalResult verifyAffineMapAsLayout(AffineMap map, ArrayRef<int64_t> shape, EmitErrorFn emitError) {
  if (map.getNumDims() == shape.size())
    return dosk::success();
  if (emitError)
    emitError() << "memref layout takes " << map.getNumDims() << " dimensions, but the rank is " << shape.size();
  return dosk::failure();
}

dosk::LogicalResult getAffineMapStridesAndOffset(AffineMap map, ArrayRef<int64_t> shape,
                                                 dosk::SmallVectorImpl<int64_t> &strides, int64_t &offset) {
  strides.clear();
  offset = 0;
  if (map.isIdentity() && map.getNumDims() == shape.size()) {
    // Rows follow each other; behind a size that is not known, no distance is known either.
    strides.resize(shape.size());
    int64_t distance = 1;
    for (size_t i = shape.size(); i-- > 0;) {
      strides[i] = distance;
      if (ShapedType::isDynamic(distance) || ShapedType::isDynamic(shape[i]))
        distance = ShapedType::kDynamic;
      else
        distance = static_cast<int64_t>(static_cast<uint64_t>(distance) * static_cast<uint64_t>(shape[i]));
    }
    return dosk::success();
  }
  if (map.getNumResults() != 1 || map.getNumDims() != shape.size())
    return dosk::failure();
  AffineExpr place = map.getResult(0);
  for (unsigned i = 0; i < map.getNumDims(); ++i)
    strides.push_back(place.getFactor(i));
  offset = map.getNumSymbols() ? ShapedType::kDynamic : place.getConstant();
  return dosk::success();
}

}  // namespace detail
}  // namespace pyxo
