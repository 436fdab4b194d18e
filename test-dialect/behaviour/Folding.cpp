#include "test-dialect/ops/Folding.h"

#include "pyxo/dialects/func/FuncOps.h"
#include "pyxo/rewrite/PatternRewriter.h"
#include "test-dialect/behaviour/Folding.h"

// What operations fold to, and how they like to be written instead. Returning the operation's own result says
// that it has changed in place.

using namespace pyxo;

PYXO_DEFINE_EXPLICIT_TYPE_ID(test::ManualCppOpWithFold)

namespace test {

OpFoldResult TestOpConstant::fold(FoldAdaptor) { return getValue(); }

// Whether the values fit is for those to see who ask: types, and the number of results, are free.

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

// In place.

OpFoldResult TestOpInPlaceFold::fold(FoldAdaptor adaptor) {
  if (!adaptor.getOp() || getAttrAttr())
    return {};
  // A constant that the attribute can't hold leaves nothing behind, so the operation will say the same next
  // time.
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

/// A weighted sum: the first operand once, the others twice, those in groups three times, each block four
/// times. What is unknown adds nothing.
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

// Beside the fold of their trait.

OpFoldResult TestInvolutionTraitFailingOperationFolderOp::fold(FoldAdaptor) { return {}; }

OpFoldResult TestInvolutionTraitSuccesfulOperationFolderOp::fold(FoldAdaptor) {
  Value operand = getOperand();
  return operand.getDefiningOp() ? OpFoldResult(operand) : OpFoldResult();
}

// Patterns.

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
