/*
 * Writes the C++ class of an attribute or type in two steps: first the declaration, then the
 * definitions with the parser, the printer and an entry that registers the class. Both steps must
 * agree on signatures and on the conditions under which a function exists. The form drives the
 * parser and the printer alike, so what one writes the other must read. Read expressions are
 * collected in a chain and written as one `if`, which has to be flushed before any other
 * statement.
 */
#include "generator/emit/ValueClass.h"
#include "generator/emit/PrintStatements.h"

#include <algorithm>

#include "generator/emit/Checks.h"
#include "generator/emit/Emitters.h"
#include "generator/emit/FormFacts.h"

namespace generator {

namespace {

using Kind = FormElement::Kind;
using ValueParameter = ValueDefinition::Parameter;

/// "Attribute" or "Type".
std::string rootOf(const ValueDefinition &value) { return value.isAttribute() ? "Attribute" : "Type"; }

// `before` holds arguments that precede the parameters, such as the context. It may be empty, and
// then no stray comma is left in front.
std::string declareParameters(const ValueDefinition &value, const std::string &before = {}) {
  std::vector<std::string> result;
  if (!before.empty())
    result.push_back(before);
  for (const ValueParameter &parameter : value.parameters)
    result.push_back(declareVariable(parameter.cppType, toVariable(parameter.name)));
  return joinTexts(result);
}
// Uses the same variable names as the declarations, so the result can be passed on inside a
// function declared with them.
std::string nameParameters(const ValueDefinition &value) {
  std::vector<std::string> result;
  for (const ValueParameter &parameter : value.parameters)
    result.push_back(toVariable(parameter.name));
  return joinTexts(result);
}

/// What a getter gives: a view of a stored text.
std::string resultOf(const ValueParameter &parameter) {
  // A getter type given in the definition wins over the rule for texts below.
  if (!parameter.options.getterType.empty())
    return parameter.options.getterType;
  return parameter.cppType == "std::string" ? "dosk::StringRef" : parameter.cppType;
}

constexpr const char *contextParameter = "pyxo::PYXOContext *context";

}  // namespace

void emitValueClass(const ValueDefinition &value, const LibraryDescription &library,
                    const InterfaceSet &interfaces, SourceWriter &out) {
  const std::string &name = value.className;
  // Three cases, the later ones winning: a storage generated from the parameters, the plain base
  // storage if there are none, and the storage class that the definition names.
  std::string root = rootOf(value), storage = "detail::" + name + "Storage";
  if (value.parameters.empty())
    storage = "pyxo::" + root + "Storage";
  if (!value.storageClass.empty())
    storage = value.storageClass;

  std::vector<std::string> traits = value.traitNames;
  if (value.selfTypeNumber >= 0)
    traits.insert(traits.begin(), "pyxo::TypedAttr::Trait");
  if (value.hasImpliedType())
    traits.push_back("pyxo::AttributeTrait::HasImpliedType");
  // An interface that isn't found in the set adds no trait and raises no error here.
  for (const auto &use : value.interfaces)
    if (const InterfaceDefinition *interface = findInterface(interfaces, use.name))
      traits.push_back(interface->qualifiedName() + "::Trait");

  // A declaration is enough for the class below, which only names the storage as a template
  // argument. The struct itself is written along with the member functions.
  if (!value.parameters.empty() && value.storageClass.empty()) {
    out.inNamespace(library.nameSpace + "::detail");
    out.line("struct $0Storage;", name);
  }
  out.inNamespace(library.nameSpace);
  out.line("class $0 $1 : public pyxo::detail::StorageUserBase<$1, $2, $3, pyxo::detail::$4Uniquer$5> {",
           library.exportMacro, name, value.baseClass.empty() ? "pyxo::" + root : value.baseClass, storage,
           root, traits.empty() ? "" : ", " + joinTexts(traits));
  out.block("public:", "};", [&] {
    out.line("using Base::Base;");
    out.line("static constexpr dosk::StringRef name = \"$0.$1\";", library.dialect, value.mnemonic);
    out.blank();
    // Own builders replace the generated `get` altogether. The context is put in front of their
    // parameters, so the definition must not list it.
    for (const auto &own : value.builders)
      out.line("static $0 get(pyxo::PYXOContext *context$1);", own.result,
               own.parameters.empty() ? "" : ", " + own.parameters);
    if (value.builders.empty())
      out.line("static $0 get($1);", name, declareParameters(value, contextParameter));
    // The bodies are written by `emitVerification` under the same condition; change both together.
    if (value.isChecked()) {
      out.line("static $0 getChecked($1);", name,
               declareParameters(value, "pyxo::EmitErrorFn emitError, pyxo::PYXOContext *context"));
      out.line("static dosk::LogicalResult verifyInvariants($0);",
               declareParameters(value, "pyxo::EmitErrorFn emitError"));
    }
    if (value.hasGeneratedChecks())
      out.line("static dosk::LogicalResult verifyInvariantsImpl($0);",
               declareParameters(value, "pyxo::EmitErrorFn emitError"));
    // Only the declaration is generated. The body must be written by hand, and `verifyInvariants`
    // calls it.
    if (value.hasVerifier)
      out.line("static dosk::LogicalResult verify($0);",
               declareParameters(value, "pyxo::EmitErrorFn emitError"));
    out.blank();
    // Getters are declared even if the definition names its own storage class. In that case their
    // bodies aren't generated and must be written by hand.
    for (const ValueParameter &parameter : value.parameters)
      out.line("$0 const;", declareVariable(resultOf(parameter), "get" + toCamelCase(parameter.name) + "()"));
    // This also holds for a value with text but no form: then both functions are declared here,
    // but the bodies must be written by hand.
    if (value.hasText()) {
      out.blank();
      out.line(value.isAttribute() ? "static pyxo::Attribute parse(pyxo::AsmParser &parser, pyxo::Type type);"
                                   : "static pyxo::Type parse(pyxo::AsmParser &parser);");
      out.line("void print(pyxo::AsmPrinter &printer) const;");
    }
    out.blank();
    emitInterfaceMethods(value.interfaces, interfaces, out);
    for (const std::string &declaration : value.memberDeclarations)
      out.line(declaration);
  });
}

namespace {

/// Writes the functions of one class.
class ValueEmitter : PrintStatements {
public:
  ValueEmitter(const ValueDefinition &value, const std::vector<FormElement> &form,
               const LibraryDescription &library, const InterfaceSet &interfaces, SourceWriter &out)
      : PrintStatements(out, BlankRule::forAttributesAndTypes()),
        value(value),
        name(value.className),
        form(form),
        library(library),
        interfaces(interfaces) {}

