#pragma once

#include "pyxo/classes/ValueClasses.h"
#include "pyxo/classes/ValueParser.h"
#include "pyxo/ir/ParametricStorage.h"

// What the sources of generated attribute and type classes stand on.
