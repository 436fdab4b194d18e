#pragma once

#include <cstddef>
#include <functional>
#include <memory>

namespace pyxo::bench {

/// Notes how much memory the process takes from now on.
class MemoryMeter {
public:
  MemoryMeter();

  /// The most that it took at any time, beyond what it had at the start.
  size_t getPeak() const;
  /// What is allocated now, beyond what was allocated at the start.
  size_t getHeld() const;

private:
  size_t residentAtStart;
  size_t allocatedAtStart;
};

struct MemoryUse {
  size_t peak;
  size_t held;
};

/// What it takes to make something, and to have it. It is made in a process of its own, so that measuring
/// leaves the heap of this one as it is.
MemoryUse measureMemory(const std::function<std::shared_ptr<void>()> &make);

}  // namespace pyxo::bench
