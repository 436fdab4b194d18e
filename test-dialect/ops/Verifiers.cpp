#include "test-dialect/ops/Constraints.h"

// Operations that show what the verifier checks, and in which order.

using namespace generator;

static const Definitions verifiers = [] {
  op("TestVerifiersOp", "verifiers")
      .operand("input", I32)
      .region("region", oneBlock)
      .traits(SingleBlock, NoTerminator, IsIsolatedFromAbove)
      .verifier()
      .regionVerifier();
  op("FourEqualsFive", "four_equals_five").predicate("4 equals 5", "false");

  // Operations that need a certain parent.
  op("ParentOp", "parent").region("region");
  op("ParentOp1", "parent1").region("region");
  op("ChildOp", "child").traits(hasParent({"ParentOp"}));
  op("ChildWithParentOneOf", "child_with_parent_one_of").traits(hasParent({"ParentOp", "ParentOp1"}));
  op("ChildWithAncestor", "child_with_ancestor").traits(hasAncestor({"ParentOp"}));
  op("ChildWithAncestorOneOf", "child_with_ancestor_one_of").traits(hasAncestor({"ParentOp", "ParentOp1"}));
};
