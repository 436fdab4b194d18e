#pragma once

namespace pyxo {

/// Whether the order of operations in a region matters.
enum class RegionKind {
  /// Operations run in order; a value can only be used after its definition.
  SSACFG,
  /// The order has no meaning; a value can be used before its definition.
  Graph,
};

}  // namespace pyxo
