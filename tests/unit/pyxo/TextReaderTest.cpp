#include <gtest/gtest.h>

#include "pyxo/interfaces/OpAsmOpInterface.h"
#include "pyxo/interfaces/TypedAttr.h"
#include "pyxo/ir/Builders.h"
#include "pyxo/ir/BuiltinTypes.h"
#include "pyxo/ir/ParametricStorage.h"
#include "pyxo/text/FieldParser.h"
#include "pyxo/text/OpAsmParser.h"
#include "pyxo/text/Parser.h"

// Tests how the text reader calls the functions of a dialect. Tests that only need text are in tests/cases.

namespace pyxo {
namespace {

struct BoxAttrStorage : ParametricStorage<BoxAttrStorage, AttributeStorage, Type, Attribute> {};

/// A typed attribute that contains another attribute.
class BoxAttr : public detail::StorageUserBase<BoxAttr, Attribute, BoxAttrStorage, detail::AttributeUniquer,
                                               TypedAttr::Trait> {
public:
  static constexpr dosk::StringRef name = "demo.box";
  using Base::Base;
  Type getType() const { return getImpl()->get<0>(); }
};

// The `parse` functions of custom forms. Some store in attributes what they have read.

/// Reads operands, a number, a string, a successor, a region and a dictionary, which are all optional.
dosk::ParseResult parseOptionalParts(OpAsmParser &parser, OperationState &state) {
  dosk::SmallVector<OpAsmParser::UnresolvedOperand> operands;
  IntegerAttr number;
  StringAttr text;
  Block *successor = nullptr;
  std::unique_ptr<Region> region;
  std::string parts;
  auto note = [&](const char *part, OptionalParseResult result) -> dosk::ParseResult {
    if (!result.has_value())
      return dosk::success();
    parts += part;
    return *result;
  };
  if (parser.parseOperandList(operands) || note("number ", parser.parseOptionalAttribute(number)) ||
      note("text ", parser.parseOptionalAttribute(text)) ||
      note("block ", parser.parseOptionalSuccessor(successor)) ||
      note("region ", parser.parseOptionalRegion(region)) ||
      parser.parseOptionalAttributeDictionary(state.attributes))
    return dosk::failure();
  if (region)
    state.addRegion(std::move(region));
  if (successor)
    state.addSuccessors(successor);
  if (!operands.empty())
    parts += "operands ";
  state.addAttribute("parts", StringAttr::get(parser.getContext(), parts));
  return parser.resolveOperands(operands, IntegerType::get(parser.getContext(), 32), state.operands);
}

/// Reads words, a dictionary and a region, which are all optional.
dosk::ParseResult parseWords(OpAsmParser &parser, OperationState &state) {
  std::string parts;
  if (dosk::StringRef word; succeeded(parser.parseOptionalKeyword(&word)))
    parts += word.str() + " ";
  if (std::string text; succeeded(parser.parseOptionalKeywordOrString(text)))
    parts += text + " ";
  std::unique_ptr<Region> region;
  if (parser.parseOptionalAttributeDictionary(state.attributes))
    return dosk::failure();
  parts += std::to_string(state.attributes.size());
  OptionalParseResult hasRegion = parser.parseOptionalRegion(region);
  if (hasRegion.has_value() && *hasRegion)
    return dosk::failure();
  if (region)
    state.addRegion(std::move(region));
  state.addAttribute("parts", StringAttr::get(parser.getContext(), parts));
  return dosk::success();
}

/// Reads `%a, %b {...}`. Inside of the region, the names of the operands mean the block arguments.
dosk::ParseResult parseShadowing(OpAsmParser &parser, OperationState &state) {
  dosk::SmallVector<OpAsmParser::UnresolvedOperand> operands;
  if (parser.parseOperandList(operands))
    return dosk::failure();
  dosk::SmallVector<OpAsmParser::Argument> arguments;
  for (const OpAsmParser::UnresolvedOperand &operand : operands)
    arguments.push_back({operand, IntegerType::get(parser.getContext(), 64)});
  return parser.parseRegion(*state.addRegion(), arguments, /*shadowing=*/true) ||
                 parser.resolveOperands(operands, IntegerType::get(parser.getContext(), 32), state.operands)
             ? dosk::failure()
             : dosk::success();
}

dosk::ParseResult parseOptionalDictionary(OpAsmParser &parser, OperationState &state) {
  DictionaryAttr dictionary;
  OptionalParseResult read = parser.parseOptionalAttribute(dictionary);
  if (dictionary)
    state.addAttribute("dictionary", dictionary);
  return read.has_value() ? *read : dosk::success();
}

dosk::ParseResult failSilently(OpAsmParser &, OperationState &) { return dosk::failure(); }

/// Returns success even if `parseInteger` reported an error, as a careless dialect might.
dosk::ParseResult parseStubbornly(OpAsmParser &parser, OperationState &) {
  int8_t number = 0;
  (void)parser.parseInteger(number);
  return dosk::success();
}

dosk::ParseResult parseFields(OpAsmParser &parser, OperationState &state) {
  auto numbers = FieldParser<dosk::ArrayRef<int16_t>>::parse(parser);
  if (failed(numbers) || parser.parseColon())
    return dosk::failure();
  auto texts = FieldParser<std::vector<std::string>>::parse(parser);
  auto missing = FieldParser<std::optional<int>>::parse(parser);
  if (failed(texts) || failed(missing) || missing->has_value())
    return dosk::failure();
  int64_t sum = 0;
  for (int16_t number : *numbers)
    sum += number;
  state.addAttribute("sum", parser.getBuilder().getI64IntegerAttr(sum));
  state.addAttribute("last", parser.getBuilder().getStringAttr(texts->back()));
  return dosk::success();
}

struct DemoAsDefaultDialect : OpAsmOpInterface::Defaults {
  static dosk::StringRef getDefaultDialect(Operation *) { return "demo"; }
};

/// Counts the calls of `parseAttribute`.
class DemoDialect : public Dialect {
public:
  static constexpr dosk::StringRef getDialectNamespace() { return "demo"; }
  explicit DemoDialect(PYXOContext *context) : Dialect("demo", context, TypeID::get<DemoDialect>()) {
    addAttributes<BoxAttr>();
  }

