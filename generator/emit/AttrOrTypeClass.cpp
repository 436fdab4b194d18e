#include "generator/emit/AttrOrTypeClass.h"

#include "generator/emit/Emitters.h"
#include "generator/emit/FormQueries.h"
#include "generator/emit/PrintStatements.h"

namespace generator {

namespace {

using Kind = FormElement::Kind;
using AttrOrTypeParameter = AttrOrTypeDefinition::Parameter;

std::string kindNameOf(const AttrOrTypeDefinition &definition) {
  return definition.isAttribute() ? "Attribute" : "Type";
}

std::string nameParameters(const AttrOrTypeDefinition &definition) {
  std::vector<std::string> result;
  for (const AttrOrTypeParameter &parameter : definition.parameters)
    result.push_back(toVariable(parameter.name));
  return joinTexts(result);
}

/// Returns the return type of a parameter's getter. For a `std::string`, this is a view by default.
std::string getterTypeOf(const AttrOrTypeParameter &parameter) {
  if (!parameter.options.getterType.empty())
    return parameter.options.getterType;
  return parameter.cppType == "std::string" ? "dosk::StringRef" : parameter.cppType;
}

/// Whether the generated source defines the class that stores the parameters.
bool hasGeneratedStorage(const AttrOrTypeDefinition &definition) {
  return !definition.parameters.empty() && definition.storageClass.empty();
}

std::string storageOf(const AttrOrTypeDefinition &definition) {
  if (hasGeneratedStorage(definition))
    return "detail::" + definition.className + "Storage";
  return definition.storageClass.empty() ? "pyxo::" + kindNameOf(definition) + "Storage"
                                         : definition.storageClass;
}

std::vector<std::string> collectTraits(const AttrOrTypeDefinition &definition,
                                       const InterfaceSet &interfaces) {
  std::vector<std::string> traits = definition.traitNames;
  if (definition.hasSelfType)
    traits.insert(traits.begin(), "pyxo::TypedAttr::Trait");
  if (definition.infersTypeFromContent())
    traits.push_back("pyxo::AttributeTrait::InfersTypeFromContent");
  for (const auto &use : definition.interfaces)
    if (const InterfaceDefinition *interface = findInterface(interfaces, use.name)) {
      std::string trait = interface->qualifiedName() + "::Trait";
      // An attribute that has a type already got the trait of TypedAttr above.
      if (std::find(traits.begin(), traits.end(), trait) == traits.end())
        traits.push_back(trait);
    }
  return traits;
}

void declareBuildersAndChecks(const AttrOrTypeDefinition &definition, SourceWriter &out) {
  const std::string &name = definition.className;
  const std::string context = "pyxo::PYXOContext *context", emitError = "pyxo::EmitErrorFn emitError";
  for (const auto &own : definition.builders)
    out.line("static $0 get($1$2);", own.result, context,
             own.parameters.empty() ? "" : ", " + own.parameters);
  if (definition.builders.empty())
    out.line("static $0 get($1);", name, declareParameters(definition, context));
  if (definition.isChecked()) {
    out.line("static $0 getChecked($1);", name, declareParameters(definition, emitError + ", " + context));
    out.line("static dosk::LogicalResult verifyInvariants($0);", declareParameters(definition, emitError));
  }
  if (definition.hasGeneratedChecks())
    out.line("static dosk::LogicalResult verifyInvariantsImpl($0);",
             declareParameters(definition, emitError));
  if (definition.hasVerifier)
    out.line("static dosk::LogicalResult verify($0);", declareParameters(definition, emitError));
}

/// Whether the form of a type begins with another type, or the form of an attribute with another attribute.
bool beginsWithAnother(const AttrOrTypeDefinition &definition, const std::vector<FormElement> &form) {
  const std::vector<FormElement> *elements = &form;
  while (!elements->empty() && elements->front().kind == Kind::OptionalPart)
    elements = &elements->front().elements;
  if (elements->empty())
    return false;
  const std::string &first = elements->front().text;
  for (const AttrOrTypeParameter &parameter : definition.parameters)
    if (elements->front().kind == Kind::Parameters || parameter.name == first)
      return parameter.cppType.find(definition.isAttribute() ? "Attr" : "Type") != std::string::npos;
  return false;
}

}  // namespace

std::string declareParameters(const AttrOrTypeDefinition &definition, const std::string &before) {
  std::vector<std::string> result;
  if (!before.empty())
    result.push_back(before);
  for (const AttrOrTypeParameter &parameter : definition.parameters)
    result.push_back(declare(parameter.cppType, toVariable(parameter.name)));
  return joinTexts(result);
}

void emitAttrOrTypeClass(const AttrOrTypeDefinition &definition, const std::vector<FormElement> &form,
                         const LibraryDescription &library, const InterfaceSet &interfaces,
                         SourceWriter &out) {
  const std::string &name = definition.className;
  std::string root = kindNameOf(definition);
  std::vector<std::string> traits = collectTraits(definition, interfaces);
  if (hasGeneratedStorage(definition)) {
    out.inNamespace(library.nameSpace + "::detail");
    out.line("struct $0Storage;", name);
  }
  out.inNamespace(library.nameSpace);
  out.line("class $0 $1 : public pyxo::detail::StorageUserBase<$1, $2, $3, pyxo::detail::$4Uniquer$5> {",
           library.exportMacro, name, definition.baseClass.empty() ? "pyxo::" + root : definition.baseClass,
           storageOf(definition), root, traits.empty() ? "" : ", " + joinTexts(traits));
  out.block("public:", "};", [&] {
    out.line("using Base::Base;");
    out.line("static constexpr dosk::StringRef name = \"$0.$1\";", library.dialect, definition.mnemonic);
    if (beginsWithAnother(definition, form))
      out.line("static constexpr bool beginsWithAnother = true;");
    out.blank();
    declareBuildersAndChecks(definition, out);
    out.blank();
    for (const AttrOrTypeParameter &parameter : definition.parameters)
      out.line("$0 const;", declare(getterTypeOf(parameter), "get" + toCamelCase(parameter.name) + "()"));
    if (definition.hasText()) {
      out.blank();
      out.line(definition.isAttribute()
                   ? "static pyxo::Attribute parse(pyxo::AsmParser &parser, pyxo::Type type);"
                   : "static pyxo::Type parse(pyxo::AsmParser &parser);");
      out.line("using Base::print;\nvoid print(pyxo::AsmPrinter &printer) const;");
    }
    out.blank();
    emitInterfaceMethods(definition.interfaces, interfaces, out);
    for (const std::string &declaration : definition.memberDeclarations)
      out.line(declaration);
  });
}

namespace {

/// Writes the functions of one class.
class AttrOrTypeEmitter : PrintStatements {
public:
  AttrOrTypeEmitter(const AttrOrTypeDefinition &definition, const std::vector<FormElement> &form,
                    const LibraryDescription &library, const InterfaceSet &interfaces, SourceWriter &out)
      : PrintStatements(out, BlankRule::forAttributesAndTypes()),
        definition(definition),
        name(definition.className),
        form(form),
        library(library),
        interfaces(interfaces) {}

