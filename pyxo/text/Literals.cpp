/*
 * Turns the current token into an integer, a float, a string or a symbol name. The lexer splits
 * hexadecimal literals, so the number readers look at the text behind the token with
 * `getHexDigits` and then move behind the digits. Strings and quoted symbol names share
 * `decodeLiteral`. The kind of the token isn't checked here, so callers must do that first.
 */
#include <charconv>

#include "dosk/APFloat.h"
#include "pyxo/text/BuiltinReader.h"
#include "pyxo/text/Keyword.h"
#include "pyxo/text/StringLiteral.h"

// Reads numbers, strings and names.

namespace pyxo::detail {

using dosk::ParseResult;
using dosk::StringRef;
using dosk::success;

namespace {

/// The digits after "0x" if the next literal is hexadecimal, otherwise empty. The lexer doesn't read
/// hexadecimal literals as one token: it returns the integer 0, and a second token behind it.
StringRef getHexDigits(const TextReader &reader) {
  const char *begin = reader.peek().getEnd();
  if (*begin != 'x')
    return {};
  StringRef zero = reader.peek().getText();
  if (zero != "0" && zero != "-0")
    return {};
  const char *end = ++begin;
  while (getHexDigitValue(*end) >= 0)
    ++end;
  // In `0x4xf32`, a second `x` follows the digit, so this is no hexadecimal literal but a list of
  // sizes.
  return continuesKeyword(*end) ? StringRef() : StringRef(begin, static_cast<size_t>(end - begin));
}

}  // namespace

// With `isDecimal`, only the `0` of `0x4` is consumed, and `x4` is left for the caller.
IntegerLiteral readIntegerLiteral(TextReader &reader, bool isDecimal) {
  const char *begin = reader.peek().begin;
  StringRef hexadecimal = isDecimal ? StringRef() : getHexDigits(reader);
  StringRef digits = hexadecimal.empty() ? reader.peek().getText() : hexadecimal;
  if (hexadecimal.empty())
    reader.consume();
  else
    reader.moveTo(hexadecimal.data() + hexadecimal.size());

  IntegerLiteral literal;
  literal.text = StringRef(begin, static_cast<size_t>(reader.getPreviousEnd() - begin));
  literal.isNegative = literal.text[0] == '-';
  literal.isHexadecimal = !hexadecimal.empty();
  digits.consume_front("-");
  int base = literal.isHexadecimal ? 16 : 10;
  // For digits that don't fit, `from_chars` leaves `magnitude` unchanged. The sign is kept apart:
  // `-5` gives the magnitude 5 and `isNegative`.
  literal.isTooLarge =
      std::from_chars(digits.begin(), digits.end(), literal.magnitude, base).ec != std::errc();
  return literal;
}

ParseResult readFloatLiteral(TextReader &reader, const dosk::fltSemantics &semantics, dosk::APFloat &result) {
  SourcePosition start = reader.getPosition();
  StringRef digits = getHexDigits(reader);
  if (digits.empty()) {
    StringRef text = reader.peek().getText();
    reader.consume();
    if (!dosk::APFloat::fromText(semantics, text, result))
      return reader.emitError(start, "invalid floating-point value");
    // Infinity must be written in hexadecimal.
    return result.isInfinity() ? reader.emitError(start, "floating-point value too large") : success();
  }
  bool isNegative = *reader.peek().begin == '-';
  reader.moveTo(digits.data() + digits.size());
  dosk::APInt bits;
  // Hexadecimal digits are the bits, not the value: for 32 bits, `0x3F800000` is 1.0. The sign is
  // one of the bits, so a minus is refused. Leading zeros are allowed, as in `0x03C00` for 16
  // bits, but `0x13C00` needs 17 bits and fails.
  if (isNegative || digits.size() > 32 || !dosk::APInt::fromText(digits, 16, /*isSigned=*/false, bits) ||
      !bits.isIntN(semantics.bits))
    return reader.emitError(start, "expected the bits of a floating-point value of ")
           << semantics.bits << " bits";
  // The check above ensures that only zeros are cut off.
  result = dosk::APFloat(semantics, bits.zextOrTrunc(semantics.bits));
  return success();
}

ParseResult decodeLiteral(TextReader &reader, StringRef literal, StringRef what, std::string &text) {
  DecodedString decoded = decodeEscaped(literal);
  if (decoded.unknownEscape)
    return reader.emitError(reader.getPosition(decoded.unknownEscape)) << what << " has an unknown escape";
  text = std::move(decoded.bytes);
  return success();
}

ParseResult readStringLiteral(TextReader &reader, std::string &text) {
  ParseResult result = decodeLiteral(reader, reader.peek().getStringLiteral(), "string", text);
  // On failure, the string stays the current token.
  if (succeeded(result))
    reader.consume();
  return result;
}

StringAttr readSymbolName(TextReader &reader) {
  StringRef name = reader.peek().getName();
  // Declared outside the block below because `name` may refer to it until the attribute is
  // created.
  std::string decoded;
  if (name[0] == '"') {
    if (decodeLiteral(reader, name.drop_front().drop_back(), "symbol name", decoded))
      return StringAttr();
    name = decoded;
  }
  reader.consume();
  return StringAttr::get(reader.getContext(), name);
}

}  // namespace pyxo::detail
