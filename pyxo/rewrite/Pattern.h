#pragma once

#include <memory>
#include <string>
#include <vector>

#include "dosk/TypeName.h"
#include "pyxo/ir/OpHandle.h"

namespace pyxo {

class PatternRewriter;

/// How much a pattern is preferred to others that match the same operation; the higher, the earlier.
class PatternBenefit {
public:
  PatternBenefit(unsigned value = 1) : value(value) {}
  unsigned getBenefit() const { return value; }
  friend auto operator<=>(PatternBenefit, PatternBenefit) = default;

private:
  unsigned value;
};

/// What a pattern says of itself: the operation it starts from, its benefit and the operations it may make.
class PYXO_EXPORT Pattern {
public:
  struct MatchAnyOpTypeTag {};

  /// The name of the operation that the pattern matches; none when it is offered every operation.
  std::optional<OperationName> getRootKind() const { return root; }
  PatternBenefit getBenefit() const { return benefit; }
  PYXOContext *getContext() const { return context; }
  /// Not complete: no proof of what the pattern can make.
  dosk::ArrayRef<OperationName> getGeneratedOps() const { return generated; }

  /// Whether the pattern comes to an end when it is applied to its own products.
  bool hasBoundedRewriteRecursion() const { return boundedRecursion; }
  void setHasBoundedRewriteRecursion(bool bounded = true) { boundedRecursion = bounded; }

  dosk::StringRef getDebugName() const { return debugName; }
  void setDebugName(dosk::StringRef name) { debugName = name.str(); }
  const std::vector<std::string> &getDebugLabels() const { return debugLabels; }
  void addDebugLabels(dosk::ArrayRef<dosk::StringRef> labels) {
    for (dosk::StringRef label : labels)
      debugLabels.push_back(label.str());
  }

protected:
  /// A name that the context does not know is kept as a name.
  Pattern(dosk::StringRef rootName, PatternBenefit benefit, PYXOContext *context,
          dosk::ArrayRef<dosk::StringRef> generatedNames = {});
  Pattern(MatchAnyOpTypeTag, PatternBenefit benefit, PYXOContext *context,
          dosk::ArrayRef<dosk::StringRef> generatedNames = {});

private:
  std::optional<OperationName> root;
  PatternBenefit benefit;
  PYXOContext *context;
  std::vector<OperationName> generated;
  bool boundedRecursion = false;
  std::string debugName;
  std::vector<std::string> debugLabels;
};

/// A pattern that looks at an operation and, if it matches, changes the IR. Success means that the IR
/// changed.
class PYXO_EXPORT RewritePattern : public Pattern {
public:
  virtual ~RewritePattern();
  virtual dosk::LogicalResult matchAndRewrite(Operation *op, PatternRewriter &rewriter) const = 0;

protected:
  using Pattern::Pattern;

  virtual void anchor();
};

namespace detail {

/// The part that turns the plain operation into a class or interface.
template <class OpT>
class OpOrInterfaceRewritePatternBase : public RewritePattern {
public:
  using RewritePattern::RewritePattern;

  dosk::LogicalResult matchAndRewrite(Operation *op, PatternRewriter &rewriter) const final {
    return matchAndRewrite(cast<OpT>(op), rewriter);
  }
  virtual dosk::LogicalResult matchAndRewrite(OpT op, PatternRewriter &rewriter) const = 0;
};

/// A pattern that is a function on an operation class, or on plain operations.
template <class OpT>
class FunctionPattern final : public RewritePattern {
public:
  using Function = dosk::LogicalResult (*)(OpT, PatternRewriter &);

  FunctionPattern(Function function, dosk::StringRef rootName, PatternBenefit benefit, PYXOContext *context)
      : RewritePattern(rootName, benefit, context), function(function) {}

  dosk::LogicalResult matchAndRewrite(Operation *op, PatternRewriter &rewriter) const final {
    if constexpr (std::is_same_v<OpT, Operation *>)
      return function(op, rewriter);
    else
      return function(cast<OpT>(op), rewriter);
  }

private:
  Function function;
};

}  // namespace detail

/// A pattern that starts from operations of one class.
template <class OpT>
class OpRewritePattern : public detail::OpOrInterfaceRewritePatternBase<OpT> {
public:
  OpRewritePattern(PYXOContext *context, PatternBenefit benefit = 1,
                   dosk::ArrayRef<dosk::StringRef> generatedNames = {})
      : detail::OpOrInterfaceRewritePatternBase<OpT>(OpT::getOperationName(), benefit, context,
                                                     generatedNames) {}
};

/// Patterns in the order in which they were added.
class PYXO_EXPORT RewritePatternSet {
public:
  explicit RewritePatternSet(PYXOContext *context) : context(context) {}

  PYXOContext *getContext() const { return context; }
  std::vector<std::unique_ptr<RewritePattern>> &getNativePatterns() { return patterns; }
  size_t size() const { return patterns.size(); }

  /// One pattern of each class, all made from the same arguments.
  template <class First, class... Patterns, class... Args>
  requires std::is_base_of_v<RewritePattern, First> RewritePatternSet &add(Args &&...arguments) {
    addImpl<First>({}, arguments...);
    (addImpl<Patterns>({}, arguments...), ...);
    return *this;
  }
  template <class PatternT, class... Args>
  PatternT &addImpl(dosk::ArrayRef<dosk::StringRef> debugLabels, Args &&...arguments) {
    auto pattern = std::make_unique<PatternT>(std::forward<Args>(arguments)...);
    pattern->addDebugLabels(debugLabels);
    PatternT &added = *pattern;
    add(std::move(pattern));
    return added;
  }
  /// A pattern without a debug name gets that of its class.
  template <class PatternT>
  RewritePatternSet &add(std::unique_ptr<PatternT> pattern) {
    if (pattern->getDebugName().empty())
      pattern->setDebugName(dosk::getTypeName<PatternT>());
    patterns.push_back(std::move(pattern));
    return *this;
  }
  /// A pattern made of a plain function on operations of one class.
  template <class OpT>
  RewritePatternSet &add(dosk::LogicalResult (*function)(OpT, PatternRewriter &),
                         PatternBenefit benefit = 1) {
    return add(
        std::make_unique<detail::FunctionPattern<OpT>>(function, OpT::getOperationName(), benefit, context));
  }
  /// The same for operations of a name, which the context need not know.
  RewritePatternSet &add(dosk::StringRef rootName,
                         dosk::LogicalResult (*function)(Operation *, PatternRewriter &),
                         PatternBenefit benefit = 1) {
    return add(std::make_unique<detail::FunctionPattern<Operation *>>(function, rootName, benefit, context));
  }

private:
  PYXOContext *context;
  std::vector<std::unique_ptr<RewritePattern>> patterns;
};

/// Patterns sorted for use: those for an operation's name, the most beneficial first. Shared, never changed.
class PYXO_EXPORT FrozenRewritePatternSet {
public:
  FrozenRewritePatternSet();
  FrozenRewritePatternSet(RewritePatternSet &&patterns);
  ~FrozenRewritePatternSet();
  FrozenRewritePatternSet(const FrozenRewritePatternSet &);
  FrozenRewritePatternSet &operator=(const FrozenRewritePatternSet &);

  /// The patterns for operations of that name and those for any operation, by benefit, then by order of
  /// adding.
  dosk::ArrayRef<const RewritePattern *> getPatternsFor(OperationName name) const;

private:
  struct Impl;
  std::shared_ptr<const Impl> impl;
};

}  // namespace pyxo
