#pragma once

#include <cstddef>
#include <cstdint>

#include "pyxo/Export.h"

namespace pyxo {

/// Memory for operations and blocks that are created one after the other, for example by a reader. While an
/// arena exists, it provides the memory for all operations and blocks that its thread creates. They are then
/// close together in memory, and need no allocations of their own.
///
/// The memory consists of chunks. A chunk is released when all objects in it are destroyed. This can happen
/// at any time and on any thread.
class PYXO_EXPORT OperationArena {
public:
  OperationArena();
  OperationArena(const OperationArena &) = delete;
  OperationArena &operator=(const OperationArena &) = delete;
  ~OperationArena();

  /// Each object in a chunk stores its offset from the start of the chunk, in units of this many bytes.
  static constexpr size_t unit = 8;
  /// All offsets in a chunk of this size fit into `Operation::offsetInChunk`.
  static constexpr size_t largestChunk = 1 << 16;

  /// Allocates `size` bytes, which must be a multiple of the unit. If `isWide` is true, aligns them to 16
  /// bytes. Sets `offset` to the offset in the chunk, or to 0 if the memory is in no chunk: without an arena,
  /// and for large objects.
  static char *allocate(size_t size, uint32_t &offset, bool isWide = false) {
    OperationArena *arena = current;
    return arena ? arena->allocateHere(size, offset, isWide) : allocateAlone(size, offset);
  }
  /// Releases memory from `allocate`.
  static void release(char *memory, size_t size, uint32_t offset);

private:
  struct Chunk;

  char *allocateHere(size_t size, uint32_t &offset, bool isWide) {
    size_t gap = isWide ? reinterpret_cast<uintptr_t>(next) % 16 : 0;
    if (gap + size > left) [[unlikely]] {
      if (!openChunk(size))
        return allocateAlone(size, offset);
      gap = 0;
    }
    char *memory = next + gap;
    next = memory + size;
    left -= gap + size;
    ++made;
    offset = static_cast<uint32_t>(static_cast<size_t>(memory - reinterpret_cast<char *>(chunk)) / unit);
    return memory;
  }
  static char *allocateAlone(size_t size, uint32_t &offset);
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

/// The base of classes whose objects are created by `new` and should be close to the operations in memory.
/// The offset in the chunk is stored in front of the object.
struct PYXO_EXPORT AmongOperations {
  static void *operator new(size_t size);
  static void operator delete(void *object, size_t size);
};

}  // namespace pyxo
