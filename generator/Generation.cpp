/*
 * Collects definitions and turns them into the contents of generated files. `Definitions` objects
 * register functions under the path of their source file. `defineAll` runs these file by file,
 * while `op`, `type` and similar functions append to the file that `currentFile` points to.
 * `generate` then checks the result, records the classes of all files, and emits the code of each
 * file and the registration.
 */
#include "generator/Generation.h"

#include <algorithm>
#include <filesystem>
#include <map>

#include "generator/Definitions.h"
#include "generator/emit/Checks.h"

/// Defines the interfaces of the framework, which all definitions can use.
void defineFrameworkInterfaces(generator::InterfaceSet &interfaces);

namespace generator {

namespace {

/// Maps the path of each file with definitions to the functions that create them.
std::map<std::string, std::vector<void (*)()>> &getFunctions() {
  // A local static is created at the first call, so it exists for every `Definitions` constant,
  // whatever the order in which the source files are initialized.
  static std::map<std::string, std::vector<void (*)()>> functions;
  return functions;
}

/// The file whose definitions are being created: `op` and similar functions add to it.
DefinitionFile *currentFile = nullptr;

/// Returns the path of the generated files without the extension: "test-dialect/ops/Calls" for
/// "test-dialect/ops/Calls.cpp". Leaves out a folder named "definitions": its generated files are placed one
/// folder higher.
std::string getGeneratedPath(const std::filesystem::path &file) {
  // "test-dialect/definitions/Calls.cpp" gives "test-dialect/Calls". Only the innermost folder is
  // checked: "definitions/ops/Calls.cpp" keeps both folders.
  std::filesystem::path folder = file.parent_path();
  if (folder.filename() == "definitions")
    folder = folder.parent_path();
  return (folder / file.stem()).string();
}

}  // namespace

DefinitionFile defineFile(std::string path, const std::function<void()> &define) {
  DefinitionFile file = {.path = std::move(path)};
  // Points to a local object, so it is reset before returning. `op` and similar functions use the
  // pointer without a check and may only be called while `define` runs. Calls of `defineFile` must
  // not be nested, as the inner one would leave the pointer null.
  currentFile = &file;
  define();
  currentFile = nullptr;
  return file;
}

std::deque<DefinitionFile> defineAll() {
  std::deque<DefinitionFile> files;
  // The map is sorted by source path, which makes the order of the files independent of the link
  // order. Functions of one file run in the order in which they were registered.
  for (const auto &[file, functions] : getFunctions())
    files.push_back(defineFile(getGeneratedPath(file), [&functions = functions] {
      for (void (*define)() : functions)
        define();
    }));
  return files;
}

void Definitions::add(void (*define)(), DefinitionLocation location) {
  // Only stores the function. It runs later, in `defineAll`, because constants from other source
  // files that it uses may not be initialized yet.
  getFunctions()[location.file].push_back(define);
}

OperationDefinition &op(std::string className, std::string name, DefinitionLocation location) {
  return currentFile->operations.emplace_back(std::move(className), std::move(name), std::move(location));
}

OperationDefinition &function(std::string className, std::string name, DefinitionLocation location) {
  // `location` is copied here, not moved, because the calls below need it again. The code strings
  // use accessors such as `getBody` and `getFunctionType`, so they must change together with the
  // names "body" and "function_type". A function with an empty body is a declaration, for which
  // `getCallableRegion` returns null.
  return op(std::move(className), std::move(name), location)
      .attribute("sym_name", SymbolNameAttr, location)
      .attribute("function_type", typeAttrOf(FunctionType), location)
      .attribute("arg_attrs", optional(DictionaryArrayAttr), location)
      .attribute("res_attrs", optional(DictionaryArrayAttr), location)
      .attribute("sym_visibility", optional(StringAttr), location)
      .region("body", {}, location)
      .textNeeds("isUntyped(op.getSymNameAttr())", location)
      .textNeeds("isUntyped(op.getSymVisibilityAttr())", location)
      .implements("SymbolOpInterface", {}, location)
      .implements("ArgAndResultAttrsOpInterface", {}, location)
      .implements("CallableOpInterface",
                  {{"getCallableRegion", "return getBody().empty() ? nullptr : &getBody();"},
                   {"getArgumentTypes", "return getFunctionType().getInputs();"},
                   {"getResultTypes", "return getFunctionType().getResults();"}},
                  location)
      .implements("FunctionOpInterface",
                  {{"cloneTypeWith", "return Builder(getContext()).getFunctionType(inputs, results);"}},
                  location);
}

AttrOrTypeDefinition &attribute(std::string className, std::string mnemonic, DefinitionLocation location) {
  // Attributes and types share one list and differ only in their kind, which `generate` later uses
  // to register them separately.
  return currentFile->attributesAndTypes.emplace_back(
      AttrOrTypeDefinition::Kind::Attribute, std::move(className), std::move(mnemonic), std::move(location));
}
AttrOrTypeDefinition &type(std::string className, std::string mnemonic, DefinitionLocation location) {
  return currentFile->attributesAndTypes.emplace_back(AttrOrTypeDefinition::Kind::Type, std::move(className),
                                                      std::move(mnemonic), std::move(location));
}
EnumerationDefinition &enumeration(const EnumerationName &name, unsigned width, DefinitionLocation location) {
  return currentFile->enumerations.emplace_back(name.name, name.summary, width, std::move(location));
}

Generation generate(const std::deque<DefinitionFile> &files, const LibraryDescription &library) {
  InterfaceSet interfaces;
  defineFrameworkInterfaces(interfaces);
  if (library.defineInterfaces) {
    // Set only after the framework's interfaces are defined, so that this directory is in place
    // just for those of the library.
    interfaces.setDirectory(library.interfaceDirectory);
    library.defineInterfaces(interfaces);
  }

  Generation result;
  auto add = [&](std::vector<GeneratedFile> generated) {
    std::move(generated.begin(), generated.end(), std::back_inserter(result.files));
  };
  // Problems are collected and don't stop the generation, so one run can report those of several
  // steps. The caller must look at `problems` before using the files.
  checkInterfaces(interfaces, result.problems);
  checkNamesOfLibrary(files, library, result.problems);
  KnownClasses classes;
  // The classes of all files are recorded before any code is emitted, so that a definition can
  // refer to a class from a later file.
  for (const DefinitionFile &file : files) {
    auto addClass = [&](const std::string &nameSpace, const std::string &name, const std::string &kind) {
      // The key is the qualified name, or the bare name if the namespace is empty. A second class
      // with the same key replaces the first entry.
      classes[(nameSpace.empty() ? "" : nameSpace + "::") + name] = {file.path + ".h", kind, nameSpace,
                                                                     "class " + name};
    };
    for (const OperationDefinition &op : file.operations)
      addClass(library.nameSpace, op.className, "an operation");
    for (const AttrOrTypeDefinition &definition : file.attributesAndTypes)
      addClass(library.nameSpace, definition.className, definition.isAttribute() ? "an attribute" : "a type");
    for (const EnumerationDefinition &enumeration : file.enumerations) {
      // A width of 8 ends the declaration with ": uint8_t". C++ requires every declaration of an
      // enumeration to have the same underlying type, so this must agree with the definition.
      classes[enumeration.qualifiedName()] = {
          file.path + ".h", "an enumeration", enumeration.nameSpace,
          "enum class " + enumeration.name + " : uint" + std::to_string(enumeration.width) + "_t"};
      // This class belongs to the namespace of the enumeration, which may differ from that of the
      // library: "Mode" gives "ModeAttr" beside it.
      if (enumeration.hasIntegerAttribute)
        addClass(enumeration.nameSpace, enumeration.name + "Attr", "an attribute");
    }
  }
  for (const DefinitionFile &file : files)
    add(emitClasses(file, library, classes, interfaces, result.problems));
  // Registration covers all files at once, so it is emitted once, after the classes of the single
  // files.
  add(emitRegistration(files, library));
  for (auto kind : {AttrOrTypeDefinition::Kind::Attribute, AttrOrTypeDefinition::Kind::Type})
    add(emitAttrOrTypeRegistration(kind, files, library));
  return result;
}

}  // namespace generator
