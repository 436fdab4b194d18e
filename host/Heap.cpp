#include "host/Heap.h"

#include <malloc.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>

namespace pyxo::host {

void prepareHeap(size_t inputSize) {
  constexpr size_t smallestInput = 1 << 20;
  if (inputSize < smallestInput)
    return;

  // An operation of five bytes of bytecode takes some two hundred in memory. What is not used costs nothing.
  size_t memory = static_cast<size_t>(sysconf(_SC_PHYS_PAGES)) * static_cast<size_t>(sysconf(_SC_PAGESIZE));
  size_t room = std::min({inputSize * 64, memory / 2, size_t(INT32_MAX)});
  constexpr size_t largestBlock = 32 << 20;
  mallopt(M_MMAP_THRESHOLD, largestBlock);
  mallopt(M_TRIM_THRESHOLD, INT32_MAX);
  mallopt(M_TOP_PAD, static_cast<int>(room));

  // The heap grows by all of it when it has no place for a block.
  constexpr uintptr_t pageSize = 2 << 20;
  uintptr_t start = (reinterpret_cast<uintptr_t>(sbrk(0)) + pageSize - 1) / pageSize * pageSize;
  void *volatile block = std::malloc(largestBlock / 2);  // else the compiler leaves out both calls
  std::free(block);
  uintptr_t end = reinterpret_cast<uintptr_t>(sbrk(0));
  if (start < end)
    madvise(reinterpret_cast<void *>(start), end - start, MADV_HUGEPAGE);
}

}  // namespace pyxo::host
