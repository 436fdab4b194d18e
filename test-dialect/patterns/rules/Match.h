#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <source_location>

#include "pyxo/classes/OperationBuilding.h"
#include "pyxo/rewrite/PatternRewriter.h"

// The first half of a rule: the operations that it matches. See Rule.h.

namespace test::rules {

/// The facts about an operation class that rules need.
struct OperationClass {
  pyxo::TypeID typeID;
  const pyxo::OperationDescription *description;
  /// The C++ name, as in "test::OpA".
  dosk::StringRef className;
  /// Null if the class can't infer result types.
  pyxo::InferReturnTypesFn inferTypes = nullptr;

  dosk::StringRef getName() const { return description->name; }
  /// Null if the class has no attribute with this name.
  const pyxo::AttributeField *findAttribute(dosk::StringRef name) const;
  /// Whether the class has a property with this name that is not an attribute.
  bool hasProperty(dosk::StringRef name) const;
  /// Like `findAttribute`, but a missing attribute is a fatal error.
  const pyxo::AttributeField &requireAttribute(dosk::StringRef name) const;
  /// The attribute of an operation of this class. If it is missing, the default from the definition.
  pyxo::Attribute getAttribute(pyxo::Operation *op, dosk::StringRef name) const;
};

template <class OpT>
OperationClass getOperationClass() {
  OperationClass result = {pyxo::TypeID::get<OpT>(), &OpT::description, dosk::getTypeName<OpT>()};
  if constexpr (requires { static_cast<pyxo::InferReturnTypesFn>(&OpT::inferReturnTypes); })
    result.inferTypes = &OpT::inferReturnTypes;
  return result;
}

/// How many groups are single: neither optional nor variadic.
size_t countSingles(dosk::ArrayRef<pyxo::ValueGroup> groups);

/// The result of matching a rule: the operations, and the values that the names of the rule stand for.
class Match {
public:
  using WriteText = dosk::function_ref<void(pyxo::Diagnostic &)>;

  Match(pyxo::Operation *root, pyxo::PatternRewriter &rewriter) : rewriter(rewriter), operations({root}) {}

  pyxo::PatternRewriter &rewriter;
  /// The matched operations. The root comes first. The others follow, each after those that define its
  /// operands.
  dosk::SmallVector<pyxo::Operation *, 4> operations;

  pyxo::Operation *getRoot() const { return operations.front(); }

  void bind(dosk::StringRef name, pyxo::ValueRange values) { bindings.push_back({name, values}); }
  /// The values that a name stands for.
  pyxo::ValueRange operator[](dosk::StringRef name) const;
  /// Whether each name stands for the same values wherever the rule uses it.
  bool isConsistent();

  /// Runs a test. If the test fails, removes the names and operations that it added.
  bool attempt(dosk::function_ref<bool()> test);

  /// Always returns false. Calls `writeReason` only if a listener wants the reason.
  bool fail(pyxo::Operation *where, WriteText writeReason);
  bool failConstraint(pyxo::Operation *where, dosk::StringRef summary, WriteText writeSubject);

private:
  struct Binding {
    dosk::StringRef name;
    pyxo::ValueRange values;
  };

