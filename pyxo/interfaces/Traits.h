#pragma once

#include "pyxo/interfaces/ControlFlow.h"
#include "pyxo/interfaces/DataLayoutDefaults.h"
#include "pyxo/interfaces/EarlyExecution.h"
#include "pyxo/interfaces/InferTypeOpInterface.h"
#include "pyxo/interfaces/RegionKind.h"
#include "pyxo/interfaces/RequiresSMInterface.h"
#include "pyxo/interfaces/ShapeInference.h"
#include "pyxo/ir/OpHandle.h"

// Traits that stand beside an interface: they supply methods which an operation would else write itself.

namespace pyxo {

namespace detail {

/// Has the usual refinement of result types, for classes whose own one begins or ends with it.
template <class ConcreteOp>
using InferTypeOpInterfaceTrait = InferTypeOpInterface::Trait<ConcreteOp>;

}  // namespace detail

namespace OpTrait {

// For ConditionallySpeculatable.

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

/// For RegionBranchTerminatorOpInterface: all operands go along, wherever control goes.
template <class Concrete>
class ReturnLike : public TraitBase<Concrete, ReturnLike> {
public:
  MutableOperandRange getMutableSuccessorOperands(RegionSuccessor) const {
    return MutableOperandRange(this->getOperation());
  }
};

/// For RegionKindInterface.
template <class Concrete>
class HasOnlyGraphRegion : public TraitBase<Concrete, HasOnlyGraphRegion> {
public:
  static RegionKind getRegionKind(unsigned) { return RegionKind::Graph; }
};

/// Brings NVVM::RequiresSMInterface by itself, so the trait of that interface is not in the list.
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

// For InferTypeOpInterface and InferShapedTypeOpInterface.

/// Result types are tensors made of the components that the operation infers.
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

/// The operation infers its types from an adaptor.
template <class Concrete>
class InferTypeOpAdaptor : public TraitBase<Concrete, InferTypeOpAdaptor> {};
template <class Concrete>
class InferShapedTypeOpAdaptor : public TraitBase<Concrete, InferShapedTypeOpAdaptor> {};

}  // namespace OpTrait

/// Attributes attached to the operation say what the layout of types is inside it.
template <class Concrete>
class HasDefaultDLTIDataLayout : public OpTrait::TraitBase<Concrete, HasDefaultDLTIDataLayout> {
public:
  static dosk::LogicalResult verifyTrait(Operation *op) {
    return impl::verifyHasDefaultDLTIDataLayoutTrait(op);
  }
};

}  // namespace pyxo
