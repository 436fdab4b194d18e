#pragma once

#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

#include "pyxo/interfaces/RegionKind.h"
#include "pyxo/ir/PointerMap.h"
#include "pyxo/ir/Region.h"

namespace pyxo {

/// The dominance relation between the blocks of a region. Valid until the blocks or their successors change.
class PYXO_EXPORT DominatorTree {
public:
  explicit DominatorTree(const Region &region);

  /// Whether control flow can reach the block from the entry block.
  bool isReachable(const Block *block) const { return numbers.find(block) != nullptr; }
  /// Whether every path from the entry block to `block` goes through `dominator`. A block dominates itself.
  /// An unreachable block is dominated by every block, but doesn't dominate any reachable block.
  bool dominates(const Block *dominator, const Block *block) const;

private:
  /// A block with all blocks that it dominates. In a pre-order walk of the dominator tree, the block is at
  /// `position`, and the others follow it directly.
  struct Subtree {
    unsigned position = 0;
    unsigned size = 1;
  };

  /// Maps each reachable block to its number, which is its index in `subtrees`.
  detail::PointerMap<unsigned> numbers;
  std::vector<Subtree> subtrees;
};

/// Whether the order of operations in the region matters. `std::nullopt` if the region has no parent or its
/// parent is unregistered, since the meaning of the region is then unknown.
PYXO_EXPORT std::optional<RegionKind> getRegionKind(const Region &region);

/// Whether `value` is defined after `other`. Only valid if some operation can use both values. Needs no
/// dominator tree, so it is cheap even if blocks change often.
PYXO_EXPORT bool comesAfter(Value value, Value other);

/// Determines which values an operation can use, by the rules of the verifier. Valid until the blocks or
/// successors of the regions in question change.
class PYXO_EXPORT Dominance {
public:
  /// Whether the value is defined when `user` runs.
  bool isDefined(Value value, Operation *user);
  const DominatorTree &getTree(const Region &region);
  /// Must be called after a region has changed. Also saves memory if a region is no longer needed.
  void forget(const Region &region) { trees.erase(&region); }

private:
  std::unordered_map<const Region *, std::unique_ptr<DominatorTree>> trees;
};

}  // namespace pyxo
