#pragma once

#include "pyxo/interfaces/ControlFlow.h"
#include "pyxo/interfaces/DataLayoutDefaults.h"
#include "pyxo/interfaces/EarlyExecution.h"
#include "pyxo/interfaces/InferTypeOpInterface.h"
#include "pyxo/interfaces/RegionKind.h"
#include "pyxo/interfaces/RequiresSMInterface.h"
#include "pyxo/interfaces/ShapeInference.h"
#include "pyxo/ir/OpHandle.h"

// Traits that implement interface methods, so that operations needn't write them.

namespace pyxo {

namespace detail {

/// The trait that contains the default `refineReturnTypes`. A class that defines its own `refineReturnTypes`
/// can still call the default as `InferTypeOpInterfaceTrait<ConcreteOp>::refineReturnTypes`.
template <class ConcreteOp>
using InferTypeOpInterfaceTrait = InferTypeOpInterface::Trait<ConcreteOp>;

}  // namespace detail

namespace OpTrait {

// These traits implement ConditionallySpeculatable.

template <class Concrete>
class AlwaysSpeculatableImplTrait : public TraitBase<Concrete, AlwaysSpeculatableImplTrait> {
public:
  Speculatability getSpeculatability() const { return Speculatability::Speculatable; }
};

template <class Concrete>
class RecursivelySpeculatableImplTrait : public TraitBase<Concrete, RecursivelySpeculatableImplTrait> {
public:
  Speculatability getSpeculatability() const { return Speculatability::RecursivelySpeculatable; }
};

/// Implements RegionBranchTerminatorOpInterface: all operands are passed on, wherever control goes.
template <class Concrete>
class ReturnLike : public TraitBase<Concrete, ReturnLike> {
public:
  MutableOperandRange getMutableSuccessorOperands(RegionSuccessor) const {
    return MutableOperandRange(this->getOperation());
  }
};

/// Implements RegionKindInterface.
template <class Concrete>
class HasOnlyGraphRegion : public TraitBase<Concrete, HasOnlyGraphRegion> {
public:
  static RegionKind getRegionKind(unsigned) { return RegionKind::Graph; }
};

/// Adds NVVM::RequiresSMInterface to a class and implements it, so the class doesn't list that interface.
template <unsigned... versions>
struct NVVMRequiresSM {
  template <class Concrete>
  class Impl : public TraitBase<Concrete, NVVMRequiresSM<versions...>::template Impl> {
  public:
    using ModelT = NVVM::detail::RequiresSMInterfaceInterfaceTraits::Model<Concrete>;

    dosk::ArrayRef<unsigned> getRequiredMinSMVersion() const {
      static constexpr unsigned required[] = {versions...};
      return required;
    }
  };
};

// Traits for InferTypeOpInterface and InferShapedTypeOpInterface.

/// For operations whose results are tensors. Makes the result types from the components that the operation
/// infers.
template <class Concrete>
class InferTensorType : public TraitBase<Concrete, InferTensorType> {
public:
  static dosk::LogicalResult inferReturnTypes(PYXOContext *context, std::optional<Location> location,
                                              ValueRange operands, DictionaryAttr attributes,
                                              PropertyRef properties, RegionRange regions,
                                              dosk::SmallVectorImpl<Type> &types) {
    dosk::SmallVector<ShapedTypeComponents, 2> components;
    if (failed(Concrete::inferReturnTypeComponents(context, location, operands, attributes, properties,
                                                   regions, components)))
      return dosk::failure();
    pyxo::detail::inferReturnTensorTypes(components, types);
    return dosk::success();
  }
};

/// For these two traits, the operation's inference function takes an adaptor.
template <class Concrete>
class InferTypeOpAdaptor : public TraitBase<Concrete, InferTypeOpAdaptor> {};
template <class Concrete>
class InferShapedTypeOpAdaptor : public TraitBase<Concrete, InferShapedTypeOpAdaptor> {};

}  // namespace OpTrait

/// Attributes of the operation define the layout of the types inside it.
template <class Concrete>
class HasDefaultDLTIDataLayout : public OpTrait::TraitBase<Concrete, HasDefaultDLTIDataLayout> {
public:
  static dosk::LogicalResult verifyTrait(Operation *op) {
    return impl::verifyHasDefaultDLTIDataLayoutTrait(op);
  }
};

}  // namespace pyxo
