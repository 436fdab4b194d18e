#pragma once

#include "pyxo/text/OpAsmParser.h"

namespace pyxo::function_interface_impl {

/// Makes the type of a function of its argument and result types. Null refuses them, for the reason in
/// `error`.
using FunctionTypeBuilder = dosk::function_ref<Type(
    dosk::ArrayRef<Type> arguments, dosk::ArrayRef<Type> results, bool isVariadic, std::string &error)>;

/// Reads what `printFunctionOp` writes. `allowVariadic` lets "..." end the arguments. The three names are
/// those of the attributes that take the type and the dictionaries of arguments and results.
PYXO_EXPORT dosk::ParseResult parseFunctionOp(OpAsmParser &parser, OperationState &state, bool allowVariadic,
                                              StringAttr typeAttributeName, FunctionTypeBuilder buildType,
                                              StringAttr argumentAttributesName,
                                              StringAttr resultAttributesName);
/// For functions of a plain function type. The first attributes of their class are "arg_attrs",
/// "function_type" and "res_attrs".
PYXO_EXPORT dosk::ParseResult parseFunctionOp(OpAsmParser &parser, OperationState &state);

}  // namespace pyxo::function_interface_impl
