#pragma once

#include <cstddef>

namespace pyxo::host {

/// Readies the heap for the program that an input of so many bytes becomes. Large programs fill their memory
/// once and mostly wait for the system to hand out pages, so these had better be large ones:
/// `bench/yardstick` shows reading take two thirds of the time.
void prepareHeap(size_t inputSize);

}  // namespace pyxo::host
