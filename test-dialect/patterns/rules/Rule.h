#pragma once

#include "test-dialect/patterns/rules/Match.h"

// Rewrite patterns as data: the operations that a rule matches, and what it replaces them by.
//
//   match<OpA>(from<OpA>("x")).becomes(make<OpB>("x", attr("attr"))).benefit(2).named("JoinOpA")
//
// This rule matches an `op_a`, the root, if its operand is defined by another `op_a`. It replaces the root by
// a new `op_b` with the operand of the inner operation and the attribute "attr" of the root. Names stand for
// operands. If a name is used twice, both operands must be the same value. With benefit 2, the rule is tried
// before patterns with benefit 1.
//
// `Match.h` declares the other conditions for operands and attributes. The dialect's rules are listed in
// `TestPatterns.cpp`, with examples of everything: add a new rule there.

namespace test::rules {

/// A rewrite in progress. Functions that compute a part of a new operation get it.
struct Rewrite {
  Match &match;
  const OperationClass &rootClass;
  /// The fused location of all matched operations.
  pyxo::Location location;
  /// The values that replace the results of the root, in order.
  dosk::SmallVector<pyxo::Value, 4> replacements = {};

  pyxo::Operation *getRoot() const { return match.getRoot(); }
  pyxo::OpBuilder &getBuilder() const { return match.rewriter; }
};

/// A part of a new operation that is computed when the rule is applied.
template <class T>
using Compute = std::function<T(Rewrite &)>;

/// The root's attribute with this name.
Compute<pyxo::Attribute> given(const char *name);
/// The value of the operand with this name, which must be a constant.
Compute<pyxo::Attribute> constantOf(const char *name);
Compute<pyxo::Type> integerType(unsigned width);
Compute<pyxo::Type> typeOf(const char *name);
/// The location `name_loc<"TEXT">`.
Compute<pyxo::Location> namedLocation(const char *text);

/// The attributes of the root and the names that a part of a rule can use. Needed to check the rule.
struct RuleScope {
  const OperationClass &rootClass;
  NameSizes names = {};
};

/// Values that a rule uses: the existing values with a name, or the results of a new operation.
struct ValueSource {
  ValueSource(const char *name) : name(name) {}
  ValueSource(class Make operation);

  /// Ends the process if the rule is wrong. Returns the number of values. `replaced` is the number of the
  /// root's results that the values may replace. Both numbers are unset if they differ from match to match.
  std::optional<size_t> check(const RuleScope &scope, std::optional<size_t> replaced = 0) const;

  const char *name = nullptr;
  std::shared_ptr<const Make> operation = nullptr;
};

/// A new operation. Its attributes and properties are given by name, its operands in order. An argument for
/// operands is the name of existing values, or another new operation, whose results become the operands.
///
/// `types` gives the types of the results. Without it, a result that replaces a result of the root gets the
/// type of that result, and the types of other results are inferred.
class Make {
public:
  struct Argument {
    Argument(const char *name) : operands(name) {}
    Argument(Make operation) : operands(std::move(operation)) {}
    Argument(AttributeArgument<> attribute) : attributeName(attribute.name) {}
    Argument(AttributeArgument<Constant> attribute);
    template <class Function>
    Argument(AttributeArgument<Function> attribute)
        : attributeName(attribute.name), getAttribute(attribute.value) {}

    /// Empty if the argument is an attribute.
    std::optional<ValueSource> operands;
    dosk::StringRef attributeName;
    /// Empty if the attribute is copied from the root.
    Compute<pyxo::Attribute> getAttribute;
  };

  Make(OperationClass operationClass, std::vector<Argument> arguments);

  Make &&types(std::vector<Compute<pyxo::Type>> types) &&;
  Make &&at(Compute<pyxo::Location> newLocation) &&;
  /// Gives names to the results. Results with names don't replace results of the root.
  Make &&as(std::vector<const char *> names) &&;
  /// Leaves the operation out of `getGeneratedNames`.
  Make &&unlisted() &&;

