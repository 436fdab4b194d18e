#include "generator/Definitions.h"
#include "pyxo/dialects/FrameworkLibrary.h"

const generator::LibraryDescription &describeLibrary() {
  static const generator::LibraryDescription library =
      generator::describeFrameworkDialect("linalg", "LinalgDialect");
  return library;
}
