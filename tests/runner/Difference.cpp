#include "tests/runner/Difference.h"

#include <vector>

#include "dosk/StringRef.h"

namespace pyxo::tests {

/// Returns a table. For a position in each text, it contains the length of the longest common subsequence of
/// the lines from there to the end.
static std::vector<std::vector<unsigned>> countCommonLines(const std::vector<dosk::StringRef> &left,
                                                           const std::vector<dosk::StringRef> &right) {
  std::vector<std::vector<unsigned>> common(left.size() + 1, std::vector<unsigned>(right.size() + 1));
  for (size_t i = left.size(); i-- > 0;)
    for (size_t j = right.size(); j-- > 0;)
      common[i][j] =
          left[i] == right[j] ? common[i + 1][j + 1] + 1 : std::max(common[i + 1][j], common[i][j + 1]);
  return common;
}

std::string describeDifference(const std::string &expected, const std::string &actual) {
  std::vector<dosk::StringRef> left = dosk::splitAtEach(expected, "\n");
  std::vector<dosk::StringRef> right = dosk::splitAtEach(actual, "\n");
  // For more pairs of lines, the comparison would take too long.
  constexpr size_t mostPairs = 4'000'000;
  if (left.size() * right.size() > mostPairs)
    return "expected:\n" + expected + "\nactual:\n" + actual + "\n";

  auto common = countCommonLines(left, right);
  std::string text;
  size_t i = 0, j = 0;
  while (i < left.size() || j < right.size()) {
    bool isShared = i < left.size() && j < right.size() && left[i] == right[j];
    bool isRemoved =
        !isShared && i < left.size() && (j == right.size() || common[i + 1][j] >= common[i][j + 1]);
    dosk::StringRef line = isShared || isRemoved ? left[i] : right[j];
    text += (isShared ? "    " : isRemoved ? "  - " : "  + ") + line.str() + "\n";
    i += isShared || isRemoved;
    j += isShared || !isRemoved;
  }
  return text;
}

}  // namespace pyxo::tests
