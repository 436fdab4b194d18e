#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <vector>

#include "dosk/Hashing.h"
#include "dosk/StringRef.h"
#include "pyxo/text/Keyword.h"

namespace pyxo::detail {

/// Remembers texts with the attribute or type that they stand for, because programs repeat the same texts. If
/// several texts have the same hash, only the last one is remembered.
template <class Handle>
class ReaderCache {
public:
  /// One entry is enough for a small program. A large program is read faster with more entries: with only
  /// one, the benchmark `read/attributes` takes twice as long.
  explicit ReaderCache(size_t programLength)
      : entries(std::bit_ceil(std::clamp<size_t>(programLength / 256, 1, 16384))) {}

  struct Entry {
    dosk::StringRef text;
    Handle value;
  };
  /// Returns an entry, and whether `rest` begins with its text. If not, the caller reads the text, and stores
  /// it in this entry. The hash decides which entry this is. It is computed from the beginning of `rest`: all
  /// characters before the first `end`, but at most `length`.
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
