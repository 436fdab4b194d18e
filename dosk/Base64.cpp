#include "dosk/Base64.h"

#include <array>
#include <cstdint>

namespace dosk {

namespace {

constexpr std::string_view alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

/// The six bits of each character; 64 and more marks one that is not in the alphabet.
constexpr std::array<uint32_t, 256> makeSixBits() {
  std::array<uint32_t, 256> bits{};
  bits.fill(1u << 24);
  for (uint32_t i = 0; i < alphabet.size(); ++i)
    bits[static_cast<unsigned char>(alphabet[i])] = i;
  return bits;
}
constexpr std::array<uint32_t, 256> sixBits = makeSixBits();

}  // namespace

std::string encodeBase64(StringRef bytes) {
  std::string text((bytes.size() + 2) / 3 * 4, '=');
  char *out = text.data();
  auto byte = [&](size_t i) { return static_cast<uint32_t>(static_cast<unsigned char>(bytes[i])); };
  size_t i = 0;
  for (; i + 3 <= bytes.size(); i += 3) {
    uint32_t group = byte(i) << 16 | byte(i + 1) << 8 | byte(i + 2);
    *out++ = alphabet[group >> 18];
    *out++ = alphabet[group >> 12 & 63];
    *out++ = alphabet[group >> 6 & 63];
    *out++ = alphabet[group & 63];
  }
  if (size_t rest = bytes.size() - i) {
    uint32_t group = byte(i) << 16 | (rest == 2 ? byte(i + 1) << 8 : 0);
    *out++ = alphabet[group >> 18];
    *out++ = alphabet[group >> 12 & 63];
    if (rest == 2)
      *out = alphabet[group >> 6 & 63];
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
  const auto *in = reinterpret_cast<const unsigned char *>(text.data());
  const unsigned char *lastGroup = in + text.size() - 4;
  uint32_t wrong = 0;
  for (; in != lastGroup; in += 4) {
    uint32_t group = sixBits[in[0]] << 18 | sixBits[in[1]] << 12 | sixBits[in[2]] << 6 | sixBits[in[3]];
    wrong |= sixBits[in[0]] | sixBits[in[1]] | sixBits[in[2]] | sixBits[in[3]];
    *bytes++ = static_cast<char>(group >> 16);
    *bytes++ = static_cast<char>(group >> 8);
    *bytes++ = static_cast<char>(group);
  }
  int padding = in[3] != '=' ? 0 : in[2] != '=' ? 1 : 2;
  uint32_t third = padding == 2 ? 0 : sixBits[in[2]];
  uint32_t fourth = padding ? 0 : sixBits[in[3]];
  wrong |= sixBits[in[0]] | sixBits[in[1]] | third | fourth;
  uint32_t group = (sixBits[in[0]] << 18 | sixBits[in[1]] << 12 | third << 6 | fourth) & 0xFFFFFF;
  // Bits that no byte holds must be clear, or two texts would mean the same.
  if (wrong >= 64 || (padding == 2 && (group & 0xFFFF)) || (padding == 1 && (group & 0xFF)))
    return failure();
  *bytes++ = static_cast<char>(group >> 16);
  if (padding < 2)
    *bytes++ = static_cast<char>(group >> 8);
  if (!padding)
    *bytes = static_cast<char>(group);
  return success();
}

LogicalResult decodeBase64(StringRef text, std::vector<char> &bytes) {
  bytes.resize(getDecodedBase64Size(text));
  return decodeBase64(text, bytes.data());
}

}  // namespace dosk
