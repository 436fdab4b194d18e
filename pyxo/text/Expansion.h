#pragma once

#include <optional>

#include "dosk/StringRef.h"
#include "pyxo/ir/Nesting.h"
#include "pyxo/ir/PointerMap.h"

namespace pyxo::detail {

/// How deep a printer is inside of an attribute or type, and how often it writes the same again. Values may
/// hold each other as often as they like, so that a few small ones stand for more text than any memory holds.
class Expansion {
public:
  /// Begins a value. What comes back, unless it is empty, is to be written instead of it.
  dosk::StringRef enter(const void *value) {
    if (++levels > mostLevels)
      return failure = "<<nested too deeply>>";
    return ++values <= alwaysPossible ? dosk::StringRef() : enterLongText(value);
  }
  void leave() {
    if (levels == repeatedLevel)
      repeatedLevel = 0;
    if (--levels != 0)
      return;
    values = newValues = 0;
    seen.reset();
  }

  /// What was last written instead of a value, or nothing.
  dosk::StringRef getFailure() const { return failure; }

private:
  /// Whether a text is long because much stands in it, or because the same stands in it again and again, is
  /// found out only now: what is in a value that was seen before is not new.
  dosk::StringRef enterLongText(const void *value) {
    if (alwaysPossible == 0)
      return failure;
    if (!seen)
      seen.emplace();
    if (repeatedLevel == 0) {
      ++newValues;
      if (!seen->insert(value, true).second)
        repeatedLevel = levels;
    }
    if (values <= 2 * someMegabytes || values / 100 <= newValues)
      return {};
    // Nobody will read the rest either.
    alwaysPossible = 0;
    return failure = "<<too large>>";
  }

  static constexpr uint64_t someMegabytes = 1 << 20;

  unsigned levels = 0;
  /// The outermost level with a value that was seen before; zero while there is none.
  unsigned repeatedLevel = 0;
  uint64_t values = 0;
  uint64_t newValues = 0;
  uint64_t alwaysPossible = someMegabytes;
  std::optional<PointerMap<bool>> seen;
  dosk::StringRef failure;
};

}  // namespace pyxo::detail