  // The storage has to come first, because the getters call `getImpl()->get<0>()` and the like,
  // which needs the complete struct.
  void emit() {
    out.line("// \"$0.$1\".", library.dialect, value.mnemonic);
    out.blank();
    if (!value.parameters.empty() && value.storageClass.empty())
      emitStorage();
    emitBuilders();
    if (value.isChecked())
      emitVerification();
    // The index is the position of the parameter in the definition. It matches the order of types
    // in the generated storage, so both loops must run over the parameters in the same order.
    for (size_t i = 0; i < value.parameters.size() && value.storageClass.empty(); ++i)
      out.line("$0 const { return getImpl()->get<$1>(); }",
               declareVariable(resultOf(value.parameters[i]),
                               name + "::get" + toCamelCase(value.parameters[i].name) + "()"),
               std::to_string(i));
    if (value.hasForm) {
      emitParse();
      emitPrint();
    }
    emitMethodBodies(name, value.interfaces, interfaces, out);
    out.blank();
    out.inNamespace(library.nameSpace + "::detail");
    // `extern` is needed because a constant in a namespace is otherwise visible in its own source
    // file only. `constinit` demands an initializer known at compile time, which lambdas without
    // captures satisfy. The parser of an attribute already has the expected signature, while that
    // of a type takes no type and needs a wrapper. Without text, the entry builds the value from
    // the context alone and has no printer.
    out.line(
        "extern constinit const $0ClassEntry $1Entry = {$2,\n"
        "    [](Dialect &dialect) { static_cast<$3 &>(dialect).add$0<$1>(); }, $4, &TypeID::get<$1>, $5, "
        "$6};",
        rootOf(value), name, quote(value.mnemonic), library.dialectClass,
        value.blankCondition.empty() ? "nullptr"
                                     : format("[]([[maybe_unused]] $0 handle) { [[maybe_unused]] $1 "
                                              "value = cast<$1>(handle); return $2; }",
                                              {rootOf(value), name, value.blankCondition}),
        !value.hasText()
            ? format("[](AsmParser &parser, Type) -> $0 { return $1::get(parser.getContext()); }",
                     {rootOf(value), name})
        : value.isAttribute()
            ? format("&$0::parse", {name})
            : format("[](AsmParser &parser, Type) -> Type { return $0::parse(parser); }", {name}),
        value.hasText() ? format("[]($0 value, AsmPrinter &printer) { cast<$1>(value).print(printer); }",
                                 {rootOf(value), name})
                        : "nullptr");
  }

private:
  void emitStorage() {
    // The order of these types fixes the numbers that the getters use: for two parameters,
    // `get<1>()` is the second.
    std::vector<std::string> types;
    for (const ValueParameter &parameter : value.parameters)
      types.push_back(parameter.cppType);
    out.line("struct detail::$0Storage : pyxo::ParametricStorage<$0Storage, $1Storage, $2> {};", name,
             rootOf(value), joinTexts(types));
    out.blank();
  }

