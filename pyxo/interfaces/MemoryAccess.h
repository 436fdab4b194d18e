#pragma once

namespace pyxo::ptr {

/// The memory ordering of an atomic access, from the weakest to the strongest.
enum class AtomicOrdering {
  NotAtomic,
  Unordered,
  Monotonic,
  Acquire,
  Release,
  AcquireRelease,
  SequentiallyConsistent
};

/// How an atomic update combines the old value and its operand.
enum class AtomicBinOp { Exchange, Add, Subtract, And, Or, Xor, Minimum, Maximum };

}  // namespace pyxo::ptr
