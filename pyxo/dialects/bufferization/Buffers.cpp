#include "pyxo/dialects/bufferization/Buffers.h"

#include <unordered_set>

#include "pyxo/ir/BuiltinOps.h"

namespace pyxo::bufferization {

using dosk::failure;

dosk::FailureOr<Value> getBuffer(RewriterBase &, Value value, const BufferizationOptions &,
                                 const BufferizationState &) {
  if (isa<BufferLikeType>(value.getType()))
    return value;
  auto cast = dyn_cast<UnrealizedConversionCastOp>(value.getDefiningOp());
  if (!cast || cast->getNumOperands() != 1 || !isa<BufferLikeType>(cast->getOperand(0).getType()))
    return failure();
  return cast->getOperand(0);
}

dosk::FailureOr<BufferLikeType> getBufferType(Value value, const BufferizationOptions &options,
                                              const BufferizationState &state) {
  if (!value)
    return failure();
  if (auto buffer = dyn_cast<BufferLikeType>(value.getType()))
    return buffer;
  dosk::FailureOr<BufferLikeType> type = BufferLikeType();
  auto tensor = dyn_cast<TensorLikeType>(value.getType());
  if (tensor && options.convertTensorType) {
    auto definition = dyn_cast<BufferizableOpInterface>(value.getDefiningOp());
    dosk::SmallVector<Value, 6> invocationStack;
    type = definition ? definition.getBufferType(value, options, state, invocationStack)
                      : options.convertTensorType(tensor, Attribute(), options);
  }
  if (succeeded(type) && !*type)
    return emitError(value.getLoc()) << "no buffer type is known for " << value.getType();
  return type;
}

void replaceOpWithBufferizedValues(RewriterBase &rewriter, Operation *op, ValueRange values) {
  OpBuilder::InsertionGuard guard(rewriter);
  rewriter.setInsertionPoint(op);
  dosk::SmallVector<Value> replacements(values.begin(), values.end());
  for (OpResult result : op->getResults().take_front(replacements.size())) {
    Value &replacement = replacements[result.getResultNumber()];
    if (!result.use_empty() && replacement.getType() != result.getType())
      replacement = UnrealizedConversionCastOp::create(rewriter, op->getLoc(), result.getType(), replacement)
                        ->getResult(0);
  }
  rewriter.replaceOp(op, replacements);
}

namespace {

/// Collects erased operations, which must not be bufferized any more, for example those nested in a replaced
/// operation.
struct ErasedOperations : RewriterBase::Listener, pyxo::detail::DroppedRegionListener {
  void notifyBlockErased(Block *block) override {
    for (Operation &op : *block)
      notifyOperationErased(&op);
  }
  void notifyRegionDropped(Region &region) override {
    for (Block &block : region)
      notifyBlockErased(&block);
  }
  void notifyOperationErased(Operation *op) override {
    op->walk([&](Operation *nested) { operations.insert(nested); });
  }
  std::unordered_set<Operation *> operations;
};

}  // namespace

dosk::LogicalResult bufferizeAll(Operation *root, const BufferizationOptions &options) {
  dosk::SmallVector<BufferizableOpInterface> found;
  root->walk<WalkOrder::PreOrder>([&](Operation *op) {
    if (auto bufferizable = dyn_cast<BufferizableOpInterface>(op); bufferizable && op != root)
      found.push_back(bufferizable);
  });

  ErasedOperations erased;
  PatternRewriter rewriter(root->getContext(), &erased);
  BufferizationState state;
  for (BufferizableOpInterface op : found) {
    if (erased.operations.contains(op))
      continue;
    rewriter.setInsertionPoint(op);
    ErrorCounter errors;
    if (succeeded(op.bufferize(rewriter, options, state)))
      continue;
    return errors.getCount() == 0 ? op->emitOpError("can't work on buffers") : failure();
  }

  // Erases casts whose last user has been replaced.
  root->walk([](Operation *op) {
    if (isa<UnrealizedConversionCastOp>(op) && op->use_empty() && op->getNumOperands() == 1 &&
        isa<BufferLikeType>(op->getOperand(0).getType()))
      op->erase();
  });
  return dosk::success();
}

}  // namespace pyxo::bufferization
