/*
 * Registers the interfaces that describe control flow between blocks, between regions and around
 * loops. The region interfaces work in pairs: the parent operation says where control can go and
 * which values receive data, and its terminators say which operands they pass on. Many defaults
 * stand for "nothing is passed" or "not known", so an operation that passes values has to override
 * the matching methods together. The checks for region operations and loops are registered with
 * `verifiedWithRegionsBy`, the one for plain branches with `verifiedBy`.
 */
#include "pyxo/interfaces/definitions/Definitions.h"

void defineControlFlowInterfaces(generator::InterfaceSet &interfaces) {
  // A null successor means that the choice isn't known, so callers must then treat each successor
  // as possible. By default types are compatible only if they are equal: an i32 operand can't be
  // passed to an i64 argument unless the operation overrides `areTypesCompatible`.
  interfaces
      .op("pyxo::BranchOpInterface", "A terminator that branches to other blocks and passes values to them.")
      .include("pyxo/interfaces/ControlFlow.h")
      .method("SuccessorOperands", "getSuccessorOperands", {{"unsigned", "index"}})
      .method("std::optional<BlockArgument>", "getSuccessorBlockArgument", {{"unsigned", "operandIndex"}})
      .says("The block argument that receives an operand, or nothing.")
      .byDefaultCalls("detail::findSuccessorBlockArgument")
      .method("Block *", "getSuccessorForOperands", {{"dosk::ArrayRef<Attribute>", "constants"}})
      .says("The successor that is taken if the operands have these constant values. Null if it isn't known.")
      .byDefault("nullptr")
      .method("bool", "areTypesCompatible", {{"Type", "operand"}, {"Type", "argument"}})
      .byDefault("operand == argument")
      .verifiedBy("detail::verifyBranchOpInterface");

  // `take_back(0)` gives an empty range, which matches the empty default of `getSuccessorInputs`;
  // an operation that gives a successor one input must also pass one operand to it. The default of
  // `getEntrySuccessorRegions` ignores the constants and lists all that can follow the parent
  // point, which is correct but less precise. The default bounds append one unknown entry for each
  // region, so an operation with two regions adds two. `getSuccessorRegions` has two overloads:
  // one starts at a single branch point, the other gathers the successors for a whole region.
  interfaces
      .op("pyxo::RegionBranchOpInterface", "An operation that says how control moves between its regions.")
      .include("pyxo/interfaces/ControlFlow.h")
      .method("OperandRange", "getEntrySuccessorOperands", {{"RegionSuccessor", "successor"}})
      .says("The operands that are passed when control first enters a successor.")
      .byDefault("self->getOperands().take_back(0)")
      .method("void", "getEntrySuccessorRegions",
              {{"dosk::ArrayRef<Attribute>", "constants"},
               {"dosk::SmallVectorImpl<RegionSuccessor> &", "successors"}})
      .says("The possible first successors if the operands have these constant values.")
      .byDefault("RegionBranchOpInterface(self).getSuccessorRegions(RegionBranchPoint::parent(), successors)")
      .method("void", "getSuccessorRegions",
              {{"RegionBranchPoint", "point"}, {"dosk::SmallVectorImpl<RegionSuccessor> &", "successors"}})
      .method("void", "getSuccessorRegions",
              {{"Region &", "region"}, {"dosk::SmallVectorImpl<RegionSuccessor> &", "successors"}})
      .says("The successors of all terminators of the region.")
      .byDefaultCalls("detail::appendSuccessorsOfRegion")
      .method("ValueRange", "getSuccessorInputs", {{"RegionSuccessor", "successor"}})
      .says("The results or block arguments that receive the passed values.")
      .byDefault("{}")
      .method(
          "void", "getPredecessors",
          {{"RegionSuccessor", "successor"}, {"dosk::SmallVectorImpl<RegionBranchPoint> &", "predecessors"}})
      .byDefaultCalls("detail::appendRegionPredecessors")
      .method(
          "void", "getPredecessorValues",
          {{"RegionSuccessor", "successor"}, {"int", "index"}, {"dosk::SmallVectorImpl<Value> &", "values"}})
      .says("All values that the input with this index can receive.")
      .byDefaultCalls("detail::appendRegionPredecessorValues")
      .method("void", "getRegionInvocationBounds",
              {{"dosk::ArrayRef<Attribute>", "constants"},
               {"dosk::SmallVectorImpl<InvocationBounds> &", "bounds"}})
      .byDefault("bounds.append(self->getNumRegions(), InvocationBounds::getUnknown())")
      .method("bool", "areTypesCompatible", {{"Type", "value"}, {"Type", "input"}})
      .byDefault("value == input")
      .method("dosk::SmallVector<RegionBranchPoint, 4>", "getAllRegionBranchPoints")
      .says("The operation itself, then the terminators that branch between its regions, in their order.")
      .byDefaultCalls()
      .method("OperandRange", "getSuccessorOperands",
              {{"RegionBranchPoint", "point"}, {"RegionSuccessor", "successor"}})
      .says("The values that are passed from one point to a successor.")
      .byDefaultCalls()
      .verifiedWithRegionsBy("detail::verifyRegionBranchOpInterface");

  // The operand range is mutable so that a caller can change which values are passed on. It must
  // fit what the parent's `getSuccessorInputs` gives for the same successor, in number and in
  // order. Only the successor list has a default, so each terminator must name its own operands.
  interfaces
      .op("pyxo::RegionBranchTerminatorOpInterface",
          "A terminator that continues in its parent or in another of its regions.")
      .include("pyxo/interfaces/ControlFlow.h")
      .method("MutableOperandRange", "getMutableSuccessorOperands", {{"RegionSuccessor", "successor"}})
      .method("void", "getSuccessorRegions",
              {{"dosk::ArrayRef<Attribute>", "constants"},
               {"dosk::SmallVectorImpl<RegionSuccessor> &", "successors"}})
      .byDefaultCalls("detail::appendSuccessorsOfTerminator");

  // The defaults describe a loop without loop-carried values and with unknown bounds.
  // `getInitsMutable` starts behind the last operand with length 0, so for three operands it is
  // the empty range at index 3. `std::nullopt` means "not known", which differs from an empty
  // list.  `moveOutOfLoop` puts the operation directly before the loop: moving a and then b gives
  // a, b, loop, so callers must move definitions before their users. The setters and the methods
  // that replace the loop fail by default, so their results must be checked.
  interfaces.op("pyxo::LoopLikeOpInterface", "A loop: an operation that can run its regions several times.")
      .forward("class RewriterBase")
      .include("dosk/APInt.h")
      .method("bool", "isDefinedOutsideOfLoop", {{"Value", "value"}})
      .byDefaultCalls("detail::isDefinedOutsideOfLoop")
      .method("dosk::SmallVector<Region *>", "getLoopRegions")
      .method("void", "moveOutOfLoop", {{"Operation *", "inner"}})
      .byDefault("inner->moveBefore(self)")
      .method("dosk::LogicalResult", "promoteIfSingleIteration", {{"RewriterBase &", "rewriter"}})
      .says("Replaces a loop that runs exactly once by its body.")
      .byDefault("dosk::failure()")
      .method("std::optional<dosk::SmallVector<Value>>", "getLoopInductionVars")
      .byDefault("std::nullopt")
      .method("std::optional<dosk::SmallVector<OpFoldResult>>", "getLoopLowerBounds")
      .byDefault("std::nullopt")
      .method("std::optional<dosk::SmallVector<OpFoldResult>>", "getLoopSteps")
      .byDefault("std::nullopt")
      .method("std::optional<dosk::SmallVector<OpFoldResult>>", "getLoopUpperBounds")
      .byDefault("std::nullopt")
      .method("MutableOperandRange", "getInitsMutable")
      .says("The initial values of the loop-carried values.")
      .byDefault("MutableOperandRange(self, self->getNumOperands(), 0)")
      .method("dosk::ArrayRef<BlockArgument>", "getRegionIterArgs")
      .says("The block arguments that hold the loop-carried values.")
      .byDefault("{}")
      .method("std::optional<MutableOperandRange>", "getYieldedValuesMutable")
      .says("The values that an iteration passes to the next one.")
      .byDefault("std::nullopt")
      .method("std::optional<ResultRange>", "getLoopResults")
      .byDefault("std::nullopt")
      .method("dosk::FailureOr<LoopLikeOpInterface>", "replaceWithAdditionalYields",
              {{"RewriterBase &", "rewriter"},
               {"ValueRange", "newInits"},
               {"bool", "replaceInitUsesInLoop"},
               {"dosk::function_ref<dosk::SmallVector<Value>(OpBuilder &, Location, "
                "dosk::ArrayRef<BlockArgument>)>",
                "makeYieldedValues"}})
      .says("Replaces the loop by one with more loop-carried values.")
      .byDefault("dosk::failure()")
      .method("std::optional<dosk::APInt>", "getStaticTripCount")
      .byDefault("std::nullopt")
      .method("bool", "isValidInductionVarType", {{"Type", "type"}})
      .byDefault("type.isIndex()")
      .method("dosk::LogicalResult", "setLoopLowerBounds", {{"dosk::ArrayRef<OpFoldResult>", "bounds"}})
      .byDefault("dosk::failure()")
      .method("dosk::LogicalResult", "setLoopUpperBounds", {{"dosk::ArrayRef<OpFoldResult>", "bounds"}})
      .byDefault("dosk::failure()")
      .method("dosk::LogicalResult", "setLoopSteps", {{"dosk::ArrayRef<OpFoldResult>", "steps"}})
      .byDefault("dosk::failure()")
      .verifiedWithRegionsBy("detail::verifyLoopLikeOpInterface");
}
