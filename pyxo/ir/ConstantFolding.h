#pragma once

#include "dosk/APFloat.h"
#include "dosk/APInt.h"
#include "dosk/Function.h"
#include "pyxo/ir/Attribute.h"

namespace pyxo {

// These functions fold operations that compute integers from floats, one element at a time. The operands must
// be floats, or constants with float elements, and all have the same type. Otherwise, or without a result
// type, the functions return null.

PYXO_EXPORT Attribute constFoldUnaryOp(Attribute operand, Type resultType,
                                       dosk::function_ref<dosk::APInt(const dosk::APFloat &)> calculate);
PYXO_EXPORT Attribute
constFoldBinaryOp(Attribute left, Attribute right, Type resultType,
                  dosk::function_ref<dosk::APInt(const dosk::APFloat &, const dosk::APFloat &)> calculate);

}  // namespace pyxo
