/*
 * Turns a file of definitions into the text of a C++ header and source, and writes the files that
 * list a library's attribute or type classes for registration. `emitClasses` runs one
 * `FileEmitter`, which handles enumerations, then attributes and types, then operations. Each step
 * appends to shared writers and header sets. `writeHeader` and `writeSource` join these sections,
 * so they must run after the last definition. Problems go to a shared list, and its growth tells
 * `emitAttrOrType` and `emitOperation` to skip a definition. `emitAttrOrTypeRegistration` works
 * across the definition files instead.
 */
#include "generator/emit/Files.h"

#include <algorithm>
#include <filesystem>
#include <set>

#include "generator/emit/AttrOrTypeClass.h"
#include "generator/emit/Checks.h"
#include "generator/emit/CppTypes.h"
#include "generator/emit/Emitters.h"

namespace generator {

void emitIncludes(const std::set<std::string> &headers, SourceWriter &out) {
  // Names that start with `<` are written as they are: `<vector>` gives `#include <vector>`, while
  // `a/B.h` gets quotes. Collected names may be empty, and these are skipped before `front()`,
  // which needs a character.
  for (const std::string &header : headers)
    if (!header.empty())
      out.line(header.front() == '<' ? "#include $0" : "#include \"$0\"", header);
}

namespace {

/// Collects the headers for an operation's values, attributes, properties, traits and interfaces.
void collectHeaders(const OperationFacts &facts, const InterfaceSet &interfaces,
                    std::set<std::string> &headers) {
  const OperationDefinition &op = facts.op;
  auto addAll = [&](const std::set<std::string> &more) { headers.insert(more.begin(), more.end()); };
  for (const auto &group : op.operandGroups)
    addAll(group.values.type.headers);
  for (const auto &group : op.resultGroups)
    addAll(group.values.type.headers);
  for (const auto &attribute : op.attributes)
    addAll(attribute.constraint.headers);
  for (const auto &property : op.propertyMembers)
    addAll(property.constraint.headers);
  for (const auto &entry : op.traitEntries)
    headers.insert(entry.trait.header);
  headers.insert(op.headers.begin(), op.headers.end());

  auto addInterface = [&](const std::string &name) {
    if (const InterfaceDefinition *interface = findInterface(interfaces, name))
      headers.insert(interface->header());
  };
  for (const auto &use : op.interfaces)
    addInterface(use.name);
  // The remaining interfaces follow from what the operation has or infers; their headers are added
  // even if `op.interfaces` doesn't list them.
  if (facts.hasProperties)
    addInterface("BytecodeOpInterface");
  if (facts.infersTypes())
    addInterface("InferTypeOpInterface");
  if (facts.namesResults())
    addInterface("OpAsmOpInterface");
  if (op.statesEffects())
    addInterface("MemoryEffectOpInterface");
  if (!op.derivedAttributes.empty())
    addInterface("DerivedAttributeOpInterface");
}

/// Generates the header and the source for one file of definitions.
class FileEmitter {
public:
  FileEmitter(const DefinitionFile &file, const LibraryDescription &library, const KnownClasses &knownClasses,
              const InterfaceSet &interfaces, Problems &problems)
      : file(file),
        library(library),
        knownClasses(knownClasses),
        interfaces(interfaces),
        problems(problems),
        constants(file.path) {
    sourceHeaders.insert(library.sourceHeaders.begin(), library.sourceHeaders.end());
    // `+=` on a path appends text without a slash, so `ir/Math` gives the file name `Math.h` in
    // the behaviour directory. This header is optional and is included only if it exists when the
    // generator runs. The test for an empty directory keeps a `Math.h` in the working directory
    // from being picked up.
    std::filesystem::path behaviour = library.behaviourDirectory;
    behaviour /= std::filesystem::path(file.path).filename() += ".h";
    if (!library.behaviourDirectory.empty() && std::filesystem::exists(behaviour))
      sourceHeaders.insert(behaviour.string());
  }

