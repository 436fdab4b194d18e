/*
 * Counts the bytes that a thread allocates and releases through hooks of the address sanitizer,
 * and aborts as soon as the balance passes a limit. The state belongs to the thread, not the
 * object, so only one watch may exist per thread at a time.
 */
#include "tests/mutation/MemoryWatch.h"

#ifdef __SANITIZE_ADDRESS__

#include <unistd.h>

#include <cstdio>
#include <cstdlib>

// Functions of the address sanitizer. g++ has no header for them.
extern "C" {
int __sanitizer_install_malloc_and_free_hooks(void (*allocated)(const volatile void *, size_t),
                                              void (*released)(const volatile void *));
size_t __sanitizer_get_allocated_size(const volatile void *address);
}

namespace pyxo::tests {

static thread_local bool isWatching = false;
static thread_local long held, mostHeld;

static void noteAllocation(const volatile void *, size_t size) {
  if (!isWatching)
    return;
  held += static_cast<long>(size);
  // The balance may equal the limit. It can also be negative, as releasing memory from before the
  // watch counts too.
  if (held <= mostHeld)
    return;
  // Printing may allocate, which would enter this hook again.
  isWatching = false;
  std::fprintf(stderr, "holds %ld bytes, more than the input can justify\n", held);
  abort();
}

static void noteRelease(const volatile void *address) {
  if (isWatching && address)
    held -= static_cast<long>(__sanitizer_get_allocated_size(address));
}

MemoryWatch::MemoryWatch(size_t limit) {
  // A static variable, so the hooks are installed once per process.
  static const int hooks = __sanitizer_install_malloc_and_free_hooks(noteAllocation, noteRelease);
  (void)hooks;
  held = 0;
  mostHeld = static_cast<long>(limit);
  isWatching = true;
}

MemoryWatch::~MemoryWatch() { isWatching = false; }

}  // namespace pyxo::tests

#else

namespace pyxo::tests {

MemoryWatch::MemoryWatch(size_t) {}
MemoryWatch::~MemoryWatch() {}

}  // namespace pyxo::tests

#endif
