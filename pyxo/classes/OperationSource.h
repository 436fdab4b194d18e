#pragma once

// The headers that the sources of generated operation classes include.

#include <cstddef>

#include "pyxo/classes/ConstraintChecks.h"
#include "pyxo/classes/FormParser.h"
#include "pyxo/classes/FormPrinter.h"
#include "pyxo/classes/OperationBuilding.h"
#include "pyxo/classes/OperationClass.h"
#include "pyxo/classes/OperationEffects.h"
#include "pyxo/classes/PropertyKinds.h"
#include "pyxo/classes/TextConditions.h"