  void emit() {
    out.line("// \"$0.$1\".", library.dialect, definition.mnemonic);
    out.blank();
    if (hasGeneratedStorage(definition))
      emitStorage();
    emitBuilders();
    if (definition.isChecked())
      emitVerification();
    for (size_t i = 0; i < definition.parameters.size() && definition.storageClass.empty(); ++i)
      out.line("$0 const { return getImpl()->get<$1>(); }",
               declare(getterTypeOf(definition.parameters[i]),
                       name + "::get" + toCamelCase(definition.parameters[i].name) + "()"),
               std::to_string(i));
    if (definition.hasForm) {
      emitParse();
      emitPrint();
    }
    emitMethodBodies(name, definition.interfaces, interfaces, out);
    out.blank();
    out.inNamespace(library.nameSpace + "::detail");
    emitEntry();
  }

private:
  /// Writes the entry with which the dialect registers, parses and prints the class.
  void emitEntry() {
    std::string root = kindNameOf(definition), print = "nullptr", needsBlank = "nullptr";
    std::string parse =
        format("[](AsmParser &parser, Type) -> $0 { return $1::get(parser.getContext()); }", {root, name});
    if (definition.hasText()) {
      parse = definition.isAttribute()
                  ? format("&$0::parse", {name})
                  : format("[](AsmParser &parser, Type) -> Type { return $0::parse(parser); }", {name});
      print = format("[]($0 value, AsmPrinter &printer) { cast<$1>(value).print(printer); }", {root, name});
    }
    if (!definition.blankCondition.empty())
      needsBlank = format(
          "[]([[maybe_unused]] $0 handle) { [[maybe_unused]] $1 value = cast<$1>(handle); return $2; }",
          {root, name, definition.blankCondition});
    out.line(
        "extern constinit const $0ClassEntry $1Entry = {$2,\n"
        "    [](Dialect &dialect) { static_cast<$3 &>(dialect).add$0<$1>(); }, $4, &TypeID::get<$1>, $5, "
        "$6};",
        root, name, quote(definition.mnemonic), library.dialectClass, needsBlank, parse, print);
  }

