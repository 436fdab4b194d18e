#include "dosk/Hashing.h"

#include <cstring>

namespace dosk::detail {

const char hashSecret = 0;

namespace {

/// Up to seven bytes as one number. Some are read twice, which is quicker than a loop: most texts are short
/// names.
uint64_t readFewBytes(const char *bytes, size_t size) {
  if (size >= 4) {
    uint32_t halves[2];
    std::memcpy(&halves[0], bytes, 4);
    std::memcpy(&halves[1], bytes + size - 4, 4);
    return uint64_t(halves[1]) << 32 | halves[0];
  }
  if (size == 0)
    return 0;
  auto byte = [&](size_t i) { return static_cast<uint64_t>(static_cast<unsigned char>(bytes[i])); };
  return byte(0) << 16 | byte(size / 2) << 8 | byte(size - 1);
}

}  // namespace

uint64_t hashBytes(const void *data, size_t size) {
  const char *bytes = static_cast<const char *>(data);
  uint64_t hash = mixHashes(size, 0x2545F4914F6CDD1Dull);
  // Long data is read in two streams, since each step waits for the one before it.
  if (size >= 32) {
    uint64_t other = ~hash;
    for (; size >= 32; size -= 32, bytes += 32) {
      uint64_t words[4];
      std::memcpy(words, bytes, 32);
      hash = mixHashes(hash ^ words[0], words[1]);
      other = mixHashes(other ^ words[2], words[3]);
    }
    hash = mixHashes(hash, other);
  }
  for (; size >= 8; size -= 8, bytes += 8) {
    uint64_t word;
    std::memcpy(&word, bytes, 8);
    hash = mixHashes(hash, word);
  }
  return spreadHash(mixHashes(hash, readFewBytes(bytes, size)));
}

}  // namespace dosk::detail

size_t std::hash<dosk::StringRef>::operator()(dosk::StringRef text) const {
  return dosk::detail::hashBytes(text.data(), text.size());
}
