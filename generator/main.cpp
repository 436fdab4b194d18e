#include <fstream>
#include <iostream>

#include "generator/Definitions.h"
#include "generator/Generation.h"
#include "generator/SourceWriter.h"
#include "generator/emit/Emitters.h"

using namespace generator;

/// Writes a C++ function that checks the `build` functions of all operations. A test compiles and calls it.
static std::string writeBuilderProbe(const std::deque<DefinitionFile> &files,
                                     const LibraryDescription &library) {
  SourceWriter includes, calls;
  calls.line("template <class Test>");
  calls.block("void probeEveryBuilder(Test &test) {", "}", [&] {
    for (const DefinitionFile &file : files) {
      if (!file.operations.empty())
        includes.line("#include \"$0.h\"", file.path);
      for (const OperationDefinition &op : file.operations)
        emitBuilderProbe(OperationFacts(op, library), calls);
    }
  });
  return includes.str() + "\n" + calls.str();
}

/// Lists the file and line of each definition, for the messages of tests. Always writes the file, even if its
/// text is the same, because tests report definitions that are newer than this file.
static void writeLocations(const std::filesystem::path &path, const std::deque<DefinitionFile> &files,
                           const LibraryDescription &library) {
  std::ofstream out(path);
  auto add = [&](const char *sigil, const std::string &name, const DefinitionLocation &location) {
    out << sigil << library.dialect << '.' << name << ' ' << location.str() << '\n';
  };
  for (const DefinitionFile &file : files) {
    for (const OperationDefinition &op : file.operations)
      add("", op.operationName, op.location);
    for (const AttrOrTypeDefinition &definition : file.attributesAndTypes)
      add(definition.isAttribute() ? "#" : "!", definition.mnemonic, definition.location);
  }
}

/// Generates the classes for all definitions that are linked to this program. If any definition has a
/// problem, reports all problems and writes nothing. With --probe, only writes the test of the builders.
int main(int count, char **arguments) {
  bool isProbe = count == 3 && std::string(arguments[1]) == "--probe";
  if (count != 2 && !isProbe) {
    std::cerr << "usage: " << arguments[0] << " OUTPUT-FOLDER\n       " << arguments[0] << " --probe FILE\n";
    return 1;
  }
  const LibraryDescription &library = describeLibrary();
  std::deque<DefinitionFile> definitions = defineAll();
  if (isProbe) {
    writeIfChanged(arguments[2], writeBuilderProbe(definitions, library));
    return 0;
  }
  Generation generation = generate(definitions, library);
  for (const Problem &problem : generation.problems)
    std::cerr << problem.str() << '\n';
  if (!generation.problems.empty())
    return 1;
  for (const GeneratedFile &file : generation.files) {
    std::filesystem::path path = std::filesystem::path(arguments[1]) / file.name;
    writeIfChanged(path, completeLineDirectives(file.text, std::filesystem::relative(path).string()));
  }
  writeLocations(std::filesystem::path(arguments[1]) / (library.dialect + ".locations"), definitions,
                 library);
  return 0;
}
