#pragma once

#include <map>
#include <string>

#include "dosk/StringRef.h"

namespace pyxo::tests {

/// Where the definitions of all classes stand, as the last build has found them.
class Locations {
public:
  Locations();

  /// "FILE:LINE" of a class, by its name in IR: "test.pair", "#test.cmpnd_a" or "!test.cmpnd_a". Empty when
  /// there is none.
  std::string find(dosk::StringRef name) const;
  /// A file of definitions that was changed after the build; empty when there is none.
  const std::string &getChangedFile() const { return changedFile; }

private:
  std::map<std::string, std::string, std::less<>> locations;
  std::string changedFile;
};

}  // namespace pyxo::tests
