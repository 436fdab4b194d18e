/*
 * Reads and prints named types whose bodies may mention the type itself. Two templates handle the
 * name, the brackets and the end of the recursion, while each type supplies a function for its
 * body. Both rely on the parser's or printer's record of types in progress: a type that is already
 * on it is written by name alone.
 */
#include "test-dialect/behaviour/Recursive.h"

#include "pyxo/text/AsmParser.h"
#include "pyxo/text/AsmPrinter.h"
#include "test-dialect/TestDialect.h"
#include "test-dialect/types/Recursive.h"

using namespace pyxo;

namespace test {

/// Reads "<name, body>", or "<name>" inside the body of the same type. `parseBody` reads the body.
template <class RecursiveType, class ParseBody>
static Type parseRecursive(AsmParser &parser, ParseBody parseBody) {
  dosk::StringRef name;
  if (parser.parseLess())
    return {};
  SourcePosition start = parser.getCurrentLocation();
  if (parser.parseKeyword(&name))
    return {};
  // The type is created before its body is read, so that the same name inside the body gives this
  // very type.
  auto type = RecursiveType::get(parser.getContext(), name);
  // Fails if this type is being parsed further out. Only the closing bracket may follow then.
  if (failed(parser.startCyclicParse(type)))
    return parser.parseGreater() ? Type() : type;

  Type body;
  bool isRead = !parser.parseComma() && (body = parseBody()) && !parser.parseGreater();
  // Ends the record on success and on error alike, before any return.
  parser.endCyclicParse();
  if (!isRead)
    return {};
  // Repeating the same body is allowed; only a different one is an error.
  if (failed(type.setBody(body))) {
    parser.emitError(start) << "'" << name << "' has another body already: " << type.getBody();
    return {};
  }
  return type;
}

template <class RecursiveType, class PrintBody>
static void printRecursive(RecursiveType type, AsmPrinter &printer, PrintBody printBody) {
  bool isOutermost = succeeded(printer.startCyclicPrint(type));
  printer << "<" << type.getName();
  if (isOutermost) {
    printer << ", ";
    printBody(type.getBody());
    // Only the call that started the record may end it.
    printer.endCyclicPrint();
  }
  printer << ">";
}

Type TestRecursiveType::parse(DialectAsmParser &parser) {
  auto *dialect = parser.getContext()->getOrLoadDialect<TestDialect>();
  return parseRecursive<TestRecursiveType>(
      parser, [&] { return parser.parseBareType([&](AsmParser &) { return dialect->parseType(parser); }); });
}

void TestRecursiveType::print(DialectAsmPrinter &printer) const {
  printRecursive(*this, printer, [&](Type body) {
    // Only C++ can create a type without a body, or with a body of another dialect. The text of such a type
    // can't be read back.
    if (!body || body.getDialect().getNamespace() != TestDialect::getDialectNamespace())
      printer << body;
    else
      printer.printBareType(body);
  });
}

Type TestRecursiveAliasType::parse(AsmParser &parser) {
  return parseRecursive<TestRecursiveAliasType>(parser, [&] {
    Type body;
    // Unlike the body of TestRecursiveType, this one is read as an ordinary type, so it may belong
    // to any dialect.
    return parser.parseType(body) ? Type() : body;
  });
}

void TestRecursiveAliasType::print(AsmPrinter &printer) const {
  printRecursive(*this, printer, [&](Type body) { printer << body; });
}

}  // namespace test
