#include "dosk/APFloat.h"
#include "pyxo/text/BuiltinReader.h"
#include "pyxo/text/StringLiteral.h"

// Numbers, strings and names, as attributes and operations write them.

namespace pyxo::detail {

using dosk::ParseResult;
using dosk::StringRef;
using dosk::success;

namespace {

constexpr StringRef hexDigits = "0123456789abcdefABCDEF";

/// The digits after "0x", which the lexer takes for a word behind a zero; empty when there are none.
StringRef getHexDigits(const TextReader &reader) {
  StringRef zero = reader.peek().getText();
  if (!zero.ends_with("0") || zero.drop_back().find_first_not_of('-') != StringRef::npos)
    return {};
  Token word = reader.lookAhead().next();
  if (!word.is(TokenKind::Keyword) || word.begin != reader.peek().end || *word.begin != 'x')
    return {};
  StringRef digits = word.getText().drop_front();
  return digits.find_first_not_of(hexDigits) == StringRef::npos ? digits : StringRef();
}

unsigned getDigitValue(char digit) {
  return digit <= '9' ? static_cast<unsigned>(digit - '0') : static_cast<unsigned>((digit | 0x20) - 'a') + 10;
}

}  // namespace

IntegerLiteral readIntegerLiteral(TextReader &reader, bool isDecimal) {
  const char *begin = reader.peek().begin;
  StringRef hexadecimal = isDecimal ? StringRef() : getHexDigits(reader);
  StringRef digits = hexadecimal.empty() ? reader.peek().getText() : hexadecimal;
  reader.consume();
  if (!hexadecimal.empty())
    reader.consume();

  IntegerLiteral literal;
  literal.text = StringRef(begin, static_cast<size_t>(reader.getPreviousEnd() - begin));
  literal.isNegative = literal.text[0] == '-';
  digits.consume_front("-");
  uint64_t base = hexadecimal.empty() ? 10 : 16;
  for (char digit : digits)
    literal.isTooLarge |= __builtin_mul_overflow(literal.magnitude, base, &literal.magnitude) ||
                          __builtin_add_overflow(literal.magnitude, getDigitValue(digit), &literal.magnitude);
  return literal;
}

ParseResult readFloatLiteral(TextReader &reader, const dosk::fltSemantics &semantics, dosk::APFloat &result) {
  SourcePosition start = reader.getPosition();
  StringRef digits = getHexDigits(reader);
  if (digits.empty()) {
    StringRef text = reader.peek().getText();
    reader.consume();
    return dosk::APFloat::fromText(semantics, text, result)
               ? success()
               : reader.emitError(start, "invalid floating-point value");
  }
  bool isNegative = *reader.peek().begin == '-';
  reader.consume();
  reader.consume();
  dosk::APInt bits;
  if (isNegative || digits.size() > 32 || !dosk::APInt::fromText(digits, 16, /*isSigned=*/false, bits) ||
      !bits.isIntN(semantics.bits))
    return reader.emitError(start, "expected the bits of a floating-point value of ")
           << semantics.bits << " bits";
  result = dosk::APFloat(semantics, bits.zextOrTrunc(semantics.bits));
  return success();
}

ParseResult readStringLiteral(TextReader &reader, std::string &text) {
  std::optional<std::string> decoded = decodeEscaped(reader.peek().getStringLiteral());
  if (!decoded)
    return reader.emitError("string has an unknown escape");
  text = std::move(*decoded);
  reader.consume();
  return success();
}

StringAttr readSymbolName(TextReader &reader) {
  StringRef name = reader.peek().getName();
  if (name[0] != '"') {
    reader.consume();
    return StringAttr::get(reader.getContext(), name);
  }
  std::optional<std::string> decoded = decodeEscaped(name.drop_front().drop_back());
  if (!decoded) {
    (void)reader.emitError("symbol name has an unknown escape");
    return StringAttr();
  }
  reader.consume();
  return StringAttr::get(reader.getContext(), *decoded);
}

}  // namespace pyxo::detail
