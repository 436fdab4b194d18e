#pragma once

#include <cstdint>
#include <deque>
#include <string>
#include <vector>

#include "pyxo/ir/Block.h"
#include "pyxo/text/NameMap.h"
#include "pyxo/text/OpAsmParser.h"

namespace pyxo::detail {

/// The names of values at the place that is being read.
///
/// Names belong to a region. The scope of a region sees the names outside; a scope that hides them may define
/// them anew, and only what it has left undefined at its end means the outer value. A use before the
/// definition gets a placeholder, which the definition replaces.
class ValueScopes {
public:
  using Operand = OpAsmParser::UnresolvedOperand;

  explicit ValueScopes(TextReader &reader);

  /// Each call needs its `leave`, unless reading has failed.
  void enter(bool hidesOuter);
  /// Uses that have found no definition go on to the scope outside; in the outermost one they are errors.
  dosk::ParseResult leave();

  /// Gives a name to `count` results of one operation from `first` on, or to one argument.
  dosk::ParseResult define(dosk::StringRef name, SourcePosition position, Value first, uint32_t count = 1) {
    Entry &entry = getEntry(name);
    if (isCurrent(entry))
      return defineAgain(name, position, entry, first, count);
    open(entry);
    entry.first = first.getImpl();
    entry.countOrUse = count;
    return dosk::success();
  }
  /// Gives an argument the name of the operand that it stands for. Behind "%0#1", only that one of the group
  /// is hidden.
  dosk::ParseResult defineArgument(const Operand &operand, Value argument);
  /// The value, or null after an error.
  Value use(const Operand &operand, Type type) {
    const Entry &entry = getEntry(operand.name);
    if (entry.first && operand.number == 0 && entry.depth >= firstSeenDepth && isCurrent(entry) &&
        entry.first->getType() == type)
      return Value(entry.first);
    return useSlowly(operand, type);
  }

private:
  static constexpr uint32_t none = ~uint32_t(0);

  /// What a name means in the scope that it was last seen in. Entries of scopes that have ended stay behind
  /// and are told by their scope's number.
  struct Entry {
    /// Null while there are only uses.
    detail::ValueImpl *first = nullptr;
    uint32_t scope = 0;
    uint32_t depth = 0;
    /// How many results there are; an argument is the last of as many. While there are only uses, the last of
    /// them.
    uint32_t countOrUse = 0;
  };
  struct Scope {
    uint32_t number = none;
    /// The depth of the outermost scope whose names are seen at once.
    uint32_t firstSeenDepth = 0;
    size_t firstHiddenEntry = 0;
    size_t firstUsedName = 0;
  };
  /// A use before the definition; those of one name form a list.
  struct EarlyUse {
    Operand operand;
    Value placeholder;
    uint32_t previous;
  };

  /// Numbers index an array: programs number their values densely. A number that is out of proportion to the
  /// text is a name like any other.
  Entry &getEntry(dosk::StringRef name) {
    uint32_t number = 0;
    const char *end = name.data();
    for (uint32_t digit; (digit = static_cast<uint32_t>(*end - '0')) <= 9; ++end)
      number = number * 10 + digit;
    bool isNumber = end == name.end() && name.size() < 10 && (name[0] != '0' || name.size() == 1);
    return isNumber && number < numberLimit ? numbered[number] : getNamedEntry(name);
  }
  [[gnu::noinline]] Entry &getNamedEntry(dosk::StringRef name) { return named[name]; }
  bool isCurrent(const Entry &entry) const { return scopes[entry.depth].number == entry.scope; }
  bool isSeen(const Entry &entry) const {
    return entry.first && entry.depth >= firstSeenDepth && isCurrent(entry);
  }

  static Entry *allocateEntries(size_t count);

  Value useSlowly(const Operand &operand, Type type);
  /// The value behind a defined entry, or null after an error.
  Value pick(const Entry &entry, const Operand &operand, Type type);
  void addEarlyUse(uint32_t use);
  dosk::ParseResult settle(const Entry &entry, uint32_t lastUse);
  /// Makes the name's entry one of the current scope.
  void claim(dosk::StringRef name, Entry &entry);
  void open(Entry &entry) const {
    entry.scope = scopes[depth].number;
    entry.depth = depth;
  }
  /// The same where the name is known, from outside or from a use.
  dosk::ParseResult defineAgain(dosk::StringRef name, SourcePosition position, Entry &entry, Value first,
                                uint32_t count);

  TextReader &reader;
  /// By depth. Those that have ended stay until others take their place; around the outermost lies one that
  /// has no names.
  std::vector<Scope> scopes = std::vector<Scope>(1);
  uint32_t depth = 0;
  uint32_t firstSeenDepth = 0;
  uint32_t scopeCount = 0;

  /// Made at once. That of a large text comes from the system, so that untouched memory costs nothing.
  size_t numberLimit;
  struct FreeEntries {
    size_t count;
    void operator()(Entry *entries) const;
  };
  std::unique_ptr<Entry[], FreeEntries> numbered;
  NameMap<Entry> named;

  /// Entries of outer scopes that inner ones have covered, to be put back.
  std::vector<std::pair<dosk::StringRef, Entry>> hiddenEntries;
  /// The names of arguments that stand for one of a group, such as "0#1".
  std::deque<std::string> memberNames;
  /// Names that were used before their definition, those of inner scopes last.
  std::vector<dosk::StringRef> usedNames;
  std::vector<EarlyUse> earlyUses;
  /// Holds the placeholders, as its arguments.
  Block placeholders;
};

}  // namespace pyxo::detail
