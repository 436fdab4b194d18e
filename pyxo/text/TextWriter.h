#pragma once

#include <optional>

#include "dosk/OrderedSet.h"
#include "dosk/SmallVector.h"
#include "pyxo/text/AliasTable.h"
#include "pyxo/text/PrintLimit.h"
#include "pyxo/text/Printer.h"
#include "pyxo/text/TypeTexts.h"
#include "pyxo/text/ValueNames.h"

namespace pyxo::detail {

/// What all the text of one printed operation shares, its alias definitions included.
class PrintedDocument {
public:
  /// Operations may use their own forms and hooks only where their verifiers have agreed.
  PrintedDocument(PYXOContext *context, const PrintOptions &options, bool usesAliases)
      : options(options), names(/*asksHooks=*/options.isVerified) {
    if (usesAliases)
      aliases.emplace(context, *this);
  }

  const PrintOptions options;
  ValueNames names;
  std::optional<AliasTable> aliases;
  TypeTexts typeTexts;
  /// The place of the outermost type that was met again while its body was being written.
  size_t outermostReached = 0;
  /// The first operation with a value that couldn't be written whole.
  Operation *unprintable = nullptr;
  /// In the order in which they were printed.
  dosk::SetVector<AsmDialectResourceHandle> resources;
};

/// Where text is being written: a stream, with what depends on the place in it. Printers refer to one of
/// these.
class TextWriter {
public:
  /// A value that stands alone belongs to no document.
  explicit TextWriter(dosk::raw_ostream &stream, PrintedDocument *document = nullptr)
      : stream(stream), document(document), resources(document ? &document->resources : nullptr) {}
  /// For a part of what `outer` is writing that goes elsewhere first.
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
  /// Where the handles that are printed are remembered; null when nobody asks.
  dosk::SetVector<AsmDialectResourceHandle> *resources;
  unsigned indentation = 0;
  /// How many regions are being written.
  unsigned regionsAround = 0;
  /// Whether the text belongs to a type or to the definition of an alias.
  bool isInType = false;
  /// The types whose bodies are being written.
  dosk::SmallVector<Type, 4> cyclicTypes;
  Operation *currentOperation = nullptr;
  /// The dialect whose prefix operations may leave out here.
  dosk::StringRef defaultDialect;

private:
  PrintLimit ownPrintLimit;
};

/// The full text of an attribute or type. One that can't be written whole is shown as what is wrong with it.
template <class Handle>
std::string getTextAlone(Handle value, uint64_t mostText = UINT64_MAX);

/// A line of its own, for whoever looks for a fault.
template <class T>
void writeToErrors(T &value) {
  value.print(dosk::errs());
  dosk::errs() << '\n';
  dosk::errs().flush();
}

/// Writes the data behind the handles that were printed, dialect by dialect; nothing when there is none:
///   resources {test = {key = [8, "AAECAw=="]}}
void printResourceSection(Operation *op, const PrintedDocument &document, OpAsmPrinter &printer);

}  // namespace pyxo::detail
