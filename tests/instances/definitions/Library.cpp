/*
 * Describes the dialect to the generator: its names, headers and registrars. The description is
 * built on the first call and is never destroyed before the program ends, so the returned
 * reference stays valid.
 */
#include "generator/Definitions.h"

const generator::LibraryDescription &describeLibrary() {
  static const generator::LibraryDescription library = {
      .dialect = "terse",
      .nameSpace = "terse",
      .exportMacro = "PYXO_EXPORT",
      .exportHeader = "pyxo/Export.h",
      .dialectClass = "TerseDialect",
      .commonHeader = "tests/instances/Operations.h",
      .attributeHeader = "tests/instances/Attributes.h",
      .typeHeader = "tests/instances/Types.h",
      .sourceHeaders = {"tests/instances/TerseDialect.h"},
      .registrars = {{"registerOperations", "tests/instances"}},
  };
  return library;
}
