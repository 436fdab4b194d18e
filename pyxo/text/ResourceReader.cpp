/*
 * Parses the resource section and hands each blob to the dialect that owns it. The outer list
 * names dialects, the inner one their entries. For each entry, the key is first turned into a
 * handle, then the alignment and the base64 text are read, and the result goes to the dialect's
 * `parseResource`. One set of handles spans the whole section, so a resource can't be given twice,
 * even if its dialect is listed twice.
 */
#include "dosk/Base64.h"
#include "dosk/OrderedSet.h"
#include "pyxo/text/OpAsmDialectInterface.h"
#include "pyxo/text/OperationReader.h"

// Reads the resources at the end of a file: `resources {dialect = {key = [alignment, "base64"]}}`.

namespace pyxo::detail {

using dosk::failure;
using dosk::ParseResult;
using dosk::success;

namespace {

class ReadEntry final : public AsmParsedResourceEntry {
public:
  ReadEntry(std::string key, AsmResourceBlob blob)
      : key(std::move(key)), blob(std::make_shared<AsmResourceBlob>(std::move(blob))) {}

  dosk::StringRef getKey() const final { return key; }
  dosk::FailureOr<AsmResourceBlob> parseAsBlob() const final {
    // Shares the data instead of copying it.
    return AsmResourceBlob(blob->getData(), blob->getDataAlignment(),
                           [blob = blob](const char *, size_t, size_t) {});
  }

private:
  std::string key;
  // The deleter of each blob from `parseAsBlob` holds a reference to this one. So the data
  // outlives the entry, which is a local variable of `readEntry`.
  std::shared_ptr<AsmResourceBlob> blob;
};

/// Decodes the text directly into the memory of the resource.
ParseResult readBlob(TextReader &reader, AsmParser &parser, uint32_t alignment, AsmResourceBlob &blob) {
  if (std::string missing; !reader.isNext(TokenKind::String))
    return parser.parseString(missing);
  dosk::StringRef text = reader.peek().getStringLiteral();
  bool isDecoded = false;
  blob = AsmResourceBlob::makeOnHeap(dosk::getDecodedBase64Size(text), alignment, [&](char *data) {
    isDecoded = succeeded(dosk::decodeBase64(text, data));
  });
  if (!isDecoded)
    return reader.emitError("expected a string with base64 text");
  // Consumed only after decoding, so the string is still the current token when the error above is
  // reported.
  reader.consume();
  return success();
}

ParseResult readEntry(TextReader &reader, AsmParser &parser, Dialect *dialect,
                      dosk::SetVector<AsmDialectResourceHandle> &given) {
  SourcePosition start = reader.getPosition();
  dosk::FailureOr<AsmDialectResourceHandle> handle = parser.parseResourceHandle(dialect->getNamespace());
  if (failed(handle))
    return failure();
  if (!given.insert(*handle))
    return parser.emitError(start, "this resource is given twice");
  if (parser.parseEqual() || parser.parseLeftSquare())
    return failure();
  SourcePosition alignmentStart = reader.getPosition();
  uint32_t alignment = 0;
  if (parser.parseInteger(alignment))
    return failure();
  // Must be checked before `readBlob`, which allocates memory with this alignment.
  if (!AsmResourceBlob::isAlignment(alignment))
    return parser.emitError(alignmentStart, "expected a power of two up to ")
           << AsmResourceBlob::largestAlignment;
  AsmResourceBlob blob;
  if (parser.parseComma() || readBlob(reader, parser, alignment, blob) || parser.parseRightSquare())
    return failure();

  auto *dialectInterface = dialect->getInterface<OpAsmDialectInterface>();
  // Passes the key under which the dialect knows the handle. It can differ from the key in the
  // file, see ResourceKeys.
  ReadEntry entry(dialectInterface->getResourceKey(*handle), std::move(blob));
  if (succeeded(dialectInterface->parseResource(entry)))
    return success();
  return parser.emitError(start, "invalid resource of dialect '") << dialect->getNamespace() << "'";
}

}  // namespace

ParseResult readResourceSection(TextReader &reader) {
  // Skips the word `resources` without checking it: the caller must have seen it.
  reader.consume();
  AsmParser parser(reader);
  dosk::SetVector<AsmDialectResourceHandle> given;
  return parser.parseCommaSeparatedList(ListDelimiter::Braces, [&]() -> ParseResult {
    SourcePosition start = reader.getPosition();
    std::string name;
    if (parser.parseKeywordOrString(name) || parser.parseEqual())
      return failure();
    Dialect *dialect = reader.getContext()->getOrLoadDialect(name);
    if (!dialect)
      return parser.emitError(start, "dialect '") << name << "' is unknown";
    return parser.parseCommaSeparatedList(ListDelimiter::Braces,
                                          [&] { return readEntry(reader, parser, dialect, given); });
  });
}

}  // namespace pyxo::detail
