/*
 * Feeds small wrong definitions to the generator and compares the problems it returns with the
 * expected texts. A table pairs functions that make definitions with the sentences expected for
 * them, and one test runs through it. The other tests cover what the table can't express: problems
 * in interfaces, exact source lines, the #line directives in the generated text, clashes between
 * two definitions, and a correct definition that must pass without a problem. The definitions are
 * made by calls inside functions without parameters or results, which reach the generator through
 * defineFile(). Several tests compare line numbers, so the layout of their lambdas is part of the
 * test.
 */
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

// Runs the generator on one function's definitions and keeps only the problems. Each call starts
// with an empty list of files, so the many cases that define X don't clash with each other; two
// operations X in one run would be a problem of their own. The parameter is a plain function
// pointer, to which a lambda converts only if it captures nothing.
static Problems findProblems(void (*define)()) {
  std::deque<DefinitionFile> files;
  files.push_back(defineFile("ops/Wrong", define));
  // The problems are taken out of the temporary result, and the generated text is dropped with it.
  // A test that needs the text must call generate() itself.
  return generate(files, library).problems;
}

// Starts the operation that most cases use. It returns a reference, so the calls chained to it
// change the definition itself and not a copy. The sentences begin with the class name "X", not
// with the operation's name "x". The call of op() stands on this line, so a test that checks the
// line of op() must call op() directly.
static OperationDefinition &x() { return op("X", "x"); }
// Starts an enumeration, whose problems begin with the full name "test::E". The width is passed on
// unchecked, so that a case can ask for 12 bits and be refused. It also limits the numbers: with 8
// bits the largest is 255, so 256 is refused. After bits(), a number must be a single bit as well:
// 3 is 1 + 2 and is refused, although it fits.
static EnumerationDefinition &e(unsigned width) { return enumeration({"test::E", "an E"}, width); }

// One case of the table. The definitions must cause exactly the listed problems and no others, so
// a new case has to be correct in all respects but the one it is about.
struct Refusal {
  // Only a lambda without captures converts to this pointer, so a case builds everything it needs
  // inside its own body or from names at file scope.
  void (*define)();
  /// The complete text of each expected problem, in order.
  std::vector<std::string> sentences;
};

