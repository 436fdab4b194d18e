#pragma once

#include <cstddef>
#include <cstdint>

#include "pyxo/Export.h"

namespace pyxo {

/// Memory for operations that are made one after the other, as readers make them. They lie close together,
/// and none pays for an allocation of its own.
///
/// The memory comes in chunks. Each stays until the last operation in it is destroyed, whenever and on
/// whatever thread that is, and goes back as a whole: programs never hold more than they did when they were
/// read.
class PYXO_EXPORT OperationArena {
public:
  OperationArena() = default;
  OperationArena(const OperationArena &) = delete;
  OperationArena &operator=(const OperationArena &) = delete;
  ~OperationArena() { closeChunk(); }

  /// Operations know their place in a chunk by its distance from the start, in units of so many bytes.
  static constexpr size_t unit = 8;
  static constexpr size_t largestChunk = 1 << 16;

  /// Room for an operation of `size` bytes, a multiple of the unit. `place` becomes its distance from the
  /// start of the chunk, or 0 for one that is too large for any and is freed by itself.
  char *allocate(size_t size, uint32_t &place) {
    if (size > left) [[unlikely]]
      if (!openChunk(size)) {
        place = 0;
        return allocateAlone(size);
      }
    char *memory = next;
    next += size;
    left -= size;
    ++made;
    place = static_cast<uint32_t>((memory - reinterpret_cast<char *>(chunk)) / unit);
    return memory;
  }
  /// Lets what comes next begin at a multiple of 16 bytes.
  void align() {
    size_t gap = reinterpret_cast<uintptr_t>(next) % 16;
    if (gap < left) {
      next += gap;
      left -= gap;
    }
  }
  /// Gives back what `allocate` gave.
  static void release(char *memory, size_t size, uint32_t place);
  static char *allocateAlone(size_t size);

private:
  struct Chunk;

  bool openChunk(size_t size);
  void closeChunk();

  Chunk *chunk = nullptr;
  char *next = nullptr;
  size_t left = 0;
  size_t chunkSize = 1 << 10;
  uint32_t made = 0;
};

}  // namespace pyxo
