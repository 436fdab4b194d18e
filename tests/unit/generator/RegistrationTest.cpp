/*
 * Checks that the registration functions in the generated ops/Operations.cpp call the operations
 * in the right order and are split as asked. The test builds a small library description and three
 * definition files, runs the generator, and reduces the generated text to one line per function to
 * compare the calls.
 */
#include <gtest/gtest.h>

#include <sstream>

#include "generator/Definitions.h"
#include "generator/Generation.h"

// Tests the generated functions that register operations.

using namespace generator;

/// Lists the functions in the generated ops/Operations.cpp with the functions that they call, such as
/// "registerAll: registerAll0 registerAll1".
static std::vector<std::string> findCalls(const Generation &generation) {
  std::vector<std::string> functions;
  for (const GeneratedFile &file : generation.files) {
    // Other files give an empty stream, so the loop below reads nothing from them.
    std::istringstream text(file.name == "ops/Operations.cpp" ? file.text : "");
    // A function header starts a new entry and must come before the first indented line, which is
    // added to the last entry. One of its two leading blanks stays as the separator: "
    // registerAll0();" adds " registerAll0".
    for (std::string line; std::getline(text, line);) {
      if (line.starts_with("void ") && line.ends_with("{"))
        functions.push_back(line.substr(5, line.find('(') - 5) + ":");
      else if (line.starts_with("  "))
        functions.back() += line.substr(1, line.find('(') - 1);
    }
  }
  return functions;
}

TEST(Registration, OrdersOperationsByClassNameAcrossFiles) {
  const LibraryDescription library = {
      .dialect = "test",
      .nameSpace = "test",
      .commonHeader = "ops/Operations.h",
      .registrars = {{"registerForms", "ops/forms"}, {"registerAll", "ops", 3}},
  };
  std::deque<DefinitionFile> files;
  files.push_back(defineFile("ops/Calls", [] {
    op("D", "a");
    op("Y", "b").after("B");
    op("B", "c");
  }));
  files.push_back(defineFile("ops/forms/Attributes", [] { op("AA", "d"); }));
  files.push_back(defineFile("ops/Buffers", [] {
    op("C", "e");
    op("X", "f").after("B");
    op("Ba", "g");
    op("A", "h");
  }));
  Generation generation = generate(files, library);
  EXPECT_TRUE(generation.problems.empty());
  // By name the order is A B Ba C D X Y. X and Y must follow B, so they move up directly behind
  // it: A B X Y Ba C D. Three functions share these seven as 3, 2 and 2. AA lies in ops/forms and
  // appears just in registerForms.
  EXPECT_EQ(findCalls(generation), (std::vector<std::string>{
                                       "registerForms: detail::registerAA",
                                       "registerAll0: detail::registerA detail::registerB detail::registerX",
                                       "registerAll1: detail::registerY detail::registerBa",
                                       "registerAll2: detail::registerC detail::registerD",
                                       "registerAll: registerAll0 registerAll1 registerAll2",
                                   }));
}
