/*
 * Builds the model of an operation class from its description and hands it to the registry of
 * operation names.
 */
#include "pyxo/classes/OperationModel.h"

#include <algorithm>

namespace pyxo {

ClassOperationModel::ClassOperationModel(const OperationDescription &description, Dialect *dialect,
                                         const OperationHooks &hooks)
    : ClassOperationModel(description.name, dialect, hooks, description.hasTextFor) {
  // One group with a fixed number of blocks is enough, and 0 counts as fixed.
  limitsBlocks = std::any_of(description.regions.begin(), description.regions.end(),
                             [](const RegionGroup &group) { return group.blocks >= 0; });
}

void registerOperation(Dialect &dialect, const OperationDescription &description,
                       const OperationHooks &hooks) {
  std::unique_ptr<OperationName::Impl> model;
  // `ModelWithProperties` dereferences the table in its constructor, so a null table needs the
  // base model.
  if (description.properties)
    model = std::make_unique<ModelWithProperties>(description, &dialect, hooks);
  else
    model = std::make_unique<ClassOperationModel>(description, &dialect, hooks);
  RegisteredOperationName::insert(std::move(model), hooks.getAttributeNames());
}

}  // namespace pyxo
