#pragma once

#include <cstddef>

namespace pyxo::tests {

/// Ends the process with a word of explanation when this thread holds more memory than `limit` bytes beyond
/// what it held at the start. Only the address sanitizer can tell; in other builds it does nothing.
class MemoryWatch {
public:
  explicit MemoryWatch(size_t limit);
  ~MemoryWatch();
  MemoryWatch(const MemoryWatch &) = delete;
};

}  // namespace pyxo::tests
