#pragma once

#include <algorithm>

#include "generator/emit/FormQueries.h"
#include "generator/emit/OperationFacts.h"

namespace generator {

/// The part of the operation that a name in a form refers to.
struct FormReference {
  enum class Kind {
    None,
    Operand,
    Result,
    Attribute,
    Property,
    Region,
    Successor,
    /// The name `operands`, unless a part of the operation has this name. The same applies to `results` and
    /// `regions` for the next two kinds.
    AllOperands,
    AllResults,
    AllRegions,
  };

  Kind kind = Kind::None;
  /// The index of the part among those of its kind.
  size_t number = 0;

  /// Returns the index as text, for generated code.
  std::string index() const { return std::to_string(number); }
  bool isValue() const { return kind == Kind::Operand || kind == Kind::Result; }
  friend bool operator==(const FormReference &, const FormReference &) = default;
};

inline FormReference findReference(const OperationFacts &facts, const std::string &name) {
  if (auto number = facts.findOperand(name))
    return {FormReference::Kind::Operand, *number};
  if (auto number = facts.findResult(name))
    return {FormReference::Kind::Result, *number};
  if (auto number = facts.findAttribute(name))
    return {FormReference::Kind::Attribute, *number};
  if (auto number = facts.findProperty(name))
    return {FormReference::Kind::Property, *number};
  if (auto number = facts.findRegion(name))
    return {FormReference::Kind::Region, *number};
  if (auto number = facts.findSuccessor(name))
    return {FormReference::Kind::Successor, *number};
  if (name == "operands")
    return {FormReference::Kind::AllOperands};
  if (name == "results")
    return {FormReference::Kind::AllResults};
  if (name == "regions")
    return {FormReference::Kind::AllRegions};
  return {};
}

/// Returns what the name in an element refers to. `type(x)`, `qualified(type(x))` and `ref(x)` refer to `x`.
inline FormReference findReference(const OperationFacts &facts, const FormElement &element) {
  const FormElement *inner = &element;
  while (inner->kind != FormElement::Kind::Name && !inner->elements.empty())
    inner = &inner->elements[0];
  return inner->kind == FormElement::Kind::Name ? findReference(facts, inner->text) : FormReference();
}

/// The operands or results that a reference with `isValue()` refers to.
inline const OperationDefinition::ValueGroup &groupOf(const OperationDefinition &op,
                                                      const FormReference &subject) {
  return subject.kind == FormReference::Kind::Operand ? op.operandGroups[subject.number]
                                                      : op.resultGroups[subject.number];
}

/// Whether the text can omit the type of an operand or result, because the constraint allows only one type.
/// An optional or variadic result needs its types in the text, because they show the number of results.
inline bool hasKnownType(const OperationDefinition &op, const FormReference &subject) {
  const auto &group = groupOf(op, subject);
  return !group.values.type.build.empty() &&
         (subject.kind == FormReference::Kind::Operand || group.isSingle());
}

/// Whether the element is a flag. In an optional part or a clause, a flag that isn't the first element has no
/// text of its own: it is true if the part is present.
inline bool isImplied(const OperationFacts &facts, const FormElement &element) {
  if (element.kind != FormElement::Kind::Name)
    return false;
  FormReference subject = findReference(facts, element);
  return (subject.kind == FormReference::Kind::Attribute &&
          facts.op.attributes[subject.number].constraint.isUnit) ||
         (subject.kind == FormReference::Kind::Property &&
          facts.op.propertyMembers[subject.number].constraint.isFlag);
}

/// Like `countWritten(form)`, but a nested group also writes the attribute with its sizes.
inline std::map<std::string, unsigned> countWritten(const OperationDefinition &op,
                                                    const std::vector<FormElement> &form) {
  std::map<std::string, unsigned> written = countWritten(form);
  for (const auto &group : op.operandGroups)
    if (group.isNested())
      ++written[group.values.sizes];
  return written;
}

/// The operands and results whose types the form writes.
class WrittenTypes {
public:
  WrittenTypes(const OperationFacts &facts, const std::vector<FormElement> &form) {
    forEachElement(form, [&](const FormElement &element) {
      if (element.kind == FormElement::Kind::Type || element.kind == FormElement::Kind::FunctionType)
        for (const FormElement &subject : element.elements)
          subjects.push_back(findReference(facts, subject));
    });
  }

  bool contains(const FormReference &subject) const {
    FormReference::Kind all = subject.kind == FormReference::Kind::Operand ? FormReference::Kind::AllOperands
                                                                           : FormReference::Kind::AllResults;
    for (const FormReference &other : subjects)
      if (other.kind == all || other == subject)
        return true;
    return false;
  }
  /// Whether the form writes the type by itself, not only in a list of all types. Other types can then be
  /// computed from it.
  bool containsSeparately(const FormReference &subject) const {
    return std::find(subjects.begin(), subjects.end(), subject) != subjects.end();
  }
  /// For SameOperandsAndResultType: the operands or results whose type the parser also uses for all others
  /// without a type in the text. Prefers single values, because other groups may be empty.
  FormReference findShared(const OperationDefinition &op) const {
    FormReference found;
    for (const FormReference &subject : subjects)
      if (subject.isValue() &&
          (!found.isValue() || groupOf(op, subject).isSingle() || !groupOf(op, found).isSingle()))
        found = subject;
    return found;
  }
  auto begin() const { return subjects.begin(); }
  auto end() const { return subjects.end(); }

private:
  std::vector<FormReference> subjects;
};

}  // namespace generator
