#include "dosk/Hashing.h"

namespace dosk::detail {

uint64_t hashBytes(const void *data, size_t size) {
  const char *bytes = static_cast<const char *>(data);
  uint64_t hash = mixHashes(size, 0x2545F4914F6CDD1Dull);
  for (; size >= 8; size -= 8, bytes += 8) {
    uint64_t word;
    std::memcpy(&word, bytes, 8);
    hash = mixHashes(hash, word);
  }
  uint64_t rest = 0;
  if (size)
    std::memcpy(&rest, bytes, size);
  return mixHashes(hash, rest);
}

}  // namespace dosk::detail
