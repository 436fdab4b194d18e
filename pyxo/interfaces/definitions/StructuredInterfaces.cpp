/*
 * Describes operation interfaces for a generator as chains of calls on one shared set. Names,
 * signatures and default bodies are given as strings of C++, so compiling these chains doesn't
 * check that text. The position in a chain matters: `says`, `byDefault` and `byDefaultCalls` come
 * after the `method` they describe, while `base`, `include` and the verifier calls concern the
 * interface as a whole. A method without a default is what an operation has to provide, and the
 * defaults are built on those methods. The linalg interface combines the first two interfaces, for
 * inits and for indexing maps, with loop kinds and a body.
 */
#include "pyxo/interfaces/definitions/Definitions.h"

// Adds its descriptions to the caller's set and returns nothing. In the default bodies, `self`
// stands for the operation. Where a default needs another interface method, it wraps `self` in the
// interface first, as in `LinalgOp(self).getNumLoops()`, while plain operation members such as
// `getNumOperands` are called on `self` directly. Renaming a method here therefore also means
// changing the default strings that call it.
void defineStructuredInterfaces(generator::InterfaceSet &interfaces) {
  // An operation has to provide `getDpsInitsMutable` alone; the other methods have defaults that
  // lead back to it. The number of inputs is what remains after the inits: with 3 operands and 1
  // init, `getNumDpsInputs` gives 3 - 1 = 2. `isDpsInput` is the plain negation of `isDpsInit`, so
  // an operand is an input whenever it isn't recognized as an init, and both answers change
  // together if an operation replaces `isDpsInit`.
  interfaces
      .op("pyxo::DestinationStyleOpInterface",
          "An operation that writes its results into given operands, its inits.")
      .method("MutableOperandRange", "getDpsInitsMutable")
      .verifiedWithRegionsBy("detail::verifyDestinationStyleOpInterface")
      .method("OperandRange", "getDpsInits")
      .byDefault("DestinationStyleOpInterface(self).getDpsInitsMutable()")
      .method("unsigned", "getNumDpsInits")
      .byDefault("DestinationStyleOpInterface(self).getDpsInitsMutable().size()")
      .method("dosk::SmallVector<OpOperand *>", "getDpsInputOperands")
      .says("All operands that are not inits, in order.")
      .byDefaultCalls()
      .method("unsigned", "getNumDpsInputs")
      .byDefault("self->getNumOperands() - DestinationStyleOpInterface(self).getNumDpsInits()")
      .method("bool", "isDpsInit", {{"OpOperand *", "operand"}})
      .byDefaultCalls()
      .method("bool", "isDpsInput", {{"OpOperand *", "operand"}})
      .byDefault("!DestinationStyleOpInterface(self).isDpsInit(operand)")
      .method("OpResult", "getTiedOpResult", {{"OpOperand *", "init"}})
      .says("The result that belongs to an init. Null if there is none.")
      .byDefaultCalls();

  // An operation provides `getIndexingMaps`, and the rest has defaults. Take a matrix product with
  // the maps (d0, d1, d2) -> (d0, d2), (d2, d1) and (d0, d1). One after the other they give the
  // results d0, d2, d2, d1, d0, d1. For operands of 4x8, 8x16 and 4x16 the sizes in that order are
  // 4, 8, 8, 16, 4, 16. The opposite map picks positions 0, 3 and 1 for d0, d1 and d2, so the
  // loops run 4, 16 and 8 times. Callers have to expect null maps and empty lists.
  interfaces
      .op("pyxo::IndexingMapOpInterface",
          "An operation that loops over its operands. A map for each operand gives the element that an "
          "iteration uses.")
      .include("pyxo/ir/AffineMap.h")
      .method("ArrayAttr", "getIndexingMaps")
      .says(
          "Null without maps. If a map is missing or invalid, the next methods return null or an empty list.")
      .method("dosk::SmallVector<AffineMap, 4>", "getIndexingMapsArray")
      .says("The maps in the order of the operands.")
      .byDefaultCalls()
      .method("AffineMap", "getMatchingIndexingMap", {{"OpOperand *", "operand"}})
      .byDefaultCalls()
      .method("AffineMap", "getLoopsToShapesMap")
      .says("Maps the loop counters to the indices of all operands, one after the other.")
      .byDefaultCalls()
      .method("AffineMap", "getShapesToLoopsMap")
      .byDefaultCalls()
      .method("dosk::ArrayRef<int64_t>", "getStaticOperandShape", {{"OpOperand *", "operand"}})
      .says("The sizes of a tensor or memref operand. Empty for other types.")
      .byDefaultCalls()
      .method("dosk::SmallVector<int64_t, 4>", "getStaticLoopRanges")
      .says("The number of iterations of each loop.")
      .byDefaultCalls();

  // Besides what the two bases ask for, an operation provides the iterator types, the region
  // builder, the library name and `hasIndexSemantics`. The iterator types define the loops: for
  // parallel, parallel, reduction, `getNumLoops` is 3 and `getNumParallelLoops` is 2, so neither
  // `isAllParallelLoops` nor `hasSingleReductionLoop` holds. `getRank` counts the entries of
  // `getShape`, which is empty for operands that are neither tensor nor memref; a scalar thus has
  // rank 0, like a tensor without dimensions. `isInitTensor` depends on the body: it is false for
  // an init whose old value the body ignores.
  interfaces.op("pyxo::linalg::LinalgOp", "A loop nest over its operands. Its region computes one iteration.")
      .base("pyxo::DestinationStyleOpInterface")
      .base("pyxo::IndexingMapOpInterface")
      .include("pyxo/interfaces/RegionBuilder.h")
      .include("pyxo/interfaces/IteratorType.h")
      .forward("class ImplicitLocOpBuilder")
      .method("dosk::SmallVector<utils::IteratorType>", "getIteratorTypesArray")
      .method("RegionBuilder", "getRegionBuilder")
      .says("Creates the body of a new operation.")
      .method("std::string", "getLibraryCallName")
      .says("The name of a library function that computes the same. May be empty.")
      .method("bool", "hasIndexSemantics")
      .says("Whether the region uses the loop counters.")
      .method("bool", "canOpOperandsBeDropped", {{"dosk::ArrayRef<OpOperand *>", "operands"}})
      .says("Whether the remaining operands still determine the range of every loop.")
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
      .says("Whether the operation has a single loop, which is a reduction.")
      .byDefault("LinalgOp(self).getNumLoops() == 1 && LinalgOp(self).getNumReductionLoops() == 1")
      .method("Block *", "getBlock")
      .says("The body. Null if the region is empty.")
      .byDefaultCalls()
      .method("dosk::ArrayRef<BlockArgument>", "getRegionInputArgs")
      .byDefaultCalls()
      .method("dosk::ArrayRef<BlockArgument>", "getRegionOutputArgs")
      .byDefaultCalls()
      .method("BlockArgument", "getMatchingBlockArgument", {{"OpOperand *", "operand"}})
      .says("The block argument for the operand's element. Null if the body has no such argument.")
      .byDefaultCalls()
      .method("OpOperand *", "getMatchingOpOperand", {{"BlockArgument", "argument"}})
      .byDefaultCalls()
      .method("OpOperand *", "getMatchingYieldValue", {{"OpOperand *", "init"}})
      .says("The terminator's operand that becomes the next value of an init. Null if there is none.")
      .byDefaultCalls()
      .method("AffineMap", "getIndexingMapMatchingResult", {{"OpResult", "result"}})
      .byDefaultCalls()
      .method("dosk::SmallVector<OpOperand *>", "getOpOperandsMatchingBBargs")
      .byDefaultCalls()
      .method("bool", "payloadUsesValueFromOperand", {{"OpOperand *", "operand"}})
      .byDefaultCalls()
      .method("bool", "isInitTensor", {{"OpOperand *", "operand"}})
      .says("Whether the operand is an init whose value is used by the body.")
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
      .says(
          "The first operand with a dimension that is indexed by the loop counter alone, and that dimension.")
      .byDefaultCalls()
      .method("void", "mapIterationSpaceDimToAllOperandDims",
              {{"unsigned", "loop"}, {"dosk::SmallVectorImpl<std::pair<Value, unsigned>> &", "dimensions"}})
      .byDefaultCalls()
      .method("bool", "hasOnlyProjectedPermutations")
      .byDefaultCalls();

  // The defaults find the image and the filter by position, as operands 0 and 1, so an operation
  // with another operand order has to supply its own accessors. The interface names no base:
  // inits, maps and loops have to be asked for through `LinalgOp`.
  interfaces.op("pyxo::linalg::ConvolutionOpInterface", "A convolution of an image with a filter.")
      .method("Value", "image")
      .byDefault("self->getOperand(0)")
      .method("Value", "filter")
      .byDefault("self->getOperand(1)")
      .verifiedBy("detail::verifyConvolutionInterface");

  // As for convolutions, the defaults go by position: operand 0 is the value that is copied and
  // operand 1 is the output. Changing the operand order of an operation that relies on them would
  // swap the two without any error from the accessors themselves.
  interfaces.op("pyxo::linalg::FillOpInterface", "Fills an output with copies of one value.")
      .method("Value", "value")
      .byDefault("self->getOperand(0)")
      .method("Value", "output")
      .byDefault("self->getOperand(1)")
      .method("Value", "result")
      .says("Null for an operation without results.")
      .byDefault("self->getResult(0)")
      .verifiedBy("detail::verifyFillInterface");

  // A caller asks for the iteration domain, chooses offsets and sizes within it, lets
  // `getTiledImplementation` create the tile and uses `getResultTilePosition` to learn where the
  // tile belongs in a result. For example, 100 iterations in tiles of 32 need the offsets 0, 32,
  // 64 and 96, the last with size 4. These methods and the loop kinds have no default. The others,
  // which start from a tile of a result or of operands or create scalar code, fail or answer false
  // by default, so callers must be ready for an operation that doesn't support them. The methods
  // for operand tiles take a list of offsets and sizes per operand.
  interfaces.op("pyxo::TilingInterface", "An operation that can compute a part of its results.")
      .include("pyxo/interfaces/Tiling.h")
      .method("dosk::SmallVector<utils::IteratorType>", "getLoopIteratorTypes")
      .method("dosk::SmallVector<Range>", "getIterationDomain", {{"OpBuilder &", "builder"}})
      .method("dosk::FailureOr<TilingResult>", "getTiledImplementation",
              {{"OpBuilder &", "builder"},
               {"dosk::ArrayRef<OpFoldResult>", "offsets"},
               {"dosk::ArrayRef<OpFoldResult>", "sizes"}})
      .says("Creates the operations that compute one tile.")
      .method("dosk::LogicalResult", "getResultTilePosition",
              {{"OpBuilder &", "builder"},
               {"unsigned", "resultNumber"},
               {"dosk::ArrayRef<OpFoldResult>", "offsets"},
               {"dosk::ArrayRef<OpFoldResult>", "sizes"},
               {"dosk::SmallVector<OpFoldResult, 6> &", "resultOffsets"},
               {"dosk::SmallVector<OpFoldResult, 6> &", "resultSizes"}})
      .says("The position and size of a tile in a result.")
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
