#pragma once

#include <cstddef>

namespace pyxo::host {

/// Prepares the heap for a program that is read from an input of this size. A large program fills its memory
/// once, and most of that time goes into page faults; huge pages and a large first block avoid them.
/// `bench/yardstick` shows the effect: reading takes two thirds of the time.
void prepareHeap(size_t inputSize);

}  // namespace pyxo::host
