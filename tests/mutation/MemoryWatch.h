#pragma once

#include <cstddef>

namespace pyxo::tests {

/// Ends the process with a message if the memory of this thread grows by more than `limit` bytes while the
/// object exists. Works only with the address sanitizer.
class MemoryWatch {
public:
  explicit MemoryWatch(size_t limit);
  ~MemoryWatch();
  MemoryWatch(const MemoryWatch &) = delete;
};

}  // namespace pyxo::tests
