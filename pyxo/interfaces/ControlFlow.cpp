/*
 * Answers where control can go between blocks and between regions, which values travel along, and
 * whether both sides agree. For blocks, an operand is mapped to the successor argument that
 * receives it. For regions, the branch points are the parent operation and the terminators that
 * implement the terminator interface; asking each point for its successors gives the forward
 * edges, and searching those edges gives the predecessors. The verifiers follow the same edges and
 * compare the number and types of values. Loops get a separate check that compares only counts.
 */
#include "pyxo/interfaces/ControlFlow.h"

#include "pyxo/interfaces/BranchOpInterface.h"
#include "pyxo/interfaces/LoopLikeOpInterface.h"
#include "pyxo/interfaces/RegionBranchOpInterface.h"
#include "pyxo/interfaces/RegionBranchTerminatorOpInterface.h"

namespace pyxo {

using dosk::LogicalResult;
using dosk::SmallVectorImpl;

Region *RegionBranchPoint::getRegion() const { return terminator ? terminator->getParentRegion() : nullptr; }

// Branches between blocks.

std::optional<BlockArgument> detail::getBranchSuccessorArgument(const SuccessorOperands &operands,
                                                                unsigned operandIndex, Block *successor) {
  const MutableOperandRange &forwarded = operands.getForwarded();
  if (forwarded.empty())
    return std::nullopt;
  // `operandIndex` counts over all operands of the operation, while the forwarded operands may
  // start later. An empty range has left already, since it has no operand to take the start from.
  unsigned first = forwarded.getAsOperandRange().getBeginOperandIndex();
  if (operandIndex < first || operandIndex >= first + forwarded.size())
    return std::nullopt;
  // Produced values fill the first arguments, and the forwarded ones follow. With 1 produced value
  // and operands 2 and 3 forwarded, operand 3 goes to argument 1 + 3 - 2 = 2.
  unsigned argument = operands.getProducedCount() + operandIndex - first;
  // The successor may have fewer arguments than the branch passes values if the operation has not
  // been verified, so the position is checked before it is used.
  if (!successor || argument >= successor->getNumArguments())
    return std::nullopt;
  return successor->getArgument(argument);
}

std::optional<BlockArgument> detail::findSuccessorBlockArgument(Operation *self, unsigned operandIndex) {
  BranchOpInterface branch(self);
  // The first match wins: an operand that is passed to several successors yields only the argument
  // of the successor with the lowest index.
  for (unsigned i = 0; i < self->getNumSuccessors(); ++i)
    if (auto argument =
            getBranchSuccessorArgument(branch.getSuccessorOperands(i), operandIndex, self->getSuccessor(i)))
      return argument;
  return std::nullopt;
}

LogicalResult detail::verifyBranchSuccessorOperands(Operation *op, unsigned index,
                                                    const SuccessorOperands &operands) {
  Block *successor = op->getSuccessor(index);
  // The counts must match before the loop below runs, because it uses the same index for the
  // operands and the block arguments.
  if (operands.size() != successor->getNumArguments())
    return op->emitOpError() << "successor #" << index << " expected " << successor->getNumArguments()
                             << " operands, but had " << operands.size();
  BranchOpInterface branch(op);
  // Starts after the produced values: `operands[i]` is null for them, so they have no type to
  // compare.
  for (unsigned i = operands.getProducedCount(); i < operands.size(); ++i) {
    Type argument = successor->getArgument(i).getType();
    if (!branch.areTypesCompatible(operands[i].getType(), argument))
      return op->emitOpError() << "successor #" << index << " operand #" << i << " must be " << argument
                               << ", but got " << operands[i].getType();
  }
  return dosk::success();
}

LogicalResult detail::verifyBranchOpInterface(Operation *self) {
  BranchOpInterface branch(self);
  for (unsigned i = 0; i < self->getNumSuccessors(); ++i)
    if (failed(verifyBranchSuccessorOperands(self, i, branch.getSuccessorOperands(i))))
      return dosk::failure();
  return dosk::success();
}

// Branches between regions.

/// Calls `callback` for the terminators that implement RegionBranchTerminatorOpInterface, block by block.
static void forEachBranchTerminator(Region &region, dosk::function_ref<void(Operation *)> callback) {
  // Blocks without a terminator, or with one that lacks the interface, are skipped and give no
  // branch point.
  for (Block &block : region)
    if (Operation *terminator = block.getTerminator();
        terminator && isa<RegionBranchTerminatorOpInterface>(terminator))
      callback(terminator);
}

dosk::SmallVector<RegionBranchPoint, 4> detail::getAllRegionBranchPoints(Operation *self) {
  // The parent comes first, then the terminators in the order of regions and blocks.
  dosk::SmallVector<RegionBranchPoint, 4> points{RegionBranchPoint::parent()};
  for (Region &region : self->getRegions())
    forEachBranchTerminator(region,
                            [&](Operation *terminator) { points.push_back(RegionBranchPoint(terminator)); });
  return points;
}

OperandRange detail::getSuccessorOperands(Operation *self, RegionBranchPoint point,
                                          RegionSuccessor successor) {
  // The parent must be handled first, because its branch point has a null terminator and the
  // interface below needs a real one.
  if (point.isParent())
    return RegionBranchOpInterface(self).getEntrySuccessorOperands(successor);
  return RegionBranchTerminatorOpInterface(point.getTerminator()).getMutableSuccessorOperands(successor);
}

void detail::appendSuccessorsOfRegion(Operation *self, Region &region,
                                      SmallVectorImpl<RegionSuccessor> &successors) {
  RegionBranchOpInterface branch(self);
  // The same list is passed for each terminator, so `getSuccessorRegions` has to append to it and
  // not clear it. Duplicates are kept here if two terminators lead to the same region.
  forEachBranchTerminator(region, [&](Operation *terminator) {
    branch.getSuccessorRegions(RegionBranchPoint(terminator), successors);
  });
}

void detail::appendSuccessorsOfTerminator(Operation *self, dosk::ArrayRef<Attribute>,
                                          SmallVectorImpl<RegionSuccessor> &successors) {
  Operation *parent = self->getParentOp();
  // If the parent does not implement the interface, the list stays as it was.
  if (auto branch = dyn_cast<RegionBranchOpInterface>(parent))
    branch.getSuccessorRegions(RegionBranchPoint(self), successors);
}

void detail::appendRegionPredecessors(Operation *self, RegionSuccessor successor,
                                      SmallVectorImpl<RegionBranchPoint> &predecessors) {
  RegionBranchOpInterface branch(self);
  // Edges are known only in the forward direction, so this tries each branch point and keeps those
  // that lead to `successor`. The list of successors is fresh for each point; a shared one would
  // credit a point with the edges of earlier points. A point is added once even if it names the
  // successor twice.
  for (RegionBranchPoint point : branch.getAllRegionBranchPoints()) {
    dosk::SmallVector<RegionSuccessor, 4> successors;
    branch.getSuccessorRegions(point, successors);
    if (std::find(successors.begin(), successors.end(), successor) != successors.end())
      predecessors.push_back(point);
  }
}

void detail::appendRegionPredecessorValues(Operation *self, RegionSuccessor successor, int index,
                                           SmallVectorImpl<Value> &values) {
  RegionBranchOpInterface branch(self);
  dosk::SmallVector<RegionBranchPoint, 4> predecessors;
  branch.getPredecessors(successor, predecessors);
  for (RegionBranchPoint point : predecessors) {
    OperandRange operands = branch.getSuccessorOperands(point, successor);
    // Predecessors that pass no value at `index` are skipped, as are all of them if it is
    // negative. The values can therefore be fewer than the predecessors and must not be matched to
    // them by position.
    if (index >= 0 && static_cast<size_t>(index) < operands.size())
      values.push_back(operands[static_cast<size_t>(index)]);
  }
}

/// The name of a region for messages: "parent" or "region #0".
static std::string describeRegion(bool isParent, Region *region) {
  if (isParent)
    return "parent";
  return region ? "region #" + std::to_string(region->getRegionNumber()) : "a missing region";
}

/// The values that receive the operands of a branch to `successor`. If a region has no blocks, returns no
/// values and doesn't ask the operation, because its code may need the first block.
static ValueRange getInputs(RegionBranchOpInterface branch, RegionSuccessor successor) {
  // The parent has to be excluded first, since its region is null too but its inputs are still
  // wanted.
  if (!successor.isParent() && (!successor.getRegion() || successor.getRegion()->empty()))
    return {};
  return branch.getSuccessorInputs(successor);
}

static LogicalResult verifyRegionEdge(RegionBranchOpInterface branch, RegionBranchPoint point,
                                      RegionSuccessor successor) {
  OperandRange operands = branch.getSuccessorOperands(point, successor);
  ValueRange inputs = getInputs(branch, successor);
  // Builds the start of the message only when called, so edges that pass cost no error.
  auto report = [&] {
    return branch.emitOpError() << "branch from " << describeRegion(point.isParent(), point.getRegion())
                                << " to " << describeRegion(successor.isParent(), successor.getRegion());
  };
  // Must precede the type check, which indexes both ranges up to the number of inputs. For a
  // region without blocks the inputs are empty, so a branch to it passes only if it carries no
  // operands.
  if (operands.size() != inputs.size())
    return report() << " expected " << inputs.size() << " operands, but had " << operands.size();
  for (size_t i = 0; i < inputs.size(); ++i)
    if (!branch.areTypesCompatible(operands[i].getType(), inputs[i].getType()))
      return report() << " operand #" << i << " must be " << inputs[i].getType() << ", but got "
                      << operands[i].getType();
  return dosk::success();
}

LogicalResult detail::verifyRegionBranchOpInterface(Operation *self) {
  RegionBranchOpInterface branch(self);
  for (RegionBranchPoint point : branch.getAllRegionBranchPoints()) {
    dosk::SmallVector<RegionSuccessor, 4> successors;
    branch.getSuccessorRegions(point, successors);
    // The first bad edge ends the verification, so one call reports at most one mismatch.
    for (RegionSuccessor successor : successors)
      if (failed(verifyRegionEdge(branch, point, successor)))
        return dosk::failure();
  }
  return dosk::success();
}

// Loops.

bool detail::isDefinedOutsideOfLoop(Operation *self, Value value) {
  // Judges by the operation that owns the value's region. The loop's own results belong to the
  // region around it and count as outside, as does a value whose region is missing or has no
  // owner.
  Region *region = value.getParentRegion();
  return !region || !region->getParentOp() || !self->isAncestor(region->getParentOp());
}

LogicalResult detail::verifyLoopLikeOpInterface(Operation *self) {
  LoopLikeOpInterface loop(self);
  // Compares only the numbers of values, since their types may change between iterations.
  struct Count {
    const char *what;
    size_t number;
  };
  // The inits must stay first, because the loop at the end compares each count with the front.
  // With 2 inits, 2 iteration arguments and 1 yielded value, the error names the yielded values: 2
  // expected, 1 found.
  dosk::SmallVector<Count, 4> counts{{"inits", loop.getInitsMutable().size()},
                                     {"iteration arguments", loop.getRegionIterArgs().size()}};
  // Asks for yielded values only if all regions have blocks, since the operation accesses the terminators.
  dosk::SmallVector<Region *> regions = loop.getLoopRegions();
  bool hasBlocks =
      std::none_of(regions.begin(), regions.end(), [](Region *region) { return region->empty(); });
  // Without blocks, or if the loop gives no yielded values, the count is left out instead of being
  // taken as zero, which would look like a mismatch.
  if (std::optional<MutableOperandRange> yielded = hasBlocks ? loop.getYieldedValuesMutable() : std::nullopt)
    counts.push_back({"yielded values", yielded->size()});
  if (std::optional<ResultRange> results = loop.getLoopResults())
    counts.push_back({"loop results", results->size()});
  for (const Count &count : counts)
    if (count.number != counts.front().number)
      return self->emitOpError() << "expected as many " << count.what << " as inits ("
                                 << counts.front().number << "), but had " << count.number;
  return dosk::success();
}

}  // namespace pyxo
