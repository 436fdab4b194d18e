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

  /// Begins an attribute or type after `textLength` bytes. If a limit is exceeded, returns the text to print
  /// instead; otherwise, returns an empty text.
  dosk::StringRef enter(uint64_t textLength) {
    if (++levels > mostLevels)
      return failure = "<<nested too deeply>>";
    // Doesn't count direct parts, since each of them has an entry in memory. Parts of parts can be shared, so
    // there may be far more of them in the text than in memory.
    values += levels > 2;
    return values > mostValues || textLength > mostText ? failure = "<<too large>>" : dosk::StringRef();
  }
  void leave() { values = --levels == 0 ? 0 : values; }

  /// The last substitute that was printed. Empty if no limit was exceeded.
  dosk::StringRef getFailure() const { return failure; }

private:
  /// Corresponds to several hundred megabytes of text.
  static constexpr uint64_t mostValues = uint64_t(1) << 25;

  unsigned levels = 0;
  uint64_t values = 0;
  dosk::StringRef failure;
};

}  // namespace pyxo::detail
