#pragma once

#include <gtest/gtest.h>

#include <functional>

#include "SmallDialect.h"
#include "pyxo/ir/Traits.h"
#include "pyxo/ir/Verifier.h"
#include "pyxo/rewrite/GreedyPatternDriver.h"
#include "pyxo/text/Parser.h"

namespace pyxo {

/// A constant, which is stored in its attribute "value".
struct ConstantOp : SmallOp<ConstantOp, OpTrait::ConstantLike> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "t.constant"; }
  OpFoldResult fold(dosk::ArrayRef<Attribute>) { return getOperation()->getAttr("value"); }
};

/// Folds to its operand if the operand is a constant.
struct CopyOp : SmallOp<CopyOp> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "t.copy"; }
  OpFoldResult fold(dosk::ArrayRef<Attribute> constants) { return constants.front(); }
};

/// Folds to its operand if the operand is the result of another "t.again".
struct AgainOp : SmallOp<AgainOp, OpTrait::IsIdempotent> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "t.again"; }
};

/// Folds to its operands if it has as many results as operands. Counts the calls of `fold`.
struct PartsOp : SmallOp<PartsOp> {
  using SmallOp::SmallOp;
  struct FoldAdaptor {
    FoldAdaptor(dosk::ArrayRef<Attribute> constants, PartsOp) : constants(constants) {}
    dosk::ArrayRef<Attribute> constants;
  };
  static dosk::StringRef getOperationName() { return "t.parts"; }
  dosk::LogicalResult fold(FoldAdaptor adaptor, dosk::SmallVectorImpl<OpFoldResult> &results) {
    ++folds;
    Operation *op = getOperation();
    if (op->getNumOperands() != op->getNumResults())
      return dosk::failure();
    for (unsigned i = 0; i < op->getNumOperands(); ++i)
      results.push_back(adaptor.constants[i] ? OpFoldResult(adaptor.constants[i])
                                             : OpFoldResult(op->getOperand(i)));
    return dosk::success();
  }
  static inline unsigned folds = 0;
};

/// Folds in place without end: each fold adds or removes the attribute "on".
struct FlipOp : SmallOp<FlipOp> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "t.flip"; }
  OpFoldResult fold(dosk::ArrayRef<Attribute>) {
    Operation *op = getOperation();
    if (!op->removeAttr("on"))
      op->setAttr("on", UnitAttr::get(op->getContext()));
    return op->getResult(0);
  }
};

/// Always reports that it folded in place, but never changes anything.
struct ClaimOp : SmallOp<ClaimOp> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "t.claim"; }
  OpFoldResult fold(dosk::ArrayRef<Attribute>) { return getOperation()->getResult(0); }
};

/// Folds in place: replaces its first successor by its last one.
struct GotoOp : SmallOp<GotoOp> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "t.goto"; }
  OpFoldResult fold(dosk::ArrayRef<Attribute>) {
    Operation *op = getOperation();
    op->setSuccessor(op->getSuccessors().back(), 0);
    return op->getResult(0);
  }
};

/// Folds in place: copies the attribute "mark" from the operation that defines its operand.
struct MarkOp : SmallOp<MarkOp> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "t.mark"; }
  OpFoldResult fold(dosk::ArrayRef<Attribute>) {
    Operation *op = getOperation();
    return takeMark(op, op->getOperand(0).getDefiningOp()) ? op->getResult(0) : Value();
  }
  static bool takeMark(Operation *op, Operation *from) {
    if (!from || !from->hasAttr("mark") || op->hasAttr("mark"))
      return false;
    op->setAttr("mark", from->getAttr("mark"));
    return true;
  }
};

/// Folds in place: if the operand is the result of another "t.shorten", uses the operand of that operation.
struct ShortenOp : SmallOp<ShortenOp> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "t.shorten"; }
  OpFoldResult fold(dosk::ArrayRef<Attribute>) {
    Value start = findStart(getOperation());
    if (!start)
      return Value();
    getOperation()->setOperand(0, start);
    return getOperation()->getResult(0);
  }
  /// The operand of the previous operation in a chain. Null if `op` begins the chain or uses this value
  /// already.
  static Value findStart(Operation *op) {
    Operation *previous = op->getOperand(0).getDefiningOp();
    if (!previous || previous->getName() != op->getName() || previous->getOperand(0) == op->getOperand(0))
      return Value();
    return previous->getOperand(0);
  }
};

/// First folds in place: drops its operands. Then folds to the constant in its attribute "value", if it has
/// one.
struct DropOp : SmallOp<DropOp> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "t.drop"; }
  OpFoldResult fold(dosk::ArrayRef<Attribute>) {
    Operation *op = getOperation();
    if (op->getNumOperands() == 0)
      return op->getAttr("value");
    op->setOperands(ValueRange());
    return op->getResult(0);
  }
};

