#pragma once

#include "test-dialect/patterns/rules/Match.h"

// Rewrite patterns said as data: the operations that have to be there, and what takes their place.
//
//   match<OpA>(from<OpA>("x")).becomes(make<OpB>("x", attr("attr"))).benefit(2).named("JoinOpA")
//
// An `op_a` of what comes from an `op_a` of x becomes an `op_b` of x, with the attribute of the outer one;
// and that is tried before patterns of benefit 1. Names stand for operands. One that is given twice stands
// for the same value both times.

namespace test::rules {

/// A rewrite under way: what has matched, and what was made of it so far.
struct Rewrite {
  Match &match;
  const OperationClass &rootClass;
  /// The places of all operations that matched, as one.
  pyxo::Location location;
  /// What gets the uses of the root's results, from the first on.
  dosk::SmallVector<pyxo::Value, 4> replacements = {};

  pyxo::Operation *getRoot() const { return match.getRoot(); }
  pyxo::OpBuilder &getBuilder() const { return match.rewriter; }
};

/// A part that is found when the rule is applied.
template <class T>
using Compute = std::function<T(Rewrite &)>;

/// The attribute of the root.
Compute<pyxo::Attribute> given(const char *name);
/// The known value of an operand.
Compute<pyxo::Attribute> constantOf(const char *name);
Compute<pyxo::Type> integerType(unsigned width);
Compute<pyxo::Type> typeOf(const char *name);
/// A location that is just a name.
Compute<pyxo::Location> name(const char *text);

/// What is known of a rule before it is applied.
struct RuleScope {
  const OperationClass &rootClass;
  NameSizes names = {};
};

/// Values that a rule uses: those that a name stands for, or all results of an operation that is made first.
struct ValueSource {
  ValueSource(const char *name) : name(name) {}
  ValueSource(class Make operation);

  /// Refuses what can't work in any match. Returns the number of values where it is known. `replaced` is the
  /// number of results of the root that they may stand for.
  std::optional<size_t> check(const RuleScope &scope, std::optional<size_t> replaced = 0) const;

  const char *name = nullptr;
  std::shared_ptr<const Make> operation = nullptr;
};

/// An operation to make. Its attributes are given by name, its operands in groups: each is a name, or an
/// operation that is made first and gives all its results.
///
/// Results that stand for some of the root have their types. Other types follow from the operation, unless
/// given.
class Make {
public:
  struct Argument {
    Argument(const char *name) : operands(name) {}
    Argument(Make operation) : operands(std::move(operation)) {}
    Argument(NamedAttribute<> attribute) : attributeName(attribute.name) {}
    Argument(NamedAttribute<Constant> attribute);
    template <class Function>
    Argument(NamedAttribute<Function> attribute)
        : attributeName(attribute.name), getAttribute(attribute.value) {}

    /// Absent for an attribute.
    std::optional<ValueSource> operands;
    dosk::StringRef attributeName;
    /// Empty for the attribute of the root.
    Compute<pyxo::Attribute> getAttribute;
  };

  Make(OperationClass operationClass, std::vector<Argument> arguments);

  Make &&types(std::vector<Compute<pyxo::Type>> types) &&;
  Make &&at(Compute<pyxo::Location> newLocation) &&;
  /// Names the results, which then don't stand for those of the root.
  Make &&as(std::vector<const char *> names) &&;
  /// Leaves it out when the pattern says what it makes.
  Make &&unlisted() &&;

  const OperationClass &getClass() const { return operationClass; }
  dosk::ArrayRef<const char *> getResultNames() const { return resultNames; }
  /// Itself, if it is listed, and those that are made for it.
  const std::vector<dosk::StringRef> &getOperations() const { return operations; }
  /// `replacedTypes` are those of the results that it stands for.
  pyxo::Operation *create(Rewrite &rewrite, pyxo::TypeRange replacedTypes = {}) const;
  /// Like `ValueSource::check`, for the results.
  std::optional<size_t> check(const RuleScope &scope, std::optional<size_t> replaced) const;

private:
  void checkAttributes(const OperationClass &rootClass) const;
  void checkOperands(const RuleScope &scope) const;

  OperationClass operationClass;
  std::vector<Argument> arguments;
  std::vector<Compute<pyxo::Type>> resultTypes;
  std::vector<const char *> resultNames;
  Compute<pyxo::Location> location;
  std::vector<dosk::StringRef> operations;
};

template <class OpT, class... Args>
Make make(Args &&...arguments) {
  return Make(getOperationClass<OpT>(), {Make::Argument(std::forward<Args>(arguments))...});
}

struct NamedRule;

class Rule {
public:
  explicit Rule(Source source) : source(std::move(source)) {}

  /// A condition on the root, tested when everything else has matched. Messages name what it is about.
  Rule &&where(const char *entities, const char *summary, std::function<bool(pyxo::Operation *)> holds) &&;
  /// What stands for the results of the root, in their order.
  template <class... Args>
  Rule &&becomes(Args &&...args) && {
    static_assert(sizeof...(args) > 0, "a rule says what takes the place of the operation");
    (replacements.push_back(std::forward<Args>(args)), ...);
    return std::move(*this);
  }
  Rule &&benefit(unsigned value) &&;
  /// Comes last. The name is that of the class that the pattern says it has.
  NamedRule named(const char *name) &&;

  const Source &getSource() const { return source; }
  unsigned getBenefit() const { return patternBenefit; }
  /// The operations that the rule makes, each once, by name.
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
};

struct NamedRule {
  const char *name;
  std::shared_ptr<const Rule> rule;
};

template <class OpT, class... Args>
Rule match(Args &&...arguments) {
  return Rule(Source(getOperationClass<OpT>(), {Argument(std::forward<Args>(arguments))...}));
}

/// Adds the rules, or only those of a name, in their order.
///
///   void addPatterns(pyxo::RewritePatternSet &patterns) override {  // of a TestPass
///     static const NamedRule rules[] = {
///         match<OpN>("a", "a").becomes(make<OpO>("a")).named("JoinEqualOperands"),
///     };
///     addRules(rules, patterns);
///   }
void addRules(dosk::ArrayRef<NamedRule> rules, pyxo::RewritePatternSet &patterns, dosk::StringRef name = {});

}  // namespace test::rules
