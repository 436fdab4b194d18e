#pragma once

#include "pyxo/ir/OpHandle.h"

namespace pyxo {

/// The attribute to which a constant-like operation folds. Null if another operation or a block defines the
/// value. Changes nothing.
PYXO_EXPORT Attribute getConstantValue(Value value);

namespace detail {

/// Matches results of constant-like operations if their attribute has the class `AttributeT`. Stores the
/// attribute in `bound`.
template <class AttributeT>
struct constant_op_binder {
  AttributeT *bound;

  bool match(Value value) const {
    Attribute found = getConstantValue(value);
    if (!isa<AttributeT>(found))
      return false;
    if (bound)
      *bound = cast<AttributeT>(found);
    return true;
  }
};

}  // namespace detail

template <class AttributeT>
detail::constant_op_binder<AttributeT> m_Constant(AttributeT *bound) {
  return {bound};
}
inline detail::constant_op_binder<Attribute> m_Constant() { return {nullptr}; }

template <class Pattern>
bool matchPattern(Value value, const Pattern &pattern) {
  return value && pattern.match(value);
}

}  // namespace pyxo
