#pragma once

#include "dosk/APFloat.h"
#include "dosk/APInt.h"
#include "dosk/Function.h"
#include "pyxo/ir/Attribute.h"

namespace pyxo {

// Folds of operations on floats that give integers, one element at a time. Operands are single floats or
// whole constants of a shaped type. Null when an operand is null or anything else, when two differ in kind or
// type, or without a result type.

PYXO_EXPORT Attribute constFoldUnaryOp(Attribute operand, Type resultType,
                                       dosk::function_ref<dosk::APInt(const dosk::APFloat &)> calculate);
PYXO_EXPORT Attribute
constFoldBinaryOp(Attribute left, Attribute right, Type resultType,
                  dosk::function_ref<dosk::APInt(const dosk::APFloat &, const dosk::APFloat &)> calculate);

}  // namespace pyxo
