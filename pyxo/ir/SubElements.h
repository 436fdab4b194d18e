#pragma once

#include "pyxo/ir/Attribute.h"
#include "pyxo/ir/Type.h"

namespace pyxo::detail {

/// Replaces attributes inside an attribute, including the ones inside types. Calls `replace` for each
/// attribute before its parts. If `replace` returns null, the parts are searched too. Otherwise, the result
/// replaces the attribute. Each distinct attribute is searched once. A type that contains itself stays
/// unchanged.
PYXO_EXPORT Attribute replaceAttributes(Attribute attribute,
                                        dosk::function_ref<Attribute(Attribute)> replace);

}  // namespace pyxo::detail
