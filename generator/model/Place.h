#pragma once

#include <source_location>
#include <string>
#include <vector>

namespace generator {

/// The line of a definition, for messages about it.
struct Place {
  std::string file;
  unsigned line = 0;

  Place(std::source_location location = std::source_location::current())
      : file(location.file_name()), line(location.line()) {}
};

/// Something in a definition that makes no sense, with what to do about it.
struct Problem {
  Place place;
  std::string text;

  /// "FILE:LINE: error: TEXT", which editors can follow.
  std::string str() const { return place.file + ":" + std::to_string(place.line) + ": error: " + text; }
};

using Problems = std::vector<Problem>;

}  // namespace generator