  Attribute parseAttribute(DialectAsmParser &parser, Type type) const override {
    ++reads;
    Type boxType = type ? type : Type(NoneType::get(getContext()));
    return KeywordSwitch<Attribute>(parser)
        .Case("box",
              [&] {
                Attribute content;
                return parser.parseLess() || parser.parseAttribute(content) || parser.parseGreater()
                           ? Attribute()
                           : BoxAttr::get(getContext(), boxType, content);
              })
        .Case("bare",
              [&] {
                Attribute content;
                return parser.parseAttribute(content) ? Attribute()
                                                      : BoxAttr::get(getContext(), boxType, content);
              })
        .Case("typed",
              [&] {
                return type ? BoxAttr::get(getContext(), type, Attribute())
                            : (parser.emitError(parser.getNameLocation(), "needs a type"), Attribute());
              })
        .Default([&](dosk::StringRef keyword) {
          parser.emitError(parser.getNameLocation(), "unknown attribute '") << keyword << "'";
          return Attribute();
        });
  }
  void printAttribute(Attribute, DialectAsmPrinter &) const override {}

  std::optional<ParseOpHook> getParseOperationHook(dosk::StringRef name) const override {
    if (name == "demo.parts")
      return ParseOpHook(&parseOptionalParts);
    if (name == "demo.words")
      return ParseOpHook(&parseWords);
    if (name == "demo.shadow")
      return ParseOpHook(&parseShadowing);
    if (name == "demo.dictionary")
      return ParseOpHook(&parseOptionalDictionary);
    if (name == "demo.silent")
      return ParseOpHook(&failSilently);
    if (name == "demo.stubborn")
      return ParseOpHook(&parseStubbornly);
    if (name == "demo.fields")
      return ParseOpHook(&parseFields);
    return std::nullopt;
  }

  void *getRegisteredInterfaceForOp(TypeID interfaceID, OperationName) override {
    static OpAsmOpInterface::FallbackModel<DemoAsDefaultDialect> model;
    return interfaceID == OpAsmOpInterface::getInterfaceID() ? &model : nullptr;
  }

  mutable unsigned reads = 0;
};

/// `parseKeyword(&word)` reads a word into the variable. Without the "&", the call would expect the word that
/// the variable contains, so such a call must not compile.
template <class Parser>
constexpr bool takesVariables = requires(Parser &parser, dosk::StringRef word) {
  parser.parseKeyword(word);
}
|| requires(Parser &parser, dosk::StringRef word) { parser.parseOptionalKeyword(word); };
static_assert(!takesVariables<AsmParser>);

class TextReaderTest : public testing::Test {
protected:
  TextReaderTest() { context.getOrLoadDialect<DemoDialect>(); }

  /// Parses a text and returns its top-level operations.
  std::vector<Operation *> parse(const std::string &text, const CompletionRequest *completion = nullptr) {
    errors.clear();
    module = parseSourceText(&context, "test", text, completion);
    std::vector<Operation *> operations;
    if (module)
      for (Operation &op : module->getRegion(0).front())
        operations.push_back(&op);
    return operations;
  }

