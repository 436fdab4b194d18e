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

/// What the text of a function says before its attributes; null where it says nothing.
struct FunctionHead {
  ArrayAttr argumentAttributes;
  TypeAttr type;
  ArrayAttr resultAttributes;
  StringAttr name;
  StringAttr visibility;
};
/// The same for whoever keeps the head himself.
PYXO_EXPORT dosk::ParseResult parseFunctionOp(OpAsmParser &parser, OperationState &state, bool allowVariadic,
                                              FunctionTypeBuilder buildType, FunctionHead &head);

}  // namespace pyxo::function_interface_impl