  std::vector<GeneratedFile> emit() {
    for (const EnumerationDefinition &enumeration : file.enumerations) {
      checkEnumeration(enumeration, problems);
      headers.insert("pyxo/classes/Enumeration.h");
      emitEnumeration(enumeration, classes);
    }
    for (const AttrOrTypeDefinition &definition : file.attributesAndTypes)
      emitAttrOrType(definition);
    for (const OperationDefinition &op : file.operations)
      emitOperation(op);
    // Closes open namespaces before the text is read. `typeIDs` isn't in the list because its
    // lines use full names and stay at global scope.
    for (SourceWriter *writer : {&classes, &operationClasses, &bodies, &registrations})
      writer->inNamespace("");
    // Both files are returned even if there are problems, and then lack the definitions that were
    // skipped, so the caller has to look at `problems`.
    return {{file.path + ".h", writeHeader()}, {file.path + ".cpp", writeSource()}};
  }

private:
  void emitAttrOrType(const AttrOrTypeDefinition &definition) {
    // The list may already hold problems of other definitions, so only its growth from here on
    // shows a problem of this one.
    size_t known = problems.size();
    std::vector<FormElement> form = definition.hasForm
                                        ? readForm(definition.formText, definition.formLocation, problems)
                                        : std::vector<FormElement>();
    // If the form has a syntax error, further checks might only report its consequences.
    if (problems.size() == known)
      checkAttrOrType(definition, form, knownClasses, interfaces, problems);
    if (problems.size() > known)
      return;

    headers.insert({library.exportHeader, "pyxo/ir/BuiltinAttributes.h", "pyxo/ir/BuiltinTypes.h"});
    if (definition.infersTypeFromContent())
      headers.insert("pyxo/ir/TypeTraits.h");
    headers.insert(definition.headers.begin(), definition.headers.end());
    // A class that no definition creates is acceptable only if some header may declare it. The
    // location turns on the report, so it is passed only if the definition names no headers.
    includeNamedClasses(definition.storageClass, definition.className,
                        definition.headers.empty() ? &definition.location : nullptr);
    for (const auto &parameter : definition.parameters) {
      headers.insert(parameter.options.header);
      bool hasHeader = !parameter.options.header.empty() || !definition.headers.empty();
      includeNamedClasses(parameter.cppType, definition.className, hasHeader ? nullptr : &parameter.location);
    }
    for (const auto &use : definition.interfaces)
      headers.insert(findInterface(interfaces, use.name)->header());
    sourceHeaders.insert("pyxo/classes/AttrOrTypeSource.h");
    emitAttrOrTypeClass(definition, form, library, interfaces, classes);
    bodies.inNamespace(library.nameSpace);
    emitAttrOrTypeMembers(definition, form, library, interfaces, bodies);
    typeIDs.line("PYXO_DEFINE_EXPLICIT_TYPE_ID($0::$1)", library.nameSpace, definition.className);
  }

  void emitOperation(const OperationDefinition &op) {
    size_t known = problems.size();
    OperationFacts facts(op, library);
    std::vector<FormElement> form =
        op.hasForm ? readForm(op.formText, op.formLocation, problems) : std::vector<FormElement>();
    if (problems.size() == known)
      checkOperation(facts, form, interfaces, problems);
    // These calls come before the return below, so that missing classes are reported in the same
    // run as other problems. The headers they add stay in the sets even if the operation is
    // skipped.
    includeNamedOperations(op);
    for (const auto *groups : {&op.operandGroups, &op.resultGroups})
      for (const auto &group : *groups)
        includeConstraint(op, group.location, group.values.type, group.values.type.cppClass);
    for (const auto &[name, constraint, location] : op.attributes)
      includeConstraint(op, location, constraint, constraint.storageClass);
    for (const auto &[name, constraint, location] : op.propertyMembers)
      includeConstraint(op, location, constraint, constraint.storage);
    if (problems.size() > known)
      return;

    headers.insert({library.exportHeader, "pyxo/classes/OperationClass.h"});
    collectHeaders(facts, interfaces, headers);
    sourceHeaders.insert("pyxo/classes/OperationSource.h");
    emitAdaptors(facts, operationClasses);
    emitOperationClass(facts, interfaces, operationClasses);
    operationClasses.inNamespace("");
    if (facts.hasProperties)
      operationClasses.line("PYXO_DECLARE_EXPLICIT_TYPE_ID($0::detail::$1::Properties)", library.nameSpace,
                            facts.adaptorBase());

    emitOperationSource(facts, form);
  }

