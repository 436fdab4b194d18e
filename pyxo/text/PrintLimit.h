#pragma once

#include "dosk/StringRef.h"
#include "pyxo/ir/Nesting.h"

namespace pyxo::detail {

/// Limits the depth and the size of the printed text of an attribute or type. Attributes and types can refer
/// to each other many times, so a few small ones can have a text that is larger than the memory.
class PrintLimit {
public:
  /// The maximum length of the text. Diagnostics set a lower limit.
  uint64_t mostText = UINT64_MAX;

  /// Must be called before an attribute or type is printed. `textLength` is the length of the text so far. If
  /// a limit is exceeded, returns the text to print instead; otherwise, returns an empty text.
  dosk::StringRef enter(uint64_t textLength) {
    if (++levels > mostLevels)
      return failure = "<<nested too deeply>>";
    // Counts only parts of parts. The memory limits the number of direct parts, because each is stored.
    // Deeper parts can be shared, and are then printed many times.
    parts += levels > 2;
    return parts > mostParts || textLength > mostText ? failure = "<<too large>>" : dosk::StringRef();
  }
  void leave() { parts = --levels == 0 ? 0 : parts; }

  /// The text that was last printed instead of an attribute or type. Empty if no limit was exceeded.
  dosk::StringRef getFailure() const { return failure; }

private:
  /// The largest number of parts that may be printed inside of one attribute or type. Their text has several
  /// hundred megabytes.
  static constexpr uint64_t mostParts = uint64_t(1) << 25;

  unsigned levels = 0;
  uint64_t parts = 0;
  dosk::StringRef failure;
};

}  // namespace pyxo::detail
