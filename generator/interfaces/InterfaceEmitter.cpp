/*
 * Turns an interface definition into the text of a C++ header. The constructor of `HeaderEmitter`
 * flattens the bases into one list; then `emit()` runs steps that append to a shared
 * `SourceWriter`, so that later text can use what earlier text declared. In the generated code, a
 * call on the handle class goes through a function pointer in `Concept`, and `Model` or
 * `FallbackModel` points it at a function that reaches the implementing class or the shared
 * defaults. The steps must therefore agree on entry names, parameter order and the place of
 * `self`. An unusable base ends the program before any text is written.
 */
#include "generator/interfaces/InterfaceEmitter.h"

#include <algorithm>
#include <cctype>

#include "generator/SourceWriter.h"

namespace generator {

namespace {

using Bases = std::vector<const InterfaceDefinition *>;

const InterfaceDefinition &findBase(const std::string &name, const InterfaceDefinition &derived,
                                    const InterfaceSet &interfaces) {
  for (const InterfaceDefinition &definition : interfaces) {
    // The search stops by address, so `derived` must be the element inside `interfaces`, not a
    // copy. Because this check comes before the name check, an interface that names itself as a
    // base is refused like one that names a later interface.
    if (&definition == &derived)
      break;
    if (definition.qualifiedName() == name)
      return definition;
  }
  derived.refuse("the base " + name +
                 " is not defined earlier in this library; define it first, or correct the name");
}

/// Collects the direct and indirect bases of an interface. Each one comes after its own bases.
void collectBases(const InterfaceDefinition &definition, const InterfaceSet &interfaces, Bases &bases) {
  // The recursion ends because findBase() accepts only earlier definitions, so bases can't form a
  // cycle. If D lists B and C, and both list A, the result is A, B, C: A is added on the way to B,
  // and the visit through C finds it already there.
  for (const std::string &name : definition.bases) {
    const InterfaceDefinition *base = &findBase(name, definition, interfaces);
    // The recursion repeats this check at each level, so an indirect base with members is refused
    // too. The message then comes from the interface that lists it directly.
    if (!base->memberDeclarations.empty())
      definition.refuse("the base " + name +
                        " has members(), which derived interfaces don't get; turn them into methods");
    collectBases(*base, interfaces, bases);
    if (std::find(bases.begin(), bases.end(), base) == bases.end())
      bases.push_back(base);
  }
}

// `before` is a copy that the parameters are appended to. Callers use it to put the table pointer
// or `self` in front of the method's own parameters.
std::string declareParameters(const std::vector<Parameter> &parameters,
                              std::vector<std::string> before = {}) {
  for (const Parameter &parameter : parameters)
    before.push_back(declare(parameter.type, parameter.name));
  return joinTexts(before);
}

// Gives the arguments for a list that declareParameters() wrote. Both keep the order of
// `parameters`, so the `before` items are the only part that callers have to match by hand.
std::string nameParameters(const std::vector<Parameter> &parameters, std::vector<std::string> before = {}) {
  for (const Parameter &parameter : parameters)
    before.push_back(parameter.name);
  return joinTexts(before);
}

class HeaderEmitter {
public:
  // The definition and the prefix are kept as references, so both must outlive the emitter.
  // `framework` has to be initialized before `self`, which starts with it: an operation interface
  // in "pyxo" gets the self type "Operation *", one in another namespace gets "pyxo::Operation *".
  HeaderEmitter(const InterfaceDefinition &definition, const InterfaceSet &interfaces,
                const std::string &headerPrefix)
      : definition(definition),
        headerPrefix(headerPrefix),
        framework(definition.nameSpace == "pyxo" ? "" : "pyxo::"),
        self(framework + definition.selfType()),
        traits(definition.name + "InterfaceTraits") {
    collectBases(definition, interfaces, bases);
  }

