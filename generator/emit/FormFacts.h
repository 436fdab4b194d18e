#pragma once

#include <set>

#include "generator/form/Form.h"

namespace generator {

/// Calls the function for each element, nested ones included.
template <class Visit>
void forEachElement(const std::vector<FormElement> &elements, const Visit &visit) {
  for (const FormElement &element : elements) {
    visit(element);
    forEachElement(element.elements, visit);
    forEachElement(element.otherwise, visit);
  }
}

inline bool hasElement(const std::vector<FormElement> &form, FormElement::Kind kind) {
  bool isFound = false;
  forEachElement(form, [&](const FormElement &element) { isFound |= element.kind == kind; });
  return isFound;
}

/// The names of what the form writes; types and references write nothing of their subject.
inline std::set<std::string> collectBoundNames(const std::vector<FormElement> &form) {
  std::set<std::string> names;
  for (const FormElement &element : form) {
    if (element.kind == FormElement::Kind::Name)
      names.insert(element.text);
    if (element.kind == FormElement::Kind::Type || element.kind == FormElement::Kind::Reference ||
        element.kind == FormElement::Kind::FunctionType)
      continue;
    names.merge(collectBoundNames(element.elements));
    names.merge(collectBoundNames(element.otherwise));
  }
  return names;
}

}  // namespace generator
