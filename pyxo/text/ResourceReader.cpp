#include "pyxo/text/OpAsmDialectInterface.h"
#include "pyxo/text/OperationReader.h"

// `resources {dialect = {key = [alignment, "base64"]}}`.

namespace pyxo::detail {

using dosk::failure;
using dosk::ParseResult;
using dosk::success;

namespace {

class ReadEntry final : public AsmParsedResourceEntry {
public:
  ReadEntry(std::string key, std::vector<char> data, uint32_t alignment)
      : key(std::move(key)), data(std::move(data)), alignment(alignment) {}

  dosk::StringRef getKey() const final { return key; }
  dosk::FailureOr<AsmResourceBlob> parseAsBlob() const final {
    return AsmResourceBlob::copyToHeap(data, alignment);
  }

private:
  std::string key;
  std::vector<char> data;
  uint32_t alignment;
};

/// Data is aligned for the widest machine values, at most for a page.
constexpr uint32_t largestAlignment = 4096;

ParseResult readEntry(TextReader &reader, AsmParser &parser, Dialect *dialect) {
  SourcePosition start = reader.getPosition();
  dosk::FailureOr<AsmDialectResourceHandle> handle = parser.parseResourceHandle(dialect->getNamespace());
  if (failed(handle) || parser.parseEqual() || parser.parseLeftSquare())
    return failure();
  SourcePosition alignmentStart = reader.getPosition();
  uint32_t alignment = 0;
  std::vector<char> data;
  if (parser.parseInteger(alignment))
    return failure();
  if (alignment == 0 || (alignment & (alignment - 1)) != 0 || alignment > largestAlignment)
    return parser.emitError(alignmentStart, "expected a power of two up to ") << largestAlignment;
  if (parser.parseComma() || parser.parseBase64Bytes(data) || parser.parseRightSquare())
    return failure();

  auto *dialectInterface = dialect->getInterface<OpAsmDialectInterface>();
  ReadEntry entry(dialectInterface->getResourceKey(*handle), std::move(data), alignment);
  if (succeeded(dialectInterface->parseResource(entry)))
    return success();
  return parser.emitError(start, "invalid resource of dialect '") << dialect->getNamespace() << "'";
}

}  // namespace

ParseResult readResourceSection(TextReader &reader) {
  reader.consume();
  AsmParser parser(reader);
  return parser.parseCommaSeparatedList(ListDelimiter::Braces, [&]() -> ParseResult {
    SourcePosition start = reader.getPosition();
    std::string name;
    if (parser.parseKeywordOrString(name) || parser.parseEqual())
      return failure();
    Dialect *dialect = reader.getContext()->getOrLoadDialect(name);
    if (!dialect)
      return parser.emitError(start, "dialect '") << name << "' is unknown";
    return parser.parseCommaSeparatedList(ListDelimiter::Braces,
                                          [&] { return readEntry(reader, parser, dialect); });
  });
}

}  // namespace pyxo::detail
