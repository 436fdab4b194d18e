#include <gtest/gtest.h>

#include "generator/Definitions.h"
#include "generator/Generation.h"

// Tests in which cases an operation is printed in its own form, not in generic form.

using namespace generator;

/// The parser creates a block for each region in the text. So if "then" has no block, the operation must be
/// printed in generic form. The optional "else" may be empty, because the text then omits it.
TEST(TextCondition, LetsRegionsInOptionalPartsBeEmpty) {
  const LibraryDescription library = {.dialect = "test", .nameSpace = "test"};
  std::deque<DefinitionFile> files;
  files.push_back(defineFile("ops/If", [] {
    op("IfOp", "if").region("then").region("else").traits(SingleBlock).form("then (`else` else^)? attr-dict");
  }));
  Generation generation = generate(files, library);
  EXPECT_TRUE(generation.problems.empty());
  std::string text;
  for (const GeneratedFile &file : generation.files)
    text += file.text;
  EXPECT_NE(text.find("return haveBlocks(op->getRegions().slice(0, 1));"), std::string::npos);
}