  /// Includes the headers of `cppClass`, the class that the constraint requires, and of the classes that the
  /// constraint's condition names.
  template <class Constraint>
  void includeConstraint(const OperationDefinition &op, const DefinitionLocation &location,
                         const Constraint &constraint, const std::string &cppClass) {
    // Without a location, unknown names in the condition are not reported.
    includeNamedClasses(constraint.condition);
    // Only a header that is written by hand can declare a class that no definition creates.
    auto isWrittenByHand = [&](const std::string &header) {
      return !header.empty() &&
             std::none_of(knownClasses.begin(), knownClasses.end(),
                          [&](const auto &known) { return known.second.header == header; });
    };
    // The header of another definition file doesn't count here: it can't account for a class that
    // is absent from `knownClasses`.
    bool hasHeader = !op.headers.empty() ||
                     std::any_of(constraint.headers.begin(), constraint.headers.end(), isWrittenByHand);
    includeNamedClasses(cppClass, op.className, hasHeader ? nullptr : &location);
    // Constraints of properties get an empty text and skip the check of the kind.
    std::string wanted = std::is_same_v<Constraint, TypeConstraint>        ? "a type"
                         : std::is_same_v<Constraint, AttributeConstraint> ? "an attribute"
                                                                           : "";
    if (wanted.empty())
      return;
    // Looks up the whole text of the type. A known class must be of the wanted kind: an operand
    // whose class is known as "an attribute" is reported as not "a type". For text that isn't a
    // known class, only the names in it are checked.
    if (auto known = knownClasses.find(cppClass); known == knownClasses.end()) {
      if (std::string fault = findNameFault(cppClass); !fault.empty())
        problems.push_back({location, op.className + ": a constraint can't be used: " + fault});
    } else if (known->second.kind != wanted) {
      problems.push_back({location, op.className + ": " + cppClass + " is " + known->second.kind + ", not " +
                                        wanted + "; correct the constraint"});
    }
  }

  /// Includes the headers of this library's classes that `text` names. If there is a `location`, reports
  /// names of classes that no definition creates.
  void includeNamedClasses(const std::string &text, const std::string &owner = {},
                           const DefinitionLocation *location = nullptr) {
    std::string prefix = library.nameSpace + "::";
    // Finds each place where the namespace occurs, so classes inside template arguments count too.
    // With the namespace `mylib`, `dosk::ArrayRef<mylib::AxisAttr>` gives the name
    // `mylib::AxisAttr`, which ends before the `>`.
    for (size_t at = text.find(prefix); at != std::string::npos; at = text.find(prefix, at + 1)) {
      size_t end = at + prefix.size();
      while (end < text.size() && isWordCharacter(text[end]))
        ++end;
      std::string name = text.substr(at, end - at);
      auto found = knownClasses.find(name);
      // Classes of this same file need no include, as its own header defines them.
      if (found != knownClasses.end() && found->second.header != file.path + ".h") {
        namedHeaders.insert(found->second.header);
        namedClasses.insert(name);
      }
      if (found != knownClasses.end() || !location)
        continue;
      // The attribute class of an enumeration has the enumeration's name, followed by "Attr".
      bool isOfEnumeration = name.ends_with("Attr") && knownClasses.count(name.substr(0, name.size() - 4));
      // For an unknown `mylib::ModeAttr`, a known `mylib::Mode` selects the advice about the
      // enumeration.
      problems.push_back(
          {*location, owner + ": no definition creates the class " + name + "; add one or, if " +
                          (isOfEnumeration ? "the attribute is an integer, add .integerAttribute() to "
                                             "the enumeration"
                                           : "the class is written by hand, name its header")});
    }
  }

  /// Includes the headers of operations that traits name: traits need the TypeIDs in these headers.
  void includeNamedOperations(const OperationDefinition &op) {
    for (const auto &entry : op.traitEntries)
      for (const std::string &name : entry.trait.operations) {
        // A name without `::` belongs to this library: `AddOp` is looked up as `mylib::AddOp`. An
        // unknown name from another namespace isn't reported, because that class may come from
        // another library, whose header the definition has to include.
        bool isQualified = name.find("::") != std::string::npos;
        if (auto found = knownClasses.find(isQualified ? name : library.nameSpace + "::" + name);
            found != knownClasses.end())
          namedHeaders.insert(found->second.header);
        else if (!isQualified || name.starts_with(library.nameSpace + "::"))
          problems.push_back({op.location, op.className + ": a trait names the operation class \"" + name +
                                               "\", which doesn't exist; define it or, if it is in another "
                                               "library, add its namespace and include() its header"});
      }
  }