  // The order matters to the generated code. Helpers come before the class whose defaults call
  // them, the method table before the handle that names it as a template argument, and the models
  // last, because they use `Defaults` inside the finished handle class.
  std::string emit() {
    out.line("#pragma once");
    emitIncludes();
    emitForwardDeclarations();
    emitHelpers();
    emitMethodTable();
    emitHandle();
    emitLateMembers();
    emitModels();
    out.inNamespace("");
    return out.str();
  }

private:
  bool isOp() const { return definition.kind == InterfaceKind::Operation; }
  bool hasDefaults() const {
    return std::any_of(definition.methods.begin(), definition.methods.end(), usesDefaults);
  }
  /// Whether `Defaults` contains the method's default. Defaults of static methods are in the trait, because
  /// only the trait knows the class that implements the interface.
  static bool usesDefaults(const InterfaceMethod &method) {
    // Fixed bodies count as well: the models call them directly in `Defaults`, which is why a
    // class can't replace them.
    return method.body != InterfaceMethod::Body::Own && !method.isStatic;
  }
  /// Returns the name of another interface, without its namespace if this interface is in the same namespace.
  std::string shorten(const InterfaceDefinition &other) const {
    return other.nameSpace == definition.nameSpace ? other.name : other.qualifiedName();
  }
  static std::string entryName(const InterfaceDefinition &base) {
    std::string name = base.name;
    // For a base `ShapedType`, the field is `shapedType`. A field spelled exactly like the class
    // would hide the class name inside `Concept`.
    name[0] = static_cast<char>(std::tolower(name[0]));
    return name;
  }

  void emitIncludes() {
    std::vector<std::string> headers = definition.includes;
    // The table has pointers to `Concept`, a type nested in the base's class. A forward
    // declaration of the base isn't enough for that, so its header is needed.
    for (const InterfaceDefinition *base : bases)
      headers.push_back(headerPrefix + base->name + ".h");
    switch (definition.kind) {
    case InterfaceKind::Operation:
      headers.push_back("pyxo/ir/OpHandle.h");
      break;
    case InterfaceKind::Attribute:
      headers.push_back("pyxo/ir/Attribute.h");
      headers.push_back("pyxo/ir/Interface.h");
      break;
    case InterfaceKind::Type:
      headers.push_back("pyxo/ir/Interface.h");
      headers.push_back("pyxo/ir/Type.h");
      break;
    }
    // std::unique only removes equal neighbors, so the list must be sorted first. Duplicates are
    // normal here, for example when a definition includes a header that is also added above.
    std::sort(headers.begin(), headers.end());
    headers.erase(std::unique(headers.begin(), headers.end()), headers.end());
    // Standard headers are a group of their own. They come first, because "<" is sorted before letters.
    out.blank();
    // The first character of each header decides its form, so no entry may be empty. With
    // "<optional>", "<string>" and "pyxo/ir/Type.h", the blank line goes before the third, where a
    // quoted header follows a standard one.
    for (size_t i = 0; i < headers.size(); ++i) {
      bool isStandard = headers[i].front() == '<';
      if (i > 0 && !isStandard && headers[i - 1].front() == '<')
        out.blank();
      out.line(isStandard ? "#include $0" : "#include \"$0\"", headers[i]);
    }
  }

  void emitForwardDeclarations() {
    if (!definition.forwardDeclarations.empty()) {
      // These classes are declared in the framework's namespace even if the interface itself is in
      // a different one.
      out.inNamespace("pyxo");
      for (const std::string &declaration : definition.forwardDeclarations)
        out.line("$0;", declaration);
    }
    out.inNamespace(definition.nameSpace);
    // The class is declared before the helpers and the table, because their signatures can name
    // the interface itself, as when a method returns it.
    out.line("class $0;", definition.name);
  }

  /// Declares the functions for defaults and checks, which are written by hand.
  void emitHelpers() {
    for (const InterfaceDefinition::Helper &helper : definition.helpers) {
      // Splits at the last "::". In namespace "pyxo", "detail::getRank" is declared as `getRank`
      // in "pyxo::detail", while a plain "getRank" stays in "pyxo".
      size_t separator = helper.function.rfind("::");
      if (separator == std::string::npos)
        out.inNamespace(definition.nameSpace);
      else
        out.inNamespace(definition.nameSpace + "::" + helper.function.substr(0, separator));
      std::string name =
          separator == std::string::npos ? helper.function : helper.function.substr(separator + 2);
      // Each helper takes `self` first, then the method's parameters. This matches the call that
      // byDefaultCalls() builds and the single argument that the trait passes to verifiers.
      out.line("PYXO_EXPORT $0($1);", declare(helper.result, name),
               declareParameters(helper.parameters, {declare(self, "self")}));
    }
  }

