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

template <class ValueT>
std::string AliasSources::findWish(ValueT value) const {
  using ValueInterface =
      std::conditional_t<std::is_same_v<ValueT, Type>, OpAsmTypeInterface, OpAsmAttrInterface>;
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

template <class ValueT>
dosk::StringRef AliasTable::findAlias(ValueT value, char sign, TextWriter &user) {
  const void *&lastNameless =
      nameless[reinterpret_cast<uintptr_t>(value.getAsOpaquePointer()) / 16 % nameless.size()];
  if (lastNameless == value.getAsOpaquePointer())
    return {};
  dosk::ArrayRef<Type> openTypes = user.cyclicTypes;
  if (const uint32_t *known = indices.find(value.getAsOpaquePointer()))
    return aliases[*known];
  std::string wish = sources.findWish(value);
  if (wish.empty()) {
    lastNameless = value.getAsOpaquePointer();
    return {};
  }
  auto isOpen = [&](const void *type) {
    return std::any_of(openTypes.begin(), openTypes.end(),
                       [&](Type open) { return open.getAsOpaquePointer() == type; });
  };
  auto waiting = leadingOut.find(value.getAsOpaquePointer());
  if (isOpen(value.getAsOpaquePointer()) || (waiting != leadingOut.end() && isOpen(waiting->second)))
    return {};
  // The attribute or type has no alias until its definition is complete, because the definition must contain
  // its full text.
  if (openTypes.empty())
    indices.insert(value.getAsOpaquePointer(), none);
  else
    leadingOut[value.getAsOpaquePointer()] = openTypes.back().getAsOpaquePointer();

  // Inside a recursive type, `value` gets no alias if its text refers to that type. This is only known when
  // the text is complete, so the name is not claimed before.
  std::string alias = openTypes.empty() ? sign + std::string(names.claim(wish)) : std::string();
  dosk::raw_buffer_ostream definition;
  TextWriter writer(definition, user, &document);
  writer.isInType = true;
  writer.indentation = 0;
  size_t reachedBefore = std::exchange(document.outermostReached, openTypes.size());
  AsmPrinter printer(writer);
  printer << value;
  size_t reached = document.outermostReached;
  document.outermostReached = std::min(reached, reachedBefore);
  if (reached < openTypes.size()) {
    leadingOut[value.getAsOpaquePointer()] = openTypes[reached].getAsOpaquePointer();
    return {};
  }
  if (alias.empty())
    alias = sign + std::string(names.claim(wish));
  definitions.append(alias).append(" = ").append(definition.str()).append("\n");

  indices.insert(value.getAsOpaquePointer(), none);
  *indices.find(value.getAsOpaquePointer()) = static_cast<uint32_t>(aliases.size());
  aliases.push_back(std::move(alias));
  return aliases.back();
}

template dosk::StringRef AliasTable::findAlias(Attribute, char, TextWriter &);
template dosk::StringRef AliasTable::findAlias(Type, char, TextWriter &);

}  // namespace pyxo::detail
