#pragma once

// What the sources of generated operation classes stand on.

#include <cstddef>

#include "pyxo/ops/ConstraintTests.h"
#include "pyxo/ops/FormParser.h"
#include "pyxo/ops/FormPrinter.h"
#include "pyxo/ops/OperationBuilding.h"
#include "pyxo/ops/OperationClass.h"
#include "pyxo/ops/OperationEffects.h"
#include "pyxo/ops/PropertyKinds.h"
#include "pyxo/ops/TextConditions.h"
