/*
 * Builds the definitions from which interface headers are generated. InterfaceSet::add() appends a
 * definition and returns a reference to it; chained calls then fill its lists, and each returns
 * the same definition. Calls that describe a method change the one added last, so their place in
 * the chain matters. Mistakes that are noticed here end the program with a message, so callers
 * have no error results to check.
 */
#include "generator/interfaces/InterfaceModel.h"

#include <cstdlib>
#include <iostream>

namespace generator {

namespace {

InterfaceMethod &lastMethod(InterfaceDefinition &definition) {
  if (definition.methods.empty())
    definition.refuse("describes a method before there is one; call method() first");
  return definition.methods.back();
}

}  // namespace

void InterfaceDefinition::refuse(const std::string &reason) const {
  std::cerr << Problem{location, name + ": " + reason}.str() << '\n';
  // No code after a call of refuse() runs, which lets callers go on without a return or an else.
  std::exit(EXIT_FAILURE);
}

InterfaceDefinition::InterfaceDefinition(InterfaceKind kind, std::string qualifiedName, std::string summary,
                                         DefinitionLocation location)
    : kind(kind), summary(std::move(summary)), location(std::move(location)) {
  size_t separator = qualifiedName.rfind("::");
  if (separator == std::string::npos) {
    // The name is set before the call because refuse() puts it in the message.
    name = std::move(qualifiedName);
    refuse("the name has no namespace; write it as in \"pyxo::CallOpInterface\"");
  }
  // Splits at the last "::", so "a::b::C" gives the namespace "a::b" and the name "C".
  nameSpace = qualifiedName.substr(0, separator);
  name = qualifiedName.substr(separator + 2);
}

InterfaceDefinition &InterfaceDefinition::base(std::string name) {
  bases.push_back(std::move(name));
  return *this;
}

InterfaceDefinition &InterfaceDefinition::include(std::string header) {
  includes.push_back(std::move(header));
  return *this;
}

InterfaceDefinition &InterfaceDefinition::includeAfter(std::string header) {
  lateIncludes.push_back(std::move(header));
  return *this;
}

InterfaceDefinition &InterfaceDefinition::forward(std::string declaration) {
  forwardDeclarations.push_back(std::move(declaration));
  return *this;
}

InterfaceDefinition &InterfaceDefinition::method(std::string result, std::string name,
                                                 std::vector<Parameter> parameters) {
  InterfaceMethod method;
  method.result = std::move(result);
  method.name = method.entry = std::move(name);
  method.parameters = std::move(parameters);
  // Overloads share a name, but each needs an entry of its own in the method table.
  size_t overloads = 1;
  // Counts earlier methods with this name, starting at 1 for the new one. Three overloads of `f`
  // get the entries `f`, `f2` and `f3`, so their order in the definition decides the names.
  for (const InterfaceMethod &other : methods)
    overloads += other.name == method.name;
  if (overloads > 1)
    method.entry += std::to_string(overloads);
  methods.push_back(std::move(method));
  return *this;
}

InterfaceDefinition &InterfaceDefinition::staticMethod(std::string result, std::string name,
                                                       std::vector<Parameter> parameters) {
  // method() appends to the end, so back() is the method just added.
  method(std::move(result), std::move(name), std::move(parameters));
  methods.back().isStatic = true;
  return *this;
}

InterfaceDefinition &InterfaceDefinition::says(std::string comment) {
  lastMethod(*this).comment = std::move(comment);
  return *this;
}

InterfaceDefinition &InterfaceDefinition::byDefault(std::string expression) {
  lastMethod(*this).body = InterfaceMethod::Body::Default;
  lastMethod(*this).text = std::move(expression);
  return *this;
}

InterfaceDefinition &InterfaceDefinition::byDefaultCalls(std::string function) {
  InterfaceMethod &method = lastMethod(*this);
  if (method.isStatic)
    refuse("byDefaultCalls() doesn't work for the static method " + method.name + "; use byDefault()");
  // The default name is relative to the interface's namespace: for a method `getRank` in "pyxo",
  // the function is `pyxo::detail::getRank`.
  if (function.empty())
    function = "detail::" + lastMethod(*this).name;
  // The call must be built before `function` is moved into the helper below. For `getRank` with a
  // parameter `axis`, it becomes "detail::getRank(self, axis)".
  std::string call = function + "(self";
  for (const Parameter &parameter : method.parameters)
    call += ", " + parameter.name;
  helpers.push_back({std::move(function), method.result, method.parameters});
  return byDefault(call + ")");
}

InterfaceDefinition &InterfaceDefinition::always(std::string expression) {
  lastMethod(*this).body = InterfaceMethod::Body::Fixed;
  lastMethod(*this).text = std::move(expression);
  return *this;
}

InterfaceDefinition &InterfaceDefinition::verifiedBy(std::string function) {
  // Copied, because the next line moves the name into the helper. The trait calls the function by
  // this name, and the helper makes the header declare it. It gets no parameters of its own, since
  // the emitter adds `self`.
  verifier = function;
  helpers.push_back({std::move(function), "dosk::LogicalResult", {}});
  return *this;
}

InterfaceDefinition &InterfaceDefinition::verifiedWithRegionsBy(std::string function) {
  regionVerifier = function;
  helpers.push_back({std::move(function), "dosk::LogicalResult", {}});
  return *this;
}

InterfaceDefinition &InterfaceDefinition::onlyWhere(std::string method) {
  condition = std::move(method);
  return *this;
}

InterfaceDefinition &InterfaceDefinition::members(std::string declarations) {
  memberDeclarations.push_back(std::move(declarations));
  return *this;
}

std::string InterfaceDefinition::selfType() const {
  switch (kind) {
  case InterfaceKind::Operation:
    return "Operation *";
  case InterfaceKind::Attribute:
    return "Attribute";
  case InterfaceKind::Type:
    break;
  }
  return "Type";
}

const InterfaceDefinition *InterfaceSet::find(const std::string &qualifiedName) const {
  // Returns the first match, which add() relies on to notice duplicates.
  for (const InterfaceDefinition &definition : definitions)
    if (definition.qualifiedName() == qualifiedName)
      return &definition;
  return nullptr;
}

InterfaceDefinition &InterfaceSet::add(InterfaceKind kind, std::string name, std::string summary,
                                       DefinitionLocation location) {
  // Adding to the end of a deque leaves references to its elements valid, so definitions returned
  // earlier can still be used. A vector could move them.
  definitions.emplace_back(kind, std::move(name), std::move(summary), std::move(location));
  definitions.back().directory = directory;
  const InterfaceDefinition &added = definitions.back();
  // The new definition is already in the set. If an earlier one has the same name, find() returns
  // that one, and the addresses differ.
  if (find(added.qualifiedName()) != &added)
    added.refuse("the interface is defined twice; rename or remove one");
  return definitions.back();
}

}  // namespace generator
