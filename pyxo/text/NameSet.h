#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "dosk/Hashing.h"

namespace pyxo::detail {

/// The names that are in use for values, blocks or aliases. `claim` turns any text into a valid, unused name.
///
/// Characters that can't stand at their place in a keyword become "_", and "_" is inserted before a digit at
/// the start. If the name is taken, a number is appended: 1, 2 and so on, after a "_" if the name ends in a
/// digit.
class NameSet {
public:
  /// Pass false for aliases, which can't contain a dot: a dot marks the name of a dialect.
  explicit NameSet(bool allowsDots = true) : allowsDots(allowsDots) {}

  /// The returned text is valid as long as the set.
  const std::string &claim(dosk::StringRef wish);
  /// Marks a name as used.
  void reserve(dosk::StringRef name);

  /// When a scope is closed, the names that were claimed in it are free again. In an isolated scope, all
  /// outer names are free as well.
  struct Scope {
    size_t firstChange;
    uint32_t isolatedScope;
  };
  Scope openScope(bool isIsolated);
  void closeScope(Scope scope);

private:
  struct Use {
    /// The isolated scope in which the name was last claimed.
    uint32_t isolatedScope = 0;
    /// The number to append when the name is claimed again in `isolatedScope`; 0 if it is free there.
    uint32_t nextNumber = 0;
  };
  using Names = std::unordered_map<std::string, Use, std::hash<dosk::StringRef>, std::equal_to<>>;
  struct Change {
    Names::value_type *name;
    Use before;
  };

  /// Entries are never removed, because `claim` returns references to their names.
  Names::value_type &findOrAdd(std::string_view name);
  bool isFree(const Names::value_type &name) const {
    return name.second.isolatedScope != isolatedScope || name.second.nextNumber == 0;
  }
  void change(Names::value_type &name, uint32_t nextNumber);
  std::string_view makeValid(std::string_view wish);

  bool allowsDots;
  uint32_t isolatedScope = 0;
  uint32_t lastIsolatedScope = 0;
  Names names;
  std::vector<Change> changes;
  std::string scratch;
};

}  // namespace pyxo::detail