  // A builder without a body is only declared, so its body must be written by hand. A single own
  // builder suppresses the generated `get`. If the value is checked or has a form, one of the own
  // builders must then accept the context followed by each parameter in order, because the
  // generated code still calls it like this.
  void emitBuilders() {
    for (const auto &own : value.builders)
      if (!own.body.empty())
        out.block(format("$0 $1::get(PYXOContext *context$2) {",
                         {own.result, name, own.parameters.empty() ? "" : ", " + own.parameters}),
                  "}", [&] { out.line(own.body); });
    if (!value.builders.empty())
      return;
    // `Base::` is essential: a plain `get` would find this very function and call itself without
    // end.
    out.line("$0 $0::get($1) { return Base::get($2); }", name,
             declareParameters(value, "PYXOContext *context"), moveParameters());
  }
  /// The arguments of `get`, from parameters that nobody needs any more.
  std::string moveParameters() const {
    std::vector<std::string> arguments = {"context"};
    for (const ValueParameter &parameter : value.parameters)
      arguments.push_back("std::move(" + toVariable(parameter.name) + ")");
    return joinTexts(arguments);
  }

  void emitVerification() {
    std::string names = nameParameters(value);
    out.block(format("$0 $0::getChecked($1) {",
                     {name, declareParameters(value, "EmitErrorFn emitError, PYXOContext *context")}),
              "}", [&] {
                // The parameters are passed without `std::move`, since the next line still needs
                // them. A failed check gives a null value.
                out.line("if (failed(verifyInvariants(emitError$0)))\n  return {};",
                         names.empty() ? "" : ", " + names);
                out.line("return get($0);", moveParameters());
              });
    out.block(format("dosk::LogicalResult $0::verifyInvariants($1) {",
                     {name, declareParameters(value, "EmitErrorFn emitError")}),
              "}", [&] {
                std::string arguments = names.empty() ? "emitError" : "emitError, " + names;
                // With both kinds of checks, the generated ones run first, so the hand-written
                // `verify` can rely on them. With one kind, only the last line is written. It
                // names `verifyInvariantsImpl` if there is no `verify`, so a checked value must
                // have at least one of the two.
                if (value.hasVerifier && value.hasGeneratedChecks())
                  out.line("if (failed(verifyInvariantsImpl($0)))\n  return dosk::failure();", arguments);
                out.line("return $0($1);", value.hasVerifier ? "verify" : "verifyInvariantsImpl", arguments);
              });
    if (value.hasGeneratedChecks())
      emitGeneratedChecks();
  }
  void emitGeneratedChecks() {
    // Tests know the parameters by the names that the definition gives them.
    auto nameOf = [](const ValueParameter &parameter) {
      // A parameter called `emitError` would clash with the first argument of the function, so it
      // alone gets its variable name.
      return parameter.name == "emitError" ? toVariable(parameter.name) : toIdentifier(parameter.name);
    };
    std::vector<std::string> declared = {"[[maybe_unused]] EmitErrorFn emitError"};
    for (const ValueParameter &parameter : value.parameters)
      declared.push_back("[[maybe_unused]] " + declareVariable(parameter.cppType, nameOf(parameter)));
    out.block(
        format("dosk::LogicalResult $0::verifyInvariantsImpl($1) {", {name, joinTexts(declared)}), "}", [&] {
          // The test sees its parameter as `value`, whatever its real name is. The variable lives
          // in the `if` only, so each parameter can reuse the name. The first failure ends the
          // function.
          for (const ValueParameter &parameter : value.parameters)
            if (!parameter.options.test.empty())
              out.line("if (const auto &value = $0; !($1))\n  return emitOptionalError(emitError, $2);",
                       nameOf(parameter), parameter.options.test,
                       quote("failed to verify '" + parameter.name + "': " + parameter.options.summary));
          // These tests can combine several parameters. They run after the tests of single
          // parameters and can build on them.
          for (const Predicate &predicate : value.predicates)
            out.line("if (!($0))\n  return emitOptionalError(emitError, $1);", predicate.test,
                     quote("failed to verify that " + predicate.summary));
          out.line("return dosk::success();");
        });
  }

