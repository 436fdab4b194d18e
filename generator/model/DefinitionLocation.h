#pragma once

#include <source_location>
#include <string>
#include <vector>

namespace generator {

/// The file and line of a definition, for messages.
struct DefinitionLocation {
  /// The path in the project.
  std::string file;
  unsigned line = 0;

  DefinitionLocation(std::source_location source = std::source_location::current())
      : file(source.file_name()), line(source.line()) {}

  /// Returns "FILE:LINE", which editors can follow.
  std::string str() const { return file + ":" + std::to_string(line); }
};

/// A problem in a definition. The text says what is wrong and what to do.
struct Problem {
  DefinitionLocation location;
  std::string text;

  /// Returns "FILE:LINE: error: TEXT".
  std::string str() const { return location.str() + ": error: " + text; }
};

using Problems = std::vector<Problem>;

}  // namespace generator
