#include "dosk/Base64.h"

#include <array>
#include <cstdint>
#include <cstring>

namespace dosk {

namespace {

constexpr std::string_view alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

/// Maps each 12-bit value to its two characters.
constexpr auto characterPairs = [] {
  std::array<std::array<char, 2>, 4096> pairs{};
  for (size_t i = 0; i < pairs.size(); ++i)
    pairs[i] = {alphabet[i >> 6], alphabet[i & 63]};
  return pairs;
}();

/// Marks a character that is not in the alphabet.
constexpr uint32_t wrongCharacter = 1u << 24;

/// Four characters stand for three bytes. For each of the four positions: the six bits of each character,
/// shifted to where they are in these 24 bits.
constexpr auto shiftedBits = [] {
  std::array<std::array<uint32_t, 256>, 4> bits{};
  for (uint32_t position = 0; position < 4; ++position) {
    bits[position].fill(wrongCharacter);
    for (uint32_t i = 0; i < alphabet.size(); ++i)
      bits[position][static_cast<unsigned char>(alphabet[i])] = i << (18 - 6 * position);
  }
  return bits;
}();

uint32_t decodeGroup(const char *characters) {
  uint32_t group = 0;
  for (size_t position = 0; position < 4; ++position)
    group |= shiftedBits[position][static_cast<unsigned char>(characters[position])];
  return group;
}

}  // namespace

std::string encodeBase64(StringRef bytes) {
  std::string text((bytes.size() + 2) / 3 * 4, '=');
  char *out = text.data();
  auto byte = [&](size_t i) { return static_cast<uint32_t>(static_cast<unsigned char>(bytes[i])); };
  size_t i = 0;
  for (; i + 3 <= bytes.size(); i += 3, out += 4) {
    uint32_t group = byte(i) << 16 | byte(i + 1) << 8 | byte(i + 2);
    std::memcpy(out, &characterPairs[group >> 12], 2);
    std::memcpy(out + 2, &characterPairs[group & 4095], 2);
  }
  if (size_t rest = bytes.size() - i) {
    uint32_t group = byte(i) << 16 | (rest == 2 ? byte(i + 1) << 8 : 0);
    std::memcpy(out, &characterPairs[group >> 12], 2);
    if (rest == 2)
      out[2] = alphabet[group >> 6 & 63];
  }
  return text;
}

size_t getDecodedBase64Size(StringRef text) {
  size_t padding = text.ends_with("==") ? 2 : text.ends_with('=') ? 1 : 0;
  return text.size() / 4 * 3 - (text.size() < 4 ? 0 : padding);
}

LogicalResult decodeBase64(StringRef text, char *bytes) {
  if (text.size() % 4)
    return failure();
  if (text.empty())
    return success();
  const char *in = text.data();
  const char *lastGroup = in + text.size() - 4;
  uint32_t seen = 0;
  for (; in != lastGroup; in += 4, bytes += 3) {
    uint32_t group = decodeGroup(in);
    seen |= group;
    // Writes four bytes at once; the next group overwrites the fourth.
    uint32_t swapped = __builtin_bswap32(group << 8);
    std::memcpy(bytes, &swapped, 4);
  }

  size_t padding = text.ends_with("==") ? 2 : text.ends_with('=') ? 1 : 0;
  char last[4] = {'A', 'A', 'A', 'A'};
  std::copy_n(in, 4 - padding, last);
  uint32_t group = decodeGroup(last);
  // The unused bits of the last character must be zero. Otherwise, two texts would mean the same bytes.
  uint32_t unusedBits = (1u << 8 * padding) - 1;
  if ((seen | group) & wrongCharacter || group & unusedBits)
    return failure();
  for (size_t i = 0; i < 3 - padding; ++i)
    bytes[i] = static_cast<char>(group >> (16 - 8 * i));
  return success();
}

LogicalResult decodeBase64(StringRef text, std::vector<char> &bytes) {
  bytes.resize(getDecodedBase64Size(text));
  return decodeBase64(text, bytes.data());
}

}  // namespace dosk
