/*
 * Gives modules and temporary casts their behavior: how they are built, how a module is read and
 * written as text, and when a cast folds away. Registration adds both operations to the builtin
 * dialect. Folding rests on `findOriginals`, which looks no further back than the cast that
 * defines the first value.
 */
#include "pyxo/ir/BuiltinOps.h"

#include "pyxo/ir/BuiltinDialect.h"
#include "pyxo/text/OpAsmParser.h"
#include "pyxo/text/OpAsmPrinter.h"

PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::ModuleOp)
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::UnrealizedConversionCastOp)

namespace pyxo {

void BuiltinDialect::registerOperations() {
  // The custom form always has a block, so it can't describe a module without one.
  RegisteredOperationName::insert(
      std::make_unique<ClassOperationModel>(ModuleOp::getOperationName(), this, operationHooks<ModuleOp>,
                                            [](Operation *op) { return !op->getRegion(0).empty(); }),
      ModuleOp::getAttributeNames());
  addOperations<UnrealizedConversionCastOp>();
}

// Modules.

void ModuleOp::build(OpBuilder &, OperationState &state) { state.addRegion()->emplaceBlock(); }

ModuleOp ModuleOp::create(Location location) {
  return OpBuilder(location.getContext()).create<ModuleOp>(location);
}

dosk::ParseResult ModuleOp::parse(OpAsmParser &parser, OperationState &state) {
  Region &body = *state.addRegion();
  if (parser.parseOptionalAttributeDictionaryWithKeyword(state.attributes) || parser.parseRegion(body))
    return dosk::failure();
  // A region that was parsed without blocks gets one here, so a parsed module has a block just
  // like one from `build`.
  if (body.empty())
    body.emplaceBlock();
  return dosk::success();
}

void ModuleOp::print(OpAsmPrinter &printer) {
  printer.printOptionalAttributeDictionaryWithKeyword((*this)->getDiscardableAttrs());
  printer << " ";
  printer.printRegion(getRegion(), /*entryArguments=*/true, /*terminators=*/true, /*emptyBlock=*/false);
}

// Casts.

void UnrealizedConversionCastOp::build(OpBuilder &, OperationState &state, TypeRange types, ValueRange inputs,
                                       dosk::ArrayRef<NamedAttribute> attributes) {
  state.addOperands(inputs);
  state.addAttributes(attributes);
  state.addTypes(types);
}

dosk::SmallVector<Value, 2> UnrealizedConversionCastOp::findOriginals(ValueRange values, TypeRange types) {
  if (values.getTypes() == types)
    return dosk::SmallVector<Value, 2>(values);
  // Example: if `%b` is the only result of a cast from `%a : i32` to `index`, casting `%b` back to
  // `i32` yields `%a`. The whole result list must match, so using one of two results doesn't undo
  // a cast.
  Operation *inner = values.empty() ? nullptr : values[0].getDefiningOp();
  if (!inner || !isa<UnrealizedConversionCastOp>(inner) || !(inner->getResults() == values) ||
      !(inner->getOperandTypes() == types))
    return {};
  return dosk::SmallVector<Value, 2>(inner->getOperands());
}

dosk::LogicalResult UnrealizedConversionCastOp::fold(FoldAdaptor,
                                                     dosk::SmallVectorImpl<OpFoldResult> &results) {
  dosk::SmallVector<Value, 2> originals = findOriginals(getInputs(), getOutputs().getTypes());
  // In a graph region, two casts may use each other's results. A cast can't be replaced by its own results.
  for (Value original : originals)
    if (original.getDefiningOp() == getOperation())
      return dosk::failure();
  // There is one original for each output, in the same order, because the type lists were equal.
  results.append(originals.begin(), originals.end());
  // An empty list means failure, which also covers a cast without inputs and outputs.
  return dosk::success(!originals.empty());
}

}  // namespace pyxo
