#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "pyxo/ir/PointerMap.h"
#include "pyxo/ir/Region.h"

namespace pyxo {

/// Which blocks of a region control must have passed to get to another. Good as long as the region's blocks
/// and their successors stay as they are.
class PYXO_EXPORT DominatorTree {
public:
  explicit DominatorTree(const Region &region);

  /// Whether control can get there from the entry block.
  bool isReachable(const Block *block) const { return numbers.find(block) != nullptr; }
  /// Whether each way from the entry block to `block` leads through `dominator`. A block dominates itself.
  /// Blocks that can't be reached dominate nothing and are dominated by every block.
  bool dominates(const Block *dominator, const Block *block) const;

private:
  /// The place of a block among the blocks of the tree, each followed at once by those that it dominates.
  struct Place {
    unsigned first = 0;
    unsigned size = 1;
  };

  /// Numbers of the reachable blocks.
  detail::PointerMap<unsigned> numbers;
  std::vector<Place> places;
};

/// Whether the region's values must be defined before they are used. Nobody knows what order means to an
/// unregistered operation.
PYXO_EXPORT bool hasSSADominance(const Region &region);

/// Whether the first of two values that an operation uses is defined after the other. Finds out without a
/// tree, so that it costs little where blocks change all the time.
PYXO_EXPORT bool comesAfter(Value value, Value other, Operation *user);

/// Tells which values there are at a place, by the rules of the verifier. Good as long as the regions that it
/// was asked about keep their blocks and successors.
class PYXO_EXPORT Dominance {
public:
  /// Whether the value is there when the operation runs.
  bool isDefined(Value value, Operation *user);
  const DominatorTree &getTree(const Region &region);
  /// For a region that has changed, or that nobody will ask about again.
  void forget(const Region &region) { trees.erase(&region); }

private:
  std::unordered_map<const Region *, std::unique_ptr<DominatorTree>> trees;
};

}  // namespace pyxo
