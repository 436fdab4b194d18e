#pragma once

#include <cstddef>

namespace pyxo::host {

/// Prepares the heap for a program that is read from an input of this size. Filling the memory of a large
/// program takes long, mostly because of page faults. Huge pages and a large first block avoid them: reading
/// then takes a third less time, as `bench/yardstick` shows.
void prepareHeap(size_t inputSize);

}  // namespace pyxo::host