  void emitMethodTable() {
    out.inNamespace(definition.nameSpace + "::detail");
    out.block(format("struct $0 {", {traits}), "};", [&] {
      out.line("/// The method table of a class.");
      out.block("struct Concept {", "};", [&] {
        for (const InterfaceMethod &method : definition.methods)
          emitTableEntry(method);
        for (const InterfaceDefinition *base : bases)
          out.line(
              "/// Null if the class got this interface before the base.\nconst $0::Concept *$1 = nullptr;",
              shorten(*base), entryName(*base));
        out.blank();
        // Without bases, the function is still written, with an empty body, so that each `Concept`
        // has it.
        if (bases.empty())
          out.line("void initializeBaseInterfaces(const $0detail::InterfaceMap &) {}", framework);
        else
          emitBaseInitialization();
      });
      out.blank();
      // The templates are only declared here. That is enough for the trait to name `Model` before
      // emitModels() defines it.
      out.line("template <class $0>\nstruct Model;\ntemplate <class ConcreteModel>\nstruct FallbackModel;",
               concreteName());
    });
  }

  // Writes a function pointer. A static method's pointer takes just the method's parameters;
  // others take the table and `self` first. emitModelEntry() must produce the same signature, or
  // its lambda can't be assigned to the pointer.
  void emitTableEntry(const InterfaceMethod &method) {
    std::vector<std::string> types;
    if (!method.isStatic)
      types = {"const Concept *", self};
    for (const Parameter &parameter : method.parameters)
      types.push_back(parameter.type);
    out.line("$0($1);", declare(method.result, "(*" + method.entry + ")"), joinTexts(types));
  }

  // Fills the pointers that emitMethodTable() declares. Both go through `bases` and use
  // entryName(), so the field names agree; emitBaseCalls() reads the same fields.
  void emitBaseInitialization() {
    out.block(format("void initializeBaseInterfaces(const $0detail::InterfaceMap &map) {", {framework}), "}",
              [&] {
                for (const InterfaceDefinition *base : bases)
                  out.line("$0 = map.lookup<$1>();", entryName(*base), shorten(*base));
              });
  }

  void emitHandle() {
    out.inNamespace(definition.nameSpace);
    out.comment(definition.summary);
    // `detail::` without a prefix means the detail namespace next to the interface, where
    // emitMethodTable() put the traits. The framework's own names get `framework` in front
    // instead.
    std::string interfaceBase =
        isOp() ? format("$2OpInterface<$0, detail::$1>", {definition.name, traits, framework})
               : format("$3detail::AttrOrTypeInterface<$0, $1, detail::$2>",
                        {definition.name, self, traits, framework});
    out.block(format("class PYXO_EXPORT $0 : public $1 {", {definition.name, interfaceBase}), "};", [&] {
      out.label("public:");
      out.line("using InterfaceBase::InterfaceBase;");
      if (!bases.empty())
        emitBaseList();
      out.blank();
      for (const InterfaceMethod &method : definition.methods)
        emitCall(method);
      // `bases` is already flattened, so methods of indirect bases are forwarded too, and a base
      // that is reached on two paths is forwarded once.
      for (const InterfaceDefinition *base : bases)
        emitBaseCalls(*base);
      if (!definition.memberDeclarations.empty())
        out.blank();
      for (const std::string &declaration : definition.memberDeclarations)
        out.line(declaration);
      if (!definition.condition.empty())
        emitCondition();
      if (hasDefaults())
        emitDefaults();
      emitTrait();
    });
  }

  void emitBaseList() {
    std::vector<std::string> names;
    for (const InterfaceDefinition *base : bases)
      names.push_back(shorten(*base));
    out.line("/// A class that lists this interface must also list these interfaces.");
    out.line("using Bases = $0detail::InterfaceList<$1>;", framework, joinTexts(names));
  }

  /// Writes the function through which callers use a method.
  void emitCall(const InterfaceMethod &method) {
    if (!method.comment.empty())
      out.comment(method.comment);
    std::string head =
        format("$0($1) const", {declare(method.result, method.name), declareParameters(method.parameters)});
    // With late includes, the types in the signature may still be incomplete here, and a body that
    // returns or passes them by value wouldn't compile. The class then only declares the method,
    // and emitLateMembers() defines it.
    if (definition.lateIncludes.empty())
      emitBody(head, "return " + callThroughTable(method) + ";");
    else
      out.line("$0;", head);
  }