// Adjacent string literals are joined into one sentence, even a raw one and an ordinary one, while
// a comma between them starts a second expected problem. A comma too many or too few therefore
// changes the number of problems that a case expects. The cases about accessors rest on how names
// are converted: "a_b" and "aB" both give getAB, and the attribute "a" already has getAAttr, which
// "a_attr" would need again.
static const Refusal refusals[] = {
    // Names.
    {[] { x().operand("a_b", I32).attribute("aB", I32Attr); },
     {R"(X: the accessor getAB for "aB" already exists; choose another name)"}},
    {[] { x().attribute("a", I32Attr).attribute("a_attr", I32Attr); },
     {R"(X: the accessor getAAttr for "a_attr" already exists; choose another name)"}},
    {[] { op("X", "test.x"); },
     {R"(X: the dialect's prefix is added automatically; remove "test." from the name)"}},
    {[] { x().operand("two words", I32); },
     {R"(X: "two words" is not a valid name; use letters, digits and "_", but no digit at the beginning)"}},
    {[] { op("X", "2.x"); },
     {R"(X: "2_x" is not a valid name; use letters, digits and "_", but no digit at the beginning)"}},
    {[] { attribute("Y", "y").parameter("a-b", "int").form("`a`"); },
     {R"(Y: "a-b" is not a valid name; use letters, digits and "_", but no digit at the beginning)"}},
    {[] { op("X", ""); },
     {R"(X: "" is not a valid name; use letters, digits and "_", but no digit at the beginning)"}},
    {[] { op("union", "x"); }, {R"(union: "union" is a C++ keyword; choose another name)"}},
    {[] { op("y", "X"); },
     {R"(y: "y" should be the name in C++, which begins with a capital letter; correct it)"}},
    {[] { x().attribute("", I32Attr); }, {"X: an attribute has no name; add one"}},
    {[] { x().successor("").successors(""); },
     {"X: a successor has no name; add one", "X: a successor has no name; add one"}},
    {[] { x().operand("operation_name", I32); },
     {R"(X: the accessor getOperationName for "operation_name" already exists; choose another name)"}},
    {[] { x().operand("default_dialect", I32).implements("OpAsmOpInterface", {"getDefaultDialect"}); },
     {R"(X: the accessor getDefaultDialect for "default_dialect" already exists; choose another name)"}},
    {[] { op("Value", "x"); }, {R"(Value: the framework has a class "Value"; choose another name)"}},
    {[] {
       // The type is really defined here, so the refusal is about its kind: a type stands where an
       // attribute is needed. Without this line the class would be unknown, which is a different
       // problem with its own case below.
       type("AType", "a").ownText();
       x().attribute("a", dialectAttr("test::AType"));
     },
     {"X: test::AType is a type, not an attribute; correct the constraint"}},
    {[] { x().operand("space", I32).form("space attr-dict"); },
     {R"(X: "space" has a special meaning in forms; choose another name)"}},
    {[] { x().operand("a", dialectType("test::AType")); },
     {"X: no definition creates the class test::AType; add one or, if the class is written by hand, name its "
      "header"}},
    {[] { x().operand("a", dialectType("AType")); },
     {"X: a constraint can't be used: the type AType has no namespace; write it as in pyxo::Type"}},
    {[] {
       // The enumeration creates test::Colour, but an attribute constraint needs the class
       // test::ColourAttr. The third member names the header that belongs to the file in
       // findProblems(), "ops/Wrong".
       const EnumerationName colour = {"test::Colour", "a colour", "ops/Wrong.h"};
       // One case is enough to avoid the separate problem of an enumeration without cases, which
       // would be a second sentence.
       enumeration(colour, 32).value("Red", 0);
       x().attribute("a", enumAttr(colour));
     },
     {"X: no definition creates the class test::ColourAttr; add one or, if the attribute is an integer, add "
      ".integerAttribute() to the enumeration"}},
    {[] { x().after("Y"); }, {"X: after() names Y, which is no class of this library; correct the name"}},

    // Groups of operands, results, regions and successors.
    {[] { x().operand("a", optional(I32)).operand("b", variadic(I32)); },
     {R"(X: the number of operands doesn't show how many of them belong to "a"; add .traits(AttrSizedOperandSegments), and a predicate() if the text can only have groups of equal length; )"
      "existing IR in the generic form then needs operandSegmentSizes"}},
    {[] { x().result("a", variadic(I32)).result("b", optional(I32)); },
     {R"(X: the number of results doesn't show how many of them belong to "b"; add .traits(AttrSizedResultSegments), and a predicate() if the text can only have groups of equal length; )"
      "existing IR in the generic form then needs resultSegmentSizes"}},
    {[] { x().operand("a", variadic(I32)).operand("b", variadic(I32)).form("a `,` b attr-dict"); },
     {R"(X: the number of operands doesn't show how many of them belong to "a"; add .traits(AttrSizedOperandSegments), and a predicate() if the text can only have groups of equal length; )"
      "existing IR in the generic form then needs operandSegmentSizes"}},
    {[] { x().operand("a", I32).traits(AttrSizedOperandSegments); },
     {"X: AttrSizedOperandSegments needs an optional or variadic group, and there is none; remove the "
      "trait"}},
    {[] { x().operand("a", variadicOfVariadic(I32, "sizes")); },
     {R"(X: "a" needs an attribute for its sizes; add .attribute("sizes", DenseI32ArrayAttr))"}},
    {[] { x().result("a", variadicOfVariadic(I32, "sizes")); },
     {R"(X: "a" is a result, and only operands can be variadicOfVariadic(...); use variadic(...))"}},
    {[] { x().regions("a").region("b"); },
     {"X: regions() contains all remaining regions; make it the last region group"}},
    {[] { x().successors("a").successor("b"); },
     {"X: successors() contains all remaining successors; make it the last successor group"}},

    // Constraints.
    {[] { x().property("a", optional(arrayOf(integerProperty("float")))); },
     {R"(X: the constraint of "a" can't be used: the type float is not one of int8_t, int16_t, int32_t, int64_t, uint8_t, uint16_t, uint32_t, uint64_t)"}},
    {[] { x().property("a", optional(structProperty("test::S", "S.h"))); },
     {R"(X: the constraint of "a" can't be used: test::S is written by hand, so it can't be optional or in a list; write a class that contains the list or std::optional)"}},
    {[] { x().property("a", optional(optional(Int64Prop))); },
     {R"(X: the constraint of "a" can't be used: its text "none" would have two meanings; use delimitedOptional())"}},
    {[] {
       // A case without a keyword of its own gets one from its name, here "none". An optional
       // property prints the same word when it is absent, so the parser couldn't tell the two
       // apart.
       e(8).value("None", 0);
       const PropertyConstraint anE = enumProperty({"test::E"});
       // Only "a" may be refused. The others are the counterparts that must stay without a
       // problem: "b" has delimiters around its value, the values of "c" are in a list, and "d" is
       // never absent. All four are in the form, because a property missing there would be
       // reported, too.
       x().property("a", optional(anE))
           .property("b", delimitedOptional(anE))
           .property("c", optional(arrayOf(anE)))
           .property("d", anE)
           .form("a b c d attr-dict");
     },
     {R"(X: "none" is a case of test::E, but also the text for an absent "a"; use delimitedOptional(), or change the keyword)"}},
    {[] { x().attribute("a", increasing(I32Attr)); },
     {R"(X: the constraint of "a" can't be used: isIncreasing(attribute) only works for dense arrays)"}},

    // Traits, interfaces, effects and types.
    {[] { x().traits(IsTerminator, IsTerminator); },
     {"X: the trait IsTerminator is listed twice; remove one"}},
    {[] { x().traits(hasParent({"Nobody"})); },
     {R"(X: a trait names the operation class "Nobody", which doesn't exist; define it or, if it is in another library, add its namespace and include() its header)"}},
    {[] { x().traits(hasParent({"test::Nobody"})); },
     {R"(X: a trait names the operation class "test::Nobody", which doesn't exist; define it or, if it is in another library, add its namespace and include() its header)"}},
    {[] { x().implements("Nothing"); }, {"X: there is no interface Nothing; define it, or correct the name"}},
    {[] { x().result("a", AnyType).implements("InferTypeOpInterface"); },
     {"X: InferTypeOpInterface needs the method inferReturnTypes; list it in implements(), with its body, or "
      "without if you write it by hand"}},
    {[] { x().implements("OpAsmOpInterface", {"getName"}); },
     {"X: the interface OpAsmOpInterface has no method getName; correct the name"}},
    {[] { x().implements("RegionKindInterface"); },
     {"X: RegionKindInterface needs the method getRegionKind; list it in implements(), with its body, or "
      "without if you write it by hand"}},
    {[] { x().implements("OpAsmOpInterface").implements("OpAsmOpInterface"); },
     {"X: OpAsmOpInterface is implemented twice; list all its methods in one call of implements()"}},
    {[] {
       // The methods are listed, so the single expected problem is the missing base interface. It
       // has to be implemented by an earlier call of implements().
       x().implements("CallOpInterface", {"getArgOperands", "getArgOperandsMutable"});
     },
     {"X: CallOpInterface is based on ArgAndResultAttrsOpInterface; implement that interface first"}},
    {[] { x().implements("InferTypeOpInterface", {"inferReturnTypes"}).traits(InferTypeOpAdaptor); },
     {"X: a trait already declares inferReturnTypes; remove it from the methods of the interface"}},
    {[] { x().effect("Read").implements("MemoryEffectOpInterface", {"getEffects"}); },
     {"X: the stated effects already implement MemoryEffectOpInterface; remove this interface"}},
    {[] { x().region("a").traits(HasOnlyGraphRegion); },
     {"X: a trait implements the method getRegionKind, but not its interface; add implements() for the "
      "interface"}},
    {[] { x().effect("Look"); }, {R"(X: there is no effect "Look"; use Read, Write, Allocate or Free)"}},
    {[] { x().attribute("a", StringAttr).effect("Read", "a"); },
     {R"(X: an effect names "a", which is no operand, result or symbol; correct the name)"}},
    {[] { function("X", "x").attribute("body", I32Attr); },
     {R"(X: the accessor getBody for "body" already exists; choose another name)"}},
    {[] { x().effect("Read", "a"); },
     {R"(X: an effect names "a", which is no operand, result or symbol; correct the name)"}},
    {[] {
       // The operand "a" exists and passes, so the sentence must name only "b". The same wording
       // about a missing type serves for shapes and for types.
       x().operand("a", AnyType).sameShapes({"a", "b"});
     },
     {R"(X: "b" is no operand, result or attribute, so it has no type; correct the name)"}},
    {[] {
       // Here "a" and "b" are all the operands and results of the operation, so a trait that
       // covers all of them says the same as sameTypes(), and the sentence can recommend it.
       x().operand("a", variadic(AnyType)).result("b", AnyType).sameTypes({"a", "b"});
     },
     {R"(X: "a" can be several values or none, so it has no single type; use .traits(SameOperandsAndResultType) instead)"}},
    {[] {
       // The result "c" is not in the list, so SameOperandsAndResultType would demand more than
       // sameTypes() does. The advice therefore changes to predicate(), although the mistake is
       // the same as in the case before.
       x().operand("a", variadic(AnyType)).operand("b", AnyType).result("c", AnyType).sameTypes({"a", "b"});
     },
     {R"(X: "a" can be several values or none, so it has no single type; use predicate() instead)"}},
    {[] { x().operand("a", AnyType).typeFrom("b", "a", "b is a"); },
     {R"(X: "b" is no operand, result or attribute, so it has no type; correct the name)"}},
    {[] { x().attribute("a", I32Attr).result("b", AnyType).typeFrom("b", "a", "b is a"); },
     {R"(X: the attribute "a" is used as plain C++ data, which has no type; remove it here)"}},
    {[] { x().operand("a", variadic(AnyType)).result("b", AnyType).typeFrom("b", "a", "b is a"); },
     {R"(X: "b" and "a" can have different numbers of values; make both single, both optional or both variadic)"}},
    {[] { x().attribute("a", TypedAttr).result("b", AnyType).typeFrom("a", "b", "a is b"); },
     {R"(X: the type of the attribute "a" can't be computed from another type; swap the names)"}},
    {[] {
       // End lacks two things at once: the trait, and a way to build it without arguments, since
       // its operand group gets no builder with an empty parameter list. An implicit terminator is
       // inserted without anyone passing operands, so both are reported, in this order.
       op("End", "end").operand("a", variadic(AnyType));
       // X only refers to End, and its own region is in the form as required. Both problems
       // therefore belong to End, although it is the use in X that makes them problems.
       x().region("a").traits(implicitTerminator("End")).form("a attr-dict");
     },
     {"End: is the implicit terminator of X, but no terminator; add .traits(IsTerminator)",
      R"(End: is the implicit terminator of X, but can't be built without arguments; add a builder("", ...) that calls another build())"}},
    {[] { x().operand("a", I32).builder("pyxo::Value b"); },
     {"X: build(pyxo::Value) already exists; remove the builder()"}},
    {[] { x().builder("int a, int"); },
     {"X: each parameter of a builder needs a type and a name; add what is missing"}},
    {[] { x().builder("Value b"); },
     {"X: a builder can't be used: the type Value has no namespace; write it as in pyxo::Type"}},
    {[] { x().builder("int b = 5"); },
     {"X: the parameters of a builder can't have defaults; add another builder() without the parameter"}},
    {[] { x().builder("int a, pyxo::ValueRange b = {}"); },
     {"X: the parameters of a builder can't have defaults; add another builder() without the parameter"}},
    {[] { x().builder("pyxo::Value builder, int location"); },
     {R"(X: each builder already has a parameter "builder"; choose another name)"}},
    {[] { x().onlyOwnBuilders(); },
     {"X: onlyOwnBuilders() removes the generated builders, and there are no others; add a builder()"}},

    // The form of an operation.
    {[] { x().form("`(` attr-dict )"); },
     {"the form can't be read at \")\": there is no \"(\" for this \")\""}},
    {[] { x().attribute("a", I32Attr).form("`%` a"); },
     {R"(the form can't be read at "`%` a": `%` is neither a keyword nor one of -> ... : , = < > ( ) [ ] { } ? + * / |)"}},
    {[] { x().form("`two words` attr-dict"); },
     {R"(the form can't be read at "`two words` attr-dic": `two words` is neither a keyword nor one of -> ... : , = < > ( ) [ ] { } ? + * / |)"}},
    {[] { x().operand("a", I32).form("typ(a) attr-dict"); },
     {R"(the form can't be read at "attr-dict": "?" is missing after `(...)`; only elements such as type(x) do without it)"}},
    {[] { x().operand("a", I32).form("a type(a, a) attr-dict"); },
     {R"(the form can't be read at "(a, a) attr-dict": type(...) takes one name)"}},
    {[] { x().operand("a", I32).form("a function-type(a) attr-dict"); },
     {R"(the form can't be read at "(a) attr-dict": function-type(...) takes two names)"}},
    {[] { x().operand("a", I32).form("a ref(a) attr-dict"); },
     {"X: ref(...) is only allowed in the arguments of custom directives; remove it"}},
    {[] { x().operand("a", I32).form("qualified(a) attr-dict"); },
     {R"(X: qualified(...) needs a type or an attribute, and "a" is neither; write it without qualified(...))"}},
    {[] { x().form("attr-dict attr-dict-with-keyword"); },
     {"X: the form contains the attribute dictionary twice; remove one"}},
    {[] { x().form("attr-dict").ownText(); },
     {"X: form() and ownText() exclude each other; remove one of them"}},
    {[] { x().form("a attr-dict"); },
     {R"(X: the form contains "a", which the definition doesn't have; add it to the definition, or correct the name)"}},
    {[] { x().result("a", I32).form("a attr-dict"); },
     {R"(X: results are printed before the operation's name, not in the form; write type(a), or remove "a")"}},
    {[] { x().region("a").form("a `:` type(a) attr-dict"); },
     {R"(X: the form contains the type of "a", which is no operand or result; correct the name)"}},
    {[] { x().operand("a", I32).form("attr-dict"); },
     {R"(X: the form doesn't contain the operand "a"; add it)"}},
    {[] { x().region("a").form("attr-dict"); }, {R"(X: the form doesn't contain the region "a"; add it)"}},
    {[] { x().operand("a", I32).form("a `,` a attr-dict"); },
     {R"(X: the form contains "a" twice; remove one or, in a custom directive, write ref(a))"}},
    {[] { x().region("a").form("attr-dict `x` a regions"); },
     {R"(X: the form contains "a" twice; remove one or, in a custom directive, write ref(a))"}},
    {[] { x().region("a").form("custom Parts(regions) attr-dict"); },
     {"X: custom Parts can't take several groups as one argument; name each group"}},
    {[] { x().operand("a", I32).form("custom Parts(type(operands)) a attr-dict"); },
     {"X: custom Parts can't take several groups as one argument; name each group"}},
    {[] { x().successor("a").form("attr-dict"); },
     {R"(X: the form doesn't contain the successor "a"; add it)"}},
    {[] { x().form("`x`"); }, {"X: the form has no place for additional attributes; add attr-dict"}},
    {[] { x().property("a", Int64Prop).form("attr-dict"); },
     {R"(X: the form doesn't contain the property "a"; add it, or add prop-dict)"}},
    {[] { x().property("a", Int64Prop).ownPropertyText().form("a attr-dict"); },
     {"X: only prop-dict uses the text of ownPropertyText(); add prop-dict to the form"}},
    {[] { x().operand("a", AnyType).form("a attr-dict"); },
     {R"(X: the parser can't find out the type of the operand "a"; add type(a) to the form, or compute it by typeFrom() or sameTypes() from a type in the form)"}},
    {[] { x().operand("a", variadic(AnyType)).operand("b", variadic(I32)).form("operands attr-dict"); },
     {R"(X: the parser can't find out the type of the operand "a"; add type(operands) to the form, or compute it by typeFrom() or sameTypes() from a type in the form)"}},
    {[] {
       // The type of "b" is computed from that of "a", but the form writes the types of the
       // operands only as a whole. The advice differs from the usual one: type(a) has to be
       // written by name, and then typeFrom() can do its work, so type(b) isn't needed.
       x().operand("a", AnyType)
           .result("b", AnyType)
           .typeFrom("b", "a", "b is a")
           .form("a `:` type(operands) attr-dict");
     },
     {R"(X: the parser can't find out the type of the result "b"; write type(a) in the form, from which it is computed)"}},
    {[] {
       // The trait for inferred types doesn't excuse "b" here. The form writes the type of one
       // result and leaves out the other, and only the one left out is reported.
       x().result("a", AnyType).result("b", AnyType).traits(InferTypeOpAdaptor).form("attr-dict `:` type(a)");
     },
     {R"(X: the parser can't find out the type of the result "b"; add type(b) to the form, or compute it by typeFrom() or sameTypes() from a type in the form)"}},
    {[] { x().result("a", variadic(I32)).form("attr-dict"); },
     {R"(X: the parser can't find out the type of the result "a"; add type(a) to the form, or compute it by typeFrom() or sameTypes() from a type in the form)"}},
    {[] {
       // The trait makes all types equal, but "b" is variadic: knowing the type of "a" doesn't
       // tell the parser how many results there are. So type(b) is still needed, as it is for a
       // variadic result of the fixed type I32.
       x().operand("a", AnyType)
           .result("b", variadic(AnyType))
           .traits(SameOperandsAndResultType)
           .form("a attr-dict `:` type(a)");
     },
     {R"(X: the parser can't find out the type of the result "b"; add type(b) to the form, or compute it by typeFrom() or sameTypes() from a type in the form)"}},
    {[] { x().attribute("a", UnitAttr).form("a^ attr-dict"); },
     {R"(X: a "^" in the form is only allowed inside "( ... )?"; remove it)"}},
    {[] { x().attribute("a", UnitAttr).form("(`a` a)? attr-dict"); },
     {R"(X: an optional part of the form has no anchor; put "^" after the element that decides whether the part is printed)"}},
    {[] { x().attribute("a", UnitAttr).form("(`a` ^a)? attr-dict"); },
     {R"(X: an optional part of the form has no anchor; put "^" after the element that decides whether the part is printed)"}},
    {[] { x().attribute("a", UnitAttr).attribute("b", UnitAttr).form("(`a` a^ b^)? attr-dict"); },
     {R"(X: an optional part of the form has several anchors; keep only one "^")"}},
    {[] { x().attribute("a", UnitAttr).form("(`a`^ a^)? attr-dict"); },
     {R"(X: an optional part of the form has several anchors; keep only one "^")"}},
    {[] { x().operand("a", I32).form("(`a` a^)? attr-dict"); },
     {R"(X: the anchor "a" of an optional part is always present; make it optional, or remove the `( ... )?` around it)"}},
    {[] { x().operand("a", optional(I32)).form("(operands^)? attr-dict"); },
     {"X: the first element of an optional part doesn't show the parser whether the part is present; put a "
      "keyword before it"}},
    {[] { x().attribute("a", optional(AnyAttr)).form("(a^)? attr-dict"); },
     {"X: the first element of an optional part doesn't show the parser whether the part is present; put a "
      "keyword before it"}},
    {[] { x().attribute("a", optional(dialectAttr("pyxo::DictionaryAttr"))).form("a attr-dict"); },
     {"X: the text doesn't show the parser whether \"a\" is present; write (`a` a^)?"}},
    {[] { x().attribute("a", optional(StringAttr)).form("a attr-dict `(` `)`"); },
     {"X: the text doesn't show the parser whether \"a\" is present; write (`a` a^)?"}},
    {[] {
       // The parser chooses a clause by its first keyword, so two clauses that begin alike can't
       // be told apart. The next case is the other half of this rule: a clause that begins with no
       // keyword at all.
       x().attribute("a", UnitAttr).attribute("b", UnitAttr).form("clause-set(`a` a | `a` b) attr-dict");
     },
     {"X: two clauses in the form begin with `a`; change one of them"}},
    {[] { x().attribute("a", UnitAttr).form("clause-set(a | `b`) attr-dict"); },
     {"X: a clause in the form doesn't begin with a keyword; add one"}},
    {[] { x().form("params attr-dict"); },
     {"X: struct(...) and params are only for attributes and types; name the parts of the operation "
      "instead"}},

    // Malformed forms, and forms whose text would be ambiguous.
    {[] { x().form("()? : (`x`) attr-dict"); },
     {R"(the form can't be read at ")? : (`x`) attr-dict": the optional part has no elements; add some)"}},
    {[] { x().form("`x attr-dict"); },
     {R"(the form can't be read at "`x attr-dict": the closing "`" is missing)"}},
    {[] {
       // The trait settles how the sizes are stored, so the problem about segments doesn't appear.
       // The text remains ambiguous: three operands in one list could be one for "a" and two for
       // "b", or two and one, or all in one group.
       x().operand("a", variadic(I32))
           .operand("b", variadic(I32))
           .traits(AttrSizedOperandSegments)
           .form("operands attr-dict");
     },
     {"X: `operands` doesn't show the parser where each group ends; name the groups instead"}},
    {[] {
       // The attribute "b" supplies the sizes that "a" needs, so that problem is avoided. There is
       // only one operand group, but it consists of inner groups, and a single list doesn't show
       // where each of them ends. The attribute itself may be missing from the form, because
       // attr-dict takes it.
       x().operand("a", variadicOfVariadic(I32, "b"))
           .attribute("b", DenseI32ArrayAttr)
           .form("operands attr-dict");
     },
     {"X: `operands` doesn't show the parser where each group ends; name the groups instead"}},
    {[] { x().operand("a", optional(I32)).form("(`[` a^ `[`)? `]` attr-dict"); },
     {"X: an optional part of the form ends with `[`; put the closing bracket into it, too"}},

    // Attributes, types and enumerations.
    {[] { attribute("XAttr", "x").parameter("a", "int").parameter("a", "int").form("`<` a `>`"); },
     {R"(XAttr: the accessor getA for "a" already exists; choose another name)"}},
    {[] { attribute("XAttr", "x").parameter("context", "int").form("`<` context `>`"); },
     {R"(XAttr: the accessor getContext for "context" already exists; choose another name)"}},
    {[] { attribute("XAttr", "x").form("a"); },
     {R"(XAttr: the form contains "a", which is no parameter; correct the name)"}},
    {[] { attribute("XAttr", "x").parameter("a", "int").form("`<` `>`"); },
     {R"(XAttr: the form doesn't contain the parameter "a"; add it)"}},
    {[] { attribute("XAttr", "x").parameter("a", "int").form("`<` a `,` a `>`"); },
     {R"(XAttr: the form contains "a" twice; remove one or, in a custom directive, write ref(a))"}},
    {[] { attribute("XAttr", "x").parameter("a", "int").form("a"); },
     {"XAttr: the form begins with a word, which would follow the mnemonic without a blank; add "
      "blankAfterMnemonic()"}},
    {[] { attribute("XAttr", "x").parameter("a", "int").form("`<` struct(`x`, a) `>`"); },
     {R"(the form can't be read at "(`x`, a) `>`": struct(...) takes names and directives)"}},
    {[] { attribute("XAttr", "x").parameter("a", "int").form("`<` type(a) `>`"); },
     {"XAttr: `type` is only allowed in forms of operations; name a parameter instead"}},
    {[] { attribute("XAttr", "x").parameter("a", "Type").ownText(); },
     {R"(XAttr: the parameter "a" can't be used: the type Type has no namespace; write it as in pyxo::Type)"}},
    {[] { attribute("XAttr", "x").parameter("a", "dosk::APFloat").form("`<` a `>`"); },
     {R"(XAttr: the parameter "a" can't be used: the generator can't parse and print the C++ type dosk::APFloat; set the parameter's options `parser` and `printer`)"}},
    {[] { attribute("XAttr", "x").parameter("a", "double").form("`<` a `>`"); },
     {R"(XAttr: the parameter "a" can't be used: the generated storage can't compare such numbers; use dosk::APFloat, with the parameter's options `parser` and `printer`)"}},
    {[] { attribute("XAttr", "x").parameter("a", "dosk::ArrayRef<std::string>").ownText(); },
     {R"(XAttr: the parameter "a" can't be used: the generated storage can't hold such a list; use dosk::ArrayRef<dosk::StringRef>)"}},
    {[] {
       // The brackets enclose only the keyword, and the optional part comes after the closing one.
       // So the form as a whole isn't enclosed, which is what the parser needs to find the type
       // behind it.
       attribute("XAttr", "x")
           .parameter("a", "std::optional<int>")
           .requiredSelfType("pyxo::ShapedType")
           .form("`<` `a` `>` (`b` a^)?");
     },
     {"XAttr: the parser can't find the type that requiredSelfType() needs; enclose the form in `<` and "
      "`>`"}},
    {[] { attribute("XAttr", "x").selfType().form("type"); },
     {R"(XAttr: the type of an attribute is printed automatically; remove "type" from the form)"}},
    {[] { type("XType", "x").selfType().ownText(); },
     {"XType: only attributes have a type; remove selfType()"}},
    {[] { type("XType", "x").implements("CallOpInterface"); },
     {"XType: CallOpInterface is an interface for operations; remove it"}},
    {[] {
       // Three methods are listed without bodies, which is allowed for methods written by hand.
       // The fourth is left out, and the sentence must name exactly that one.
       attribute("XAttr", "x")
           .implements("MemRefLayoutAttrInterface", {"isIdentity", "getAffineMap", "verifyLayout"});
     },
     {"XAttr: MemRefLayoutAttrInterface needs the method getStridesAndOffset; list it in implements(), with "
      "its body, or without if you write it by hand"}},
    {[] { attribute("XAttr", "x").parameter("a", "test::AType").ownText(); },
     {"XAttr: no definition creates the class test::AType; add one or, if the class is written by hand, "
      "name its header"}},
    {[] { attribute("XAttr", "x").base("LocationAttr"); },
     {"XAttr: the base class can't be used: the type LocationAttr has no namespace; write it as in "
      "pyxo::Type"}},
    {[] {
       // The builder takes a bool, whereas the parameter is an int. The generated parser would
       // call get() with the int it has read, so the builder's parameters must agree with the
       // definition unless the text is written by hand, too.
       attribute("XAttr", "x")
           .parameter("a", "int")
           .onlyBuilder("XAttr", "bool a", "return Base::get(context, 2 * a);")
           .form("`<` a `>`");
     },
     {R"(XAttr: generated code calls get() with the parameters of the definition; write "int a" in onlyBuilder(), or add ownText())"}},
    {[] { attribute("XAttr", "x").ownStorage("test::XStorage"); },
     {"XAttr: no definition creates the class test::XStorage; add one or, if the class is written by hand, "
      "name its header"}},
    {[] { attribute("XAttr", "x").parameter("a", "int"); },
     {"XAttr: the parameters have no text; add form() or ownText()"}},
    {[] { attribute("XAttr", "x").parameter("a", "int", {.isOptional = true}).form("(`x` a)?"); },
     {R"(XAttr: an optional part of the form has no anchor; put "^" after the element that decides whether the part is printed)"}},
    {[] { attribute("XAttr", "x").parameter("a", "int").form("(`x` a^)?"); },
     {R"(XAttr: the anchor "a" of an optional part is always present; make it optional, or remove the `( ... )?` around it)"}},
    {[] { attribute("XAttr", "x").parameter("a", "std::optional<int>").form("`<` (a^ `,`)? `x` `>`"); },
     {"XAttr: the first element of an optional part doesn't show the parser whether the part is present; put "
      "a keyword before it"}},
    {[] {
       // The anchor is "a", and "b" is not optional. If "a" is empty and "b" is 5, the whole part
       // is skipped and only the brackets are printed, so reading the text back couldn't restore
       // the 5.
       attribute("XAttr", "x")
           .parameter("a", "std::optional<int>")
           .parameter("b", "int")
           .form("`<` (`x` a^ b)? `>`");
     },
     {R"(XAttr: "b" is lost if the optional part around it isn't printed; move it out of that part)"}},
    {[] { e(8); }, {"test::E: there are no cases; add one by value(...)"}},
    {[] { e(8).value("new", 1).value("A B", 2); },
     {R"(test::E: "new" is a C++ keyword; choose another name)",
      R"(test::E: "A B" is not a valid name; use letters, digits and "_", but no digit at the beginning)"}},
    {[] { e(8).bits('x').value("A", 1, "a b"); },
     {R"(test::E: its keywords can't be separated by "x"; use ',' or '|')",
      R"(test::E: the keyword of A must be a single word, because the cases are bits; use letters, digits and "_", but no digit at the beginning)"}},
    {[] { e(8).bits(',').value("A", 1, "1x"); },
     {R"(test::E: the keyword of A must be a single word, because the cases are bits; use letters, digits and "_", but no digit at the beginning)"}},
    {[] { e(12).value("A", 1); }, {"test::E: an enumeration can't have 12 bits; use 8, 16, 32 or 64"}},
    {[] { e(8).value("A", 256); },
     {"test::E: the number of A needs more than 8 bits; make the enumeration wider"}},
    {[] { e(8).value("A", 1).value("B", 1); },
     {"test::E: B has the same number as another case; choose another one"}},
    {[] { e(8).value("A", 1).value("B", 2, "a"); },
     {"test::E: B has the same keyword as another case; choose another one"}},
    {[] { e(8).value("A", 1).value("A", 2); }, {"test::E: there is already a case A; choose another name"}},
    {[] { e(8).bits(',').value("A", 3); },
     {"test::E: the number of A is not a single bit; use 1, 2, 4, 8 and so on"}},
};

