/*
 * Prints parsed programs and compares the text with the expected one, chiefly the names, aliases,
 * default dialects, regions and resources that operations and dialects request from the printer.
 * The `lab` dialect takes many of these requests from attributes of the printed operation, so one
 * text holds both the program and its requests. Tables of TextCase go through check() and
 * reprint(), which also require the output to survive a second reading and printing. The other
 * tests compare print() directly or feed its output back to the parser.
 */
#include "pyxo/text/Printer.h"

#include <gtest/gtest.h>

#include "dosk/APFloat.h"
#include "pyxo/bytecode/Bytecode.h"
#include "pyxo/dialects/func/FuncDialect.h"
#include "pyxo/interfaces/OpAsmOpInterface.h"
#include "pyxo/ir/Builders.h"
#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/ir/OpHandle.h"
#include "pyxo/ir/Traits.h"
#include "pyxo/ir/Verifier.h"
#include "pyxo/text/OpAsmDialectInterface.h"
#include "pyxo/text/OpAsmPrinter.h"
#include "pyxo/text/Parser.h"
#include "tests/unit/pyxo/SmallDialect.h"

namespace pyxo {
namespace {

using dosk::StringRef;

/// Reads the names of an operation's results, arguments and blocks from its attributes. "results",
/// "arguments" and "blocks" are arrays of strings, in which the unit attribute means no name. "dialect" is
/// the default dialect of the operation's regions.
struct NamesFromAttributes {
  // Entry N of the array names result N. The index isn't checked here or in the methods for
  // arguments and blocks, so an array must not be longer than what it names.
  static void getAsmResultNames(Operation *op, dosk::function_ref<void(Value, StringRef)> setName) {
    forEachName(op, "results", [&](unsigned index, StringRef name) { setName(op->getResult(index), name); });
  }
  static void getAsmBlockArgumentNames(Operation *op, Region &region,
                                       dosk::function_ref<void(Value, StringRef)> setName) {
    forEachName(op, "arguments",
                [&](unsigned index, StringRef name) { setName(region.getArgument(index), name); });
  }
  static void getAsmBlockNames(Operation *op, dosk::function_ref<void(Block *, StringRef)> setName) {
    forEachName(op, "blocks", [&](unsigned index, StringRef name) {
      setName(&*std::next(op->getRegion(0).begin(), index), name);
    });
  }
  // Without the attribute the answer is empty, and the default dialect of the surrounding region
  // stays in force.
  static StringRef getDefaultDialect(Operation *op) {
    StringAttr dialect = op->getAttrOfType<StringAttr>("dialect");
    return dialect ? dialect.getValue() : StringRef();
  }

private:
  static void forEachName(Operation *op, StringRef attribute,
                          dosk::function_ref<void(unsigned, StringRef)> callback) {
    // An operation without the attribute gives a null array, and the loop ends at once. An entry
    // that is no string is skipped, but "" is passed on: it requests a number of its own.
    ArrayAttr names = op->getAttrOfType<ArrayAttr>(attribute);
    for (unsigned index = 0; names && index < names.size(); ++index)
      if (StringAttr name = dyn_cast<StringAttr>(names[index]))
        // Passes a temporary string, so the printer must copy the name during the call.
        callback(index, std::string(name.getValue()));
  }
};

/// Requests the alias NAME for each string "NAME!", and the alias "pair" for the type `tuple<i1, i1>`.
class LabAliasesAndResources : public OpAsmDialectInterface {
public:
  using Handle = DialectResourceBlobHandle<Dialect>;

  explicit LabAliasesAndResources(Dialect *dialect) : OpAsmDialectInterface(dialect), blobs(dialect) {}

