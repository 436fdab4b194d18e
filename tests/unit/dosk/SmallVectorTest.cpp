/*
 * Applies random operations to a SmallVector and a std::vector and compares them after each step,
 * for a trivial and a non-trivial element type. Separate tests cover elements added from the list
 * itself, move-only elements, the place of the storage and running out of memory. The last tests
 * cover ArrayRef, the view to which all these lists convert.
 */
#include "dosk/SmallVector.h"

#include <gtest/gtest.h>

#include <random>
#include <string>

using namespace dosk;

// The default inline capacity depends on the element size: six int64_t and twelve int32_t both
// take 48 bytes, while a large element such as std::string still gets room for one. A default with
// a fixed count would break some of these lines.
static_assert(sizeof(SmallVector<int64_t>) == sizeof(SmallVector<int64_t, 6>));
static_assert(sizeof(SmallVector<int32_t>) == sizeof(SmallVector<int32_t, 12>));
static_assert(sizeof(SmallVector<bool>) == sizeof(SmallVector<bool, 40>));
static_assert(sizeof(SmallVector<std::optional<int64_t>>) == sizeof(SmallVector<std::optional<int64_t>, 3>));
static_assert(sizeof(SmallVector<std::string>) == sizeof(SmallVector<std::string, 1>));

namespace {

// Turns a number into an element, so that one test body serves every element type.
template <class T>
T makeElement(unsigned number);
template <>
int makeElement(unsigned number) {
  return static_cast<int>(number);
}
/// Short strings point into themselves, and long strings own heap memory. Both reveal a wrong copy, move or
/// destruction.
template <>
std::string makeElement(unsigned number) {
  // The length is 0 to 39 and the letter follows from the same number: 65 gives 25 times 'n'.
  return std::string(number % 40, static_cast<char>('a' + number % 26));
}

template <class T>
class SmallVectorModel : public testing::Test {};
using ElementTypes = testing::Types<int, std::string>;
TYPED_TEST_SUITE(SmallVectorModel, ElementTypes);

}  // namespace

/// Applies the same random operations to a SmallVector and a std::vector.
TYPED_TEST(SmallVectorModel, BehavesLikeTheStandardVector) {
  using T = TypeParam;
  // The fixed seed repeats the same operations in every run, so the step number in a failure
  // message leads back to the same state.
  std::mt19937 random(7);
  // Only three elements fit inline, so the list often crosses between inline storage and heap.
  SmallVector<T, 3> list;
  std::vector<T> model;
  for (int step = 0; step < 20000; ++step) {
    T element = makeElement<T>(random() % 1000);
    // Ranges from 0 to size(), so it may be the end. That suits an insertion, but cases that read
    // or erase one element must exclude it.
    size_t position = random() % (model.size() + 1);
    switch (random() % 16) {
    case 0:
    case 1:
    case 2:
      list.push_back(element);
      model.push_back(element);
      break;
    case 3:
      if (!model.empty()) {
        // The argument refers to an element of the list itself, which may have to move to larger
        // memory during this call. The model gets a separate copy instead.
        list.push_back(list[position % model.size()]);
        model.push_back(T(model[position % model.size()]));
      }
      break;
    case 4:
      EXPECT_EQ(*list.insert(list.begin() + position, element), element);
      model.insert(model.begin() + static_cast<long>(position), element);
      break;
    case 5:
    case 6:
      if (!model.empty()) {
        EXPECT_EQ(list.pop_back_val(), model.back());
        model.pop_back();
      }
      break;
    case 7:
      // Erases a half-open range: position 5 removes the elements 2, 3 and 4, and position 0
      // removes nothing.
      list.erase(list.begin() + position / 2, list.begin() + position);
      model.erase(model.begin() + static_cast<long>(position / 2),
                  model.begin() + static_cast<long>(position));
      break;
    case 8:
      if (position < model.size()) {
        list.erase(list.begin() + position);
        model.erase(model.begin() + static_cast<long>(position));
      }
      break;
    case 9:
      // Since position is at most size(), this shrinks the list, keeps its size or adds one
      // value-initialized element.
      list.resize(position + 1);
      model.resize(position + 1);
      break;
    case 10: {
      std::vector<T> more(random() % 5, element);
      list.append(more);
      model.insert(model.end(), more.begin(), more.end());
      break;
    }
    case 11: {
      // The model is left alone here, because the list gets its old content back at the end. In
      // between, the moved-from list must be empty and still accept up to nine elements, which the
      // move assignment then has to discard.
      SmallVector<T, 3> copy = list;
      SmallVector<T, 3> taken = std::move(list);
      EXPECT_EQ(copy, taken);
      EXPECT_TRUE(list.empty());
      list.append(random() % 10, element);
      list = std::move(taken);
      break;
    }
    case 12: {
      // Assigns through the base class, between lists of different inline capacity. The list is
      // first reduced to one element, so that the old content can only come from `other`.
      SmallVector<T, 8> other(model.begin(), model.end());
      list = {element};
      static_cast<SmallVectorImpl<T> &>(list) = other;
      break;
    }
    case 13:
      list.append(2, list.empty() ? element : list.front());
      model.insert(model.end(), 2, model.empty() ? element : T(model.front()));
      break;
    case 14:
      list.assign(2, element);
      model.assign(2, element);
      break;
    case 15:
      list.truncate(model.size() / 2);
      model.resize(model.size() / 2);
      break;
    }
    // The sizes are compared first, because std::equal reads as many elements from the model as
    // the list has.
    ASSERT_EQ(list.size(), model.size()) << "step " << step;
    ASSERT_TRUE(std::equal(list.begin(), list.end(), model.begin())) << "step " << step;
  }
}

