#pragma once

#include <optional>

#include "pyxo/ir/Ranges.h"

// Describes how control moves between blocks and regions, and which values are passed along.

namespace pyxo {

/// The values that a branch passes to the arguments of a successor block: first those that the operation
/// produces when it runs, then some of its operands.
class PYXO_EXPORT SuccessorOperands {
public:
  explicit SuccessorOperands(MutableOperandRange forwarded) : SuccessorOperands(0, std::move(forwarded)) {}
  SuccessorOperands(unsigned producedCount, MutableOperandRange forwarded)
      : producedCount(producedCount), forwarded(std::move(forwarded)) {}

  unsigned size() const { return producedCount + forwarded.size(); }
  bool empty() const { return size() == 0; }
  unsigned getProducedCount() const { return producedCount; }
  bool isProduced(unsigned index) const { return index < producedCount; }
  const MutableOperandRange &getForwarded() const { return forwarded; }
  /// The operand for a block argument. Null if the operation produces the value.
  Value operator[](unsigned index) const {
    return isProduced(index) ? Value() : forwarded[index - producedCount].get();
  }

private:
  unsigned producedCount;
  MutableOperandRange forwarded;
};

/// The origin of a branch between regions: the operation that owns the regions (the parent), or a terminator
/// in one of its regions.
class PYXO_EXPORT RegionBranchPoint {
public:
  static RegionBranchPoint parent() { return RegionBranchPoint(nullptr); }
  explicit RegionBranchPoint(Operation *terminator) : terminator(terminator) {}

  bool isParent() const { return terminator == nullptr; }
  /// Null for the parent.
  Operation *getTerminator() const { return terminator; }
  /// The region that control leaves. Null for the parent.
  Region *getRegion() const;
  friend bool operator==(RegionBranchPoint, RegionBranchPoint) = default;

private:
  Operation *terminator;
};

/// The destination of a branch between regions: a region, whose entry block receives the values as arguments,
/// or the parent operation, which receives them as results.
class RegionSuccessor {
public:
  static RegionSuccessor parent() { return RegionSuccessor(nullptr, true); }
  RegionSuccessor(Region *region) : RegionSuccessor(region, false) {}

  bool isParent() const { return toParent; }
  /// Null for the parent. An empty region if an unverified operation doesn't have the region that it names.
  Region *getRegion() const { return region; }
  friend bool operator==(RegionSuccessor, RegionSuccessor) = default;

private:
  RegionSuccessor(Region *region, bool toParent) : region(region), toParent(toParent) {}

  Region *region;
  bool toParent;
};

/// How often a region runs each time its operation runs.
struct InvocationBounds {
  unsigned lower = 0;
  /// Unset if there is no limit.
  std::optional<unsigned> upper;

  static InvocationBounds getUnknown() { return {}; }
  friend bool operator==(const InvocationBounds &, const InvocationBounds &) = default;
};

namespace detail {

/// The block argument that receives an operand. Nothing if the operand isn't passed to this successor.
PYXO_EXPORT std::optional<BlockArgument> getBranchSuccessorArgument(const SuccessorOperands &operands,
                                                                    unsigned operandIndex, Block *successor);
/// Checks that a branch passes as many values as the successor has arguments, with matching types.
PYXO_EXPORT dosk::LogicalResult verifyBranchSuccessorOperands(Operation *op, unsigned index,
                                                              const SuccessorOperands &operands);

}  // namespace detail

}  // namespace pyxo
