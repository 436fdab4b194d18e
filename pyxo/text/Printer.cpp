#include "pyxo/text/Printer.h"

#include "pyxo/text/OpAsmPrinter.h"
#include "pyxo/text/SilentVerifier.h"
#include "pyxo/text/TextWriter.h"

namespace pyxo {

void printOperation(Operation *op, dosk::raw_ostream &stream, const PrintOptions &options) {
  if (!op) {
    stream << "<<null operation>>\n";
    return;
  }
  PrintOptions checkedOptions = options;
  checkedOptions.isVerified = options.isVerified || detail::holdsInvariants(op);
  detail::PrintedDocument document(op->getContext(), checkedOptions, /*usesAliases=*/true);

  // The definitions of aliases come first in the text, but only printing the operation shows which aliases it
  // uses. So the operation is printed to a buffer.
  dosk::raw_buffer_ostream body;
  detail::TextWriter writer(body, &document);
  OpAsmPrinter printer(writer);
  document.names.nameResults(op);
  printer.printOperation(op);
  printer.printNewline();
  stream << document.aliases->getDefinitions();
  stream.take(std::move(body));
  if (document.unprintable && checkedOptions.isVerified)
    document.unprintable->emitOpError("has an attribute or type that is too large to be printed");

  // Resources are written directly to the stream: they may be too large for a buffer, and use no aliases.
  detail::TextWriter resourceWriter(stream, &document);
  OpAsmPrinter resourcePrinter(resourceWriter);
  detail::printResourceSection(op, document, resourcePrinter);
}

namespace {

/// Prints for debugging: everything in full, without aliases and resources.
void printAlone(Operation *op, dosk::raw_ostream &stream) {
  PrintOptions options;
  options.isVerified = detail::holdsInvariants(op);
  detail::PrintedDocument document(op->getContext(), options, /*usesAliases=*/false);
  detail::TextWriter writer(stream, &document);
  OpAsmPrinter printer(writer);
  document.names.nameResults(op);
  printer.printOperation(op);
}

}  // namespace

void Operation::print(dosk::raw_ostream &stream) { printAlone(this, stream); }

void Operation::dump() { detail::writeToErrors(*this); }

void Block::print(dosk::raw_ostream &stream) {
  for (Operation &op : *this) {
    op.print(stream);
    stream << '\n';
  }
}

void Block::dump() {
  print(dosk::errs());
  dosk::errs().flush();
}

void Value::print(dosk::raw_ostream &stream) const {
  if (!impl) {
    stream << "<<null value>>";
    return;
  }
  if (Operation *op = getDefiningOp()) {
    stream << "result " << OpResult::castFrom(*this).getResultNumber() << " of ";
    op->print(stream);
    return;
  }
  stream << "block argument " << BlockArgument::castFrom(*this).getArgNumber() << " of type " << getType();
}

void Value::dump() const { detail::writeToErrors(*this); }

}  // namespace pyxo
