/*
 * Parses and prints operations whose text leaves out something that the parser then has to
 * rebuild, such as a terminator, block arguments or their types. Each parser fills an
 * OperationState and gives up at the first piece of text that does not fit. Parse results convert
 * to true on failure, so a chain joined by `||` stops at the first error. The printers write the
 * matching text, and the two check methods compare a region with the form that the parsers build.
 */
#include "test-dialect/ops/syntax/OwnText.h"

#include <algorithm>

#include "pyxo/ir/Builders.h"
#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/ir/BuiltinTypes.h"
#include "pyxo/text/OpAsmParser.h"
#include "pyxo/text/OpAsmPrinter.h"
#include "test-dialect/ops/ControlFlow.h"

// Operations whose parsers create a part of their regions. Generated parsers can't do this.

using namespace pyxo;

namespace test {

/// Adds a terminator that returns the results of `op`.
static TestReturnOp returnResults(OpBuilder &builder, Operation *op) {
  return TestReturnOp::create(builder, op->getLoc(), op->getResults());
}

// test.wrapping_region: contains one operation, as in `test.wrapping_region wraps "some.op"() : () -> i32`.

dosk::ParseResult WrappingRegionOp::parse(OpAsmParser &parser, OperationState &state) {
  if (parser.parseKeyword("wraps"))
    return dosk::failure();
  // The block has to exist first, because the wrapped operation is parsed straight into it.
  Block *block = &state.addRegion()->emplaceBlock();
  Operation *wrapped = parser.parseGenericOperation(block);
  if (!wrapped)
    return dosk::failure();
  OpBuilder builder(parser.getContext());
  builder.setInsertionPointToEnd(block);
  returnResults(builder, wrapped);
  // The text gives no types for the outer operation. With `wraps "some.op"() : () -> i32`, both
  // the inner and the outer operation have one i32 result.
  state.addTypes(wrapped->getResultTypes());
  state.location = wrapped->getLoc();
  return dosk::success();
}

// Checks that the block has no arguments, that its last operation returns the results of the first
// in the same order, and that this operation has the same result types. Comparing the addresses
// rejects a block with a single operation, which would be first and last at once.
bool WrappingRegionOp::wrapsOneOperation() {
  Block &block = getRegion().front();
  auto returned = block.back().getOperands();
  auto wrapped = block.front().getResults();
  return block.args_empty() && &block.front() != &block.back() &&
         std::equal(returned.begin(), returned.end(), wrapped.begin(), wrapped.end()) &&
         (*this)->getResultTypes() == block.front().getResultTypes();
}

void WrappingRegionOp::print(OpAsmPrinter &printer) {
  printer << " wraps ";
  // The terminator and the outer result types are not printed, since `parse` derives both from
  // this operation.
  printer.printGenericOperation(&getRegion().front().front());
}

// test.pretty_printed_region: has a short text if its region contains only one special operation, as in
//   test.pretty_printed_region %0, %1 start test.special.op end : (i32, i32) -> i32

constexpr dosk::StringRef specialOperation = "test.special.op";

dosk::ParseResult PrettyPrintedRegionOp::parse(OpAsmParser &parser, OperationState &state) {
  SourcePosition start = parser.getCurrentLocation();
  dosk::SmallVector<OpAsmParser::UnresolvedOperand, 2> operands;
  if (parser.parseOperandList(operands))
    return dosk::failure();
  // True if "start" is absent. The text is then in the generic form, and the operands that were
  // already read are handed over, since they can't be read twice.
  if (parser.parseOptionalKeyword("start"))
    return parser.parseGenericOperationAfterName(state, operands);

  dosk::FailureOr<OperationName> name = parser.parseCustomOperationName();
  FunctionType type;
  std::optional<Location> location;
  // The order follows the text. Operands are resolved last because their types are known only
  // after the function type.
  if (failed(name) || parser.parseKeyword("end") || parser.parseColon() || parser.parseType(type) ||
      parser.parseOptionalLocationSpecifier(location) ||
      parser.resolveOperands(operands, type.getInputs(), start, state.operands))
    return dosk::failure();
  // The types inside the region come from the first input, so there must be one before
  // `getInput(0)`.
  if (type.getNumInputs() == 0)
    return parser.emitError(start, "expected operands for the region to work on");

  state.location = location ? *location : parser.getLocation(start);
  Block *block = &state.addRegion()->emplaceBlock();
  // The block gets two arguments of the first input's type, however many operands there are. For
  // `(i32, i32) -> i32`, the inner operation takes two i32 arguments and returns one i32.
  Type argumentType = type.getInput(0);
  block->addArgument(argumentType, state.location);
  block->addArgument(argumentType, state.location);
  OpBuilder builder(parser.getContext());
  builder.setInsertionPointToStart(block);
  Operation *inner =
      builder.create(state.location, name->getIdentifier(), block->getArguments(), argumentType);
  returnResults(builder, inner);
  // The outer result types come from the written function type, not from the inner operation.
  state.addTypes(type.getResults());
  return dosk::success();
}

// The short text holds only the inner operation's name and the outer types. Everything else that
// `parse` would build by itself is compared here, because a difference, such as an attribute or
// swapped operands, would be lost in the short text. The operation needs at least one operand,
// whose type is the expected type throughout the region.
bool PrettyPrintedRegionOp::isSpecial() {
  Block &block = getRegion().front();
  Operation &inner = block.front();
  Type type = (*this)->getOperand(0).getType();
  auto hasType = [&](Value value) { return value.getType() == type; };
  auto arguments = block.getArguments();
  auto operands = inner.getOperands();
  return inner.getName().getStringRef() == specialOperation && block.size() == 2 && arguments.size() == 2 &&
         std::all_of(arguments.begin(), arguments.end(), hasType) &&
         std::equal(operands.begin(), operands.end(), arguments.begin(), arguments.end()) &&
         inner.getNumResults() == 1 && hasType(inner.getResult(0)) && block.back().getNumOperands() == 1 &&
         block.back().getOperand(0) == inner.getResult(0) && inner.getNumRegions() == 0 &&
         inner.getNumSuccessors() == 0 && inner.getAttrDictionary().empty() &&
         block.back().getAttrDictionary().empty();
}

void PrettyPrintedRegionOp::print(OpAsmPrinter &printer) {
  printer << " ";
  printer.printOperands((*this)->getOperands());
  if (isSpecial()) {
    // `parse` accepts other operation names between "start" and "end", but a region with such an
    // operation is printed in full.
    printer << " start " << specialOperation << " end";
  } else {
    printer << " (";
    printer.printRegion(getRegion());
    printer << ")";
  }
  printer << " : ";
  printer.printFunctionalType(*this);
}

// test.polyfor: declares the arguments of its region, as in `test.polyfor %i, %j { ... }`.

dosk::ParseResult PolyForOp::parse(OpAsmParser &parser, OperationState &state) {
  dosk::SmallVector<OpAsmParser::Argument> arguments;
  if (parser.parseArgumentList(arguments, /*withTypes=*/false))
    return dosk::failure();
  // The text has no types, so each argument becomes an index before the region that uses it is
  // parsed.
  for (OpAsmParser::Argument &argument : arguments)
    argument.type = parser.getBuilder().getIndexType();
  return parser.parseRegion(*state.addRegion(), arguments);
}

void PolyForOp::print(OpAsmPrinter &printer) {
  printer << " ";
  // A region without blocks has no entry block to take arguments from.
  if (!getRegion().empty())
    pyxo::detail::printJoined(getRegion().getArguments(), printer,
                              [&](BlockArgument argument) { printer.printRegionArgument(argument, false); });
  printer << " ";
  printer.printRegion(getRegion(), false);
}

// Suggests names from the optional "arg_names" array. Surplus names or arguments are ignored, and
// an entry that is not a string leaves its argument without a suggestion: with ["i", 5] and three
// arguments, only the first gets a name.
void PolyForOp::getAsmBlockArgumentNames(Region &, dosk::function_ref<void(Value, dosk::StringRef)> setName) {
  ArrayAttr names = (*this)->getAttrOfType<ArrayAttr>("arg_names");
  // The number of regions is checked before `getRegion()`, which needs one to exist.
  if (!names || (*this)->getNumRegions() == 0 || getRegion().empty())
    return;
  for (size_t i = 0; i < std::min<size_t>(names.size(), getRegion().getNumArguments()); ++i)
    if (StringAttr name = dyn_cast<StringAttr>(names[i]))
      setName(getRegion().getArgument(i), name.getValue());
}

}  // namespace test
