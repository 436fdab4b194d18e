#pragma once

#include "generator/interfaces/InterfaceModel.h"

namespace generator {

/// Generates the header of an interface: its method table, the class through which callers use it, the trait
/// that classes list, and the code that fills the method table. `headerPrefix` is the folder of the library's
/// interface headers, as in "pyxo/interfaces/".
std::string emitInterfaceHeader(const InterfaceDefinition &definition, const InterfaceSet &interfaces,
                                const std::string &headerPrefix);

}  // namespace generator
