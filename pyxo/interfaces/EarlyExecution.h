#pragma once

namespace pyxo {

/// Whether an operation may run although the program might not have got to it.
enum class Speculatability {
  NotSpeculatable,
  Speculatable,
  /// Only if everything nested in it may.
  RecursivelySpeculatable,
};

}  // namespace pyxo
