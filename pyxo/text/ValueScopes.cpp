#include "pyxo/text/ValueScopes.h"

#include <algorithm>

#include "pyxo/ir/Operation.h"
#include "pyxo/text/TextReader.h"

namespace pyxo::detail {

/// The text of an operand without "%".
static std::string getName(const ValueScopes::Operand &operand) {
  return operand.name.str() + (operand.number ? "#" + std::to_string(operand.number) : "");
}

ValueScopes::Entry &ValueScopes::getOtherEntry(dosk::StringRef name, uint32_t number) {
  // A definition needs at least eight bytes of text, which limits the number of values.
  size_t limit = reader.getText().size() / 8 + 1;
  if (number >= limit)
    return named[name];
  // Reserves the maximum, so that the array never moves. The system only provides memory that is used.
  numbered.reserve(limit);
  numbered.resize(std::clamp<size_t>(numbered.size() * 2, number + 1, limit));
  return numbered[number];
}

void ValueScopes::enter(bool hidesOuter) {
  ++depth;
  if (hidesOuter)
    firstSeenDepth = depth;
  scopes.resize(std::max<size_t>(scopes.size(), depth + 1));
  scopes[depth] = {++scopeCount, firstSeenDepth, hiddenEntries.size(), usedNames.size()};
}

void ValueScopes::claim(dosk::StringRef name, Entry &entry) {
  if (isCurrent(entry))
    hiddenEntries.emplace_back(name, entry);
  entry = Entry();
  moveToCurrentScope(entry);
}

dosk::ParseResult ValueScopes::defineAgain(dosk::StringRef name, SourcePosition position, Entry &entry,
                                           Value first, uint32_t count) {
  bool isOwn = entry.depth == depth;
  if (entry.first && (isOwn || entry.depth >= firstSeenDepth)) {
    InFlightDiagnostic error = reader.emitError(position, "redefinition of value '%") << name << "'";
    // A location that is written behind the operation may name another file.
    if (Location location = Value(entry.first).getLoc(); location.isSourcePosition())
      error.attachNote(location) << "first defined here";
    return error;
  }
  uint32_t lastUse = isOwn ? entry.countOrUse : none;
  if (lastUse == none)
    claim(name, entry);
  entry.first = first.getImpl();
  entry.countOrUse = count;
  return lastUse == none ? dosk::success() : replacePlaceholders(entry, lastUse);
}

dosk::ParseResult ValueScopes::defineArgument(const Operand &operand, Value argument) {
  if (operand.number == 0)
    return define(operand.name, operand.location, argument);
  return define(memberNames.emplace_back(getName(operand)), operand.location, argument);
}

Value ValueScopes::useSlowly(const Operand &operand, Type type) {
  const Entry &entry = getEntry(operand.name);
  if (isSeen(entry))
    return pick(entry, operand, type);
  if (operand.number != 0 && !memberNames.empty()) {
    std::string name = getName(operand);
    if (const Entry *member = named.find(name); member && isSeen(*member))
      return pick(*member, {name, 0, operand.location}, type);
  }
  Value placeholder = placeholders.addArgument(type, reader.getLocation(operand.location));
  earlyUses.push_back({operand, placeholder, none});
  addEarlyUse(static_cast<uint32_t>(earlyUses.size() - 1));
  return placeholder;
}

Value ValueScopes::pick(const Entry &entry, const Operand &operand, Type type) {
  if (operand.number >= entry.countOrUse) {
    reader.emitError(operand.location, "there is no result #")
        << operand.number << " in the group '%" << operand.name << "' of " << entry.countOrUse;
    return Value();
  }
  Value value(entry.first);
  if (operand.number != 0) {
    OpResult first = OpResult::castFrom(value);
    value = first.getOwner()->getResult(first.getResultNumber() + operand.number);
  }
  if (value.getType() == type)
    return value;
  reader.emitError(operand.location, "value '%")
      << getName(operand) << "' has type " << value.getType() << ", but is used with type " << type;
  return Value();
}

void ValueScopes::addEarlyUse(uint32_t use) {
  dosk::StringRef name = earlyUses[use].operand.name;
  Entry &entry = getEntry(name);
  if (isCurrent(entry) && entry.depth == depth) {
    earlyUses[use].previous = entry.countOrUse;
  } else {
    claim(name, entry);
    usedNames.push_back(name);
    earlyUses[use].previous = none;
  }
  entry.countOrUse = use;
}

dosk::ParseResult ValueScopes::replacePlaceholders(const Entry &entry, uint32_t lastUse) {
  for (uint32_t use = lastUse; use != none; use = earlyUses[use].previous) {
    EarlyUse &early = earlyUses[use];
    Value value = pick(entry, early.operand, early.placeholder.getType());
    if (!value)
      return dosk::failure();
    early.placeholder.replaceAllUsesWith(value);
  }
  return dosk::success();
}

dosk::ParseResult ValueScopes::leave() {
  Scope scope = scopes[depth];
  std::vector<uint32_t> leftUses;
  for (size_t i = scope.firstUsedName; i < usedNames.size(); ++i) {
    const Entry &entry = getEntry(usedNames[i]);
    if (entry.first)
      continue;
    for (uint32_t use = entry.countOrUse; use != none; use = earlyUses[use].previous)
      leftUses.push_back(use);
  }
  usedNames.resize(scope.firstUsedName);

  scopes[depth--].number = none;
  firstSeenDepth = scopes[depth].firstSeenDepth;
  while (hiddenEntries.size() > scope.firstHiddenEntry) {
    auto [name, entry] = hiddenEntries.back();
    getEntry(name) = entry;
    hiddenEntries.pop_back();
  }

  std::sort(leftUses.begin(), leftUses.end());
  for (uint32_t use : leftUses) {
    const Operand &operand = earlyUses[use].operand;
    if (depth == 0)
      return reader.emitError(operand.location, "use of undefined value '%") << getName(operand) << "'";
    const Entry &entry = getEntry(operand.name);
    if (!isSeen(entry)) {
      addEarlyUse(use);
      continue;
    }
    earlyUses[use].previous = none;
    if (replacePlaceholders(entry, use))
      return dosk::failure();
  }
  return dosk::success();
}

}  // namespace pyxo::detail
