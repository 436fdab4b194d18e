#include <gtest/gtest.h>

#include "generator/Definitions.h"
#include "generator/Generation.h"

// Wrong definitions, and the problems that the generator reports for them.

using namespace generator;

/// The parts of a library description that the checks need.
static const LibraryDescription library = {
    .dialect = "test",
    .nameSpace = "test",
    .typeHeader = "types/Types.h",
};

static Problems findProblems(void (*define)()) {
  std::deque<DefinitionFile> files;
  files.push_back(defineFile("ops/Wrong", define));
  return generate(files, library).problems;
}

static OperationDefinition &x() { return op("X", "x"); }
static EnumerationDefinition &e(unsigned width) { return enumeration({"test::E", "an E"}, width); }

struct Refusal {
  void (*define)();
  /// The complete text of each expected problem, in order.
  std::vector<std::string> sentences;
};

static const Refusal refusals[] = {
    // Names.
    {[] { x().operand("a_b", I32).attribute("aB", I32Attr); },
     {R"(X: "aB" would give the accessor getAB a second time; choose another name)"}},
    {[] { x().attribute("a", I32Attr).attribute("a_attr", I32Attr); },
     {R"(X: "a_attr" would give the accessor getAAttr a second time; choose another name)"}},
    {[] { x(), op("X", "y"); }, {"the class test::X is defined a second time; choose another name"}},
    {[] { x(), op("Y", "x"); }, {"the operation x is defined a second time; choose another name"}},
    {[] { op("X", "test.x"); },
     {R"(X: the dialect's prefix comes by itself; leave "test." out of the name)"}},
    {[] { x().operand("two words", I32); },
     {R"(X: "two words" can't be a name; use letters, "_" and, behind them, digits)"}},
    {[] { op("X", "2.x"); }, {R"(X: "2_x" can't be a name; use letters, "_" and, behind them, digits)"}},
    {[] { attribute("Y", "y").parameter("a-b", "int").form("`a`"); },
     {R"(Y: "a-b" can't be a name; use letters, "_" and, behind them, digits)"}},
    {[] { op("X", ""); }, {R"(X: "" can't be a name; use letters, "_" and, behind them, digits)"}},
    {[] { op("union", "x"); }, {R"(union: "union" is a word of C++; choose another name)"}},
    {[] { op("Y", "y"), op("YAdaptor", "x"); },
     {"the class test::YAdaptor is defined a second time; choose another name"}},
    {[] { x().attribute("", I32Attr); }, {"X: an attribute needs a name; add one"}},
    {[] { x().operand("operation_name", I32); },
     {R"(X: "operation_name" would give the accessor getOperationName a second time; choose another name)"}},
    {[] { x().operand("default_dialect", I32).implements("OpAsmOpInterface", {"getDefaultDialect"}); },
     {R"(X: "default_dialect" would give the accessor getDefaultDialect a second time; choose another name)"}},
    {[] { op("Value", "x"); }, {R"(Value: the framework has a class "Value"; choose another name)"}},
    {[] {
       type("AType", "a").ownText();
       x().attribute("a", dialectAttr("test::AType"));
     },
     {"X: test::AType is a type, not an attribute; mend the constraint"}},
    {[] { x().operand("space", I32).form("space attr-dict"); },
     {R"(X: "space" has a meaning of its own in forms; choose another name)"}},
    {[] { x().operand("a", dialectType("test::AType")); },
     {"X: there is no class test::AType; define it, or name its header"}},
    {[] { x().after("Y"); }, {"X: there is no class Y that it could come after; mend the name"}},

    // Groups of operands, results, regions and successors.
    {[] { x().operand("a", optional(I32)).operand("b", variadic(I32)); },
     {R"(X: where "a" ends can't be told from the number of operands; add .traits(AttrSizedOperandSegments))"}},
    {[] { x().result("a", variadic(I32)).result("b", optional(I32)); },
     {R"(X: where "b" ends can't be told from the number of results; add .traits(AttrSizedResultSegments))"}},
    {[] { x().operand("a", I32).traits(AttrSizedOperandSegments); },
     {"X: AttrSizedOperandSegments is for groups of different lengths, and there are none; leave it out"}},
    {[] { x().operand("a", variadicOfVariadic(I32, "sizes")); },
     {R"(X: the sizes of "a" need an attribute "sizes" of the kind DenseI32ArrayAttr; add it)"}},
    {[] { x().result("a", variadicOfVariadic(I32, "sizes")); },
     {R"(X: only operands come in groups of groups; make "a" variadic(...))"}},
    {[] { x().regions("a").region("b"); },
     {"X: regions() takes in all regions that follow; make it the last region group"}},
    {[] { x().successors("a").successor("b"); },
     {"X: successors() takes in all successors that follow; make it the last successor group"}},

    // Constraints.
    {[] { x().property("a", optional(arrayOf(integerProperty("float")))); },
     {R"(X: the constraint of "a" can't work: it can't hold the type float, only int8_t, int16_t, int32_t, int64_t, uint8_t, uint16_t, uint32_t, uint64_t)"}},
    {[] { x().attribute("a", increasing(I32Attr)); },
     {R"(X: the constraint of "a" can't work: isIncreasing(attribute) takes dense arrays only)"}},

    // Traits, interfaces, effects and types.
    {[] { x().traits(IsTerminator, IsTerminator); }, {"X: lists IsTerminator twice; keep one"}},
    {[] { x().traits(hasParent({"Nobody"})); },
     {R"(X: a trait names "Nobody", which no operation has as its class; define it, or write it with its namespace and include() its header)"}},
    {[] { x().implements("Nothing"); }, {"X: there is no interface Nothing; define it, or mend the name"}},
    {[] { x().implements("OpAsmOpInterface", {"getName"}); },
     {"X: the interface OpAsmOpInterface has no method getName; mend the name"}},
    {[] { x().implements("RegionKindInterface"); },
     {"X: nothing answers getRegionKind of RegionKindInterface; add it to the methods, with its body or "
      "without"}},
    {[] { x().implements("OpAsmOpInterface").implements("OpAsmOpInterface"); },
     {"X: implements OpAsmOpInterface twice; put all its methods in one call"}},
    {[] {
       x().implements("CallOpInterface", {"getArgOperands", "getArgOperandsMutable"});
     },
     {"X: CallOpInterface builds on ArgAndResultAttrsOpInterface; implement that one before it"}},
    {[] { x().implements("InferTypeOpInterface", {"inferReturnTypes"}).traits(InferTypeOpAdaptor); },
     {"X: the trait that it lists declares inferReturnTypes; leave it out here"}},
    {[] { x().effect("Read").implements("MemoryEffectOpInterface", {"getEffects"}); },
     {"X: the effects that it states implement MemoryEffectOpInterface; leave that out"}},
    {[] { x().region("a").traits(HasOnlyGraphRegion); },
     {"X: a trait answers getRegionKind of an interface that is not there; implement it, too"}},
    {[] { x().effect("Look"); }, {R"(X: there is no effect "Look"; it is Read, Write, Allocate or Free)"}},
    {[] { x().attribute("a", StringAttr).effect("Read", "a"); },
     {R"(X: "a" is no operand, result or symbol that an effect could be on; mend the name)"}},
    {[] { function("X", "x").attribute("body", I32Attr); },
     {R"(X: "body" would give the accessor getBody a second time; choose another name)"}},
    {[] { x().effect("Read", "a"); },
     {R"(X: "a" is no operand, result or symbol that an effect could be on; mend the name)"}},
    {[] {
       x().operand("a", AnyType).sameShapes({"a", "b"});
     },
     {R"(X: "b" is no operand, result or attribute that could have a type; mend the name)"}},
    {[] {
       x().operand("a", variadic(AnyType)).result("b", AnyType).sameTypes({"a", "b"});
     },
     {R"(X: "a" may be several values or none, and has no one type; use a predicate())"}},
    {[] { x().operand("a", AnyType).typeFrom("b", "a", "b is a"); },
     {R"(X: "b" is no operand, result or attribute that could have a type; mend the name)"}},
    {[] { x().attribute("a", I32Attr).result("b", AnyType).typeFrom("b", "a", "b is a"); },
     {R"(X: "a" is handed out as a plain value, which has no type; leave it out)"}},
    {[] { x().operand("a", variadic(AnyType)).result("b", AnyType).typeFrom("b", "a", "b is a"); },
     {R"(X: "b" and "a" may differ in number; make both single, optional or variadic)"}},
    {[] { x().attribute("a", TypedAttr).result("b", AnyType).typeFrom("a", "b", "a is b"); },
     {R"(X: "a" has a type of its own, which can't follow from another; swap the names)"}},
    {[] {
       op("End", "end").operand("a", variadic(AnyType));
       x().region("a").traits(implicitTerminator("End")).form("a attr-dict");
     },
     {"End: is the implicit terminator of X; add .traits(IsTerminator)",
      "End: is the implicit terminator of X, but can't be built without arguments; add a builder(\"\", ...) "
      "that "
      "calls another one"}},
    {[] { x().operand("a", I32).builder("pyxo::Value b"); },
     {"X: there is a build(pyxo::Value) already; leave out the builder()"}},
    {[] { x().builder("Value b"); },
     {"X: a builder can't work: there is no type Value; write classes with their namespace, as in "
      "pyxo::Type"}},
    {[] { x().builder("int b = 5"); },
     {"X: the parameters of a builder can't have defaults; add a second builder"}},
    {[] { x().onlyOwnBuilders(); }, {"X: onlyOwnBuilders() leaves no way to build it; add a builder()"}},

    // The form of an operation.
    {[] { x().form("`(` attr-dict )"); },
     {"the form can't be read: there is no \"(\" for this \")\" before \")\""}},
    {[] { x().attribute("a", I32Attr).form("`%` a"); },
     {"the form can't be read: `%` is neither a keyword nor one of -> ... : , = < > ( ) [ ] { } ? + * / | "
      "before "
      "\"`%` a\""}},
    {[] { x().operand("a", I32).form("a type(a, a) attr-dict"); },
     {R"(the form can't be read: type(...) takes one name; mend what stands before " attr-dict")"}},
    {[] { x().operand("a", I32).form("a function-type(a) attr-dict"); },
     {R"(the form can't be read: function-type(...) takes two names; mend what stands before " attr-dict")"}},
    {[] { x().operand("a", I32).form("a ref(a) attr-dict"); },
     {"X: only the arguments of custom directives can be a ref(...); take it away"}},
    {[] { x().operand("a", I32).form("qualified(a) attr-dict"); },
     {R"(X: qualified(...) is for types and attributes, and "a" is neither; leave it out)"}},
    {[] { x().form("attr-dict attr-dict-with-keyword"); },
     {"X: the form writes the attribute dictionary twice; keep one"}},
    {[] { x().form("attr-dict").ownText(); }, {"X: has a form and ownText(); keep one of them"}},
    {[] { x().form("a attr-dict"); },
     {R"(X: the form names "a", which the definition does not; add it or mend the name)"}},
    {[] { x().result("a", I32).form("a attr-dict"); },
     {R"(X: results stand before the name of the operation; write type(a) or leave "a" out of the form)"}},
    {[] { x().region("a").form("a `:` type(a) attr-dict"); },
     {R"(X: the form asks for the type of "a", which is no operand or result; mend the name)"}},
    {[] { x().operand("a", I32).form("attr-dict"); },
     {R"(X: the form never writes the operand "a"; add it to the form)"}},
    {[] { x().region("a").form("attr-dict"); },
     {R"(X: the form never writes the region "a"; add it to the form)"}},
    {[] { x().operand("a", I32).form("a `,` a attr-dict"); },
     {"X: the form writes a twice; keep one, or make one a ref()"}},
    {[] { x().region("a").form("attr-dict `x` a regions"); },
     {"X: the form writes a twice; keep one, or make one a ref()"}},
    {[] { x().region("a").form("custom Parts(regions) attr-dict"); },
     {"X: custom Parts takes one group at a time; name each of them in the form"}},
    {[] { x().operand("a", I32).form("custom Parts(type(operands)) a attr-dict"); },
     {"X: custom Parts takes one group at a time; name each of them in the form"}},
    {[] { x().successor("a").form("attr-dict"); },
     {R"(X: the form never writes the successor "a"; add it to the form)"}},
    {[] { x().form("`x`"); }, {"X: the form has no place for attributes that others add; add attr-dict"}},
    {[] { x().property("a", Int64Prop).form("attr-dict"); },
     {R"(X: the form has no place for the property "a"; write it, or add prop-dict)"}},
    {[] { x().property("a", Int64Prop).ownPropertyText().form("a attr-dict"); },
     {"X: ownPropertyText() writes the property dictionary; add prop-dict to the form"}},
    {[] { x().operand("a", AnyType).form("a attr-dict"); },
     {R"(X: nothing tells the type of the operand "a"; add type(a) to the form, or say what it follows from)"}},
    {[] {
       x().operand("a", AnyType)
           .result("b", AnyType)
           .typeFrom("b", "a", "b is a")
           .form("a `:` type(operands) attr-dict");
     },
     {R"(X: nothing tells the type of the result "b"; add type(b) to the form, or say what it follows from)"}},
    {[] { x().result("a", variadic(I32)).form("attr-dict"); },
     {R"(X: nothing tells the type of the result "a"; add type(a) to the form, or say what it follows from)"}},
    {[] {
       x().operand("a", AnyType)
           .result("b", variadic(AnyType))
           .traits(SameOperandsAndResultType)
           .form("a attr-dict `:` type(a)");
     },
     {R"(X: nothing tells the type of the result "b"; add type(b) to the form, or say what it follows from)"}},
    {[] { x().attribute("a", UnitAttr).form("a^ attr-dict"); },
     {R"(X: a "^" in the form marks something outside "( ... )?"; take it away)"}},
    {[] { x().attribute("a", UnitAttr).form("(`a` a)? attr-dict"); },
     {R"(X: an optional part of the form has no anchor, so nobody knows when to write it; put "^" behind what it is about)"}},
    {[] { x().attribute("a", UnitAttr).attribute("b", UnitAttr).form("(`a` a^ b^)? attr-dict"); },
     {R"(X: an optional part of the form has two anchors; keep one "^")"}},
    {[] { x().operand("a", I32).form("(`a` a^)? attr-dict"); },
     {R"(X: the anchor "a" of an optional part of the form is always there; make it optional, or remove the `( ... )?` around it)"}},
    {[] { x().operand("a", optional(I32)).form("(operands^)? attr-dict"); },
     {"X: an optional part of the form begins with something that can't tell whether the part is there; put "
      "a keyword "
      "before it"}},
    {[] {
       x().attribute("a", UnitAttr).attribute("b", UnitAttr).form("clause-set(`a` a | `a` b) attr-dict");
     },
     {"X: two clauses in the form begin with `a`; change one"}},
    {[] { x().attribute("a", UnitAttr).form("clause-set(a | `b`) attr-dict"); },
     {"X: a clause in the form has no keyword to know it by; begin it with one"}},
    {[] { x().form("params attr-dict"); },
     {"X: only attributes and types have parameters to write; name the element instead"}},

    // Malformed forms, and forms whose text would be ambiguous.
    {[] { x().form("()? : (`x`) attr-dict"); },
     {"the form can't be read: a group has nothing to know it by before \")? : (`x`) attr-dict\""}},
    {[] { x().form("`x attr-dict"); },
     {"the form can't be read: the closing \"`\" is missing before \"`x attr-dict\""}},
    {[] {
       x().operand("a", variadic(I32))
           .operand("b", variadic(I32))
           .traits(AttrSizedOperandSegments)
           .form("operands attr-dict");
     },
     {"X: `operands` doesn't tell where a group ends; name each of them in the form"}},
    {[] { x().operand("a", optional(I32)).form("(`[` a^ `[`)? `]` attr-dict"); },
     {"X: an optional part of the form ends with `[`; close it there, too"}},

    // Attributes, types and enumerations.
    {[] { attribute("XAttr", "x").parameter("a", "int").parameter("a", "int").form("`<` a `>`"); },
     {R"(XAttr: "a" would give the accessor getA a second time; choose another name)"}},
    {[] { attribute("XAttr", "x").parameter("context", "int").form("`<` context `>`"); },
     {R"(XAttr: "context" would give the accessor getContext a second time; choose another name)"}},
    {[] { attribute("XAttr", "x").form("a"); },
     {R"(XAttr: the form names "a", which is no parameter; mend the name)"}},
    {[] { attribute("XAttr", "x").parameter("a", "int").form("`<` `>`"); },
     {R"(XAttr: the form never writes the parameter "a"; add it)"}},
    {[] { attribute("XAttr", "x").parameter("a", "int").form("`<` a `,` a `>`"); },
     {"XAttr: the form writes a twice; keep one, or make one a ref()"}},
    {[] { attribute("XAttr", "x").parameter("a", "int").form("a"); },
     {"XAttr: the form begins with a word or value, which the mnemonic would run into; add "
      "blankAfterMnemonic()"}},
    {[] { attribute("XAttr", "x").parameter("a", "int").form("`<` struct(`x`, a) `>`"); },
     {R"(the form can't be read: struct(...) takes names and directives; mend what stands before " `>`")"}},
    {[] { attribute("XAttr", "x").parameter("a", "int").form("`<` type(a) `>`"); },
     {"XAttr: only the forms of operations have type; name a parameter instead"}},
    {[] { attribute("XAttr", "x").parameter("a", "Type").ownText(); },
     {R"(XAttr: the parameter "a" can't work: there is no type Type; write classes with their namespace, as in pyxo::Type)"}},
    {[] { attribute("XAttr", "x").parameter("a", "dosk::ArrayRef<float>").form("`<` a `>`"); },
     {R"(XAttr: the parameter "a" can't work: no text is known for the C++ type dosk::ArrayRef<float>; give the parameter a parser and a printer)"}},
    {[] { attribute("XAttr", "x").selfType().form("type"); },
     {R"(XAttr: the type of an attribute follows its text by itself; take "type" out of the form)"}},
    {[] { type("XType", "x").implements("CallOpInterface"); },
     {"XType: CallOpInterface is an interface of operations; leave it out"}},
    {[] {
       attribute("XAttr", "x")
           .implements("MemRefLayoutAttrInterface", {"isIdentity", "getAffineMap", "verifyLayout"});
     },
     {"XAttr: nothing answers getStridesAndOffset of MemRefLayoutAttrInterface; add it to the methods, with "
      "its "
      "body or without"}},
    {[] { attribute("XAttr", "x").parameter("a", "test::AType").ownText(); },
     {"XAttr: there is no class test::AType; define it, or name its header"}},
    {[] { attribute("XAttr", "x").parameter("a", "int"); },
     {"XAttr: its parameters need a text; give it a form, or ownText()"}},
    {[] { attribute("XAttr", "x").parameter("a", "int", {.isOptional = true}).form("(`x` a)?"); },
     {"XAttr: an optional part of the form has no anchor, so nobody knows when to write it; put \"^\" behind "
      "what it "
      "is about"}},
    {[] {
       attribute("XAttr", "x")
           .parameter("a", "std::optional<int>")
           .parameter("b", "int")
           .form("`<` (`x` a^ b)? `>`");
     },
     {R"(XAttr: "b" is lost where the optional part around it is missing; write it outside)"}},
    {[] { e(8); }, {"test::E: has no cases; add one by value(...)"}},
    {[] { e(8).value("new", 1).value("A B", 2); },
     {R"(test::E: "new" is a word of C++; choose another name)",
      R"(test::E: "A B" can't be a name; use letters, "_" and, behind them, digits)"}},
    {[] { e(8).bits('x').value("A", 1, "a b"); },
     {R"(test::E: its keywords can't be separated by "x"; use ',' or '|')",
      "test::E: A has a keyword that is not one word; sets are written without quotes"}},
    {[] { e(12).value("A", 1); }, {"test::E: no number is 12 bits wide; make it 8, 16, 32 or 64"}},
    {[] { e(8).value("A", 256); }, {"test::E: A is too large for 8 bits; make the enumeration wider"}},
    {[] { e(8).value("A", 1).value("B", 1); },
     {"test::E: B has the number of another case; choose another one"}},
    {[] { e(8).value("A", 1).value("B", 2, "a"); },
     {"test::E: B has the keyword of another case; choose another one"}},
    {[] { e(8).bits(',').value("A", 3); }, {"test::E: A is not one bit; sets are made of single bits"}},
};