  void emitStorage() {
    std::vector<std::string> types;
    for (const AttrOrTypeParameter &parameter : definition.parameters)
      types.push_back(parameter.cppType);
    out.line("struct detail::$0Storage : pyxo::ParametricStorage<$0Storage, $1Storage, $2> {};", name,
             kindNameOf(definition), joinTexts(types));
    out.blank();
  }

  void emitBuilders() {
    for (const auto &own : definition.builders)
      if (!own.body.empty())
        out.block(format("$0 $1::get(PYXOContext *context$2) {",
                         {own.result, name, own.parameters.empty() ? "" : ", " + own.parameters}),
                  "}", [&] { out.lineFrom(own.location, own.body); });
    if (!definition.builders.empty())
      return;
    out.line("$0 $0::get($1) { return Base::get($2); }", name,
             declareParameters(definition, "PYXOContext *context"), moveParameters());
  }
  /// Returns the arguments for `get`. The parameters are moved, because they are not used afterwards.
  std::string moveParameters() const {
    std::vector<std::string> arguments = {"context"};
    for (const AttrOrTypeParameter &parameter : definition.parameters)
      arguments.push_back("std::move(" + toVariable(parameter.name) + ")");
    return joinTexts(arguments);
  }

  void emitVerification() {
    std::string names = nameParameters(definition);
    out.block(format("$0 $0::getChecked($1) {",
                     {name, declareParameters(definition, "EmitErrorFn emitError, PYXOContext *context")}),
              "}", [&] {
                out.line("if (failed(verifyInvariants(emitError$0)))\n  return {};",
                         names.empty() ? "" : ", " + names);
                out.line("return get($0);", moveParameters());
              });
    out.block(format("dosk::LogicalResult $0::verifyInvariants($1) {",
                     {name, declareParameters(definition, "EmitErrorFn emitError")}),
              "}", [&] {
                std::string arguments = names.empty() ? "emitError" : "emitError, " + names;
                if (definition.hasVerifier && definition.hasGeneratedChecks())
                  out.line("if (failed(verifyInvariantsImpl($0)))\n  return dosk::failure();", arguments);
                out.line("return $0($1);", definition.hasVerifier ? "verify" : "verifyInvariantsImpl",
                         arguments);
              });
    if (definition.hasGeneratedChecks())
      emitGeneratedChecks();
  }
  void emitGeneratedChecks() {
    // Conditions refer to the parameters by their names in the definition.
    auto nameOf = [](const AttrOrTypeParameter &parameter) {
      return parameter.name == "emitError" ? toVariable(parameter.name) : toIdentifier(parameter.name);
    };
    std::vector<std::string> declared = {"[[maybe_unused]] EmitErrorFn emitError"};
    for (const AttrOrTypeParameter &parameter : definition.parameters)
      declared.push_back("[[maybe_unused]] " + declare(parameter.cppType, nameOf(parameter)));
    out.block(
        format("dosk::LogicalResult $0::verifyInvariantsImpl($1) {", {name, joinTexts(declared)}), "}", [&] {
          for (const AttrOrTypeParameter &parameter : definition.parameters)
            if (!parameter.options.condition.empty())
              out.lineFrom(parameter.location,
                           "if (const auto &value = $0; !($1))\n  return emitOptionalError(emitError, $2);",
                           nameOf(parameter), parameter.options.condition,
                           quote("failed to verify '" + parameter.name + "': " + parameter.options.summary));
          for (const Predicate &predicate : definition.predicates)
            out.lineFrom(predicate.location, "if (!($0))\n  return emitOptionalError(emitError, $1);",
                         predicate.condition, quote("failed to verify that " + predicate.summary));
          out.line("return dosk::success();");
        });
  }

