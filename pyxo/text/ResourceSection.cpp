/*
 * Writes the resources whose handles the document has collected, in the form that
 * `readResourceSection` reads. For each loaded dialect, `PrintedDocument::buildResources` selects
 * the handles of this dialect, and the dialect's interface passes the data to
 * `SectionWriter::buildBlob`. Opening braces are written only with the first blob, so neither the
 * section nor a dialect in it is ever empty.
 */
#include <algorithm>

#include "dosk/Base64.h"
#include "pyxo/text/OpAsmPrinter.h"
#include "pyxo/text/TextWriter.h"

namespace pyxo::detail {

namespace {

class SectionWriter final : public AsmResourceBuilder {
public:
  explicit SectionWriter(OpAsmPrinter &printer) : printer(printer) {}

  void writeDialect(Dialect *dialect, Operation *op, const PrintedDocument &document) {
    name = dialect->getNamespace();
    hasEntries = false;
    document.buildResources(dialect, op, *this);
    if (hasEntries)
      printer << "}";
  }

  void finish() {
    if (!hasDialects)
      return;
    printer << "}";
    printer.printNewline();
  }

  using AsmResourceBuilder::buildBlob;
  void buildBlob(dosk::StringRef key, dosk::ArrayRef<char> data, uint32_t dataAlignment) final {
    // The first blob of dialect `a` begins with `resources {a = {`, and its second one with a
    // comma. After the `}` from `writeDialect`, the first blob of `b` begins with `, b = {`.
    if (!hasEntries)
      printer << (hasDialects ? ", " : "resources {") << name << " = {";
    else
      printer << ", ";
    hasDialects = hasEntries = true;
    printer.printKeywordOrString(key);
    printer << " = [" << dataAlignment << ", \"";
    // Encodes the data in pieces, so that no second copy of all data is needed.
    constexpr size_t pieceSize = 3 << 14;
    // The size of a piece is a multiple of 3, so 49152 bytes become 65536 characters without
    // padding. Only the last piece may end in `=`, and the joined pieces are one valid base64
    // text.
    for (dosk::StringRef rest(data.data(), data.size()); !rest.empty();) {
      size_t size = std::min(rest.size(), pieceSize);
      printer << dosk::encodeBase64(rest.take_front(size));
      rest = rest.drop_front(size);
    }
    printer << "\"]";
  }

private:
  OpAsmPrinter &printer;
  dosk::StringRef name;
  bool hasDialects = false;
  bool hasEntries = false;
};

}  // namespace

void PrintedDocument::buildResources(Dialect *dialect, Operation *op, AsmResourceBuilder &builder) const {
  dosk::SetVector<AsmDialectResourceHandle> own;
  for (const AsmDialectResourceHandle &handle : resources)
    if (handle.getDialect() == dialect)
      own.insert(handle);
  // The interface is looked up only for a dialect with printed handles, since other dialects may
  // have none.
  if (!own.empty())
    dialect->getInterface<OpAsmDialectInterface>()->buildResources(op, own, builder);
}

void printResourceSection(Operation *op, const PrintedDocument &document, OpAsmPrinter &printer) {
  if (document.resources.empty())
    return;
  SectionWriter writer(printer);
  for (Dialect *dialect : op->getContext()->getLoadedDialects())
    writer.writeDialect(dialect, op, document);
  writer.finish();
}

}  // namespace pyxo::detail

namespace pyxo {

// The default implementations of OpAsmDialectInterface.

AsmResourceBuilder::~AsmResourceBuilder() = default;
AsmParsedResourceEntry::~AsmParsedResourceEntry() = default;

AliasResult OpAsmDialectInterface::getAlias(Attribute, dosk::raw_ostream &) const {
  return AliasResult::NoAlias;
}
AliasResult OpAsmDialectInterface::getAlias(Type, dosk::raw_ostream &) const { return AliasResult::NoAlias; }
// Without an override, each key is rejected, and `getResourceHandle` reports an unknown resource.
dosk::FailureOr<AsmDialectResourceHandle> OpAsmDialectInterface::declareResource(dosk::StringRef) const {
  return dosk::failure();
}
std::string OpAsmDialectInterface::getResourceKey(const AsmDialectResourceHandle &) const { return {}; }
dosk::LogicalResult OpAsmDialectInterface::parseResource(AsmParsedResourceEntry &) const {
  return dosk::failure();
}
void OpAsmDialectInterface::buildResources(Operation *, const dosk::SetVector<AsmDialectResourceHandle> &,
                                           AsmResourceBuilder &) const {}

}  // namespace pyxo
