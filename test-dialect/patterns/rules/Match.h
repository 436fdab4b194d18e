#pragma once

#include <cstdint>
#include <functional>
#include <map>

#include "pyxo/classes/OperationBuilding.h"
#include "pyxo/rewrite/PatternRewriter.h"

// The first half of a rule: the operations that have to be there. See Rule.h.

namespace test::rules {

/// What rules know of a class of operations.
struct OperationClass {
  pyxo::TypeID typeID;
  const pyxo::OperationDescription *description;
  /// As in "test::OpA".
  dosk::StringRef className;
  /// Null where the types of results don't follow from the rest.
  pyxo::InferReturnTypesFn inferTypes = nullptr;

  dosk::StringRef getName() const { return description->name; }
  /// Null where the class has none of that name.
  const pyxo::AttributeField *findAttribute(dosk::StringRef name) const;
  /// The same; a name that the class doesn't have is refused.
  const pyxo::AttributeField &requireAttribute(dosk::StringRef name) const;
  /// The attribute of an operation of this class, or the default that the class declares.
  pyxo::Attribute getAttribute(pyxo::Operation *op, dosk::StringRef name) const;
};

template <class OpT>
OperationClass getOperationClass() {
  OperationClass result = {pyxo::TypeID::get<OpT>(), &OpT::description, dosk::getTypeName<OpT>()};
  if constexpr (requires { static_cast<pyxo::InferReturnTypesFn>(&OpT::inferReturnTypes); })
    result.inferTypes = &OpT::inferReturnTypes;
  return result;
}

/// What one attempt to match a rule has found.
class Match {
public:
  using WriteText = dosk::function_ref<void(pyxo::Diagnostic &)>;

  Match(pyxo::Operation *root, pyxo::PatternRewriter &rewriter) : rewriter(rewriter), operations({root}) {}

  pyxo::PatternRewriter &rewriter;
  /// The root, then the operations below it, each after those below itself.
  dosk::SmallVector<pyxo::Operation *, 4> operations;

  pyxo::Operation *getRoot() const { return operations.front(); }

  void bind(dosk::StringRef name, pyxo::ValueRange values) { bindings.push_back({name, values}); }
  /// What the name stands for.
  pyxo::ValueRange operator[](dosk::StringRef name) const;
  /// Whether each name stands for the same values wherever it is given.
  bool isConsistent();

  /// Runs a test of which nothing remains when it fails.
  bool attempt(dosk::function_ref<bool()> test);

  /// Always false. The reason is put into words only if somebody listens.
  bool fail(pyxo::Operation *where, WriteText writeReason);
  bool failConstraint(pyxo::Operation *where, dosk::StringRef summary, WriteText writeSubject);

private:
  struct Binding {
    dosk::StringRef name;
    pyxo::ValueRange values;
  };

  dosk::SmallVector<Binding, 8> bindings;
};

/// What a test looks at: an operation, and a group of its operands or one of them.
struct MatchedOperands {
  pyxo::Operation *op;
  const OperationClass &operationClass;
  /// How far the operation lies below the root.
  unsigned depth;
  unsigned group = 0;
  pyxo::ValueRange operands = {};
  /// The number of the operand in its group, when it is one of several.
  std::optional<unsigned> element = {};
};

/// A value that an attribute is compared with, or gets.
struct Constant {
  /// As messages write it.
  std::string text;
  std::function<pyxo::Attribute(pyxo::Builder &)> get;
};
Constant integer(unsigned width, int64_t value);
inline Constant i32(int32_t value) { return integer(32, value); }
inline Constant i64(int64_t value) { return integer(64, value); }
Constant boolean(bool value);
Constant string(const char *value);
Constant unit();

/// A condition on an attribute.
struct AttributeTest {
  std::string summary;
  std::function<bool(pyxo::Attribute)> accepts;
};
/// A case of an enumeration, by its number.
AttributeTest enumCase(const char *name, int64_t value);
/// Any number of this width, without sign.
AttributeTest integerOf(unsigned width);

/// Something about the attribute of that name. Without a value it has to be there, in a match, and is taken
/// from the root, in what is made.
template <class T = std::nullptr_t>
struct NamedAttribute {
  const char *name;
  T value;
};
template <class T = std::nullptr_t>
NamedAttribute<T> attr(const char *name, T value = {}) {
  return {name, std::move(value)};
}

/// How many values each name of a rule stands for; nothing where matches differ in that.
using NameSizes = std::map<dosk::StringRef, std::optional<size_t>>;

/// A test of an operation: of its next operands, or of an attribute.
struct Argument {
  using Test = std::function<bool(Match &, const MatchedOperands &)>;
  /// Adds the names that the test binds. `isSingle` says that it is about one operand, not a group of any
  /// size.
  using AddNames = std::function<void(NameSizes &names, bool isSingle)>;

  Argument(unsigned groups, Test test, AddNames addNames = {})
      : groups(groups), test(std::move(test)), addNames(std::move(addNames)) {}
  /// Takes any operands and gives them a name.
  Argument(const char *name);
  Argument(NamedAttribute<> attribute);
  Argument(NamedAttribute<Constant> attribute);
  Argument(NamedAttribute<AttributeTest> attribute);

  /// The number of groups of operands that it is about.
  unsigned groups;
  Test test;
  /// Empty for a test without names.
  AddNames addNames;
  /// Empty for a test of operands.
  dosk::StringRef attributeName = {};
};

/// Takes any operands.
Argument any();
/// A number of this width, without sign.
Argument typed(unsigned width, Argument next = any());
/// A group of exactly these operands.
Argument group(std::vector<Argument> elements);
/// Two operands, in this order or the other.
Argument either(Argument first, Argument second);
/// An operand from an operation that passes a test. The name stands for the first result of that operation.
Argument definedBy(const char *name, std::function<bool(Match &, pyxo::Operation *)> test);
/// A property that is no attribute.
Argument property(const char *name, const char *summary, std::function<bool(pyxo::Operation *)> accepts);

/// Ends the program, because whoever wrote a rule made a mistake. `subject` is a rule or an operation.
[[noreturn]] void refuseRule(dosk::StringRef subject, const std::string &mistake);

/// An operation with its arguments. Those are tested as written; then, all attributes that its class requires
/// have to be there. Operands at the end may be left out.
class Source {
public:
  Source(OperationClass operationClass, std::vector<Argument> arguments);
  const OperationClass &getClass() const { return operationClass; }
  bool matches(Match &match, pyxo::Operation *op, unsigned depth = 0) const;
  void addNames(NameSizes &names) const;

private:
  OperationClass operationClass;
  std::vector<Argument> arguments;
};

/// An operand from such an operation.
Argument from(Source source);
template <class OpT, class... Args>
Argument from(Args &&...arguments) {
  return from(Source(getOperationClass<OpT>(), {Argument(std::forward<Args>(arguments))...}));
}

}  // namespace test::rules