TEST(Refusals, SayWhatToDo) {
  for (const Refusal &refusal : refusals) {
    std::vector<std::string> found;
    for (const Problem &problem : findProblems(refusal.define)) {
      found.push_back(problem.text);
      EXPECT_TRUE(problem.location.file.ends_with("RefusalTest.cpp")) << problem.str();
    }
    EXPECT_EQ(found, refusal.sentences);
  }
}

TEST(Refusals, NameTheLineOfTheCall) {
  static unsigned start;
  Problems problems = findProblems([] {
    start = __LINE__;
    op("X", "x")
        .operand("input", AnyType)
        .effect("Look", "input")
        .form("input `:` type(input) output attr-dict-with-keyword");
  });
  ASSERT_EQ(problems.size(), 2u);
  EXPECT_EQ(problems[0].location.line, start + 3);
  EXPECT_EQ(problems[1].location.line, start + 4);
  EXPECT_TRUE(problems[0].str().find("RefusalTest.cpp:" + std::to_string(start + 3) + ": error: X: there") !=
              std::string::npos);
}

TEST(Refusals, LeaveSensibleDefinitionsAlone) {
  EXPECT_TRUE(findProblems([] {
                x().operand("a", optional(AnyType))
                    .result("b", AnyType)
                    .attribute("c", I32Attr)
                    .form("c (`a` a^ `:` type(a))? attr-dict `:` type(b)");
              }).empty());
}
