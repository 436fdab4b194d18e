#include "pyxo/ir/Dominance.h"

#include <algorithm>

#include "dosk/OrderedSet.h"
#include "pyxo/interfaces/RegionKindInterface.h"
#include "pyxo/ir/Operation.h"

namespace pyxo {

namespace {

constexpr unsigned none = ~0u;

/// The blocks of a region as a graph. Numbers them in the order in which a depth-first search first reaches
/// them.
struct FlowGraph {
  /// An edge into a block. All edges into the same block form a linked list.
  struct Edge {
    unsigned from;
    unsigned next;
  };

  /// For each block, the block from which the search first reached it. `none` for the entry block.
  std::vector<unsigned> visitedFrom;
  std::vector<unsigned> firstEdgeInto;
  std::vector<Edge> edges;

  FlowGraph(const Region &region, detail::PointerMap<unsigned> &numbers) {
    if (region.empty())
      return;
    struct Visit {
      unsigned number;
      BlockRange successors;
      size_t nextSuccessor = 0;
    };
    std::vector<Visit> visits;
    auto enter = [&](Block *block, unsigned from) {
      auto number = static_cast<unsigned>(numbers.size());
      numbers.insert(block, number);
      visitedFrom.push_back(from);
      firstEdgeInto.push_back(none);
      visits.push_back({number, block->getSuccessors()});
      return number;
    };

    enter(&region.front(), none);
    while (!visits.empty()) {
      Visit &visit = visits.back();
      if (visit.nextSuccessor == visit.successors.size()) {
        visits.pop_back();
        continue;
      }
      unsigned from = visit.number;
      Block *successor = visit.successors[visit.nextSuccessor++];
      // An unverified operation may lack a successor, or have one in another region.
      if (!successor || successor->getParent() != &region)
        continue;
      const unsigned *known = numbers.find(successor);
      unsigned to = known ? *known : enter(successor, from);
      edges.push_back({from, firstEdgeInto[to]});
      firstEdgeInto[to] = static_cast<unsigned>(edges.size() - 1);
    }
  }

  unsigned size() const { return static_cast<unsigned>(visitedFrom.size()); }
};

/// Finds the immediate dominator of each block with the algorithm of Lengauer and Tarjan. The time is nearly
/// linear for every graph.
class DominatorFinder {
public:
  explicit DominatorFinder(const FlowGraph &graph)
      : graph(graph), forest(graph.size(), none), best(graph.size()), semidominators(graph.size()) {
    for (unsigned i = 0; i < graph.size(); ++i)
      best[i] = semidominators[i] = i;
  }

  std::vector<unsigned> run() {
    std::vector<unsigned> dominators(graph.size(), 0);
    // For each semidominator, a linked list of the blocks whose dominators are still to be found.
    std::vector<unsigned> firstWaiting(graph.size(), none);
    std::vector<unsigned> nextWaiting(graph.size(), none);

    for (unsigned block = graph.size(); block-- > 1;) {
      for (unsigned edge = graph.firstEdgeInto[block]; edge != none; edge = graph.edges[edge].next)
        semidominators[block] =
            std::min(semidominators[block], semidominators[findBest(graph.edges[edge].from)]);
      nextWaiting[block] = firstWaiting[semidominators[block]];
      firstWaiting[semidominators[block]] = block;

      unsigned parent = graph.visitedFrom[block];
      forest[block] = parent;
      for (unsigned waiting = firstWaiting[parent]; waiting != none; waiting = nextWaiting[waiting]) {
        unsigned candidate = findBest(waiting);
        dominators[waiting] = semidominators[candidate] < semidominators[waiting] ? candidate : parent;
      }
      firstWaiting[parent] = none;
    }
    for (unsigned block = 1; block < graph.size(); ++block)
      if (dominators[block] != semidominators[block])
        dominators[block] = dominators[dominators[block]];
    return dominators;
  }

private:
  /// Follows `forest` from `block` upwards and returns the block with the smallest semidominator, without
  /// considering the root. Shortens the path for later calls.
  unsigned findBest(unsigned block) {
    if (forest[block] == none)
      return block;
    path.clear();
    for (unsigned step = block; forest[forest[step]] != none; step = forest[step])
      path.push_back(step);
    for (; !path.empty(); path.pop_back()) {
      unsigned step = path.back();
      unsigned above = forest[step];
      if (semidominators[best[above]] < semidominators[best[step]])
        best[step] = best[above];
      forest[step] = forest[above];
    }
    return best[block];
  }

