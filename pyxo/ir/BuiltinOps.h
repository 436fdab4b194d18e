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

/// Contains functions or any other operations. Everything that is read from one file is in a module.
class PYXO_EXPORT ModuleOp
    : public Op<ModuleOp, OpTrait::OneRegion, OpTrait::ZeroResults, OpTrait::ZeroSuccessors,
                OpTrait::ZeroOperands, OpTrait::NoTerminator, OpTrait::SingleBlock,
                OpTrait::IsIsolatedFromAbove, OpTrait::SymbolTable, RegionKindInterface::Trait,
                OpTrait::HasOnlyGraphRegion> {
public:
  using Op::Op;
  static constexpr dosk::StringRef getOperationName() { return "builtin.module"; }

  /// Creates the module with an empty block.
  static void build(OpBuilder &builder, OperationState &state);
  static ModuleOp create(Location location);

  /// The custom form: `builtin.module attributes {...} {...}`. Without attributes, only the region follows.
  static dosk::ParseResult parse(OpAsmParser &parser, OperationState &state);
  void print(OpAsmPrinter &printer);
};

/// A temporary cast between any types. It is used where a conversion is still missing, until a later pass
/// replaces it by real operations or folds it.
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
  /// The values that can be used in place of a new cast of `values` to `types`; empty if a cast is needed. If
  /// `values` already have these types, returns them. If they are all results of an earlier cast, in order,
  /// and its inputs have these types, returns the inputs.
  static dosk::SmallVector<Value, 2> findOriginals(ValueRange values, TypeRange types);
  /// No effects, so that a cast whose results are unused can be erased.
  void getEffects(dosk::SmallVectorImpl<MemoryEffects::EffectInstance> &) {}
};

}  // namespace pyxo
