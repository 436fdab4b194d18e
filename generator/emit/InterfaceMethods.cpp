/*
 * Declares, defines and checks the interface methods that a generated class implements itself. The
 * emitters share forEachMethod, which pairs each listed method with its interface's description,
 * and declareMethod, which keeps declaration and definition alike. checkInterfaceMethods reports
 * unknown interfaces, interfaces of the wrong kind, unknown methods and missing methods. The
 * emitters use the result of findInterface without a test, so they rely on uses whose interfaces
 * exist.
 */
#include <algorithm>

#include "generator/emit/Checks.h"

namespace generator {

// Compares whole name parts from the end: "Shape" finds "a::Shape" but not "a::MyShape", because
// "::" is put before both names. If several interfaces match, the first in the set is returned;
// null means none.
const InterfaceDefinition *findInterface(const InterfaceSet &interfaces, const std::string &name) {
  for (const InterfaceDefinition &definition : interfaces)
    if (("::" + definition.qualifiedName()).ends_with("::" + name))
      return &definition;
  return nullptr;
}

/// Calls `visit` for each interface method that the class implements itself.
template <class Visit>
static void forEachMethod(const InterfaceUses &uses, const InterfaceSet &interfaces, const Visit &visit) {
  for (const auto &use : uses) {
    const InterfaceDefinition *definition = findInterface(interfaces, use.name);
    for (const Method &method : use.methods)
      for (const InterfaceMethod &candidate : definition->methods)
        if (candidate.entry == method.entry)
          visit(*definition, candidate, method.body, use.location);
  }
}

// The owner is empty inside the class and "Name::" for a definition outside it. Types are
// qualified with the interface's namespace, because the generated class may be in another one.
static std::string declareMethod(const InterfaceDefinition &interface, const InterfaceMethod &method,
                                 const std::string &owner, const std::string &beforeParameters) {
  std::vector<std::string> parameters;
  for (const Parameter &parameter : method.parameters)
    parameters.push_back(beforeParameters +
                         declare(qualifyNames(parameter.type, interface.nameSpace), parameter.name));
  return declare(qualifyNames(method.result, interface.nameSpace), owner + method.name) + "(" +
         joinTexts(parameters) + ")";
}

/// Whether the generated method is const. Methods of operations are not, because they may change the
/// operation. Attributes and types never change.
static bool isConst(const InterfaceDefinition &interface, const InterfaceMethod &method) {
  return !method.isStatic && interface.kind != InterfaceKind::Operation;
}

// Methods with an empty body are declared as well, so that their definitions can be written by
// hand.
void emitInterfaceMethods(const InterfaceUses &uses, const InterfaceSet &interfaces, SourceWriter &out) {
  forEachMethod(uses, interfaces,
                [&](const InterfaceDefinition &interface, const InterfaceMethod &method, const auto &...) {
                  out.line("$0$1$2;", method.isStatic ? "static " : "",
                           declareMethod(interface, method, "", ""),
                           isConst(interface, method) ? " const" : "");
                });
}

void emitMethodBodies(const std::string &className, const InterfaceUses &uses, const InterfaceSet &interfaces,
                      SourceWriter &out) {
  forEachMethod(
      uses, interfaces,
      [&](const InterfaceDefinition &interface, const InterfaceMethod &method, const std::string &body,
          const DefinitionLocation &location) {
        // The definition is written by hand; another one here would define the method twice.
        if (body.empty())
          return;
        // Parameter names come from the interface, and a body needn't use them all, hence the
        // attribute that prevents warnings.
        out.block(format("$0$1 {", {declareMethod(interface, method, className + "::", "[[maybe_unused]] "),
                                    isConst(interface, method) ? " const" : ""}),
                  "}", [&] { out.lineFrom(location, body); });
      });
}

void checkInterfaceMethods(const std::string &className, InterfaceKind kind, const InterfaceUses &uses,
                           const std::vector<std::string> &members, const InterfaceSet &interfaces,
                           const std::function<bool(const InterfaceMethod &)> &isProvided,
                           Problems &problems) {
  // A method counts as listed if any use names it by entry or plain name, not only the use of its
  // own interface. A declaration among the members counts, too, if its text has the name directly
  // before "(".
  auto isListed = [&](const InterfaceMethod &method) {
    for (const auto &use : uses)
      for (const Method &own : use.methods)
        if (own.entry == method.entry || own.entry == method.name)
          return true;
    return std::any_of(members.begin(), members.end(), [&](const std::string &declaration) {
      return declaration.find(method.name + "(") != std::string::npos;
    });
  };
  for (const auto &use : uses) {
    const InterfaceDefinition *interface = findInterface(interfaces, use.name);
    if (!interface) {
      problems.push_back({use.location, className + ": there is no interface " + use.name +
                                            "; define it, or correct the name"});
      // The checks below need the definition, so this use ends here, while the remaining ones are
      // still checked.
      continue;
    }
    if (interface->kind != kind) {
      // Indexed by the value of InterfaceKind, so the order must be that of its enumerators.
      static const char *const kinds[] = {"operations", "attributes", "types"};
      problems.push_back({use.location, className + ": " + use.name + " is an interface for " +
                                            kinds[static_cast<size_t>(interface->kind)] + "; remove it"});
      continue;
    }
    for (const Method &method : use.methods)
      if (std::none_of(interface->methods.begin(), interface->methods.end(),
                       [&](const InterfaceMethod &other) { return other.entry == method.entry; }))
        problems.push_back({use.location, className + ": the interface " + use.name + " has no method " +
                                              method.entry + "; correct the name"});
    // Only methods that the class must supply are required. One that is neither listed nor
    // provided in another way is reported at the use of the interface.
    for (const InterfaceMethod &method : interface->methods)
      if (method.body == InterfaceMethod::Body::Own && !isListed(method) && !isProvided(method))
        problems.push_back({use.location, className + ": " + use.name + " needs the method " + method.entry +
                                              "; list it in implements(), with its body, or without if you "
                                              "write it by hand"});
  }
}

}  // namespace generator
