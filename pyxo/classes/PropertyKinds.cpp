/*
 * Converts flags and strings to and from attributes, bytecode and text, and holds the list helpers
 * that don't depend on the element type. The helpers handle the count and the brackets, while the
 * caller reads the elements, in a loop after `readCount` or through the `parseElement` callback.
 * The optional parsers return an empty result if their text doesn't follow, so that the caller can
 * try something else.
 */
#include "pyxo/classes/PropertyKinds.h"

namespace pyxo {

using dosk::failure;
using dosk::ParseResult;
using dosk::success;

// Flags.

dosk::LogicalResult UnitProperty::fromAttribute(bool &value, Attribute attribute, EmitErrorFn emitError) {
  if (isa<UnitAttr>(attribute)) {
    value = true;
    return success();
  }
  if (BoolAttr boolean = dyn_cast<BoolAttr>(attribute)) {
    value = boolean.getValue();
    return success();
  }
  return emitOptionalError(emitError, "expected UnitAttr or BoolAttr");
}

Attribute UnitProperty::toAttribute(PYXOContext *context, bool value) {
  // False becomes a BoolAttr rather than a null attribute, so `fromAttribute` can read both values
  // back.
  return value ? Attribute(UnitAttr::get(context)) : Attribute(BoolAttr::get(context, false));
}

ParseResult UnitProperty::parse(AsmParser &parser, bool &value) {
  OptionalParseResult result = parseOptional(parser, value);
  return result.has_value()
             ? *result
             : parser.emitError(parser.getCurrentLocation(), "expected 'unit' or 'unit_absent'");
}

OptionalParseResult UnitProperty::parseOptional(AsmParser &parser, bool &value) {
  dosk::StringRef keyword;
  if (parser.parseOptionalKeyword(&keyword, {"unit", "unit_absent"}))
    return std::nullopt;
  value = keyword == "unit";
  return success();
}

void UnitProperty::print(AsmPrinter &printer, bool value) { printer << (value ? "unit" : "unit_absent"); }

// Strings.

dosk::LogicalResult StringProperty::read(DialectBytecodeReader &reader, std::string &value) {
  dosk::StringRef text;
  if (failed(reader.readString(text)))
    return failure();
  // Copies the characters, since `text` merely refers to them.
  value = text.str();
  return success();
}

OptionalParseResult StringProperty::parseOptional(AsmParser &parser, std::string &value) {
  return parser.parseOptionalString(value) ? OptionalParseResult() : success();
}

// Lists.

dosk::LogicalResult detail::readCount(DialectBytecodeReader &reader, uint64_t &count) {
  if (failed(reader.readUnsigned(count)))
    return failure();
  // Checked before the caller appends elements, so an oversized count fails before memory is spent
  // on it. With 4 bytes left, a count of 4 passes and 5 fails.
  return count <= reader.getRemainingSize() ? success()
                                            : reader.emitError("list is longer than what is left");
}

ParseResult detail::parseSquareList(AsmParser &parser, dosk::function_ref<ParseResult()> parseElement) {
  return parser.parseCommaSeparatedList(ListDelimiter::Square, parseElement);
}

OptionalParseResult detail::parseOptionalSquareList(AsmParser &parser,
                                                    dosk::function_ref<ParseResult()> parseElement) {
  // Reads the brackets here, because `parseCommaSeparatedList` doesn't report whether a list was present.
  // `[]` is an empty list, not an absent one.
  if (parser.parseOptionalLeftSquare())
    return std::nullopt;
  if (succeeded(parser.parseOptionalRightSquare()))
    return success();
  // The left bracket is consumed, so from here on a mismatch is an error and no longer an absent
  // list.
  if (parser.parseCommaSeparatedList(parseElement))
    return failure();
  return parser.parseRightSquare();
}

}  // namespace pyxo
