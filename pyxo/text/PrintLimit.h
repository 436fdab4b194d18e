#pragma once

#include "dosk/StringRef.h"
#include "pyxo/ir/Nesting.h"

namespace pyxo::detail {

/// How deep a printer is inside of an attribute or type, and how much it has written of it. Values may hold
/// each other as often as they like, so that a few small ones stand for more text than any memory holds.
class PrintLimit {
public:
  /// Whoever prints for people wants no more than they read.
  uint64_t mostText = UINT64_MAX;

  /// Begins a value behind so much text. What comes back, unless it is empty, is to be written instead of it.
  dosk::StringRef enter(uint64_t textLength) {
    if (++levels > mostLevels)
      return failure = "<<nested too deeply>>";
    // What a value holds itself lies in memory as often as it is written. What its parts hold may be there
    // once.
    values += levels > 2;
    return values > mostValues || textLength > mostText ? failure = "<<too large>>" : dosk::StringRef();
  }
  void leave() { values = --levels == 0 ? 0 : values; }

  /// What was last written instead of a value, or nothing.
  dosk::StringRef getFailure() const { return failure; }

private:
  /// Some hundred megabytes of text.
  static constexpr uint64_t mostValues = uint64_t(1) << 25;

  unsigned levels = 0;
  uint64_t values = 0;
  dosk::StringRef failure;
};

}  // namespace pyxo::detail
