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

/// A part of one result of an affine map: an input taken `factor` times, or the constant `factor`.
struct AffineTerm {
  /// Stands in place of an input; it comes last.
  static constexpr unsigned constant = ~0u;

  unsigned result;
  unsigned input;
  int64_t factor;

  friend bool operator==(const AffineTerm &, const AffineTerm &) = default;
  friend dosk::hash_code hash_value(const AffineTerm &term) {
    return dosk::hash_combine(term.result, term.input, term.factor);
  }
};

/// One result of an affine map: the sum of its terms, which name different inputs in their order.
class PYXO_EXPORT AffineExpr {
public:
  explicit AffineExpr(dosk::ArrayRef<AffineTerm> terms) : terms(terms) {}

  dosk::ArrayRef<AffineTerm> getTerms() const { return terms; }
  /// Zero for an input that it doesn't depend on.
  int64_t getFactor(unsigned input) const;
  int64_t getConstant() const { return getFactor(AffineTerm::constant); }
  /// The input that it simply passes on, if it does nothing else.
  std::optional<unsigned> getSingleInput() const;
  /// Arithmetic wraps.
  int64_t evaluate(dosk::ArrayRef<int64_t> inputs) const;

private:
  dosk::ArrayRef<AffineTerm> terms;
};

/// A function from whole numbers, its dimensions and symbols, to whole numbers. Uniqued.
class PYXO_EXPORT AffineMap {
public:
  AffineMap() = default;
  explicit AffineMap(const detail::AffineMapStorage *impl) : impl(impl) {}

  /// The inputs are the dimensions and, after them, the symbols. Terms come in any order; what names the same
  /// input of the same result is added up. Inputs and results that the map doesn't have are a fatal error.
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
  /// Those of all results, one result after the other.
  dosk::ArrayRef<AffineTerm> getTerms() const;

  bool isIdentity() const;
  /// Whether every result is a dimension, no dimension comes twice and there is a result at all.
  bool isProjectedPermutation() const;
  /// Which result passes on the dimension.
  std::optional<unsigned> getResultPosition(unsigned dimension) const;
  /// The results for given inputs. Fewer than the map has are a fatal error.
  dosk::SmallVector<int64_t> compose(dosk::ArrayRef<int64_t> inputs) const;

  void print(dosk::raw_ostream &stream) const;

private:
  const detail::AffineMapStorage *impl = nullptr;
};

PYXO_EXPORT dosk::raw_ostream &operator<<(dosk::raw_ostream &stream, AffineMap map);

/// All results of maps over the same inputs; null for no maps or unlike ones.
PYXO_EXPORT AffineMap concatAffineMaps(dosk::ArrayRef<AffineMap> maps);
/// The map from results back to dimensions, each taken from the first result that passes it on; null when one
/// is passed on by none.
PYXO_EXPORT AffineMap inversePermutation(AffineMap map);

namespace detail {

/// Whether a map can say where the elements of a memref of that shape lie.
PYXO_EXPORT dosk::LogicalResult verifyAffineMapAsLayout(AffineMap map, dosk::ArrayRef<int64_t> shape,
                                                        EmitErrorFn emitError);
/// How far apart neighbours lie along each dimension, and where the first element is.
PYXO_EXPORT dosk::LogicalResult getAffineMapStridesAndOffset(AffineMap map, dosk::ArrayRef<int64_t> shape,
                                                             dosk::SmallVectorImpl<int64_t> &strides,
                                                             int64_t &offset);

}  // namespace detail
}  // namespace pyxo
