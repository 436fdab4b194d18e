#pragma once

#include <memory>
#include <string>
#include <vector>

#include "dosk/Process.h"
#include "dosk/TypeName.h"
#include "pyxo/ir/OpHandle.h"

namespace pyxo {

class PatternRewriter;

/// The priority of a pattern. If several patterns match an operation, the highest benefit is tried first.
class PatternBenefit {
public:
  PatternBenefit(unsigned value = 1) : value(value) {}
  unsigned getBenefit() const { return value; }
  friend auto operator<=>(PatternBenefit, PatternBenefit) = default;

private:
  unsigned value;
};

/// The description of a pattern: the name of the operation that it matches, its benefit, and the operations
/// that it may create.
class PYXO_EXPORT Pattern {
public:
  struct MatchAnyOpTypeTag {};

  /// The name of the operations that the pattern matches. Empty if it may match any operation.
  std::optional<OperationName> getRootKind() const { return root; }
  PatternBenefit getBenefit() const { return benefit; }
  PYXOContext *getContext() const { return context; }
  /// The operations that the pattern says it creates. It may also create others.
  dosk::ArrayRef<OperationName> getGeneratedOps() const { return generated; }

  /// Whether applying the pattern to the operations that it creates, again and again, comes to an end. If
  /// not, a dialect conversion doesn't apply the pattern to these operations.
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
  /// Matches operations with the name `rootName`, which need not be registered.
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

/// A pattern that checks an operation and, if it matches, changes the IR. Returns success if it
/// has changed the IR.
class PYXO_EXPORT RewritePattern : public Pattern {
public:
  virtual ~RewritePattern();
  virtual dosk::LogicalResult matchAndRewrite(Operation *op, PatternRewriter &rewriter) const = 0;

protected:
  using Pattern::Pattern;

  virtual void anchor();
};

namespace detail {

/// Casts a matched operation to `OpT`. A fatal error if it has the name of `OpT`, but no loaded dialect has
/// registered this class.
template <class OpT>
OpT castRoot(Operation *op) {
  if (!isa<OpT>(op))
    dosk::report_fatal_error("no loaded dialect has the class of '" + op->getName().getStringRef().str() +
                             "'");
  return cast<OpT>(op);
}

/// Casts the operation to the class or interface `OpT` for the derived pattern.
template <class OpT>
class OpOrInterfaceRewritePatternBase : public RewritePattern {
public:
  using RewritePattern::RewritePattern;

  dosk::LogicalResult matchAndRewrite(Operation *op, PatternRewriter &rewriter) const final {
    return matchAndRewrite(castRoot<OpT>(op), rewriter);
  }
  virtual dosk::LogicalResult matchAndRewrite(OpT op, PatternRewriter &rewriter) const = 0;
};

/// A pattern that calls a function. It matches operations with one name, which is also its debug name.
template <class OpT>
class FunctionPattern final : public RewritePattern {
public:
  using Function = dosk::LogicalResult (*)(OpT, PatternRewriter &);

  FunctionPattern(Function function, dosk::StringRef rootName, PatternBenefit benefit, PYXOContext *context)
      : RewritePattern(rootName, benefit, context), function(function) {
    setDebugName(rootName);
  }

  dosk::LogicalResult matchAndRewrite(Operation *op, PatternRewriter &rewriter) const final {
    if constexpr (std::is_same_v<OpT, Operation *>)
      return function(op, rewriter);
    else
      return function(castRoot<OpT>(op), rewriter);
  }

private:
  Function function;
};

}  // namespace detail

/// A pattern for operations of one class.
template <class OpT>
class OpRewritePattern : public detail::OpOrInterfaceRewritePatternBase<OpT> {
public:
  OpRewritePattern(PYXOContext *context, PatternBenefit benefit = 1,
                   dosk::ArrayRef<dosk::StringRef> generatedNames = {})
      : detail::OpOrInterfaceRewritePatternBase<OpT>(OpT::getOperationName(), benefit, context,
                                                     generatedNames) {}
};

/// A list of patterns, in the order in which they were added.
class PYXO_EXPORT RewritePatternSet {
public:
  explicit RewritePatternSet(PYXOContext *context) : context(context) {}

  PYXOContext *getContext() const { return context; }
  std::vector<std::unique_ptr<RewritePattern>> &getNativePatterns() { return patterns; }
  size_t size() const { return patterns.size(); }

  /// Adds one pattern of each class. All are created with the same arguments.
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
  /// Adds a pattern. If it has no debug name, it gets the name of its class.
  template <class PatternT>
  RewritePatternSet &add(std::unique_ptr<PatternT> pattern) {
    if (pattern->getDebugName().empty())
      pattern->setDebugName(dosk::getTypeName<PatternT>());
    patterns.push_back(std::move(pattern));
    return *this;
  }
  /// Adds a pattern that calls a function, for operations of one class.
  template <class OpT>
  RewritePatternSet &add(dosk::LogicalResult (*function)(OpT, PatternRewriter &),
                         PatternBenefit benefit = 1) {
    return add(
        std::make_unique<detail::FunctionPattern<OpT>>(function, OpT::getOperationName(), benefit, context));
  }
  /// Adds a pattern that calls a function, for operations with this name. They need not be registered.
  RewritePatternSet &add(dosk::StringRef rootName,
                         dosk::LogicalResult (*function)(Operation *, PatternRewriter &),
                         PatternBenefit benefit = 1) {
    return add(std::make_unique<detail::FunctionPattern<Operation *>>(function, rootName, benefit, context));
  }

private:
  PYXOContext *context;
  std::vector<std::unique_ptr<RewritePattern>> patterns;
};

/// An immutable set of patterns, sorted by operation name and benefit. Copies share the same patterns.
class PYXO_EXPORT FrozenRewritePatternSet {
public:
  FrozenRewritePatternSet();
  FrozenRewritePatternSet(RewritePatternSet &&patterns);

  /// The patterns for operations with this name, and those for any operation. They are sorted by benefit,
  /// then by the order in which they were added.
  dosk::ArrayRef<const RewritePattern *> getPatternsFor(OperationName name) const;

private:
  struct Impl;
  std::shared_ptr<const Impl> impl;
};

}  // namespace pyxo
