/*
 * Supplies default answers for operations that are bufferized: whether a result's memory is
 * written, whether a region can run again and whether tensors are involved at all. The answers
 * come from the operation's own interfaces and, for writes and conflicts, from the analysis state.
 * Conflicts are only reported, never resolved by a copy.
 */
#include "dosk/OrderedSet.h"
#include "pyxo/interfaces/BufferizableOpInterface.h"
#include "pyxo/interfaces/RegionBranchOpInterface.h"
#include "pyxo/interfaces/TensorLikeType.h"

namespace pyxo::bufferization {

using dosk::LogicalResult;

static bool isTensor(Value value) { return value && isa<TensorLikeType>(value.getType()); }

/// A result is written if it shares memory with an operand that is written.
bool detail::defaultResultBufferizesToMemoryWrite(Operation *self, OpResult result,
                                                  const AnalysisState &state) {
  BufferizableOpInterface op(self);
  // One written alias is enough, and without aliases the answer is false. The relation and
  // `isDefinite` are ignored, so memory that is shared only on some runs counts too.
  for (const AliasingOpOperand &alias : op.getAliasingOpOperands(result, state))
    if (op.bufferizesToMemoryWrite(*alias.value, state))
      return true;
  return false;
}

/// A region is repetitive if control can reach it again after leaving it.
bool detail::defaultIsRepetitiveRegion(Operation *self, unsigned index) {
  auto branch = dyn_cast<RegionBranchOpInterface>(self);
  if (!branch || index >= self->getNumRegions())
    return false;
  Region *start = &self->getRegion(index);
  // Serves as both worklist and visited set, so cycles end. `start` is not inserted up front:
  // finding it later means that control came back. With edges 0 to 1 and 1 to 0, starting at 0,
  // the set grows from {1} to {1, 0}, and the region is repetitive.
  dosk::SetVector<Region *> reached;
  auto follow = [&](Region *region) {
    dosk::SmallVector<RegionSuccessor, 4> successors;
    branch.getSuccessorRegions(*region, successors);
    for (RegionSuccessor successor : successors)
      if (successor.getRegion())
        reached.insert(successor.getRegion());
  };
  follow(start);
  // Uses an index because `follow` adds to the set during the loop.
  for (size_t next = 0; next < reached.size() && !reached.contains(start); ++next)
    follow(reached[next]);
  return reached.contains(start);
}

bool detail::defaultHasTensorSemantics(Operation *self) {
  OperandRange operands = self->getOperands();
  ResultRange results = self->getResults();
  return std::any_of(operands.begin(), operands.end(), isTensor) ||
         std::any_of(results.begin(), results.end(), isTensor);
}

AnalysisState::~AnalysisState() = default;

LogicalResult detail::resolveTensorOpOperandConflicts(Operation *self, RewriterBase &,
                                                      const AnalysisState &analysis,
                                                      const BufferizationState &) {
  for (OpOperand &operand : self->getOpOperands())
    if (isTensor(operand.get()) && !analysis.isInPlace(operand))
      return self->emitOpError() << "operand #" << operand.getOperandNumber()
                                 << " would need a copy of its tensor, and no operation makes one";
  return dosk::success();
}

}  // namespace pyxo::bufferization
