#include "dosk/BumpAllocator.h"

#include <cstdlib>

#include "dosk/Process.h"

namespace dosk {

BumpAllocator::~BumpAllocator() {
  for (void *slab : slabs)
    std::free(slab);
}

void *BumpAllocator::allocateSlowly(size_t size, size_t alignment) {
  // The size of new slabs doubles after every four slabs, at most eight times.
  constexpr size_t smallestSlab = 4096;
  constexpr size_t mostDoublings = 8;
  size_t slabSize = smallestSlab << std::min(slabs.size() / 4, mostDoublings);
  // A large piece gets its own slab, so that the rest of the current slab stays usable.
  bool isLarge = size + alignment > slabSize / 2;
  void *slab = size > SIZE_MAX - alignment ? nullptr : std::malloc(isLarge ? size + alignment : slabSize);
  if (!slab)
    reportOutOfMemory();
  slabs.push_back(slab);
  uintptr_t start = (reinterpret_cast<uintptr_t>(slab) + alignment - 1) & ~(alignment - 1);
  if (!isLarge) {
    position = start + size;
    end = reinterpret_cast<uintptr_t>(slab) + slabSize;
  }
  return reinterpret_cast<void *>(start);
}

}  // namespace dosk
