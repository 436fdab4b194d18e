/*
 * Validates interfaces and the definitions of a library, and appends each violation with its
 * location to the caller's `problems`, so one run can report many mistakes. The name checks build
 * on each other: requireName() tests the characters, requireIdentifier() adds C++ keywords,
 * requireCapitalName() the first letter and requireClassName() clashes with the framework.
 * checkNamesOfLibrary() applies them to the definitions of all files while it records the names
 * taken, and then runs the checks that need several definitions at once. findAnchorFault() stands
 * apart: it gets no location, so it returns its message instead of reporting it.
 */
#include "generator/emit/Checks.h"

#include <algorithm>
#include <cctype>
#include <set>

#include "generator/emit/CppTypes.h"

namespace generator {

void requireName(const std::string &name, const std::string &className, const DefinitionLocation &location,
                 Problems &problems, bool hasForm) {
  // The test for an empty name is needed because all_of() is true for an empty range. "2d" passes
  // all_of() and fails only the test of its first character.
  if (name.empty() || !std::all_of(name.begin(), name.end(), isWordCharacter) ||
      (name[0] >= '0' && name[0] <= '9'))
    problems.push_back(
        {location,
         className + ": \"" + name +
             "\" is not a valid name; use letters, digits and \"_\", but no digit at the beginning"});
  if (hasForm && isFormWord(name))
    problems.push_back(
        {location, className + ": \"" + name + "\" has a special meaning in forms; choose another name"});
}

std::string findAnchorFault(const FormElement &part,
                            const std::function<bool(const FormElement &)> &isAlwaysThere) {
  std::vector<const FormElement *> anchors;
  // Looks at the direct elements of both branches, but doesn't descend into them, so an anchor of
  // a nested part doesn't count for this one.
  for (const std::vector<FormElement> *branch : {&part.elements, &part.otherwise})
    for (const FormElement &element : *branch)
      if (element.isAnchor)
        anchors.push_back(&element);
  // A literal as the only anchor gets the same message as no anchor, because fixed text can't
  // decide whether the part is printed. A literal next to another anchor falls through to the
  // message about several anchors.
  if (anchors.empty() || (anchors.size() == 1 && anchors[0]->kind == FormElement::Kind::Literal))
    return "an optional part of the form has no anchor; put \"^\" after the element that decides whether the "
           "part is printed";
  if (anchors.size() > 1)
    return "an optional part of the form has several anchors; keep only one \"^\"";
  // Exactly one anchor is left here, and it's no literal.
  if (isAlwaysThere(*anchors[0]))
    return "the anchor \"" + anchors[0]->text +
           "\" of an optional part is always present; make it optional, or remove the `( ... )?` around it";
  return "";
}

/// Returns whether C++ can use the name as an identifier. If not, reports the name.
static bool requireIdentifier(const std::string &name, const std::string &owner,
                              const DefinitionLocation &location, Problems &problems) {
  // Any growth of `problems` from here on means that the name failed, so the checks in between
  // must only append.
  size_t known = problems.size();
  requireName(name, owner, location, problems);
  // A name that toIdentifier() has to alter counts as a keyword.
  if (toIdentifier(name) != name)
    problems.push_back({location, owner + ": \"" + name + "\" is a C++ keyword; choose another name"});
  return problems.size() == known;
}

void requireCapitalName(const std::string &name, const std::string &owner, const DefinitionLocation &location,
                        Problems &problems) {
  // The order matters: requireIdentifier() has rejected an empty name before name[0] is read. The
  // cast is needed because std::islower() is undefined for negative char values. Only a lowercase
  // letter is reported, so a leading "_" passes.
  if (requireIdentifier(name, owner, location, problems) && std::islower(static_cast<unsigned char>(name[0])))
    problems.push_back({location, owner + ": \"" + name +
                                      "\" should be the name in C++, which begins with a capital letter; "
                                      "correct it"});
}

static void requireClassName(const std::string &name, const std::string &owner,
                             const DefinitionLocation &location, Problems &problems) {
  requireCapitalName(name, owner, location, problems);
  if (isCoreName(name))
    problems.push_back(
        {location, owner + ": the framework has a class \"" + name + "\"; choose another name"});
}

void checkInterfaces(const InterfaceSet &interfaces, Problems &problems) {
  for (const InterfaceDefinition &interface : interfaces) {
    auto report = [&](const std::string &text) {
      problems.push_back({interface.location, interface.name + ": " + text});
    };
    auto checkType = [&](const std::string &type, const std::string &method) {
      // Definitions in the framework's namespaces may leave out `pyxo::`, so there is nothing to check.
      std::string fault = interface.nameSpace.starts_with("pyxo") ? "" : findNameFault(type);
      if (!fault.empty())
        report("the method " + method + " can't be used: " + fault);
    };
    requireIdentifier(interface.name, interface.name, interface.location, problems);
    // Holds one key per overload: "get" with the parameters int and bool becomes "get, int, bool".
    // Result types and parameter names are left out, since C++ can't tell overloads apart by them.
    std::set<std::string> signatures;
    for (const InterfaceMethod &method : interface.methods) {
      requireIdentifier(method.name, interface.name, interface.location, problems);
      checkType(method.result, method.name);
      std::string signature = method.name;
      for (const Parameter &parameter : method.parameters) {
        requireIdentifier(parameter.name, interface.name, interface.location, problems);
        checkType(parameter.type, method.name);
        signature += ", " + parameter.type;
      }
      if (!signatures.insert(signature).second)
        report("the method " + method.name + " is defined twice; rename or remove one");
      // Such a default would recurse without end: the cast calls the condition, whose default
      // casts again.
      if (method.name == interface.condition && mentions(method.text, interface.name))
        report("the default of " + method.name + " casts to " + interface.name +
               ", but onlyWhere() calls it during each such cast; remove the default");
    }
    // Must follow the loop, which completes `signatures`. The key of a method without parameters
    // is its bare name, so a condition "isReady" isn't found if the only such method takes an int
    // and has the key "isReady, int".
    if (!interface.condition.empty() && !signatures.count(interface.condition))
      report("onlyWhere() names " + interface.condition +
             ", which is no method without parameters; correct the name");
  }
}

static void checkOperationName(const OperationDefinition &op, const LibraryDescription &library,
                               Problems &problems) {
  std::string name = op.operationName;
  // Dots are allowed in operation names, but not by requireName(). It therefore gets a changed
  // copy: "loop.yield" is checked as "loop_yield".
  std::replace(name.begin(), name.end(), '.', '_');
  requireName(name, op.className, op.location, problems);
  if (op.operationName.starts_with(library.dialect + "."))
    problems.push_back({op.location, op.className +
                                         ": the dialect's prefix is added automatically; remove \"" +
                                         library.dialect + ".\" from the name"});
}

/// Reports implicit terminators that lack the trait IsTerminator, or can't be built without arguments. The
/// generated parser builds them without arguments if the text leaves them out.
static void checkImplicitTerminators(const std::deque<DefinitionFile> &files,
                                     const LibraryDescription &library, Problems &problems) {
  std::map<std::string, const OperationDefinition *> operations;
  // Each operation gets two keys, with and without the namespace, because a trait may name its
  // terminator either way. The pointers refer to elements of `files`, which stays unchanged
  // meanwhile.
  for (const DefinitionFile &file : files)
    for (const OperationDefinition &op : file.operations)
      operations[op.className] = operations[library.nameSpace + "::" + op.className] = &op;
  for (const DefinitionFile &file : files)
    for (const OperationDefinition &op : file.operations)
      for (const auto &entry : op.traitEntries) {
        // This test also has to come before operations[0] is read below, since only an implicit
        // terminator is known to name an operation.
        if (!isImplicitTerminator(entry.trait) || !op.hasForm)
          continue;
        auto found = operations.find(entry.trait.operations[0]);
        // A terminator that isn't defined in these files can't be inspected, so it's skipped
        // without a problem.
        if (found == operations.end())
          continue;
        const OperationDefinition &terminator = *found->second;
        // Both problems are placed at the terminator, where the correction belongs, and name the
        // operation that uses it. A terminator shared by two operations is thus reported once for
        // each.
        if (!terminator.hasTrait(IsTerminator))
          problems.push_back({terminator.location, terminator.className + ": is the implicit terminator of " +
                                                       op.className +
                                                       ", but no terminator; add .traits(IsTerminator)"});
        if (!hasBuildWithoutArguments(OperationFacts(terminator, library)))
          problems.push_back({terminator.location, terminator.className + ": is the implicit terminator of " +
                                                       op.className +
                                                       ", but can't be built without arguments; add a "
                                                       "builder(\"\", ...) that calls another build()"});
      }
}

/// Reports optional properties of an enumeration with the keyword "none", because the text "none" also means
/// that the property is absent.
static void checkOptionalCases(const std::deque<DefinitionFile> &files, Problems &problems) {
  // Collected in a pass of its own, because a property may use an enumeration from a later file.
  std::vector<std::string> enumerations;
  for (const DefinitionFile &file : files)
    for (const EnumerationDefinition &enumeration : file.enumerations)
      for (const auto &entry : enumeration.cases)
        if (entry.keyword == "none")
          enumerations.push_back(enumeration.qualifiedName());
  // A property counts only if the form mentions it and its storage spells the enumeration in full:
  // for lib::Mode, "std::optional<lib::Mode>" matches.
  for (const DefinitionFile &file : files)
    for (const OperationDefinition &op : file.operations)
      for (const auto &[name, constraint, location] : op.propertyMembers)
        for (const std::string &enumeration : enumerations)
          if (mentions(op.formText, name) && mentions(constraint.kind, "OptionalProperty") &&
              constraint.storage.find("optional<" + enumeration + ">") != std::string::npos)
            problems.push_back({location, op.className + ": \"none\" is a case of " + enumeration +
                                              ", but also the text for an absent \"" + name +
                                              "\"; use delimitedOptional(), or change the keyword"});
}

void checkNamesOfLibrary(const std::deque<DefinitionFile> &files, const LibraryDescription &library,
                         Problems &problems) {
  using Claims = std::map<std::string, DefinitionLocation>;
  // Classes of all kinds share one map, as they do in C++. Mnemonics are kept apart, so an
  // attribute and a type may have the same one.
  Claims classes, operations, attributes, types;
  auto claim = [&](Claims &claims, const std::string &name, const std::string &what,
                   const DefinitionLocation &location) {
    // try_emplace() keeps the existing entry, so second and third definitions are both reported
    // against the first.
    auto [other, isNew] = claims.try_emplace(name, location);
    if (!isNew)
      problems.push_back({location, what + " " + name + " is also defined at " + other->second.str() +
                                        "; rename one of them"});
    return isNew;
  };
  for (const DefinitionFile &file : files) {
    for (const EnumerationDefinition &enumeration : file.enumerations) {
      requireClassName(enumeration.name, enumeration.qualifiedName(), enumeration.location, problems);
      claim(classes, enumeration.qualifiedName(), "the class", enumeration.location);
      // The integer attribute takes a second class name: Mode also claims ModeAttr, which then
      // clashes with an attribute class of that name in the same namespace.
      if (enumeration.hasIntegerAttribute)
        claim(classes, enumeration.qualifiedName() + "Attr", "the class", enumeration.location);
    }
    for (const AttrOrTypeDefinition &definition : file.attributesAndTypes) {
      requireClassName(definition.className, definition.className, definition.location, problems);
      // A mnemonic may be a C++ keyword, so the plain requireName() is enough.
      requireName(definition.mnemonic, definition.className, definition.location, problems);
      claim(classes, library.nameSpace + "::" + definition.className, "the class", definition.location);
      claim(definition.isAttribute() ? attributes : types, definition.mnemonic, "the mnemonic",
            definition.location);
    }
    for (const OperationDefinition &op : file.operations) {
      requireClassName(op.className, op.className, op.location, problems);
      checkOperationName(op, library, problems);
      // The adaptors are claimed only if the class name was new. Otherwise one duplicate operation
      // would cause three messages.
      if (claim(classes, library.nameSpace + "::" + op.className, "the class", op.location))
        for (const char *adaptor : {"Adaptor", "GenericAdaptor"})
          claim(classes, library.nameSpace + "::" + op.className + adaptor, "the class", op.location);
      claim(operations, op.operationName, "the operation", op.location);
    }
  }
  checkImplicitTerminators(files, library, problems);
  checkOptionalCases(files, problems);
  // Runs last because `classes` must be complete: after() may name a class from a later file.
  for (const DefinitionFile &file : files)
    for (const OperationDefinition &op : file.operations)
      if (!op.registeredAfter.empty() && !classes.count(library.nameSpace + "::" + op.registeredAfter))
        problems.push_back({op.location, op.className + ": after() names " + op.registeredAfter +
                                             ", which is no class of this library; correct the name"});
}

}  // namespace generator
