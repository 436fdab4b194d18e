#pragma once

#include <cstddef>
#include <cstdint>

#include "pyxo/Export.h"

namespace pyxo {

/// Memory for operations and blocks that are made one after the other, as readers make them: as long as an
/// arena exists, all that its thread makes lies there. They lie close together, and none pays for an
/// allocation of its own.
///
/// The memory comes in chunks. Each stays until the last of what lies in it is destroyed, whenever and on
/// whatever thread that is, and goes back as a whole: programs never hold more than they did when they were
/// read.
class PYXO_EXPORT OperationArena {
public:
  OperationArena();
  OperationArena(const OperationArena &) = delete;
  OperationArena &operator=(const OperationArena &) = delete;
  ~OperationArena();

  /// Whatever lies in a chunk knows its place by its distance from the start, in units of so many bytes.
  static constexpr size_t unit = 8;
  static constexpr size_t largestChunk = 1 << 16;

  /// Room for `size` bytes, a multiple of the unit, that may have to begin at a multiple of 16. `place`
  /// becomes its distance from the start of the chunk, or 0 where there is no arena or no chunk is large
  /// enough.
  static char *allocate(size_t size, uint32_t &place, bool isWide = false) {
    OperationArena *arena = current;
    return arena ? arena->allocateHere(size, place, isWide) : allocateAlone(size, place);
  }
  /// Gives back what `allocate` gave.
  static void release(char *memory, size_t size, uint32_t place);

private:
  struct Chunk;

  char *allocateHere(size_t size, uint32_t &place, bool isWide) {
    size_t gap = isWide ? reinterpret_cast<uintptr_t>(next) % 16 : 0;
    if (gap + size > left) [[unlikely]] {
      if (!openChunk(size))
        return allocateAlone(size, place);
      gap = 0;
    }
    char *memory = next + gap;
    next = memory + size;
    left -= gap + size;
    ++made;
    place = static_cast<uint32_t>((memory - reinterpret_cast<char *>(chunk)) / unit);
    return memory;
  }
  static char *allocateAlone(size_t size, uint32_t &place);
  bool openChunk(size_t size);
  void closeChunk();

  Chunk *chunk = nullptr;
  char *next = nullptr;
  size_t left = 0;
  size_t chunkSize = 1 << 10;
  uint32_t made = 0;
  OperationArena *outer;
  static constinit thread_local OperationArena *current;
};

/// The base of what lies among operations and is made by `new`. Its place stands in front of it.
struct PYXO_EXPORT AmongOperations {
  static void *operator new(size_t size);
  static void operator delete(void *object, size_t size);
};

}  // namespace pyxo