// Runs every case of the table. The checks don't stop the test, so one run shows all cases that
// differ. A failure doesn't print the number of the case; it is recognised by the sentences.
TEST(Refusals, SayWhatToDo) {
  for (const Refusal &refusal : refusals) {
    // Only the texts are collected, because the table contains no locations. Those are checked
    // separately for each problem.
    std::vector<std::string> found;
    for (const Problem &problem : findProblems(refusal.define)) {
      found.push_back(problem.text);
      // The problem must point to the definitions and not into the generator. This matters most
      // for the sentences that begin with "the form can't be read", since they name no class. Only
      // the end of the path is compared, because the directories before it depend on the build.
      EXPECT_TRUE(problem.location.file.ends_with("RefusalTest.cpp")) << problem.str();
    }
    // Comparing the whole lists makes a missing, additional or reordered problem fail, just as a
    // changed word does.
    EXPECT_EQ(found, refusal.sentences);
  }
}

// Interfaces are not made in a definition file but by a function in the library description. The
// list of files can therefore be empty, and the interfaces are checked even though no definition
// uses them.
TEST(Refusals, ConcernInterfacesToo) {
  // The shared description is constant and used by the other tests, so the function is added to a
  // copy.
  LibraryDescription withInterfaces = library;
  withInterfaces.defineInterfaces = [](InterfaceSet &interfaces) {
    // Three independent mistakes in one interface: a type without a namespace, a hyphen in a name,
    // and a condition that names no method. One of them must not hide the others. The sentences
    // call the interface I, without its namespace.
    interfaces.op("test::I", "").method("Type", "getX").method("int", "get-Y").onlyWhere("isSet");
    // The repeated name is reported in addition to the keyword that is used as a parameter's name.
    // The different names of the two parameters don't make the methods different.
    interfaces.type("test::J", "").method("int", "f", {{"int", "new"}}).method("int", "f", {{"int", "b"}});
    // The condition is asked during a cast to K, and the default of isBig itself casts to K, so
    // isBig would call itself without end. The method getSize has no default and takes no part in
    // this.
    interfaces.type("test::K", "")
        .method("int", "getSize")
        .method("bool", "isBig")
        .byDefault("K(self).getSize() > 9")
        .onlyWhere("isBig");
  };
  std::vector<std::string> found;
  // The loop refers to a data member of the temporary result, which keeps the whole result alive
  // until the loop ends.
  for (const Problem &problem : generate({}, withInterfaces).problems) {
    found.push_back(problem.text);
    EXPECT_TRUE(problem.location.file.ends_with("RefusalTest.cpp")) << problem.str();
  }
  // The parentheses around the vector are needed, because the macro would otherwise split its
  // argument at the commas between the braces. The order is that of the interfaces, and within
  // each one that of the calls.
  EXPECT_EQ(found, (std::vector<std::string>{
                       "I: the method getX can't be used: the type Type has no namespace; write it as in "
                       "pyxo::Type",
                       R"(I: "get-Y" is not a valid name; use letters, digits and "_", but no digit at the )"
                       "beginning",
                       "I: onlyWhere() names isSet, which is no method without parameters; correct the name",
                       R"(J: "new" is a C++ keyword; choose another name)",
                       "J: the method f is defined twice; rename or remove one",
                       "K: the default of isBig casts to K, but onlyWhere() calls it during each such cast; "
                       "remove the default",
                   }));
}

