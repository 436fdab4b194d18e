#pragma once

#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <vector>

#include "dosk/ArrayRef.h"
#include "dosk/StringRef.h"

namespace dosk {

/// Memory that is given back all at once. Copies of arrays and text are made in it.
class BumpAllocator {
public:
  BumpAllocator() = default;
  BumpAllocator(const BumpAllocator &) = delete;
  BumpAllocator &operator=(const BumpAllocator &) = delete;
  ~BumpAllocator() {
    for (void *slab : slabs)
      std::free(slab);
  }

  void *allocate(size_t size, size_t alignment) {
    uintptr_t start = (position + alignment - 1) & ~(alignment - 1);
    if (start + size <= end && start >= position) {
      position = start + size;
      return reinterpret_cast<void *>(start);
    }
    return allocateSlowly(size, alignment);
  }
  template <class T>
  T *allocate(size_t count = 1) {
    return static_cast<T *>(allocate(count * sizeof(T), alignof(T)));
  }

  /// An empty array has no data.
  template <class T>
  ArrayRef<T> copyInto(ArrayRef<T> elements) {
    if (elements.empty())
      return ArrayRef<T>();
    T *copy = allocate<T>(elements.size());
    std::uninitialized_copy(elements.begin(), elements.end(), copy);
    return ArrayRef<T>(copy, elements.size());
  }
  /// A terminating NUL follows the copy; an empty text has no data.
  StringRef copyInto(StringRef text) {
    if (text.empty())
      return StringRef();
    char *copy = allocate<char>(text.size() + 1);
    std::memcpy(copy, text.data(), text.size());
    copy[text.size()] = 0;
    return StringRef(copy, text.size());
  }

private:
  [[gnu::noinline]] void *allocateSlowly(size_t size, size_t alignment) {
    constexpr size_t smallestSlab = 4096;
    constexpr size_t largestSlab = 1 << 20;
    size_t needed = size + alignment;
    size_t slabSize = std::min(largestSlab, smallestSlab << std::min<size_t>(slabs.size() / 4, 8));
    bool isLarge = needed > slabSize / 2;
    void *slab = std::malloc(isLarge ? needed : slabSize);
    if (!slab)
      std::abort();
    slabs.push_back(slab);
    uintptr_t start = (reinterpret_cast<uintptr_t>(slab) + alignment - 1) & ~(alignment - 1);
    // A large piece has a slab of its own, so that the rest of the current one is not lost.
    if (!isLarge) {
      position = start + size;
      end = reinterpret_cast<uintptr_t>(slab) + slabSize;
    }
    return reinterpret_cast<void *>(start);
  }

  uintptr_t position = 0;
  uintptr_t end = 0;
  std::vector<void *> slabs;
};

}  // namespace dosk
