/*
 * Handles the failures of result type inference and verifies an operation by running its inference
 * again on its present operands, attributes and regions. The verifier returns failure with a
 * diagnostic, while the function for builders ends the process.
 */
#include "pyxo/interfaces/TypeInference.h"

#include "dosk/Stream.h"
#include "pyxo/interfaces/InferTypeOpInterface.h"

namespace pyxo::detail {

using dosk::LogicalResult;

LogicalResult reportIncompatibleReturnTypes(std::optional<Location> location, dosk::StringRef name,
                                            TypeRange inferred, TypeRange given) {
  return emitOptionalError(location, "'", name, "' op inferred type(s) ", inferred,
                           " are incompatible with return type(s) of operation ", given);
}

void reportFatalInferReturnTypesError(OperationState &state) {
  std::string text = "Failed to infer result type(s):\n  \"" + state.name.getStringRef().str() + "\" with " +
                     std::to_string(state.operands.size()) + " operand(s) of type(s) (";
  dosk::raw_string_ostream stream(text);
  const char *separator = "";
  for (Value operand : state.operands) {
    // A null operand is printed as a null type, because calling getType on it would crash before
    // the message is out.
    stream << separator << (operand ? operand.getType() : Type());
    separator = ", ";
  }
  stream << ") and " << state.regions.size() << " region(s)";
  dosk::report_fatal_error(stream.str());
}

LogicalResult verifyInferredResultTypes(Operation *op) {
  // A copy, since refineReturnTypes takes a list that it may change.
  dosk::SmallVector<Type, 4> types(op->getResultTypes().begin(), op->getResultTypes().end());
  // Must be created before the inference runs, so that it counts the errors reported there. The
  // general message below is added only if there were none.
  ErrorCounter errors;
  if (succeeded(InferTypeOpInterface(op).refineReturnTypes(
          op->getContext(), op->getLoc(), op->getOperands(), op->getDiscardableAttrDictionary(),
          op->getPropertiesStorage(), op->getRegions(), types)))
    return dosk::success();
  if (errors.getCount() == 0)
    return op->emitOpError("failed to infer result type(s)");
  return dosk::failure();
}

}  // namespace pyxo::detail
