#pragma once

namespace pyxo {

/// Whether an operation may be executed although the program might never reach it.
enum class Speculatability {
  NotSpeculatable,
  Speculatable,
  /// Speculatable only if all nested operations are speculatable.
  RecursivelySpeculatable,
};

}  // namespace pyxo
