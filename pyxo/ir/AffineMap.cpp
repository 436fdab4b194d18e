/*
 * Implements affine maps, which compute each result as a sum of inputs times constant factors plus
 * a constant. A map is a list of terms (result, input, factor), with the symbols numbered after
 * the dimensions. `AffineMap::get` brings the terms into one canonical form and stores each
 * distinct map once per context; the queries, the printing and the lookup by binary search rely on
 * that form. New maps, such as concatenations and inverses, are built as term lists and go through
 * `get` again. At the end, maps serve as memref layouts, from which strides and an offset are
 * read.
 */
#include "pyxo/ir/AffineMap.h"

#include <algorithm>
#include <tuple>

#include "dosk/Process.h"
#include "dosk/Stream.h"
#include "pyxo/interfaces/ShapedType.h"
#include "pyxo/ir/BuiltinDialect.h"
#include "pyxo/ir/ContextImpl.h"
#include "pyxo/ir/Diagnostics.h"

namespace pyxo {

using dosk::ArrayRef;

namespace detail {

// The stored form of a map, which is shared by all equal maps of a context and must not change
// after its construction.
struct AffineMapStorage : StorageUniquer::BaseStorage {
  struct KeyTy {
    PYXOContext *context;
    unsigned dimensions;
    unsigned symbols;
    unsigned results;
    /// The terms, sorted by result and input, without those whose factor is 0.
    ArrayRef<AffineTerm> terms;
  };

  explicit AffineMapStorage(const KeyTy &key) : key(key) {}
  // The context isn't compared: `get` uses the uniquer of the context itself, so all keys that
  // meet here have the same one.
  bool operator==(const KeyTy &other) const {
    return key.dimensions == other.dimensions && key.symbols == other.symbols &&
           key.results == other.results && key.terms == other.terms;
  }
  // Must use the same fields as the comparison, or equal maps could get different hashes and be
  // stored twice.
  static dosk::hash_code hashKey(const KeyTy &key) {
    return dosk::hash_combine(key.dimensions, key.symbols, key.results, key.terms);
  }
  static AffineMapStorage *construct(StorageUniquer::StorageAllocator &allocator, KeyTy &&key) {
    // The key still points to the local list in `get`, which is gone after the call, so the terms
    // move to memory that lives as long as the storage.
    key.terms = allocator.copyInto(key.terms);
    return new (allocator.allocate<AffineMapStorage>()) AffineMapStorage(key);
  }

