#include <iostream>

#include "generator/Definitions.h"
#include "generator/Generation.h"
#include "generator/SourceWriter.h"

/// Writes the classes that the definitions linked to this program ask for. Either all of them make sense, or
/// nothing is written.
int main(int count, char **arguments) {
  using namespace generator;
  if (count != 2) {
    std::cerr << "usage: " << arguments[0] << " OUTPUT-FOLDER\n";
    return 1;
  }
  const LibraryDescription &library = describeLibrary();
  Generation generation = generate(defineAll(library), library);
  for (const Problem &problem : generation.problems)
    std::cerr << problem.str() << '\n';
  if (!generation.problems.empty())
    return 1;
  for (const GeneratedFile &file : generation.files)
    writeIfChanged(std::filesystem::path(arguments[1]) / file.name, file.text);
  return 0;
}
