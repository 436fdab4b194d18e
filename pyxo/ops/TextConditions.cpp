/*
 * Answers questions about regions and attributes on which the choice of an operation's textual
 * form can depend. Cheap type checks come first, and only `isReadableAs` may have to print an
 * attribute and read it back.
 */
#include "pyxo/ops/TextConditions.h"

#include "pyxo/interfaces/TypedAttr.h"
#include "pyxo/ir/Diagnostics.h"
#include "pyxo/text/AsmPrinter.h"
#include "pyxo/text/TextReader.h"
#include "pyxo/text/TextWriter.h"

namespace pyxo {

bool haveIndexArguments(Region &region) {
  auto arguments = region.getArguments();
  // A region without arguments passes too.
  return std::all_of(arguments.begin(), arguments.end(),
                     [](BlockArgument argument) { return argument.getType().isIndex(); });
}

bool isReadableAs(Type type, Attribute attribute) {
  TypedAttr typed = dyn_cast<TypedAttr>(attribute);
  if (!typed || typed.getType() == type)
    return true;
  // Few attributes are written under another type, and nothing but the reader knows which it takes.
  dosk::raw_buffer_ostream text;
  detail::TextWriter writer(text);
  AsmPrinter(writer).printAttributeWithoutType(attribute);
  // A failed attempt is a normal answer here, so its errors must not reach the user.
  DiagnosticSilence silence;
  std::string copy = text.str().str();
  detail::TextReader reader(attribute.getContext(), "attribute", copy);
  // The reader must also reach the end: text left over after a valid attribute counts as
  // unreadable.
  return reader.readAttribute(type) && reader.isNext(detail::TokenKind::End) && !reader.hasReportedError();
}

bool hasTypeWithoutParentheses(Attribute attribute) {
  // Nearly all are numbers.
  if (isa<IntegerAttr>(attribute))
    return true;
  TypedAttr typed = dyn_cast<TypedAttr>(attribute);
  return !typed || !isa<FunctionType>(typed.getType());
}

}  // namespace pyxo
