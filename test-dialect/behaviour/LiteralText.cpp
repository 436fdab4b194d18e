#include "test-dialect/ops/LiteralText.h"
#include "dosk/Base64.h"
#include "pyxo/ir/Builders.h"
#include "pyxo/text/OpAsmParser.h"
#include "pyxo/text/OpAsmPrinter.h"

// Parsers and printers of operations whose text is a single literal.

using namespace pyxo;

namespace test {

// test.parse_integer_literal: has as many results as the number says, as in
//   %0:3 = test.parse_integer_literal : 3

dosk::ParseResult ParseIntegerLiteralOp::parse(OpAsmParser &parser, OperationState &state) {
  uint64_t count = 0;
  if (parser.parseOptionalColon())
    return dosk::success();
  SourcePosition start = parser.getCurrentLocation();
  if (parser.parseInteger(count) || (count > mostResultsInText && parser.countResults(count, start)))
    return dosk::failure();
  state.types.append(count, parser.getBuilder().getIndexType());
  return dosk::success();
}

void ParseIntegerLiteralOp::print(OpAsmPrinter &printer) {
  if (unsigned count = getOperation()->getNumResults())
    printer << " : " << count;
}

// test.parse_wrapped_keyword: a keyword without quotes, as in `test.parse_wrapped_keyword word`.

dosk::ParseResult ParseWrappedKeywordOp::parse(OpAsmParser &parser, OperationState &state) {
  dosk::StringRef keyword;
  if (parser.parseKeyword(&keyword))
    return dosk::failure();
  state.addAttribute("keyword", parser.getBuilder().getStringAttr(keyword));
  return dosk::success();
}

void ParseWrappedKeywordOp::print(OpAsmPrinter &printer) { printer << " " << getKeyword(); }

// test.parse_b64: bytes in base 64, as in `test.parse_b64 "AAEC/w=="`.

dosk::ParseResult ParseB64BytesOp::parse(OpAsmParser &parser, OperationState &state) {
  std::vector<char> bytes;
  if (parser.parseBase64Bytes(bytes))
    return dosk::failure();
  state.addAttribute("b64", parser.getBuilder().getStringAttr(dosk::StringRef(bytes.data(), bytes.size())));
  return dosk::success();
}

void ParseB64BytesOp::print(OpAsmPrinter &printer) {
  printer << " \"" << dosk::encodeBase64(getB64()) << '"';
}

}  // namespace test
