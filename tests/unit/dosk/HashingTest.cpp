#include "dosk/Hashing.h"

#include <gtest/gtest.h>

#include "dosk/OrderedSet.h"
#include "dosk/SmallVector.h"

using namespace dosk;

namespace other {

struct Name {
  std::string text;
  friend hash_code hash_value(const Name &name) { return dosk::hash_value(name.text); }
};

}  // namespace other

TEST(Hashing, EqualValuesHashEqually) {
  std::vector<int> vector = {1, 2, 3};
  SmallVector<int> small = {1, 2, 3};
  EXPECT_EQ(hash_value(vector), hash_value(small));
  EXPECT_EQ(hash_value(vector), hash_value(ArrayRef<int>(vector)));
  EXPECT_EQ(hash_value(std::string("text")), hash_value(StringRef("text")));
  EXPECT_EQ(hash_value(std::string(1, 0)), hash_value(StringRef("", 1)));
  EXPECT_EQ(hash_value(std::string()), hash_value(StringRef()));
  EXPECT_EQ(hash_value(int8_t(-1)), hash_value(int64_t(-1)));
  EXPECT_EQ(hash_combine(other::Name{"a"}, 1), hash_combine(StringRef("a"), 1))
      << "uses the hash_value in the namespace of the type";
  EXPECT_EQ(hash_combine(), hash_combine());
}

TEST(Hashing, DifferentValuesHashDifferently) {
  using Nested = std::optional<std::optional<bool>>;
  hash_code codes[] = {
      hash_combine(),
      hash_combine(1),
      hash_combine(1, 2),
      hash_combine(2, 1),
      hash_combine(StringRef("ab"), StringRef("c")),
      hash_combine(StringRef("a"), StringRef("bc")),
      hash_value(SmallVector<SmallVector<int>>{{1}, {}}),
      hash_value(SmallVector<SmallVector<int>>{{}, {1}}),
      hash_value(Nested()),
      hash_value(Nested(std::optional<bool>())),
      hash_value(Nested(false)),
      hash_value(Nested(true)),
  };
  SetVector<hash_code> different;
  different.insert(std::begin(codes), std::end(codes));
  EXPECT_EQ(different.size(), std::size(codes));
}

TEST(Hashing, EveryByteOfATextCounts) {
  SetVector<hash_code> codes;
  size_t texts = 0;
  for (size_t size = 0; size < 80; ++size) {
    std::string text(size, 'x');
    codes.insert(hash_value(text));
    ++texts;
    for (char &c : text) {
      for (char changed : {'y', '\0'}) {
        c = changed;
        codes.insert(hash_value(text));
        ++texts;
      }
      c = 'x';
    }
  }
  EXPECT_EQ(codes.size(), texts);
}

/// If the input contains a constant of the hash function, the hash must still depend on the rest of the
/// input. Otherwise an attacker could create any number of texts with the same hash.
TEST(Hashing, NoConstantOfTheHashCancelsOtherInput) {
  SetVector<hash_code> codes;
  constexpr uint64_t count = 1000;
  for (uint64_t word : {0x9E3779B97F4A7C15ull, 0xE7037ED1A0B428DBull, 0x2545F4914F6CDD1Dull})
    for (uint64_t i = 0; i < count; ++i) {
      uint64_t words[] = {i, word};
      codes.insert(hash_value(StringRef(reinterpret_cast<const char *>(words), sizeof words)));
      codes.insert(hash_combine(i, word));
    }
  EXPECT_EQ(codes.size(), 6 * count);
}

/// Hash tables use only a few low bits of a hash. So the hashes of neighbouring numbers and addresses must
/// fill the buckets as evenly as random numbers.
TEST(Hashing, LowBitsAreSpreadEvenly) {
  constexpr size_t bucketCount = 1 << 12;
  auto countUsedBuckets = [](auto hashOf) {
    std::vector<bool> isUsed(bucketCount);
    for (size_t i = 0; i < bucketCount; ++i)
      isUsed[static_cast<size_t>(hashOf(i)) % bucketCount] = true;
    return static_cast<double>(std::count(isUsed.begin(), isUsed.end(), true)) / bucketCount;
  };
  // Random numbers would fill 1 - 1/e of the buckets, about 63 %.
  constexpr double enough = 0.6;
  EXPECT_GT(countUsedBuckets([](size_t i) { return hash_value(i); }), enough);
  EXPECT_GT(countUsedBuckets(
                [](size_t i) { return hash_value(reinterpret_cast<void *>(0x7f0000000000 + i * 64)); }),
            enough);
  EXPECT_GT(countUsedBuckets([](size_t i) { return hash_combine(i / 64, i % 64); }), enough);
  EXPECT_GT(countUsedBuckets([](size_t i) { return hash_value(std::to_string(i)); }), enough);
}
