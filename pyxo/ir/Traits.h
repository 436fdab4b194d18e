#pragma once

#include "pyxo/ir/OpHandle.h"

// The structural traits of operations. `verifyTrait` runs before the nested operations are verified, and
// `verifyRegionTrait` runs afterwards. The functions in `OpTrait::impl` do the checks.

namespace pyxo::OpTrait {

namespace impl {

PYXO_EXPORT dosk::LogicalResult verifyZeroOperands(Operation *op);
PYXO_EXPORT dosk::LogicalResult verifyOneOperand(Operation *op);
PYXO_EXPORT dosk::LogicalResult verifyNOperands(Operation *op, unsigned count);
PYXO_EXPORT dosk::LogicalResult verifyAtLeastNOperands(Operation *op, unsigned count);
PYXO_EXPORT dosk::LogicalResult verifyZeroResults(Operation *op);
PYXO_EXPORT dosk::LogicalResult verifyOneResult(Operation *op);
PYXO_EXPORT dosk::LogicalResult verifyNResults(Operation *op, unsigned count);
PYXO_EXPORT dosk::LogicalResult verifyAtLeastNResults(Operation *op, unsigned count);
PYXO_EXPORT dosk::LogicalResult verifyZeroRegions(Operation *op);
PYXO_EXPORT dosk::LogicalResult verifyOneRegion(Operation *op);
PYXO_EXPORT dosk::LogicalResult verifyNRegions(Operation *op, unsigned count);
PYXO_EXPORT dosk::LogicalResult verifyAtLeastNRegions(Operation *op, unsigned count);
PYXO_EXPORT dosk::LogicalResult verifyZeroSuccessors(Operation *op);
PYXO_EXPORT dosk::LogicalResult verifyOneSuccessor(Operation *op);
PYXO_EXPORT dosk::LogicalResult verifyNSuccessors(Operation *op, unsigned count);
PYXO_EXPORT dosk::LogicalResult verifyAtLeastNSuccessors(Operation *op, unsigned count);

PYXO_EXPORT dosk::LogicalResult verifyOperandSizeAttr(Operation *op, dosk::StringRef attributeName);
PYXO_EXPORT dosk::LogicalResult verifyResultSizeAttr(Operation *op, dosk::StringRef attributeName);
/// Checks the sizes that divide a group into smaller groups. Their sum must be the number of values in the
/// group.
PYXO_EXPORT dosk::LogicalResult verifyValueSizeAttr(Operation *op, dosk::StringRef attributeName,
                                                    dosk::StringRef groupName, size_t expectedCount);

PYXO_EXPORT dosk::LogicalResult verifyHasParent(Operation *op, dosk::ArrayRef<TypeID> classes,
                                                dosk::ArrayRef<dosk::StringRef> names);
PYXO_EXPORT dosk::LogicalResult verifyHasAncestor(Operation *op, dosk::ArrayRef<TypeID> classes,
                                                  dosk::ArrayRef<dosk::StringRef> names);
PYXO_EXPORT dosk::LogicalResult verifySingleBlock(Operation *op, bool hasNoTerminator);
PYXO_EXPORT dosk::LogicalResult verifyImplicitTerminator(Operation *op, TypeID terminator,
                                                         dosk::StringRef name);
PYXO_EXPORT dosk::LogicalResult verifyIsTerminator(Operation *op);
PYXO_EXPORT dosk::LogicalResult verifyIsIsolatedFromAbove(Operation *op);

PYXO_EXPORT dosk::LogicalResult verifySameOperandsAndResultType(Operation *op);
PYXO_EXPORT dosk::LogicalResult verifySameOperandsAndResultElementType(Operation *op);
PYXO_EXPORT dosk::LogicalResult verifySameOperandsAndResultShape(Operation *op);
PYXO_EXPORT dosk::LogicalResult verifySameOperandsAndResultRank(Operation *op);
PYXO_EXPORT dosk::LogicalResult verifySameOperandsElementType(Operation *op);
PYXO_EXPORT dosk::LogicalResult verifySameOperandsShape(Operation *op);
PYXO_EXPORT dosk::LogicalResult verifyElementwise(Operation *op);
PYXO_EXPORT dosk::LogicalResult verifyCompatibleOperandBroadcast(Operation *op);
PYXO_EXPORT dosk::LogicalResult verifyIsIdempotent(Operation *op);
PYXO_EXPORT dosk::LogicalResult verifyIsInvolution(Operation *op);

PYXO_EXPORT OpFoldResult foldIdempotent(Operation *op);
PYXO_EXPORT OpFoldResult foldInvolution(Operation *op);
PYXO_EXPORT dosk::LogicalResult foldCommutative(Operation *op, dosk::ArrayRef<Attribute> constants,
                                                dosk::SmallVectorImpl<OpFoldResult> &results);

}  // namespace impl

/// A trait without any checks.
template <class Concrete, template <class> class Trait>
class MarkerTrait : public TraitBase<Concrete, Trait> {};

/// A trait that is checked by a single function.
template <class Concrete, template <class> class Trait, auto verify, unsigned... count>
class CheckedTrait : public TraitBase<Concrete, Trait> {
public:
  static dosk::LogicalResult verifyTrait(Operation *op) { return verify(op, count...); }
};

// Numbers of regions, results, successors and operands.

template <class Concrete>
class ZeroRegions : public CheckedTrait<Concrete, ZeroRegions, impl::verifyZeroRegions> {};

template <class Concrete>
class OneRegion : public CheckedTrait<Concrete, OneRegion, impl::verifyOneRegion> {
public:
  Region &getRegion() const { return this->getOperation()->getRegion(0); }
};

template <unsigned count>
struct NRegions {
  template <class Concrete>
  class Impl : public CheckedTrait<Concrete, NRegions<count>::template Impl, impl::verifyNRegions, count> {};
};

template <unsigned count>
struct AtLeastNRegions {
  template <class Concrete>
  class Impl : public CheckedTrait<Concrete, AtLeastNRegions<count>::template Impl,
                                   impl::verifyAtLeastNRegions, count> {};
};

template <class Concrete>
class VariadicRegions : public MarkerTrait<Concrete, VariadicRegions> {};

template <class Concrete>
class ZeroResults : public CheckedTrait<Concrete, ZeroResults, impl::verifyZeroResults> {};

template <class Concrete>
class OneResult : public CheckedTrait<Concrete, OneResult, impl::verifyOneResult> {
public:
  operator Value() const { return this->getOperation()->getResult(0); }
};

/// Provides accessors for a single result of type `ResultT`. The trait `OneResult` checks that there is one.
template <class ResultT>
struct OneTypedResult {
  template <class Concrete>
  class Impl : public TraitBase<Concrete, OneTypedResult<ResultT>::template Impl> {
  public:
    TypedValue<ResultT> getResult() const { return TypedValue<ResultT>(this->getOperation()->getResult(0)); }
    ResultT getType() const { return getResult().getType(); }
  };
};

template <unsigned count>
struct NResults {
  template <class Concrete>
  class Impl : public CheckedTrait<Concrete, NResults<count>::template Impl, impl::verifyNResults, count> {};
};

template <unsigned count>
struct AtLeastNResults {
  template <class Concrete>
  class Impl : public CheckedTrait<Concrete, AtLeastNResults<count>::template Impl,
                                   impl::verifyAtLeastNResults, count> {};
};

template <class Concrete>
class VariadicResults : public MarkerTrait<Concrete, VariadicResults> {};

template <class Concrete>
class ZeroSuccessors : public CheckedTrait<Concrete, ZeroSuccessors, impl::verifyZeroSuccessors> {};

template <class Concrete>
class OneSuccessor : public CheckedTrait<Concrete, OneSuccessor, impl::verifyOneSuccessor> {
public:
  Block *getSuccessor() const { return this->getOperation()->getSuccessor(0); }
};

template <unsigned count>
struct NSuccessors {
  template <class Concrete>
  class Impl
      : public CheckedTrait<Concrete, NSuccessors<count>::template Impl, impl::verifyNSuccessors, count> {};
};

template <unsigned count>
struct AtLeastNSuccessors {
  template <class Concrete>
  class Impl : public CheckedTrait<Concrete, AtLeastNSuccessors<count>::template Impl,
                                   impl::verifyAtLeastNSuccessors, count> {};
};

template <class Concrete>
class VariadicSuccessors : public MarkerTrait<Concrete, VariadicSuccessors> {};

template <class Concrete>
class ZeroOperands : public CheckedTrait<Concrete, ZeroOperands, impl::verifyZeroOperands> {};

template <class Concrete>
class OneOperand : public CheckedTrait<Concrete, OneOperand, impl::verifyOneOperand> {
public:
  Value getOperand() const { return this->getOperation()->getOperand(0); }
  void setOperand(Value value) const { this->getOperation()->setOperand(0, value); }
};

template <unsigned count>
struct NOperands {
  template <class Concrete>
  class Impl : public CheckedTrait<Concrete, NOperands<count>::template Impl, impl::verifyNOperands, count> {
  };
};

template <unsigned count>
struct AtLeastNOperands {
  template <class Concrete>
  class Impl : public CheckedTrait<Concrete, AtLeastNOperands<count>::template Impl,
                                   impl::verifyAtLeastNOperands, count> {};
};

template <class Concrete>
class VariadicOperands : public MarkerTrait<Concrete, VariadicOperands> {};

// Segment sizes.

/// The names of the arrays that contain the size of each group of operands or results.
inline constexpr dosk::StringRef operandSizesName = "operandSegmentSizes";
inline constexpr dosk::StringRef resultSizesName = "resultSegmentSizes";

template <class Concrete>
class AttrSizedOperandSegments : public TraitBase<Concrete, AttrSizedOperandSegments> {
public:
  static dosk::LogicalResult verifyTrait(Operation *op) {
    return impl::verifyOperandSizeAttr(op, operandSizesName);
  }
};

template <class Concrete>
class AttrSizedResultSegments : public TraitBase<Concrete, AttrSizedResultSegments> {
public:
  static dosk::LogicalResult verifyTrait(Operation *op) {
    return impl::verifyResultSizeAttr(op, resultSizesName);
  }
};

// Position, blocks and terminators.

/// The blocks in the regions need no terminator.
template <class Concrete>
class NoTerminator : public MarkerTrait<Concrete, NoTerminator> {};

/// Each region has at most one block. The block must not be empty, except with `NoTerminator`.
template <class Concrete>
class SingleBlock : public TraitBase<Concrete, SingleBlock> {
public:
  static dosk::LogicalResult verifyTrait(Operation *op) {
    return impl::verifySingleBlock(op, Concrete::template hasTrait<NoTerminator>());
  }
  Block *getBody(unsigned index = 0) const { return this->getOperation()->getRegion(index).getEntryBlock(); }
};

/// Each region ends with an operation of class `Terminator`. The custom form may omit this operation.
template <class Terminator>
struct SingleBlockImplicitTerminator {
  template <class Concrete>
  class Impl : public TraitBase<Concrete, SingleBlockImplicitTerminator<Terminator>::template Impl> {
  public:
    using ImplicitTerminatorOpT = Terminator;

