#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <vector>

#include "dosk/Hashing.h"
#include "dosk/StringRef.h"
#include "pyxo/text/Keyword.h"

namespace pyxo::detail {

/// Remembers what texts were read as, because programs repeat the same texts. If several texts have the same
/// hash, only the last one is remembered.
template <class Handle>
class KnownTexts {
public:
  /// For a small program, one entry is enough. For large ones, more save time: with only one, the benchmark
  /// `read/attributes` takes twice as long.
  explicit KnownTexts(size_t programLength)
      : entries(std::bit_ceil(std::clamp<size_t>(programLength / 256, 1, 16384))) {}

  struct Entry {
    dosk::StringRef text;
    Handle value;
  };
  /// Returns an entry, and whether `rest` begins with its text. If not, the entry is the place for the text
  /// at the beginning of `rest`. The text is found by a hash of its beginning, up to the character `end` but
  /// at most `length` bytes.
  std::pair<Entry *, bool> find(dosk::StringRef rest, char end, size_t length) {
    auto isNext = [&](const Entry &entry) {
      return entry.value && rest.starts_with(entry.text) && !continuesKeyword(rest.data()[entry.text.size()]);
    };
    // Often, the text is the same as the previous one.
    if (isNext(entries[latest]))
      return {&entries[latest], true};
    dosk::StringRef beginning = rest.take_front(length);
    latest =
        static_cast<size_t>(hash_value(beginning.take_front(beginning.find(end)))) & (entries.size() - 1);
    return {&entries[latest], isNext(entries[latest])};
  }

private:
  std::vector<Entry> entries;
  size_t latest = 0;
};

}  // namespace pyxo::detail
