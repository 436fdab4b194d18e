#include "tests/runner/CrashNote.h"

#include <signal.h>
#include <unistd.h>

#include <memory>

#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/common_interface_defs.h>
#endif

namespace pyxo::tests {

static thread_local const std::string *current = nullptr;

/// Only calls functions that are allowed in a signal handler.
static void writeNote() {
  if (!current)
    return;
  auto write = [](const char *data, size_t size) { (void)!::write(STDERR_FILENO, data, size); };
  write("\nDied while running ", 20);
  write(current->data(), current->size());
  write("\n", 1);
}

#ifdef __SANITIZE_ADDRESS__

static void prepareThread() {}
static void prepareProcess() { __sanitizer_set_death_callback(writeNote); }

#else

/// Gives the signal handler its own stack, so that it can also report a stack overflow.
static void prepareThread() {
  constexpr size_t size = 1 << 16;
  static thread_local std::unique_ptr<char[]> memory;
  if (memory)
    return;
  memory = std::make_unique<char[]>(size);
  stack_t stack = {};
  stack.ss_sp = memory.get();
  stack.ss_size = size;
  sigaltstack(&stack, nullptr);
}

static void prepareProcess() {
  for (int signal : {SIGSEGV, SIGABRT, SIGBUS, SIGFPE, SIGILL}) {
    struct sigaction action = {};
    // Raises the signal again. The handler is installed for one call only, so the second signal ends the
    // process.
    action.sa_handler = [](int number) {
      writeNote();
      raise(number);
    };
    action.sa_flags = SA_ONSTACK | SA_RESETHAND;
    sigaction(signal, &action, nullptr);
  }
}

#endif

CrashNote::CrashNote(const std::string &words) : outer(current) {
  static const bool isPrepared = (prepareProcess(), true);
  (void)isPrepared;
  prepareThread();
  current = &words;
}

CrashNote::~CrashNote() { current = outer; }

}  // namespace pyxo::tests