/// Is built with a body. Folds to its operand.
struct BodyOp : SmallOp<BodyOp> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "t.body"; }
  static void build(OpBuilder &builder, OperationState &state, Value operand) {
    state.addOperands(operand);
    state.addTypes(operand.getType());
    OpBuilder::InsertionGuard guard(builder);
    builder.createBlock(state.addRegion());
    builder.create(state.location, "x.inner", {});
  }
  OpFoldResult fold(dosk::ArrayRef<Attribute>) { return getOperation()->getOperand(0); }
};

/// The base of tests that rewrite a program. The program may contain any operation; the operations of dialect
/// "t" fold.
class RewritingTest : public testing::Test {
protected:
  using Rewrite = std::function<dosk::LogicalResult(Operation *, PatternRewriter &)>;

  struct FoldingDialect : Dialect {
    explicit FoldingDialect(PYXOContext *context)
        : Dialect(getDialectNamespace(), context, TypeID::get<FoldingDialect>()) {
      addOperations<ConstantOp, CopyOp, AgainOp, PartsOp, FlipOp, ClaimOp, GotoOp, MarkOp, ShortenOp, DropOp,
                    BodyOp>();
    }
    static dosk::StringRef getDialectNamespace() { return "t"; }
    Operation *materializeConstant(OpBuilder &builder, Attribute value, Type type,
                                   Location location) override {
      Operation *constant = builder.create<ConstantOp>(location, type);
      constant->setAttr("value", value);
      return constant;
    }
  };

  RewritingTest() {
    context.allowUnregisteredDialects();
    context.getOrLoadDialect<FoldingDialect>();
  }
  ~RewritingTest() override {
    if (module) {
      EXPECT_TRUE(succeeded(verify(module.get())));
    }
  }

  void parse(dosk::StringRef text) {
    module = parseSourceText(&context, "input", text.str());
    ASSERT_TRUE(module);
  }
  Region &body() { return module->getRegion(0); }

  /// Returns the first operation with this name. `name` is given without the dialect prefix.
  Operation *find(dosk::StringRef name) {
    Operation *found = nullptr;
    module->walk([&](Operation *op) {
      if (!found && op->getName().stripDialect() == name)
        found = op;
    });
    return found;
  }

  /// Returns the names of all operations: "a b{c | d}" means `a` and then `b`, which has two blocks.
  static std::string outline(Region &region) {
    std::string text;
    for (Block &block : region) {
      if (!block.isEntryBlock())
        text += " | ";
      for (Operation &op : block) {
        text += (&op == &block.front() ? "" : " ") + op.getName().stripDialect().str();
        for (Region &nested : op.getRegions())
          text += "{" + outline(nested) + "}";
      }
    }
    return text;
  }
  std::string outline() { return outline(body()); }

  void addPattern(dosk::StringRef root, Rewrite rewrite, PatternBenefit benefit = 1) {
    patterns.add(std::make_unique<FunctionPattern>(root, benefit, &context, std::move(rewrite)));
  }
  /// Adds a pattern that replaces the operation `from` by a new operation `to`.
  void addRenaming(dosk::StringRef from, dosk::StringRef to) {
    addPattern(from, [to](Operation *op, PatternRewriter &rewriter) {
      rewriter.replaceOp(op, makeLike(op, to, rewriter));
      return dosk::success();
    });
  }
  static Operation *makeLike(Operation *op, dosk::StringRef name, OpBuilder &builder) {
    return builder.create(op->getLoc(), name, op->getOperands(), op->getResultTypes());
  }
  /// Copies the attribute "mark" as the fold of "t.mark" does, but in a pattern.
  static dosk::LogicalResult takeMark(Operation *op, Operation *from, PatternRewriter &rewriter) {
    if (!MarkOp::takeMark(op, from))
      return dosk::failure();
    rewriter.finalizeOpModification(op);
    return dosk::success();
  }
  /// Does in a pattern what "t.shorten" does in its fold, but replaces the operation.
  static dosk::LogicalResult shorten(Operation *op, PatternRewriter &rewriter) {
    Value start = ShortenOp::findStart(op);
    if (!start)
      return dosk::failure();
    rewriter.replaceOp(op, rewriter.create(op->getLoc(), op->getName(), start, op->getResultTypes()));
    return dosk::success();
  }
  static Operation *getProducer(Operation *op) { return op->getOperand(0).getDefiningOp(); }
  FrozenRewritePatternSet takePatterns() {
    FrozenRewritePatternSet frozen(std::move(patterns));
    patterns = RewritePatternSet(&context);
    return frozen;
  }

  PYXOContext context;
  Type i32 = IntegerType::get(&context, 32);
  OwnedOperation module;
  RewritePatternSet patterns{&context};

private:
  class FunctionPattern : public RewritePattern {
  public:
    FunctionPattern(dosk::StringRef root, PatternBenefit benefit, PYXOContext *context, Rewrite rewrite)
        : RewritePattern(root, benefit, context), rewrite(std::move(rewrite)) {}
    dosk::LogicalResult matchAndRewrite(Operation *op, PatternRewriter &rewriter) const override {
      return rewrite(op, rewriter);
    }

  private:
    Rewrite rewrite;
  };
};

}  // namespace pyxo
