#pragma once

#include <map>
#include <string>

#include "dosk/StringRef.h"

namespace pyxo::tests {

/// The file and line of each definition, as of the last build.
class Locations {
public:
  Locations();

  /// Returns "FILE:LINE" for a class. `name` is its name in IR: "test.pair", "#test.cmpnd_a" or
  /// "!test.cmpnd_a". Returns an empty string if there is no such class.
  std::string find(dosk::StringRef name) const;
  /// The path of a definition file that has changed since the last build. Empty if no such file has changed.
  const std::string &getChangedFile() const { return changedFile; }

private:
  std::map<std::string, std::string, std::less<>> locations;
  std::string changedFile;
};

}  // namespace pyxo::tests
