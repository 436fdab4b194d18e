#pragma once

#include "pyxo/ir/OpHandle.h"

namespace pyxo {

/// The attribute that a constant-like operation folds to; null when the value comes from anything else.
/// Changes nothing.
PYXO_EXPORT Attribute getConstantValue(Value value);

namespace detail {

/// Matches a value that a constant-like operation gives, and keeps its attribute when that is of class
/// `AttributeT`.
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