  AliasResult getAlias(Attribute attribute, dosk::raw_ostream &stream) const override {
    StringAttr text = dyn_cast<StringAttr>(attribute);
    if (!text || !text.getValue().ends_with("!"))
      return AliasResult::NoAlias;
    // Written without correction: "x y!" requests `x y`, and making it a valid, distinct alias is
    // left to the printer.
    stream << text.getValue().drop_back();
    return AliasResult::FinalAlias;
  }
  AliasResult getAlias(Type type, dosk::raw_ostream &stream) const override {
    TupleType tuple = dyn_cast<TupleType>(type);
    if (!tuple || tuple.size() != 2 || !tuple.getType(0).isInteger(1) || !tuple.getType(1).isInteger(1))
      return AliasResult::NoAlias;
    stream << "pair";
    return AliasResult::OverridableAlias;
  }

  // Creates the entry for a key without its data, which parseResource() stores later under the
  // same key.
  dosk::FailureOr<AsmDialectResourceHandle> declareResource(StringRef key) const override {
    return AsmDialectResourceHandle(blobs.insert(key));
  }
  std::string getResourceKey(const AsmDialectResourceHandle &handle) const override {
    return Handle(handle).getKey().str();
  }
  dosk::LogicalResult parseResource(AsmParsedResourceEntry &entry) const override {
    dosk::FailureOr<AsmResourceBlob> blob = entry.parseAsBlob();
    if (succeeded(blob))
      blobs.getBlobManager().update(entry.getKey(), std::move(*blob));
    return dosk::success(succeeded(blob));
  }
  // Writes the resources of the given handles, so one that no printed operation refers to is left
  // out. A handle without data has no blob and is skipped.
  void buildResources(Operation *, const dosk::SetVector<AsmDialectResourceHandle> &handles,
                      AsmResourceBuilder &builder) const override {
    for (const AsmDialectResourceHandle &handle : handles)
      if (const AsmResourceBlob *blob = Handle(handle).getBlob())
        builder.buildBlob(Handle(handle).getKey(), *blob);
  }

  mutable ResourceBlobManagerDialectInterfaceBase<Handle> blobs;
};

// Needs a class to carry the trait. Being isolated lets its region use names from outside again,
// on which the printing with shadowRegionArguments() depends.
struct ShadowingOp : SmallOp<ShadowingOp, OpTrait::IsIsolatedFromAbove> {
  using SmallOp::SmallOp;
  static StringRef getOperationName() { return "lab.shadowing"; }
};

/// A dialect with custom forms. Nearly all of its operations have no class.
class LabDialect : public Dialect {
public:
  static constexpr StringRef getDialectNamespace() { return "lab"; }

  explicit LabDialect(PYXOContext *context)
      : LabDialect(context, getDialectNamespace(), TypeID::get<LabDialect>()) {
    addOperations<ShadowingOp>();
  }
  // Also serves OfficeDialect. It does not add ShadowingOp, whose name belongs to `lab`, and each
  // dialect gets its own interface object and with it its own resources.
  LabDialect(PYXOContext *context, StringRef name, TypeID typeID) : Dialect(name, context, typeID) {
    allowUnregisteredOperations();
    addInterfaces<LabAliasesAndResources>();
  }

  // Makes NamesFromAttributes answer for operations of the dialect that have no class. The model
  // has no state, so one object can be shared.
  void *getRegisteredInterfaceForOp(TypeID interfaceID, OperationName) override {
    static OpAsmOpInterface::FallbackModel<NamesFromAttributes> model;
    return interfaceID == OpAsmOpInterface::getInterfaceID() ? &model : nullptr;
  }

