#include "pyxo/ir/Dominance.h"

#include <gtest/gtest.h>

#include <random>
#include <set>

#include "pyxo/ir/Builders.h"

namespace pyxo {
namespace {

/// A region whose blocks end in unregistered operations with the given successors.
class FlowGraph {
public:
  explicit FlowGraph(const std::vector<std::vector<int>> &successors) {
    context.allowUnregisteredDialects();
    OpBuilder builder(&context);
    for (size_t i = 0; i < successors.size(); ++i)
      blocks.push_back(&region.emplaceBlock());
    for (size_t i = 0; i < successors.size(); ++i) {
      dosk::SmallVector<Block *, 4> targets;
      for (int successor : successors[i])
        targets.push_back(blocks[successor]);
      builder.setInsertionPointToEnd(blocks[i]);
      builder.create(builder.getUnknownLoc(), "flow.branch", {}, {}, {}, BlockRange(targets));
    }
  }

  /// Returns the blocks that are reachable from the entry without passing through `avoided`.
  std::set<Block *> reachWithout(Block *avoided) const {
    std::set<Block *> reached;
    std::vector<Block *> open{blocks[0]};
    while (!open.empty()) {
      Block *block = open.back();
      open.pop_back();
      if (block == avoided || !reached.insert(block).second)
        continue;
      for (Block *successor : block->getSuccessors())
        open.push_back(successor);
    }
    return reached;
  }

  PYXOContext context;
  Region region;
  std::vector<Block *> blocks;
};

/// Compares the tree with the definition: a block dominates all blocks that can only be reached through it.
void expectDominanceByDefinition(const FlowGraph &graph) {
  DominatorTree tree(graph.region);
  std::set<Block *> reachable = graph.reachWithout(nullptr);
  for (Block *dominator : graph.blocks) {
    std::set<Block *> others = graph.reachWithout(dominator);
    EXPECT_EQ(tree.isReachable(dominator), reachable.count(dominator) != 0);
    for (Block *block : graph.blocks)
      ASSERT_EQ(tree.dominates(dominator, block),
                !reachable.count(block) || (reachable.count(dominator) && !others.count(block)));
  }
}

TEST(DominanceTest, AgreesWithDefinitionOnRandomGraphs) {
  std::mt19937 random(17);
  for (int round = 0; round < 300; ++round) {
    size_t size = 1 + random() % 24;
    std::vector<std::vector<int>> successors(size);
    for (auto &targets : successors)
      for (unsigned i = random() % 4; i > 0; --i)
        targets.push_back(static_cast<int>(random() % size));
    expectDominanceByDefinition(FlowGraph(successors));
  }
}

/// Text and passes can produce a null successor, or a successor in another region. Dominance may be computed
/// before the verifier reports this.
TEST(DominanceTest, IgnoresInvalidSuccessors) {
  FlowGraph graph({{1, 2}, {2}, {}});
  Region elsewhere;
  graph.blocks[0]->back().setSuccessor(nullptr, 0);
  graph.blocks[1]->back().setSuccessor(&elsewhere.emplaceBlock(), 0);
  DominatorTree tree(graph.region);
  EXPECT_FALSE(tree.isReachable(graph.blocks[1]));
  EXPECT_TRUE(tree.dominates(graph.blocks[0], graph.blocks[2]));
  graph.blocks[1]->back().erase();
}

}  // namespace
}  // namespace pyxo
