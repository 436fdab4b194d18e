#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <unordered_map>

#include "pyxo/ir/Builders.h"

namespace pyxo::tests {

/// Says of each value what it is, in words that a conversion keeps: "7.0" is the first result of operation 7,
/// "7.0:1/2" the second of two values that stand for it. Casts and copies have the names of what they are
/// made of, and a value that comes from nowhere is "nothing".
class ValueNames {
public:
  std::string get(Value value);

  static std::string getPart(const std::string &name, size_t part, size_t count) {
    return count == 1 ? name : name + ":" + std::to_string(part) + "/" + std::to_string(count);
  }
  /// The name of what the parts are when they are together.
  static std::string join(const std::vector<std::string> &groups);

private:
  std::string find(Value value);

  std::unordered_map<const void *, std::string> known;
};

/// What the operations of a program are made of: the names of their operands, by their own number.
class DataFlow {
public:
  explicit DataFlow(Operation *root);

  /// Something that a conversion was asked to drop, so that whoever used it may see less of it.
  void addDropped(const std::string &name) { dropped.insert(name); }
  /// Another value in the place of one, as a pattern wanted it.
  void addReplacement(const std::string &name, const std::string &replacement) {
    replacements[name].insert(replacement);
  }
  /// The first operation in the program that computes from something else than before; empty for none.
  std::string findDifference(Operation *root) const;

  /// Whether each operand is defined before it is used, at all times and in all blocks.
  bool isOrderly = false;

private:
  bool isSame(const std::string &before, const std::string &now, unsigned depth = 0) const;

  std::map<int64_t, std::vector<std::string>> operands;
  std::set<std::string> dropped;
  std::map<std::string, std::set<std::string>> replacements;
};

}  // namespace pyxo::tests
