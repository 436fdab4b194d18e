#include "pyxo/text/Parser.h"

#include "pyxo/text/OperationReader.h"

namespace pyxo {

OwnedOperation parseSourceText(PYXOContext *context, std::string name, std::string text,
                               const CompletionRequest *completion) {
  auto buffer = std::make_unique<SourceBuffer>(context, std::move(name), std::move(text));
  OwnedOperation program = detail::OperationReader(context, *buffer, completion).readFile();
  // Of a text that can't be read nothing stays but diagnostics, which look after themselves.
  if (program)
    SourceBuffer::add(std::move(buffer));
  return program;
}

namespace {

/// Reads one value and makes sure that nothing is left.
template <class Handle, class Read>
Handle readAlone(PYXOContext *context, dosk::StringRef text, detail::ResourceKeys *resources, Read read) {
  // The reader wants a zero byte behind the text.
  std::string copy = text.str();
  detail::TextReader reader(context, "attribute or type", copy);
  if (resources)
    reader.useResourceKeys(*resources);
  Handle value = read(reader);
  if (value && !reader.isNext(detail::TokenKind::End))
    (void)reader.emitError("expected the end of the text");
  if (!value || reader.hasReportedError())
    return Handle();
  reader.keepLocations();
  return value;
}

}  // namespace

Attribute parseAttribute(PYXOContext *context, dosk::StringRef text, detail::ResourceKeys *resources) {
  return readAlone<Attribute>(context, text, resources,
                              [](detail::TextReader &reader) { return reader.readAttribute(Type()); });
}
Type parseType(PYXOContext *context, dosk::StringRef text, detail::ResourceKeys *resources) {
  return readAlone<Type>(context, text, resources,
                         [](detail::TextReader &reader) { return reader.readType(); });
}

}  // namespace pyxo
