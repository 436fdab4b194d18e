/*
 * Compares SetVector and MapVector with a plain std::vector that is searched linearly. All three
 * get the same insertions and erasures, and after each step their elements must agree, including
 * the order. A second test covers repeated and missing keys of a map.
 */
#include "dosk/OrderedSet.h"

#include <gtest/gtest.h>

#include <random>

#include "dosk/StringRef.h"

using namespace dosk;

/// The set grows and shrinks again and again across the size limit between linear search and hash table.
TEST(OrderedSet, KeepsTheOrderOfFirstInsertion) {
  std::mt19937 random(3);
  SetVector<int> set;
  MapVector<int, int> map;
  std::vector<int> model;
  for (int step = 0; step < 20000; ++step) {
    // With only 24 possible numbers, inserting a present one and erasing an absent one happen
    // often. Both must report false and change nothing.
    int number = static_cast<int>(random() % 24);
    auto found = std::find(model.begin(), model.end(), number);
    bool isThere = found != model.end();
    ASSERT_EQ(set.contains(number), isThere);
    ASSERT_EQ(map.find(number) != map.end(), isThere);
    bool grows = step / 100 % 2;
    if (random() % 3 == (grows ? 0 : 1)) {
      ASSERT_EQ(set.erase(number), isThere);
      ASSERT_EQ(map.erase(number), isThere);
      if (isThere)
        model.erase(found);
    } else if (random() % 2 == grows) {
      ASSERT_EQ(set.insert(number), !isThere);
      ASSERT_EQ(map.insert({number, number * 2}).second, !isThere);
      if (!isThere)
        model.push_back(number);
    }
    ASSERT_EQ(std::vector<int>(set.begin(), set.end()), model);
    ASSERT_EQ(map.size(), model.size());
    for (size_t i = 0; i < model.size(); ++i)
      ASSERT_EQ(map.begin()[static_cast<long>(i)], std::pair(model[i], model[i] * 2));
  }
}

TEST(OrderedSet, MapsKeepTheFirstValue) {
  MapVector<StringRef, int> map;
  map["b"] = 1;
  // operator[] adds the missing key with the value 0, which then becomes 1. As "a" came second, it
  // stays behind "b".
  ++map["a"];
  // The insertion is refused and returns the existing entry, so "b" keeps 1 and the next line
  // makes it 2.
  EXPECT_EQ(map.insert({"b", 7}).first->second, 1);
  map["b"] += 1;
  EXPECT_EQ(map.lookup("b"), 2);
  // A missing key yields a value-initialized result, here 0, unlike operator[], which would add an
  // entry.
  EXPECT_EQ(map.lookup("c"), 0);
  EXPECT_EQ(map.size(), 2u) << "looking up adds nothing";
  EXPECT_EQ(map.front().first, "b");
}
