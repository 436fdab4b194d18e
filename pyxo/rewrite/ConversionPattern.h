#pragma once

#include "pyxo/rewrite/PatternRewriter.h"
#include "pyxo/rewrite/TypeConverter.h"

namespace pyxo {

namespace detail {
class ConversionDriver;
}

/// The rewriter of a dialect conversion. It changes the IR immediately and records how to undo each change.
///
/// If a value is replaced by several values or by a value of another type, its users keep an operand of the
/// old type until they are converted. Conversion patterns receive the new values as operands, and
/// `getRemappedValue` returns them.
class PYXO_EXPORT ConversionPatternRewriter final : public PatternRewriter {
public:
  explicit ConversionPatternRewriter(detail::ConversionDriver &driver, PYXOContext *context,
                                     OpBuilder::Listener *listener)
      : PatternRewriter(context, listener), driver(driver) {}

  // Replacing a value by any number of values, of any types.

  void replaceOp(Operation *op, ValueRange values) override;
  void replaceOp(Operation *op, Operation *replacement) override;
  /// Replaces each result by any number of values, then erases the operation.
  void replaceOpWithMultiple(Operation *op, dosk::ArrayRef<ValueRange> values);
  using RewriterBase::replaceAllUsesWith;
  void replaceAllUsesWith(Value from, Value to) override { replaceAllUsesWith(from, ValueRange(to)); }
  void replaceAllUsesWith(Value from, ValueRange to);
  using RewriterBase::replaceUsesWithIf;
  void replaceUsesWithIf(Value from, Value to, dosk::function_ref<bool(OpOperand &)> shouldReplace,
                         bool *allReplaced = nullptr) override {
    replaceUsesWithIf(from, ValueRange(to), shouldReplace, allReplaced);
  }
  void replaceUsesWithIf(Value from, ValueRange to, dosk::function_ref<bool(OpOperand &)> shouldReplace,
                         bool *allReplaced = nullptr);

  /// Replaces a block by a new one with other arguments, and returns the new block. `converter` makes casts
  /// to the old types. Without it, patterns must convert all users of arguments that change their type.
  Block *applySignatureConversion(Block *block, TypeConverter::SignatureConversion &conversion,
                                  const TypeConverter *converter = nullptr);
  /// Converts the arguments of all blocks. If a type can't be converted, fails and changes nothing.
  dosk::LogicalResult convertRegionTypes(Region *region, const TypeConverter &converter,
                                         TypeConverter::SignatureConversion *entryConversion = nullptr);

  /// The value that the pattern would receive for the operand `value`. Null if there are several, or none.
  Value getRemappedValue(Value value);
  /// Calls `getRemappedValue` for several values. Fails if it returns null for one of them.
  dosk::LogicalResult getRemappedValues(ValueRange values, dosk::SmallVectorImpl<Value> &results);
  /// Converts all operations in the region now.
  dosk::LogicalResult legalize(Region *region);

  // Overrides that record each change.

  Operation *insert(Operation *op) override;
  using PatternRewriter::clone;
  /// If the copy should use the new value of an operand, first map the operand to its `getRemappedValue`.
  Operation *clone(Operation &op, IRMapping &mapping) override;
  using PatternRewriter::cloneRegionBefore;
  void cloneRegionBefore(Region &region, Region &destination, Block *before, IRMapping &mapping) override;
  void eraseOp(Operation *op) override;
  void eraseBlock(Block *block) override;
  /// Also saves the types of the results, and the arguments of each region's first block. Arguments may be
  /// added, but only `applySignatureConversion` can remove them.
  void startOpModification(Operation *op) override;
  void finalizeOpModification(Operation *op) override;
  void inlineBlockBefore(Block *source, Block *destination, Operation *before,
                         ValueRange values = {}) override;
  using RewriterBase::inlineBlockBefore;

private:
  friend class detail::ConversionDriver;
  friend class ConversionPattern;

  void replaceResults(Operation *op, dosk::ArrayRef<ValueRange> values);
  void announceModified(dosk::ArrayRef<OpOperand *> uses);
  /// Replaces all uses of `from`, and returns their new value.
  Value replaceValue(Value from, ValueRange to);
  /// Replaces all uses of a value that will be erased. Patterns can still look up its replacement.
  void retireValue(Value from, ValueRange to);

