#include "pyxo/dialects/StructuralConversions.h"

#include <algorithm>

#include "pyxo/dialects/cf/ControlFlowOps.h"
#include "pyxo/dialects/func/FuncOps.h"
#include "pyxo/interfaces/FunctionOpInterface.h"

namespace pyxo {

using dosk::failure;
using dosk::LogicalResult;
using dosk::SmallVector;
using dosk::success;

namespace {

/// Repeats the dictionary of an argument or result for each part that it was split into. Drops the
/// dictionaries of dropped arguments and results.
ArrayAttr convertAttributes(ArrayAttr attributes, dosk::ArrayRef<size_t> partCounts) {
  if (!attributes || attributes.size() != partCounts.size())
    return attributes;
  SmallVector<Attribute, 4> converted;
  for (size_t i = 0; i < partCounts.size(); ++i)
    converted.resize(converted.size() + partCounts[i], attributes[i]);
  return ArrayAttr::get(attributes.getContext(), converted);
}

/// For each original type: the number of types that replace it.
SmallVector<size_t, 4> countParts(const TypeConverter::SignatureConversion &conversion) {
  SmallVector<size_t, 4> counts;
  for (unsigned i = 0; i < conversion.getNumArguments(); ++i)
    counts.push_back(conversion.getArgument(i).inputCount);
  return counts;
}

class FunctionTypeConversion final : public ConversionPattern {
public:
  FunctionTypeConversion(const TypeConverter &converter, PYXOContext *context, PatternBenefit benefit)
      : ConversionPattern(converter, MatchAnyOpTypeTag(), benefit, context) {}

  using ConversionPattern::matchAndRewrite;
  /// Checks first whether the operation is a function. Otherwise, the operands of all other operations would
  /// be converted for nothing.
  LogicalResult matchAndRewrite(Operation *op, PatternRewriter &rewriter) const final {
    return isa<FunctionOpInterface>(op) ? ConversionPattern::matchAndRewrite(op, rewriter) : failure();
  }

  LogicalResult matchAndRewrite(Operation *op, dosk::ArrayRef<ValueRange>,
                                ConversionPatternRewriter &rewriter) const final {
    FunctionOpInterface function(op);
    const TypeConverter &converter = *getTypeConverter();
    TypeRange argumentTypes(function.getArgumentTypes()), resultTypes(function.getResultTypes());
    if (converter.isLegal(argumentTypes) && converter.isLegal(resultTypes))
      return failure();
    TypeConverter::SignatureConversion arguments(static_cast<unsigned>(argumentTypes.size()));
    TypeConverter::SignatureConversion results(static_cast<unsigned>(resultTypes.size()));
    if (failed(converter.convertSignatureArgs(argumentTypes, arguments)) ||
        failed(converter.convertSignatureArgs(resultTypes, results)))
      return rewriter.notifyMatchFailure(op, "the type converter can't convert all types of the function");
    Type converted = function.cloneTypeWith(TypeRange(arguments.getConvertedTypes()),
                                            TypeRange(results.getConvertedTypes()));
    if (!converted)
      return failure();
    Region *body = function.getCallableRegion();
    if (body && !body->empty()) {
      if (body->getNumArguments() != arguments.getNumArguments())
        return failure();
      // Converts only the first block: the patterns for branches convert the others.
      if (!converter.isLegal(argumentTypes))
        rewriter.applySignatureConversion(&body->front(), arguments, &converter);
    }
    rewriter.modifyOpInPlace(op, [&] {
      ArrayAttr argumentAttributes = function.getArgAttrsAttr();
      ArrayAttr resultAttributes = function.getResAttrsAttr();
      function.setFunctionTypeAttr(TypeAttr::get(converted));
      if (argumentAttributes)
        function.setArgAttrsAttr(convertAttributes(argumentAttributes, countParts(arguments)));
      if (resultAttributes)
        function.setResAttrsAttr(convertAttributes(resultAttributes, countParts(results)));
    });
    return success();
  }
};

class CallTypeConversion final : public OpConversionPattern<func::CallOp> {
public:
  using OpConversionPattern::matchAndRewrite;
  using OpConversionPattern::OpConversionPattern;