  void emitOperationSource(const OperationFacts &facts, const std::vector<FormElement> &form) {
    bodies.inNamespace(library.nameSpace);
    bodies.blank();
    bodies.line("// \"$0\".", facts.fullName());
    bodies.blank();
    // Adds this operation's constraints to `constants`, which `writeSource` places above `bodies`.
    emitDescription(facts, form, constants, bodies);
    bodies.blank();
    emitMembers(facts, interfaces, bodies);
    emitBuilders(facts, bodies);
    emitInference(facts, bodies);
    if (facts.op.hasForm) {
      bodies.blank();
      emitParse(facts, form, bodies);
      bodies.blank();
      emitPrint(facts, form, bodies);
    }
    bodies.blank();
    // These functions have their own writer, because they live in the `detail` namespace while
    // `bodies` stays in the library's.
    registrations.inNamespace(library.nameSpace + "::detail");
    registrations.line(
        "void register$0(Dialect &dialect) {\n  registerOperation(dialect, $0::description, "
        "operationHooks<$0>);\n}",
        facts.op.className);
    typeIDs.line("PYXO_DEFINE_EXPLICIT_TYPE_ID($0)", facts.qualifiedClass());
    if (facts.hasProperties)
      typeIDs.line("PYXO_DEFINE_EXPLICIT_TYPE_ID($0::detail::$1::Properties)", library.nameSpace,
                   facts.adaptorBase());
  }

  std::string writeHeader() const {
    SourceWriter header;
    header.line("#pragma once");
    header.blank();
    emitIncludes(headers, header);
    declareClasses(header);
    SourceWriter others;
    std::set<std::string> otherHeaders;
    // `set_difference` needs sorted ranges, which sets provide. Headers that are already included
    // at the top aren't repeated.
    std::set_difference(namedHeaders.begin(), namedHeaders.end(), headers.begin(), headers.end(),
                        std::inserter(otherHeaders, otherHeaders.end()));
    emitIncludes(otherHeaders, others);
    std::string text = header.str();
    // Operation classes may need complete classes of other files, so they follow after the other headers.
    for (const std::string &part : {classes.str(), others.str(), operationClasses.str()})
      if (!part.empty())
        text += "\n" + part;
    return text;
  }

  /// Declares this file's classes, and the classes of other files that its attributes and types use.
  /// Including the other headers is not enough, because two files may use each other's classes.
  void declareClasses(SourceWriter &header) const {
    std::vector<std::string> names;
    for (const AttrOrTypeDefinition &definition : file.attributesAndTypes)
      names.push_back(definition.className);
    for (const OperationDefinition &op : file.operations)
      names.push_back(op.className);
    // A file with only enumerations needs no declarations here.
    if (names.empty())
      return;
    header.inNamespace(library.nameSpace);
    for (const std::string &name : names)
      header.line("class $0;", name);
    // Files without attributes and types skip these declarations, because operation classes come
    // after the other headers. `at` finds each name, since `namedClasses` holds only keys of
    // `knownClasses`.
    for (const std::string &name : namedClasses)
      if (const KnownClass &other = knownClasses.at(name); !file.attributesAndTypes.empty()) {
        header.inNamespace(other.nameSpace);
        header.line("$0;", other.declaration);
      }
    // The TypeIDs follow the declarations of their classes and stand at global scope, with full
    // names.
    header.inNamespace("");
    for (const std::string &name : names)
      header.line("PYXO_DECLARE_EXPLICIT_TYPE_ID($0::$1)", library.nameSpace, name);
    header.blank();
  }

  std::string writeSource() const {
    SourceWriter source;
    source.line("#include \"$0.h\"", file.path);
    source.blank();
    emitIncludes(sourceHeaders, source);
    source.blank();
    source.line("using namespace pyxo;");
    source.blank();
    source.line(
        "// The tables of properties use `offsetof` for classes with bases. The conditions of constraints "
        "are");
    source.line("// nested lambdas, whose parameters may have equal names.");
    // The matching `pop` is the last line of the returned text, so the settings cover the code in
    // between.
    source.line("#pragma GCC diagnostic push");
    source.line("#pragma GCC diagnostic ignored \"-Winvalid-offsetof\"");
    source.line("#pragma GCC diagnostic ignored \"-Wshadow=local\"");
    source.line("#pragma GCC diagnostic ignored \"-Wshadow=compatible-local\"");
    // Has to run after the last operation, when `constants` is complete. The text stands before
    // the bodies, whose tables take the addresses of the constants.
    constants.emit(library.nameSpace, source);
    return source.str() + "\n" + bodies.str() + registrations.str() + "\n" + typeIDs.str() +
           "\n#pragma GCC diagnostic pop\n";
  }

