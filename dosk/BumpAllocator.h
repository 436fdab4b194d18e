#pragma once

#include <cstdint>
#include <cstring>
#include <memory>
#include <vector>

#include "dosk/ArrayRef.h"
#include "dosk/Export.h"
#include "dosk/StringRef.h"

namespace dosk {

/// Memory for small objects that is freed all at once. No destructor of these objects is ever called.
class BumpAllocator {
public:
  BumpAllocator() = default;
  BumpAllocator(const BumpAllocator &) = delete;
  BumpAllocator &operator=(const BumpAllocator &) = delete;
  DOSK_EXPORT ~BumpAllocator();

  void *allocate(size_t size, size_t alignment) {
    uintptr_t start = (position + alignment - 1) & ~(alignment - 1);
    if (start <= end && size <= end - start) [[likely]] {
      position = start + size;
      return reinterpret_cast<void *>(start);
    }
    return allocateSlowly(size, alignment);
  }
  template <class T>
  T *allocate(size_t count = 1) {
    return static_cast<T *>(allocate(count * sizeof(T), alignof(T)));
  }

  /// Copies the elements. The copy of an empty array has a null data pointer.
  template <class T>
  ArrayRef<T> copyInto(ArrayRef<T> elements) {
    if (elements.empty())
      return ArrayRef<T>();
    T *copy = allocate<T>(elements.size());
    std::uninitialized_copy(elements.begin(), elements.end(), copy);
    return ArrayRef<T>(copy, elements.size());
  }
  /// Copies the text and appends a NUL. The copy of an empty text has a null data pointer.
  StringRef copyInto(StringRef text) {
    if (text.empty())
      return StringRef();
    char *copy = allocate<char>(text.size() + 1);
    std::memcpy(copy, text.data(), text.size());
    copy[text.size()] = 0;
    return StringRef(copy, text.size());
  }

private:
  DOSK_EXPORT void *allocateSlowly(size_t size, size_t alignment);

  uintptr_t position = 0;
  uintptr_t end = 0;
  std::vector<void *> slabs;
};

}  // namespace dosk
