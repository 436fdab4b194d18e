#pragma once

#include <set>

#include "generator/emit/FormReference.h"

namespace generator {

/// Something that holds of an operation, or does not.
struct Condition {
  /// In C++, over the operation `op`.
  std::string expression;
  bool holds = true;

  Condition operator!() const { return {expression, !holds}; }
  friend bool operator==(const Condition &, const Condition &) = default;
  std::string str() const {
    bool isTerm = expression.find(' ') == std::string::npos;
    return holds ? expression : isTerm ? "!" + expression : "!(" + expression + ")";
  }
};

/// Whether there is something to write for an element. `owner` stands before calls of accessors: "op."
/// outside the class.
Condition isPresent(const OperationFacts &facts, const FormElement &element, const std::string &owner = {});

/// Whether every valid operation has something to write for the element.
bool isAlwaysThere(const OperationFacts &facts, const FormElement &element);

/// Whether the first branch of a group is written, and not the other: its anchor decides.
Condition isFirstBranchWritten(const OperationFacts &facts, const FormElement &part,
                               const std::string &owner = {});

/// What decides whether a clause is written: its first element that is no word. Null where it never is.
const FormElement *findClauseAnchor(const FormElement &clause);

/// The elements that a ":" may follow directly, where what stands between them is empty.
std::set<const FormElement *> findBeforeColon(const OperationFacts &facts,
                                              const std::vector<FormElement> &form);

}  // namespace generator
