#include "test-dialect/ops/Folding.h"

#include "pyxo/dialects/func/FuncOps.h"
#include "pyxo/rewrite/PatternRewriter.h"
#include "test-dialect/behaviour/Folding.h"

// `fold` functions and canonicalization patterns. A `fold` that returns the operation's own result has
// changed the operation in place.

using namespace pyxo;

PYXO_DEFINE_EXPLICIT_TYPE_ID(test::ManualCppOpWithFold)

namespace test {

OpFoldResult TestOpConstant::fold(FoldAdaptor) { return getValue(); }

// The following folds return their operands without comparing their types and number with those of the
// results: the callers check that.

OpFoldResult TestOpWithRegionFold::fold(FoldAdaptor) { return getOperand(); }

dosk::LogicalResult TestOpWithVariadicResultsAndFolder::fold(FoldAdaptor,
                                                             dosk::SmallVectorImpl<OpFoldResult> &results) {
  for (Value operand : getOperands())
    results.push_back(operand);
  return dosk::success();
}

OpFoldResult ManualCppOpWithFold::fold(dosk::ArrayRef<Attribute> operands) {
  return operands.empty() ? Attribute() : operands.front();
}

// Folds that change the operation in place.

OpFoldResult TestOpInPlaceFold::fold(FoldAdaptor adaptor) {
  if (!adaptor.getOp() || getAttrAttr())
    return {};
  // If the attribute can't hold the constant, it stays unset, and the operation folds again at the next
  // visit.
  auto constant = dyn_cast<IntegerAttr>(adaptor.getOp());
  setAttrAttr(constant && constant.getType().isSignlessInteger(32) ? constant : IntegerAttr());
  return getResult();
}

OpFoldResult TestOpInPlaceSelfFold::fold(FoldAdaptor) {
  if (getFolded())
    return {};
  setFolded(true);
  return getResult();
}

dosk::LogicalResult TestOpInPlaceFoldSuccess::fold(FoldAdaptor, dosk::SmallVectorImpl<OpFoldResult> &) {
  return dosk::success();
}

/// Folds to a weighted sum of the constant operands and the number of blocks. The weights tell the groups
/// apart: 1 for the first operand, 2 for variadic operands, 3 for nested groups, 4 for blocks. Unknown
/// operands add nothing.
OpFoldResult TestOpFoldWithFoldAdaptor::fold(FoldAdaptor adaptor) {
  if (!getType())
    return {};
  uint64_t sum = 0;
  auto add = [&](uint64_t weight, Attribute constant) {
    if (auto integer = dyn_cast<IntegerAttr>(constant))
      sum += weight * static_cast<uint64_t>(integer.getValue().getSExtValue());
  };
  add(1, adaptor.getOp());
  for (Attribute constant : adaptor.getVariadic())
    add(2, constant);
  for (dosk::ArrayRef<Attribute> group : adaptor.getVarOfVar())
    for (Attribute constant : group)
      add(3, constant);
  sum += 4 * getBody().size();
  return IntegerAttr::get(getType(), static_cast<int64_t>(sum));
}

// Operations with a `fold` of their own and a trait that can fold them, too.

OpFoldResult TestInvolutionTraitFailingOperationFolderOp::fold(FoldAdaptor) { return {}; }

OpFoldResult TestInvolutionTraitSuccesfulOperationFolderOp::fold(FoldAdaptor) {
  Value operand = getOperand();
  return operand.getDefiningOp() ? OpFoldResult(operand) : OpFoldResult();
}

// Canonicalization patterns.

namespace {

struct FoldToCallOpPattern : OpRewritePattern<FoldToCallOp> {
  explicit FoldToCallOpPattern(PYXOContext *context) : OpRewritePattern(context) {
    setDebugName("FoldToCallOpPattern");
  }
  dosk::LogicalResult matchAndRewrite(FoldToCallOp op, PatternRewriter &rewriter) const override {
    rewriter.replaceOpWithNewOp<func::CallOp>(op, TypeRange(), op.getCalleeAttr(), ArrayAttr(), ArrayAttr(),
                                              ValueRange());
    return dosk::success();
  }
};

struct TestRemoveOpWithInnerOps : OpRewritePattern<TestOpWithRegionPattern> {
  explicit TestRemoveOpWithInnerOps(PYXOContext *context) : OpRewritePattern(context) {
    setDebugName("TestRemoveOpWithInnerOps");
  }
  dosk::LogicalResult matchAndRewrite(TestOpWithRegionPattern op, PatternRewriter &rewriter) const override {
    rewriter.eraseOp(op);
    return dosk::success();
  }
};

}  // namespace

void FoldToCallOp::getCanonicalizationPatterns(RewritePatternSet &patterns, PYXOContext *context) {
  patterns.add<FoldToCallOpPattern>(context);
}

void TestOpWithRegionPattern::getCanonicalizationPatterns(RewritePatternSet &patterns, PYXOContext *context) {
  patterns.add<TestRemoveOpWithInnerOps>(context);
}

}  // namespace test
