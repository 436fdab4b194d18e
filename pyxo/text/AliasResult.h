#pragma once

namespace pyxo {

/// What somebody who was asked to name an attribute or type has answered.
enum class AliasResult {
  /// Nothing was written: the value prints in full.
  NoAlias,
  /// The name that was written serves, unless another source has one too.
  OverridableAlias,
  /// No other source may replace the name that was written.
  FinalAlias,
};

}  // namespace pyxo