  // Parsing.

  /// A parameter that a form lists in `struct` or `params`, and the custom directive for it, if any.
  struct Entry {
    const AttrOrTypeParameter *parameter;
    const FormElement *directive = nullptr;
  };
  /// The parameters named as in `struct(a, b)`. If none are named: all, except for the attribute's type.
  std::vector<Entry> listEntries(const FormElement &list) const {
    std::vector<Entry> result;
    for (const FormElement &element : list.elements)
      if (element.kind == Kind::Custom)
        result.push_back({definition.findParameter(element.elements[0].text), &element});
      else
        result.push_back({definition.findParameter(element.text)});
    if (list.elements.empty())
      for (const AttrOrTypeParameter &parameter : definition.parameters)
        if (!definition.isSelfType(parameter))
          result.push_back({&parameter});
    return result;
  }

  void addRead(const std::string &expression) { pendingReads.push_back(expression); }
  void flushReads() {
    if (!pendingReads.empty())
      out.line("if ($0)\n  return {};", joinTexts(pendingReads, " ||\n    "));
    pendingReads.clear();
  }

  std::string readParameter(const AttrOrTypeParameter &parameter) const {
    std::string result = "form.parse(" + toVariable(parameter.name) + ")";
    if (!parameter.options.parser.empty())
      result = format("form.check($0, $1(parser, $0.value))",
                      {toVariable(parameter.name), parameter.options.parser});
    return parameter.options.isInSquares
               ? "dosk::ParseResult(dosk::failure(parser.parseLeftSquare() || " + result +
                     " || parser.parseRightSquare()))"
               : result;
  }
  std::string readDirective(const FormElement &directive) const {
    return "parse" + directive.text + "(parser" + passValues(directive, true) + ")";
  }

  void emitParse() {
    out.blank();
    std::string signature =
        definition.isAttribute() ? "AsmParser &parser, [[maybe_unused]] Type givenType" : "AsmParser &parser";
    out.block(format("$0 $1::parse($2) {", {kindNameOf(definition), name, signature}), "}", [&] {
      emitContext("parser.getContext()");
      out.line("[[maybe_unused]] AttrOrTypeParser form(parser, $0);", quote(definition.messageName));
      if (hasRequiredSelfType()) {
        out.line("$0 selfType;", definition.findParameter("type")->cppType);
        addRead("form.checkSelfType(givenType, selfType)");
      }
      for (const AttrOrTypeParameter &parameter : definition.parameters)
        if (!definition.isSelfType(parameter))
          out.line("ParsedParameter<$0> $1 = {$2, $3};", parameter.cppType, toVariable(parameter.name),
                   quote(parameter.name), quote(parameter.declaredType()));
      emitReads(form, 0);
      flushReads();
      for (const AttrOrTypeParameter &parameter : definition.parameters)
        if (!parameter.options.defaultValue.empty())
          out.lineFrom(parameter.location, "if (!$0.isRead) $0.value = $1;", toVariable(parameter.name),
                       parameter.options.defaultValue);
      emitResult();
    });
  }

  bool hasRequiredSelfType() const { return definition.hasSelfType && definition.selfTypeValue.empty(); }

  /// Declares the variable `context` in the generated code if the default value of a parameter uses it.
  void emitContext(const std::string &context) {
    for (const AttrOrTypeParameter &parameter : definition.parameters)
      if (parameter.options.defaultValue.find("context") != std::string::npos) {
        out.line("[[maybe_unused]] PYXOContext *context = $0;", context);
        return;
      }
  }