TYPED_TEST(SmallVectorModel, AddsItsOwnElementsWhileItGrows) {
  SmallVector<TypeParam, 2> list;
  // As a string this has 39 characters and owns heap memory, so reading it after its storage was
  // given up would show.
  list.push_back(makeElement<TypeParam>(39));
  while (list.size() < 100)
    list.push_back(list.front());
  EXPECT_EQ(list.back(), makeElement<TypeParam>(39));
  // Adds 100 copies in one call, all from a reference to the list's own last element.
  list.append(100, list.back());
  EXPECT_EQ(list.back(), makeElement<TypeParam>(39));
}

TEST(SmallVector, HoldsElementsThatCanOnlyBeMoved) {
  SmallVector<std::unique_ptr<int>, 2> owners;
  for (int i = 0; i < 10; ++i)
    owners.push_back(std::make_unique<int>(i));
  // This only binds a reference and moves nothing. The loop then takes each pointer out, 0 + 1 +
  // ... + 9 = 45, and leaves null pointers behind.
  SmallVectorImpl<std::unique_ptr<int>> &&handedOn = std::move(owners);
  int sum = 0;
  for (std::unique_ptr<int> &owner : handedOn)
    sum += *std::unique_ptr<int>(std::move(owner));
  EXPECT_EQ(sum, 45);
  ASSERT_EQ(owners.size(), 10u) << "the list still has its size, with null pointers";
  EXPECT_EQ(owners[9], nullptr);
  owners.resize(1);
  owners.resize(3);
  EXPECT_EQ(owners[2], nullptr);
}

TEST(SmallVector, UsesTheHeapOnlyBeyondItsInlineStorage) {
  SmallVector<int, 4> list = {1, 2, 3, 4};
  // Tests only the upper border, the end of the list object. The next line adds the lower one.
  auto isInside = [&] { return reinterpret_cast<char *>(list.data()) < reinterpret_cast<char *>(&list + 1); };
  EXPECT_TRUE(isInside() && reinterpret_cast<char *>(list.data()) >= reinterpret_cast<char *>(&list));
  // The fifth element exceeds the inline capacity of four, so the data moves to the heap, where a
  // move can hand over the pointer instead of the elements.
  list.push_back(5);
  const int *onHeap = list.data();
  SmallVector<int, 4> taker = std::move(list);
  EXPECT_EQ(taker.data(), onHeap) << "the new owner uses the same memory";
  EXPECT_EQ(taker, (SmallVector<int, 4>{1, 2, 3, 4, 5}));
}

TEST(SmallVectorDeathTest, EndsTheProcessWhenMemoryRunsOut) {
  SmallVector<int64_t> list;
  // With 64-bit sizes this asks for about 2^65 bytes, more than size_t can express, so the product
  // must not wrap around unnoticed. The death test runs in a child process.
  EXPECT_DEATH(list.reserve(SIZE_MAX / 4), "fatal error: out of memory");
}

TEST(ArrayRef, ViewsEveryContiguousList) {
  // Joins the elements as decimal digits, so that their order counts too: 1, 2, 3 gives 123.
  auto sum = [](ArrayRef<int> numbers) {
    int digits = 0;
    for (int number : numbers)
      digits = digits * 10 + number;
    return digits;
  };
  int array[] = {1, 2, 3};
  std::vector<int> vector = {1, 2, 3};
  SmallVector<int> small = {1, 2, 3};
  EXPECT_EQ(sum(array), 123);
  EXPECT_EQ(sum(vector), 123);
  EXPECT_EQ(sum(small), 123);
  EXPECT_EQ(sum(std::array{1, 2, 3}), 123);
  EXPECT_EQ(sum({1, 2, 3}), 123);
  EXPECT_EQ(sum(MutableArrayRef<int>(small)), 123);
  EXPECT_EQ(sum(7), 7);
  EXPECT_EQ(sum({}), 0);
  // drop_front leaves 2 and 3, and take_front(9) is limited to these two, hence 23.
  EXPECT_EQ(sum(ArrayRef(vector).drop_front().take_front(9)), 23);
}

TEST(ArrayRef, ComparesByLengthThenElements) {
  std::vector<int> numbers = {1, 2, 3};
  ArrayRef<int> view = numbers;
  EXPECT_EQ(view, ArrayRef<int>({1, 2, 3}));
  EXPECT_NE(view, view.drop_back());
  EXPECT_NE(view, ArrayRef<int>({1, 2, 4}));
  EXPECT_EQ(view.take_front(0), ArrayRef<int>()) << "no data and no elements are the same";
  MutableArrayRef<int> writable = numbers;
  // Both views refer to the memory of `numbers`, so the 9 is visible through the older one.
  writable[1] = 9;
  EXPECT_EQ(view.slice(1, 1).front(), 9);
}

namespace {

struct Base {
  int number;
};
// Adds no member, so an array of it has the same layout as an array of Base. With Larger, a step
// by the size of Base would end inside the first element.
struct Handle : Base {};
struct Larger : Base {
  int more;
};
static_assert(std::is_convertible_v<std::vector<Handle>, ArrayRef<Base>>);
static_assert(!std::is_convertible_v<std::vector<Larger>, ArrayRef<Base>>,
              "elements would be found in wrong places");

}  // namespace