  // The form.

  const ValueParameter *findParameter(const std::string &parameterName) const {
    // Most callers use the result without testing it, so the names in the form must have been
    // checked beforehand; `checkElement` reports unknown ones.
    for (const ValueParameter &parameter : value.parameters)
      if (parameter.name == parameterName)
        return &parameter;
    return nullptr;
  }
  /// A parameter in a `struct` or among `params`, with the directive that reads and writes it, if any.
  struct Entry {
    const ValueParameter *parameter;
    const FormElement *directive = nullptr;
  };
  /// Without a list all that a form can write: the self type comes with the attribute.
  std::vector<Entry> listEntries(const FormElement &list) const {
    std::vector<Entry> result;
    // The first argument of a directive stands for the whole entry: it gives the name and decides
    // whether the entry is printed.
    for (const FormElement &element : list.elements)
      if (element.kind == Kind::Custom)
        result.push_back({findParameter(element.elements[0].text), &element});
      else
        result.push_back({findParameter(element.text)});
    if (list.elements.empty())
      for (size_t i = 0; i < value.parameters.size(); ++i)
        if (static_cast<int>(i) != value.selfTypeNumber)
          result.push_back({&value.parameters[i]});
    return result;
  }

  // Adds an expression that is true on failure. The expressions are joined by `||`, so they run in
  // the order of the text and stop at the first failure. `parser.parseLeftSquare()` and
  // `form.parse(a)` become one `if` that returns a null value.
  void read(const std::string &expression) { chain.push_back(expression); }
  // Must be called before any other statement is written, or the collected reads would end up
  // behind it. With an empty chain it writes nothing, so an extra call does no harm.
  void flushReads() {
    if (!chain.empty())
      out.line("if ($0)\n  return {};", joinTexts(chain, " ||\n    "));
    chain.clear();
  }

  /// "`a` and the parser" for the function of a parameter.
  static std::string callOwn(const std::string &function, const std::string &first,
                             const std::string &second) {
    return function + "(" + first + ", " + second + ")";
  }

  // Gives an expression, not a statement. For a parameter `a` it is `form.parse(a)`, or with an
  // own parser function `f` it is `form.check(a, f(parser, a.value))`.
  std::string readParameter(const ValueParameter &parameter) const {
    std::string variable = toVariable(parameter.name);
    if (!parameter.options.parser.empty())
      return "form.check(" + variable + ", " +
             callOwn(parameter.options.parser, "parser", variable + ".value") + ")";
    return "form.parse(" + variable + ")";
  }
  /// One that stands in the form by itself.
  void readSingle(const ValueParameter &parameter) {
    if (parameter.options.isInSquares)
      read("parser.parseLeftSquare()");
    read(readParameter(parameter));
    if (parameter.options.isInSquares)
      read("parser.parseRightSquare()");
  }
  /// One of several in a list.
  std::string readEntry(const ValueParameter &parameter) const {
    // An entry is returned from a lambda, so brackets and value must form a single expression.
    // They can't be added to the chain one by one as in `readSingle`.
    std::string result = readParameter(parameter);
    return parameter.options.isInSquares
               ? "dosk::failure(parser.parseLeftSquare() || " + result + " || parser.parseRightSquare())"
               : result;
  }
  std::string readDirective(const FormElement &directive) const {
    return "parse" + directive.text + "(parser" + passValues(directive, true) + ")";
  }

