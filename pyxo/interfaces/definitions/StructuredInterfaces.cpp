#include "pyxo/interfaces/definitions/Definitions.h"

void defineStructuredInterfaces(generator::InterfaceSet &interfaces) {
  interfaces
      .op("pyxo::DestinationStyleOpInterface",
          "An operation that is given the values which its results start from, as its inits.")
      .method("MutableOperandRange", "getDpsInitsMutable")
      .verifiedWithRegionsBy("detail::verifyDestinationStyleOpInterface")
      .members(R"(OperandRange getDpsInits() const { return getDpsInitsMutable(); }
unsigned getNumDpsInits() const { return getDpsInitsMutable().size(); }
/// All operands that are no inits, in order.
dosk::SmallVector<OpOperand *> getDpsInputOperands() const;
unsigned getNumDpsInputs() const { return getOperation()->getNumOperands() - getNumDpsInits(); }
bool isDpsInit(OpOperand *operand) const;
bool isDpsInput(OpOperand *operand) const { return !isDpsInit(operand); }
/// The result that starts from an init; null when there is none of that number.
OpResult getTiedOpResult(OpOperand *init) const;)");

  interfaces
      .op("pyxo::IndexingMapOpInterface",
          "An operation that loops over its operands and says by a map for each one which element a step "
          "looks at.")
      .include("pyxo/ir/AffineMap.h")
      .method("ArrayAttr", "getIndexingMaps")
      .says("Null when the operation has none.")
      .members(R"(// Where a map is missing or unfit, the answers are empty or null.

/// The maps in the order of the operands.
dosk::SmallVector<AffineMap, 4> getIndexingMapsArray() const;
AffineMap getMatchingIndexingMap(OpOperand *operand) const;
/// From the counters of the loops to all sizes of all operands.
AffineMap getLoopsToShapesMap() const;
AffineMap getShapesToLoopsMap() const;
/// The sizes of an operand of a shaped type that is no vector; else none.
dosk::ArrayRef<int64_t> getStaticOperandShape(OpOperand *operand) const;
/// How often each loop runs.
dosk::SmallVector<int64_t, 4> getStaticLoopRanges() const;)");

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
      .members(R"(unsigned getNumLoops() const;
unsigned getNumParallelLoops() const;
unsigned getNumReductionLoops() const;
/// Appends the positions of the parallel loops.
void getParallelDims(dosk::SmallVectorImpl<unsigned> &positions) const;
void getReductionDims(dosk::SmallVectorImpl<unsigned> &positions) const;
bool isAllParallelLoops() const { return getNumParallelLoops() == getNumLoops(); }
/// Whether its only loop is a reduction.
bool hasSingleReductionLoop() const { return getNumLoops() == 1 && getNumReductionLoops() == 1; }

/// The block of the region, or null.
Block *getBlock() const;
dosk::ArrayRef<BlockArgument> getRegionInputArgs() const;
dosk::ArrayRef<BlockArgument> getRegionOutputArgs() const;
/// What a step sees of the operand; null when the block has no such argument.
BlockArgument getMatchingBlockArgument(OpOperand *operand) const;
OpOperand *getMatchingOpOperand(BlockArgument argument) const;
/// The operand of the terminator that becomes the next value of an init, or null.
OpOperand *getMatchingYieldValue(OpOperand *init) const;
AffineMap getIndexingMapMatchingResult(OpResult result) const;
dosk::SmallVector<OpOperand *> getOpOperandsMatchingBBargs() const;
bool payloadUsesValueFromOperand(OpOperand *operand) const;
/// Whether the operand is an init whose value is looked at.
bool isInitTensor(OpOperand *operand) const;
bool isSingleInputOutput() const { return getNumDpsInputs() == 1 && getNumDpsInits() == 1; }
unsigned getNumDpsInits() const { return getDpsInitsMutable().size(); }
unsigned getNumDpsInputs() const { return getOperation()->getNumOperands() - getNumDpsInits(); }

dosk::ArrayRef<int64_t> getShape(OpOperand *operand) const;
int64_t getRank(OpOperand *operand) const { return static_cast<int64_t>(getShape(operand).size()); }
bool hasDynamicShape() const;
/// The first operand with a dimension that counts along with a loop, and that dimension.
dosk::FailureOr<std::pair<Value, unsigned>> mapIterationSpaceDimToOperandDim(unsigned loop) const;
void mapIterationSpaceDimToAllOperandDims(unsigned loop,
                                          dosk::SmallVectorImpl<std::pair<Value, unsigned>> &dimensions) const;
bool hasOnlyProjectedPermutations() const;)");

  interfaces.op("pyxo::linalg::ConvolutionOpInterface", "A convolution of an image with a filter.")
      .method("Value", "image")
      .byDefault("self->getNumOperands() > 0 ? self->getOperand(0) : Value()")
      .method("Value", "filter")
      .byDefault("self->getNumOperands() > 1 ? self->getOperand(1) : Value()")
      .verifiedBy("detail::verifyConvolutionInterface");

  interfaces.op("pyxo::linalg::FillOpInterface", "Fills an output with copies of one value.")
      .method("Value", "value")
      .byDefault("self->getNumOperands() > 0 ? self->getOperand(0) : Value()")
      .method("Value", "output")
      .byDefault("self->getNumOperands() > 1 ? self->getOperand(1) : Value()")
      .method("Value", "result")
      .says("Null for an operation without results.")
      .byDefault("self->getNumResults() == 0 ? Value() : Value(self->getResult(0))")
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
