/*
 * Hands out unique names and frees them when a scope closes. Every use is recorded by `change`
 * with the state before it, so closing a scope restores states and removes no entries. An isolated
 * scope gets a new number, and `isFree` ignores uses with another number.
 */
#include "pyxo/text/NameSet.h"

#include "pyxo/text/Keyword.h"

namespace pyxo::detail {

NameSet::Names::value_type &NameSet::findOrAdd(std::string_view name) {
  auto entry = names.find(name);
  return entry != names.end() ? *entry : *names.emplace(std::string(name), Use()).first;
}

void NameSet::change(Names::value_type &name, uint32_t nextNumber) {
  changes.push_back({&name, name.second});
  name.second = {isolatedScope, nextNumber};
}

std::string_view NameSet::makeValid(std::string_view wish) {
  if (isKeyword(wish) && (allowsDots || wish.find('.') == wish.npos))
    return wish;
  scratch.clear();
  if (wish.empty() || isDigit(wish.front()))
    scratch += '_';
  for (char c : wish) {
    bool isValid = scratch.empty() ? beginsKeyword(c) : continuesKeyword(c) && (allowsDots || c != '.');
    scratch += isValid ? c : '_';
  }
  return scratch;
}

const std::string &NameSet::claim(dosk::StringRef wish) {
  Names::value_type &wanted = findOrAdd(makeValid(wish));
  if (isFree(wanted)) {
    change(wanted, 1);
    return wanted.first;
  }

  std::string base = wanted.first;
  if (isDigit(base.back()))
    base += '_';
  // Claiming `a` three times gives `a`, `a1` and `a2`; claiming the taken `a1` again gives `a1_1`.
  for (uint32_t number = wanted.second.nextNumber;; ++number) {
    // May add an entry, but `wanted` stays valid: insertion into an `unordered_map` doesn't move
    // its elements.
    Names::value_type &candidate = findOrAdd(base + std::to_string(number));
    if (!isFree(candidate))
      continue;
    change(wanted, number + 1);
    change(candidate, 1);
    return candidate.first;
  }
}

void NameSet::reserve(dosk::StringRef name) {
  Names::value_type &entry = findOrAdd(name);
  if (isFree(entry))
    change(entry, 1);
}

NameSet::Scope NameSet::openScope(bool isIsolated) {
  Scope scope{changes.size(), isolatedScope};
  if (isIsolated)
    isolatedScope = ++lastIsolatedScope;
  return scope;
}

void NameSet::closeScope(Scope scope) {
  // Goes backwards, since a name can change several times in a scope and its oldest state must be
  // restored last.
  while (changes.size() > scope.firstChange) {
    changes.back().name->second = changes.back().before;
    changes.pop_back();
  }
  isolatedScope = scope.isolatedScope;
}

}  // namespace pyxo::detail
