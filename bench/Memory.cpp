#include "bench/Memory.h"

#include <malloc.h>

#include <fstream>
#include <string>

namespace pyxo::bench {

/// A line of /proc/self/status, in bytes.
static size_t readStatus(const std::string &name) {
  std::ifstream status("/proc/self/status");
  std::string word;
  size_t kilobytes = 0;
  while (status >> word)
    if (word == name && status >> kilobytes)
      break;
  return kilobytes * 1024;
}

static size_t getAllocated() {
  struct mallinfo2 facts = mallinfo2();
  return facts.uordblks + facts.hblkhd;
}

MemoryMeter::MemoryMeter() {
  // What is free goes back to the system, and the high-water mark down to what is left.
  malloc_trim(0);
  std::ofstream("/proc/self/clear_refs") << 5;
  residentAtStart = readStatus("VmRSS:");
  allocatedAtStart = getAllocated();
}

size_t MemoryMeter::getPeak() const { return readStatus("VmHWM:") - residentAtStart; }
size_t MemoryMeter::getHeld() const { return getAllocated() - allocatedAtStart; }

}  // namespace pyxo::bench
