#pragma once

#include <cstddef>

namespace pyxo::tests {

/// Ends the process with a message if this thread allocates more than `limit` bytes. Works only with the
/// address sanitizer.
class MemoryWatch {
public:
  explicit MemoryWatch(size_t limit);
  ~MemoryWatch();
  MemoryWatch(const MemoryWatch &) = delete;
};

}  // namespace pyxo::tests
