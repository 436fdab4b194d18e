#pragma once

#include <optional>

#include "pyxo/ir/Ranges.h"

// The words in which operations say how control moves between blocks and regions, and which values go along.

namespace pyxo {

/// What a branch hands to the arguments of a successor block: first values that it makes while it runs, of
/// which only the number is known, then some of its operands.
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
  /// The operand for a block argument, or null for one that is made while the branch runs.
  Value operator[](unsigned index) const {
    return isProduced(index) ? Value() : forwarded[index - producedCount].get();
  }

private:
  unsigned producedCount;
  MutableOperandRange forwarded;
};

/// Where control leaves for a region, or for what follows the operation that holds the regions: that
/// operation itself, or a terminator in one of its regions.
class PYXO_EXPORT RegionBranchPoint {
public:
  static RegionBranchPoint parent() { return RegionBranchPoint(nullptr); }
  explicit RegionBranchPoint(Operation *terminator) : terminator(terminator) {}

  bool isParent() const { return terminator == nullptr; }
  /// Null for the parent.
  Operation *getTerminator() const { return terminator; }
  /// The region that control leaves, or null for the parent.
  Region *getRegion() const;
  friend bool operator==(RegionBranchPoint, RegionBranchPoint) = default;

private:
  Operation *terminator;
};

/// Where control goes: into a region, whose entry block takes the values as arguments, or back to the
/// operation that holds the regions, which takes them as results.
class RegionSuccessor {
public:
  static RegionSuccessor parent() { return RegionSuccessor(nullptr, true); }
  RegionSuccessor(Region *region) : RegionSuccessor(region, false) {}

  bool isParent() const { return toParent; }
  /// Null for the parent. An operation may also name a region that it does not have.
  Region *getRegion() const { return region; }
  friend bool operator==(RegionSuccessor, RegionSuccessor) = default;

private:
  RegionSuccessor(Region *region, bool toParent) : region(region), toParent(toParent) {}

  Region *region;
  bool toParent;
};

/// How often a region runs each time its operation does.
struct InvocationBounds {
  unsigned lower = 0;
  /// Nothing when there is no limit.
  std::optional<unsigned> upper;

  static InvocationBounds getUnknown() { return {}; }
  friend bool operator==(const InvocationBounds &, const InvocationBounds &) = default;
};

namespace detail {

/// The block argument that an operand is handed to by the operands for one successor, or nothing.
PYXO_EXPORT std::optional<BlockArgument> getBranchSuccessorArgument(const SuccessorOperands &operands,
                                                                    unsigned operandIndex, Block *successor);
/// Holds what a branch hands to one successor against the arguments there.
PYXO_EXPORT dosk::LogicalResult verifyBranchSuccessorOperands(Operation *op, unsigned index,
                                                              const SuccessorOperands &operands);

}  // namespace detail

}  // namespace pyxo
