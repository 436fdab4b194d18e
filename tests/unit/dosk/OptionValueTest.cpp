/*
 * Parses texts into variables of several types and checks both the result and the variable
 * afterwards. A rejected number or boolean must leave the old value in place, so the variables
 * start with a value that shows a change.
 */
#include "dosk/OptionValue.h"

#include <gtest/gtest.h>

using namespace dosk;

TEST(OptionValue, AcceptsOnlyCompleteNumbersAndBooleans) {
  struct {
    StringRef text;
    // Empty for a text that must be rejected, such as 2147483648, which is one more than
    // INT32_MAX.
    std::optional<int32_t> value;
  } cases[] = {{"10", 10},         {"-7", -7}, {"2147483647", INT32_MAX},
               {"2147483648", {}}, {"", {}},   {"ten", {}},
               {"1x", {}},         {" 1", {}}, {"1.5", {}},
               {"0x10", {}}};
  for (const auto &[text, value] : cases) {
    int32_t read = 42;
    EXPECT_EQ(succeeded(parseOptionValue(text, read)), value.has_value()) << text;
    EXPECT_EQ(read, value.value_or(42)) << "a rejected text changes nothing: " << text;
  }
  unsigned count = 42;
  EXPECT_TRUE(failed(parseOptionValue("-1", count)));
  // The limits follow the target type: this number is too large for int32_t but is the greatest
  // unsigned value.
  EXPECT_TRUE(succeeded(parseOptionValue("4294967295", count)) && count == UINT32_MAX);
  std::string text;
  EXPECT_TRUE(succeeded(parseOptionValue(" any text", text)) && text == " any text");
  bool flag = false;
  EXPECT_TRUE(succeeded(parseOptionValue("true", flag)) && flag);
  // flag is still true from the line before, so this also checks that the rejected "1" did not
  // reset it.
  EXPECT_TRUE(failed(parseOptionValue("1", flag)) && flag);
}

TEST(OptionValue, AcceptsOnlyTheListedNamesOfAnEnumeration) {
  enum class Mode { Slow, Quick } mode = Mode::Slow;
  std::vector<OptionChoice<Mode>> choices = {{"slow", Mode::Slow, ""}, {"quick", Mode::Quick, ""}};
  EXPECT_TRUE(succeeded(parseOptionValue("quick", mode, choices)));
  EXPECT_EQ(mode, Mode::Quick);
  EXPECT_TRUE(failed(parseOptionValue("Quick", mode, choices)));
}
