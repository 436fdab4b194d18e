#pragma once

#include <functional>
#include <set>

#include "generator/form/Form.h"

namespace generator {

/// What a text can begin with: punctuation and keywords as they are, other tokens by any name.
using Starts = std::set<std::string>;

/// How a parser that sees one token at a time comes to terms with an element.
struct ElementText {
  /// What the element is printed as.
  Starts starts = {};
  /// What its parser takes for the element, where that may be missing.
  Starts taken = {};
  bool mayBeAbsent = false;
  /// What can't stand directly behind it: it would read as more of the element, or as the next operation.
  Starts misreadBehind = {};
};

/// Reports where a form does not tell what comes next: what may be missing begins like what would then be
/// there. `describe` is given elements that are no literals, groups or layout, and whether a group holds
/// them; `next` is what can follow the form. Returns what the form can begin with.
Starts reportAmbiguities(const std::vector<FormElement> &form, const Starts &next,
                         const std::function<ElementText(const FormElement &, bool isInGroup)> &describe,
                         const std::function<void(const std::string &)> &report);

}  // namespace generator
