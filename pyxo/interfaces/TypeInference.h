#pragma once

#include "pyxo/ir/OpHandle.h"

namespace pyxo::detail {

/// Reports that given result types are not those that follow, when there is a location to report at; fails.
PYXO_EXPORT dosk::LogicalResult reportIncompatibleReturnTypes(std::optional<Location> location,
                                                              dosk::StringRef name, TypeRange inferred,
                                                              TypeRange given);

/// Infers the result types afresh and holds the given ones against them.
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

/// Ends the process for a builder that was asked to infer result types from pieces that have none.
[[noreturn]] PYXO_EXPORT void reportFatalInferReturnTypesError(OperationState &state);

}  // namespace pyxo::detail
