#include <algorithm>
#include <bit>
#include <set>

#include "generator/SourceWriter.h"
#include "generator/emit/AttrOrTypeClass.h"
#include "generator/emit/Checks.h"
#include "generator/emit/Emitters.h"
#include "generator/emit/FormQueries.h"

namespace generator {

namespace {

using Kind = FormElement::Kind;

class ValueChecker {
public:
  ValueChecker(const AttrOrTypeDefinition &definition, const std::vector<FormElement> &form,
               Problems &problems)
      : definition(definition), form(form), problems(problems) {}

  void check() {
    checkNames();
    if (!definition.parameters.empty() && !definition.hasText() && definition.builders.empty())
      report(definition.location, "its parameters need a text; give it a form, or ownText()");
    if (!definition.hasForm)
      return;
    forEachElement(form, [&](const FormElement &element) { checkElement(element); });
    checkWritten();
  }

private:
  using Parameter = AttrOrTypeDefinition::Parameter;

  void report(const DefinitionLocation &location, const std::string &text) {
    problems.push_back({location, definition.className + ": " + text});
  }
  void report(const std::string &text) { report(definition.formLocation, text); }

  const Parameter *find(const std::string &name) const {
    for (const Parameter &parameter : definition.parameters)
      if (parameter.name == name)
        return &parameter;
    return nullptr;
  }

  void checkNames() {
    std::set<std::string> accessors = {"getContext", "getImpl"};
    for (const Parameter &parameter : definition.parameters) {
      requireName(parameter.name, definition.className, parameter.location, problems);
      std::string accessor = "get" + toCamelCase(parameter.name);
      if (!accessors.insert(accessor).second)
        report(parameter.location, "\"" + parameter.name + "\" would give the accessor " + accessor +
                                       " a second time; choose another name");
    }
  }

  void checkElement(const FormElement &element) {
    if (element.kind == Kind::OptionalPart)
      checkOptionalPart(element);
    if (element.kind == Kind::Name && !find(element.text))
      report("the form names \"" + element.text + "\", which is no parameter; mend the name");
  }

  /// There is no generic form that could say what a missing group leaves out.
  void checkOptionalPart(const FormElement &part) {
    bool hasAnchor = false;
    for (const std::vector<FormElement> *branch : {&part.elements, &part.otherwise})
      for (const FormElement &element : *branch)
        hasAnchor |= element.isAnchor;
    if (!hasAnchor)
      return report(
          "an optional part of the form has no anchor, so nobody knows when to write it; put \"^\" behind "
          "what it is "
          "about");
    for (const std::vector<FormElement> *branch : {&part.elements, &part.otherwise})
      for (const FormElement &element : *branch)
        if (element.kind == Kind::Name && !element.isAnchor)
          report("\"" + element.text +
                 "\" is lost where the optional part around it is missing; write it outside");
  }

  void checkWritten() {
    std::map<std::string, unsigned> written = countWritten(form);
    bool writesAll = false;
    forEachElement(form, [&](const FormElement &element) {
      writesAll |=
          element.kind == Kind::Parameters || (element.kind == Kind::Struct && element.elements.empty());
    });
    for (size_t i = 0; i < definition.parameters.size() && !writesAll; ++i)
      if (!written.count(definition.parameters[i].name) && static_cast<int>(i) != definition.selfTypeNumber)
        report("the form never writes the parameter \"" + definition.parameters[i].name + "\"; add it");
  }

  const AttrOrTypeDefinition &definition;
  const std::vector<FormElement> &form;
  Problems &problems;
};

}  // namespace

void checkAttrOrType(const AttrOrTypeDefinition &definition, const std::vector<FormElement> &form,
                     const InterfaceSet &interfaces, Problems &problems) {
  ValueChecker(definition, form, problems).check();
  checkInterfaceMethods(definition.className, definition.interfaces, interfaces, problems);
}

void checkEnumeration(const EnumerationDefinition &enumeration, Problems &problems) {
  auto report = [&](const std::string &text) {
    problems.push_back({enumeration.location, enumeration.qualifiedName() + ": " + text});
  };
  unsigned width = enumeration.width;
  std::string bits = std::to_string(width);
  if (width != 8 && width != 16 && width != 32 && width != 64)
    return report("no number is " + bits + " bits wide; make it 8, 16, 32 or 64");
  std::set<uint64_t> numbers;
  std::set<std::string> keywords;
  for (const auto &[name, keyword, number] : enumeration.cases) {
    if (width < 64 && number >> width)
      report(name + " is too large for " + bits + " bits; make the enumeration wider");
    if (!numbers.insert(number).second)
      report(name + " has the number of another case; choose another one");
    if (!keywords.insert(keyword).second)
      report(name + " has the keyword of another case; choose another one");
    if (enumeration.separator && !std::has_single_bit(number))
      report(name + " is not one bit; sets are made of single bits");
  }
}

}  // namespace generator
