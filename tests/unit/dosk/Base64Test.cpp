/*
 * Checks the encoder against fixed pairs, then the decoder as its inverse for sizes 0 to 299, and
 * last that decoding is strict and refuses text that has no encoder output equal to it.
 */
#include "dosk/Base64.h"

#include <gtest/gtest.h>

#include <random>

using namespace dosk;

TEST(Base64, WritesTheStandardAlphabet) {
  // The last case reaches the two symbols that are neither letters nor digits. FB EF BE splits
  // into four groups of six bits, each 62, hence "++++", and FF gives 63 and 48, hence "/w" and
  // padding.
  struct {
    StringRef bytes, text;
  } cases[] = {{"", ""},
               {"f", "Zg=="},
               {"fo", "Zm8="},
               {"foo", "Zm9v"},
               {"foob", "Zm9vYg=="},
               {"fooba", "Zm9vYmE="},
               {"\xFB\xEF\xBE\xFF", "++++/w=="}};
  for (const auto &[bytes, text] : cases)
    EXPECT_EQ(encodeBase64(bytes), text);
}

TEST(Base64, ReadsBackBytesOfEveryValue) {
  std::mt19937 random(2);
  for (size_t size = 0; size < 300; ++size) {
    std::string bytes(size, '\0');
    for (char &byte : bytes)
      byte = static_cast<char>(random());
    std::vector<char> decoded;
    ASSERT_TRUE(succeeded(decodeBase64(encodeBase64(bytes), decoded)));
    ASSERT_EQ(StringRef(decoded.data(), decoded.size()), bytes);
  }
}

TEST(Base64, RefusesTextThatTheEncoderNeverWrites) {
  std::vector<char> decoded;
  // "Zh==" has the right length and padding, but h is 33, or 100001, and only its first two bits
  // belong to the byte. The other four must be zero, as in "Zg==".
  for (StringRef text : {"Z", "Zg", "Zg=", "Zg===", "====", "Z===", "Zg==Zg==", "Zm9v\n", "Zm 9", "Zm-_",
                         "Zh==", "Zm9=", "Z=g=", "=m9vZm9v", "Zm9vZ\xFFg=", "Zm9v===="})
    EXPECT_TRUE(failed(decodeBase64(text, decoded))) << text;
}