  void emitParse() {
    out.blank();
    std::string signature =
        value.isAttribute() ? "AsmParser &parser, [[maybe_unused]] Type givenType" : "AsmParser &parser";
    out.block(format("$0 $1::parse($2) {", {rootOf(value), name, signature}), "}", [&] {
      // Has to come before the reads and the defaults, whose expressions may name `context`.
      emitContext("parser.getContext()");
      out.line("[[maybe_unused]] ValueParser form(parser, $0);", quote(value.messageName));
      if (hasRequiredSelfType()) {
        out.line("$0 selfType;", value.parameters[value.selfTypeNumber].cppType);
        read("form.checkSelfType(givenType, selfType)");
      }
      // The variables are declared ahead of all reads, because the lambdas for lists capture them.
      // The self type has no such variable; it is held in `selfType`.
      for (size_t i = 0; i < value.parameters.size(); ++i)
        if (static_cast<int>(i) != value.selfTypeNumber)
          out.line("ParsedParameter<$0> $1 = {$2, $3};", value.parameters[i].cppType,
                   toVariable(value.parameters[i].name), quote(value.parameters[i].name),
                   quote(value.parameters[i].declaredType()));
      emitReads(form, 0);
      flushReads();
      // Runs after the reads, since `isRead` is only settled then, and before the result is built.
      // This restores what the printer leaves out: if the default is 32 and the text has no value,
      // the parameter becomes 32.
      for (const ValueParameter &parameter : value.parameters)
        if (!parameter.options.defaultValue.empty())
          out.line("if (!$0.isRead)\n  $0.value = $1;", toVariable(parameter.name),
                   parameter.options.defaultValue);
      emitResult();
    });
  }

  // Without a value to fall back on, the type must be given from outside. Otherwise `emitResult`
  // computes it when none is given.
  bool hasRequiredSelfType() const { return value.selfTypeNumber >= 0 && value.selfTypeValue.empty(); }

  /// Defaults may need one.
  void emitContext(const std::string &context) {
    for (const ValueParameter &parameter : value.parameters)
      if (parameter.options.defaultValue.find("context") != std::string::npos) {
        // Returns after the first match, because a second declaration of the variable wouldn't
        // compile. If no default names it, none is written.
        out.line("PYXOContext *context = $0;", context);
        return;
      }
  }

  void emitResult() {
    // The arguments must follow the order of `get`: the context, then the parameters as defined,
    // with the self type at its own position.
    std::vector<std::string> arguments = {"parser.getContext()"};
    for (size_t i = 0; i < value.parameters.size(); ++i) {
      bool isSelfType = static_cast<int>(i) == value.selfTypeNumber;
      arguments.push_back(isSelfType ? "selfType" : toVariable(value.parameters[i].name) + ".value");
    }
    if (value.selfTypeNumber >= 0 && !hasRequiredSelfType()) {
      // The expression for the self type may use `builder`, but needn't, hence the attribute. A
      // type given by the caller wins over that expression.
      out.line("[[maybe_unused]] Builder builder = parser.getBuilder();");
      out.line("Type selfType = givenType ? givenType : Type($0);", value.selfTypeValue);
    }
    // The checked variant gets the start of the text, so that an error has a position.
    if (value.isChecked())
      out.line("return parser.getChecked<$0>(form.getStart(), $1);", name, joinTexts(arguments));
    else
      out.line("return get($0);", joinTexts(arguments));
  }

  // `first` skips elements that have been read already; a group passes 1 after its guard.
  void emitReads(const std::vector<FormElement> &elements, size_t first) {
    for (size_t i = first; i < elements.size(); ++i)
      emitRead(elements[i]);
  }

  void emitRead(const FormElement &element) {
    switch (element.kind) {
    case Kind::Literal:
      read(element.isPunctuation() ? "parser.parse" + nameOfToken(element.text) + "()"
                                   : "parser.parseKeyword(" + quote(element.text) + ")");
      return;
    case Kind::Name:
      return readSingle(*findParameter(element.text));
    // Read exactly like the plain name; the difference only matters when printing.
    case Kind::Qualified:
      return readSingle(*findParameter(element.elements[0].text));
    case Kind::Custom:
      read(readDirective(element));
      return;
    case Kind::Struct:
    case Kind::Parameters:
      read(readEntries(element));
      return;
    case Kind::Group:
      return emitReadGroup(element);
    default:
      return;
    }
  }

