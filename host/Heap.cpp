#include "host/Heap.h"

#include <malloc.h>
#include <unistd.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>

#include "dosk/HugePages.h"

namespace pyxo::host {

void prepareHeap(size_t inputSize) {
  constexpr size_t smallestInput = 1 << 20;
  if (inputSize < smallestInput)
    return;

  // Reserves at most 64 times the input size: an operation takes five bytes in bytecode and about 200 in
  // memory. Unused memory costs nothing.
  size_t memory = static_cast<size_t>(sysconf(_SC_PHYS_PAGES)) * static_cast<size_t>(sysconf(_SC_PAGESIZE));
  size_t room = std::min({inputSize * 64, memory / 2, size_t(INT32_MAX)});
  constexpr size_t largestBlock = 32 << 20;
  mallopt(M_MMAP_THRESHOLD, largestBlock);
  mallopt(M_TRIM_THRESHOLD, INT32_MAX);
  mallopt(M_TOP_PAD, static_cast<int>(room));

  // Allocates a block, so that the heap grows by `room` at once. Without `volatile`, the compiler would
  // remove the calls of `malloc` and `free`.
  char *start = static_cast<char *>(sbrk(0));
  void *volatile block = std::malloc(largestBlock / 2);
  std::free(block);
  // From now on, the heap grows in steps of `largestBlock`. If it grew by `room` again, it could exceed the
  // memory limit of the process.
  mallopt(M_TOP_PAD, largestBlock);
  dosk::useHugePages(start, static_cast<size_t>(static_cast<char *>(sbrk(0)) - start));
}

}  // namespace pyxo::host
