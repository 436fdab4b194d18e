#include "generator/emit/Checks.h"

#include <algorithm>
#include <bit>
#include <set>

#include "generator/emit/AttrOrTypeClass.h"
#include "generator/emit/CppTypes.h"
#include "generator/emit/FormQueries.h"

namespace generator {

namespace {

using Kind = FormElement::Kind;

class AttrOrTypeChecker {
public:
  AttrOrTypeChecker(const AttrOrTypeDefinition &definition, const std::vector<FormElement> &form,
                    const KnownClasses &classes, Problems &problems)
      : definition(definition), form(form), classes(classes), problems(problems) {}

  void check() {
    size_t known = problems.size();
    checkNames();
    for (const Parameter &parameter : definition.parameters)
      checkType(parameter);
    if (std::string fault = findNameFault(definition.baseClass);
        !definition.baseClass.empty() && !fault.empty())
      report(definition.location, "the base class can't be used: " + fault);
    if (definition.hasSelfType && !definition.isAttribute())
      report(definition.location, "only attributes have a type; remove selfType()");
    if (definition.hasSelfType && countWritten(form).count("type"))
      report("the type of an attribute is printed automatically; remove \"type\" from the form");
    if (!definition.parameters.empty() && !definition.hasText() && definition.builders.empty())
      report(definition.location, "the parameters have no text; add form() or ownText()");
    checkBuilders();
    if (!definition.hasForm || problems.size() > known)
      return;
    for (const FormElement &element : form)
      checkElement(element);
    if (problems.size() > known)
      return;
    checkWritten();
    checkStart();
    checkRequiredType();
  }

private:
  using Parameter = AttrOrTypeDefinition::Parameter;

  void report(const DefinitionLocation &location, const std::string &text) {
    problems.push_back({location, definition.className + ": " + text});
  }
  void report(const std::string &text) { report(definition.formLocation, text); }

  void checkNames() {
    std::set<std::string> accessors = {"getContext", "getImpl"};
    for (const Parameter &parameter : definition.parameters) {
      requireName(parameter.name, definition.className, parameter.location, problems, definition.hasForm);
      std::string accessor = "get" + toCamelCase(parameter.name);
      if (!accessors.insert(accessor).second)
        report(parameter.location, "the accessor " + accessor + " for \"" + parameter.name +
                                       "\" already exists; choose another name");
    }
  }

  /// Reports an `onlyBuilder` with other parameters than the definition. The generated parser and
  /// `getChecked` call `get` with the parameters of the definition.
  void checkBuilders() {
    std::string parameters = declareParameters(definition);
    auto fits = [&](const auto &own) { return own.parameters == parameters; };
    if (definition.builders.empty() || (definition.hasOwnText && !definition.isChecked()) ||
        std::any_of(definition.builders.begin(), definition.builders.end(), fits))
      return;
    report(definition.builders[0].location,
           "generated code calls get() with the parameters of the definition; write \"" + parameters +
               "\" in onlyBuilder()" + (definition.hasOwnText ? "" : ", or add ownText()"));
  }

  void checkType(const Parameter &parameter) {
    std::string fault = findNameFault(parameter.cppType);
    if (definition.storageClass.empty() && parameter.cppType == "dosk::ArrayRef<std::string>")
      fault = "the generated storage can't hold such a list; use dosk::ArrayRef<dosk::StringRef>";
    if (definition.storageClass.empty() &&
        (mentions(parameter.cppType, "float") || mentions(parameter.cppType, "double")))
      fault =
          "the generated storage can't compare such numbers; use dosk::APFloat, with the parameter's options "
          "`parser` and `printer`";
    bool needsGeneratedText =
        definition.hasForm && (parameter.options.parser.empty() || parameter.options.printer.empty());
    // Headers that the definition names may declare functions that parse and print the C++ type. So the type
    // is only checked if there are no such headers.
    if (fault.empty() && needsGeneratedText && parameter.options.header.empty() && definition.headers.empty())
      fault = findTextFault(parameter.cppType, classes);
    if (!fault.empty())
      report(parameter.location, "the parameter \"" + parameter.name + "\" can't be used: " + fault);
  }

  void checkElement(const FormElement &element) {
    static const Kind operationsOnly[] = {Kind::Type,
                                          Kind::FunctionType,
                                          Kind::AttributeDictionary,
                                          Kind::AttributeDictionaryWithKeyword,
                                          Kind::PropertyDictionary,
                                          Kind::ClauseSet};
    if (std::find(std::begin(operationsOnly), std::end(operationsOnly), element.kind) !=
        std::end(operationsOnly))
      return report("`" + element.text +
                    "` is only allowed in forms of operations; name a parameter instead");
    if (element.kind == Kind::Reference)
      return report("ref(...) is only allowed in the arguments of custom directives; remove it");
    if (element.kind == Kind::OptionalPart)
      checkOptionalPart(element);
    if (element.kind == Kind::Name && !definition.findParameter(element.text))
      report("the form contains \"" + element.text + "\", which is no parameter; correct the name");
    for (const FormElement &inner : element.elements) {
      if (element.kind == Kind::Struct && inner.kind == Kind::Custom && inner.elements.empty())
        report("custom " + inner.text + " has no argument; name the parameter that it prints");
      checkElement(element.kind == Kind::Custom && inner.kind == Kind::Reference ? inner.elements[0] : inner);
    }
    for (const FormElement &inner : element.otherwise)
      checkElement(inner);
  }

