#pragma once

#include "pyxo/rewrite/PatternRewriter.h"
#include "pyxo/rewrite/TypeConverter.h"

namespace pyxo {

namespace detail {
class ConversionDriver;
}

/// The rewriter of a dialect conversion. It changes the IR at once and remembers how to undo it.
///
/// An operation that uses a value replaced by others, or by one of another type, goes on using a value of the
/// old type until it is converted itself. `getRemappedValue` and the operands that conversion patterns are
/// given show what stands behind it.
class PYXO_EXPORT ConversionPatternRewriter final : public PatternRewriter {
public:
  explicit ConversionPatternRewriter(detail::ConversionDriver &driver, PYXOContext *context,
                                     OpBuilder::Listener *listener)
      : PatternRewriter(context, listener), driver(driver) {}

  // One value in place of another or several, for all who use it in whatever type.

  void replaceOp(Operation *op, ValueRange values) override;
  void replaceOp(Operation *op, Operation *replacement) override;
  /// Gives each result any number of values, then erases the operation.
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

  // Signatures.

  /// Gives a block other arguments. That takes a new block, which is returned. Without a converter, arguments
  /// of another type must not be in use.
  Block *applySignatureConversion(Block *block, TypeConverter::SignatureConversion &conversion,
                                  const TypeConverter *converter = nullptr);
  /// Converts the arguments of all blocks; fails, with nothing changed, when a type can't be converted.
  dosk::LogicalResult convertRegionTypes(Region *region, const TypeConverter &converter,
                                         TypeConverter::SignatureConversion *entryConversion = nullptr);

  // What has become of values.

  /// The value as the pattern would be given it; null when that is not exactly one.
  Value getRemappedValue(Value value);
  dosk::LogicalResult getRemappedValues(ValueRange values, dosk::SmallVectorImpl<Value> &results);
  /// Converts all that is nested in the region now.
  dosk::LogicalResult legalize(Region *region);

  // The primitives, so that they can be undone.

  Operation *insert(Operation *op) override;
  using PatternRewriter::clone;
  /// The mapping knows a value that was replaced by one of another type as `getRemappedValue` shows it.
  Operation *clone(Operation &op, IRMapping &mapping) override;
  using PatternRewriter::cloneRegionBefore;
  void cloneRegionBefore(Region &region, Region &destination, Block *before, IRMapping &mapping) override;
  void eraseOp(Operation *op) override;
  void eraseBlock(Block *block) override;
  /// Besides the operation itself, this covers the types of its results and of the arguments that its regions
  /// begin with. Arguments may be added, but only `applySignatureConversion` can take some away.
  void startOpModification(Operation *op) override;
  void finalizeOpModification(Operation *op) override;
  void inlineBlockBefore(Block *source, Block *destination, Operation *before,
                         ValueRange values = {}) override;
  using RewriterBase::inlineBlockBefore;

private:
  friend class detail::ConversionDriver;
  friend class ConversionPattern;

  dosk::LogicalResult convert(Value value, dosk::SmallVectorImpl<Value> &results);
  void replaceResults(Operation *op, dosk::ArrayRef<ValueRange> values);
  /// Pending casts that stand in something are no part of it when it is copied or goes.
  void takeOutPendingCasts(Operation *op);
  void eraseValue(Value value);
  Value makeStandIn(Value from, ValueRange to);
  void announceModified(dosk::ArrayRef<OpOperand *> uses);
  /// Replaces all uses, and returns what stands for the value there.
  Value replaceValue(Value from, ValueRange to, bool isRetired = false);
  /// The same for one that is about to go. Patterns may ask for what has become of it.
  void retireValue(Value from, ValueRange to);

  detail::ConversionDriver &driver;
  /// The converter of the pattern that is being applied.
  const TypeConverter *converter = nullptr;
};

/// A pattern that is given the operands of its operation as the conversion has changed them so far. With a
/// type converter, they have the types that it makes of the old ones.
class PYXO_EXPORT ConversionPattern : public RewritePattern {
public:
  const TypeConverter *getTypeConverter() const { return typeConverter; }

  dosk::LogicalResult matchAndRewrite(Operation *op, PatternRewriter &rewriter) const override;
  /// One of these two is for the pattern to write. The first gets a value for each operand, the second any
  /// number.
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

  /// The values, when there is exactly one for each operand.
  static std::optional<dosk::SmallVector<Value, 4>> getOneToOneAdaptorOperands(
      dosk::ArrayRef<ValueRange> operands);
  /// Calls `oneToOne` with them; else it is a match failure that says so.
  dosk::LogicalResult dispatchTo1To1(
      Operation *op, dosk::ArrayRef<ValueRange> operands, ConversionPatternRewriter &rewriter,
      dosk::function_ref<dosk::LogicalResult(dosk::ArrayRef<Value>)> oneToOne) const;

private:
  const TypeConverter *typeConverter = nullptr;
};

/// A conversion pattern on operations of one class, whose adaptor names the operands.
template <class OpT>
class OpConversionPattern : public ConversionPattern {
  static_assert(
      requires {
        typename OpT::Adaptor;
        typename OpT::template GenericAdaptor<dosk::ArrayRef<ValueRange>>;
      },
      "OpConversionPattern needs the operation's Adaptor and GenericAdaptor<RangeT>, which name its "
      "converted "
      "operands; a ConversionPattern does without");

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
    return matchAndRewrite(OpT(op), OneToNOpAdaptor(operands, OpT(op)), rewriter);
  }
  virtual dosk::LogicalResult matchAndRewrite([[maybe_unused]] OpT op, [[maybe_unused]] OpAdaptor adaptor,
                                              [[maybe_unused]] ConversionPatternRewriter &rewriter) const {
    return dosk::failure();
  }
  virtual dosk::LogicalResult matchAndRewrite(OpT op, OneToNOpAdaptor adaptor,
                                              ConversionPatternRewriter &rewriter) const {
    return dispatchTo1To1(op, adaptor.getOperands(), rewriter, [&](dosk::ArrayRef<Value> operands) {
      return matchAndRewrite(op, OpAdaptor(ValueRange(operands), op), rewriter);
    });
  }
};

}  // namespace pyxo