  const OperationClass &getClass() const { return operationClass; }
  dosk::ArrayRef<const char *> getResultNames() const { return resultNames; }
  /// The names of this operation and of the operations that are created for its operands. Leaves out
  /// operations that are `unlisted`.
  const std::vector<dosk::StringRef> &getOperationNames() const { return operationNames; }
  /// Creates the operation, after those for its operands. `replacedTypes` are the types of the root's results
  /// that the operation replaces.
  pyxo::Operation *create(Rewrite &rewrite, pyxo::TypeRange replacedTypes = {}) const;
  /// Does the same as `ValueSource::check`; the values are the results of this operation.
  std::optional<size_t> check(const RuleScope &scope, std::optional<size_t> replaced) const;

private:
  std::optional<size_t> countResults(std::optional<size_t> replaced) const;
  void checkAttributes(const OperationClass &rootClass) const;
  void checkOperands(const RuleScope &scope) const;

  OperationClass operationClass;
  std::vector<Argument> arguments;
  std::vector<Compute<pyxo::Type>> resultTypes;
  std::vector<const char *> resultNames;
  Compute<pyxo::Location> location;
  std::vector<dosk::StringRef> operationNames;
};

template <class OpT, class... Args>
Make make(Args &&...arguments) {
  return Make(getOperationClass<OpT>(), {Make::Argument(std::forward<Args>(arguments))...});
}

struct NamedRule;

class Rule {
public:
  explicit Rule(Source source) : source(std::move(source)) {}

  /// Adds a condition on the root, which is tested after everything else has matched. A failure says:
  /// entities 'ENTITIES' failed to satisfy constraint: 'SUMMARY'.
  Rule &&where(const char *entities, const char *summary, std::function<bool(pyxo::Operation *)> holds) &&;
  /// Adds what replaces the root: names of existing values, and new operations. Their values replace the
  /// results of the root, in order. A root without results can only become new operations.
  template <class... Args>
  Rule &&becomes(Args &&...args) && {
    static_assert(sizeof...(args) > 0, "a rule needs a replacement for the operation");
    (replacements.push_back(std::forward<Args>(args)), ...);
    return std::move(*this);
  }
  Rule &&benefit(unsigned value) &&;
  /// Completes and checks the rule. The pattern reports `name` as its class name.
  NamedRule named(const char *name, std::source_location newLocation = std::source_location::current()) &&;

  const Source &getSource() const { return source; }
  unsigned getBenefit() const { return patternBenefit; }
  /// The names of the operations that the rule creates, sorted. Leaves out those that are `unlisted`.
  std::vector<dosk::StringRef> getGeneratedNames() const;
  dosk::LogicalResult matchAndRewrite(pyxo::Operation *op, pyxo::PatternRewriter &rewriter) const;

private:
  void check() const;

  struct Condition {
    dosk::StringRef entities;
    dosk::StringRef summary;
    std::function<bool(pyxo::Operation *)> holds;
  };

  Source source;
  std::vector<Condition> conditions;
  std::vector<ValueSource> replacements;
  unsigned patternBenefit = 1;
  /// The place where `named` was called, for messages.
  std::source_location location;
};

struct NamedRule {
  const char *name;
  std::shared_ptr<const Rule> rule;
};

template <class OpT, class... Args>
Rule match(Args &&...arguments) {
  return Rule(Source(getOperationClass<OpT>(), {Argument(std::forward<Args>(arguments))...}));
}

/// Adds the rules in order, or only those with a certain name.
///
///   void addPatterns(pyxo::RewritePatternSet &patterns) override {  // of a TestPass
///     static const NamedRule rules[] = {
///         match<OpN>("a", "a").becomes(make<OpO>("a")).named("JoinEqualOperands"),
///     };
///     addRules(rules, patterns);
///   }
void addRules(dosk::ArrayRef<NamedRule> rules, pyxo::RewritePatternSet &patterns, dosk::StringRef name = {});

}  // namespace test::rules
