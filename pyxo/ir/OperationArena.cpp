#include "pyxo/ir/OperationArena.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <new>
#include <utility>

#include "dosk/Process.h"

#ifdef __SANITIZE_ADDRESS__
// A function of the address sanitizer: makes it report later accesses to the given memory.
extern "C" void __asan_poison_memory_region(const volatile void *begin, size_t size);
#else
static void __asan_poison_memory_region(const volatile void *, size_t) {}
#endif

namespace pyxo {

struct OperationArena::Chunk {
  /// After `closeChunk`, the number of objects in the chunk that still exist. Before that, the arena counts
  /// new objects in `made`, which needs no atomic operations. `users` begins with `usersOfOpenChunk`, so that
  /// it can't reach 0 meanwhile.
  std::atomic<uint32_t> users;

  void drop(uint32_t count) {
    if (users.fetch_sub(count, std::memory_order_acq_rel) == count)
      std::free(this);
  }
};

/// The first value of `Chunk::users`. Greater than the number of objects in any chunk.
static constexpr uint32_t usersOfOpenChunk = 1 << 30;
/// The offset of the first object in a chunk. A multiple of 16 bytes.
static constexpr size_t chunkHead = 16;

constinit thread_local OperationArena *OperationArena::current = nullptr;

OperationArena::OperationArena() : outer(std::exchange(current, this)) {}
OperationArena::~OperationArena() {
  closeChunk();
  current = outer;
}

char *OperationArena::allocateAlone(size_t size, uint32_t &offset) {
  offset = 0;
  void *memory = std::malloc(size);
  if (!memory)
    dosk::reportOutOfMemory();
  return static_cast<char *>(memory);
}

bool OperationArena::openChunk(size_t size) {
  // A larger operation gets its own memory. Otherwise, a large part of the previous chunk could stay unused.
  constexpr size_t largestOperation = largestChunk / 8;
  if (size > largestOperation)
    return false;
  closeChunk();
  // The first chunk is small and the next ones grow, so that small programs need little memory.
  chunkSize = std::max(std::min(chunkSize * 2, largestChunk), size + chunkHead);
  uint32_t offset;
  char *memory = allocateAlone(chunkSize, offset);
  chunk = new (memory) Chunk{usersOfOpenChunk};
  next = memory + chunkHead;
  left = chunkSize - chunkHead;
  return true;
}

void OperationArena::closeChunk() {
  if (chunk)
    chunk->drop(usersOfOpenChunk - made);
  chunk = nullptr;
  made = 0;
}

void OperationArena::release(char *memory, size_t size, uint32_t offset) {
  if (offset == 0)
    return std::free(memory);
  __asan_poison_memory_region(memory, size);
  reinterpret_cast<Chunk *>(memory - offset * unit)->drop(1);
}

void *AmongOperations::operator new(size_t size) {
  uint32_t offset;
  char *memory = OperationArena::allocate(OperationArena::unit + size, offset);
  *reinterpret_cast<uint32_t *>(memory) = offset;
  return memory + OperationArena::unit;
}

void AmongOperations::operator delete(void *object, size_t size) {
  char *memory = static_cast<char *>(object) - OperationArena::unit;
  OperationArena::release(memory, OperationArena::unit + size, *reinterpret_cast<uint32_t *>(memory));
}

}  // namespace pyxo
