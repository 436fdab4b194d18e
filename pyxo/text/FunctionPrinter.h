#pragma once

#include "pyxo/interfaces/FunctionOpInterface.h"
#include "pyxo/text/OpAsmPrinter.h"

namespace pyxo::function_interface_impl {

/// Prints a function after its name:
///   private @name(%a: i32 {test.x}, %b: f32) -> (i32 {test.y}) attributes {test.z} { ... }
/// A declaration has types instead of arguments. The three names are those of attributes that this text
/// already contains.
PYXO_EXPORT void printFunctionOp(OpAsmPrinter &printer, FunctionOpInterface function, bool isVariadic,
                                 dosk::StringRef typeAttributeName, StringAttr argumentAttributesName,
                                 StringAttr resultAttributesName);
/// Uses the usual names of these attributes.
PYXO_EXPORT void printFunctionOp(OpAsmPrinter &printer, FunctionOpInterface function);

}  // namespace pyxo::function_interface_impl