  KeyTy key;
};

}  // namespace detail

namespace {

bool isBefore(const AffineTerm &left, const AffineTerm &right) {
  return std::tie(left.result, left.input) < std::tie(right.result, right.input);
}

// Goes through unsigned numbers because signed overflow is undefined in C++.
int64_t addWrapping(int64_t left, int64_t right) {
  return static_cast<int64_t>(static_cast<uint64_t>(left) + static_cast<uint64_t>(right));
}
int64_t multiplyWrapping(int64_t left, int64_t right) {
  return static_cast<int64_t>(static_cast<uint64_t>(left) * static_cast<uint64_t>(right));
}

}  // namespace

// `get` merges terms with the same result and input, so the first match is the only one. An absent
// term means the factor 0.
int64_t AffineExpr::getFactor(unsigned input) const {
  for (const AffineTerm &term : terms)
    if (term.input == input)
      return term.factor;
  return 0;
}

// Gives 1 for d1, but nothing for 2 * d1, d0 + d1 or a constant. The number may also be that of a
// symbol.
std::optional<unsigned> AffineExpr::getSingleInput() const {
  if (terms.size() != 1 || terms[0].factor != 1 || terms[0].input == AffineTerm::constant)
    return std::nullopt;
  return terms[0].input;
}

int64_t AffineExpr::evaluate(ArrayRef<int64_t> inputs) const {
  int64_t sum = 0;
  for (const AffineTerm &term : terms) {
    // The constant acts as a factor of an input that is 1. Other inputs are used as indices
    // unchecked; `compose` checks their number beforehand.
    int64_t input = term.input == AffineTerm::constant ? 1 : inputs[term.input];
    sum = addWrapping(sum, multiplyWrapping(term.factor, input));
  }
  return sum;
}

// Two lists that describe the same function must end up identical here, since maps are uniqued by
// their terms. A term outside the given counts ends the program.
AffineMap AffineMap::get(PYXOContext *context, unsigned dimensions, unsigned symbols, unsigned results,
                         ArrayRef<AffineTerm> terms) {
  using detail::AffineMapStorage;
  for (const AffineTerm &term : terms)
    if (term.result >= results || (term.input >= dimensions + symbols && term.input != AffineTerm::constant))
      dosk::report_fatal_error("a term of an affine map names an input or result that the map doesn't have");
  dosk::SmallVector<AffineTerm, 8> sorted(terms);
  std::stable_sort(sorted.begin(), sorted.end(), isBefore);
  size_t count = 0;
  for (const AffineTerm &term : sorted) {
    // The list is sorted, so a term that doesn't come after the last one kept has the same result
    // and input, and is added to it. Writing in place works because `count` never passes the term
    // being read.
    if (count > 0 && !isBefore(sorted[count - 1], term))
      sorted[count - 1].factor = addWrapping(sorted[count - 1].factor, term.factor);
    else
      sorted[count++] = term;
  }
  sorted.truncate(count);
  // Has to follow the merging, which can produce zeros: 2 * d0 and -2 * d0 become 0 * d0, and the
  // term disappears.
  sorted.truncate(static_cast<size_t>(
      std::remove_if(sorted.begin(), sorted.end(), [](const AffineTerm &term) { return term.factor == 0; }) -
      sorted.begin()));
  return AffineMap(context->getImpl().uniquer.get<AffineMapStorage>(
      [](AffineMapStorage *) {}, TypeID::get<AffineMapStorage>(),
      AffineMapStorage::KeyTy{context, dimensions, symbols, results, sorted}));
}

AffineMap AffineMap::getMultiDimIdentityMap(unsigned dimensions, PYXOContext *context) {
  dosk::SmallVector<AffineTerm, 8> terms;
  for (unsigned i = 0; i < dimensions; ++i)
    terms.push_back({i, i, 1});
  return get(context, dimensions, 0, dimensions, terms);
}

void BuiltinDialect::registerAffineMaps() {
  using detail::AffineMapStorage;
  // `AffineMap::get` asks the uniquer for this storage type, so it has to be registered before the
  // first map is made.
  getContext()->getImpl().uniquer.registerParametricStorageType<AffineMapStorage>(
      TypeID::get<AffineMapStorage>());
}

PYXOContext *AffineMap::getContext() const { return impl->key.context; }
ArrayRef<AffineTerm> AffineMap::getTerms() const { return impl->key.terms; }
unsigned AffineMap::getNumDims() const { return impl->key.dimensions; }
unsigned AffineMap::getNumSymbols() const { return impl->key.symbols; }
unsigned AffineMap::getNumResults() const { return impl->key.results; }
AffineExpr AffineMap::getResult(unsigned index) const {
  ArrayRef<AffineTerm> terms = impl->key.terms;
  // Compares by result alone, which the order of the terms allows. If the terms belong to results
  // 0, 1, 1, 2, index 1 gives the middle two. A result without terms gives an empty range and
  // means 0.
  auto [first, last] = std::equal_range(
      terms.begin(), terms.end(), AffineTerm{index, 0, 0},
      [](const AffineTerm &left, const AffineTerm &right) { return left.result < right.result; });
  return AffineExpr(ArrayRef<AffineTerm>(first, static_cast<size_t>(last - first)));
}

// In canonical order, term i of an identity must be exactly result i, input i, factor 1. A map
// without dimensions and results also qualifies.
bool AffineMap::isIdentity() const {
  ArrayRef<AffineTerm> terms = getTerms();
  if (getNumSymbols() || getNumResults() != getNumDims() || terms.size() != getNumDims())
    return false;
  for (unsigned i = 0; i < terms.size(); ++i)
    if (terms[i] != AffineTerm{i, i, 1})
      return false;
  return true;
}

// Each result must be a different dimension by itself; dimensions may be left out. (d0, d1, d2) ->
// (d2, d0) qualifies, (d0, d1) -> (d0, d0) doesn't, and neither does a map without results.
bool AffineMap::isProjectedPermutation() const {
  ArrayRef<AffineTerm> terms = impl->key.terms;
  if (getNumSymbols() || !getNumResults() || getNumResults() > getNumDims() ||
      terms.size() != getNumResults())
    return false;
  std::vector<bool> isTaken(getNumDims());
  for (unsigned i = 0; i < getNumResults(); ++i) {
    const AffineTerm &term = terms[i];
    // The constant has to be ruled out before the lookup. Without symbols, any other input is a
    // dimension and so a valid index.
    if (term.result != i || term.factor != 1 || term.input == AffineTerm::constant || isTaken[term.input])
      return false;
    isTaken[term.input] = true;
  }
  return true;
}

// If several results are the dimension alone, the first one counts.
std::optional<unsigned> AffineMap::getResultPosition(unsigned dimension) const {
  for (unsigned i = 0; i < getNumResults(); ++i)
    if (getResult(i).getSingleInput() == dimension)
      return i;
  return std::nullopt;
}

// Expects the dimensions, then the symbols. Extra inputs are ignored.
dosk::SmallVector<int64_t> AffineMap::compose(ArrayRef<int64_t> inputs) const {
  if (inputs.size() < getNumInputs())
    dosk::report_fatal_error("an affine map is given fewer inputs than it has");
  dosk::SmallVector<int64_t> results;
  for (unsigned i = 0; i < getNumResults(); ++i)
    results.push_back(getResult(i).evaluate(inputs));
  return results;
}

// Writes, for example, (d0, s0) -> (2 * d0 + s0, 0), with dimensions and symbols in one list.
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
    ArrayRef<AffineTerm> terms = getResult(i).getTerms();
    // Zero factors aren't stored, so a result that is 0 has no terms to print.
    if (terms.empty())
      stream << 0;
    const char *separator = "";
    for (const AffineTerm &term : terms) {
      stream << separator;
      separator = " + ";
      if (term.input == AffineTerm::constant) {
        stream << term.factor;
        continue;
      }
      if (term.factor != 1)
        stream << term.factor << " * ";
      printInput(term.input);
    }
  }
  stream << ')';
}