  // Looks at the name without its dialect, so `office` shares these forms. An operation for which
  // the hook is empty is printed in the generic form, with its name in quotes.
  PrintOpHook getOperationPrinter(Operation *printed) const override {
    StringRef name = printed->getName().stripDialect();
    if (name == "word" || name == "dotted.word")
      return [](Operation *, OpAsmPrinter &) {};
    if (name == "bare_region")
      return [](Operation *op, OpAsmPrinter &printer) {
        printer << ' ';
        printer.printRegion(op->getRegion(0), /*entryArguments=*/false, /*terminators=*/false,
                            /*emptyBlock=*/false);
      };
    if (name == "shadowing")
      return [](Operation *op, OpAsmPrinter &printer) {
        printer << ' ' << op->getOperands() << ' ';
        // Must come before printRegion(): it gives the arguments the names of the operands. The
        // arguments can then be left out, since the same names stand in front of the region.
        printer.shadowRegionArguments(op->getRegion(0), op->getOperands());
        printer.printRegion(op->getRegion(0), /*entryArguments=*/false);
      };
    // Captures the interface of this dialect, so key "a" is looked up in `office` for
    // office.resource and in `lab` for lab.resource.
    if (name == "resource")
      return [text = getInterface<LabAliasesAndResources>()](Operation *op, OpAsmPrinter &printer) {
        auto *entry = text->blobs.getBlobManager().lookup(op->getAttrOfType<StringAttr>("key").getValue());
        printer << ' ';
        printer.printResourceHandle(LabAliasesAndResources::Handle(entry, text->getDialect()));
      };
    return {};
  }
};

// A second dialect with the same behaviour, to check that resources with equal keys are kept
// apart.
struct OfficeDialect : LabDialect {
  static constexpr StringRef getDialectNamespace() { return "office"; }
  explicit OfficeDialect(PYXOContext *context)
      : LabDialect(context, getDialectNamespace(), TypeID::get<OfficeDialect>()) {}
};

struct TextCase;

class PrinterTest : public testing::Test {
protected:
  PrinterTest() {
    context.allowUnregisteredDialects();
    context.getOrLoadDialect<LabDialect>();
    context.getOrLoadDialect<OfficeDialect>();
  }

  OwnedOperation parse(const std::string &text) {
    OwnedOperation module = parseSourceText(&context, "test", text);
    EXPECT_TRUE(module) << text;
    return module;
  }
  static std::string print(Operation *op, PrintOptions options = {}) {
    dosk::raw_buffer_ostream stream;
    printOperation(op, stream, options);
    return stream.str().str();
  }
  /// Parses and prints a text. Returns the printed text without the module around it.
  std::string reprint(const std::string &text) {
    OwnedOperation module = parse(text);
    std::string printed = print(module.get());
    // Needs the whole text, alias definitions included, so it comes before the cuts below.
    EXPECT_EQ(printed, print(parse(printed).get())) << "the text changes when it is read and printed again";
    // Aliases are defined before the module, so its header can stand further down. Just the header
    // and the last brace go; the body keeps its indentation.
    StringRef start = "builtin.module {\n";
    size_t body = printed.find(start);
    printed.erase(body, start.size());
    printed.erase(printed.rfind("}\n"));
    return printed;
  }

  void check(dosk::ArrayRef<TextCase> cases);

