#pragma once

#include <cstddef>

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

}  // namespace pyxo::bench
