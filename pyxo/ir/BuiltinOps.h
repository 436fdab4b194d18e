#pragma once

#include "pyxo/interfaces/MemoryEffectOpInterface.h"
#include "pyxo/interfaces/RegionKindInterface.h"
#include "pyxo/interfaces/Traits.h"
#include "pyxo/ir/SymbolTable.h"
#include "pyxo/ir/Traits.h"

// The operations that every program may use.

namespace pyxo {

class ModuleOp;
class UnrealizedConversionCastOp;

}  // namespace pyxo

PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::ModuleOp)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::UnrealizedConversionCastOp)

namespace pyxo {

/// Holds functions, or any other operations. It stands around everything that was read from one file.
class PYXO_EXPORT ModuleOp
    : public Op<ModuleOp, OpTrait::OneRegion, OpTrait::ZeroResults, OpTrait::ZeroSuccessors,
                OpTrait::ZeroOperands, OpTrait::NoTerminator, OpTrait::SingleBlock,
                OpTrait::IsIsolatedFromAbove, OpTrait::SymbolTable, RegionKindInterface::Trait,
                OpTrait::HasOnlyGraphRegion> {
public:
  using Op::Op;
  static constexpr dosk::StringRef getOperationName() { return "builtin.module"; }

  /// With an empty block.
  static void build(OpBuilder &builder, OperationState &state);
  static ModuleOp create(Location location);

  /// `builtin.module attributes {...} {...}`, without attributes only the region.
  static dosk::ParseResult parse(OpAsmParser &parser, OperationState &state);
  void print(OpAsmPrinter &printer);
};

/// Stands where values of some types are wanted and those of others are there, until somebody knows how to
/// convert them.
class PYXO_EXPORT UnrealizedConversionCastOp
    : public Op<UnrealizedConversionCastOp, OpTrait::ZeroRegions, OpTrait::VariadicResults,
                OpTrait::ZeroSuccessors, OpTrait::VariadicOperands, OpTrait::TokenProducerTrait,
                OpTrait::TokenConsumerTrait, MemoryEffectOpInterface::Trait> {
public:
  using Op::Op;
  static constexpr dosk::StringRef getOperationName() { return "builtin.unrealized_conversion_cast"; }

  static void build(OpBuilder &builder, OperationState &state, TypeRange types, ValueRange inputs,
                    dosk::ArrayRef<NamedAttribute> attributes = {});
  static UnrealizedConversionCastOp create(OpBuilder &builder, Location location, TypeRange types,
                                           ValueRange inputs) {
    return builder.create<UnrealizedConversionCastOp>(location, types, inputs);
  }

  OperandRange getInputs() const { return getOperation()->getOperands(); }
  ResultRange getOutputs() const { return getOperation()->getResults(); }
  struct FoldAdaptor {
    FoldAdaptor(dosk::ArrayRef<Attribute>, UnrealizedConversionCastOp) {}
  };
  dosk::LogicalResult fold(FoldAdaptor, dosk::SmallVectorImpl<OpFoldResult> &results);
  /// What a cast of the values to these types would be, if it needs no cast: the values themselves, or those
  /// that another cast has made them of. The types must match in order, and all results of that cast must be
  /// there. Empty if it does need a cast.
  static dosk::SmallVector<Value, 2> findOriginals(ValueRange values, TypeRange types);
  /// None, so that a cast whose results nobody uses can go.
  void getEffects(dosk::SmallVectorImpl<MemoryEffects::EffectInstance> &) {}
};

}  // namespace pyxo
