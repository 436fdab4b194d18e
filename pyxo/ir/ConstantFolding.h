#pragma once

#include "dosk/APFloat.h"
#include "dosk/APInt.h"
#include "dosk/Function.h"
#include "pyxo/ir/Attribute.h"

namespace pyxo {

// These functions fold operations that compute integers from floats, one element at a time. The operands are
// single floats, or constants of a shaped type. The functions return null if an operand is null or something
// else, if the operands differ in kind or type, or if there is no result type.

PYXO_EXPORT Attribute constFoldUnaryOp(Attribute operand, Type resultType,
                                       dosk::function_ref<dosk::APInt(const dosk::APFloat &)> calculate);
PYXO_EXPORT Attribute
constFoldBinaryOp(Attribute left, Attribute right, Type resultType,
                  dosk::function_ref<dosk::APInt(const dosk::APFloat &, const dosk::APFloat &)> calculate);

}  // namespace pyxo
