/*
 * Finds the places where a parser that sees one token can't tell whether something optional is
 * there. Reviewer walks a list from its last element to its first and carries the set of tokens
 * that can come next. An element that may be missing compares its own tokens with that set, and
 * the result becomes the set for whatever stands before it. Groups and clauses send their inner
 * lists through review() again. An overlap goes to `report` and the walk continues, so one form
 * can cause several reports.
 */
#include "generator/form/Ambiguity.h"

namespace generator {

namespace {

using Kind = FormElement::Kind;

/// Goes backwards through a form, since what matters is what can follow.
class Reviewer {
public:
  Reviewer(const std::function<ElementText(const FormElement &, bool)> &describe,
           const std::function<void(const std::string &)> &report)
      : describe(describe), report(report) {}

  /// What the elements can begin with, when `next` is what can follow them. `opening` is always there.
  Starts review(const std::vector<FormElement> &elements, Starts next, bool isInGroup = false,
                const FormElement *opening = nullptr) {
    for (size_t i = elements.size(); i-- != 0;) {
      const FormElement &element = elements[i];
      // Layout passes `next` on unchanged, so the elements on both sides of it are checked as
      // neighbours.
      if (element.isLayout())
        continue;
      if (element.kind == Kind::Group)
        next = reviewGroup(element, next);
      else if (element.kind == Kind::ClauseSet)
        next = reviewClauses(element, next);
      else
        next = reviewElement(element, next, isInGroup, &element == opening);
    }
    return next;
  }

private:
  Starts reviewElement(const FormElement &element, const Starts &next, bool isInGroup, bool isThere) {
    // The opening is described as if no group held it, because its presence is what selects the
    // group.
    ElementText text = describeAny(element, isInGroup && !isThere);
    for (const std::string &start : text.misreadBehind)
      if (next.count(start))
        report("a `" + start + "` behind " + nameOf(element) +
               " reads as something else; put a word between them");
    if (text.mayBeAbsent && text.starts.empty())
      return next;
    // An opening or an anchor counts as present here, so `next` doesn't show through it.
    if (isThere || element.isAnchor || !text.mayBeAbsent)
      return text.starts;
    requireDifference(nameOf(element), text.taken, next);
    // Both outcomes stay possible: with starts {a} and next {b}, the element before sees {a, b}.
    return unite(text.starts, next);
  }

  Starts reviewGroup(const FormElement &group, const Starts &next) {
    const FormElement *opening = findFirst(group.elements);
    Starts first = review(group.elements, next, true, opening);
    // An empty alternative gives back `next` itself. In "(`a` x)? `a`" the opening is therefore
    // compared with the `a` behind the group and reported.
    Starts other = review(group.otherwise, next, true);
    if (opening)
      requireDifference("the group that begins with " + nameOf(*opening), describeAny(*opening, false).taken,
                        other);
    return unite(first, other);
  }

  Starts reviewClauses(const FormElement &set, Starts next) {
    // Each opening joins `next` after its own check, so a second clause with the same opening is
    // reported too.
    for (const FormElement &clause : set.elements)
      if (const FormElement *opening = findFirst(clause.elements)) {
        requireDifference("the clause " + nameOf(*opening), {opening->text}, next);
        next.insert(opening->text);
      }
    // This needs a loop of its own: clauses come in any order, so each body is checked against the
    // openings of all clauses.
    for (const FormElement &clause : set.elements)
      review(clause.elements, next, true);
    return next;
  }

  void requireDifference(const std::string &what, const Starts &taken, const Starts &next) {
    for (const std::string &start : taken)
      if (next.count(start))
        return report("where " + what +
                      " is missing, what follows would be taken for it; begin that with another word");
  }

  ElementText describeAny(const FormElement &element, bool isInGroup) {
    if (element.kind == Kind::Literal)
      return {{element.text}, {element.text}};
    return describe(element, isInGroup);
  }

  static const FormElement *findFirst(const std::vector<FormElement> &elements) {
    for (const FormElement &element : elements)
      if (!element.isLayout())
        return &element;
    return nullptr;
  }
  static Starts unite(Starts left, const Starts &right) {
    left.insert(right.begin(), right.end());
    return left;
  }
  static std::string nameOf(const FormElement &element) {
    if (element.kind == Kind::Literal)
      return "`" + element.text + "`";
    return element.elements.empty() ? element.text : element.text + "(" + element.elements[0].text + ")";
  }

  // Both members are references, so the functions must outlive the Reviewer; reportAmbiguities()
  // uses it as a temporary within one expression.
  const std::function<ElementText(const FormElement &, bool)> &describe;
  const std::function<void(const std::string &)> &report;
};

}  // namespace

Starts reportAmbiguities(const std::vector<FormElement> &form, const Starts &next,
                         const std::function<ElementText(const FormElement &, bool)> &describe,
                         const std::function<void(const std::string &)> &report) {
  return Reviewer(describe, report).review(form, next);
}

}  // namespace generator
