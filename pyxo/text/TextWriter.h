#pragma once

#include <optional>

#include "dosk/OrderedSet.h"
#include "dosk/SmallVector.h"
#include "pyxo/text/AliasTable.h"
#include "pyxo/text/PrintLimit.h"
#include "pyxo/text/PrintedTypeCache.h"
#include "pyxo/text/Printer.h"
#include "pyxo/text/ValueNames.h"

namespace pyxo::detail {

/// The state that is shared by all text of a printed operation, including its alias definitions.
class PrintedDocument {
public:
  /// Operations may print their own forms and suggest names only if `options.isVerified` is set.
  PrintedDocument(PYXOContext *context, const PrintOptions &options, bool usesAliases)
      : options(options), names(/*asksHooks=*/options.isVerified) {
    if (usesAliases)
      aliases.emplace(context, *this);
  }

  const PrintOptions options;
  ValueNames names;
  std::optional<AliasTable> aliases;
  PrintedTypeCache printedTypes;
  /// The index, in `cyclicTypes`, of the outermost recursive type that was reached again inside its own body.
  size_t outermostReached = 0;
  /// The first operation with an attribute or type that exceeded a limit.
  Operation *unprintable = nullptr;
  /// The resource handles that were printed, in this order.
  dosk::SetVector<AsmDialectResourceHandle> resources;

  /// Passes the data of the dialect's own resources to `builder`.
  void buildResources(Dialect *dialect, Operation *op, AsmResourceBuilder &builder) const;
};

/// A stream, with the state that depends on the current position. Printers refer to a writer.
class TextWriter {
public:
  /// `document` is null when a single attribute or type is printed.
  explicit TextWriter(dosk::raw_ostream &stream, PrintedDocument *document = nullptr)
      : stream(stream), document(document), resources(document ? &document->resources : nullptr) {}
  /// Writes a part of the text of `outer` to another stream.
  TextWriter(dosk::raw_ostream &stream, TextWriter &outer, PrintedDocument *document)
      : stream(stream),
        document(document),
        printLimit(outer.printLimit),
        resources(outer.resources),
        indentation(outer.indentation),
        isInType(outer.isInType),
        cyclicTypes(outer.cyclicTypes) {}
  TextWriter(const TextWriter &) = delete;

  dosk::raw_ostream &stream;
  PrintedDocument *const document;
  PrintLimit &printLimit = ownPrintLimit;
  /// Collects the resource handles that are printed. May be null.
  dosk::SetVector<AsmDialectResourceHandle> *resources;
  unsigned indentation = 0;
  /// The number of regions that are open.
  unsigned regionsAround = 0;
  /// Whether the text is part of a type or of an alias definition.
  bool isInType = false;
  /// The recursive types whose bodies are being printed.
  dosk::SmallVector<Type, 4> cyclicTypes;
  Operation *currentOperation = nullptr;
  /// The dialect whose name operations omit at this position.
  dosk::StringRef defaultDialect;

private:
  PrintLimit ownPrintLimit;
};

/// Returns the full text of an attribute or type, or a text that says that a limit is exceeded.
template <class Handle>
std::string getTextAlone(Handle value, uint64_t mostText = UINT64_MAX);

/// Prints a line to standard error, for debugging.
template <class T>
void writeToErrors(T &value) {
  value.print(dosk::errs());
  dosk::errs() << '\n';
  dosk::errs().flush();
}

/// Prints the data of all resources that were referred to, by dialect. Prints nothing if there are none:
///   resources {test = {key = [8, "AAECAw=="]}}
void printResourceSection(Operation *op, const PrintedDocument &document, OpAsmPrinter &printer);

}  // namespace pyxo::detail