  dosk::SmallVector<Binding, 8> bindings;
};

/// The operands that an argument of a rule tests: a group of operands, or one operand of a group.
struct MatchedOperands {
  pyxo::Operation *op;
  const OperationClass &operationClass;
  /// The distance of `op` from the root: 1 if it defines an operand of the root.
  unsigned depth;
  unsigned group = 0;
  pyxo::ValueRange operands = {};
  /// The index of the operand in its group. Unset if the whole group is tested.
  std::optional<unsigned> element = {};
};

// Attributes in rules.

/// A constant attribute, to compare with or to set.
struct Constant {
  /// The text for messages.
  std::string text;
  std::function<pyxo::Attribute(pyxo::Builder &)> get;
};
Constant integer(unsigned width, int64_t value);
inline Constant i32(int32_t value) { return integer(32, value); }
inline Constant i64(int64_t value) { return integer(64, value); }
Constant boolean(bool value);
Constant string(const char *value);
Constant unit();

struct AttributeTest {
  std::string summary;
  std::function<bool(pyxo::Attribute)> accepts;
};
/// Accepts only the enumeration case with this integer.
AttributeTest enumCase(const char *name, int64_t value);
/// Accepts signless integer attributes of this width.
AttributeTest integerOf(unsigned width);

/// An attribute in a rule. Its value is a `Constant`, in `match` also an `AttributeTest`, in `make` also a
/// function that computes the attribute. Without a value: in `match`, the attribute must exist; in `make`, it
/// is copied from the root.
template <class T = std::nullptr_t>
struct AttributeArgument {
  const char *name;
  T value;
};
template <class T = std::nullptr_t>
AttributeArgument<T> attr(const char *name, T value = {}) {
  return {name, std::move(value)};
}

// The conditions of `match` and `from`.

/// Maps each name to the number of its values. The number is unset if it differs from match to match.
using NameSizes = std::map<dosk::StringRef, std::optional<size_t>>;

/// An argument of `match` or `from`. Tests an attribute of the operation, or its next operand groups, which
/// no earlier argument has tested.
struct Argument {
  using Test = std::function<bool(Match &, const MatchedOperands &)>;
  /// Adds the names that the test binds. `isSingle` says that the test gets exactly one operand.
  using AddNames = std::function<void(NameSizes &names, bool isSingle)>;

  Argument(unsigned groups, Test test, AddNames addNames = {})
      : groups(groups), test(std::move(test)), addNames(std::move(addNames)) {}
  /// Matches any operands, and binds them to a name.
  Argument(const char *name);
  Argument(AttributeArgument<> attribute);
  Argument(AttributeArgument<Constant> attribute);
  Argument(AttributeArgument<AttributeTest> attribute);

  /// The number of operand groups that the argument takes.
  unsigned groups;
  Test test;
  /// Empty for a test that binds no names.
  AddNames addNames;
  /// Only set if the argument tests an attribute.
  dosk::StringRef attributeName = {};
};

Argument any();
/// Matches an operand whose type is a signless integer of this width, if `next` matches it as well.
Argument typed(unsigned width, Argument next = any());
/// Matches a variadic group with exactly these operands.
Argument group(std::vector<Argument> elements);
/// Matches two operands in either order.
Argument either(Argument first, Argument second);
/// Matches an operand whose defining operation passes a test. The name stands for the first result of that
/// operation.
Argument definedBy(const char *name, std::function<bool(Match &, pyxo::Operation *)> test);
/// Tests a property that is not an attribute. `accepts` reads it from the operation; the texts are for
/// messages.
Argument property(const char *name, const char *summary, std::function<bool(pyxo::Operation *)> accepts);

/// For messages: the source location of the rule that this thread checks or applies. May be null.
extern thread_local const std::source_location *currentRule;
/// Ends the process because a rule is wrong. `subject` is the name that the mistake is about.
[[noreturn]] void refuseRule(dosk::StringRef subject, const std::string &mistake);

/// An operation that a rule matches. Tests the arguments in order, then whether all required attributes
/// exist. Arguments for the last operands can be left out.
class Source {
public:
  Source(OperationClass operationClass, std::vector<Argument> arguments)
      : operationClass(operationClass), arguments(std::move(arguments)) {}
  const OperationClass &getClass() const { return operationClass; }
  bool matches(Match &match, pyxo::Operation *op, unsigned depth = 0) const;
  /// Adds the names that the arguments bind. Ends the process if the operation can't have these arguments.
  void addNames(NameSizes &names) const;

private:
  void check() const;

  OperationClass operationClass;
  std::vector<Argument> arguments;
};

/// Matches an operand whose defining operation matches `source`.
Argument from(Source source);
template <class OpT, class... Args>
Argument from(Args &&...arguments) {
  return from(Source(getOperationClass<OpT>(), {Argument(std::forward<Args>(arguments))...}));
}

}  // namespace test::rules
