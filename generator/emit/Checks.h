#pragma once

#include "generator/emit/OperationFacts.h"
#include "generator/form/Form.h"
#include "generator/interfaces/InterfaceModel.h"

namespace generator {

/// Reports what makes no sense in a definition, each with what to do about it.
void checkOperation(const OperationFacts &facts, const std::vector<FormElement> &form,
                    const InterfaceSet &interfaces, Problems &problems);

}  // namespace generator