  LogicalResult matchAndRewrite(func::CallOp call, OneToNOpAdaptor adaptor,
                                ConversionPatternRewriter &rewriter) const final {
    TypeConverter::SignatureConversion results(call->getNumResults());
    if (failed(getTypeConverter()->convertSignatureArgs(call->getResultTypes(), results)))
      return rewriter.notifyMatchFailure(call, "the type converter can't convert all result types");
    SmallVector<size_t, 4> argumentParts, resultParts = countParts(results);
    SmallVector<Value, 4> operands;
    for (ValueRange values : adaptor.getOperands()) {
      operands.append(values.begin(), values.end());
      argumentParts.push_back(values.size());
    }
    auto converted = rewriter.create<func::CallOp>(
        call.getLoc(), TypeRange(results.getConvertedTypes()), call.getCalleeAttr(),
        convertAttributes(call.getArgAttrsAttr(), argumentParts),
        convertAttributes(call.getResAttrsAttr(), resultParts), ValueRange(operands));
    converted->setDiscardableAttrs(call->getDiscardableAttrDictionary());

    SmallVector<ValueRange, 4> replacements;
    ValueRange rest(converted->getResults());
    for (size_t parts : resultParts) {
      replacements.push_back(rest.take_front(parts));
      rest = rest.drop_front(parts);
    }
    rewriter.replaceOpWithMultiple(call, replacements);
    return success();
  }
};

/// Whether only "cf.br" passes arguments to a block, so that the arguments can be converted.
bool isReachedByBranchesOnly(Block *block) {
  auto isBranch = [](BlockOperand &use) { return isa<cf::BranchOp>(use.getOwner()); };
  return !block->isEntryBlock() && std::ranges::all_of(block->getUses(), isBranch);
}

/// Converts the operands of a branch together with the arguments of its successor.
class BranchTypeConversion final : public OpConversionPattern<cf::BranchOp> {
public:
  using OpConversionPattern::matchAndRewrite;
  using OpConversionPattern::OpConversionPattern;

  /// First converts the arguments of the successor, and the arguments that the branch passes on. In a loop,
  /// their block may come later, and the branch would need a cast from their old types.
  LogicalResult matchAndRewrite(Operation *op, PatternRewriter &rewriter) const final {
    // Outside of a conversion, the base class reports the error.
    if (auto *conversion = dynamic_cast<ConversionPatternRewriter *>(&rewriter)) {
      Block *previous = nullptr;
      for (Value operand : op->getOperands())
        if (auto argument = dyn_cast<BlockArgument>(operand); argument && argument.getOwner() != previous)
          convertArguments(previous = argument.getOwner(), *conversion);
      convertArguments(op->getSuccessor(0), *conversion);
    }
    return ConversionPattern::matchAndRewrite(op, rewriter);
  }

  LogicalResult matchAndRewrite(cf::BranchOp branch, OneToNOpAdaptor adaptor,
                                ConversionPatternRewriter &rewriter) const final {
    SmallVector<Value, 4> operands;
    for (ValueRange values : adaptor.getOperands())
      operands.append(values.begin(), values.end());
    if (!(ValueRange(operands).getTypes() == branch->getSuccessor(0)->getArgumentTypes()))
      return rewriter.notifyMatchFailure(branch, "can't convert the arguments of the successor");
    rewriter.modifyOpInPlace(branch, [&] { branch->setOperands(ValueRange(operands)); });
    return success();
  }

private:
  void convertArguments(Block *block, ConversionPatternRewriter &rewriter) const {
    const TypeConverter &converter = *getTypeConverter();
    auto isLegal = [&](BlockArgument argument) { return converter.isLegal(Value(argument)); };
    TypeConverter::SignatureConversion arguments(block->getNumArguments());
    // Each branch to the block calls this function. So it looks at all branches only until the arguments are
    // converted.
    if (!std::ranges::all_of(block->getArguments(), isLegal) && isReachedByBranchesOnly(block) &&
        succeeded(converter.convertSignatureArgs(block->getArguments(), arguments)))
      rewriter.applySignatureConversion(block, arguments, &converter);
  }
};

}  // namespace

void populateAnyFunctionOpInterfaceTypeConversionPattern(RewritePatternSet &patterns,
                                                         const TypeConverter &converter,
                                                         PatternBenefit benefit) {
  patterns.add<FunctionTypeConversion>(converter, patterns.getContext(), benefit);
}

void populateCallOpTypeConversionPattern(RewritePatternSet &patterns, const TypeConverter &converter,
                                         PatternBenefit benefit) {
  patterns.add<CallTypeConversion>(converter, patterns.getContext(), benefit);
}

void cf::populateCFStructuralTypeConversionsAndLegality(const TypeConverter &converter,
                                                        RewritePatternSet &patterns, ConversionTarget &target,
                                                        PatternBenefit benefit) {
  patterns.add<BranchTypeConversion>(converter, patterns.getContext(), benefit);
  target.addDynamicallyLegalOp<cf::BranchOp>(
      [&converter](cf::BranchOp branch) { return converter.isLegal(branch.getOperation()); });
}

void scf::populateSCFStructuralTypeConversionsAndLegality(const TypeConverter &, RewritePatternSet &,
                                                          ConversionTarget &, PatternBenefit) {}

}  // namespace pyxo
