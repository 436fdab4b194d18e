#pragma once

#include <algorithm>
#include <map>

#include "generator/form/Form.h"

namespace generator {

/// Calls the function for each element, including nested ones. `ref(x)` is an element without nested ones,
/// because it writes nothing.
template <class Visit>
void forEachElement(const std::vector<FormElement> &elements, const Visit &visit) {
  for (const FormElement &element : elements) {
    visit(element);
    if (element.kind == FormElement::Kind::Reference)
      continue;
    forEachElement(element.elements, visit);
    forEachElement(element.otherwise, visit);
  }
}

inline bool hasElement(const std::vector<FormElement> &form, FormElement::Kind kind) {
  bool isFound = false;
  forEachElement(form, [&](const FormElement &element) { isFound |= element.kind == kind; });
  return isFound;
}

/// Returns the keyword or punctuation with which the elements begin; null if they begin with something else.
inline const FormElement *findFirstLiteral(const std::vector<FormElement> &elements) {
  auto first = std::find_if(elements.begin(), elements.end(),
                            [](const FormElement &element) { return !element.isLayout(); });
  return first != elements.end() && first->kind == FormElement::Kind::Literal ? &*first : nullptr;
}

/// Counts how often the text contains each name. If a name is in both branches of an optional part, it counts
/// once, because only one branch is printed. `type(x)` counts as the name "type(x)". `ref(x)` doesn't count.
inline std::map<std::string, unsigned> countWritten(const std::vector<FormElement> &form) {
  using Kind = FormElement::Kind;
  std::map<std::string, unsigned> counts;
  for (const FormElement &element : form) {
    if (element.kind == Kind::Name)
      ++counts[element.text];
    if (element.kind == Kind::Type || element.kind == Kind::FunctionType)
      for (const FormElement &subject : element.elements)
        ++counts["type(" + subject.text + ")"];
    else if (element.kind != Kind::Reference) {
      std::map<std::string, unsigned> inner = countWritten(element.elements);
      for (const auto &[name, count] : countWritten(element.otherwise))
        inner[name] = std::max(inner[name], count);
      for (const auto &[name, count] : inner)
        counts[name] += count;
    }
  }
  return counts;
}

}  // namespace generator
