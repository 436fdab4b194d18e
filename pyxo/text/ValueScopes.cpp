#include "pyxo/text/ValueScopes.h"

#include <sys/mman.h>

#include <algorithm>
#include <cstdlib>

#include "dosk/HugePages.h"
#include "dosk/Process.h"
#include "pyxo/ir/Operation.h"
#include "pyxo/text/TextReader.h"

namespace pyxo::detail {

/// An operand as it stands in the text, without "%".
static std::string getName(const ValueScopes::Operand &operand) {
  return operand.name.str() + (operand.number ? "#" + std::to_string(operand.number) : "");
}

/// From this size on, memory comes from the system, which hands it out page by page. The heap would fill it
/// with zeros: much work for a text that holds few values and large data.
constexpr size_t largeTable = 1 << 20;

ValueScopes::Entry *ValueScopes::allocateEntries(size_t count) {
  size_t size = count * sizeof(Entry);
  void *memory = nullptr;
  if (size < largeTable) {
    memory = std::calloc(count, sizeof(Entry));
  } else {
    memory = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    if (memory == MAP_FAILED)
      memory = nullptr;
    else
      dosk::useHugePages(memory, size);
  }
  if (!memory)
    dosk::reportOutOfMemory();
  return static_cast<Entry *>(memory);
}

void ValueScopes::FreeEntries::operator()(Entry *entries) const {
  size_t size = count * sizeof(Entry);
  if (size < largeTable)
    std::free(entries);
  else
    munmap(entries, size);
}

ValueScopes::ValueScopes(TextReader &reader)
    : reader(reader),
      // A definition takes some bytes of text, so there are fewer values than that.
      numberLimit(reader.getText().size() / 8 + 1),
      numbered(allocateEntries(numberLimit), FreeEntries{numberLimit}) {}

void ValueScopes::enter(bool hidesOuter) {
  if (hidesOuter)
    firstSeenDepth = static_cast<uint32_t>(scopes.size());
  scopes.push_back({++scopeCount, firstSeenDepth, hiddenEntries.size(), usedNames.size()});
}

void ValueScopes::claim(dosk::StringRef name, Entry &entry) {
  if (isCurrent(entry))
    hiddenEntries.emplace_back(name, entry);
  entry = Entry();
  open(entry);
}

dosk::ParseResult ValueScopes::defineAgain(dosk::StringRef name, SourcePosition position, Entry &entry,
                                           Value first, uint32_t count) {
  bool isOwn = entry.depth == scopes.size() - 1;
  if (entry.first && (isOwn || entry.depth >= firstSeenDepth))
    return reader.emitError(position, "redefinition of value '%") << name << "'";
  uint32_t lastUse = isOwn ? entry.countOrUse : none;
  if (lastUse == none)
    claim(name, entry);
  entry.first = first.getImpl();
  entry.countOrUse = count;
  return lastUse == none ? dosk::success() : settle(entry, lastUse);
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
    (void)(reader.emitError(operand.location, "there is no result #")
           << operand.number << " in the group '%" << operand.name << "' of " << entry.countOrUse);
    return Value();
  }
  Value value(entry.first);
  if (operand.number != 0) {
    OpResult first = OpResult::castFrom(value);
    value = first.getOwner()->getResult(first.getResultNumber() + operand.number);
  }
  if (value.getType() == type)
    return value;
  (void)(reader.emitError(operand.location, "value '%")
         << getName(operand) << "' has type " << value.getType() << ", but is used with type " << type);
  return Value();
}

void ValueScopes::addEarlyUse(uint32_t use) {
  dosk::StringRef name = earlyUses[use].operand.name;
  Entry &entry = getEntry(name);
  if (isCurrent(entry) && entry.depth == scopes.size() - 1) {
    earlyUses[use].previous = entry.countOrUse;
  } else {
    claim(name, entry);
    usedNames.push_back(name);
    earlyUses[use].previous = none;
  }
  entry.countOrUse = use;
}

dosk::ParseResult ValueScopes::settle(const Entry &entry, uint32_t lastUse) {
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
  Scope scope = scopes.back();
  std::vector<uint32_t> leftUses;
  for (size_t i = scope.firstUsedName; i < usedNames.size(); ++i) {
    const Entry &entry = getEntry(usedNames[i]);
    if (entry.first)
      continue;
    for (uint32_t use = entry.countOrUse; use != none; use = earlyUses[use].previous)
      leftUses.push_back(use);
  }
  usedNames.resize(scope.firstUsedName);

  scopes.pop_back();
  firstSeenDepth = scopes.empty() ? 0 : scopes.back().firstSeenDepth;
  while (hiddenEntries.size() > scope.firstHiddenEntry) {
    auto [name, entry] = hiddenEntries.back();
    getEntry(name) = entry;
    hiddenEntries.pop_back();
  }

  std::sort(leftUses.begin(), leftUses.end());
  for (uint32_t use : leftUses) {
    const Operand &operand = earlyUses[use].operand;
    if (scopes.empty())
      return reader.emitError(operand.location, "use of undefined value '%") << getName(operand) << "'";
    const Entry &entry = getEntry(operand.name);
    if (!isSeen(entry)) {
      addEarlyUse(use);
      continue;
    }
    earlyUses[use].previous = none;
    if (settle(entry, use))
      return dosk::failure();
  }
  return dosk::success();
}

}  // namespace pyxo::detail
