/*
 * Measures memory in a forked child, which takes a baseline, does the work, and writes its results
 * to a mapping that both processes share. The peak comes from the kernel's figures for resident
 * memory, the held amount from those of malloc.
 */
#include "bench/Memory.h"

#include <malloc.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <fstream>
#include <string>

namespace pyxo::bench {

/// Returns the number in the line `name` of /proc/self/status, converted to bytes.
static size_t readStatus(const std::string &name) {
  std::ifstream status("/proc/self/status");
  std::string word;
  size_t kilobytes = 0;
  while (status >> word)
    if (word == name && status >> kilobytes)
      break;
  return kilobytes * 1024;
}

// Blocks that malloc maps directly are counted apart from the others, so both numbers are needed.
static size_t getAllocated() {
  struct mallinfo2 facts = mallinfo2();
  return facts.uordblks + facts.hblkhd;
}

MemoryMeter::MemoryMeter() {
  // Returns free memory to the system, and resets the peak.
  malloc_trim(0);
  std::ofstream("/proc/self/clear_refs") << 5;
  residentAtStart = readStatus("VmRSS:");
  allocatedAtStart = getAllocated();
}

size_t MemoryMeter::getPeak() const { return readStatus("VmHWM:") - residentAtStart; }
size_t MemoryMeter::getHeld() const { return getAllocated() - allocatedAtStart; }

MemoryUse measureMemory(const std::function<std::shared_ptr<void>()> &make) {
  void *shared = mmap(nullptr, sizeof(MemoryUse), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  auto *use = new (shared) MemoryUse{0, 0};
  pid_t child = fork();
  if (child == 0) {
    MemoryMeter meter;
    std::shared_ptr<void> made = make();
    *use = {meter.getPeak(), meter.getHeld()};
    // Ends the child without the exit handlers that it inherited from the parent.
    _exit(0);
  }
  // The results are complete only after the child has ended. If it dies early, both stay 0.
  waitpid(child, nullptr, 0);
  MemoryUse result = *use;
  munmap(shared, sizeof(MemoryUse));
  return result;
}

}  // namespace pyxo::bench
