#pragma once

#include <algorithm>

#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/text/Keyword.h"
#include "pyxo/text/Parser.h"

namespace pyxo::detail {

/// Reads strings and symbols without escapes, which are the most frequent attributes. This is faster than a
/// parser. Returns null for all other texts.
inline Attribute readPlainText(PYXOContext *context, dosk::StringRef text) {
  if (text.starts_with('@') && isKeyword(text.drop_front()))
    return FlatSymbolRefAttr::get(context, text.drop_front());
  if (text.size() < 2 || !text.starts_with('"') || !text.ends_with('"'))
    return {};
  dosk::StringRef content = text.substr(1, text.size() - 2);
  bool isPlain = std::all_of(content.begin(), content.end(),
                             [](char c) { return c >= ' ' && c <= '~' && c != '"' && c != '\\'; });
  return isPlain ? StringAttr::get(context, content) : StringAttr();
}

/// Reads an attribute or type from its text. Returns null after an error.
inline Attribute readAttrOrTypeText(PYXOContext *context, dosk::StringRef text, AliasesAndResources &names,
                                    std::type_identity<Attribute>) {
  Attribute plain = readPlainText(context, text);
  return plain ? plain : parseAttribute(context, text, &names);
}
inline Type readAttrOrTypeText(PYXOContext *context, dosk::StringRef text, AliasesAndResources &names,
                               std::type_identity<Type>) {
  return parseType(context, text, &names);
}

}  // namespace pyxo::detail
