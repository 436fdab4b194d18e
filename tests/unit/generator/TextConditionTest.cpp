#include <gtest/gtest.h>

#include "generator/Definitions.h"
#include "generator/Generation.h"

// Tests in which cases an operation is printed in its own form, not in generic form.

using namespace generator;

/// Returns the condition in the generated code under which an operation is printed in its own form; empty if
/// it always is.
static std::string generateCondition(const std::function<void()> &define) {
  const LibraryDescription library = {.dialect = "test", .nameSpace = "test"};
  std::deque<DefinitionFile> files;
  files.push_back(defineFile("ops/X", define));
  Generation generation = generate(files, library);
  for (const Problem &problem : generation.problems)
    ADD_FAILURE() << problem.str();
  std::string text;
  for (const GeneratedFile &file : generation.files)
    text += file.text;
  size_t function = text.find("static bool hasTextForX(");
  if (function == std::string::npos)
    return "";
  size_t start = text.find("return ", function) + 7;
  return text.substr(start, text.find(';', start) - start);
}

TEST(TextCondition, FollowsFromTheForm) {
  auto x = []() -> OperationDefinition & { return op("X", "x"); };
  auto withNumbers = [=]() -> OperationDefinition & {
    return x().attribute("a", optional(I64Attr)).attribute("b", optional(I64Attr));
  };
  struct Case {
    std::function<void()> define;
    std::string condition;
  } cases[] = {
      {[=] { withNumbers().form("a `,` (`b` `=` b^)? attr-dict"); }, ""},
      // Everything that is present must be printed, and everything that the parser expects must be present.
      {[=] { withNumbers().form("(`by` a^ `,` b)? attr-dict"); },
       "(op.getBAttr() || !op.getAAttr()) && (op.getAAttr() || !op.getBAttr())"},
      {[=] { withNumbers().form("(`by` a^ attr-dict)?"); },
       "(op.getAAttr() || op->getDiscardableAttrs().empty()) && (op.getAAttr() || !op.getBAttr())"},
      {[=] { x().property("n", Int64Prop.withDefault("5")).form("attr-dict"); },
       "!(op.getProperties().n != int64_t(5))"},
      {[=] {
         withNumbers().property("n", Int64Prop.withDefault("5")).form("(`by` a^ prop-dict)? attr-dict");
       },
       "(op.getAAttr() || !op.getBAttr()) && (op.getAAttr() || !(op.getProperties().n != int64_t(5)))"},
      // The parser creates a block for each region in the text. The optional "else" may be empty, because the
      // text then omits it.
      {[=] { x().region("then").region("else").traits(SingleBlock).form("then (`else` else^)? attr-dict"); },
       "haveBlocks(op->getRegions().slice(0, 1))"},
      {[=] { x().operand("a", variadic(I32)).operand("b", variadic(I32)).form("operands attr-dict"); },
       "op->getNumOperands() % 2 == 0"},
      {[=] {
         x().operand("a", variadic(AnyType))
             .result("b", AnyType)
             .traits(SameOperandsAndResultType)
             .form("a attr-dict `:` type(a)");
       },
       "!op.getODSOperands(0).empty()"},
      {[=] {
         x().operand("a", variadic(AnyType))
             .result("b", AnyType)
             .result("c", AnyType)
             .traits(SameOperandsAndResultType)
             .form("a attr-dict `:` type(c)");
       },
       "op->getNumOperands() != 0"},
      // Each value must read back as the same value.
      {[=] { x().attribute("a", StringAttr).form("a attr-dict"); }, "isUntyped(op.getAAttr())"},
      {[=] {
         enumeration({"test::Colour", "a colour"}, 32).value("Red", 0);
         x().property("n", enumProperty({"test::Colour", "a colour"})).form("n attr-dict");
       },
       "hasKeyword(op.getN())"},
      {[=] { x().attribute("a", AnyAttr).form("a `:` `x` attr-dict"); },
       "hasTypeWithoutParentheses(op.getAAttr()) && showsItsType(op.getAAttr())"},
      {[=] {
         attribute("YAttr", "y").ownText();
         x().attribute("a", optional(dialectAttr("test::YAttr"))).form("a attr-dict");
       },
       "!isa<LocationAttr>(op.getAAttr()) && hasTypeWithoutParentheses(op.getAAttr())"},
  };
  for (const Case &test : cases)
    EXPECT_EQ(generateCondition(test.define), test.condition);
}
