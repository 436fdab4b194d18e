#pragma once

#include <cstdint>

#include "dosk/ArrayRef.h"
#include "dosk/Hashing.h"
#include "dosk/SmallVector.h"
#include "pyxo/ir/UniquedHandle.h"

namespace pyxo {

namespace detail {
struct AffineMapStorage;
}

/// A part of one result of an affine map: an input multiplied by `factor`, or the constant `factor`.
struct AffineTerm {
  /// The `input` of a constant term. Larger than all real inputs, so that the constant is sorted last.
  static constexpr unsigned constant = ~0u;

  unsigned result;
  unsigned input;
  int64_t factor;

  friend bool operator==(const AffineTerm &, const AffineTerm &) = default;
  friend dosk::hash_code hash_value(const AffineTerm &term) {
    return dosk::hash_combine(term.result, term.input, term.factor);
  }
};

/// One result of an affine map: the sum of its terms. The terms are sorted by input, and each input occurs at
/// most once.
class PYXO_EXPORT AffineExpr {
public:
  explicit AffineExpr(dosk::ArrayRef<AffineTerm> terms) : terms(terms) {}

  dosk::ArrayRef<AffineTerm> getTerms() const { return terms; }
  /// The factor of an input; 0 if the result doesn't depend on the input.
  int64_t getFactor(unsigned input) const;
  int64_t getConstant() const { return getFactor(AffineTerm::constant); }
  /// Returns the input if the result is just one input; otherwise none.
  std::optional<unsigned> getSingleInput() const;
  /// The result for the given inputs. Overflow wraps around.
  int64_t evaluate(dosk::ArrayRef<int64_t> inputs) const;

private:
  dosk::ArrayRef<AffineTerm> terms;
};

/// A function from integers to integers. In `(d0, d1, s0) -> (d0 + 2 * s0)`, the inputs `d0` and `d1` are
/// called dimensions, and `s0` is called a symbol. Uniqued.
class PYXO_EXPORT AffineMap {
public:
  AffineMap() = default;
  explicit AffineMap(const detail::AffineMapStorage *impl) : impl(impl) {}

  /// The terms may come in any order. Terms with the same result and the same input are added up. A term that
  /// names an input or result which the map doesn't have is a fatal error.
  static AffineMap get(PYXOContext *context, unsigned dimensions, unsigned symbols, unsigned results,
                       dosk::ArrayRef<AffineTerm> terms);
  static AffineMap getMultiDimIdentityMap(unsigned dimensions, PYXOContext *context);

  explicit operator bool() const { return impl != nullptr; }
  friend bool operator==(AffineMap, AffineMap) = default;
  friend dosk::hash_code hash_value(AffineMap map) {
    return dosk::hash_value(static_cast<const void *>(map.impl));
  }

  PYXOContext *getContext() const;
  unsigned getNumDims() const;
  unsigned getNumSymbols() const;
  unsigned getNumInputs() const { return getNumDims() + getNumSymbols(); }
  unsigned getNumResults() const;
  AffineExpr getResult(unsigned index) const;
  /// The terms of all results, sorted by result.
  dosk::ArrayRef<AffineTerm> getTerms() const;

  bool isIdentity() const;
  /// Whether the map only selects and reorders dimensions: it has results, but no symbols, and each result is
  /// a different dimension.
  bool isProjectedPermutation() const;
  /// The index of the first result that is just this dimension.
  std::optional<unsigned> getResultPosition(unsigned dimension) const;
  /// The results for the given inputs. Too few inputs are a fatal error.
  dosk::SmallVector<int64_t> compose(dosk::ArrayRef<int64_t> inputs) const;

  void print(dosk::raw_ostream &stream) const;

private:
  const detail::AffineMapStorage *impl = nullptr;
};

PYXO_EXPORT dosk::raw_ostream &operator<<(dosk::raw_ostream &stream, AffineMap map);

/// Returns one map with the results of all `maps`. Null if `maps` is empty, or if the maps differ in their
/// number of dimensions or symbols.
PYXO_EXPORT AffineMap concatAffineMaps(dosk::ArrayRef<AffineMap> maps);
/// Returns the inverse map, from the results back to the dimensions. Null if the map has symbols, or if a
/// dimension is not among the results. If several results are the same dimension, the first is used.
PYXO_EXPORT AffineMap inversePermutation(AffineMap map);

namespace detail {

/// Checks whether the map can be the layout of a memref with this shape.
PYXO_EXPORT dosk::LogicalResult verifyAffineMapAsLayout(AffineMap map, dosk::ArrayRef<int64_t> shape,
                                                        EmitErrorFn emitError);
/// Computes the layout's strides (the distance between neighbours along each dimension) and the offset of the
/// first element, both counted in elements.
PYXO_EXPORT dosk::LogicalResult getAffineMapStridesAndOffset(AffineMap map, dosk::ArrayRef<int64_t> shape,
                                                             dosk::SmallVectorImpl<int64_t> &strides,
                                                             int64_t &offset);

}  // namespace detail
}  // namespace pyxo
