#pragma once

#include <set>

#include "generator/emit/FormReference.h"

namespace generator {

/// A condition on an operation.
struct Condition {
  /// A C++ expression, which can use the operation as `op`. The condition is true if the expression has the
  /// value `holds`.
  std::string expression;
  bool holds = true;

  Condition operator!() const { return {expression, !holds}; }
  friend bool operator==(const Condition &, const Condition &) = default;
  std::string str() const {
    bool isTerm = expression.find(' ') == std::string::npos;
    return holds ? expression : isTerm ? "!" + expression : "!(" + expression + ")";
  }
};

/// The condition that a part of the operation is present, so that there is something to print. `owner` is
/// written before each call of an accessor; outside the class, it must be "op.".
Condition isPresent(const OperationFacts &facts, const FormReference &subject, const std::string &owner = {});
/// The same for the part that an element writes. A custom directive is present if its first argument is, or
/// if it has none.
Condition isPresent(const OperationFacts &facts, const FormElement &element, const std::string &owner = {});

/// Whether every valid operation has the part.
bool isAlwaysThere(const OperationFacts &facts, const FormReference &subject);
/// Whether the element has something to print in every valid operation.
bool isAlwaysThere(const OperationFacts &facts, const FormElement &element);

/// The condition that the first branch of an optional part is printed, instead of the second. The anchor
/// decides this.
Condition isFirstBranchWritten(const OperationFacts &facts, const FormElement &part,
                               const std::string &owner = {});

/// Returns the element that decides whether a clause of `clause-set(...)` is printed: the first one that
/// isn't a keyword. Returns null if there is none; the clause is then never printed.
const FormElement *findClauseAnchor(const FormElement &clause);

/// Returns the elements that may be followed by `punctuation`, directly or after elements that print nothing.
std::set<const FormElement *> findElementsBefore(const OperationFacts &facts,
                                                 const std::vector<FormElement> &form,
                                                 const std::string &punctuation);

}  // namespace generator
