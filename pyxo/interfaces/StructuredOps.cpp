#include "pyxo/interfaces/ConvolutionOpInterface.h"
#include "pyxo/interfaces/DestinationStyleOpInterface.h"
#include "pyxo/interfaces/FillOpInterface.h"
#include "pyxo/interfaces/IndexingMapOpInterface.h"
#include "pyxo/interfaces/LinalgOp.h"
#include "pyxo/ir/BuiltinTypes.h"

// What follows for an operation with inits, indexing maps and iterator types from these alone. Nothing has
// checked the maps and types when the verifier asks, so every answer copes with too few of them.

namespace pyxo {

using dosk::ArrayRef;
using dosk::LogicalResult;
using dosk::SmallVector;
using dosk::SmallVectorImpl;

// Inits.

SmallVector<OpOperand *> DestinationStyleOpInterface::getDpsInputOperands() const {
  SmallVector<OpOperand *> inputs;
  for (OpOperand &operand : getOperation()->getOpOperands())
    if (isDpsInput(&operand))
      inputs.push_back(&operand);
  return inputs;
}

bool DestinationStyleOpInterface::isDpsInit(OpOperand *operand) const {
  MutableOperandRange inits = getDpsInitsMutable();
  return operand >= inits.begin() && operand < inits.end();
}

OpResult DestinationStyleOpInterface::getTiedOpResult(OpOperand *init) const {
  size_t number = static_cast<size_t>(init - getDpsInitsMutable().begin());
  ResultRange results = getOperation()->getResults();
  return number < results.size() ? results[number] : OpResult();
}

/// Inits are asked for while they may still be wrong: the range itself must be sound, and nothing more is
/// demanded.
LogicalResult detail::verifyDestinationStyleOpInterface(Operation *self) {
  MutableOperandRange inits = DestinationStyleOpInterface(self).getDpsInitsMutable();
  if (inits.getOwner() != self)
    return self->emitOpError("expected its inits to be its own operands");
  return dosk::success();
}

// Indexing maps.

SmallVector<AffineMap, 4> IndexingMapOpInterface::getIndexingMapsArray() const {
  SmallVector<AffineMap, 4> maps;
  if (ArrayAttr attributes = getIndexingMaps())
    for (Attribute attribute : attributes) {
      auto map = dyn_cast_or_null<AffineMapAttr>(attribute);
      maps.push_back(map ? map.getValue() : AffineMap());
    }
  return maps;
}

static AffineMap getMap(IndexingMapOpInterface op, size_t number) {
  SmallVector<AffineMap, 4> maps = op.getIndexingMapsArray();
  return number < maps.size() ? maps[number] : AffineMap();
}

AffineMap IndexingMapOpInterface::getMatchingIndexingMap(OpOperand *operand) const {
  return getMap(*this, operand->getOperandNumber());
}

AffineMap IndexingMapOpInterface::getLoopsToShapesMap() const {
  SmallVector<AffineMap, 4> maps = getIndexingMapsArray();
  bool isComplete =
      std::all_of(maps.begin(), maps.end(), [](AffineMap map) { return static_cast<bool>(map); });
  return isComplete ? concatAffineMaps(maps) : AffineMap();
}

AffineMap IndexingMapOpInterface::getShapesToLoopsMap() const {
  AffineMap loopsToShapes = getLoopsToShapesMap();
  return loopsToShapes ? inversePermutation(loopsToShapes) : AffineMap();
}

ArrayRef<int64_t> IndexingMapOpInterface::getStaticOperandShape(OpOperand *operand) const {
  Type type = operand->get().getType();
  auto shaped = dyn_cast<ShapedType>(type);
  return shaped && !isa<VectorType>(type) ? shaped.getShape() : ArrayRef<int64_t>();
}

SmallVector<int64_t, 4> IndexingMapOpInterface::getStaticLoopRanges() const {
  SmallVector<int64_t, 8> sizes;
  for (OpOperand &operand : getOperation()->getOpOperands())
    sizes.append(getStaticOperandShape(&operand));
  AffineMap shapesToLoops = getShapesToLoopsMap();
  if (!shapesToLoops || shapesToLoops.getNumInputs() != sizes.size())
    return {};
  return SmallVector<int64_t, 4>(ArrayRef<int64_t>(shapesToLoops.compose(sizes)));
}

namespace linalg {

using utils::IteratorType;

// Loops.

unsigned LinalgOp::getNumLoops() const { return static_cast<unsigned>(getIteratorTypesArray().size()); }

static SmallVector<unsigned> findLoops(LinalgOp op, IteratorType type) {
  SmallVector<unsigned> positions;
  SmallVector<IteratorType> types = op.getIteratorTypesArray();
  for (unsigned i = 0; i < types.size(); ++i)
    if (types[i] == type)
      positions.push_back(i);
  return positions;
}

unsigned LinalgOp::getNumParallelLoops() const {
  return static_cast<unsigned>(findLoops(*this, IteratorType::parallel).size());
}
unsigned LinalgOp::getNumReductionLoops() const {
  return static_cast<unsigned>(findLoops(*this, IteratorType::reduction).size());
}
void LinalgOp::getParallelDims(SmallVectorImpl<unsigned> &positions) const {
  positions.append(findLoops(*this, IteratorType::parallel));
}
void LinalgOp::getReductionDims(SmallVectorImpl<unsigned> &positions) const {
  positions.append(findLoops(*this, IteratorType::reduction));
}

// The block with the work of one step.

Block *LinalgOp::getBlock() const {
  return getOperation()->getNumRegions() == 0 ? nullptr : getOperation()->getRegion(0).getEntryBlock();
}

static ArrayRef<BlockArgument> getBlockArguments(LinalgOp op) {
  Block *block = op.getBlock();
  return block ? block->getArguments() : ArrayRef<BlockArgument>();
}

ArrayRef<BlockArgument> LinalgOp::getRegionInputArgs() const {
  return getBlockArguments(*this).take_front(getNumDpsInputs());
}
ArrayRef<BlockArgument> LinalgOp::getRegionOutputArgs() const {
  return getBlockArguments(*this).take_back(getNumDpsInits());
}

BlockArgument LinalgOp::getMatchingBlockArgument(OpOperand *operand) const {
  ArrayRef<BlockArgument> arguments = getBlockArguments(*this);
  unsigned number = operand->getOperandNumber();
  return number < arguments.size() ? arguments[number] : BlockArgument();
}

OpOperand *LinalgOp::getMatchingOpOperand(BlockArgument argument) const {
  unsigned number = argument.getArgNumber();
  return number < getOperation()->getNumOperands() ? &getOperation()->getOpOperand(number) : nullptr;
}

OpOperand *LinalgOp::getMatchingYieldValue(OpOperand *init) const {
  Block *block = getBlock();
  Operation *terminator = block ? block->getTerminator() : nullptr;
  unsigned inputs = getNumDpsInputs();
  unsigned number = init->getOperandNumber();
  if (!terminator || number < inputs || number - inputs >= terminator->getNumOperands())
    return nullptr;
  return &terminator->getOpOperand(number - inputs);
}

AffineMap LinalgOp::getIndexingMapMatchingResult(OpResult result) const {
  return getMap(IndexingMapOpInterface(*this), getNumDpsInputs() + result.getResultNumber());
}

SmallVector<OpOperand *> LinalgOp::getOpOperandsMatchingBBargs() const {
  SmallVector<OpOperand *> operands;
  for (OpOperand &operand : getOperation()->getOpOperands())
    operands.push_back(&operand);
  return operands;
}

bool LinalgOp::payloadUsesValueFromOperand(OpOperand *operand) const {
  BlockArgument argument = getMatchingBlockArgument(operand);
  return argument && !argument.use_empty();
}

bool LinalgOp::isInitTensor(OpOperand *operand) const {
  return DestinationStyleOpInterface(*this).isDpsInit(operand) && payloadUsesValueFromOperand(operand);
}

// Shapes.

ArrayRef<int64_t> LinalgOp::getShape(OpOperand *operand) const {
  return IndexingMapOpInterface(*this).getStaticOperandShape(operand);
}

bool LinalgOp::hasDynamicShape() const {
  for (Type type : getOperation()->getOperandTypes())
    if (auto shaped = dyn_cast_or_null<ShapedType>(type)) {
      ArrayRef<int64_t> shape = shaped.getShape();
      if (std::any_of(shape.begin(), shape.end(), ShapedType::isDynamic))
        return true;
    }
  return false;
}

void LinalgOp::mapIterationSpaceDimToAllOperandDims(
    unsigned loop, SmallVectorImpl<std::pair<Value, unsigned>> &dimensions) const {
  SmallVector<AffineMap, 4> maps = IndexingMapOpInterface(*this).getIndexingMapsArray();
  for (unsigned i = 0; i < maps.size() && i < getOperation()->getNumOperands(); ++i) {
    if (!maps[i] || !maps[i].isProjectedPermutation())
      continue;
    if (std::optional<unsigned> position = maps[i].getResultPosition(loop))
      dimensions.push_back({getOperation()->getOperand(i), *position});
  }
}

dosk::FailureOr<std::pair<Value, unsigned>> LinalgOp::mapIterationSpaceDimToOperandDim(unsigned loop) const {
  SmallVector<std::pair<Value, unsigned>> dimensions;
  mapIterationSpaceDimToAllOperandDims(loop, dimensions);
  if (dimensions.empty())
    return dosk::failure();
  return dimensions.front();
}

bool LinalgOp::hasOnlyProjectedPermutations() const {
  SmallVector<AffineMap, 4> maps = IndexingMapOpInterface(*this).getIndexingMapsArray();
  return std::all_of(maps.begin(), maps.end(),
                     [](AffineMap map) { return map && map.isProjectedPermutation(); });
}

/// The loops stay known as long as the other maps together still lead back to every one of them.
bool detail::canOpOperandsBeDroppedImpl(Operation *self, ArrayRef<OpOperand *> operands) {
  SmallVector<AffineMap, 4> maps = IndexingMapOpInterface(self).getIndexingMapsArray();
  SmallVector<AffineMap, 4> remaining;
  for (unsigned i = 0; i < maps.size() && i < self->getNumOperands(); ++i) {
    if (std::find(operands.begin(), operands.end(), &self->getOpOperand(i)) != operands.end())
      continue;
    if (!maps[i])
      return false;
    remaining.push_back(maps[i]);
  }
  if (remaining.empty())
    return LinalgOp(self).getNumLoops() == 0;
  AffineMap joined = concatAffineMaps(remaining);
  return joined && inversePermutation(joined);
}

// Checks.

LogicalResult detail::verifyStructuredOpInterface(Operation *self) {
  LinalgOp op(self);
  if (failed(op.verifyIndexingMapRequiredAttributes()))
    return dosk::failure();
  SmallVector<AffineMap, 4> maps = IndexingMapOpInterface(self).getIndexingMapsArray();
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
  Block *block = op.getBlock();
  if (block && block->getNumArguments() != self->getNumOperands())
    return self->emitOpError() << "expected a block argument for each of its " << self->getNumOperands()
                               << " operands, but had " << block->getNumArguments();
  return dosk::success();
}

// Both interfaces find their operands by position and give null where there is none, so they demand nothing
// of the operation: it may be structured or not, and counts its operands itself.

LogicalResult detail::verifyConvolutionInterface(Operation *) { return dosk::success(); }
LogicalResult detail::verifyFillInterface(Operation *) { return dosk::success(); }

}  // namespace linalg

}  // namespace pyxo
