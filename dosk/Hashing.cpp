#include "dosk/Hashing.h"

#include <cstring>

namespace dosk::detail {

const char hashSecret = 0;

template <class Word>
static uint64_t readWord(const char *bytes) {
  Word word;
  std::memcpy(&word, bytes, sizeof word);
  return word;
}

uint64_t hashBytes(const void *data, size_t size) {
  const char *bytes = static_cast<const char *>(data);
  auto read = [&](size_t offset) { return readWord<uint64_t>(bytes + offset); };
  uint64_t hash = reinterpret_cast<uintptr_t>(&hashSecret);
  size_t left = size;
  // Hashes long data in two independent streams, which the processor can compute in parallel.
  if (left >= 32) {
    uint64_t other = ~hash;
    for (; left >= 32; left -= 32, bytes += 32) {
      hash = mixHashes(hash ^ read(0), read(8));
      other = mixHashes(other ^ read(16), read(24));
    }
    hash = mixHashes(hash, other);
  }
  if (left > 16) {
    hash = mixHashes(hash ^ read(0), read(8));
    left -= 16;
    bytes += 16;
  }
  // Reads some bytes twice to avoid a loop. This is faster for short texts, and most texts are short.
  uint64_t first = 0, last = 0;
  if (left >= 8) {
    first = read(0);
    last = read(left - 8);
  } else if (left >= 4) {
    first = readWord<uint32_t>(bytes);
    last = readWord<uint32_t>(bytes + left - 4);
  } else if (left > 0) {
    first = readWord<uint8_t>(bytes) << 16 | readWord<uint8_t>(bytes + left / 2) << 8;
    last = readWord<uint8_t>(bytes + left - 1);
  }
  return spreadHash(mixHashes(hash ^ first, last) ^ size);
}

}  // namespace dosk::detail

size_t std::hash<dosk::StringRef>::operator()(dosk::StringRef text) const {
  return dosk::detail::hashBytes(text.data(), text.size());
}