// A problem must carry the line of the call that caused it, not the line where the definition
// begins. Each chained call therefore stands on a line of its own.
TEST(Refusals, NameTheLineOfTheCall) {
  // Static, because the lambda may not capture anything but has to hand the line number to the
  // checks below.
  static unsigned start;
  Problems problems = findProblems([] {
    // All expected lines are counted from here: op() is at 1, operand() at 2, effect() at 3,
    // builder() at 4 and form() at 5. A comment, a blank line or a joined line below this one
    // shifts the numbers and breaks the test.
    start = __LINE__;
    op("X", "x")
        .operand("input", AnyType)
        .effect("Look", "input")
        .builder("Value input")
        .form("input `:` type(input) output attr-dict-with-keyword");
  });
  // This check ends the test if it fails, because the next lines access the three problems by
  // index. They come from the unknown effect, the type without a namespace and the unknown name
  // "output"; the correct operand() causes none.
  ASSERT_EQ(problems.size(), 3u);
  EXPECT_EQ(problems[0].location.line, start + 3);
  EXPECT_EQ(problems[1].location.line, start + 4);
  EXPECT_EQ(problems[2].location.line, start + 5);
  // The complete message has the pattern file:line: error: text. It is searched for and not
  // compared from the beginning, since the directories of the path can stand before the file name.
  EXPECT_TRUE(problems[0].str().find("RefusalTest.cpp:" + std::to_string(start + 3) + ": error: X: there") !=
              std::string::npos);
}

