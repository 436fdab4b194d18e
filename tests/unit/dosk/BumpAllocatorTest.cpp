/*
 * Fills each allocated piece with a pattern and reads all pieces back only at the end, so that an
 * overlap shows up as a changed byte. A second test checks that copied texts and arrays do not
 * depend on their sources.
 */
#include "dosk/BumpAllocator.h"

#include <gtest/gtest.h>

#include <random>

using namespace dosk;

TEST(BumpAllocator, PiecesNeverOverlap) {
  std::mt19937 random(4);
  BumpAllocator allocator;
  struct Piece {
    unsigned char *start;
    size_t size;
  };
  std::vector<Piece> pieces;
  for (int i = 0; i < 3000; ++i) {
    // `%` binds tighter than `<<`, so the shift is 0 to 6 and the alignment a power of two from 1
    // to 64.
    size_t alignment = size_t(1) << random() % 7;
    // Every hundredth piece may have up to 19999 bytes, the others at most 199. Size zero occurs
    // too.
    size_t size = random() % (i % 100 ? 200 : 20000);
    auto *start = static_cast<unsigned char *>(allocator.allocate(size, alignment));
    ASSERT_EQ(reinterpret_cast<uintptr_t>(start) % alignment, 0u);
    std::memset(start, i % 256, size);
    pieces.push_back({start, size});
  }
  for (size_t i = 0; i < pieces.size(); ++i)
    for (size_t j = 0; j < pieces[i].size; ++j)
      ASSERT_EQ(pieces[i].start[j], i % 256) << "piece " << i;
}

TEST(BumpAllocator, CopiesOutliveTheirOriginals) {
  BumpAllocator allocator;
  StringRef text;
  ArrayRef<int> numbers;
  {
    std::string original = "a text that is long enough to lie on the heap";
    std::vector<int> originalNumbers = {1, 2, 3};
    text = allocator.copyInto(StringRef(original));
    numbers = allocator.copyInto(ArrayRef<int>(originalNumbers));
  }
  EXPECT_EQ(text, "a text that is long enough to lie on the heap");
  // The terminating zero lies behind the text and is not counted in size(), so copyInto has to
  // reserve a byte for it.
  EXPECT_EQ(text.data()[text.size()], '\0');
  EXPECT_EQ(numbers, ArrayRef<int>({1, 2, 3}));
}
