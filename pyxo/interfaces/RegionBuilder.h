#pragma once

#include <functional>

#include "dosk/ArrayRef.h"
#include "pyxo/ir/UniquedHandle.h"

namespace pyxo {

class Block;
class ImplicitLocOpBuilder;
class NamedAttribute;

namespace linalg {

/// Creates the body of a structured operation, given the attributes that the operation will have.
using RegionBuilder = std::function<void(ImplicitLocOpBuilder &builder, Block &block,
                                         dosk::ArrayRef<NamedAttribute> attributes, EmitErrorFn emitError)>;

}  // namespace linalg

}  // namespace pyxo
