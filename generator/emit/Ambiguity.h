#pragma once

#include <functional>
#include <set>

#include "generator/form/Form.h"

namespace generator {

/// What the parser knows about the text of an element before it reads it.
struct ElementText {
  /// The kinds of text that the element can begin with. Empty if they are unknown.
  std::set<std::string> starts = {};
  /// Whether the element can have no text.
  bool mayBeAbsent = false;
  /// Whether the element is a list that continues after each ",".
  bool isList = false;
};

/// Finds the first element whose text can't be told apart from the text behind it: an optional element that is
/// followed by another one with the same start, or a list that is followed by ",". Returns the problem; empty
/// if there is none. `describe` is called for each element that contains no others.
std::string findAmbiguity(const std::vector<FormElement> &form,
                          const std::function<ElementText(const FormElement &)> &describe);

}  // namespace generator
