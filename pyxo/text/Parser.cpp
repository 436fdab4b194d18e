#include "pyxo/text/Parser.h"

#include "pyxo/text/OperationReader.h"

namespace pyxo {

OwnedOperation parseSourceText(PYXOContext *context, std::string name, std::string text,
                               const CompletionRequest *completion) {
  auto buffer = std::make_unique<SourceBuffer>(context, std::move(name), std::move(text));
  OwnedOperation program = detail::OperationReader(context, *buffer, completion).readProgram();
  // Keeps the buffer only if there is a program, whose locations refer to it. Diagnostics have their own copy
  // of the source line.
  if (program)
    SourceBuffer::add(std::move(buffer));
  return program;
}

namespace {

/// Reads a whole text. Takes a `std::string`, because the reader needs a zero byte at the end.
template <class Result, class Read>
Result readAlone(PYXOContext *context, const std::string &text, detail::AliasesAndResources *names,
                 Read read) {
  detail::TextReader reader(context, "attribute or type", text);
  if (names)
    reader.useNames(*names);
  Result result = read(reader);
  if (result && !reader.isNext(detail::TokenKind::End))
    reader.emitError("expected the end of the text");
  if (!result || reader.hasReportedError())
    return Result();
  reader.keepLocations();
  return result;
}

}  // namespace

Attribute parseAttribute(PYXOContext *context, dosk::StringRef text, detail::AliasesAndResources *names) {
  return readAlone<Attribute>(context, text.str(), names,
                              [](detail::TextReader &reader) { return reader.readAttribute(Type()); });
}
Type parseType(PYXOContext *context, dosk::StringRef text, detail::AliasesAndResources *names) {
  return readAlone<Type>(context, text.str(), names,
                         [](detail::TextReader &reader) { return reader.readType(); });
}
bool detail::parseAliases(PYXOContext *context, dosk::StringRef text, AliasesAndResources &names) {
  return readAlone<bool>(context, names.definitions.emplace_front(text.str()), &names,
                         [](TextReader &reader) { return !reader.readAliases(); });
}

}  // namespace pyxo
