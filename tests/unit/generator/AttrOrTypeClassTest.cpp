#include <gtest/gtest.h>

#include "generator/Definitions.h"
#include "generator/Generation.h"

// Tests the generated classes of attributes and types.

using namespace generator;

/// The verifier runs last, because it may rely on the conditions that the definition sets for the parameters.
TEST(AttrOrTypeClass, ChecksConditionsBeforeTheVerifier) {
  const LibraryDescription library = {.dialect = "test", .nameSpace = "test"};
  std::deque<DefinitionFile> files;
  files.push_back(defineFile("types/Sizes", [] {
    type("SizeType", "size")
        .parameter("size", "int")
        .predicate("size is negative", "size >= 0")
        .verifier()
        .ownText();
  }));
  Generation generation = generate(files, library);
  EXPECT_TRUE(generation.problems.empty());
  std::string text;
  for (const GeneratedFile &file : generation.files)
    text += file.text;
  size_t checks = text.find("verifyInvariantsImpl(emitError, size)");
  EXPECT_NE(text.find("return verify(emitError, size)", checks), std::string::npos);
}