  detail::ConversionDriver &driver;
  /// The converter of the current pattern.
  const TypeConverter *converter = nullptr;
};

/// A pattern that receives the new values of its operation's operands. With a type converter, they have the
/// converted types.
class PYXO_EXPORT ConversionPattern : public RewritePattern {
public:
  const TypeConverter *getTypeConverter() const { return typeConverter; }

  dosk::LogicalResult matchAndRewrite(Operation *op, PatternRewriter &rewriter) const override;
  /// Override the first function for one value per operand, the second for any number of values.
  virtual dosk::LogicalResult matchAndRewrite(Operation *op, dosk::ArrayRef<Value> operands,
                                              ConversionPatternRewriter &rewriter) const;
  virtual dosk::LogicalResult matchAndRewrite(Operation *op, dosk::ArrayRef<ValueRange> operands,
                                              ConversionPatternRewriter &rewriter) const;

protected:
  ConversionPattern(dosk::StringRef rootName, PatternBenefit benefit, PYXOContext *context)
      : RewritePattern(rootName, benefit, context) {}
  ConversionPattern(const TypeConverter &typeConverter, dosk::StringRef rootName, PatternBenefit benefit,
                    PYXOContext *context)
      : RewritePattern(rootName, benefit, context), typeConverter(&typeConverter) {}
  ConversionPattern(const TypeConverter &typeConverter, MatchAnyOpTypeTag tag, PatternBenefit benefit,
                    PYXOContext *context)
      : RewritePattern(tag, benefit, context), typeConverter(&typeConverter) {}

  /// Returns the new value of each operand. Unset if an operand has several new values, or none.
  static std::optional<dosk::SmallVector<Value, 4>> getOneToOneAdaptorOperands(
      dosk::ArrayRef<ValueRange> operands);
  /// Calls `oneToOne` if there is one value for each operand; otherwise reports a match failure.
  dosk::LogicalResult dispatchTo1To1(
      Operation *op, dosk::ArrayRef<ValueRange> operands, ConversionPatternRewriter &rewriter,
      dosk::function_ref<dosk::LogicalResult(dosk::ArrayRef<Value>)> oneToOne) const;

private:
  const TypeConverter *typeConverter = nullptr;
};

/// A conversion pattern for operations of one class. The adaptor gives access to the new operands by name.
template <class OpT>
class OpConversionPattern : public ConversionPattern {
  static_assert(
      requires {
        typename OpT::Adaptor;
        typename OpT::template GenericAdaptor<dosk::ArrayRef<ValueRange>>;
      },
      "OpConversionPattern needs the operation's Adaptor and GenericAdaptor<RangeT>; a ConversionPattern "
      "needs neither");

public:
  using OpAdaptor = typename OpT::Adaptor;
  using OneToNOpAdaptor = typename OpT::template GenericAdaptor<dosk::ArrayRef<ValueRange>>;

  OpConversionPattern(PYXOContext *context, PatternBenefit benefit = 1)
      : ConversionPattern(OpT::getOperationName(), benefit, context) {}
  OpConversionPattern(const TypeConverter &typeConverter, PYXOContext *context, PatternBenefit benefit = 1)
      : ConversionPattern(typeConverter, OpT::getOperationName(), benefit, context) {}

  using ConversionPattern::matchAndRewrite;
  dosk::LogicalResult matchAndRewrite(Operation *op, dosk::ArrayRef<Value> operands,
                                      ConversionPatternRewriter &rewriter) const final {
    return matchAndRewrite(OpT(op), OpAdaptor(ValueRange(operands), OpT(op)), rewriter);
  }
  dosk::LogicalResult matchAndRewrite(Operation *op, dosk::ArrayRef<ValueRange> operands,
                                      ConversionPatternRewriter &rewriter) const final {
    return matchAndRewrite(OpT(op), OneToNOpAdaptor(operands, detail::castRoot<OpT>(op)), rewriter);
  }
  virtual dosk::LogicalResult matchAndRewrite(OpT op, [[maybe_unused]] OpAdaptor adaptor,
                                              ConversionPatternRewriter &rewriter) const {
    return ConversionPattern::matchAndRewrite(op, dosk::ArrayRef<Value>(), rewriter);
  }
  virtual dosk::LogicalResult matchAndRewrite(OpT op, OneToNOpAdaptor adaptor,
                                              ConversionPatternRewriter &rewriter) const {
    return dispatchTo1To1(op, adaptor.getOperands(), rewriter, [&](dosk::ArrayRef<Value> operands) {
      return matchAndRewrite(op, OpAdaptor(ValueRange(operands), op), rewriter);
    });
  }
};

}  // namespace pyxo
