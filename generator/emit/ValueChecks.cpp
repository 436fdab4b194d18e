/*
 * Checks the definitions of attributes, types and enumerations before code is written for them.
 * Each mistake is added to a shared list of problems with the place where it was made, and nothing
 * is returned or thrown. For a value, the names are checked first, then the elements of its form,
 * and last whether the form writes each parameter that it must; the methods of its interfaces
 * follow.
 */
#include <algorithm>
#include <bit>
#include <set>

#include "generator/SourceWriter.h"
#include "generator/emit/Checks.h"
#include "generator/emit/Emitters.h"
#include "generator/emit/FormFacts.h"
#include "generator/emit/ValueClass.h"

namespace generator {

namespace {

using Kind = FormElement::Kind;

class ValueChecker {
public:
  ValueChecker(const ValueDefinition &value, const std::vector<FormElement> &form, Problems &problems)
      : value(value), form(form), problems(problems) {}

  void check() {
    checkNames();
    if (!value.parameters.empty() && !value.hasText() && value.builders.empty())
      report(value.place, "its parameters need a text; give it a form, or ownText()");
    // The remaining checks are about the form, so a value without one is done here.
    if (!value.hasForm)
      return;
    forEachElement(form, [&](const FormElement &element) { checkElement(element); });
    checkWritten();
  }

private:
  using Parameter = ValueDefinition::Parameter;

  void report(const Place &place, const std::string &text) {
    problems.push_back({place, value.className + ": " + text});
  }
  void report(const std::string &text) { report(value.formPlace, text); }

  const Parameter *find(const std::string &name) const {
    for (const Parameter &parameter : value.parameters)
      if (parameter.name == name)
        return &parameter;
    return nullptr;
  }

  void checkNames() {
    // These names are taken from the start: a parameter `impl` would give `getImpl`, which the
    // generated getters themselves call.
    std::set<std::string> accessors = {"getContext", "getImpl"};
    for (const Parameter &parameter : value.parameters) {
      requireName(parameter.name, value.className, parameter.place, problems);
      std::string accessor = "get" + toCamelCase(parameter.name);
      if (!accessors.insert(accessor).second)
        report(parameter.place, "\"" + parameter.name + "\" would give the accessor " + accessor +
                                    " a second time; choose another name");
    }
  }

  void checkElement(const FormElement &element) {
    if (element.kind == Kind::Group)
      checkGroup(element);
    if (element.kind == Kind::Name && !find(element.text))
      report("the form names \"" + element.text + "\", which is no parameter; mend the name");
  }

  /// There is no generic form that could say what a missing group leaves out.
  void checkGroup(const FormElement &group) {
    bool hasAnchor = false;
    for (const std::vector<FormElement> *branch : {&group.elements, &group.otherwise})
      for (const FormElement &element : *branch)
        hasAnchor |= element.isAnchor;
    if (!hasAnchor)
      return report(
          "a group in the form has no anchor, so nobody knows when to write it; put \"^\" behind what it is "
          "about");
    // The anchor is exempt, because its own value decides whether the group is written. Only
    // direct elements of the two branches are looked at.
    for (const std::vector<FormElement> *branch : {&group.elements, &group.otherwise})
      for (const FormElement &element : *branch)
        if (element.kind == Kind::Name && !element.isAnchor)
          report("\"" + element.text +
                 "\" is lost where the group around it in the form is missing; write it outside");
  }

  // An element for all parameters, or a `struct` without a list, writes each parameter, so one of
  // them anywhere in the form ends the search. The self type is exempt, because it comes with the
  // attribute and not from the form.
  void checkWritten() {
    std::map<std::string, unsigned> written = countWritten(form);
    bool writesAll = false;
    forEachElement(form, [&](const FormElement &element) {
      writesAll |=
          element.kind == Kind::Parameters || (element.kind == Kind::Struct && element.elements.empty());
    });
    for (size_t i = 0; i < value.parameters.size() && !writesAll; ++i)
      if (!written.count(value.parameters[i].name) && static_cast<int>(i) != value.selfTypeNumber)
        report("the form never writes the parameter \"" + value.parameters[i].name + "\"; add it");
  }

  const ValueDefinition &value;
  const std::vector<FormElement> &form;
  Problems &problems;
};

}  // namespace

void checkValue(const ValueDefinition &value, const std::vector<FormElement> &form,
                const InterfaceSet &interfaces, Problems &problems) {
  ValueChecker(value, form, problems).check();
  checkInterfaceMethods(value.className, value.interfaces, interfaces, problems);
}

void checkEnumeration(const EnumerationDefinition &enumeration, Problems &problems) {
  auto report = [&](const std::string &text) {
    problems.push_back({enumeration.place, enumeration.qualifiedName() + ": " + text});
  };
  unsigned width = enumeration.width;
  std::string bits = std::to_string(width);
  // Stops here, since the size check of the cases makes no sense for such a width.
  if (width != 8 && width != 16 && width != 32 && width != 64)
    return report("no number is " + bits + " bits wide; make it 8, 16, 32 or 64");
  std::set<uint64_t> numbers;
  std::set<std::string> keywords;
  for (const auto &[name, keyword, number] : enumeration.cases) {
    // With 8 bits, 255 >> 8 is 0 and passes, while 256 >> 8 is 1 and is reported. Width 64 is left
    // out, because shifting a 64-bit number by 64 is undefined.
    if (width < 64 && number >> width)
      report(name + " is too large for " + bits + " bits; make the enumeration wider");
    if (!numbers.insert(number).second)
      report(name + " has the number of another case; choose another one");
    if (!keywords.insert(keyword).second)
      report(name + " has the keyword of another case; choose another one");
    // A separator marks a set of bits. There, 4 passes, but 6 has two bits and 0 has none, so both
    // are reported.
    if (enumeration.separator && !std::has_single_bit(number))
      report(name + " is not one bit; sets are made of single bits");
  }
}

}  // namespace generator
