/*
 * Tests StringRef together with splitAtEach and join, mostly at the borders: empty text, missing
 * separators, positions past the end, zero bytes and bytes outside ASCII. Positions and lengths
 * are cut to fit instead of being errors. A view without data must behave like an empty text.
 */
#include "dosk/StringRef.h"

#include <gtest/gtest.h>

#include <unordered_map>

using namespace dosk;

TEST(StringRef, SplitsAtEverySeparator) {
  struct {
    StringRef text;
    std::vector<StringRef> pieces;
  } cases[] = {{"", {""}}, {"a", {"a"}}, {"a,b", {"a", "b"}}, {",", {"", ""}}, {"a,,b,", {"a", "", "b", ""}}};
  // There is one piece more than there are separators, so the empty text gives one empty piece and
  // "a,,b," gives four.
  for (const auto &[text, pieces] : cases)
    EXPECT_EQ(splitAtEach(text, ","), pieces) << text;
  // An empty separator splits nowhere.
  EXPECT_EQ(splitAtEach("a,b", ""), (std::vector<StringRef>{"a,b"}));
  // split cuts only at the first separator. Without one, the whole text comes first and the rest
  // is empty.
  EXPECT_EQ(StringRef("a.b.c").split('.'), std::pair(StringRef("a"), StringRef("b.c")));
  EXPECT_EQ(StringRef("abc").split('.'), std::pair(StringRef("abc"), StringRef()));
}

TEST(StringRef, TrimsBlanksOfEveryKind) {
  EXPECT_EQ(StringRef(" \t\n\v\f\r a b \r\n").trim(), "a b");
  EXPECT_EQ(StringRef(" \t ").trim(), "");
  EXPECT_EQ(StringRef(std::string_view("\0a\0", 3)).trim().size(), 3u) << "a zero byte is no blank";
}

TEST(StringRef, IgnoresTheCaseOfAsciiLettersOnly) {
  // '[' lies between 'A' and 'a' in ASCII, so -1 shows that letters are compared in lower case.
  // '@' and '`', like the last pair, differ by 0x20 as letter pairs do, but are no ASCII letters
  // and stay different.
  struct {
    StringRef left, right;
    int order;
  } cases[] = {{"Abc", "aBC", 0}, {"ab", "ABC", -1}, {"B", "a", 1},       {"", "", 0},
               {"[", "a", -1},    {"@", "`", -1},    {"\xC4", "\xE4", -1}};
  for (const auto &[left, right, order] : cases) {
    EXPECT_EQ(left.compare_insensitive(right), order) << left << " " << right;
    EXPECT_EQ(right.compare_insensitive(left), -order) << left << " " << right;
  }
}

TEST(StringRef, SubstringsNeverReachPastTheEnd) {
  StringRef text = "abc";
  EXPECT_EQ(text.substr(5), "");
  EXPECT_EQ(text.drop_front(9), "");
  EXPECT_EQ(text.drop_back(9), "");
  EXPECT_EQ(text.take_back(2), "bc");
  EXPECT_EQ(text.slice(1, 2), "b");
  // An end before the start gives an empty text.
  EXPECT_EQ(text.slice(2, 1), "");
  EXPECT_EQ(text.slice(1, 99), "bc");
  // A failed consume_front must leave the text unchanged, because the next line still needs its
  // "a".
  EXPECT_FALSE(text.consume_front("abcd"));
  EXPECT_TRUE(text.consume_front("a") && text.consume_back("c"));
  EXPECT_EQ(text, "b");
}

TEST(StringRef, ConvertsFromAndToOtherStrings) {
  const char *noText = nullptr;
  EXPECT_EQ(StringRef(noText).str(), "");
  EXPECT_EQ(StringRef().str(), "");
  std::string owned = StringRef(std::string_view("a\0b", 3));
  EXPECT_EQ(owned.size(), 3u);
  // The key and the searched string lie at different addresses, so the lookup works only if hash
  // and comparison use the characters.
  std::unordered_map<StringRef, int> numbers = {{"one", 1}};
  EXPECT_EQ(numbers.count(std::string("one")), 1u);
  EXPECT_EQ(join(std::vector<StringRef>{"a", "", "c"}, " | "), "a |  | c");
  EXPECT_EQ(join(std::vector<std::string>(), ", "), "");
}
