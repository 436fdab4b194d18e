#pragma once

#include "pyxo/interfaces/FunctionOpInterface.h"
#include "pyxo/text/OpAsmPrinter.h"

namespace pyxo::function_interface_impl {

/// Prints what follows the operation name, such as `func.func`, in the text of a function:
///   private @name(%a: i32 {test.x}, %b: f32) -> (i32 {test.y}) attributes {test.z} { ... }
/// A declaration has types instead of arguments. The dictionary omits the attributes that the three name
/// parameters refer to, since the text before it already contains them.
PYXO_EXPORT void printFunctionOp(OpAsmPrinter &printer, FunctionOpInterface function, bool isVariadic,
                                 dosk::StringRef typeAttributeName, StringAttr argumentAttributesName,
                                 StringAttr resultAttributesName);
/// Prints a function whose attributes have the usual names: "function_type", "arg_attrs", "res_attrs".
PYXO_EXPORT void printFunctionOp(OpAsmPrinter &printer, FunctionOpInterface function);

}  // namespace pyxo::function_interface_impl
