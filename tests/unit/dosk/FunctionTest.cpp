/*
 * Checks what a function_ref holds on to: for a plain function the function itself, for a callable
 * object the caller's object with its state, and for an empty source nothing, so that it converts
 * to false.
 */
#include "dosk/Function.h"

#include <gtest/gtest.h>

using namespace dosk;

namespace {

int twice(int number) { return 2 * number; }

function_ref<int(int)> getHook() { return twice; }

}  // namespace

TEST(Function, PlainFunctionsCanBeStored) {
  function_ref<int(int)> hook = getHook();
  EXPECT_EQ(hook(4), 8);
  int (*pointer)(int) = &twice;
  hook = pointer;
  pointer = nullptr;
  EXPECT_EQ(hook(5), 10) << "the function's own address counts, not that of the pointer";
}

TEST(Function, WrappingAnEmptyFunctionStaysEmpty) {
  int (*noFunction)(int) = nullptr;
  EXPECT_FALSE(function_ref<int(int)>(noFunction));
  EXPECT_FALSE(function_ref<int(int)>(nullptr));
  unique_function<int(int)> owner;
  EXPECT_FALSE(function_ref<int(int)>(owner));
  // Emptiness must survive a change of signature. A reference to the empty inner reference would
  // look callable.
  EXPECT_FALSE(function_ref<long(int)>(function_ref<int(int)>()));
  owner = twice;
  EXPECT_EQ(function_ref<int(int)>(owner)(3), 6);
}

TEST(Function, RefersToTheCallerState) {
  int sum = 0;
  // `calls` lives inside the lambda object. The second call returns 2 only because both references
  // use that one object, while copies would each count to 1.
  auto add = [&sum, calls = 0](int number) mutable {
    sum += number;
    return ++calls;
  };
  function_ref<void(int)> dropsResult = add;
  function_ref<int(int)> keepsResult = add;
  dropsResult(3);
  EXPECT_EQ(keepsResult(4), 2);
  EXPECT_EQ(sum, 7);
}
