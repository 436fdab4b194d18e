/*
 * Loads the name and location pairs of all ".locations" lists into a map for later lookups, and
 * remembers a listed file that is newer than its list.
 */
#include "tests/instances/Locations.h"

#include <filesystem>
#include <fstream>

namespace pyxo::tests {

namespace fs = std::filesystem;

Locations::Locations() {
  for (const fs::directory_entry &entry : fs::directory_iterator(PYXO_GENERATED)) {
    if (entry.path().extension() != ".locations")
      continue;
    std::ifstream list(entry.path());
    for (std::string name, location; list >> name >> location; locations[name] = location) {
      // Cuts at the last colon, so "a:b.td:12" gives "a:b.td".
      std::string file = location.substr(0, location.rfind(':'));
      std::error_code isMissing;
      // A file whose time can't be read doesn't count as changed.
      if (fs::last_write_time(file, isMissing) > entry.last_write_time() && !isMissing)
        changedFile = file;
    }
  }
}

std::string Locations::find(dosk::StringRef name) const {
  auto found = locations.find(name.str());
  return found == locations.end() ? "" : found->second;
}

}  // namespace pyxo::tests
