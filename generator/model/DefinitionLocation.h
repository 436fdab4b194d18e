#pragma once

#include <source_location>
#include <string>
#include <vector>

namespace generator {

/// The line of a definition, for messages about it.
struct DefinitionLocation {
  std::string file;
  unsigned line = 0;

  DefinitionLocation(std::source_location source = std::source_location::current())
      : file(source.file_name()), line(source.line()) {}
};

/// Something in a definition that makes no sense, with what to do about it.
struct Problem {
  DefinitionLocation location;
  std::string text;

  /// "FILE:LINE: error: TEXT", which editors can follow.
  std::string str() const { return location.file + ":" + std::to_string(location.line) + ": error: " + text; }
};

using Problems = std::vector<Problem>;

}  // namespace generator
