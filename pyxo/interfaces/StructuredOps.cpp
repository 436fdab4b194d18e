/*
 * Answers questions about a structured operation from one positional rule: operand i goes with
 * indexing map i and with argument i of the body's block. The inits come after the inputs, and
 * init j goes with result j and with operand j of the block's terminator. The functions call one
 * another mainly through the interfaces, so they work with whatever the operation's class supplies
 * there. No result is kept between calls, so a changed attribute takes effect at the next call.
 * verifyStructuredOpInterface checks the counts on which the rule depends.
 */
#include "pyxo/interfaces/ConvolutionOpInterface.h"
#include "pyxo/interfaces/DestinationStyleOpInterface.h"
#include "pyxo/interfaces/FillOpInterface.h"
#include "pyxo/interfaces/IndexingMapOpInterface.h"
#include "pyxo/interfaces/LinalgOp.h"
#include "pyxo/ir/BuiltinTypes.h"

// Implements methods of structured operations, using their indexing maps, iterator types, body and inits. An
// init is an operand with the initial value of a result. The verifier calls these methods before it has
// checked the attributes, so all of them accept missing entries.

namespace pyxo {

using dosk::ArrayRef;
using dosk::LogicalResult;
using dosk::SmallVector;
using dosk::SmallVectorImpl;

// Inits.

SmallVector<OpOperand *> detail::getDpsInputOperands(Operation *self) {
  SmallVector<OpOperand *> inputs;
  for (OpOperand &operand : self->getOpOperands())
    if (DestinationStyleOpInterface(self).isDpsInput(&operand))
      inputs.push_back(&operand);
  return inputs;
}

// Compares addresses, which works because the operands of an operation lie next to each other in
// memory and the inits are one unbroken run of them. For operands a, b, c with c as the only init,
// the range is [&c, &c + 1), so a and b fail the first comparison.
bool detail::isDpsInit(Operation *self, OpOperand *operand) {
  MutableOperandRange inits = DestinationStyleOpInterface(self).getDpsInitsMutable();
  return operand >= inits.begin() && operand < inits.end();
}

OpResult detail::getTiedOpResult(Operation *self, OpOperand *init) {
  // The distance from the first init is the result number: if the inits are operands 2 and 3,
  // operand 3 gives 3 - 2 = 1. An operand before the inits gives a negative distance, which the
  // cast turns into a huge number, so the single comparison below rejects it too.
  size_t number = static_cast<size_t>(init - DestinationStyleOpInterface(self).getDpsInitsMutable().begin());
  ResultRange results = self->getResults();
  return number < results.size() ? results[number] : OpResult();
}

/// Only checks that the inits are operands of this operation.
LogicalResult detail::verifyDestinationStyleOpInterface(Operation *self) {
  MutableOperandRange inits = DestinationStyleOpInterface(self).getDpsInitsMutable();
  if (inits.getOwner() != self)
    return self->emitOpError("expected its inits to be its own operands");
  return dosk::success();
}

// Indexing maps.

SmallVector<AffineMap, 4> detail::getIndexingMapsArray(Operation *self) {
  SmallVector<AffineMap, 4> maps;
  if (ArrayAttr attributes = IndexingMapOpInterface(self).getIndexingMaps())
    for (Attribute attribute : attributes) {
      // An entry that isn't a map becomes a null map instead of being skipped, because skipping it
      // would shift the later maps to the wrong operands.
      auto map = dyn_cast<AffineMapAttr>(attribute);
      maps.push_back(map ? map.getValue() : AffineMap());
    }
  return maps;
}

// Builds the whole list to get one map, so code that needs several maps should get the array once.
static AffineMap getMap(Operation *self, size_t number) {
  SmallVector<AffineMap, 4> maps = IndexingMapOpInterface(self).getIndexingMapsArray();
  return number < maps.size() ? maps[number] : AffineMap();
}

AffineMap detail::getMatchingIndexingMap(Operation *self, OpOperand *operand) {
  return getMap(self, operand->getOperandNumber());
}

// Joins the results of all maps in operand order. For a matrix product with maps (i, j, k) -> (i,
// k), (k, j) and (i, j), this is (i, j, k) -> (i, k, k, j, i, j). A single null map makes the
// answer null, since leaving it out would shift the positions of all later results.
AffineMap detail::getLoopsToShapesMap(Operation *self) {
  SmallVector<AffineMap, 4> maps = IndexingMapOpInterface(self).getIndexingMapsArray();
  bool isComplete =
      std::all_of(maps.begin(), maps.end(), [](AffineMap map) { return static_cast<bool>(map); });
  return isComplete ? concatAffineMaps(maps) : AffineMap();
}

// Finds for each loop a position in the joined shapes that equals its counter. For the matrix
// product above, i, j and k are found at positions 0, 3 and 1. The map is null if some loop is
// never a result on its own.
AffineMap detail::getShapesToLoopsMap(Operation *self) {
  AffineMap loopsToShapes = IndexingMapOpInterface(self).getLoopsToShapesMap();
  return loopsToShapes ? inversePermutation(loopsToShapes) : AffineMap();
}

// A vector is treated like a scalar and adds no sizes, although it is a shaped type. Its indexing
// map must then have no results either, or the size count in getStaticLoopRanges won't match.
ArrayRef<int64_t> detail::getStaticOperandShape(Operation *, OpOperand *operand) {
  Type type = operand->get().getType();
  auto shaped = dyn_cast<ShapedType>(type);
  return shaped && !isa<VectorType>(type) ? shaped.getShape() : ArrayRef<int64_t>();
}

// Joins the operand sizes in the same order as getLoopsToShapesMap joins the map results, so one
// position means the same dimension in both. Operands of 4x8, 8x16 and 4x16 give 4, 8, 8, 16, 4,
// 16, and positions 0, 3 and 1 yield the loop ranges 4, 16, 8.
SmallVector<int64_t, 4> detail::getStaticLoopRanges(Operation *self) {
  SmallVector<int64_t, 8> sizes;
  for (OpOperand &operand : self->getOpOperands())
    sizes.append(IndexingMapOpInterface(self).getStaticOperandShape(&operand));
  AffineMap shapesToLoops = IndexingMapOpInterface(self).getShapesToLoopsMap();
  // The counts differ if the rank of an operand disagrees with its map. The empty list returned
  // here looks the same as that of an operation without loops.
  if (!shapesToLoops || shapesToLoops.getNumInputs() != sizes.size())
    return {};
  return SmallVector<int64_t, 4>(ArrayRef<int64_t>(shapesToLoops.compose(sizes)));
}

namespace linalg {

using utils::IteratorType;

// Loops.

static SmallVector<unsigned> findLoops(Operation *self, IteratorType type) {
  SmallVector<unsigned> positions;
  SmallVector<IteratorType> types = LinalgOp(self).getIteratorTypesArray();
  // Positions come out in ascending order: for parallel, reduction, parallel, a search for
  // parallel loops gives 0 and 2.
  for (unsigned i = 0; i < types.size(); ++i)
    if (types[i] == type)
      positions.push_back(i);
  return positions;
}

unsigned detail::getNumParallelLoops(Operation *self) {
  return static_cast<unsigned>(findLoops(self, IteratorType::parallel).size());
}
unsigned detail::getNumReductionLoops(Operation *self) {
  return static_cast<unsigned>(findLoops(self, IteratorType::reduction).size());
}
// Appends to the list without clearing it, as does getReductionDims, so a caller can collect both
// kinds in one list.
void detail::getParallelDims(Operation *self, SmallVectorImpl<unsigned> &positions) {
  positions.append(findLoops(self, IteratorType::parallel));
}
void detail::getReductionDims(Operation *self, SmallVectorImpl<unsigned> &positions) {
  positions.append(findLoops(self, IteratorType::reduction));
}

// The body, which computes one iteration.

Block *detail::getBlock(Operation *self) { return self->getRegion(0).getEntryBlock(); }

static ArrayRef<BlockArgument> getBlockArguments(Operation *self) {
  Block *block = LinalgOp(self).getBlock();
  return block ? block->getArguments() : ArrayRef<BlockArgument>();
}

// Block arguments have the order of the operands, so those of the inputs are at the front and
// those of the inits at the back.
ArrayRef<BlockArgument> detail::getRegionInputArgs(Operation *self) {
  return getBlockArguments(self).take_front(LinalgOp(self).getNumDpsInputs());
}
ArrayRef<BlockArgument> detail::getRegionOutputArgs(Operation *self) {
  return getBlockArguments(self).take_back(LinalgOp(self).getNumDpsInits());
}

BlockArgument detail::getMatchingBlockArgument(Operation *self, OpOperand *operand) {
  ArrayRef<BlockArgument> arguments = getBlockArguments(self);
  unsigned number = operand->getOperandNumber();
  return number < arguments.size() ? arguments[number] : BlockArgument();
}

// Uses only the argument's number, so the argument must belong to the block of this operation.
OpOperand *detail::getMatchingOpOperand(Operation *self, BlockArgument argument) {
  unsigned number = argument.getArgNumber();
  return number < self->getNumOperands() ? &self->getOpOperand(number) : nullptr;
}

OpOperand *detail::getMatchingYieldValue(Operation *self, OpOperand *init) {
  Block *block = LinalgOp(self).getBlock();
  Operation *terminator = block ? block->getTerminator() : nullptr;
  unsigned inputs = LinalgOp(self).getNumDpsInputs();
  unsigned number = init->getOperandNumber();
  // The test against `inputs` must come before the subtraction, which would wrap around for an
  // input. With two inputs, operand 3 is init 1 and gets terminator operand 1.
  if (!terminator || number < inputs || number - inputs >= terminator->getNumOperands())
    return nullptr;
  return &terminator->getOpOperand(number - inputs);
}

// Results are numbered like the inits, so with two inputs, result 1 has map 2 + 1 = 3.
AffineMap detail::getIndexingMapMatchingResult(Operation *self, OpResult result) {
  return getMap(self, LinalgOp(self).getNumDpsInputs() + result.getResultNumber());
}

SmallVector<OpOperand *> detail::getOpOperandsMatchingBBargs(Operation *self) {
  SmallVector<OpOperand *> operands;
  for (OpOperand &operand : self->getOpOperands())
    operands.push_back(&operand);
  return operands;
}

bool detail::payloadUsesValueFromOperand(Operation *self, OpOperand *operand) {
  BlockArgument argument = LinalgOp(self).getMatchingBlockArgument(operand);
  return argument && !argument.use_empty();
}

// True for an init whose initial value the body reads, as in a sum; false if the body ignores that
// value.
bool detail::isInitTensor(Operation *self, OpOperand *operand) {
  return LinalgOp(self).isDpsInit(operand) && LinalgOp(self).payloadUsesValueFromOperand(operand);
}

// Shapes.

bool detail::hasDynamicShape(Operation *self) {
  for (Type type : self->getOperandTypes())
    if (auto shaped = dyn_cast<ShapedType>(type)) {
      ArrayRef<int64_t> shape = shaped.getShape();
      if (std::any_of(shape.begin(), shape.end(), ShapedType::isDynamic))
        return true;
    }
  return false;
}

// For loop k of the matrix product above, this adds dimension 1 of operand 0 and dimension 0 of
// operand 1. Pairs are added in operand order, on which mapIterationSpaceDimToOperandDim relies
// when it takes the first.
void detail::mapIterationSpaceDimToAllOperandDims(Operation *self, unsigned loop,
                                                  SmallVectorImpl<std::pair<Value, unsigned>> &dimensions) {
  SmallVector<AffineMap, 4> maps = LinalgOp(self).getIndexingMapsArray();
  for (unsigned i = 0; i < maps.size() && i < self->getNumOperands(); ++i) {
    // A map with a result such as i + k is skipped as a whole, even for loops that are plain
    // results elsewhere in it.
    if (!maps[i] || !maps[i].isProjectedPermutation())
      continue;
    if (std::optional<unsigned> position = maps[i].getResultPosition(loop))
      dimensions.push_back({self->getOperand(i), *position});
  }
}

dosk::FailureOr<std::pair<Value, unsigned>> detail::mapIterationSpaceDimToOperandDim(Operation *self,
                                                                                     unsigned loop) {
  SmallVector<std::pair<Value, unsigned>> dimensions;
  LinalgOp(self).mapIterationSpaceDimToAllOperandDims(loop, dimensions);
  if (dimensions.empty())
    return dosk::failure();
  return dimensions.front();
}

bool detail::hasOnlyProjectedPermutations(Operation *self) {
  SmallVector<AffineMap, 4> maps = LinalgOp(self).getIndexingMapsArray();
  return std::all_of(maps.begin(), maps.end(),
                     [](AffineMap map) { return map && map.isProjectedPermutation(); });
}

/// Operands can be dropped if the other maps still determine the range of every loop.
bool detail::canOpOperandsBeDroppedImpl(Operation *self, ArrayRef<OpOperand *> operands) {
  SmallVector<AffineMap, 4> maps = IndexingMapOpInterface(self).getIndexingMapsArray();
  SmallVector<AffineMap, 4> remaining;
  for (unsigned i = 0; i < maps.size() && i < self->getNumOperands(); ++i) {
    if (std::find(operands.begin(), operands.end(), &self->getOpOperand(i)) != operands.end())
      continue;
    // A null map matters only for an operand that stays; those of dropped operands were skipped
    // above.
    if (!maps[i])
      return false;
    remaining.push_back(maps[i]);
  }
  // Without maps nothing determines a range, which is fine only if there are no loops.
  if (remaining.empty())
    return LinalgOp(self).getNumLoops() == 0;
  // In the matrix product, (i, k) and (k, j) still cover all loops if the last operand is dropped.
  // If only (k, j) remained, i would be lost and the inverse would be null.
  AffineMap joined = concatAffineMaps(remaining);
  return joined && inversePermutation(joined);
}

// Verification.

LogicalResult detail::verifyStructuredOpInterface(Operation *self) {
  LinalgOp op(self);
  if (failed(op.verifyIndexingMapRequiredAttributes()))
    return dosk::failure();
  SmallVector<AffineMap, 4> maps = IndexingMapOpInterface(self).getIndexingMapsArray();
  // Comes before the loop so that map #i in the messages below is also the map of operand i.
  if (maps.size() != self->getNumOperands())
    return self->emitOpError() << "expected an indexing map for each of its " << self->getNumOperands()
                               << " operands, but had " << maps.size();
  unsigned loops = op.getNumLoops();
  for (unsigned i = 0; i < maps.size(); ++i) {
    if (!maps[i])
      return self->emitOpError() << "expected indexing map #" << i << " to be an affine map";
    if (maps[i].getNumInputs() != loops)
      return self->emitOpError() << "expected indexing map #" << i << " to have " << loops
                                 << " inputs, one for each loop, but had " << maps[i].getNumInputs();
  }
  // An operation without a block passes. Otherwise equal counts ensure that
  // getMatchingBlockArgument finds an argument for each operand.
  Block *block = op.getBlock();
  if (block && block->getNumArguments() != self->getNumOperands())
    return self->emitOpError() << "expected a block argument for each of its " << self->getNumOperands()
                               << " operands, but had " << block->getNumArguments();
  return dosk::success();
}

// The verifiers of ConvolutionOpInterface and FillOpInterface have nothing to check: the methods of both find
// operands by position, and return null if an operand is missing.

LogicalResult detail::verifyConvolutionInterface(Operation *) { return dosk::success(); }
LogicalResult detail::verifyFillInterface(Operation *) { return dosk::success(); }

}  // namespace linalg

}  // namespace pyxo
