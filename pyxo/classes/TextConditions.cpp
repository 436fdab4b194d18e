#include "pyxo/classes/TextConditions.h"

#include "pyxo/interfaces/TypedAttr.h"
#include "pyxo/ir/Diagnostics.h"
#include "pyxo/text/AsmPrinter.h"
#include "pyxo/text/TextReader.h"
#include "pyxo/text/TextWriter.h"

namespace pyxo {

bool haveIndexArguments(Region &region) {
  auto arguments = region.getArguments();
  return std::all_of(arguments.begin(), arguments.end(),
                     [](BlockArgument argument) { return argument.getType().isIndex(); });
}

static std::string printWithoutType(Attribute attribute) {
  dosk::raw_buffer_ostream text;
  detail::TextWriter writer(text);
  AsmPrinter(writer).printAttributeWithoutType(attribute);
  return text.str().str();
}

bool isReadableAs(Type type, Attribute attribute) {
  TypedAttr typed = dyn_cast<TypedAttr>(attribute);
  if (!typed || typed.getType() == type)
    return true;
  // In the rare case that the types differ, prints the attribute without its type, and reads the text back
  // with `type`.
  std::string text = printWithoutType(attribute);
  DiagnosticSilence silence;
  detail::TextReader reader(attribute.getContext(), "attribute", text);
  Attribute read = reader.readAttribute(type);
  if (!read || !reader.isNext(detail::TokenKind::End) || reader.hasReportedError())
    return false;
  // The attribute that was read may differ only in its type. This is accepted if the text is the same for
  // both types, and if a float has the same value in both.
  if (read == attribute)
    return true;
  TypedAttr typedRead = dyn_cast<TypedAttr>(read);
  if (!typedRead || typedRead.getType() != type || printWithoutType(read) != text)
    return false;
  auto number = dyn_cast<FloatAttr>(attribute);
  return !number || (FloatAttr::get(type, number.getValue()) == read &&
                     FloatAttr::get(number.getType(), cast<FloatAttr>(read).getValue()) == attribute);
}

bool showsItsType(Attribute attribute) {
  if (TypedAttr typed = dyn_cast<TypedAttr>(attribute))
    return !isa<NoneType>(typed.getType());
  // The text of a dialect's attribute might end with a string without a type. The parser would then read a
  // following ":" as the beginning of this type.
  bool isBuiltin = !attribute || attribute.getDialect().getNamespace() == "builtin";
  return isBuiltin || !printWithoutType(attribute).ends_with('"');
}

bool hasTypeWithoutParentheses(Attribute attribute) {
  // A fast path for integers, which are the most frequent attributes here.
  if (isa<IntegerAttr>(attribute))
    return true;
  TypedAttr typed = dyn_cast<TypedAttr>(attribute);
  return !typed || !isa<FunctionType>(typed.getType());
}

}  // namespace pyxo