  PYXOContext context;
};

struct TextCase {
  const char *description;
  const char *text;
  const char *printed;
};

void PrinterTest::check(dosk::ArrayRef<TextCase> cases) {
  // drop_front() removes the line break with which each expected text begins.
  for (const TextCase &test : cases)
    EXPECT_EQ(reprint(test.text), StringRef(test.printed).drop_front()) << test.description;
}

// In the first case, [unit, "a", unit, "b"] describes five results: result 0 stays unnamed and is
// %0, "a" starts a group of results 1 and 2, and "b" takes 3 and also 4, for which there is no
// entry.
TEST_F(PrinterTest, UsesTheNamesThatOperationsRequest) {
  // The number added to a duplicate skips names in use: the second "x" finds x1 taken and becomes
  // %x2, and the second "x1" becomes %x1_1. Regions side by side can both use %x1, but not %x,
  // which the region around them takes, though further down.
  check({
      {"a named result takes in the unnamed ones after it",
       R"(%0:5 = "lab.op"() {results = [unit, "a", unit, "b"]} : () -> (i1, i1, i1, i1, i1)
          "lab.use"(%0#0, %0#1, %0#2, %0#3, %0#4) : (i1, i1, i1, i1, i1) -> ())",
       R"(
  %0, %a:2, %b:2 = "lab.op"() {results = [unit, "a", unit, "b"]} : () -> (i1, i1, i1, i1, i1)
  "lab.use"(%0, %a#0, %a#1, %b#0, %b#1) : (i1, i1, i1, i1, i1) -> ()
)"},
      {"an empty name asks for a number of its own",
       R"(%0:4 = "lab.op"() {results = ["a", "", unit, ""]} : () -> (i1, i1, i1, i1)
          "lab.use"(%0#2, %0#3) : (i1, i1) -> ())",
       R"(
  %a, %0:2, %1 = "lab.op"() {results = ["a", "", unit, ""]} : () -> (i1, i1, i1, i1)
  "lab.use"(%0#1, %1) : (i1, i1) -> ()
)"},
      {"invalid names are corrected, and duplicate names get a free number",
       R"(%0:7 = "lab.op"() {results = ["a b", "0", "x", "x1", "x", "x1", "a.b$"]}
                 : () -> (i1, i1, i1, i1, i1, i1, i1))",
       R"(
  %a_b, %_0, %x, %x1, %x2, %x1_1, %a.b$ = "lab.op"() {results = ["a b", "0", "x", "x1", "x", "x1", "a.b$"]} : () -> (i1, i1, i1, i1, i1, i1, i1)
)"},
      {"outer names go before inner ones, and regions side by side share theirs",
       R"("lab.op"() ({
            %0 = "lab.op"() {results = ["x"]} : () -> i1
          }, {
            %0 = "lab.op"() {results = ["x"]} : () -> i1
          }) : () -> ()
          %0 = "lab.op"() {results = ["x"]} : () -> i1)",
       R"(
  "lab.op"() ({
    %x1 = "lab.op"() {results = ["x"]} : () -> i1
  }, {
    %x1 = "lab.op"() {results = ["x"]} : () -> i1
  }) : () -> ()
  %x = "lab.op"() {results = ["x"]} : () -> i1
)"},
      {"names outside of an isolated operation can be used again inside",
       R"(%0:2 = "lab.op"() {results = ["", "x"]} : () -> (i1, i1)
          builtin.module {
            %0:2 = "lab.op"() {results = ["", "x"]} : () -> (i1, i1)
          }
          %1 = "lab.op"() : () -> i1)",
       R"(
  %0, %x = "lab.op"() {results = ["", "x"]} : () -> (i1, i1)
  builtin.module {
    %0, %x = "lab.op"() {results = ["", "x"]} : () -> (i1, i1)
  }
  %1 = "lab.op"() : () -> i1
)"},
      {"arguments and blocks have names, too; names of blocks are unique in each region",
       R"("lab.op"() ({
          ^0(%0: i1, %1: i2):
            "lab.op"() ({
            ^0(%2: i1):
              "lab.use"(%0, %1, %2) [^0] : (i1, i2, i1) -> ()
            }) {arguments = ["x"], blocks = ["entry"]} : () -> ()
          ^1:
            "lab.use"() [^0, ^1] : () -> ()
          }) {arguments = [unit, "x"], blocks = ["entry"]} : () -> ())",
       R"(
  "lab.op"() ({
  ^entry(%0: i1, %x: i2):
    "lab.op"() ({
    ^entry(%x1: i1):
      "lab.use"(%0, %x, %x1) [^entry] : (i1, i2, i1) -> ()
    }) {arguments = ["x"], blocks = ["entry"]} : () -> ()
  ^1:
    "lab.use"() [^entry, ^1] : () -> ()
  }) {arguments = [unit, "x"], blocks = ["entry"]} : () -> ()
)"},
  });
}