  std::string readEntries(const FormElement &directive) {
    bool isList = directive.kind == Kind::Parameters;
    std::vector<std::string> entries;
    for (const auto &[parameter, custom] : listEntries(directive)) {
      std::string variable = toVariable(parameter->name);
      // A default makes an entry optional too, because the printer leaves out values equal to it.
      bool isOptional = parameter->isOptional() || !parameter->options.defaultValue.empty();
      std::string presence = variable + ".isPresent()";
      if (!parameter->options.defaultValue.empty())
        presence = variable + ".value != " + parameter->options.defaultValue;
      // Only lists get this function. For a parameter `a` with the default 32, the list entry is
      // `{"a", true, [&] { return form.parse(a); }, [&] { return a.value != 32; }}`; in a
      // `struct`, the last part is missing.
      std::string isPresent = isList && isOptional ? ", [&] { return " + presence + "; }" : "";
      entries.push_back(format("{$0, $1, [&] { return $2; }$3}",
                               {quote(parameter->name), isOptional ? "true" : "false",
                                custom ? readDirective(*custom) : readEntry(*parameter), isPresent}));
    }
    return std::string(isList ? "form.parseList(" : "form.parseStruct(") + "{" + joinTexts(entries) + "})";
  }

  // Serves both directions. Arguments `a` and `b` give `, a.value, b.value` for parsing and `,
  // getA(), getB()` for printing. The leading comma is there because the parser or printer goes
  // first.
  std::string passValues(const FormElement &directive, bool isParsing) const {
    std::string result;
    for (const FormElement &parameter : directive.elements) {
      const std::string &text =
          parameter.kind == Kind::Reference ? parameter.elements[0].text : parameter.text;
      result += ", " + (isParsing ? toVariable(text) + ".value" : "get" + toCamelCase(text) + "()");
    }
    return result;
  }

  /// Reads the first element of a group, or finds that it is missing.
  std::string readGuard(const FormElement &element) const {
    if (element.kind == Kind::Literal)
      return "succeeded(parser.parseOptional" + (element.isPunctuation()
                                                     ? nameOfToken(element.text) + "())"
                                                     : "Keyword(" + quote(element.text) + "))");
    return "";
  }

  void emitReadGroup(const FormElement &group) {
    // What stands before the group must be read before its guard is tested.
    flushReads();
    // A parameter can't be told from what stands in its place, but a literal in the other branch can.
    bool isSwapped = readGuard(group.elements[0]).empty() && !group.otherwise.empty();
    const std::vector<FormElement> &first = isSwapped ? group.otherwise : group.elements;
    const std::vector<FormElement> &second = isSwapped ? group.elements : group.otherwise;
    std::string guard = readGuard(first[0]);
    // Without a literal to test and without another branch, the elements are read with no `if`
    // around them. Their own readers must then cope with missing text.
    if (guard.empty()) {
      emitReads(first, 0);
      return flushReads();
    }
    // The guard has consumed the literal, so reading goes on with the second element. The chain is
    // flushed inside the block, or the reads would land behind it.
    out.block(format("if ($0) {", {guard}), second.empty() ? "}" : "} else {", [&] {
      emitReads(first, 1);
      flushReads();
    });
    // The opening text is empty, because the first block already ended with `} else {`. Nothing
    // has been consumed for this branch, so it starts at its first element.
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
      // Writes out what is still held back, before the function is closed.
      flush();
    });
  }

  void emitWrites(const std::vector<FormElement> &elements) {
    for (const FormElement &element : elements)
      emitWrite(element);
  }

  void emitWrite(const FormElement &element) {
    // Handles elements that are mere text or layout. What remains is a group or a value.
    if (writeText(element))
      return;
    if (element.kind == Kind::Group)
      return emitWriteGroup(element);
    // The blank must be requested before the value is written, since `blanks` describes the output
    // so far.
    if (blanks.beforeValue())
      write(" ");
    statement(writeValue(element));
  }