dosk::raw_ostream &operator<<(dosk::raw_ostream &stream, AffineMap map) {
  map.print(stream);
  return stream;
}

// The maps must not be null and must agree in their dimensions and symbols; otherwise, or for an
// empty list, the result is null. (d0, d1) -> (d0) and (d0, d1) -> (d1, d0) give (d0, d1) -> (d0,
// d1, d0): the second map's results 0 and 1 move to 1 and 2.
AffineMap concatAffineMaps(ArrayRef<AffineMap> maps) {
  if (maps.empty())
    return AffineMap();
  unsigned results = 0;
  dosk::SmallVector<AffineTerm, 8> terms;
  for (AffineMap map : maps) {
    if (map.getNumDims() != maps.front().getNumDims() || map.getNumSymbols() != maps.front().getNumSymbols())
      return AffineMap();
    for (AffineTerm term : map.getTerms()) {
      term.result += results;
      terms.push_back(term);
    }
    results += map.getNumResults();
  }
  return AffineMap::get(maps.front().getContext(), maps.front().getNumDims(), maps.front().getNumSymbols(),
                        results, terms);
}

// Returns a map from the results back to the dimensions, or null if some dimension is never a
// result by itself. For (d0, d1) -> (d1, d0, d1), d0 is found at 1 and d1 at 0, which gives (d0,
// d1, d2) -> (d1, d0).
AffineMap inversePermutation(AffineMap map) {
  if (!map || map.getNumSymbols())
    return AffineMap();
  // For each dimension, the first result that consists of it alone.
  dosk::SmallVector<std::optional<unsigned>, 8> positions(map.getNumDims());
  // Counts down so that the lowest result is written last and wins. Symbols were excluded above,
  // so the input is a valid index.
  for (unsigned i = map.getNumResults(); i-- > 0;)
    if (std::optional<unsigned> dimension = map.getResult(i).getSingleInput())
      positions[*dimension] = i;
  dosk::SmallVector<AffineTerm, 8> terms;
  for (unsigned dimension = 0; dimension < positions.size(); ++dimension) {
    if (!positions[dimension])
      return AffineMap();
    terms.push_back({dimension, *positions[dimension], 1});
  }
  return AffineMap::get(map.getContext(), map.getNumResults(), 0, map.getNumDims(), terms);
}

namespace detail {

// Compares only the number of dimensions with the rank; the results of the map aren't examined.
dosk::LogicalResult verifyAffineMapAsLayout(AffineMap map, ArrayRef<int64_t> shape, EmitErrorFn emitError) {
  if (map.getNumDims() == shape.size())
    return dosk::success();
  return emitOptionalError(emitError, "memref layout takes ", map.getNumDims(),
                           map.getNumDims() == 1 ? " dimension" : " dimensions", ", but the rank is ",
                           shape.size());
}

// Handles identities and maps with a single result, and fails for others. The outputs are reset
// even then. For an identity and the shape 2x3x4 the strides are 12, 4, 1; if the 3 is dynamic,
// they are dynamic, 4, 1. The map (d0, d1) -> (8 * d0 + d1 + 3) gives the strides 8, 1 and the
// offset 3.
dosk::LogicalResult getAffineMapStridesAndOffset(AffineMap map, ArrayRef<int64_t> shape,
                                                 dosk::SmallVectorImpl<int64_t> &strides, int64_t &offset) {
  strides.clear();
  offset = 0;
  if (map.isIdentity() && map.getNumDims() == shape.size()) {
    // The last dimension is contiguous. A dynamic size makes the strides of all dimensions before it dynamic.
    strides.resize(shape.size());
    int64_t distance = 1;
    for (size_t i = shape.size(); i-- > 0;) {
      strides[i] = distance;
      // A dynamic distance is tested as well, because multiplying the marker would turn it into an
      // ordinary number.
      if (ShapedType::isDynamic(distance) || ShapedType::isDynamic(shape[i]))
        distance = ShapedType::kDynamic;
      else
        distance = static_cast<int64_t>(static_cast<uint64_t>(distance) * static_cast<uint64_t>(shape[i]));
    }
    return dosk::success();
  }
  if (map.getNumResults() != 1 || map.getNumDims() != shape.size())
    return dosk::failure();
  AffineExpr position = map.getResult(0);
  // A dimension that the result doesn't use keeps the stride 0.
  strides.resize(shape.size(), 0);
  // Skips symbols and the constant, which belong to the offset.
  for (const AffineTerm &term : position.getTerms())
    if (term.input < strides.size())
      strides[term.input] = term.factor;
  // The value of a symbol isn't known here, so any symbol makes the offset dynamic.
  offset = map.getNumSymbols() ? ShapedType::kDynamic : position.getConstant();
  return dosk::success();
}

}  // namespace detail
}  // namespace pyxo
