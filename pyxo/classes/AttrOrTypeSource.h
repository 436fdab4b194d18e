#pragma once

#include "pyxo/classes/AttrOrTypeClasses.h"
#include "pyxo/classes/AttrOrTypeParser.h"
#include "pyxo/ir/ParametricStorage.h"

// What the sources of generated attribute and type classes stand on.
