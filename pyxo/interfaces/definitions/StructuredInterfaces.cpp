#include "pyxo/interfaces/definitions/Definitions.h"

void defineStructuredInterfaces(generator::InterfaceSet &interfaces) {
  interfaces
      .op("pyxo::DestinationStyleOpInterface",
          "An operation that is given the values which its results start from, as its inits.")
      .method("MutableOperandRange", "getDpsInitsMutable")
      .verifiedWithRegionsBy("detail::verifyDestinationStyleOpInterface")
      .method("OperandRange", "getDpsInits")
      .byDefault("DestinationStyleOpInterface(self).getDpsInitsMutable()")
      .method("unsigned", "getNumDpsInits")
      .byDefault("DestinationStyleOpInterface(self).getDpsInitsMutable().size()")
      .method("dosk::SmallVector<OpOperand *>", "getDpsInputOperands")
      .says("All operands that are no inits, in order.")
      .byDefaultCalls()
      .method("unsigned", "getNumDpsInputs")
      .byDefault("self->getNumOperands() - DestinationStyleOpInterface(self).getNumDpsInits()")
      .method("bool", "isDpsInit", {{"OpOperand *", "operand"}})
      .byDefaultCalls()
      .method("bool", "isDpsInput", {{"OpOperand *", "operand"}})
      .byDefault("!DestinationStyleOpInterface(self).isDpsInit(operand)")
      .method("OpResult", "getTiedOpResult", {{"OpOperand *", "init"}})
      .says("The result that starts from an init; null when there is none of that number.")
      .byDefaultCalls();

  interfaces
      .op("pyxo::IndexingMapOpInterface",
          "An operation that loops over its operands and says by a map for each one which element a step "
          "looks at.")
      .include("pyxo/ir/AffineMap.h")
      .method("ArrayAttr", "getIndexingMaps")
      .says(
          "Null when the operation has none. Where a map is missing or unfit, the answers below are empty or "
          "null.")
      .method("dosk::SmallVector<AffineMap, 4>", "getIndexingMapsArray")
      .says("The maps in the order of the operands.")
      .byDefaultCalls()
      .method("AffineMap", "getMatchingIndexingMap", {{"OpOperand *", "operand"}})
      .byDefaultCalls()
      .method("AffineMap", "getLoopsToShapesMap")
      .says("From the counters of the loops to all sizes of all operands.")
      .byDefaultCalls()
      .method("AffineMap", "getShapesToLoopsMap")
      .byDefaultCalls()
      .method("dosk::ArrayRef<int64_t>", "getStaticOperandShape", {{"OpOperand *", "operand"}})
      .says("The sizes of an operand of a shaped type that is no vector; else none.")
      .byDefaultCalls()
      .method("dosk::SmallVector<int64_t, 4>", "getStaticLoopRanges")
      .says("How often each loop runs.")
      .byDefaultCalls();

  interfaces
      .op("pyxo::linalg::LinalgOp", "A loop nest over operands, with the work of one step as its region.")
      .base("pyxo::DestinationStyleOpInterface")
      .base("pyxo::IndexingMapOpInterface")
      .include("pyxo/interfaces/RegionBuilder.h")
      .include("pyxo/interfaces/IteratorType.h")
      .forward("class ImplicitLocOpBuilder")
      .method("dosk::SmallVector<utils::IteratorType>", "getIteratorTypesArray")
      .method("RegionBuilder", "getRegionBuilder")
      .says("Fills the block of a new operation.")
      .method("std::string", "getLibraryCallName")
      .says("The library function that does the same; may be empty.")
      .method("bool", "hasIndexSemantics")
      .says("Whether the region looks at the counters of the loops.")
      .method("bool", "canOpOperandsBeDropped", {{"dosk::ArrayRef<OpOperand *>", "operands"}})
      .says("Whether the loops are still known without these operands.")
      .byDefaultCalls("detail::canOpOperandsBeDroppedImpl")
      .method("bool", "hasDynamicIndexingMaps")
      .byDefault("false")
      .method("dosk::LogicalResult", "verifyIndexingMapRequiredAttributes")
      .byDefault("dosk::success()")
      .method("bool", "hasUserDefinedMaps")
      .byDefault("false")
      .verifiedWithRegionsBy("detail::verifyStructuredOpInterface")
      .method("unsigned", "getNumLoops")
      .byDefault("static_cast<unsigned>(LinalgOp(self).getIteratorTypesArray().size())")
      .method("unsigned", "getNumParallelLoops")
      .byDefaultCalls()
      .method("unsigned", "getNumReductionLoops")
      .byDefaultCalls()
      .method("void", "getParallelDims", {{"dosk::SmallVectorImpl<unsigned> &", "positions"}})
      .says("Appends the positions of the parallel loops.")
      .byDefaultCalls()
      .method("void", "getReductionDims", {{"dosk::SmallVectorImpl<unsigned> &", "positions"}})
      .byDefaultCalls()
      .method("bool", "isAllParallelLoops")
      .byDefault("LinalgOp(self).getNumParallelLoops() == LinalgOp(self).getNumLoops()")
      .method("bool", "hasSingleReductionLoop")
      .says("Whether its only loop is a reduction.")
      .byDefault("LinalgOp(self).getNumLoops() == 1 && LinalgOp(self).getNumReductionLoops() == 1")
      .method("Block *", "getBlock")
      .says("The block of the region, or null.")
      .byDefaultCalls()
      .method("dosk::ArrayRef<BlockArgument>", "getRegionInputArgs")
      .byDefaultCalls()
      .method("dosk::ArrayRef<BlockArgument>", "getRegionOutputArgs")
      .byDefaultCalls()
      .method("BlockArgument", "getMatchingBlockArgument", {{"OpOperand *", "operand"}})
      .says("What a step sees of the operand; null when the block has no such argument.")
      .byDefaultCalls()
      .method("OpOperand *", "getMatchingOpOperand", {{"BlockArgument", "argument"}})
      .byDefaultCalls()
      .method("OpOperand *", "getMatchingYieldValue", {{"OpOperand *", "init"}})
      .says("The operand of the terminator that becomes the next value of an init, or null.")
      .byDefaultCalls()
      .method("AffineMap", "getIndexingMapMatchingResult", {{"OpResult", "result"}})
      .byDefaultCalls()
      .method("dosk::SmallVector<OpOperand *>", "getOpOperandsMatchingBBargs")
      .byDefaultCalls()
      .method("bool", "payloadUsesValueFromOperand", {{"OpOperand *", "operand"}})
      .byDefaultCalls()
      .method("bool", "isInitTensor", {{"OpOperand *", "operand"}})
      .says("Whether the operand is an init whose value is looked at.")
      .byDefaultCalls()
      .method("bool", "isSingleInputOutput")
      .byDefault("LinalgOp(self).getNumDpsInputs() == 1 && LinalgOp(self).getNumDpsInits() == 1")
      .method("dosk::ArrayRef<int64_t>", "getShape", {{"OpOperand *", "operand"}})
      .byDefault("LinalgOp(self).getStaticOperandShape(operand)")
      .method("int64_t", "getRank", {{"OpOperand *", "operand"}})
      .byDefault("static_cast<int64_t>(LinalgOp(self).getShape(operand).size())")
      .method("bool", "hasDynamicShape")
      .byDefaultCalls()
      .method("dosk::FailureOr<std::pair<Value, unsigned>>", "mapIterationSpaceDimToOperandDim",
              {{"unsigned", "loop"}})
      .says("The first operand with a dimension that counts along with a loop, and that dimension.")
      .byDefaultCalls()
      .method("void", "mapIterationSpaceDimToAllOperandDims",
              {{"unsigned", "loop"}, {"dosk::SmallVectorImpl<std::pair<Value, unsigned>> &", "dimensions"}})
      .byDefaultCalls()
      .method("bool", "hasOnlyProjectedPermutations")
      .byDefaultCalls();

  interfaces.op("pyxo::linalg::ConvolutionOpInterface", "A convolution of an image with a filter.")
      .method("Value", "image")
      .byDefault("self->getOperand(0)")
      .method("Value", "filter")
      .byDefault("self->getOperand(1)")
      .verifiedBy("detail::verifyConvolutionInterface");

  interfaces.op("pyxo::linalg::FillOpInterface", "Fills an output with copies of one value.")
      .method("Value", "value")
      .byDefault("self->getOperand(0)")
      .method("Value", "output")
      .byDefault("self->getOperand(1)")
      .method("Value", "result")
      .says("Null for an operation without results.")
      .byDefault("self->getResult(0)")
      .verifiedBy("detail::verifyFillInterface");

  interfaces.op("pyxo::TilingInterface", "An operation that can do its work piece by piece.")
      .include("pyxo/interfaces/Tiling.h")
      .method("dosk::SmallVector<utils::IteratorType>", "getLoopIteratorTypes")
      .method("dosk::SmallVector<Range>", "getIterationDomain", {{"OpBuilder &", "builder"}})
      .method("dosk::FailureOr<TilingResult>", "getTiledImplementation",
              {{"OpBuilder &", "builder"},
               {"dosk::ArrayRef<OpFoldResult>", "offsets"},
               {"dosk::ArrayRef<OpFoldResult>", "sizes"}})
      .says("Builds the operations for one piece.")
      .method("dosk::LogicalResult", "getResultTilePosition",
              {{"OpBuilder &", "builder"},
               {"unsigned", "resultNumber"},
               {"dosk::ArrayRef<OpFoldResult>", "offsets"},
               {"dosk::ArrayRef<OpFoldResult>", "sizes"},
               {"dosk::SmallVector<OpFoldResult, 6> &", "resultOffsets"},
               {"dosk::SmallVector<OpFoldResult, 6> &", "resultSizes"}})
      .says("Which part of a result a piece gives.")
      .method("dosk::FailureOr<TilingResult>", "generateResultTileValue",
              {{"OpBuilder &", "builder"},
               {"unsigned", "resultNumber"},
               {"dosk::ArrayRef<OpFoldResult>", "offsets"},
               {"dosk::ArrayRef<OpFoldResult>", "sizes"}})
      .byDefault("dosk::failure()")
      .method("dosk::FailureOr<TilingResult>", "getTiledImplementationFromOperandTiles",
              {{"OpBuilder &", "builder"},
               {"dosk::ArrayRef<unsigned>", "operandNumbers"},
               {"dosk::ArrayRef<dosk::SmallVector<OpFoldResult>>", "offsets"},
               {"dosk::ArrayRef<dosk::SmallVector<OpFoldResult>>", "sizes"}})
      .byDefault("dosk::failure()")
      .method("dosk::LogicalResult", "getIterationDomainTileFromOperandTiles",
              {{"OpBuilder &", "builder"},
               {"dosk::ArrayRef<unsigned>", "operandNumbers"},
               {"dosk::ArrayRef<dosk::SmallVector<OpFoldResult>>", "offsets"},
               {"dosk::ArrayRef<dosk::SmallVector<OpFoldResult>>", "sizes"},
               {"dosk::SmallVectorImpl<OpFoldResult> &", "domainOffsets"},
               {"dosk::SmallVectorImpl<OpFoldResult> &", "domainSizes"}})
      .byDefault("dosk::failure()")
      .method("dosk::LogicalResult", "getIterationDomainTileFromResultTile",
              {{"OpBuilder &", "builder"},
               {"unsigned", "resultNumber"},
               {"dosk::ArrayRef<OpFoldResult>", "offsets"},
               {"dosk::ArrayRef<OpFoldResult>", "sizes"},
               {"dosk::SmallVectorImpl<OpFoldResult> &", "domainOffsets"},
               {"dosk::SmallVectorImpl<OpFoldResult> &", "domainSizes"}})
      .byDefault("dosk::failure()")
      .method("dosk::LogicalResult", "generateScalarImplementation",
              {{"OpBuilder &", "builder"}, {"Location", "location"}, {"ValueRange", "counters"}})
      .byDefault("dosk::failure()")
      .method("bool", "isOpFusableWithConsumerSlice",
              {{"unsigned", "resultNumber"},
               {"dosk::ArrayRef<OpFoldResult>", "offsets"},
               {"dosk::ArrayRef<OpFoldResult>", "sizes"}})
      .byDefault("false")
      .method("bool", "isOpFusableWithProducerSlices",
              {{"dosk::ArrayRef<unsigned>", "operandNumbers"},
               {"dosk::ArrayRef<dosk::SmallVector<OpFoldResult>>", "offsets"},
               {"dosk::ArrayRef<dosk::SmallVector<OpFoldResult>>", "sizes"}})
      .byDefault("false");
}