  // Gives a whole statement with its semicolon, unlike the functions for reading, which give
  // expressions. An own printer function comes before all other cases.
  std::string writeParameter(const ValueParameter &parameter, bool isQualified = false) const {
    std::string getter = "get" + toCamelCase(parameter.name) + "()";
    if (!parameter.options.printer.empty())
      return callOwn(parameter.options.printer, "printer", getter) + ";";
    if (parameter.cppType == "std::string")
      return "printStoredString(printer, " + getter + ");";
    if (parameter.options.isInSquares)
      return "printer << \"[\"; printParameter(printer, " + getter + "); printer << \"]\";";
    return isQualified ? "printer << " + getter + ";" : "printParameter(printer, " + getter + ");";
  }

  std::string writeDirective(const FormElement &directive) const {
    return "print" + directive.text + "(printer" + passValues(directive, false) + ");";
  }

  std::string writeValue(const FormElement &element) const {
    if (element.kind == Kind::Custom)
      return writeDirective(element);
    if (element.kind == Kind::Name)
      return writeParameter(*findParameter(element.text));
    if (element.kind == Kind::Qualified)
      return writeParameter(*findParameter(element.elements[0].text), true);
    std::vector<std::string> entries;
    // Mirrors `readEntries`. With the default 32, a parameter `a` gives `{"a", getA() != 32, [&] {
    // printParameter(printer, getA()); }, true}`.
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

  // Must agree with the parser: a value is only hidden if reading can restore it. One equal to its
  // default is hidden, and `emitParse` puts the default back.
  std::string isShown(const ValueParameter &parameter) const {
    std::string getter = "get" + toCamelCase(parameter.name) + "()";
    if (!parameter.options.defaultValue.empty())
      return getter + " != " + parameter.options.defaultValue;
    return parameter.isOptional() ? "pyxo::detail::isPresent(" + getter + ")" : "true";
  }

  /// What the anchor of a group asks.
  std::string findCondition(const std::vector<FormElement> &elements) const {
    std::string condition;
    for (const FormElement &element : elements) {
      if (!element.isAnchor)
        continue;
      if (element.kind == Kind::Name)
        return isShown(*findParameter(element.text));
      // An anchor that stands for several parameters asks for the group as soon as one of them is
      // shown, as in `getA() != 1 || getB() != 2`. If no element is an anchor, the result stays
      // empty, and the caller looks in the other branch.
      for (const Entry &entry : listEntries(element))
        condition += (condition.empty() ? "" : " || ") + isShown(*entry.parameter);
    }
    return condition;
  }

  void emitWriteGroup(const FormElement &group) {
    // Pending text belongs before the `if`; otherwise it would be written inside a branch.
    flush();
    std::string condition = findCondition(group.elements);
    // Here the anchor is in the other branch, so this branch is printed when the anchor isn't
    // shown. The brackets matter, because the condition can contain `||`.
    if (condition.empty())
      condition = "!(" + findCondition(group.otherwise) + ")";
    // Copied before the first branch changes it, as only one of the branches runs and both start
    // behind the same text.
    BlankRule before = blanks;
    out.block(format("if ($0) {", {condition}), group.otherwise.empty() ? "}" : "} else {", [&] {
      emitWrites(group.elements);
      flush();
    });
    // Unlike those of operations, the other branch stands where the first one would.
    if (group.otherwise.empty())
      return;
    blanks = before;
    out.block("", "}", [&] {
      emitWrites(group.otherwise);
      flush();
    });
  }

  const ValueDefinition &value;
  // Refers into `value`. All these members are references, so the emitter must not outlive its
  // arguments; `emitValueMembers` uses it as a temporary only.
  const std::string &name;
  const std::vector<FormElement> &form;
  const LibraryDescription &library;
  const InterfaceSet &interfaces;
  // Expressions read but not yet written, in the order of the text.
  std::vector<std::string> chain;
};

}  // namespace

void emitValueMembers(const ValueDefinition &value, const std::vector<FormElement> &form,
                      const LibraryDescription &library, const InterfaceSet &interfaces, SourceWriter &out) {
  ValueEmitter(value, form, library, interfaces, out).emit();
}

}  // namespace generator
