/*
 * Checks how results convert to truth values and how content passes through FailureOr. A
 * ParseResult is true on failure, which lets parsing steps be chained, while a FailureOr must keep
 * its own state apart from content that is itself false or empty.
 */
#include "dosk/Result.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>

using namespace dosk;

namespace {

/// Counts how often the object was copied.
struct Counted {
  Counted() = default;
  Counted(const Counted &other) : copies(other.copies + 1) {}
  // A move takes the count over, so copies made earlier stay visible in the final object.
  Counted(Counted &&) = default;
  // Deleted so that no copy can be made by assignment, where it would not be counted.
  Counted &operator=(const Counted &) = delete;
  int copies = 0;
};

}  // namespace

TEST(Result, ParseResultsCanBeChainedWithOr) {
  int steps = 0;
  auto step = [&](bool works) -> ParseResult {
    ++steps;
    return success(works);
  };
  // The first step works and converts to false, so `||` goes on. The second fails, converts to
  // true and ends the chain.
  EXPECT_TRUE(step(true) || step(false) || step(true)) << "true means failure";
  EXPECT_EQ(steps, 2) << "nothing runs after a failure";
  EXPECT_TRUE(succeeded(step(true)));
}

TEST(Result, FailureOrMovesItsValue) {
  auto make = [](bool works) -> FailureOr<Counted> {
    Counted value;
    if (!works)
      return failure();
    return value;
  };
  FailureOr<Counted> made = make(true);
  ASSERT_TRUE(succeeded(made));
  // The value moves from the local variable into the FailureOr and from there into `taken`. A copy
  // on either way would make the count at least 1.
  Counted taken = *std::move(made);
  EXPECT_EQ(taken.copies, 0);
  EXPECT_TRUE(failed(make(false)));

  FailureOr<std::unique_ptr<int>> owner = std::make_unique<int>(7);
  std::unique_ptr<int> pointer = *std::move(owner);
  EXPECT_EQ(*pointer, 7);
}

TEST(Result, FalseAndEmptyContentAreNoFailures) {
  FailureOr<std::optional<int>> absent = std::optional<int>();
  EXPECT_TRUE(succeeded(absent)) << "an empty optional is no failure";
  EXPECT_FALSE(absent->has_value());
  FailureOr<bool> no = false;
  EXPECT_TRUE(succeeded(no));
  // Converts between FailureOr types whose contents convert, here from const char * to
  // std::string.
  FailureOr<std::string> text = FailureOr<const char *>("text");
  EXPECT_EQ(*text, "text");
  // Only the state is kept here, and the content type is dropped.
  LogicalResult result = FailureOr<int>(failure());
  EXPECT_TRUE(failed(result));
}
