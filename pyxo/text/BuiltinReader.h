#pragma once

#include <cstdint>

#include "pyxo/text/TextReader.h"

// The text of the attributes and types that belong to the framework itself. Theirs has no prefix. All readers
// begin at the next token and give null, or failure, after an error.

namespace pyxo::detail {

/// Whether the keyword is a type, or begins one.
bool isBuiltinTypeWord(dosk::StringRef keyword);
Type readBuiltinType(TextReader &reader);
/// The type of integers that a keyword means; null for any other.
Type getIntegerType(PYXOContext *context, dosk::StringRef keyword);
/// "(inputs) -> results".
Type readFunctionType(TextReader &reader);

/// Whether the keyword begins an attribute that is no type.
bool isBuiltinAttributeWord(dosk::StringRef keyword);
/// Whether the keyword begins a location.
bool isLocationWord(dosk::StringRef keyword);
/// Any attribute but those of dialects and aliases.
Attribute readBuiltinAttribute(TextReader &reader, Type expected);
/// An attribute where nothing but the end of a list, a comma or another definition can follow.
dosk::ParseResult readWholeAttribute(TextReader &reader, Attribute &attribute);
/// "{name = value, ...}"; a name alone is the unit attribute.
dosk::ParseResult readDictionary(TextReader &reader, NamedAttrList &entries);
/// Whether the brace that comes next can only open a region, or only a dictionary. `{}` and `{name}` can be
/// either.
bool beginsRegion(const TextReader &reader);
bool beginsDictionary(const TextReader &reader);

AffineMap readAffineMap(TextReader &reader);

// Literals.

struct IntegerLiteral {
  /// With its sign and base, as written.
  dosk::StringRef text;
  uint64_t magnitude = 0;
  bool isNegative = false;
  bool isHexadecimal = false;
  /// Whether the magnitude needs more than 64 bits.
  bool isTooLarge = false;
};

/// The next token must be an integer. A decimal one ends with its digits; otherwise `0x1F` is one number.
IntegerLiteral readIntegerLiteral(TextReader &reader, bool isDecimal = false);
/// The next token must be a float or an integer; one written in base 16 gives the bits of the number.
dosk::ParseResult readFloatLiteral(TextReader &reader, const dosk::fltSemantics &semantics,
                                   dosk::APFloat &result);
/// The next token must be a string.
dosk::ParseResult readStringLiteral(TextReader &reader, std::string &text);
/// The next token must be a symbol.
StringAttr readSymbolName(TextReader &reader);

}  // namespace pyxo::detail