  void emitResult() {
    std::vector<std::string> arguments = {"parser.getContext()"};
    for (const AttrOrTypeParameter &parameter : definition.parameters)
      arguments.push_back(definition.isSelfType(parameter) ? "selfType"
                                                           : toVariable(parameter.name) + ".value");
    if (definition.hasSelfType && !hasRequiredSelfType()) {
      out.line("[[maybe_unused]] Builder builder = parser.getBuilder();");
      out.lineFrom(definition.findParameter("type")->location,
                   "Type selfType = givenType ? givenType : Type($0);", definition.selfTypeValue);
    }
    if (definition.isChecked())
      out.line("return parser.getChecked<$0>(form.getStart(), $1);", name, joinTexts(arguments));
    else
      out.line("return get($0);", joinTexts(arguments));
  }

  void emitReads(const std::vector<FormElement> &elements, size_t first) {
    for (size_t i = first; i < elements.size(); ++i)
      emitRead(elements[i]);
  }

  void emitRead(const FormElement &element) {
    switch (element.kind) {
    case Kind::Literal:
      addRead(parseLiteral(element));
      return;
    case Kind::Name:
      return addRead(readParameter(*definition.findParameter(element.text)));
    case Kind::Qualified:
      return addRead(readParameter(*definition.findParameter(element.elements[0].text)));
    case Kind::Custom:
      flushReads();
      out.lineFrom(definition.formLocation, "if ($0)\n  return {};", readDirective(element));
      return;
    case Kind::Struct:
    case Kind::Parameters:
      addRead(readEntries(element));
      return;
    case Kind::OptionalPart:
      return emitOptionalPartRead(element);
    default:
      return;
    }
  }

  std::string readEntries(const FormElement &element) {
    bool isList = element.kind == Kind::Parameters;
    std::vector<std::string> entries;
    for (const auto &[parameter, custom] : listEntries(element)) {
      std::string variable = toVariable(parameter->name);
      bool isOptional = parameter->isOptional() || !parameter->options.defaultValue.empty();
      std::string presence = variable + ".isPresent()";
      if (!parameter->options.defaultValue.empty())
        presence = differsFromDefault(*parameter, variable + ".value");
      std::string canCommaFollow = isList && isOptional ? ", [&] { return " + presence + "; }" : "";
      entries.push_back(
          format("{$0, $1, [&] { return $2; }$3}",
                 {quote(parameter->name), isOptional ? "true" : "false",
                  custom ? readDirective(*custom) : readParameter(*parameter), canCommaFollow}));
    }
    return std::string(isList ? "form.parseList(" : "form.parseStruct(") + "{" + joinTexts(entries) + "})";
  }

  std::string passValues(const FormElement &directive, bool isParsing) const {
    std::string result;
    for (const FormElement &parameter : directive.elements) {
      const std::string &text =
          parameter.kind == Kind::Reference ? parameter.elements[0].text : parameter.text;
      result += ", " + (isParsing ? toVariable(text) + ".value" : "get" + toCamelCase(text) + "()");
    }
    return result;
  }

  void emitOptionalPartRead(const FormElement &part) {
    flushReads();
    // The parser recognizes a branch by the keyword or punctuation at its beginning. If the first branch
    // begins with neither, checks for the second branch.
    bool isSwapped = !findFirstLiteral(part.elements);
    const std::vector<FormElement> &first = isSwapped ? part.otherwise : part.elements;
    const std::vector<FormElement> &second = isSwapped ? part.elements : part.otherwise;
    const FormElement &guard = *findFirstLiteral(first);
    out.block(format("if (succeeded($0)) {", {parseLiteral(guard, true)}), second.empty() ? "}" : "} else {",
              [&] {
                emitReads(first, static_cast<size_t>(&guard - first.data()) + 1);
                flushReads();
              });
    if (!second.empty())
      out.block("", "}", [&] {
        emitReads(second, 0);
        flushReads();
      });
  }

  // Printing.

  void emitPrint() {
    out.blank();
    out.block(format("void $0::print([[maybe_unused]] AsmPrinter &printer) const {", {name}), "}", [&] {
      emitContext("getContext()");
      emitWrites(form);
      flush();
    });
  }

  void emitWrites(const std::vector<FormElement> &elements) {
    for (const FormElement &element : elements)
      emitWrite(element);
  }

