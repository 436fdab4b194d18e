#pragma once

#include <cstdint>
#include <deque>
#include <string>
#include <vector>

#include "pyxo/ir/Block.h"
#include "pyxo/text/NameMap.h"
#include "pyxo/text/OpAsmParser.h"

namespace pyxo::detail {

/// The names of values that are visible at the current position.
///
/// A name belongs to a region and is visible in nested regions. A region that is isolated from above may
/// define an outer name again. If it uses the name without defining it, the name means the outer value, and
/// the verifier reports the error. A value that is used before its definition gets a placeholder, which the
/// definition replaces.
class ValueScopes {
public:
  using Operand = OpAsmParser::UnresolvedOperand;

  explicit ValueScopes(TextReader &reader) : reader(reader) {}

  /// Opens a scope. Call `leave` at its end, unless reading has failed.
  void enter(bool hidesOuter);
  /// Closes the scope. Uses without a definition are passed to the outer scope; in the outermost scope, they
  /// are errors.
  dosk::ParseResult leave();

  /// Defines a name for an argument, or for `count` results of an operation that begin with `first`.
  dosk::ParseResult define(dosk::StringRef name, SourcePosition position, Value first, uint32_t count = 1) {
    Entry &entry = getEntry(name);
    if (isCurrent(entry))
      return defineAgain(name, position, entry, first, count);
    moveToCurrentScope(entry);
    entry.first = first.getImpl();
    entry.countOrUse = count;
    return dosk::success();
  }
  /// Defines an argument, which can hide an outer value of the same name. If the name is `%0#1`, the other
  /// results of `%0` stay visible.
  dosk::ParseResult defineArgument(const Operand &operand, Value argument);
  /// The value with this name. Returns null after an error.
  Value use(const Operand &operand, Type type) {
    const Entry &entry = getEntry(operand.name);
    if (entry.first && operand.number == 0 && entry.depth >= firstSeenDepth && isCurrent(entry) &&
        entry.first->getType() == type)
      return Value(entry.first);
    return useSlowly(operand, type);
  }

private:
  static constexpr uint32_t none = ~uint32_t(0);

  /// The meaning of a name in the scope that used it last. Entries of closed scopes stay in the table. Their
  /// scope number shows that they aren't valid any more.
  struct Entry {
    /// Null as long as the name has been used but not defined.
    detail::ValueImpl *first = nullptr;
    uint32_t scope = 0;
    uint32_t depth = 0;
    /// The number of values with this name. As long as the name isn't defined: the index of its last use.
    uint32_t countOrUse = 0;
  };
  struct Scope {
    uint32_t number = none;
    /// The depth of the innermost open scope that hides outer names; 0 if there is none.
    uint32_t firstSeenDepth = 0;
    size_t firstHiddenEntry = 0;
    size_t firstUsedName = 0;
  };
  /// A use of a name before its definition. All such uses of the same name form a linked list.
  struct EarlyUse {
    Operand operand;
    Value placeholder;
    uint32_t previous;
  };

  /// If the name is a number, as in `%5`, it is the index of the entry in an array, since programs number
  /// their values without gaps. A number that is too large for the length of the text is treated like any
  /// other name.
  Entry &getEntry(dosk::StringRef name) {
    uint32_t number = 0;
    const char *end = name.data();
    for (uint32_t digit; (digit = static_cast<uint32_t>(*end - '0')) <= 9; ++end)
      number = number * 10 + digit;
    bool isNumber = end == name.end() && name.size() < 10 && (name[0] != '0' || name.size() == 1);
    if (isNumber && number < numbered.size()) [[likely]]
      return numbered[number];
    return getOtherEntry(name, isNumber ? number : none);
  }
  /// `number` is `none` if the name is not a number.
  Entry &getOtherEntry(dosk::StringRef name, uint32_t number);
  bool isCurrent(const Entry &entry) const { return scopes[entry.depth].number == entry.scope; }
  bool isSeen(const Entry &entry) const {
    return entry.first && entry.depth >= firstSeenDepth && isCurrent(entry);
  }

  Value useSlowly(const Operand &operand, Type type);
  /// The value that an operand refers to. Returns null after an error.
  Value pick(const Entry &entry, const Operand &operand, Type type);
  void addEarlyUse(uint32_t use);
  /// Replaces the placeholders of the early uses, from `lastUse` back to the first, by the defined values.
  dosk::ParseResult replacePlaceholders(const Entry &entry, uint32_t lastUse);
  /// Replaces the entry of a name by an empty one for the current scope. `leave` restores the entry of an
  /// outer scope.
  void claim(dosk::StringRef name, Entry &entry);
  void moveToCurrentScope(Entry &entry) const {
    entry.scope = scopes[depth].number;
    entry.depth = depth;
  }
  /// Defines a name that has an entry already, from an outer scope or from an earlier use.
  dosk::ParseResult defineAgain(dosk::StringRef name, SourcePosition position, Entry &entry, Value first,
                                uint32_t count);

  TextReader &reader;
  /// The open scopes, indexed by depth. Elements of closed scopes are reused. The first element has no names.
  std::vector<Scope> scopes = std::vector<Scope>(1);
  uint32_t depth = 0;
  uint32_t firstSeenDepth = 0;
  uint32_t scopeCount = 0;

  std::vector<Entry> numbered;
  NameMap<Entry> named;

  /// Entries of outer scopes that an inner scope replaced. Closing the inner scope restores them.
  std::vector<std::pair<dosk::StringRef, Entry>> hiddenEntries;
  /// Names of arguments that hide a single result of a group, such as "0#1".
  std::deque<std::string> memberNames;
  /// Names that were used before their definition. Those of inner scopes come last.
  std::vector<dosk::StringRef> usedNames;
  std::vector<EarlyUse> earlyUses;
  /// A block whose arguments are the placeholders.
  Block placeholders;
};

}  // namespace pyxo::detail
