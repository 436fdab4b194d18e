#include <algorithm>
#include <bit>
#include <set>

#include "generator/SourceWriter.h"
#include "generator/emit/Checks.h"
#include "generator/emit/Emitters.h"
#include "generator/emit/FormFacts.h"
#include "generator/emit/ValueClass.h"
#include "generator/form/Ambiguity.h"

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
    if (!value.hasForm)
      return;
    size_t known = problems.size();
    forEachElement(form, [&](const FormElement &element) { checkElement(element); });
    checkWritten();
    // Everything else would only follow from this.
    if (problems.size() == known && !value.hasFixedText)
      checkText();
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
    for (const std::vector<FormElement> *branch : {&group.elements, &group.otherwise})
      for (const FormElement &element : *branch)
        if (element.kind == Kind::Name && !element.isAnchor)
          report("\"" + element.text +
                 "\" is lost where the group around it in the form is missing; write it outside");
  }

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

  /// It stands behind the mnemonic, and a list may go on behind it.
  void checkText() {
    Starts starts = reportAmbiguities(
        form, {","}, [&](const FormElement &element, bool) { return describe(element); },
        [&](const std::string &text) { report(text); });
    for (const std::string &start : starts)
      if (isWordCharacter(start[0]) && value.blankCondition.empty())
        return report(
            "the form begins with a word or number, which would run into the mnemonic; begin it with `<`, or "
            "add "
            "blankAfterMnemonic()");
  }

  ElementText describe(const FormElement &element) {
    if (element.kind == Kind::Custom)
      return {};
    if (element.kind == Kind::Struct || element.kind == Kind::Parameters)
      return describeList(element);
    return describe(*find(element.kind == Kind::Qualified ? element.elements[0].text : element.text));
  }

  ElementText describeList(const FormElement &list) {
    std::vector<const Parameter *> parameters;
    for (const FormElement &element : list.elements)
      parameters.push_back(element.kind == Kind::Name ? find(element.text) : nullptr);
    for (size_t i = 0; i < value.parameters.size() && list.elements.empty(); ++i)
      if (static_cast<int>(i) != value.selfTypeNumber)
        parameters.push_back(&value.parameters[i]);
    for (size_t i = 0; i + 1 < parameters.size(); ++i)
      if (parameters[i])
        checkEntry(*parameters[i], list.kind == Kind::Parameters ? parameters[i + 1] : nullptr);
    if (list.kind == Kind::Struct)
      return {{"a name"}, {"a name"}, false, {","}};
    return {parameters[0] ? describe(*parameters[0]).starts : Starts(), {}, false, {","}};
  }

  /// `next` is what could be taken for the entry where that is missing.
  void checkEntry(const Parameter &parameter, const Parameter *next) {
    ElementText text = describe(parameter);
    if (text.misreadBehind.count(","))
      report("a `,` behind " + parameter.name + " reads as more of it; give it the option isInSquares");
    if (next && text.mayBeAbsent && describe(*next).starts == text.starts)
      report("where " + parameter.name + " is missing, " + next->name +
             " would be taken for it; write struct() in place of params");
  }

  static ElementText describe(const Parameter &parameter) {
    if (!parameter.options.parser.empty())
      return {};
    bool isList = parameter.cppType.starts_with("dosk::ArrayRef<");
    if (parameter.options.isInSquares)
      return {{"["}, {"["}};
    std::string start = "a " + parameter.cppType;
    for (const char *number : {"int", "int8_t", "int16_t", "int32_t", "int64_t", "bool"})
      if (mentions(parameter.cppType, number) || mentions(parameter.cppType, std::string("u") + number))
        start = "1";
    if (mentions(parameter.cppType, "unsigned"))
      start = "1";
    if (mentions(parameter.cppType, "StringRef") || mentions(parameter.cppType, "string") ||
        mentions(parameter.cppType, "StringAttr"))
      start = "\"";
    return {{start}, {start}, parameter.isOptional(), isList ? Starts{","} : Starts()};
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