  PYXOContext context;
  OwnedOperation module;
  std::string errors;
  ScopedDiagnosticHandler handler{context.getDiagEngine(), [this](Diagnostic &diagnostic) {
                                    errors += diagnostic.str() + "\n";
                                    return dosk::success();
                                  }};
};

TEST_F(TextReaderTest, OptionalPartsDontConsumeTheNextOperation) {
  struct {
    const char *text;
    const char *parts;
    size_t operations;
  } cases[] = {
      {"demo.parts", "", 1},
      {"demo.parts 5 \"x\" {}", "number text region ", 1},
      {"%v = \"t.v\"() : () -> i32 demo.parts %v, %v", "operands ", 2},
      // The optional parts end where the next operation begins.
      {"demo.parts \"t.op\"() : () -> ()", "", 2},
      {"demo.parts %a, %b:2 = \"t.op\"() : () -> (i32, i32, i32)", "", 2},
      {"demo.parts %a = \"t.op\"() : () -> i32", "", 2},
      {"demo.parts demo.parts", "", 2},
      // A dictionary must not be read as a region, and a location not as an attribute.
      {"demo.parts {a = 1}", "", 1},
      {"demo.parts {a, b}", "", 1},
      {"demo.parts {demo.parts}", "region ", 1},
      {"demo.parts {\"t.op\"() : () -> ()}", "region ", 1},
      {"demo.parts name_loc<\"here\">", "", 1},
      {"#here = unknown_loc demo.parts #here", "", 1},
  };
  for (const auto &test : cases) {
    std::vector<Operation *> operations = parse(test.text);
    ASSERT_EQ(operations.size(), test.operations) << errors << test.text;
    auto first = std::find_if(operations.begin(), operations.end(),
                              [](Operation *op) { return op->getName().getStringRef() == "demo.parts"; });
    EXPECT_EQ((*first)->getAttrOfType<StringAttr>("parts").str(), test.parts) << test.text;
  }
}

TEST_F(TextReaderTest, OptionalWordsDontConsumeTheNextOperation) {
  struct {
    const char *text;
    const char *parts;
    size_t operations;
    size_t regions;
  } cases[] = {
      {"demo.words a b", "a b 0", 1, 0},
      {"demo.words a demo.words", "a 0", 2, 0},
      {"demo.words demo.words", "0", 2, 0},
      {"demo.words \"t.op\"() : () -> ()", "0", 2, 0},
      {"demo.words unknown_loc", "0", 1, 0},
      {"demo.words resources {}", "0", 1, 0},
      {"demo.words {a.b}", "1", 1, 0},
      {"demo.words {demo.words}", "0", 1, 1},
      {"demo.words {demo.words = unit}", "1", 1, 0},
      {"demo.words {demo.words} {}", "1", 1, 1},
  };
  for (const auto &test : cases) {
    std::vector<Operation *> operations = parse(test.text);
    ASSERT_EQ(operations.size(), test.operations) << errors << test.text;
    EXPECT_EQ(operations[0]->getAttrOfType<StringAttr>("parts").str(), test.parts) << test.text;
    EXPECT_EQ(operations[0]->getNumRegions(), test.regions) << test.text;
  }
}

TEST_F(TextReaderTest, AnOptionalDictionaryIsRead) {
  std::vector<Operation *> operations = parse("demo.dictionary {a = 1} demo.dictionary");
  ASSERT_EQ(operations.size(), 2u) << errors;
  EXPECT_EQ(operations[0]->getAttr("dictionary"), parseAttribute(&context, "{a = 1}"));
  EXPECT_FALSE(operations[1]->getAttr("dictionary"));
}

TEST_F(TextReaderTest, UnregisteredOperationsMayHaveADefaultDialect) {
  std::vector<Operation *> operations = parse("demo.words { words word words {} }");
  ASSERT_EQ(operations.size(), 1u) << errors;
  Block &inner = operations[0]->getRegion(0).front();
  EXPECT_EQ(inner.back().getName().getStringRef(), "demo.words");
  EXPECT_EQ(inner.front().getAttrOfType<StringAttr>("parts").str(), "word 0");
}

TEST_F(TextReaderTest, BlockLabelsAreNotReadAsSuccessors) {
  std::vector<Operation *> operations =
      parse("\"t.op\"() ({ demo.parts ^a ^a: demo.parts ^b: demo.parts }) : () -> ()");
  ASSERT_EQ(operations.size(), 1u) << errors;
  Region &region = operations[0]->getRegion(0);
  ASSERT_EQ(region.size(), 3u);
  EXPECT_EQ(region.front().back().getNumSuccessors(), 1u);
  EXPECT_EQ((++region.begin())->back().getNumSuccessors(), 0u);
}

TEST_F(TextReaderTest, ShadowedNamesMeanTheArgumentsInside) {
  std::vector<Operation *> operations = parse(
      "%a = \"t.v\"() : () -> i32  %b = \"t.v\"() : () -> i32\n"
      "demo.shadow %a { \"t.use\"(%a, %b) : (i64, i32) -> () }  \"t.use\"(%a) : (i32) -> ()");
  ASSERT_EQ(operations.size(), 4u) << errors;
  Operation &use = operations[2]->getRegion(0).front().back();
  EXPECT_EQ(use.getOperand(0), Value(operations[2]->getRegion(0).getArgument(0)));
  // `%b` is not an argument of the region, so it means the outer value.
  EXPECT_EQ(use.getOperand(1), Value(operations[1]->getResult(0)));
  EXPECT_EQ(operations[3]->getOperand(0), Value(operations[0]->getResult(0)));
}

TEST_F(TextReaderTest, EveryFailureReportsAnError) {
  struct {
    const char *text;
    const char *error;
  } cases[] = {
      {"demo.silent", "invalid custom form of operation 'demo.silent'\n"},
      {"demo.stubborn 300", "integer value too large\n"},
      {"demo.other", "unknown operation 'demo.other'\n"},
      {"\"t.op\"() {a = #demo.1} : () -> ()", "invalid attribute\n"},
  };
  for (const auto &test : cases) {
    parse(test.text);
    EXPECT_FALSE(module) << test.text;
    EXPECT_EQ(errors, test.error) << test.text;
  }
}

TEST_F(TextReaderTest, FieldsAreReadByTheirTypes) {
  std::vector<Operation *> operations = parse("demo.fields 1, 2, -4 : \"a\", \"b\\n\"");
  ASSERT_EQ(operations.size(), 1u) << errors;
  EXPECT_EQ(operations[0]->getAttrOfType<IntegerAttr>("sum").getInt(), -1);
  EXPECT_EQ(operations[0]->getAttrOfType<StringAttr>("last").str(), "b\n");
  parse("demo.fields 1, 40000 : \"a\"");
  EXPECT_EQ(errors, "integer value too large\n");
}

TEST_F(TextReaderTest, AttributesReceiveTheTypeAfterThem) {
  struct {
    const char *attribute;
    const char *type;
  } cases[] = {
      {"#demo.box<1> : i32", "i32"},
      {"#demo.box<1>", "none"},
      {"#demo.bare unit : f32", "f32"},
      {"#demo.typed : f32", "f32"},
      {"#demo.box<#demo.box<2 : i8> : f16> : vector<1xi32>", "vector<1xi32>"},
  };
  for (const auto &test : cases) {
    Attribute attribute = parseAttribute(&context, test.attribute);
    ASSERT_TRUE(attribute) << errors << test.attribute;
    EXPECT_EQ(cast<BoxAttr>(attribute).getType(), parseType(&context, test.type)) << test.attribute;
  }
}

/// The parser reads ahead to find the type after an attribute. In nested attributes, this cost must not
/// multiply with each level.
TEST_F(TextReaderTest, ReadingAheadStaysCheapInNestedAttributes) {
  DemoDialect *dialect = context.getLoadedDialect<DemoDialect>();
  constexpr int depth = 60;
  struct {
    const char *begin;
    const char *end;
  } cases[] = {
      {"#demo.box<", "> : i32"},
      {"#demo.bare ", " : i32"},
      {"#demo.box<unit> : tensor<1xi32, ", ">"},
      {"#demo.bare unit : tensor<1xi32, ", ">"},
  };
  for (const auto &test : cases) {
    std::string text = "unit";
    for (int i = 0; i < depth; ++i)
      text = test.begin + text + test.end;
    dialect->reads = 0;
    EXPECT_TRUE(parseAttribute(&context, text)) << errors << text;
    EXPECT_LE(dialect->reads, unsigned(depth * depth)) << test.begin;
  }
}

TEST_F(TextReaderTest, CompletionOffersThePossibleWords) {
  std::string text = "\"t.op\"() {a = #demo.} : () -> ()";
  std::vector<std::string> offered;
  auto offer = [&](dosk::ArrayRef<dosk::StringRef> words) { offered.assign(words.begin(), words.end()); };
  CompletionRequest request{text.find('.', text.find('#')) + 1, offer};
  parse(text, &request);
  EXPECT_EQ(offered, (std::vector<std::string>{"box", "bare", "typed"}));
  EXPECT_EQ(errors, "unknown attribute ''\n");
}

}  // namespace
}  // namespace pyxo
