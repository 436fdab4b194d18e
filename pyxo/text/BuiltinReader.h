#pragma once

#include <cstdint>

#include "pyxo/text/TextReader.h"

// Reads the framework's own attributes and types, which have no prefix. All functions start at the next
// token. After an error, they return null or failure.

namespace pyxo::detail {

/// Whether the keyword is a type, or begins one.
bool isBuiltinTypeWord(dosk::StringRef keyword);
Type readBuiltinType(TextReader &reader);
/// The integer type with this name. Null for any other keyword.
Type getIntegerType(PYXOContext *context, dosk::StringRef keyword);
/// Reads "(inputs) -> results".
Type readFunctionType(TextReader &reader);

/// Whether the keyword begins an attribute that is not a type.
bool isBuiltinAttributeWord(dosk::StringRef keyword);
/// Whether the keyword begins a location.
bool isLocationWord(dosk::StringRef keyword);
/// Reads any attribute except aliases and attributes of dialects.
Attribute readBuiltinAttribute(TextReader &reader, Type expected);
/// Reads an attribute and its type, if it has one. A ":" after that is an error.
dosk::ParseResult readWholeAttribute(TextReader &reader, Attribute &attribute);
/// Reads "{name = attribute, ...}". A name without "=" has the unit attribute.
dosk::ParseResult readDictionary(TextReader &reader, NamedAttrList &entries);
/// Whether the next brace begins a region. False for `{}` and `{name}`, which might be dictionaries.
bool beginsRegion(const TextReader &reader);
/// Whether the next brace begins a dictionary. False for `{}` and `{name}`, which might be regions.
bool beginsDictionary(const TextReader &reader);

AffineMap readAffineMap(TextReader &reader);

// Literals.

struct IntegerLiteral {
  /// The literal as it is written, with its sign and the prefix "0x".
  dosk::StringRef text;
  uint64_t magnitude = 0;
  bool isNegative = false;
  bool isHexadecimal = false;
  /// Whether the magnitude needs more than 64 bits.
  bool isTooLarge = false;
};

/// Reads an integer, which must be the next token. If `isDecimal`, reads only the 0 of `0x1F`.
IntegerLiteral readIntegerLiteral(TextReader &reader, bool isDecimal = false);
/// Reads a float or an integer, which must be the next token. A hexadecimal integer gives the bits of the
/// float.
dosk::ParseResult readFloatLiteral(TextReader &reader, const dosk::fltSemantics &semantics,
                                   dosk::APFloat &result);
/// Decodes the text between the quotes. `what` names the literal in the error for an unknown escape.
dosk::ParseResult decodeLiteral(TextReader &reader, dosk::StringRef literal, dosk::StringRef what,
                                std::string &text);
/// Reads a string, which must be the next token.
dosk::ParseResult readStringLiteral(TextReader &reader, std::string &text);
/// Reads a symbol, which must be the next token.
StringAttr readSymbolName(TextReader &reader);

}  // namespace pyxo::detail
