/*
 * Prints operations so that the parser can read them back. printOperation writes the results, then
 * either the operation's own form or the generic one, then the location; both forms can call
 * printRegion, which calls printOperation again for nested operations. The writer carries state
 * through this recursion: the current operation, the default dialect, the nesting depth and the
 * value names. Code that changes the first three saves or counts them and restores them
 * afterwards, so an early return in between would corrupt the output that follows.
 */
#include "pyxo/text/OpAsmPrinter.h"

#include <algorithm>

#include "dosk/Process.h"
#include "pyxo/interfaces/OpAsmOpInterface.h"
#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/ir/Nesting.h"
#include "pyxo/ir/OpHandle.h"
#include "pyxo/ir/Traits.h"
#include "pyxo/text/BuiltinPrinter.h"
#include "pyxo/text/Keyword.h"
#include "pyxo/text/TextWriter.h"

namespace pyxo {

using dosk::ArrayRef;
using dosk::StringRef;

namespace {

// Null and attributes of other kinds count as not empty, so callers must test for null themselves.
bool isEmptyDictionary(Attribute attribute) {
  DictionaryAttr dictionary = dyn_cast<DictionaryAttr>(attribute);
  return dictionary && dictionary.getValue().empty();
}

/// Whether the parser would take the attributes `{name}` for a region, because a region can follow or because
/// an operation has this name.
bool looksLikeRegion(Operation *op, ArrayRef<NamedAttribute> attributes) {
  // Without a current operation or with a fixed absence of regions, a brace can't be mistaken.
  // Otherwise the answer is yes if the operation has a variable number of regions and currently
  // none, or if a unit attribute is named like an operation.
  if (!op || op->hasTrait<OpTrait::ZeroRegions>())
    return false;
  auto isOperation = [&](NamedAttribute attribute) {
    StringRef name = attribute.getName().getValue();
    return isa<UnitAttr>(attribute.getValue()) && name.contains('.') &&
           detail::beginsOperation(OperationName(name, op->getContext()));
  };
  return (op->getNumRegions() == 0 && op->hasTrait<OpTrait::VariadicRegions>()) ||
         std::any_of(attributes.begin(), attributes.end(), isOperation);
}

/// Whether the header of the first block must be printed, so that the region reads back unchanged.
bool needsEntryHeader(Block &block, bool showsArguments, bool showsEmptyBlock) {
  // A block that is used as a successor needs its label. An empty first block with others after it
  // would vanish without a header, because the next header would then open the region.
  if (!block.use_empty() || (block.empty() && !block.getParent()->hasOneBlock()))
    return true;
  // A lone empty block without arguments would print as `{}`, which reads back as a region without
  // blocks. `showsEmptyBlock` decides whether its header prevents that.
  return block.args_empty() ? block.empty() && showsEmptyBlock : showsArguments;
}

/// Returns the dialect whose name is omitted in the region, or an empty text if there is none.
StringRef getDefaultDialect(Region &region, const detail::PrintedDocument &document) {
  // Operation hooks are asked only in verified programs; in others, names keep their dialect.
  if (!document.options.isVerified)
    return {};
  OpAsmOpInterface hooks = dyn_cast<OpAsmOpInterface>(region.getParentOp());
  return hooks ? hooks.getDefaultDialect() : StringRef();
}

}  // namespace

// Unit attributes are written as a bare name, as in `{a, b = 1 : i32}`. With `spellsLoneUnit`, a
// unit that is the only entry left gets its value too, so that `{a}` isn't taken for a region.
void detail::printEntries(AsmPrinter &printer, StringRef before, ArrayRef<NamedAttribute> attributes,
                          ArrayRef<StringRef> elidedNames, StringRef after, bool spellsLoneUnit) {
  auto isElided = [&](NamedAttribute attribute) {
    return std::find(elidedNames.begin(), elidedNames.end(), attribute.getName().getValue()) !=
           elidedNames.end();
  };
  // Elided entries are counted out first: if none remain, even the brackets are omitted. The count
  // also tells whether a unit stands alone.
  size_t count = attributes.size() - std::count_if(attributes.begin(), attributes.end(), isElided);
  if (count == 0)
    return;

  StringRef separator = before;
  for (NamedAttribute attribute : attributes) {
    if (isElided(attribute))
      continue;
    printer << separator;
    separator = ", ";
    printer.printKeywordOrString(attribute.getName().getValue());
    if (isa<UnitAttr>(attribute.getValue()) && !(spellsLoneUnit && count == 1))
      continue;
    printer << " = " << attribute.getValue();
  }
  printer << after;
}

// Names of values and blocks.

void OpAsmPrinter::printOperand(Value value) { printOperand(value, getStream()); }
void OpAsmPrinter::printOperand(Value value, dosk::raw_ostream &other) {
  writer.document->names.print(value, other);
}
void OpAsmPrinter::printOperands(ValueRange values) { *this << values; }
void OpAsmPrinter::printSuccessor(Block *block) { writer.document->names.print(block, getStream()); }

// Whole operations.

void OpAsmPrinter::printOperation(Operation *op) {
  detail::PrintedDocument &document = *writer.document;
  // Attribute dictionaries consult the current operation, so the outer one must be back in place
  // when its text continues after a nested operation.
  Operation *outerOperation = std::exchange(writer.currentOperation, op);
  if (op->getNumResults() != 0) {
    document.names.printResults(op, getStream());
    getStream() << " = ";
  }
  if (document.options.isVerified && !document.options.genericForm)
    op->getName().getImpl()->printAssembly(op, *this, writer.defaultDialect);
  else
    printGenericOperation(op);
  if (document.options.locations)
    printOptionalLocationSpecifier(op->getLoc());
  // Nested operations finish first and the field is set only once, so it names the innermost
  // operation during which the limit was first found exceeded.
  if (!document.unprintable && !writer.printLimit.getFailure().empty())
    document.unprintable = op;
  writer.currentOperation = outerOperation;
}

// The order is operands, successors, properties, regions, discardable attributes and types.
// Regions stand in parentheses here, so the dictionary needs no protection against being read as
// one.
void OpAsmPrinter::printGenericOperation(Operation *op) {
  dosk::raw_ostream &stream = getStream();
  printString(op->getName().getStringRef());
  stream << '(';
  detail::printJoined(op->getOpOperands(), *this,
                      [&](const OpOperand &operand) { printOperand(operand.get()); });
  stream << ')';
  if (op->hasSuccessors()) {
    stream << " [";
    *this << op->getSuccessors();
    stream << ']';
  }
  Attribute properties = op->getPropertiesAsAttribute();
  if (properties && !isEmptyDictionary(properties)) {
    stream << ' ';
    OpState::genericPrintProperties(*this, properties);
  }
  if (op->getNumRegions() != 0) {
    const char *separator = " (";
    for (Region &region : op->getRegions()) {
      stream << separator;
      printRegion(region);
      separator = ", ";
    }
    stream << ')';
  }
  detail::printEntries(*this, " {", op->getDiscardableAttrs(), {}, "}");
  stream << " : ";
  printFunctionalType(op);
}

void OpAsmPrinter::printFunctionalType(Operation *op) {
  getStream() << '(';
  detail::printJoined(op->getOpOperands(), *this, [&](const OpOperand &operand) {
    // An operand can be null in an invalid program; a null type is then printed instead of
    // dereferencing it.
    printType(operand.get() ? operand.get().getType() : Type());
  });
  getStream() << ')';
  printArrowTypeList(op->getResultTypes());
}

void OpAsmPrinter::printOptionalLocationSpecifier(Attribute location) {
  if (!location)
    return;
  getStream() << ' ';
  printAttribute(location);
}

// Attributes.

void OpAsmPrinter::printOptionalAttributeDictionary(ArrayRef<NamedAttribute> attributes,
                                                    ArrayRef<StringRef> elidedNames) {
  detail::printEntries(*this, " {", attributes, elidedNames, "}",
                       looksLikeRegion(writer.currentOperation, attributes));
}

void OpAsmPrinter::printOptionalAttributeDictionaryWithKeyword(ArrayRef<NamedAttribute> attributes,
                                                               ArrayRef<StringRef> elidedNames) {
  detail::printEntries(*this, " attributes {", attributes, elidedNames, "}");
}

void OpState::genericPrintProperties(OpAsmPrinter &printer, Attribute properties,
                                     ArrayRef<StringRef> elidedNames) {
  if (!properties)
    return;
  // A dictionary goes through printEntries, so nothing appears if all its entries are elided.
  // `elidedNames` has no effect on other attributes.
  if (DictionaryAttr dictionary = dyn_cast<DictionaryAttr>(properties))
    return detail::printEntries(printer, "<{", dictionary.getValue(), elidedNames, "}>");
  printer << "<" << properties << ">";
}

// Regions.

void OpAsmPrinter::shadowRegionArguments(Region &region, ValueRange values) {
  if (!region.getParentOp()->getName().getFacts().isIsolatedFromAbove)
    dosk::report_fatal_error(
        "Arguments can have the names of values outside only where their region is isolated.");
  // Surplus arguments or values are ignored: with 3 arguments and 2 values, the third argument
  // keeps its own name.
  unsigned count = std::min<unsigned>(region.getNumArguments(), values.size());
  for (unsigned index = 0; index < count; ++index)
    writer.document->names.shadow(region.getArgument(index), values[index]);
}

void OpAsmPrinter::printRegionArgument(BlockArgument argument, bool withType) {
  // An argument can be printed before printRegion opens its region, for example in a signature, so
  // the names are told about the region first.
  writer.document->names.announce(*argument.getOwner()->getParent());
  printOperand(argument);
  if (withType)
    *this << ": " << argument.getType();
}

// Gives `^name:` or `^name(%a: i32, %b: i32):`. Hidden arguments leave just the label.
void OpAsmPrinter::printBlockHeader(Block &block, bool showsArguments) {
  printSuccessor(&block);
  if (!showsArguments || block.args_empty()) {
    getStream() << ':';
    return;
  }
  const char *separator = "(";
  for (BlockArgument argument : block.getArguments()) {
    getStream() << separator;
    printOperand(argument);
    *this << ": " << argument.getType();
    separator = ", ";
  }
  getStream() << "):";
}

void OpAsmPrinter::printRegion(Region &region, bool entryArguments, bool terminators, bool emptyBlock) {
  getStream() << '{';
  if (region.empty()) {
    getStream() << '}';
    return;
  }
  // Only programs that weren't verified can have so many levels.
  if (writer.regionsAround == detail::mostLevels) {
    getStream() << "<<nested too deeply>>}";
    return;
  }
  ++writer.regionsAround;

  detail::ValueNames &names = writer.document->names;
  detail::ValueNames::Scope scope = names.open(region);
  StringRef outerDialect = writer.defaultDialect;
  // A region without a default dialect of its own keeps the one from outside.
  if (StringRef dialect = getDefaultDialect(region, *writer.document); !dialect.empty())
    writer.defaultDialect = dialect;

  // Stays true if no header and no operation was printed, for example for a single block whose
  // only operation is an omitted terminator. The braces then stay together as `{}`.
  bool isBlank = true;
  for (Block &block : region) {
    bool isEntry = &block == &region.front();
    if (!isEntry || needsEntryHeader(block, entryArguments, emptyBlock)) {
      printNewline();
      printBlockHeader(block, /*showsArguments=*/!isEntry || entryArguments);
      isBlank = false;
    }
    increaseIndentation();
    for (Operation &op : block) {
      // Only the last operation of a block can be omitted, and only if it is known to be a
      // terminator.
      if (!terminators && &op == &block.back() && op.isKnownTerminator())
        continue;
      printNewline();
      printOperation(&op);
      isBlank = false;
    }
    decreaseIndentation();
  }

  writer.defaultDialect = outerDialect;
  names.close(scope);
  --writer.regionsAround;
  if (!isBlank)
    printNewline();
  getStream() << '}';
}

// Operations whose class has no form.

void OpState::printOpName(Operation *op, OpAsmPrinter &printer, StringRef defaultDialect) {
  // With default dialect `foo`, `foo.bar` prints as `bar`, but `foo.bar.baz` keeps its full name.
  OperationName name = op->getName();
  // If the rest of the name has a dot, the reader would take its first part for the dialect.
  bool isShort = !defaultDialect.empty() && name.getDialectNamespace() == defaultDialect &&
                 !name.stripDialect().contains('.');
  printer << (isShort ? name.stripDialect() : name.getStringRef());
}

// The counterpart of OpState::parse: the dialect's hook prints the form after the name. Without a
// hook, the generic form is used, which prints the quoted name itself.
void OpState::print(Operation *op, OpAsmPrinter &printer, StringRef defaultDialect) {
  Dialect *dialect = op->getDialect();
  Dialect::PrintOpHook print = dialect ? dialect->getOperationPrinter(op) : Dialect::PrintOpHook();
  if (!print)
    return printer.printGenericOperation(op);
  printOpName(op, printer, defaultDialect);
  print(op, printer);
}

}  // namespace pyxo
