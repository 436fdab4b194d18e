/*
 * Collects the interface definitions of the linked library, then emits and writes the header of
 * each one.
 */
#include <iostream>

#include "generator/SourceWriter.h"
#include "generator/interfaces/Definitions.h"
#include "generator/interfaces/InterfaceEmitter.h"

/// Generates one header for each interface of a library.
int main(int count, char **arguments) {
  if (count != 3) {
    std::cerr << "usage: " << arguments[0] << " OUTPUT-FOLDER HEADER-PREFIX\n";
    return 1;
  }
  std::filesystem::path folder = arguments[1];
  std::string prefix = arguments[2];

  generator::InterfaceSet interfaces;
  defineInterfaces(interfaces);
  // The set must be complete before this loop, since each header is emitted with access to all
  // interfaces. Prefix "Ab" and name "Shape" give "AbShape.h".
  for (const generator::InterfaceDefinition &definition : interfaces)
    generator::writeIfChanged(folder / (prefix + definition.name + ".h"),
                              generator::emitInterfaceHeader(definition, interfaces, prefix));
  return 0;
}