  // Uses `entry`, not `name`, to pick the right overload. For a second overload of `f` with a
  // parameter `x`, the result is `getMethods()->f2(getMethods(), *this, x)`; for a static method,
  // the first two arguments are left out.
  std::string callThroughTable(const InterfaceMethod &method) const {
    std::vector<std::string> before;
    if (!method.isStatic)
      before = {"getMethods()", "*this"};
    return format("getMethods()->$0($1)", {method.entry, nameParameters(method.parameters, before)});
  }

  void emitBaseCalls(const InterfaceDefinition &base) {
    out.blank();
    out.line("// The methods of $0.", base.name);
    out.blank();
    // Calls the base's handle by `name`, not `entry`: the handle declares the overloads under
    // their shared name, and the compiler chooses among them.
    for (const InterfaceMethod &method : base.methods)
      emitBody(
          format("$0($1) const", {declare(method.result, method.name), declareParameters(method.parameters)}),
          format("return asBase<$0>(getMethods()->$1).$2($3);",
                 {shorten(base), entryName(base), method.name, nameParameters(method.parameters)}));
  }

  /// Writes a function with at most one statement, on one line if there is room.
  void emitBody(const std::string &head, const std::string &statement) {
    if (statement.empty())
      out.line("$0 {}", head);
    else if (head.size() + statement.size() < 100)
      out.line("$0 { $1 }", head, statement);
    else
      out.block(head + " {", "}", [&] { out.line(statement); });
  }

  void emitCondition() {
    out.blank();
    out.line("/// Also returns null if `$0` returns false.", definition.condition);
    std::string instance = isOp() ? framework + "OpState" : self;
    // This function hides the one of the same name in `InterfaceBase` and calls it first, so the
    // condition only runs on a table that was found. `condition` is used as an entry name, so it
    // must be a method that isn't static and has no parameters; among overloads, the plain name is
    // the first one.
    out.block(format("static const Concept *getInterfaceFor($0 value) {", {instance}), "}", [&] {
      out.line("const Concept *methods = InterfaceBase::getInterfaceFor(value);");
      out.line("return methods && methods->$0(methods, value) ? methods : nullptr;", definition.condition);
    });
  }

  void emitDefaults() {
    out.blank();
    out.line("/// The defaults of the methods. Models for `attachModel` can derive from this class.");
    out.block("struct Defaults {", "};", [&] {
      for (const InterfaceMethod &method : definition.methods)
        if (usesDefaults(method))
          emitBody(format("static $0($1)", {declare(method.result, method.name), declareUsed(method)}),
                   returnText(method));
    });
  }

  static std::string returnText(const InterfaceMethod &method) {
    // An empty text gives an empty statement, for which emitBody() writes `{}`. That only suits
    // methods that return nothing.
    return method.text.empty() ? "" : "return " + method.text + ";";
  }

  /// Declares the parameters of a method's default implementation. Unused parameters get no name.
  std::string declareUsed(const InterfaceMethod &method) const {
    // Leaving out the name avoids warnings about unused parameters in the generated code. For a
    // parameter `int x` and the text "x > 0", `x` keeps its name and `self` loses it; for the text
    // "true", both lose theirs.
    auto nameIfUsed = [&](const std::string &name) {
      return mentions(method.text, name) ? name : std::string();
    };
    std::vector<std::string> declared;
    if (!method.isStatic)
      declared.push_back(declare(self, nameIfUsed("self")));
    for (const Parameter &parameter : method.parameters)
      declared.push_back(declare(parameter.type, nameIfUsed(parameter.name)));
    return joinTexts(declared);
  }

  std::string concreteName() const {
    switch (definition.kind) {
    case InterfaceKind::Operation:
      return "ConcreteOp";
    case InterfaceKind::Attribute:
      return "ConcreteAttr";
    case InterfaceKind::Type:
      break;
    }
    return "ConcreteType";
  }