// "x.y!" and "x y!" both become x_y, so the second gets a number: #x_y1. "x" lacks the exclamation
// mark and stays a plain string.
TEST_F(PrinterTest, DefinesAliasesBeforeTheirUse) {
  // In the second case, the outer tuple also has two elements, but they aren't i1, so it gets no
  // alias. #code is used just within its tensor type and must still be defined.
  check({
      {"aliases are valid and distinct, whatever the dialect requests",
       R"("lab.op"() {a = ["x!", "x.y!", "x y!", "0!", "%x!", "x"]} : () -> ())",
       R"(
#x = "x!"
#x_y = "x.y!"
#x_y1 = "x y!"
#_0 = "0!"
#_x = "%x!"
  "lab.op"() {a = [#x, #x_y, #x_y1, #_0, #_x, "x"]} : () -> ()
)"},
      {"each alias is defined before its use, also in other definitions",
       R"("lab.op"() : () -> (tuple<tensor<4xi1, "code!">, tuple<i1, i1>>, tuple<i1, i1>))",
       R"(
#code = "code!"
!pair = tuple<i1, i1>
  %0:2 = "lab.op"() : () -> (tuple<tensor<4xi1, #code>, !pair>, !pair)
)"},
  });
}

TEST_F(PrinterTest, LeavesOutTheDefaultDialect) {
  OwnedOperation module = parse(R"(
    "lab.op"() ({
      "lab.word"() : () -> ()
      "lab.dotted.word"() : () -> ()
      "other.word"() : () -> ()
      "lab.op"() ({
        "lab.word"() : () -> ()
      }) : () -> ()
    }) {dialect = "lab"} : () -> ()
    "lab.word"() : () -> ())");
  // `dotted.word` without its dialect would read as operation `word` of a dialect `dotted`, so the
  // prefix stays. The inner lab.op sets no default, and its region still follows the outer one.
  EXPECT_EQ(print(module.get()), R"(builtin.module {
  "lab.op"() ({
    word
    lab.dotted.word
    "other.word"() : () -> ()
    "lab.op"() ({
      word
    }) : () -> ()
  }) {dialect = "lab"} : () -> ()
  lab.word
}
)");
}

TEST_F(PrinterTest, PrintsRegionsWithTheOptionsOfTheirOperations) {
  // In lab.shadowing, the arguments %1 and %2 take the operand names %0 and %x. The result that
  // requests x therefore becomes %x1, and the unnamed one gets %1, the next free number.
  OwnedOperation module = parse(R"(
    %0:2 = "lab.op"() {results = ["", "x"]} : () -> (i1, i1)
    "lab.shadowing"(%0#0, %0#1) ({
    ^0(%1: i1, %2: i1):
      %3 = "lab.op"(%1, %2) {results = ["x"]} : (i1, i1) -> i1
      %4 = "lab.op"() : () -> i1
    }) : (i1, i1) -> ()
    "lab.bare_region"() ({
    ^0:
    }) : () -> ()
    "lab.bare_region"() ({
    ^0(%1: i1):
      "lab.last"(%1) : (i1) -> ()
    }) : () -> ())");
  // Terminators are omitted here, but "lab.last" is not known to be a terminator. It must be printed, or it
  // would be lost.
  EXPECT_EQ(print(module.get()), R"(builtin.module {
  %0, %x = "lab.op"() {results = ["", "x"]} : () -> (i1, i1)
  lab.shadowing %0, %x {
    %x1 = "lab.op"(%0, %x) {results = ["x"]} : (i1, i1) -> i1
    %1 = "lab.op"() : () -> i1
  }
  lab.bare_region {}
  lab.bare_region {
    "lab.last"(%1) : (i1) -> ()
  }
}
)");
}

