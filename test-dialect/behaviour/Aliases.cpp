/*
 * Implements the text forms of two kinds of attribute parameter: a string that counts its copies,
 * and a string attribute that may be written as an alias. For the latter, parser and printer must
 * agree on when the type is left out.
 */
#include "test-dialect/behaviour/Aliases.h"

#include "pyxo/ir/Builders.h"
#include "pyxo/text/AsmParser.h"
#include "pyxo/text/AsmPrinter.h"
#include "test-dialect/attributes/Aliases.h"

using namespace pyxo;

namespace test {

std::atomic<int> CopyCount::counter = 0;

dosk::raw_ostream &operator<<(dosk::raw_ostream &stream, const CopyCount &count) {
  return stream << count.value;
}

// Accepts any value. The parameter is taken by value, so passing an existing CopyCount adds one to
// the counter.
dosk::LogicalResult TestCopyCountAttr::verify(EmitErrorFn, CopyCount) { return dosk::success(); }

dosk::ParseResult parseAliasOrText(AsmParser &parser, StringAttr &value) {
  std::string text;
  if (failed(parser.parseOptionalKeywordOrString(text)))
    return parser.parseAttribute(value);
  // Text without a colon gets the none type. The printer omits just that type, so the text reads
  // back as the same attribute.
  Type type = parser.getBuilder().getNoneType();
  if (succeeded(parser.parseOptionalColon()) && parser.parseType(type))
    return dosk::failure();
  value = StringAttr::get(text, type);
  return dosk::success();
}
void printAliasOrText(AsmPrinter &printer, StringAttr value) {
  if (!value) {
    printer << value;
  } else if (failed(printer.printAlias(value))) {
    printer.printKeywordOrString(value.getValue());
    if (!isa<NoneType>(value.getType()))
      printer << " : " << value.getType();
  }
}

}  // namespace test

dosk::FailureOr<test::CopyCount> FieldParser<test::CopyCount>::parse(AsmParser &parser) {
  dosk::StringRef keyword;
  if (parser.parseKeyword(&keyword))
    return dosk::failure();
  return test::CopyCount(keyword.str());
}
