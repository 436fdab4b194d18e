#pragma once

#include <algorithm>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "dosk/Export.h"

namespace dosk {

/// A view of bytes. The pointer to the bytes may be null; `str()` then returns an empty string.
class StringRef : public std::string_view {
public:
  using std::string_view::string_view;
  constexpr StringRef() = default;
  constexpr StringRef(std::nullptr_t) = delete;
  constexpr StringRef(const char *text)
      : std::string_view(text ? std::string_view(text) : std::string_view()) {}
  constexpr StringRef(std::string_view text) : std::string_view(text) {}
  StringRef(const std::string &text) : std::string_view(text) {}

  std::string str() const { return std::string(data() ? data() : "", size()); }
  operator std::string() const { return str(); }

  constexpr StringRef substr(size_t start, size_t count = npos) const {
    return start >= size() ? StringRef(data() + size(), size_t(0))
                           : StringRef(std::string_view::substr(start, count));
  }
  /// The bytes from `start` to `end`, clamped to the length of the text.
  constexpr StringRef slice(size_t start, size_t end) const {
    return substr(start, end - std::min(start, end));
  }
  constexpr StringRef drop_front(size_t count = 1) const { return substr(count); }
  constexpr StringRef drop_back(size_t count = 1) const {
    return substr(0, size() - std::min(count, size()));
  }
  constexpr StringRef take_front(size_t count = 1) const { return substr(0, count); }
  constexpr StringRef take_back(size_t count = 1) const { return substr(size() - std::min(count, size())); }
  constexpr bool contains(std::string_view part) const { return find(part) != npos; }
  constexpr bool contains(char part) const { return find(part) != npos; }
  constexpr bool consume_front(std::string_view prefix) {
    if (!starts_with(prefix))
      return false;
    remove_prefix(prefix.size());
    return true;
  }
  constexpr bool consume_back(std::string_view suffix) {
    if (!ends_with(suffix))
      return false;
    remove_suffix(suffix.size());
    return true;
  }

  /// The text before and after the first separator. Without a separator: the whole text, and an empty one.
  constexpr std::pair<StringRef, StringRef> split(char separator) const {
    size_t position = find(separator);
    if (position == npos)
      return {*this, StringRef()};
    return {substr(0, position), substr(position + 1)};
  }
  /// The text without white space at both ends.
  constexpr StringRef trim() const {
    constexpr std::string_view blanks = " \t\n\v\f\r";
    size_t first = find_first_not_of(blanks);
    return first == npos ? StringRef() : substr(first, find_last_not_of(blanks) - first + 1);
  }
  /// Like `compare`, but ignores the case of ASCII letters.
  DOSK_EXPORT int compare_insensitive(StringRef other) const;
  bool equals_insensitive(StringRef other) const {
    return size() == other.size() && compare_insensitive(other) == 0;
  }
};

/// The type of text arguments of diagnostics.
using Twine = StringRef;

/// The pieces between the separators, including empty ones. An empty text gives one empty piece, and an empty
/// separator separates nothing.
DOSK_EXPORT std::vector<StringRef> splitAtEach(StringRef text, StringRef separator);

template <class Range>
std::string join(const Range &pieces, StringRef separator) {
  std::string joined;
  bool isFirst = true;
  for (const auto &piece : pieces) {
    if (!isFirst)
      joined.append(separator);
    isFirst = false;
    joined.append(std::string_view(piece));
  }
  return joined;
}

}  // namespace dosk

/// Use this hash for std::string keys, too: the standard hash is open to collision attacks.
template <>
struct std::hash<dosk::StringRef> {
  using is_transparent = void;
  DOSK_EXPORT size_t operator()(dosk::StringRef text) const;
};
