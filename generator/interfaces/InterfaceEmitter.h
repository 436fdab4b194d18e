#pragma once

#include "generator/interfaces/InterfaceModel.h"

namespace generator {

/// The header of an interface: its method table, the handle with which callers use it, the trait that classes
/// list, and the tables of a class and of a model from outside. `headerPrefix` is where the headers of the
/// set are found, as in "pyxo/interfaces/".
std::string emitInterfaceHeader(const InterfaceDefinition &definition, const InterfaceSet &interfaces,
                                const std::string &headerPrefix);

}  // namespace generator
