#pragma once

#include "pyxo/classes/AttrOrTypeClasses.h"
#include "pyxo/classes/AttrOrTypeParser.h"
#include "pyxo/ir/ParametricStorage.h"

// The headers that the generated sources of attribute and type classes include.
