/*
 * Builds the text of modules in the generic form, by appending one operation after the other.
 * Values are named by numbers, which start at 0 again in each function. The text depends on
 * nothing but the arguments.
 */
#include "bench/Programs.h"

namespace pyxo::bench {

/// Appends `%N = "bench.op"(%N-2, %N-1)` for each N below `end`.
static void appendChain(std::string &text, size_t end) {
  for (size_t number = 0; number < end; ++number) {
    // Counts back from the current operation: for number = 5, value(2) is %3.
    auto value = [&](size_t distance) { return "%" + std::to_string(number - distance); };
    if (number < 2)
      text += value(0) + " = \"bench.source\"() : () -> i32\n";
    else
      text += value(0) + " = \"bench.op\"(" + value(2) + ", " + value(1) + ") : (i32, i32) -> i32\n";
  }
}

std::string makeOneBlock(size_t operations) {
  std::string text;
  appendChain(text, operations);
  return text;
}

std::string makeAttributes(size_t operations) {
  std::string text;
  for (size_t number = 0; number < operations; ++number)
    text += "%" + std::to_string(number) +
            " = \"bench.op\"() {flag, value = " + std::to_string(number % 100) + " : i32} : () -> i32\n";
  return text;
}

// The eight operations of the chain, the return and the function itself make ten. The same body
// can be repeated because each function has its own scope.
std::string makeFunctions(size_t functions) {
  std::string body;
  appendChain(body, 8);
  std::string text;
  for (size_t number = 0; number < functions; ++number)
    text += "\"func.func\"() <{function_type = () -> (), sym_name = \"f" + std::to_string(number) +
            "\"}> ({\n" + body + "\"bench.return\"() : () -> ()\n}) : () -> ()\n";
  return text;
}

std::string makeNest(size_t operations, size_t depth) {
  std::string text;
  // Rounds up to whole nests: 10 operations with depth 4 become three nests, so 12 operations. The
  // depth must be at least 1, or the loop doesn't end.
  for (size_t made = 0; made < operations; made += depth) {
    for (size_t level = 0; level < depth; ++level)
      text += "\"bench.nest\"() ({\n";
    for (size_t level = 0; level < depth; ++level)
      text += "}) : () -> ()\n";
  }
  return text;
}

std::string makeUses(size_t uses) {
  std::string text = "%0 = \"bench.source\"() : () -> i32\n";
  for (size_t number = 0; number < uses; ++number)
    text += "\"bench.use\"(%0) : (i32) -> ()\n";
  return text;
}

}  // namespace pyxo::bench
