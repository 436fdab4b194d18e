#pragma once

#include <cstddef>
#include <functional>
#include <memory>

namespace pyxo::bench {

/// Measures the memory of this process from now on.
class MemoryMeter {
public:
  MemoryMeter();

  /// The highest amount of resident memory, minus the amount at the start.
  size_t getPeak() const;
  /// The currently allocated memory, minus the amount at the start.
  size_t getHeld() const;

private:
  size_t residentAtStart;
  size_t allocatedAtStart;
};

struct MemoryUse {
  size_t peak;
  size_t held;
};

/// Measures the memory that is needed to create an object and to keep it. Creates it in a process of its own,
/// so that the heap of this process doesn't change.
MemoryUse measureMemory(const std::function<std::shared_ptr<void>()> &make);

}  // namespace pyxo::bench