  void emitWrite(const FormElement &element) {
    if (writeText(element))
      return;
    if (element.kind == Kind::OptionalPart)
      return emitOptionalPart(element);
    writeBlank();
    if (element.kind != Kind::Custom)
      return statement(writeValue(element));
    flush();
    out.lineFrom(definition.formLocation, "$0", writeDirective(element));
  }

  std::string writeParameter(const AttrOrTypeParameter &parameter, bool isQualified = false) const {
    std::string getter = "get" + toCamelCase(parameter.name) + "()";
    std::string function = !parameter.options.printer.empty()   ? parameter.options.printer
                           : parameter.cppType == "std::string" ? "printStoredString"
                                                                : "printParameter";
    bool isFull = isQualified && function == "printParameter";
    std::string statement = function + "(printer, " + getter + (isFull ? ", true);" : ");");
    return parameter.options.isInSquares ? "printer << \"[\"; " + statement + " printer << \"]\";"
                                         : statement;
  }

  std::string writeDirective(const FormElement &directive) const {
    return "print" + directive.text + "(printer" + passValues(directive, false) + ");";
  }

  std::string writeValue(const FormElement &element) const {
    if (element.kind == Kind::Name)
      return writeParameter(*definition.findParameter(element.text));
    if (element.kind == Kind::Qualified)
      return writeParameter(*definition.findParameter(element.elements[0].text), true);
    std::vector<std::string> entries;
    for (const auto &[parameter, custom] : listEntries(element)) {
      bool hasDefault = !parameter->options.defaultValue.empty();
      entries.push_back(format(
          "{$0, $1, [&] { $2 }$3}",
          {quote(parameter->name), isShown(*parameter),
           custom ? writeDirective(*custom) : writeParameter(*parameter), hasDefault ? ", true" : ""}));
    }
    return std::string(element.kind == Kind::Struct ? "printStruct" : "printList") + "(printer, {" +
           joinTexts(entries) + "});";
  }

  static std::string differsFromDefault(const AttrOrTypeParameter &parameter, const std::string &value) {
    return value + " != " + parameter.cppType + "(" + parameter.options.defaultValue + ")";
  }

  std::string isShown(const AttrOrTypeParameter &parameter) const {
    std::string getter = "get" + toCamelCase(parameter.name) + "()";
    if (!parameter.options.defaultValue.empty())
      return differsFromDefault(parameter, getter);
    return parameter.isOptional() ? "pyxo::detail::isPresent(" + getter + ")" : "true";
  }

  /// Returns the condition that the anchor is present. Empty if none of the elements is the anchor.
  std::string findCondition(const std::vector<FormElement> &elements) const {
    std::string condition;
    for (const FormElement &element : elements) {
      if (!element.isAnchor)
        continue;
      if (element.kind == Kind::Name)
        return isShown(*definition.findParameter(element.text));
      for (const Entry &entry : listEntries(element))
        condition += (condition.empty() ? "" : " || ") + isShown(*entry.parameter);
    }
    return condition;
  }

  void emitOptionalPart(const FormElement &part) {
    flush();
    std::string condition = findCondition(part.elements);
    if (condition.empty())
      condition = "!(" + findCondition(part.otherwise) + ")";
    BlankRule before = blanks;
    out.block(format("if ($0) {", {condition}), part.otherwise.empty() ? "}" : "} else {", [&] {
      emitWrites(part.elements);
      flush();
    });
    if (part.otherwise.empty())
      return;
    // Only one of the branches is printed, so the second one also follows the text before the optional part.
    blanks = before;
    out.block("", "}", [&] {
      emitWrites(part.otherwise);
      flush();
    });
  }

  const AttrOrTypeDefinition &definition;
  const std::string &name;
  const std::vector<FormElement> &form;
  const LibraryDescription &library;
  const InterfaceSet &interfaces;
  std::vector<std::string> pendingReads;
};

}  // namespace

void emitAttrOrTypeMembers(const AttrOrTypeDefinition &definition, const std::vector<FormElement> &form,
                           const LibraryDescription &library, const InterfaceSet &interfaces,
                           SourceWriter &out) {
  AttrOrTypeEmitter(definition, form, library, interfaces, out).emit();
}

}  // namespace generator
