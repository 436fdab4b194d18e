/*
 * Fills an `OperationState` for generated builders and sets up the base of adaptors. Type
 * inference reads the operands, attributes, properties and regions that the state already holds,
 * so these must be added before the result types. The building functions return no status; where
 * inference or property conversion fails, they end the process.
 */
#include "pyxo/classes/OperationBuilding.h"

#include "dosk/Process.h"
#include "pyxo/classes/OperationClass.h"
#include "pyxo/interfaces/TypeInference.h"

namespace pyxo {

static dosk::LogicalResult tryToInferTypes(OperationState &state, InferReturnTypesFn inferTypes) {
  // Types are collected in a local list first, so a failed inference adds none to the state.
  dosk::SmallVector<Type> types;
  PYXOContext *context = state.getContext();
  if (failed(inferTypes(context, state.location, state.operands, state.attributes.getDictionary(context),
                        state.getRawProperties(), state.regions, types)))
    return dosk::failure();
  state.addTypes(types);
  return dosk::success();
}

void addInferredTypes(OperationState &state, InferReturnTypesFn inferTypes) {
  if (failed(tryToInferTypes(state, inferTypes)))
    detail::reportFatalInferReturnTypesError(state);
}

void addTypesInferredFromLists(OperationState &state, InferReturnTypesFn inferTypes) {
  if (failed(tryToInferTypes(state, inferTypes)))
    dosk::report_fatal_error("Failed to infer result type(s).");
}

void addTypeOfFirstOperand(OperationState &state) {
  // `front()` requires an element, so this check must come first.
  if (state.operands.empty())
    dosk::report_fatal_error("Failed to infer result type(s).");
  state.addTypes(state.operands.front().getType());
}

// Adds one empty region for each group if no group is variadic: two single groups give two
// regions.
void addLists(OperationState &state, const OperationDescription &description, ValueRange operands,
              dosk::ArrayRef<NamedAttribute> attributes) {
  state.addOperands(operands);
  state.addAttributes(attributes);
  // A variadic group of regions is always the last. If there is one, the caller adds all regions.
  if (description.regions.empty() || !description.regions.back().isVariadic)
    for (size_t i = 0; i < description.regions.size(); ++i)
      state.addRegion();
}

void addListsWithProperties(OperationState &state, const OperationDescription &description,
                            ValueRange operands, dosk::ArrayRef<NamedAttribute> attributes) {
  addLists(state, description, operands, attributes);
  if (!description.properties || state.attributes.empty())
    return;
  // The state needs property storage of this class before the conversion below can fill it.
  description.properties->lifetime->getOrAdd(state);
  if (failed(state.setPropertiesFromAttribute(state.attributes.getDictionary(state.getContext()), nullptr)))
    dosk::report_fatal_error("Property conversion failed.");
}

// Keeps an entry for an empty range: lengths 2, 0 and 3 give [2, 0, 3], from which the flat list
// of five values can be split again.
DenseI32ArrayAttr getRangeSizes(Builder &builder, dosk::ArrayRef<ValueRange> ranges) {
  dosk::SmallVector<int32_t> sizes;
  for (ValueRange range : ranges)
    sizes.push_back(static_cast<int32_t>(range.size()));
  return builder.getDenseI32ArrayAttr(sizes);
}

AdaptorBase::AdaptorBase(Operation *op)
    : attributes(op->getDiscardableAttrDictionary()),
      operationName(op->getName()),
      regions(op->getRegions()) {}

AdaptorBase::AdaptorBase(DictionaryAttr attributes, dosk::StringRef operationName, RegionRange regions)
    : attributes(attributes), regions(regions) {
  // The context needed to create the name comes from the dictionary, so with null attributes the
  // name stays unset.
  if (attributes)
    this->operationName.emplace(operationName, attributes.getContext());
}

}  // namespace pyxo
