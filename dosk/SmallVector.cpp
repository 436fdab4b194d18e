/*
 * Grows an array's heap memory with realloc, which moves elements bytewise.
 */
#include "dosk/SmallVector.h"

#include "dosk/Process.h"

namespace dosk::detail {

void *reallocateElements(void *old, size_t &room, size_t needed, size_t elementSize) {
  // A room of 4 with 5 needed becomes 9.
  room = std::max(needed, room * 2 + 1);
  size_t size;
  // An overflowing byte size counts as exhausted memory.
  void *grown = __builtin_mul_overflow(room, elementSize, &size) ? nullptr : std::realloc(old, size);
  if (!grown)
    reportOutOfMemory();
  return grown;
}

}  // namespace dosk::detail