  /// Writes the trait that a class lists to implement the interface.
  void emitTrait() {
    std::string concrete = concreteName();
    out.blank();
    out.line("template <class $0>", concrete);
    std::string base =
        isOp() ? format(" : public $1OpTrait::TraitBase<$0, Trait>", {concrete, framework}) : "";
    out.block(format("class Trait$0 {", {base}), "};", [&] {
      out.label("public:");
      // `Model` is still incomplete at this point, which an alias allows.
      out.line("using ModelT = detail::$0::Model<$1>;", traits, concrete);
      if (!definition.verifier.empty() || !definition.regionVerifier.empty())
        out.blank();
      if (!definition.verifier.empty())
        emitBody(format("static dosk::LogicalResult verifyTrait($0Operation *op)", {framework}),
                 format("return $0(op);", {definition.verifier}));
      if (!definition.regionVerifier.empty())
        emitBody(format("static dosk::LogicalResult verifyRegionTrait($0Operation *op)", {framework}),
                 format("return $0(op);", {definition.regionVerifier}));
      out.blank();
      // Own methods get no member here, so a class that forgets one fails to compile once its
      // `Model` is instantiated. Fixed methods need none, because the models go straight to
      // `Defaults`.
      for (const InterfaceMethod &method : definition.methods)
        if (method.body == InterfaceMethod::Body::Default)
          emitTraitMember(method);
    });
  }

  void emitTraitMember(const InterfaceMethod &method) {
    // `Defaults` leaves out static methods, so the expression itself is written into the trait.
    if (method.isStatic) {
      emitBody(format("static $0($1)", {declare(method.result, method.name), declareUsed(method)}),
               returnText(method));
      return;
    }
    // `this->` is required: the base class depends on the template parameter, so the compiler
    // wouldn't look there for a plain `getOperation()`.
    std::string instance =
        isOp() ? "this->getOperation()" : format("static_cast<const $0 &>(*this)", {concreteName()});
    emitBody(
        format("$0($1) const", {declare(method.result, method.name), declareParameters(method.parameters)}),
        format("return Defaults::$0($1);", {method.name, nameParameters(method.parameters, {instance})}));
  }

  /// Writes two method tables: one calls members of the class, the other calls static functions that
  /// implement the interface for another class.
  void emitModels() {
    out.inNamespace(definition.nameSpace + "::detail");
    out.line("/// The method table of a class that lists the trait.");
    emitModel("Model", true);
    out.blank();
    out.line(
        "/// The method table of a class that doesn't list the trait: `attachModel` adds the interface to "
        "it. The\n/// methods are static functions of `ConcreteModel`.");
    emitModel("FallbackModel", false);
  }

  /// Writes a method table. Its functions call members of the class if `callsMembers`, else static functions.
  void emitModel(const std::string &model, bool callsMembers) {
    std::string concrete = callsMembers ? concreteName() : "ConcreteModel";
    out.line("template <class $0>", concrete);
    out.block(format("struct $0::$1 : $0::Concept {", {traits, model}), "};", [&] {
      out.line("using Interface = $0;", definition.name);
      out.blank();
      // Without methods there are no pointers to set, so the constructor is left out.
      if (definition.methods.empty())
        return;
      out.block(format("$0() {", {model}), "}", [&] {
        for (const InterfaceMethod &method : definition.methods)
          emitModelEntry(method, concrete, callsMembers);
      });
    });
  }

  // Writes a lambda without captures, which converts to the plain function pointer in `Concept`.
  // The table argument gets no name, since the bodies don't use it.
  void emitModelEntry(const InterfaceMethod &method, const std::string &concrete, bool callsMembers) {
    std::vector<std::string> head;
    if (!method.isStatic)
      head = {"const Concept *", declare(self, "self")};
    // The explicit result type makes the lambda convert whatever the class returns to the type in
    // the table. With a deduced type, a class that returns something merely convertible would give
    // a pointer of the wrong type.
    std::string result = method.result == "void" ? "" : " -> " + method.result;
    out.block(
        format("this->$0 = []($1)$2 {", {method.entry, declareParameters(method.parameters, head), result}),
        "};", [&] {
          // A default without overloads needs no special case. In `Model`, the call finds the
          // class's own function or else the one inherited from the trait; in `FallbackModel`, a
          // model that derives from `Defaults` inherits it from there.
          if (method.body == InterfaceMethod::Body::Default && isOverloaded(method))
            emitExactChoice(method, concrete, callsMembers);
          else if (method.body == InterfaceMethod::Body::Fixed && usesDefaults(method))
            out.line("return $0;", callDefault(method));
          else
            out.line("return $0;", callOwn(method, concrete, callsMembers));
        });
  }

