#pragma once

namespace pyxo::ptr {

/// What other threads may see of an atomic access, from the weakest promise to the strongest.
enum class AtomicOrdering {
  NotAtomic,
  Unordered,
  Monotonic,
  Acquire,
  Release,
  AcquireRelease,
  SequentiallyConsistent
};

/// What an atomic update does with the old value and its operand.
enum class AtomicBinOp { Exchange, Add, Subtract, And, Or, Xor, Minimum, Maximum };

}  // namespace pyxo::ptr