  const FlowGraph &graph;
  std::vector<unsigned> forest;
  std::vector<unsigned> best;
  std::vector<unsigned> semidominators;
  std::vector<unsigned> path;
};

}  // namespace

DominatorTree::DominatorTree(const Region &region) {
  FlowGraph graph(region, numbers);
  std::vector<unsigned> dominators = DominatorFinder(graph).run();
  // Gives each block its position in a pre-order walk of the dominator tree. The number of a block is larger
  // than the numbers of its dominators. So a single backward pass adds up the sizes of the subtrees, and a
  // single forward pass assigns the positions.
  subtrees.resize(graph.size());
  for (unsigned block = graph.size(); block-- > 1;)
    subtrees[dominators[block]].size += subtrees[block].size;
  std::vector<unsigned> nextFree(graph.size(), 1);
  for (unsigned block = 1; block < graph.size(); ++block) {
    unsigned &free = nextFree[dominators[block]];
    subtrees[block].position = free;
    nextFree[block] = free + 1;
    free += subtrees[block].size;
  }
}

bool DominatorTree::dominates(const Block *dominator, const Block *block) const {
  const unsigned *inner = numbers.find(block);
  if (!inner)
    return true;
  const unsigned *outer = numbers.find(dominator);
  return outer && subtrees[*inner].position - subtrees[*outer].position < subtrees[*outer].size;
}

std::optional<RegionKind> getRegionKind(const Region &region) {
  Operation *parent = region.getParentOp();
  if (!parent || !parent->isRegistered())
    return std::nullopt;
  auto interface = dyn_cast<RegionKindInterface>(parent);
  return interface ? interface.getRegionKind(region.getRegionNumber()) : RegionKind::SSACFG;
}

bool comesAfter(Value value, Value other) {
  Block *block = value.getParentBlock(), *otherBlock = other.getParentBlock();
  if (block == otherBlock) {
    Operation *definition = value.getDefiningOp(), *otherDefinition = other.getDefiningOp();
    return definition && (!otherDefinition || otherDefinition->isBeforeInBlock(definition));
  }
  Region *region = block->getParent(), *otherRegion = otherBlock->getParent();
  if (region != otherRegion || !region)
    return region && otherRegion && otherRegion->isProperAncestor(region);
  // Some operation can use both values, so one block dominates the other. Searches backward from both, but
  // not beyond the other block: only the search from the dominating block reaches the entry block. Both
  // searches take turns, so the shorter one decides.
  struct Search {
    Block *stop;
    dosk::SetVector<Block *> found;
    size_t next = 0;
  };
  Search searches[] = {{otherBlock, {block}}, {block, {otherBlock}}};
  for (bool isFromOther = false;; isFromOther = !isFromOther) {
    auto &[stop, found, next] = searches[isFromOther];
    if (next == found.size())
      return !isFromOther;
    Block *current = found[next++];
    if (!current || current == stop)
      continue;
    if (current->isEntryBlock())
      return isFromOther;
    for (BlockOperand &use : current->getUses())
      found.insert(use.getOwner()->getBlock());
  }
}

const DominatorTree &Dominance::getTree(const Region &region) {
  std::unique_ptr<DominatorTree> &tree = trees[&region];
  if (!tree)
    tree = std::make_unique<DominatorTree>(region);
  return *tree;
}

bool Dominance::isDefined(Value value, Operation *user) {
  Operation *definition = value.getDefiningOp();
  Block *block = definition ? definition->getBlock() : BlockArgument::castFrom(value).getOwner();
  auto isBefore = [&](Operation *ancestor) {
    return block == ancestor->getBlock() && (!definition || definition->isBeforeInBlock(ancestor));
  };
  if (!block)
    return false;
  // Most values are used in their own block.
  if (isBefore(user))
    return true;
  Region *region = block->getParent();
  // A block outside any region has no relation to other blocks, so there is nothing to check.
  if (!region)
    return true;
  Operation *ancestor = region->findAncestorOpInRegion(*user);
  if (!ancestor)
    return false;
  if (isBefore(ancestor) || getRegionKind(*region) != RegionKind::SSACFG)
    return true;
  if (region->hasOneBlock())
    return false;
  // Control flow never reaches an unreachable block. So its operations never run too early.
  const DominatorTree &tree = getTree(*region);
  return !tree.isReachable(ancestor->getBlock()) ||
         (ancestor->getBlock() != block && tree.dominates(block, ancestor->getBlock()));
}

}  // namespace pyxo