    static dosk::LogicalResult verifyRegionTrait(Operation *op) {
      return impl::verifyImplicitTerminator(op, TypeID::get<Terminator>(), Terminator::getOperationName());
    }
    /// Creates the terminator that the text may omit, without inserting it into a block.
    static Operation *buildTerminator(OpBuilder &builder, Location location);
    static void ensureTerminator(Region &region, OpBuilder &builder, Location location);
  };
};

template <class... Parents>
struct HasParent {
  template <class Concrete>
  class Impl : public TraitBase<Concrete, HasParent<Parents...>::template Impl> {
  public:
    static dosk::LogicalResult verifyTrait(Operation *op) {
      return impl::verifyHasParent(op, {TypeID::get<Parents>()...}, {Parents::getOperationName()...});
    }
  };
};

template <class... Ancestors>
struct HasAncestor {
  template <class Concrete>
  class Impl : public TraitBase<Concrete, HasAncestor<Ancestors...>::template Impl> {
  public:
    static dosk::LogicalResult verifyTrait(Operation *op) {
      return impl::verifyHasAncestor(op, {TypeID::get<Ancestors>()...}, {Ancestors::getOperationName()...});
    }
  };
};

template <class Concrete>
class IsTerminator : public CheckedTrait<Concrete, IsTerminator, impl::verifyIsTerminator> {};

/// The operations in the regions don't use values from outside.
template <class Concrete>
class IsIsolatedFromAbove : public TraitBase<Concrete, IsIsolatedFromAbove> {
public:
  static dosk::LogicalResult verifyRegionTrait(Operation *op) { return impl::verifyIsIsolatedFromAbove(op); }
};

// Relations between the types of operands and results.

template <class Concrete>
class SameOperandsAndResultType
    : public CheckedTrait<Concrete, SameOperandsAndResultType, impl::verifySameOperandsAndResultType> {};

template <class Concrete>
class SameOperandsAndResultElementType : public CheckedTrait<Concrete, SameOperandsAndResultElementType,
                                                             impl::verifySameOperandsAndResultElementType> {};

template <class Concrete>
class SameOperandsAndResultShape
    : public CheckedTrait<Concrete, SameOperandsAndResultShape, impl::verifySameOperandsAndResultShape> {};

template <class Concrete>
class SameOperandsAndResultRank
    : public CheckedTrait<Concrete, SameOperandsAndResultRank, impl::verifySameOperandsAndResultRank> {};

template <class Concrete>
class SameOperandsElementType
    : public CheckedTrait<Concrete, SameOperandsElementType, impl::verifySameOperandsElementType> {};

template <class Concrete>
class SameOperandsShape : public CheckedTrait<Concrete, SameOperandsShape, impl::verifySameOperandsShape> {};

template <class Concrete>
class Elementwise : public CheckedTrait<Concrete, Elementwise, impl::verifyElementwise> {};

template <class Concrete>
class ResultsBroadcastableShape
    : public CheckedTrait<Concrete, ResultsBroadcastableShape, impl::verifyCompatibleOperandBroadcast> {};

// Traits that fold.

/// f(f(x)) is f(x).
template <class Concrete>
class IsIdempotent : public CheckedTrait<Concrete, IsIdempotent, impl::verifyIsIdempotent> {
public:
  static dosk::LogicalResult foldTrait(Operation *op, dosk::ArrayRef<Attribute>,
                                       dosk::SmallVectorImpl<OpFoldResult> &results) {
    return detail::takeSingleFoldResult(op, impl::foldIdempotent(op), results);
  }
};

/// f(f(x)) is x.
template <class Concrete>
class IsInvolution : public CheckedTrait<Concrete, IsInvolution, impl::verifyIsInvolution> {
public:
  static dosk::LogicalResult foldTrait(Operation *op, dosk::ArrayRef<Attribute>,
                                       dosk::SmallVectorImpl<OpFoldResult> &results) {
    return detail::takeSingleFoldResult(op, impl::foldInvolution(op), results);
  }
};

template <class Concrete>
class IsCommutative : public TraitBase<Concrete, IsCommutative> {
public:
  static dosk::LogicalResult foldTrait(Operation *op, dosk::ArrayRef<Attribute> constants,
                                       dosk::SmallVectorImpl<OpFoldResult> &results) {
    return impl::foldCommutative(op, constants, results);
  }
};

// Traits without functions.

template <class Concrete>
class SymbolTable;

template <class Concrete>
class AffineScope : public MarkerTrait<Concrete, AffineScope> {};
template <class Concrete>
class AutomaticAllocationScope : public MarkerTrait<Concrete, AutomaticAllocationScope> {};
/// The operation has a constant result, and folds to this constant.
template <class Concrete>
class ConstantLike : public MarkerTrait<Concrete, ConstantLike> {};
template <class Concrete>
class HasRecursiveMemoryEffects : public MarkerTrait<Concrete, HasRecursiveMemoryEffects> {};
template <class Concrete>
class MemRefsNormalizable : public MarkerTrait<Concrete, MemRefsNormalizable> {};
template <class Concrete>
class Scalarizable : public MarkerTrait<Concrete, Scalarizable> {};
template <class Concrete>
class Tensorizable : public MarkerTrait<Concrete, Tensorizable> {};
template <class Concrete>
class Vectorizable : public MarkerTrait<Concrete, Vectorizable> {};
template <class Concrete>
class TokenConsumerTrait : public MarkerTrait<Concrete, TokenConsumerTrait> {};
template <class Concrete>
class TokenProducerTrait : public MarkerTrait<Concrete, TokenProducerTrait> {};

}  // namespace pyxo::OpTrait

#include "pyxo/ir/Builders.h"

namespace pyxo {

namespace impl {

/// Adds the terminator that the text omitted, unless the last block already ends with a terminator. If the
/// region is empty, adds a block first. `buildTerminator` must not insert the operation that it creates.
PYXO_EXPORT void ensureRegionTerminator(
    Region &region, OpBuilder &builder, Location location,
    dosk::function_ref<Operation *(OpBuilder &, Location)> buildTerminator);

}  // namespace impl

template <class Terminator>
template <class Concrete>
Operation *OpTrait::SingleBlockImplicitTerminator<Terminator>::Impl<Concrete>::buildTerminator(
    OpBuilder &builder, Location location) {
  OperationState state(location, Terminator::getOperationName());
  Terminator::build(builder, state);
  return Operation::create(state);
}

template <class Terminator>
template <class Concrete>
void OpTrait::SingleBlockImplicitTerminator<Terminator>::Impl<Concrete>::ensureTerminator(Region &region,
                                                                                          OpBuilder &builder,
                                                                                          Location location) {
  pyxo::impl::ensureRegionTerminator(region, builder, location, &buildTerminator);
}

}  // namespace pyxo
