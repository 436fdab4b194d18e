#include "generator/Definitions.h"
#include "pyxo/dialects/FrameworkLibrary.h"

const generator::LibraryDescription &describeLibrary() {
  static const generator::LibraryDescription library =
      generator::describeFrameworkDialect("memref", "MemRefDialect");
  return library;
}
