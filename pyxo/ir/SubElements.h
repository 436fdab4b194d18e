#pragma once

#include "pyxo/ir/Attribute.h"
#include "pyxo/ir/Type.h"

namespace pyxo::detail {

/// Shows an attribute and every attribute inside it, in types too, each before what it holds. The callback
/// says whether to look inside.
PYXO_EXPORT void walkAttributes(Attribute attribute, dosk::function_ref<bool(Attribute)> callback);

/// Rebuilds an attribute with others in place of some inside it. `replace` answers null for what stays; what
/// it puts in place is not looked into. Types that contain themselves stay as they are.
PYXO_EXPORT Attribute replaceAttributes(Attribute attribute,
                                        dosk::function_ref<Attribute(Attribute)> replace);

}  // namespace pyxo::detail
