/*
 * Describes to the generator the library that the operations belong to: its dialect, namespace,
 * headers and interfaces, and how the registration function of each unit is named.
 */
#include "generator/Definitions.h"
#include "generator/interfaces/Definitions.h"

/// "TestOps.3" as "registerTestDialectOperations3".
static std::string getRegistrationName(const std::string &unit) {
  if (unit.starts_with("TestOps."))
    return "registerTestDialectOperations" + unit.substr(8);
  // Any other unit keeps its whole name: "Extra" would become "registerExtra".
  return "register" + unit;
}

const generator::LibraryDescription &describeLibrary() {
  // Built at the first call and kept until the program ends, so the returned reference stays
  // valid.
  static const generator::LibraryDescription library = {
      .dialect = "test",
      .nameSpace = "test",
      .exportMacro = "TEST_EXPORT",
      .exportHeader = "dialect/Export.h",
      .dialectClass = "TestDialect",
      .commonHeader = "ops/Operations.h",
      .sourceHeaders = {"dialect/TestDialect.h", "dialect/TestFormatUtils.h"},
      .defineInterfaces = defineInterfaces,
      .interfaceFolder = "dialect/interfaces/",
      .registrationName = getRegistrationName,
  };
  return library;
}
