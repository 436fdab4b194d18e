#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "dosk/Hashing.h"

namespace pyxo::detail {

/// The names in use, for values, blocks or aliases. Whatever name is wished for, it hands out a valid one
/// that nobody else has.
///
/// Characters that no keyword has become "_", and "_" goes before a leading digit. The first to wish for a
/// name gets it; the next ones get 1, 2 and so on appended, after a "_" when the name ends in a digit.
class NameSet {
public:
  /// Aliases have no dots in their names: a dot tells the form of a dialect from them.
  explicit NameSet(bool allowsDots = true) : allowsDots(allowsDots) {}

  /// The text stays valid as long as the set.
  dosk::StringRef claim(dosk::StringRef wish);
  /// Takes a name that comes from elsewhere, so that nobody in the scope gets it.
  void reserve(dosk::StringRef name);

  /// Names claimed in a scope are free again when it is closed. In an isolated one all outer names are free
  /// too.
  struct Scope {
    size_t firstChange;
    uint32_t world;
  };
  Scope openScope(bool isIsolated);
  void closeScope(Scope scope);

private:
  struct Use {
    /// The isolated scope that it counts in.
    uint32_t world = 0;
    /// What to append for the next one who wishes for the name; 0 while it is free.
    uint32_t nextNumber = 0;
  };
  using Names = std::unordered_map<std::string, Use, std::hash<dosk::StringRef>, std::equal_to<>>;
  struct Change {
    Names::value_type *name;
    Use before;
  };

  /// Closing a scope frees the names but keeps the entries, since somebody may still hold their text.
  Names::value_type &find(std::string_view name);
  bool isFree(const Names::value_type &name) const {
    return name.second.world != world || name.second.nextNumber == 0;
  }
  void change(Names::value_type &name, uint32_t nextNumber);
  std::string_view makeValid(std::string_view wish);

  bool allowsDots;
  uint32_t world = 0;
  uint32_t lastWorld = 0;
  Names names;
  std::vector<Change> changes;
  std::string scratch;
};

}  // namespace pyxo::detail
