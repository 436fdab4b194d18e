/*
 * Compares text without regard to ASCII case, and splits it without copying: the pieces point into
 * `text`, whose memory must outlive them.
 */
#include "dosk/StringRef.h"

namespace dosk {

int StringRef::compare_insensitive(StringRef other) const {
  // Compares as unsigned, so that bytes from 0x80 sort after ASCII.
  auto lower = [](char c) { return static_cast<unsigned char>(c >= 'A' && c <= 'Z' ? c - 'A' + 'a' : c); };
  for (size_t i = 0; i < std::min(size(), other.size()); ++i)
    if (lower((*this)[i]) != lower(other[i]))
      return lower((*this)[i]) < lower(other[i]) ? -1 : 1;
  return size() == other.size() ? 0 : size() < other.size() ? -1 : 1;
}

std::vector<StringRef> splitAtEach(StringRef text, StringRef separator) {
  std::vector<StringRef> pieces;
  for (;;) {
    size_t position = separator.empty() ? StringRef::npos : text.find(separator);
    pieces.push_back(text.substr(0, position));
    if (position == StringRef::npos)
      return pieces;
    // "a,,b" continues with ",b", which gives the empty piece.
    text = text.substr(position + separator.size());
  }
}

}  // namespace dosk