  /// Reports parameters in an optional part, except for the anchor: they are lost if the part isn't printed,
  /// since attributes and types have no generic form that could contain them.
  void checkOptionalPart(const FormElement &part) {
    std::string fault = findAnchorFault(part, [&](const FormElement &anchor) {
      const Parameter *parameter = definition.findParameter(anchor.text);
      return anchor.kind == Kind::Name && parameter && !parameter->isOptional() &&
             parameter->options.defaultValue.empty();
    });
    if (!fault.empty())
      return report(fault);
    if (!findFirstLiteral(part.elements) && !findFirstLiteral(part.otherwise))
      report(unclearStart);
    for (const std::vector<FormElement> *branch : {&part.elements, &part.otherwise})
      for (const FormElement &element : *branch)
        if (!element.isAnchor)
          forEachElement({element}, [&](const FormElement &inner) {
            if (inner.kind == Kind::Name)
              report("\"" + inner.text +
                     "\" is lost if the optional part around it isn't printed; move it out of that part");
          });
  }

  /// If an attribute needs its type, the parser reads the type first, although the type follows the form in
  /// the text. The parser can only skip a form in angle brackets.
  void checkRequiredType() {
    bool needsType = definition.hasSelfType && definition.selfTypeValue.empty();
    if (needsType && !isInBrackets(form))
      report("the parser can't find the type that requiredSelfType() needs; enclose the form in `<` and `>`");
  }

  static bool isInBrackets(const std::vector<FormElement> &elements) {
    auto isLiteral = [](const FormElement &element, const char *text) {
      return element.kind == Kind::Literal && element.text == text;
    };
    if (elements.size() == 1 && elements[0].kind == Kind::OptionalPart)
      return isInBrackets(elements[0].elements) && isInBrackets(elements[0].otherwise);
    return elements.empty() || (isLiteral(elements.front(), "<") && isLiteral(elements.back(), ">"));
  }

  /// Reports a form that begins with a word: the word would directly follow the mnemonic and extend it.
  void checkStart() {
    if (form.empty() || !definition.blankCondition.empty())
      return;
    const FormElement &first = form.front();
    if (first.kind != Kind::OptionalPart && first.kind != Kind::Custom && !first.isLayout() &&
        !first.isPunctuation())
      report(
          "the form begins with a word, which would follow the mnemonic without a blank; add "
          "blankAfterMnemonic()");
  }

  void checkWritten() {
    std::map<std::string, unsigned> written = countWritten(form);
    for (const auto &[name, count] : written)
      if (count > 1)
        report("the form contains \"" + name + "\" twice; remove one or, in a custom directive, write ref(" +
               name + ")");
    bool writesAll = false;
    forEachElement(form, [&](const FormElement &element) {
      writesAll |=
          element.kind == Kind::Parameters || (element.kind == Kind::Struct && element.elements.empty());
    });
    for (const Parameter &parameter : definition.parameters)
      if (!writesAll && !written.count(parameter.name) && !definition.isSelfType(parameter))
        report("the form doesn't contain the parameter \"" + parameter.name + "\"; add it");
  }

  const AttrOrTypeDefinition &definition;
  const std::vector<FormElement> &form;
  const KnownClasses &classes;
  Problems &problems;
};

}  // namespace

void checkAttrOrType(const AttrOrTypeDefinition &definition, const std::vector<FormElement> &form,
                     const KnownClasses &classes, const InterfaceSet &interfaces, Problems &problems) {
  AttrOrTypeChecker(definition, form, classes, problems).check();
  InterfaceKind kind = definition.isAttribute() ? InterfaceKind::Attribute : InterfaceKind::Type;
  auto isProvided = [&](const InterfaceMethod &method) {
    // A base class or a trait may already have the method.
    return !definition.baseClass.empty() || !definition.traitNames.empty() ||
           std::any_of(
               definition.parameters.begin(), definition.parameters.end(),
               [&](const auto &parameter) { return "get" + toCamelCase(parameter.name) == method.name; });
  };
  checkInterfaceMethods(definition.className, kind, definition.interfaces, definition.memberDeclarations,
                        interfaces, isProvided, problems);
}

void checkEnumeration(const EnumerationDefinition &enumeration, Problems &problems) {
  auto report = [&](const DefinitionLocation &location, const std::string &text) {
    problems.push_back({location, enumeration.qualifiedName() + ": " + text});
  };
  unsigned width = enumeration.width;
  std::string bits = std::to_string(width);
  if (width != 8 && width != 16 && width != 32 && width != 64)
    return report(enumeration.location, "an enumeration can't have " + bits + " bits; use 8, 16, 32 or 64");
  if (enumeration.cases.empty())
    return report(enumeration.location, "there are no cases; add one by value(...)");
  if (enumeration.separator && enumeration.separator != ',' && enumeration.separator != '|')
    report(enumeration.location, std::string("its keywords can't be separated by \"") +
                                     enumeration.separator + "\"; use ',' or '|'");
  std::set<uint64_t> numbers;
  std::set<std::string> keywords;
  std::set<std::string> names;
  for (const auto &[name, keyword, number, location] : enumeration.cases) {
    requireCapitalName(name, enumeration.qualifiedName(), location, problems);
    if (!names.insert(name).second) {
      report(location, "there is already a case " + name + "; choose another name");
      continue;
    }
    if (enumeration.separator && !isKeyword(keyword))
      report(location, "the keyword of " + name +
                           " must be a single word, because the cases are bits; use letters, digits and "
                           "\"_\", but no digit at the beginning");
    if (width < 64 && number >> width)
      report(location,
             "the number of " + name + " needs more than " + bits + " bits; make the enumeration wider");
    if (!numbers.insert(number).second)
      report(location, name + " has the same number as another case; choose another one");
    if (!keywords.insert(keyword).second)
      report(location, name + " has the same keyword as another case; choose another one");
    if (enumeration.separator && !std::has_single_bit(number))
      report(location, "the number of " + name + " is not a single bit; use 1, 2, 4, 8 and so on");
  }
}

}  // namespace generator
