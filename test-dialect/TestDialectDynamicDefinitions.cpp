/*
 * Builds operations, attributes and types as definition objects and hands them to the dialect,
 * each with its name, its verifier and, for some, its own parser and printer. `registerDynamicOps`
 * makes the operations one by one, adding traits before a definition is given away. Attributes and
 * types share one template, `makeDefinitions`, whose result the two register functions move into
 * the dialect. Parameters are held as attributes in both cases, so one pair of functions,
 * `parsePair` and `printPair`, serves both and must agree on the text.
 */
#include "pyxo/classes/TextConditions.h"
#include "pyxo/interfaces/TypedAttr.h"
#include "pyxo/text/OpAsmParser.h"
#include "pyxo/text/OpAsmPrinter.h"
#include "test-dialect/TestDialect.h"

// Operations, attributes and types that the dialect defines at run time, without C++ classes.

using namespace pyxo;

namespace test {
using dosk::ArrayRef;
using dosk::LogicalResult;

// Operations.

static LogicalResult acceptAny(Operation *) { return dosk::success(); }

static LogicalResult verifyOneOperandTwoResults(Operation *op) {
  if (op->getNumOperands() != 1)
    return op->emitOpError() << "expected 1 operand, but had " << op->getNumOperands();
  if (op->getNumResults() != 2)
    return op->emitOpError() << "expected 2 results, but had " << op->getNumResults();
  return dosk::success();
}

static LogicalResult verifyNoOperandsAndResults(Operation *op) {
  if (op->getNumOperands() == 0 && op->getNumResults() == 0)
    return dosk::success();
  return op->emitError("operation should have no operands and no results");
}

// Reads just the keyword and leaves the operation state as it is, so the parsed operation gets no
// operands or results from here, as `verifyNoOperandsAndResults` demands.
static dosk::ParseResult parseCustomKeyword(OpAsmParser &parser, OperationState &) {
  return parser.parseKeyword("custom_keyword");
}
static void printCustomKeyword(Operation *op, OpAsmPrinter &printer, dosk::StringRef) {
  // The custom text has no place for operands or results. An operation that has more than
  // attributes is therefore printed in the generic form, which shows them.
  if (!hasNothingButAttributes(op))
    return printer.printGenericOperation(op);
  printer << op->getName().getStringRef() << " custom_keyword";
}

void TestDialect::registerDynamicOps() {
  registerDynamicOp(DynamicOpDefinition::get("dynamic_generic", this, acceptAny, acceptAny));

  auto terminator = DynamicOpDefinition::get("dynamic_terminator", this, acceptAny, acceptAny);
  // The trait has to be added before the move below, because `terminator` is null afterwards.
  terminator->addTrait<DynamicOpTraits::IsTerminator>();
  registerDynamicOp(std::move(terminator));

  auto noTerminator = DynamicOpDefinition::get("dynamic_noterminator", this, acceptAny, acceptAny);
  noTerminator->addTrait<DynamicOpTraits::NoTerminator>();
  registerDynamicOp(std::move(noTerminator));

  registerDynamicOp(DynamicOpDefinition::get("dynamic_one_operand_two_results", this,
                                             verifyOneOperandTwoResults, acceptAny));
  registerDynamicOp(DynamicOpDefinition::get("dynamic_custom_parser_printer", this,
                                             verifyNoOperandsAndResults, acceptAny, parseCustomKeyword,
                                             printCustomKeyword));
}

// Attributes and types. Their definitions are alike.

/// A verifier that only checks the number of parameters.
static auto expectParameters(size_t expected, dosk::StringRef kind) {
  // The lambda outlives this call, so it captures by copy. For `kind` that copies only the
  // reference to the characters, so callers must pass text that lives on, such as a literal. With
  // 2 expected and one type given, the message is "expected 2 type arguments, but had 1".
  return [=](EmitErrorFn emitError, ArrayRef<Attribute> parameters) -> LogicalResult {
    if (parameters.size() == expected)
      return dosk::success();
    return emitError() << "expected " << expected << " " << kind << " arguments, but had "
                       << parameters.size();
  };
}

/// Text such as `<1 : i32:unit>`.
static dosk::ParseResult parsePair(AsmParser &parser, dosk::SmallVectorImpl<Attribute> &parameters) {
  Attribute first, second;
  // Each parse call converts to true on failure, so the chain stops at the first one that fails.
  // `parameters` is filled only after the whole text was read.
  if (parser.parseLess() || parser.parseAttribute(first) || parser.parseColon() ||
      parser.parseAttribute(second) || parser.parseGreater())
    return dosk::failure();
  parameters.push_back(first);
  parameters.push_back(second);
  return dosk::success();
}
static void printPair(AsmPrinter &printer, ArrayRef<Attribute> parameters) {
  // Indexes 0 and 1 are read unchecked. The format is registered together with
  // `expectParameters(2, kind)`, which demands exactly two parameters.
  printer << "<";
  // In `<"a":i32>`, the parser would take the second attribute, `i32`, for the type of the first. So the
  // first is then printed with its own type, as in `<"a" : none:i32>`.
  TypedAttr typed = dyn_cast<TypedAttr>(parameters[0]);
  // All three conditions are needed: the first attribute has a type, that type is `none`, and the
  // second attribute is a type.
  bool needsType = typed && isa<NoneType>(typed.getType()) && isa<TypeAttr>(parameters[1]);
  if (!needsType) {
    printer << parameters[0];
  } else if (failed(printer.printAlias(parameters[0]))) {
    // Reached only if the first attribute has no alias. The type is left out here because the next
    // line writes it explicitly.
    printer.printAttributeWithoutType(parameters[0]);
    printer << " : " << typed.getType();
  }
  printer << ":" << parameters[1] << ">";
}

// `Handle` is `Attribute` or `Type`; `kind` is the matching word for error messages. The
// definitions are pushed one at a time because a `unique_ptr` cannot be copied out of an
// initializer list.
template <class Handle>
static std::vector<std::unique_ptr<DynamicDefinition<Handle>>> makeDefinitions(TestDialect *dialect,
                                                                               dosk::StringRef kind) {
  using Definition = DynamicDefinition<Handle>;
  std::vector<std::unique_ptr<Definition>> definitions;
  definitions.push_back(Definition::get("dynamic_singleton", dialect, expectParameters(0, kind)));
  definitions.push_back(Definition::get("dynamic_pair", dialect, expectParameters(2, kind)));
  definitions.push_back(Definition::get("dynamic_custom_assembly_format", dialect, expectParameters(2, kind),
                                        parsePair, printPair));
  return definitions;
}

void TestDialect::registerDynamicAttributes() {
  // The temporary vector lives until the loop ends, so its elements can be moved out one after the
  // other.
  for (auto &definition : makeDefinitions<Attribute>(this, "attribute"))
    registerDynamicAttr(std::move(definition));
}
void TestDialect::registerDynamicTypes() {
  for (auto &definition : makeDefinitions<Type>(this, "type"))
    registerDynamicType(std::move(definition));
}

}  // namespace test
