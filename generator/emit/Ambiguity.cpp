#include "generator/emit/Ambiguity.h"

#include <algorithm>

namespace generator {

namespace {

using Kind = FormElement::Kind;
using Starts = std::set<std::string>;

class AmbiguityFinder {
public:
  explicit AmbiguityFinder(const std::function<ElementText(const FormElement &)> &describe)
      : describe(describe) {}

  /// Returns how the text of the elements can begin, if text that begins with one of `next` follows them. In
  /// an optional part, the first element and the anchor are present.
  Starts visit(const std::vector<FormElement> &elements, Starts next, bool isPart = false) {
    auto first = std::find_if(elements.begin(), elements.end(),
                              [](const FormElement &element) { return !element.isLayout(); });
    for (auto element = elements.end(); element != elements.begin();)
      if (!(--element)->isLayout())
        next = visit(*element, next, element->isAnchor || (isPart && element == first));
    return next;
  }

  std::string problem;

private:
  Starts visit(const FormElement &element, const Starts &next, bool isPresent) {
    if (element.kind == Kind::OptionalPart)
      return join(element, visit(element.elements, next, true), visit(element.otherwise, next));
    if (element.kind == Kind::ClauseSet) {
      Starts starts = next;
      for (const FormElement &clause : element.elements)
        starts = join(clause, {clause.elements[0].text}, starts);
      for (const FormElement &clause : element.elements)
        visit(clause.elements, starts);
      return starts;
    }
    ElementText text = describe(element);
    if (text.isList && next.count(","))
      problem = "the list \"" + nameOf(element) +
                "\" has no clear end, because a \",\" can follow it; put brackets around it";
    return text.mayBeAbsent && !isPresent ? join(element, text.starts, next) : text.starts;
  }

  /// Joins the starts of an element that may be absent, and those of the text in its place.
  Starts join(const FormElement &element, const Starts &present, const Starts &absent) {
    bool isClear = std::none_of(present.begin(), present.end(),
                                [&](const std::string &start) { return absent.count(start); });
    if (!isClear)
      problem = "\"" + nameOf(element) +
                "\" can be absent, and the text behind it can begin in the same way; begin one of them with "
                "another keyword";
    Starts result = present;
    result.insert(absent.begin(), absent.end());
    return result;
  }

  static std::string nameOf(const FormElement &element) {
    const FormElement *inner = &element;
    while (inner->kind != Kind::Name && !inner->elements.empty())
      inner = &inner->elements[0];
    return inner->text;
  }

  const std::function<ElementText(const FormElement &)> &describe;
};

}  // namespace

std::string findAmbiguity(const std::vector<FormElement> &form,
                          const std::function<ElementText(const FormElement &)> &describe) {
  AmbiguityFinder finder(describe);
  finder.visit(form, {});
  return finder.problem;
}

}  // namespace generator