/// The same program nests a little deeper in one form than in another. If one form can be parsed, all forms
/// must be.
TEST_F(PrinterTest, ParsesItsOwnOutputAtTheNestingLimit) {
  // A text is `before`, then `opening` once per level, `innermost`, `closing` once per level, and
  // `after`: two levels of the third entry give a = [[1]].
  struct {
    const char *before, *opening, *innermost, *closing, *after;
  } texts[] = {
      {"", "\"some.op\"() ({ ", "\"some.op\"() : () -> ()", " }) : () -> ()", ""},
      {"", "builtin.module { ", "\"some.op\"() {a = [1]} : () -> ()", " }", ""},
      {"\"some.op\"() {a = ", "[", "1", "]", "} : () -> ()"},
      {"func.func private @f(i32 {lab.a = ", "[", "1", "]", "})"},
      {"func.func private @f(", "tuple<", "i32", ">", ")"},
      {"\"some.op\"() : () -> () ", "name_loc<\"a\", ", "unknown_loc", ">", ""},
  };
  context.getOrLoadDialect<func::FuncDialect>();
  // Swallows the errors of texts that nest too deeply, which the search below provokes on purpose.
  context.getDiagEngine().registerHandler([](Diagnostic &) { return dosk::success(); });
  for (const auto &text : texts) {
    auto read = [&](unsigned levels) {
      std::string opening, closing;
      for (; levels != 0; --levels) {
        opening += text.opening;
        closing += text.closing;
      }
      OwnedOperation program =
          parseSourceText(&context, "test", text.before + opening + text.innermost + closing + text.after);
      // Null stands for a text that can't be parsed or doesn't verify. The move is needed because
      // the operation is returned through a conditional expression.
      return program && succeeded(verify(program.get())) ? std::move(program) : nullptr;
    };
    // Climbs from 200 to the deepest nesting that can still be read. The loop doesn't try level
    // 200 itself, so `deepest` can be null; reaching 1000 would mean that no limit was found.
    unsigned levels = 200;
    while (levels < 1000 && read(levels + 1))
      ++levels;
    OwnedOperation deepest = read(levels);
    ASSERT_TRUE(deepest && levels < 1000) << text.opening;
    // The generic form and the locations can add nesting of their own around the same program.
    for (bool isGeneric : {false, true})
      for (bool hasLocations : {false, true})
        EXPECT_TRUE(parseSourceText(&context, "test", print(deepest.get(), {isGeneric, hasLocations})))
            << text.opening;
    dosk::raw_buffer_ostream bytecode;
    EXPECT_TRUE(succeeded(writeBytecode(deepest.get(), bytecode))) << text.opening;
  }
}

TEST_F(PrinterTest, WritesOnlyTheResourcesOfPrintedHandles) {
  OwnedOperation module = parse(R"(
    "lab.resource"() {key = "b b"} : () -> ()
    "lab.resource"() {key = "a"} : () -> ()
    "lab.resource"() {key = "b b"} : () -> ()
    "office.resource"() {key = "a"} : () -> ()
    resources {office = {a = [1, "AQ=="]},
               lab = {a = [1, ""], "b b" = [16, "AAEC/w=="], unused = [1, "AA=="]}})");
  // Resources follow the first use of their handles, not the order in the source: lab before
  // office, and "b b" before a. "b b" is used twice but written once, and `unused` is missing. The
  // empty data of a in `lab` still counts as a blob and is written.
  EXPECT_EQ(print(module.get()), R"(builtin.module {
  lab.resource "b b"
  lab.resource a
  lab.resource "b b"
  office.resource a
}
resources {lab = {"b b" = [16, "AAEC/w=="], a = [1, ""]}, office = {a = [1, "AQ=="]}}
)");
}

TEST_F(PrinterTest, AsksInvalidOperationsForNoNames) {
  // The operation names an argument and a block that don't exist.
  OwnedOperation module = parse(R"(
    "lab.word"() ({}) {arguments = ["a"], blocks = ["b"]} : () -> ()
    "builtin.module"() : () -> ())");
  // The builtin.module without a region is invalid, and with it the program around it. The printer
  // then uses the generic form and requests no names; the calls would look up argument 0 and block
  // 0, which don't exist.
  EXPECT_EQ(print(module.get()), R"("builtin.module"() ({
  "lab.word"() ({}) {arguments = ["a"], blocks = ["b"]} : () -> ()
  "builtin.module"() : () -> ()
}) : () -> ()
)");
}

TEST_F(PrinterTest, PrintsNullOperands) {
  OwnedOperation module = parse(R"(
    %0 = "lab.op"() : () -> i1
    "lab.word"(%0) : (i1) -> ())");
  Operation *word = &module->getRegion(0).front().back();
  // Makes the operation invalid, so it is printed in the generic form. The custom form of lab.word
  // would hide the operand.
  word->setOperand(0, Value());
  EXPECT_EQ(print(word), "\"lab.word\"(<<null value>>) : (<<null>>) -> ()\n");
}

}  // namespace
}  // namespace pyxo