  static std::string callDefault(const InterfaceMethod &method) {
    return format("Interface::Defaults::$0($1)", {method.name, nameParameters(method.parameters, {"self"})});
  }
  /// Returns a call of the function with which a class implements the method.
  static std::string callOwn(const InterfaceMethod &method, const std::string &concrete, bool callsMembers) {
    // For a method `f` with a parameter `x`, `Model` calls `ConcreteOp::castFrom(self).f(x)`, and
    // `FallbackModel` calls `ConcreteModel::f(self, x)`. Static methods are called as `f(x)` on
    // the class in both tables.
    if (callsMembers && !method.isStatic)
      return format("$0::castFrom(self).$1($2)", {concrete, method.name, nameParameters(method.parameters)});
    std::vector<std::string> before;
    if (!method.isStatic)
      before = {"self"};
    return format("$0::$1($2)", {concrete, method.name, nameParameters(method.parameters, before)});
  }

  bool isOverloaded(const InterfaceMethod &method) const {
    // The method counts itself, so a name that is used once gives 1.
    return std::count_if(definition.methods.begin(), definition.methods.end(),
                         [&](const InterfaceMethod &other) { return other.name == method.name; }) > 1;
  }

  /// Calls the function of a class if it has exactly the parameters of the method, otherwise the default. A
  /// simple call could convert the arguments: a class with `f(int)` would then also implement `f(bool)`.
  void emitExactChoice(const InterfaceMethod &method, const std::string &concrete, bool callsMembers) {
    // For `bool f(int)` on an operation, `Own` is `bool (ConcreteOp::*)(int)` in `Model`. In
    // `FallbackModel` it is a plain function pointer that also takes `self`.
    std::vector<std::string> types;
    if (!callsMembers)
      types.push_back(declare(self, ""));
    for (const Parameter &parameter : method.parameters)
      types.push_back(parameter.type);
    std::string pointer = callsMembers ? "(" + concrete + "::*)" : "(*)";
    std::string signature = format("$0($1)", {declare(method.result, pointer), joinTexts(types)});
    out.line("using Own = $0;", signature);
    // Pointers to const and non-const members are different types, and a class may implement the
    // method either way, so both are tried.
    if (callsMembers)
      out.line("using ConstOwn = $0 const;", signature);
    // The `requires` expression turns a cast that doesn't compile into false. A class that
    // declares just one overload hides the trait's others of that name, and this check sends those
    // to the default.
    out.line("constexpr bool hasOwn = requires { static_cast<Own>(&$0::$1); }$2", concrete, method.name,
             callsMembers ? " ||" : ";");
    if (callsMembers)
      out.line("    requires { static_cast<ConstOwn>(&$0::$1); };", concrete, method.name);
    // `if constexpr` is needed, not a plain `if`: the branch that isn't taken is not instantiated,
    // so it may call a function that the class doesn't have.
    out.line("if constexpr (hasOwn)\n  return $0;\nelse\n  return $1;",
             callOwn(method, concrete, callsMembers), callDefault(method));
  }

  void emitLateMembers() {
    if (definition.lateIncludes.empty())
      return;
    // The includes must be outside of any namespace, otherwise the headers would declare their
    // contents inside it.
    out.inNamespace("");
    for (const std::string &header : definition.lateIncludes)
      out.line("#include \"$0\"", header);
    out.inNamespace(definition.nameSpace);
    // These definitions complete the declarations from emitCall(), so both must depend on the same
    // test of `lateIncludes`. `inline` lets several source files include the header. Calls to base
    // methods already have their bodies in the class.
    for (const InterfaceMethod &method : definition.methods)
      emitBody(format("inline $0($1) const", {declare(method.result, definition.name + "::" + method.name),
                                              declareParameters(method.parameters)}),
               "return " + callThroughTable(method) + ";");
  }

  const InterfaceDefinition &definition;
  const std::string &headerPrefix;
  /// The prefix for names of the framework: "pyxo::", or empty inside this namespace.
  std::string framework;
  // Must stay below `framework`: members are initialized in the order of their declaration, and
  // this one is built from it.
  std::string self;
  std::string traits;
  Bases bases;
  SourceWriter out;
};

}  // namespace

std::string emitInterfaceHeader(const InterfaceDefinition &definition, const InterfaceSet &interfaces,
                                const std::string &headerPrefix) {
  return HeaderEmitter(definition, interfaces, headerPrefix).emit();
}

}  // namespace generator
