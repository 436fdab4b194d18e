#pragma once

#include "pyxo/text/OpAsmParser.h"

namespace pyxo::function_interface_impl {

/// Creates the type of a function. May return null to refuse the types, and set `error` to the reason.
using FunctionTypeBuilder = dosk::function_ref<Type(
    dosk::ArrayRef<Type> arguments, dosk::ArrayRef<Type> results, bool isVariadic, std::string &error)>;

/// Reads the text that `printFunctionOp` writes. A "{" after the attributes always begins the body.
/// `allowVariadic` allows "..." at the end of the arguments. The type and the attributes of arguments and
/// results are stored under the given names.
PYXO_EXPORT dosk::ParseResult parseFunctionOp(OpAsmParser &parser, OperationState &state, bool allowVariadic,
                                              StringAttr typeAttributeName, FunctionTypeBuilder buildType,
                                              StringAttr argumentAttributesName,
                                              StringAttr resultAttributesName);

/// The part of a function before its attributes. Missing parts are null.
struct FunctionHead {
  ArrayAttr argumentAttributes;
  TypeAttr type;
  ArrayAttr resultAttributes;
  StringAttr name;
  StringAttr visibility;
};
/// Like the first `parseFunctionOp`, but returns the head in `head` instead of adding it to the attributes.
PYXO_EXPORT dosk::ParseResult parseFunctionOp(OpAsmParser &parser, OperationState &state, bool allowVariadic,
                                              FunctionTypeBuilder buildType, FunctionHead &head);

}  // namespace pyxo::function_interface_impl
