#pragma once

#include <algorithm>

#include "generator/emit/FormFacts.h"
#include "generator/emit/OperationFacts.h"

namespace generator {

/// What a name in a form stands for.
struct Subject {
  enum class Kind {
    None,
    Operand,
    Result,
    Attribute,
    Property,
    Region,
    Successor,
    /// `operands`, `results` and `regions`, where nothing has that name.
    AllOperands,
    AllResults,
    AllRegions,
  };

  Kind kind = Kind::None;
  size_t number = 0;

  bool isValue() const { return kind == Kind::Operand || kind == Kind::Result; }
  friend bool operator==(const Subject &, const Subject &) = default;
};

inline Subject findSubject(const OperationFacts &facts, const std::string &name) {
  if (auto number = facts.findOperand(name))
    return {Subject::Kind::Operand, *number};
  if (auto number = facts.findResult(name))
    return {Subject::Kind::Result, *number};
  if (auto number = facts.findAttribute(name))
    return {Subject::Kind::Attribute, *number};
  if (auto number = facts.findProperty(name))
    return {Subject::Kind::Property, *number};
  if (auto number = facts.findRegion(name))
    return {Subject::Kind::Region, *number};
  if (auto number = facts.findSuccessor(name))
    return {Subject::Kind::Successor, *number};
  if (name == "operands")
    return {Subject::Kind::AllOperands};
  if (name == "results")
    return {Subject::Kind::AllResults};
  if (name == "regions")
    return {Subject::Kind::AllRegions};
  return {};
}

/// The subject of an element: of `type(x)`, `qualified(type(x))` and `ref(x)` that of `x`.
inline Subject findSubject(const OperationFacts &facts, const FormElement &element) {
  const FormElement *inner = &element;
  while (inner->kind != FormElement::Kind::Name && !inner->elements.empty())
    inner = &inner->elements[0];
  return inner->kind == FormElement::Kind::Name ? findSubject(facts, inner->text) : Subject();
}

/// Whether a keyword, or the group around it, stands for the element: it has no text of its own.
inline bool isImplied(const OperationFacts &facts, const FormElement &element) {
  if (element.kind != FormElement::Kind::Name)
    return false;
  Subject subject = findSubject(facts, element);
  return (subject.kind == Subject::Kind::Attribute &&
          facts.op.attributes[subject.number].constraint.isUnit) ||
         (subject.kind == Subject::Kind::Property &&
          facts.op.propertyMembers[subject.number].constraint.isFlag);
}

/// Whose types a form writes.
class WrittenTypes {
public:
  WrittenTypes(const OperationFacts &facts, const std::vector<FormElement> &form) {
    forEachElement(form, [&](const FormElement &element) {
      if (element.kind == FormElement::Kind::Type || element.kind == FormElement::Kind::FunctionType)
        for (const FormElement &subject : element.elements)
          subjects.push_back(findSubject(facts, subject));
    });
  }

  bool include(const Subject &subject) const {
    Subject::Kind all =
        subject.kind == Subject::Kind::Operand ? Subject::Kind::AllOperands : Subject::Kind::AllResults;
    for (const Subject &other : subjects)
      if (other.kind == all || other == subject)
        return true;
    return false;
  }
  /// Whether the type stands by itself, so that others can follow from it.
  bool name(const Subject &subject) const {
    return std::find(subjects.begin(), subjects.end(), subject) != subjects.end();
  }
  auto begin() const { return subjects.begin(); }
  auto end() const { return subjects.end(); }

private:
  std::vector<Subject> subjects;
};

}  // namespace generator
