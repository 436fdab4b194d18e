#pragma once

#include "pyxo/ir/OpHandle.h"

namespace pyxo::detail {

/// Returns failure. If there is a location, also reports that the given types differ from the inferred ones.
PYXO_EXPORT dosk::LogicalResult reportIncompatibleReturnTypes(std::optional<Location> location,
                                                              dosk::StringRef name, TypeRange inferred,
                                                              TypeRange given);

/// Infers the result types and compares them with the given ones.
template <class ConcreteOp>
dosk::LogicalResult refineReturnTypes(PYXOContext *context, std::optional<Location> location,
                                      ValueRange operands, DictionaryAttr attributes, PropertyRef properties,
                                      RegionRange regions, dosk::SmallVectorImpl<Type> &types) {
  dosk::SmallVector<Type, 4> inferred;
  if (failed(ConcreteOp::inferReturnTypes(context, location, operands, attributes, properties, regions,
                                          inferred)))
    return dosk::failure();
  if (ConcreteOp::isCompatibleReturnTypes(inferred, types))
    return dosk::success();
  return reportIncompatibleReturnTypes(location, ConcreteOp::getOperationName(), inferred, types);
}

/// Ends the process because a builder couldn't infer the result types.
[[noreturn]] PYXO_EXPORT void reportFatalInferReturnTypesError(OperationState &state);

}  // namespace pyxo::detail
