/*
 * Tells control flow analysis which operands a branch or terminator passes on, and where control
 * goes between the regions of an operation. The operands are returned as mutable ranges, so
 * callers can change what is passed. RegionIfOp also has its own text form, whose parser and
 * printer share one list of keywords.
 */
#include "test-dialect/behaviour/ControlFlow.h"

#include "pyxo/text/OpAsmParser.h"
#include "pyxo/text/OpAsmPrinter.h"
#include "test-dialect/ops/ControlFlow.h"

// Functions of branches, terminators and operations with regions that can't be generated from their
// definitions.

using namespace pyxo;

namespace test {

SuccessorOperands TestBranchOp::getSuccessorOperands(unsigned) {
  return SuccessorOperands(getTargetOperandsMutable());
}

/// The first argument of the error block is produced by the operation itself.
SuccessorOperands TestInternalBranchOp::getSuccessorOperands(unsigned index) {
  // With two error operands the error block has three arguments: argument 0 comes from the
  // operation, and the operands fill arguments 1 and 2.
  return index == 0 ? SuccessorOperands(getSuccessOperandsMutable())
                    : SuccessorOperands(1, getErrorOperandsMutable());
}

/// The first successor takes the second group of operands, and the second successor takes the first group.
SuccessorOperands TestProducingBranchOp::getSuccessorOperands(unsigned index) {
  return SuccessorOperands(index == 1 ? getFirstOperandsMutable() : getSecondOperandsMutable());
}

MutableOperandRange TestCrashingReturnOp::getMutableSuccessorOperands(RegionSuccessor) {
  // Without valid, the range starts at operand 0 and has length 0, so getArgsMutable isn't used
  // for an operation that verify rejects.
  return getValid() ? getArgsMutable() : MutableOperandRange(*this, 0, 0);
}

dosk::LogicalResult TestCrashingReturnOp::verify() {
  return getValid() ? dosk::success() : emitOpError("requires 'valid' unit attribute");
}

MutableOperandRange LoopBlockTerminatorOp::getMutableSuccessorOperands(RegionSuccessor successor) {
  // The numbers are start and length: operand 1 alone goes to the parent when the loop is left,
  // and operand 0 alone goes to a region.
  return MutableOperandRange(*this, successor.isParent() ? 1 : 0, 1);
}

dosk::ArrayRef<BlockArgument> TestLoopTypesCompatOp::getRegionIterArgs() {
  // An empty region has no entry block whose arguments could be returned.
  return getBody().empty() ? dosk::ArrayRef<BlockArgument>() : getBody().getArguments();
}

std::optional<MutableOperandRange> TestLoopTypesCompatOp::getYieldedValuesMutable() {
  // Both checks come before back(), which needs a block with at least one operation. A last
  // operation of another kind gives no value, just like an empty body.
  if (!getBody().empty() && !getBody().front().empty())
    if (auto yield = dyn_cast<TestTypesCompatYieldOp>(&getBody().front().back()))
      return yield.getArgsMutable();
  return std::nullopt;
}

/// Control enters `then` or `else`, continues in `join`, then leaves.
void RegionIfOp::getSuccessorRegions(RegionBranchPoint point,
                                     dosk::SmallVectorImpl<RegionSuccessor> &successors) {
  if (point.isParent()) {
    successors.push_back(&getThenRegion());
    successors.push_back(&getElseRegion());
  } else if (point.getRegion() != &getJoinRegion()) {
    // Reached from then and else alike, since the parent was handled above and join is handled
    // below.
    successors.push_back(&getJoinRegion());
  } else {
    successors.push_back(RegionSuccessor::parent());
  }
}

// test.region_if %0: i32 -> i32 then { ... } else { ... } join { ... }

constexpr dosk::StringRef regionIfKeywords[] = {"then", "else", "join"};

dosk::ParseResult RegionIfOp::parse(OpAsmParser &parser, OperationState &state) {
  dosk::SmallVector<OpAsmParser::UnresolvedOperand, 2> operands;
  dosk::SmallVector<Type, 2> types;
  if (parser.parseOperandList(operands) || parser.parseColonTypeList(types) ||
      parser.parseArrowTypeList(state.types))
    return dosk::failure();
  // Regions are added in the order of the keywords, so region 0 belongs to then, 1 to else and 2
  // to join. The printer pairs them by the same index.
  for (const dosk::StringRef &keyword : regionIfKeywords)
    if (parser.parseKeyword(keyword) || parser.parseRegion(*state.addRegion()))
      return dosk::failure();
  // Operands are read as mere names, and can be resolved only once their types are known. This
  // also fails if the numbers of names and types differ.
  return parser.resolveOperands(operands, types, parser.getCurrentLocation(), state.operands);
}

void RegionIfOp::print(OpAsmPrinter &printer) {
  printer << " ";
  printer.printOperands((*this)->getOperands());
  printer << ": ";
  pyxo::detail::printJoined((*this)->getOperandTypes(), printer, [&](Type type) { printer << type; });
  printer.printArrowTypeList((*this)->getResultTypes());
  for (unsigned i = 0; i < 3; ++i) {
    printer << " " << regionIfKeywords[i] << " ";
    printer.printRegion((*this)->getRegion(i));
  }
}

}  // namespace test