  // The emitter keeps references to its arguments, so they must outlive it; `emitClasses` uses it
  // within one call.
  const DefinitionFile &file;
  const LibraryDescription &library;
  const KnownClasses &knownClasses;
  const InterfaceSet &interfaces;
  Problems &problems;
  // `headers` goes to the top of the header, and `namedHeaders` follows after the attribute and
  // type classes. `namedClasses` is for declarations in advance, and `sourceHeaders` goes to the
  // source.
  std::set<std::string> headers, namedHeaders, namedClasses, sourceHeaders;
  // Each writer holds one section of the output, so that a definition can add to several places at
  // once.
  SourceWriter classes, operationClasses, bodies, registrations, typeIDs;
  SourceConstants constants;
};

}  // namespace

std::vector<GeneratedFile> emitClasses(const DefinitionFile &file, const LibraryDescription &library,
                                       const KnownClasses &classes, const InterfaceSet &interfaces,
                                       Problems &problems) {
  return FileEmitter(file, library, classes, interfaces, problems).emit();
}

/// Returns all attribute or type definitions: first those in `order`, then the others by name.
static std::vector<const AttrOrTypeDefinition *> sortDefinitions(AttrOrTypeDefinition::Kind kind,
                                                                 const std::deque<DefinitionFile> &files,
                                                                 const std::vector<std::string> &order) {
  // These point into `files`, so they are valid only while it stays unchanged.
  std::vector<const AttrOrTypeDefinition *> definitions;
  for (const DefinitionFile &file : files)
    for (const AttrOrTypeDefinition &definition : file.attributesAndTypes)
      if (definition.kind == kind)
        definitions.push_back(&definition);
  // `find` returns `end()` for a class that isn't in `order`. This compares greater than each
  // place in the list, and the name decides between equal places. With the order `{C}`, the
  // classes A, B and C become C, A, B.
  auto placeOf = [&](const AttrOrTypeDefinition *definition) {
    return std::pair(std::find(order.begin(), order.end(), definition->className), definition->className);
  };
  std::sort(definitions.begin(), definitions.end(),
            [&](auto *left, auto *right) { return placeOf(left) < placeOf(right); });
  return definitions;
}

std::vector<GeneratedFile> emitAttrOrTypeRegistration(AttrOrTypeDefinition::Kind kind,
                                                      const std::deque<DefinitionFile> &files,
                                                      const LibraryDescription &library) {
  bool areAttributes = kind == AttrOrTypeDefinition::Kind::Attribute;
  const std::string &path = areAttributes ? library.attributeHeader : library.typeHeader;
  // A library without a path for this kind gets no registration files.
  if (path.empty())
    return {};
  std::string root = areAttributes ? "Attribute" : "Type";
  std::vector<const AttrOrTypeDefinition *> definitions =
      sortDefinitions(kind, files, areAttributes ? library.attributeOrder : library.typeOrder);

  SourceWriter header, source;
  header.line("#pragma once");
  header.blank();
  std::set<std::string> headers = {library.exportHeader, "pyxo/classes/AttrOrTypeClasses.h"};
  for (const DefinitionFile &file : files)
    for (const AttrOrTypeDefinition &definition : file.attributesAndTypes)
      if (definition.kind == kind)
        headers.insert(file.path + ".h");
  emitIncludes(headers, header);
  header.inNamespace(library.nameSpace);
  header.line(
      "/// The classes in the order of registration. The parser tries their mnemonics in the same order.");
  header.line("$0 dosk::ArrayRef<const pyxo::$1ClassEntry *> get$1Classes();", library.exportMacro, root);
  header.inNamespace("");

  source.line("#include \"$0\"", path);
  // The entries are declared here because the array below takes their addresses.
  source.inNamespace(library.nameSpace + "::detail");
  for (const AttrOrTypeDefinition *definition : definitions)
    source.line("extern const pyxo::$0ClassEntry $1Entry;", root, definition->className);
  source.inNamespace(library.nameSpace);
  source.block(format("dosk::ArrayRef<const pyxo::$0ClassEntry *> get$0Classes() {", {root}), "}", [&] {
    // C++ has no empty arrays, so the generated function returns an empty `ArrayRef`. The `return`
    // leaves just the lambda, and `block` still writes the closing brace.
    if (definitions.empty()) {
      source.line("return {};");
      return;
    }
    // `static` keeps the array alive after the call, since an `ArrayRef` only points to its
    // elements.
    source.block(format("static constexpr const pyxo::$0ClassEntry *entries[] = {", {root}), "};", [&] {
      for (const AttrOrTypeDefinition *definition : definitions)
        source.line("&detail::$0Entry,", definition->className);
    });
    source.line("return entries;");
  });
  source.inNamespace("");
  // `ir/Types.h` gives `ir/Types.cpp`. Without a dot, `rfind` returns `npos`, so `substr` keeps
  // the whole path before `.cpp` is appended.
  return {{path, header.str()}, {path.substr(0, path.rfind('.')) + ".cpp", source.str()}};
}

}  // namespace generator
