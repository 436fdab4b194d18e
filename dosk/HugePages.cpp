/*
 * Advises the kernel to back a memory range with huge pages.
 */
#include "dosk/HugePages.h"

#include <sys/mman.h>

#include <cstdint>

namespace dosk {

void useHugePages(void *begin, size_t size) {
  constexpr uintptr_t pageSize = 2 << 20;
  // Rounds up to 2 MiB, so 0x300000 becomes 0x400000 and memory before the range is left alone.
  uintptr_t start = (reinterpret_cast<uintptr_t>(begin) + pageSize - 1) / pageSize * pageSize;
  uintptr_t end = reinterpret_cast<uintptr_t>(begin) + size;
  if (start < end)
    madvise(reinterpret_cast<void *>(start), end - start, MADV_HUGEPAGE);
}

}  // namespace dosk
