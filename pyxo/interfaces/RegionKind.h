#pragma once

namespace pyxo {

/// What the order of operations in a region means.
enum class RegionKind {
  /// They run one after the other; a value is used after its definition only.
  SSACFG,
  /// It means nothing, and values may be used before their definition.
  Graph,
};

}  // namespace pyxo
