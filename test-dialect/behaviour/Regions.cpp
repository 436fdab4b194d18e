#include "test-dialect/ops/Regions.h"

#include "pyxo/ir/Builders.h"
#include "pyxo/text/OpAsmParser.h"
#include "pyxo/text/OpAsmPrinter.h"

// The text of operations that show little more than their region.

using namespace pyxo;

namespace test {

// test.affine_scope { ... }

dosk::ParseResult AffineScopeOp::parse(OpAsmParser &parser, OperationState &state) {
  return parser.parseRegion(*state.addRegion());
}

void AffineScopeOp::print(OpAsmPrinter &printer) {
  printer << " ";
  printer.printRegion(getRegion());
}

// test.isolated_region %0 { ... }, in which %0 is the argument

dosk::ParseResult IsolatedRegionOp::parse(OpAsmParser &parser, OperationState &state) {
  OpAsmParser::Argument argument;
  argument.type = parser.getBuilder().getIndexType();
  if (parser.parseOperand(argument.name) ||
      parser.resolveOperand(argument.name, argument.type, state.operands))
    return dosk::failure();
  return parser.parseRegion(*state.addRegion(), argument, /*enableNameShadowing=*/true);
}

void IsolatedRegionOp::print(OpAsmPrinter &printer) {
  printer << " ";
  printer.printOperand(getInput());
  printer.shadowRegionArguments(getRegion(), getInput());
  printer << " ";
  printer.printRegion(getRegion(), false);
}

// test.single_no_terminator_custom_asm_op { ... }

dosk::ParseResult SingleNoTerminatorCustomAsmOp::parse(OpAsmParser &parser, OperationState &state) {
  return parser.parseRegion(*state.addRegion());
}

void SingleNoTerminatorCustomAsmOp::print(OpAsmPrinter &printer) {
  printer.printRegion((*this)->getRegion(0));
}

}  // namespace test
