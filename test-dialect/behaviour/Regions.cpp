#include "test-dialect/ops/Regions.h"

#include "pyxo/ir/Builders.h"
#include "pyxo/text/OpAsmParser.h"
#include "pyxo/text/OpAsmPrinter.h"

// Operations whose text is little more than a region.

using namespace pyxo;

namespace test {

// test.affine_scope, as in `test.affine_scope { ... }`.

dosk::ParseResult AffineScopeOp::parse(OpAsmParser &parser, OperationState &state) {
  return parser.parseRegion(*state.addRegion());
}

void AffineScopeOp::print(OpAsmPrinter &printer) {
  printer << " ";
  printer.printRegion(getRegion());
}

// test.isolated_region: inside the region, the operand's name means the block argument, as in
// `test.isolated_region %0 { ... }`.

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

// test.single_no_terminator_custom_asm_op: only a region, without a blank before it.

dosk::ParseResult SingleNoTerminatorCustomAsmOp::parse(OpAsmParser &parser, OperationState &state) {
  return parser.parseRegion(*state.addRegion());
}

void SingleNoTerminatorCustomAsmOp::print(OpAsmPrinter &printer) {
  printer.printRegion((*this)->getRegion(0));
}

}  // namespace test
