#include "pyxo/text/AliasTable.h"

#include "pyxo/interfaces/OpAsmAttrInterface.h"
#include "pyxo/interfaces/OpAsmTypeInterface.h"
#include "pyxo/text/AsmPrinter.h"
#include "pyxo/text/TextWriter.h"

namespace pyxo::detail {

AliasTable::AliasTable(PYXOContext *context, PrintedDocument &document) : document(document) {
  for (Dialect *dialect : context->getLoadedDialects())
    if (auto *source = dialect->getInterface<OpAsmDialectInterface>())
      sources.push_back(source);
}

template <class ValueT>
std::string AliasTable::askForAlias(ValueT value) const {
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
  for (OpAsmDialectInterface *source : sources)
    ask([&](dosk::raw_ostream &stream) { return source->getAlias(value, stream); });
  return alias;
}

template <class ValueT>
dosk::StringRef AliasTable::findAlias(ValueT value, char sign, bool mayDefine) {
  if (!mayDefine) {
    const uint32_t *known = indices.find(value.getAsOpaquePointer());
    return known ? dosk::StringRef(aliases[*known]) : dosk::StringRef();
  }
  auto [known, isNew] = indices.insert(value.getAsOpaquePointer(), none);
  if (!isNew)
    return aliases[*known];
  std::string wish = askForAlias(value);
  if (wish.empty())
    return {};

  std::string alias = sign + std::string(names.claim(wish));
  dosk::raw_buffer_ostream definition;
  TextWriter writer(definition, &document);
  writer.isInType = true;
  AsmPrinter printer(writer);
  printer << value;
  definitions.append(alias).append(" = ").append(definition.str()).append("\n");

  *indices.find(value.getAsOpaquePointer()) = static_cast<uint32_t>(aliases.size());
  aliases.push_back(std::move(alias));
  return aliases.back();
}

template dosk::StringRef AliasTable::findAlias(Attribute, char, bool);
template dosk::StringRef AliasTable::findAlias(Type, char, bool);

}  // namespace pyxo::detail
