#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <unordered_map>

#include "pyxo/ir/Builders.h"

namespace pyxo::tests {

/// Gives each value a name that stays the same in a conversion. "7.0" is the first result of operation 7, and
/// "7.0:1/2" is the second of two values that replace it. The results of casts and copies are named after the
/// operands. If the origin of a value is unknown, its name is "nothing".
class ValueNames {
public:
  std::string get(Value value);

  static std::string getPart(const std::string &name, size_t part, size_t count) {
    return count == 1 ? name : name + ":" + std::to_string(part) + "/" + std::to_string(count);
  }
  /// Returns the name of a value that is built from several parts.
  static std::string join(const std::vector<std::string> &groups);

private:
  std::string find(Value value);

  std::unordered_map<const void *, std::string> known;
};

/// Records the names of each operation's operands. Finds the operation again by its attribute "id".
class DataFlow {
public:
  explicit DataFlow(Operation *root);

  /// Records that a conversion dropped a value. Its users may then have fewer operands than before.
  void addDropped(const std::string &name) { dropped.insert(name); }
  /// Records that a pattern replaced a value by another one.
  void addReplacement(const std::string &name, const std::string &replacement) {
    replacements[name].insert(replacement);
  }
  /// Describes the first operation that now has other operands than before the conversion; empty if there is
  /// none. Ignores recorded replacements and dropped values.
  std::string findDifference(Operation *root) const;

  /// Whether all operands are defined before they are used, in all blocks and at any time of the conversion.
  bool isOrderly = false;
  /// Whether a pattern has moved an operation before a pending cast that it uses. Such an operation gets its
  /// own cast only at the end of the conversion.
  bool hasRaisedUser = false;

private:
  bool isSame(const std::string &before, const std::string &now, unsigned depth = 0) const;

  std::map<int64_t, std::vector<std::string>> operands;
  std::set<std::string> dropped;
  std::map<std::string, std::set<std::string>> replacements;
};

}  // namespace pyxo::tests
