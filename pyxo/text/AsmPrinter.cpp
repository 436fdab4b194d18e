/*
 * Turns attributes and types into text. For each value an alias is tried first. Otherwise the
 * value is counted against the writer's limits, and then either the builtin printer writes it or a
 * sign and the dialect's namespace are written and the dialect's hook adds the rest. Limits,
 * indentation and the stack of open recursive types belong to the writer, while aliases and cached
 * type texts belong to its document, so a writer without a document uses neither of these two.
 * Printing a single value to a stream or string starts with a new writer.
 */
#include "pyxo/text/AsmPrinter.h"

#include <algorithm>

#include "pyxo/interfaces/TypedAttr.h"
#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/ir/BuiltinDialect.h"
#include "pyxo/ir/BuiltinLocations.h"
#include "pyxo/ir/BuiltinTypes.h"
#include "pyxo/ir/Ranges.h"
#include "pyxo/ir/TypeTraits.h"
#include "pyxo/text/BuiltinPrinter.h"
#include "pyxo/text/Keyword.h"
#include "pyxo/text/StringLiteral.h"
#include "pyxo/text/TextWriter.h"

namespace pyxo {

namespace {

constexpr dosk::StringRef nullText = "<<null>>";

/// Counts an attribute or type against the printer's limits while it is printed, and prints a substitute if a
/// limit is exceeded.
class WrittenAttrOrType {
public:
  // `enter` returns an empty text if the value may be printed. Any other text is written in place
  // of the value, and the caller must then print nothing more for it.
  explicit WrittenAttrOrType(detail::TextWriter &writer) : writer(writer) {
    dosk::StringRef substitute = writer.printLimit.enter(writer.stream.tell());
    writer.stream << substitute;
    isWhole = substitute.empty();
  }
  // Runs after a substitute too, so that each `enter` of this class is matched by one `leave`.
  ~WrittenAttrOrType() { writer.printLimit.leave(); }
  explicit operator bool() const { return isWhole; }

private:
  detail::TextWriter &writer;
  bool isWhole;
};

template <class Handle>
bool isBuiltin(Handle value) {
  return value.getDialect().getTypeID() == TypeID::get<BuiltinDialect>();
}

/// The type that is printed after an attribute. Null if the attribute has no type, or if its text implies the
/// type, as for booleans.
Type getTypeToPrint(Attribute attribute) {
  TypedAttr typed = dyn_cast<TypedAttr>(attribute);
  if (!typed || isa<BoolAttr>(attribute))
    return Type();
  Type type = typed.getType();
  // A type of `none` is left out unless the attribute has the trait: then " : none" is printed as
  // well.
  bool isImplied = isa<NoneType>(type) && !attribute.hasTrait<AttributeTrait::InfersTypeFromContent>();
  return isImplied ? Type() : type;
}

}  // namespace

AsmPrinter::AsmPrinter(detail::TextWriter &writer) : writer(writer), stream(writer.stream) {}

bool AsmPrinter::writesText(dosk::function_ref<void()> print) {
  // Compares stream positions, so the text is already written when the answer is known and can't
  // be taken back here.
  uint64_t before = stream.tell();
  print();
  return stream.tell() != before;
}

// Layout.

void AsmPrinter::printNewline() {
  stream << '\n';
  // Two columns per level: at level 3, the next line starts after six blanks. A changed level has
  // no effect until the next newline.
  stream.indent(writer.indentation * 2);
}
void AsmPrinter::increaseIndentation() { ++writer.indentation; }
void AsmPrinter::decreaseIndentation() { --writer.indentation; }

// Attributes and types.

void AsmPrinter::printType(Type type) {
  // Inside another type, the text may depend on the outer type, so it isn't cached.
  if (!type || !writer.document || writer.isInType)
    return printTypeAnew(type);
  detail::PrintedTypeCache &texts = writer.document->printedTypes;
  dosk::StringRef text = texts.find(type);
  // An empty text means that the type isn't cached yet.
  if (text.empty())
    text = texts.add(type, [&](dosk::raw_ostream &scratch) {
      detail::TextWriter typeWriter(scratch, writer, writer.document);
      // Makes `printType` bypass the cache for the types nested in this one. Their text goes
      // straight to the scratch stream and gets no entry of its own.
      typeWriter.isInType = true;
      AsmPrinter(typeWriter).printTypeAnew(type);
    });
  stream << text;
}

void AsmPrinter::printTypeAnew(Type type) {
  if (!type) {
    stream << nullText;
    return;
  }
  // Comes before the limits are checked, so an alias doesn't count against them.
  if (succeeded(printAlias(type)))
    return;
  WrittenAttrOrType written(writer);
  if (!written)
    return;
  // Builtin types are printed without the "!" and namespace that other dialects' types get below.
  if (isBuiltin(type))
    return detail::printBuiltinType(type, *this);
  stream << '!' << type.getDialect().getNamespace() << '.';
  DialectAsmPrinter printer(writer);
  type.getDialect().printType(type, printer);
}

void DialectAsmPrinter::printBareType(Type type) {
  // Writes neither alias nor prefix, so the reader must already know which dialect's type to
  // expect. The type still counts against the limits, and it must not be null.
  if (WrittenAttrOrType written(writer); written)
    type.getDialect().printType(type, *this);
}

void AsmPrinter::printAttribute(Attribute attribute) {
  // An alias replaces the whole text, so no " : type" follows it.
  if (succeeded(printAlias(attribute)))
    return;
  printBody(attribute);
  // A null attribute was printed as a placeholder by `printBody` and has no type to ask for.
  if (Type type = attribute ? getTypeToPrint(attribute) : Type()) {
    stream << " : ";
    printType(type);
  }
}

// Looks at the attribute alone: the answer can be true even where `printAttribute` writes just an
// alias.
bool AsmPrinter::isTypeShown(Attribute attribute) { return static_cast<bool>(getTypeToPrint(attribute)); }

void AsmPrinter::printAttributeWithoutType(Attribute attribute) {
  if (failed(printAlias(attribute)))
    printBody(attribute);
}

void AsmPrinter::printAttributeWithoutAliases(Attribute attribute) {
  // Without a document, `printAliasOf` fails for nested values too, and `printType` skips the
  // cache, whose texts may contain aliases.
  detail::TextWriter plainWriter(stream, writer, /*document=*/nullptr);
  AsmPrinter(plainWriter).printAttribute(attribute);
}

void AsmPrinter::printBody(Attribute attribute) {
  if (!attribute) {
    stream << nullText;
    return;
  }
  WrittenAttrOrType written(writer);
  if (!written)
    return;
  if (isBuiltin(attribute))
    return detail::printBuiltinAttribute(attribute, *this);
  stream << '#' << attribute.getDialect().getNamespace() << '.';
  DialectAsmPrinter printer(writer);
  attribute.getDialect().printAttribute(attribute, printer);
}

template <class Handle>
static dosk::LogicalResult printAliasOf(Handle value, detail::TextWriter &writer) {
  // Failure here isn't an error. It tells the caller to print the value itself, which also covers
  // null values.
  if (!value || !writer.document || !writer.document->aliases)
    return dosk::failure();
  dosk::StringRef alias = writer.document->aliases->find(value, writer);
  if (alias.empty())
    return dosk::failure();
  writer.stream << detail::aliasSign<Handle> << alias;
  return dosk::success();
}
dosk::LogicalResult AsmPrinter::printAlias(Attribute attribute) { return printAliasOf(attribute, writer); }
dosk::LogicalResult AsmPrinter::printAlias(Type type) { return printAliasOf(type, writer); }

void AsmPrinter::printFunctionalType(TypeRange inputs, TypeRange results) {
  stream << '(';
  *this << inputs;
  stream << ')';
  printArrowTypeList(results);
}

void AsmPrinter::printArrowTypeList(TypeRange results) {
  stream << " -> ";
  // A single function type needs the parentheses: its own text starts with "(", which after the
  // arrow would be read as the start of a list of results. No results give `-> ()`.
  if (results.size() == 1 && !isa<FunctionType>(results[0]))
    return printType(results[0]);
  stream << '(';
  *this << results;
  stream << ')';
}

// Strings and numbers.

void AsmPrinter::printString(dosk::StringRef text) {
  stream << '"';
  detail::writeEscaped(text, stream);
  stream << '"';
}

void AsmPrinter::printKeywordOrString(dosk::StringRef text) {
  // Text that isn't a keyword is quoted and escaped, so that it is still read back as one unit.
  if (detail::isKeyword(text))
    stream << text;
  else
    printString(text);
}

void AsmPrinter::printSymbolName(dosk::StringRef name) {
  stream << '@';
  printKeywordOrString(name);
}

void AsmPrinter::printFloat(const dosk::APFloat &value) {
  if (value.isFinite()) {
    stream << value.toText();
    return;
  }
  // Prints the bits of NaNs and infinities as a hexadecimal number.
  dosk::APInt bits = value.bitcastToAPInt();
  constexpr char digits[] = "0123456789ABCDEF";
  stream << "0x";
  // Goes from the highest four bits to the lowest and keeps leading zeros. For 32 bits, the first
  // shift is 28 and the last is 0, so positive infinity becomes 0x7F800000. Dividing by 64 finds
  // the word that holds the digit, and the remainder is the shift within it.
  for (unsigned position = bits.getBitWidth(); position != 0; position -= 4)
    stream << digits[bits.getRawData()[(position - 4) / 64] >> (position - 4) % 64 & 15];
}

void AsmPrinter::printResourceHandle(const AsmDialectResourceHandle &handle) {
  auto *dialectInterface = handle.getDialect()->getInterface<OpAsmDialectInterface>();
  // Without this interface there is no key to ask for, so nothing is printed.
  if (!dialectInterface)
    return;
  if (writer.resources)
    writer.resources->insert(handle);
  printKeywordOrString(dialectInterface->getResourceKey(handle));
}

// Recursive types.

dosk::LogicalResult AsmPrinter::startCyclicPrint(Type type) {
  auto &types = writer.cyclicTypes;
  if (auto open = std::find(types.begin(), types.end(), type); open != types.end()) {
    // Keeps the smallest index of an open type that was reached again. With A, B and C open,
    // reaching C records 2, and reaching B later lowers it to 1.
    if (writer.document)
      writer.document->outermostReached =
          std::min(writer.document->outermostReached, static_cast<size_t>(open - types.begin()));
    // The type isn't pushed again, so the caller must not call `endCyclicPrint` after a failure:
    // that would remove the entry of another type that is still open.
    return dosk::failure();
  }
  types.push_back(type);
  return dosk::success();
}
void AsmPrinter::endCyclicPrint() { writer.cyclicTypes.pop_back(); }

// Dialects without text for their attributes or types.

/// Prints the name of the class. Reports an error if the class has parameters, because they are missing then.
template <class Handle>
static void printClassName(Handle value, DialectAsmPrinter &printer) {
  const detail::AbstractClass<Handle> &record = value.getAbstractClass();
  dosk::StringRef dialect = record.getDialect().getNamespace();
  // Only a class without parameters has a singleton. The error doesn't stop the printing: the name
  // is still written below.
  if (!record.getSingleton())
    emitError(UnknownLoc::get(record.getContext()), "dialect '")
        << dialect << "' can't print the parameters of '" << record.getName() << "'";
  // The registered name includes the namespace and a dot, which the caller deals with: for a
  // dialect `foo`, `foo.bar` loses four characters and `bar` is printed.
  printer << record.getName().drop_front(dialect.size() + 1);
}
void Dialect::printAttribute(Attribute attribute, DialectAsmPrinter &printer) const {
  printClassName(attribute, printer);
}
void Dialect::printType(Type type, DialectAsmPrinter &printer) const { printClassName(type, printer); }

// Printing a single attribute or type.

template <class Handle>
std::string detail::getTextAlone(Handle value, uint64_t mostText) {
  std::string text;
  dosk::raw_string_ostream stream(text);
  TextWriter writer(stream);
  // Must be set before printing starts, because the limit is checked on entry to each nested
  // value.
  writer.printLimit.mostText = mostText;
  AsmPrinter printer(writer);
  printer << value;
  // Checks the limit again: the last part may have exceeded it.
  writer.printLimit.enter(stream.tell());
  // After a failure, the partial text is dropped and the result is the failure message alone.
  if (dosk::StringRef failure = writer.printLimit.getFailure(); !failure.empty())
    text = failure.str();
  return text;
}
// The template is defined in this source file, so other files can link only against the
// instantiations listed here.
template std::string detail::getTextAlone(Attribute, uint64_t);
template std::string detail::getTextAlone(Type, uint64_t);

template <class Handle>
void detail::UniquedHandle<Handle>::print(dosk::raw_ostream &stream) const {
  stream << getTextAlone(Handle(impl));
}
template <class Handle>
void detail::UniquedHandle<Handle>::dump() const {
  writeToErrors(*this);
}
// `UniquedHandle` isn't exported as a class, so each function is exported here.
template PYXO_EXPORT void detail::UniquedHandle<Attribute>::print(dosk::raw_ostream &) const;
template PYXO_EXPORT void detail::UniquedHandle<Attribute>::dump() const;
template PYXO_EXPORT void detail::UniquedHandle<Type>::print(dosk::raw_ostream &) const;
template PYXO_EXPORT void detail::UniquedHandle<Type>::dump() const;

// Each call prints with a new writer, so no indentation or open recursive types carry over from a
// printer that is already at work on the same stream.
dosk::raw_ostream &operator<<(dosk::raw_ostream &stream, Attribute value) {
  value.print(stream);
  return stream;
}
dosk::raw_ostream &operator<<(dosk::raw_ostream &stream, Type value) {
  value.print(stream);
  return stream;
}

}  // namespace pyxo
