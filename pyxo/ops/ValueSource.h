#pragma once

#include "pyxo/ir/ParametricStorage.h"
#include "pyxo/ops/ValueClasses.h"
#include "pyxo/ops/ValueParser.h"

// What the sources of generated attribute and type classes stand on.