/// The generator can't know whether a function or class that is written by hand exists. So the compiler must
/// name the definition that needs it.
TEST(Refusals, LetTheCompilerNameTheDefinition) {
  // The helper findProblems() drops the generated files, but their text is what this test
  // examines.
  std::deque<DefinitionFile> files;
  files.push_back(defineFile("ops/Wrong", [] {
    // The name Missing is used by an operation and by an attribute, and both need the functions
    // parseMissing and printMissing. So several places in the text have to be attributed
    // correctly, not just one.
    x().operand("a", I32).effect("Read", "a", "NoResource").form("custom Missing(a) attr-dict");
    attribute("XAttr", "x").parameter("a", "int").form("`<` custom Missing(a) `>`");
  }));
  // All files are joined, so the search doesn't depend on which of them contains a name.
  std::string text;
  for (const GeneratedFile &file : generate(files, library).files)
    text += file.text;
  for (const char *name : {"parseMissing", "printMissing", "NoResource"}) {
    size_t at = text.find(name);
    // The name has to occur at least once. Without this check, a generator that writes none of the
    // names would pass, because the loop would have nothing to examine.
    EXPECT_NE(at, std::string::npos) << name;
    // Every occurrence counts, since the compiler may complain at any of them. The search goes on
    // one character after the last hit, so it can't find the same one again.
    for (; at != std::string::npos; at = text.find(name, at + 1)) {
      // The last directive before the name decides which file and line the compiler reports. If
      // there is none, rfind() returns npos and substr() throws, so the test fails in this case,
      // too.
      std::string directive = text.substr(text.rfind("#line", at));
      EXPECT_TRUE(directive.substr(0, directive.find('\n')).ends_with("RefusalTest.cpp\"")) << name;
    }
  }
}

