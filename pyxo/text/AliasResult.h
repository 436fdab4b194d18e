#pragma once

namespace pyxo {

/// The result of a hook that was asked for an alias.
enum class AliasResult {
  /// The hook suggests no alias. Without any alias, the attribute or type is printed in full.
  NoAlias,
  /// The hook suggests an alias, which another hook may replace by a `FinalAlias`.
  OverridableAlias,
  /// The hook suggests an alias, which no other hook may replace.
  FinalAlias,
};

}  // namespace pyxo
