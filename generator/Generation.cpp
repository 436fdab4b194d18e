#include "generator/Generation.h"

#include <algorithm>
#include <filesystem>

#include "generator/Definitions.h"
#include "generator/emit/Checks.h"

/// Those of the framework, which all definitions may refer to.
void defineFrameworkInterfaces(generator::InterfaceSet &interfaces);

namespace generator {

namespace {

struct DefinitionFunction {
  void (*define)();
  Place place;
};

std::vector<DefinitionFunction> &getFunctions() {
  static std::vector<DefinitionFunction> functions;
  return functions;
}

/// The file whose definitions are being made.
DefinitionFile *currentFile = nullptr;

std::string getFolder(const std::string &header) {
  return std::filesystem::path(header).parent_path().string();
}

/// "../ops/TestOps.3.cpp" as "ops/TestOps.3", where "ops" is a folder of definitions. The compiler may have
/// seen the file by any path.
std::string getGeneratedPath(const std::string &file, const LibraryDescription &library) {
  std::filesystem::path result = file;
  for (const std::string &header : {library.commonHeader, library.attributeHeader, library.typeHeader}) {
    size_t start = ("/" + file).rfind("/" + getFolder(header) + "/");
    if (!header.empty() && start != std::string::npos)
      result = file.substr(start);
  }
  result.replace_extension();
  // A folder of its own keeps definitions apart from the sources of a library, but not what comes of them.
  if (result.parent_path().filename() == "definitions")
    result = result.parent_path().parent_path() / result.filename();
  return result.string();
}

/// A file is a unit by itself, or a part of the unit that its folder is, when that is not the folder of all
/// of them.
std::string getUnitName(const std::filesystem::path &path, const std::filesystem::path &definitionsFolder) {
  return (path.parent_path() == definitionsFolder ? path : path.parent_path()).filename().string();
}

/// Sorts the operations of a unit by class name, but for those that ask for another place.
void sortUnit(DefinitionUnit &unit) {
  auto &operations = unit.operations;
  std::stable_sort(operations.begin(), operations.end(),
                   [](auto *left, auto *right) { return left->className < right->className; });
  std::vector<const OperationDefinition *> placed;
  for (const OperationDefinition *op : operations)
    if (op->registeredAfter.empty())
      placed.push_back(op);
  for (const OperationDefinition *op : operations) {
    if (op->registeredAfter.empty())
      continue;
    auto other = std::find_if(placed.begin(), placed.end(),
                              [&](auto *candidate) { return candidate->className == op->registeredAfter; });
    placed.insert(other == placed.end() ? other : other + 1, op);
  }
  operations = std::move(placed);
}

std::vector<DefinitionUnit> collectUnits(const std::deque<DefinitionFile> &files,
                                         const LibraryDescription &library) {
  std::filesystem::path definitionsFolder = getFolder(library.commonHeader);
  std::vector<DefinitionUnit> units;
  for (const std::string &name : library.units)
    units.push_back({name, {}});
  for (const DefinitionFile &file : files) {
    if (file.operations.empty())
      continue;
    std::string name = getUnitName(file.path, definitionsFolder);
    auto unit = std::find_if(units.begin(), units.end(), [&](auto &other) { return other.name == name; });
    if (unit == units.end())
      unit = units.insert(units.end(), {name, {}});
    for (const OperationDefinition &op : file.operations)
      unit->operations.push_back(&op);
  }
  for (DefinitionUnit &unit : units)
    sortUnit(unit);
  return units;
}

}  // namespace

DefinitionFile defineFile(std::string path, void (*define)()) {
  DefinitionFile file = {.path = std::move(path)};
  currentFile = &file;
  define();
  currentFile = nullptr;
  return file;
}

std::deque<DefinitionFile> defineAll(const LibraryDescription &library) {
  std::deque<DefinitionFile> files;
  std::vector<DefinitionFunction> functions = getFunctions();
  std::sort(functions.begin(), functions.end(),
            [](const auto &left, const auto &right) { return left.place.file < right.place.file; });
  for (const DefinitionFunction &function : functions)
    files.push_back(defineFile(getGeneratedPath(function.place.file, library), function.define));
  return files;
}

void Definitions::add(void (*define)(), Place place) { getFunctions().push_back({define, std::move(place)}); }

OperationDefinition &op(std::string className, std::string name, Place place) {
  return currentFile->operations.emplace_back(std::move(className), std::move(name), std::move(place));
}

OperationDefinition &function(std::string className, std::string name, Place place) {
  return op(std::move(className), std::move(name), std::move(place))
      .attribute("sym_name", SymbolNameAttr)
      .attribute("function_type", typeAttrOf(FunctionType))
      .attribute("arg_attrs", optional(DictionaryArrayAttr))
      .attribute("res_attrs", optional(DictionaryArrayAttr))
      .attribute("sym_visibility", optional(StringAttr))
      .region("body")
      .implements("SymbolOpInterface")
      .implements("ArgAndResultAttrsOpInterface")
      .implements("CallableOpInterface",
                  {{"getCallableRegion", "return getBody().empty() ? nullptr : &getBody();"},
                   {"getArgumentTypes", "return getFunctionType().getInputs();"},
                   {"getResultTypes", "return getFunctionType().getResults();"}})
      .implements("FunctionOpInterface",
                  {{"cloneTypeWith", "return Builder(getContext()).getFunctionType(inputs, results);"}});
}

ValueDefinition &attribute(std::string className, std::string mnemonic, Place place) {
  return currentFile->values.emplace_back(ValueDefinition::Kind::Attribute, std::move(className),
                                          std::move(mnemonic), std::move(place));
}
ValueDefinition &type(std::string className, std::string mnemonic, Place place) {
  return currentFile->values.emplace_back(ValueDefinition::Kind::Type, std::move(className),
                                          std::move(mnemonic), std::move(place));
}
EnumerationDefinition &enumeration(std::string name, std::string summary, unsigned width, Place place) {
  return currentFile->enumerations.emplace_back(std::move(name), std::move(summary), width, std::move(place));
}

Generation generate(const std::deque<DefinitionFile> &files, const LibraryDescription &library) {
  InterfaceSet interfaces;
  defineFrameworkInterfaces(interfaces);
  if (library.defineInterfaces) {
    interfaces.setFolder(library.interfaceFolder);
    library.defineInterfaces(interfaces);
  }

  Generation result;
  auto add = [&](std::vector<GeneratedFile> generated) {
    std::move(generated.begin(), generated.end(), std::back_inserter(result.files));
  };
  checkNamesOfLibrary(files, library, result.problems);
  OperationHeaders operationHeaders;
  for (const DefinitionFile &file : files)
    for (const OperationDefinition &op : file.operations)
      operationHeaders[op.className] = file.path + ".h";
  for (const DefinitionFile &file : files)
    add(emitClasses(file, library, operationHeaders, interfaces, result.problems));
  add(emitRegistration(collectUnits(files, library), library));
  for (auto kind : {ValueDefinition::Kind::Attribute, ValueDefinition::Kind::Type})
    add(emitValueRegistration(kind, files, library, result.problems));
  return result;
}

}  // namespace generator