// When two definitions need the same name, the problem is located at the later one, and its text
// names the place of the earlier one. Three kinds of clash are covered: the same class, the same
// operation name, and a class equal to the adaptor that belongs to X.
TEST(Refusals, NameBothPlacesOfEqualNames) {
  static unsigned start;
  Problems problems = findProblems([] {
    // The first operation is at start + 1, and the three that clash with it follow at start + 2 to
    // start + 4. As above, no line may be inserted between this one and the last call.
    start = __LINE__;
    op("X", "x");
    op("X", "y");
    op("Y", "x");
    op("XAdaptor", "z");
  });
  // Stops here on a wrong number, because the loop accesses exactly three problems.
  ASSERT_EQ(problems.size(), 3u);
  // Only the beginnings are listed, because the sentences go on with a path that depends on the
  // build.
  const char *const beginnings[] = {"the class test::X is", "the operation x is",
                                    "the class test::XAdaptor is"};
  for (unsigned i = 0; i < 3; ++i) {
    // The problem at index 0 belongs to the second operation, hence the 2: the indices 0, 1 and 2
    // give start + 2, start + 3 and start + 4.
    EXPECT_EQ(problems[i].location.line, start + 2 + i);
    EXPECT_TRUE(problems[i].text.starts_with(beginnings[i])) << problems[i].str();
    // All three clash with the first operation, so the place named in the text is the same each
    // time, while the location changes.
    EXPECT_NE(problems[i].text.find("RefusalTest.cpp:" + std::to_string(start + 1) + "; rename"),
              std::string::npos)
        << problems[i].str();
  }
}

// The counterpart to the refusals: checks that are too strict would show up here, because this
// definition comes close to several refused ones and yet must cause no problem.
TEST(Refusals, LeaveSensibleDefinitionsAlone) {
  EXPECT_TRUE(findProblems([] {
                // An operation may not be called Value like a class of the framework, but the
                // cases of an enumeration are free to use such names, here Type.
                e(8).value("Block", 0).value("Type", 1);
                // One optional group among the operands needs no segment sizes, as the total
                // number shows whether it is there. The optional part begins with a keyword and
                // has one anchor, and the type of "a" is written inside it, so it appears only
                // together with "a". The type of "b" is always written.
                x().operand("a", optional(AnyType))
                    .result("b", AnyType)
                    .attribute("c", I32Attr)
                    .form("c (`a` a^ `:` type(a))? attr-dict `:` type(b)");
              }).empty());
}
