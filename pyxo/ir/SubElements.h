#pragma once

#include "pyxo/ir/Attribute.h"
#include "pyxo/ir/Type.h"

namespace pyxo::detail {

/// Rebuilds an attribute with others in place of some inside it, in types too. `replace` sees each before
/// what it holds, and answers null to have it looked into, or else what takes its place: perhaps the same
/// one. What is there several times is looked into once; types that contain themselves stay as they are.
PYXO_EXPORT Attribute replaceAttributes(Attribute attribute,
                                        dosk::function_ref<Attribute(Attribute)> replace);

}  // namespace pyxo::detail
