#include "pyxo/text/AliasTable.h"

#include <algorithm>

#include "pyxo/interfaces/OpAsmAttrInterface.h"
#include "pyxo/interfaces/OpAsmTypeInterface.h"
#include "pyxo/text/AsmPrinter.h"
#include "pyxo/text/TextWriter.h"

namespace pyxo::detail {

AliasSources::AliasSources(PYXOContext *context) {
  for (Dialect *dialect : context->getLoadedDialects())
    if (auto *source = dialect->getInterface<OpAsmDialectInterface>())
      dialects.push_back(source);
}

template <class Handle>
std::string AliasSources::findWish(Handle value) const {
  using ValueInterface =
      std::conditional_t<std::is_same_v<Handle, Type>, OpAsmTypeInterface, OpAsmAttrInterface>;
  std::string alias;
  bool isFinal = false;
  auto ask = [&](const auto &source) {
    if (isFinal)
      return;
    std::string text;
    dosk::raw_string_ostream stream(text);
    AliasResult answer = source(stream);
    if (answer == AliasResult::NoAlias || (answer == AliasResult::OverridableAlias && !alias.empty()))
      return;
    isFinal = answer == AliasResult::FinalAlias;
    alias = std::move(text);
  };

  if (ValueInterface own = dyn_cast<ValueInterface>(value))
    ask([&](dosk::raw_ostream &stream) { return own.getAlias(stream); });
  for (OpAsmDialectInterface *source : dialects)
    ask([&](dosk::raw_ostream &stream) { return source->getAlias(value, stream); });
  return alias;
}

template std::string AliasSources::findWish(Attribute) const;
template std::string AliasSources::findWish(Type) const;

template <class Handle>
dosk::StringRef AliasTable::find(Handle value, TextWriter &user) {
  const void *key = value.getAsOpaquePointer();
  const void *&lastNameless = nameless[reinterpret_cast<uintptr_t>(key) / 16 % nameless.size()];
  if (lastNameless == key)
    return {};
  const Alias *alias = aliases.find(key);
  if (alias && alias->isDefined)
    return alias->name;
  auto isOpen = [&](Type type) {
    return std::find(user.cyclicTypes.begin(), user.cyclicTypes.end(), type) != user.cyclicTypes.end();
  };
  if (alias && (alias->isBeingDefined || isOpen(alias->blockingType)))
    return {};
  if (!alias) {
    std::string wish = sources.findWish(value);
    if (wish.empty()) {
      lastNameless = key;
      return {};
    }
    aliases.insert(key, {names.claim(wish)});
  }
  return define(value, user);
}

template <class Handle>
dosk::StringRef AliasTable::define(Handle value, TextWriter &user) {
  const dosk::SmallVector<Type, 4> &openTypes = user.cyclicTypes;
  Alias *alias = aliases.find(value.getAsOpaquePointer());
  alias->isBeingDefined = true;

  dosk::raw_buffer_ostream definition;
  TextWriter writer(definition, user, &document);
  writer.isInType = true;
  writer.indentation = 0;
  size_t reachedBefore = std::exchange(document.outermostReached, openTypes.size());
  // Only printing shows whether the definition refers to a type that is still open. If so,
  // `startCyclicPrint` sets `outermostReached`.
  AsmPrinter printer(writer);
  printer << value;
  size_t reached = document.outermostReached;
  document.outermostReached = std::min(reached, reachedBefore);

  // Printing may have added other aliases, which moves the entries.
  alias = aliases.find(value.getAsOpaquePointer());
  alias->isBeingDefined = false;
  if (reached < openTypes.size()) {
    alias->blockingType = openTypes[reached];
    return {};
  }
  alias->isDefined = true;
  definitions.append(1, aliasSign<Handle>).append(alias->name).append(" = ");
  definitions.append(definition.str()).append("\n");
  return alias->name;
}

template dosk::StringRef AliasTable::find(Attribute, TextWriter &);
template dosk::StringRef AliasTable::find(Type, TextWriter &);

}  // namespace pyxo::detail
