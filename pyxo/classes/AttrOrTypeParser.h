#pragma once

#include <cstdint>

#include "pyxo/classes/Enumeration.h"
#include "pyxo/classes/ShortText.h"
#include "pyxo/ir/Builders.h"
#include "pyxo/text/AsmParser.h"
#include "pyxo/text/AsmPrinter.h"
#include "pyxo/text/FieldParser.h"

// The parser and the printing functions that generated attribute and type classes use for the elements of
// their forms.

namespace pyxo {

namespace detail {

/// The type of the variable that a parameter is read into. For a view such as `StringRef`, this type owns its
/// data.
template <class T>
struct ReadParameter {
  using Type = T;
};
template <>
struct ReadParameter<dosk::StringRef> {
  using Type = std::string;
};
template <class T>
struct ReadParameter<dosk::ArrayRef<T>> {
  using Type = dosk::SmallVector<T>;
};

template <class T>
bool isPresent(const T &value) {
  if constexpr (requires { value.has_value(); })
    return value.has_value();
  else if constexpr (std::is_base_of_v<Attribute, T> || std::is_base_of_v<Type, T>)
    return static_cast<bool>(value);
  else if constexpr (requires { value.begin(); } && !std::is_convertible_v<T, dosk::StringRef>)
    return value.begin() != value.end();
  else
    return true;
}

}  // namespace detail

/// A parameter while it is being read.
template <class T>
struct ParsedParameter {
  dosk::StringRef name;
  /// The C++ type, for messages.
  dosk::StringRef type;
  typename detail::ReadParameter<T>::Type value{};
  /// Whether the parser has tried to read the parameter. An optional parameter may still be absent.
  bool isRead = false;

  bool isPresent() const { return detail::isPresent(value); }
};

/// Reads the body of an attribute or type.
class PYXO_EXPORT AttrOrTypeParser {
public:
  /// `className` is the name of the class in messages.
  AttrOrTypeParser(AsmParser &parser, dosk::StringRef className)
      : parser(parser), className(className), start(parser.getCurrentLocation()) {}

  SourcePosition getStart() const { return start; }

  template <class T>
  dosk::ParseResult parse(ParsedParameter<T> &parameter) {
    auto read = FieldParser<decltype(parameter.value)>::parse(parser);
    if (succeeded(read))
      parameter.value = std::move(*read);
    return check(parameter, dosk::LogicalResult(read));
  }
  /// Checks the type of an attribute whose class requires a type.
  template <class T>
  dosk::ParseResult checkSelfType(Type given, T &selfType) {
    selfType = dyn_cast<T>(given);
    return selfType ? dosk::success() : reportSelfType(given);
  }
  /// Reports an error if the parameter's own parse function has failed.
  template <class T>
  dosk::ParseResult check(ParsedParameter<T> &parameter, dosk::ParseResult result) {
    parameter.isRead = true;
    return result ? reportFailure(parameter.name, parameter.type) : dosk::success();
  }

  struct Entry {
    dosk::StringRef name;
    bool isOptional;
    dosk::function_ref<dosk::ParseResult()> parse;
    /// Only for `parseList`: whether a comma can follow the parameter that was just read. This is not the
    /// case if the parameter is absent or has its default value. Null if a comma can always follow.
    dosk::function_ref<bool()> canCommaFollow = nullptr;
  };
  /// Reads `name = value` entries in any order.
  dosk::ParseResult parseStruct(std::initializer_list<Entry> entries);
  /// Reads parameters in a fixed order, separated by commas. Optional parameters may be absent.
  dosk::ParseResult parseList(std::initializer_list<Entry> entries);

private:
  dosk::ParseResult reportFailure(dosk::StringRef parameter, dosk::StringRef type);
  dosk::ParseResult reportSelfType(Type given);

  AsmParser &parser;
  dosk::StringRef className;
  SourcePosition start;
};

/// Reads a case of an enumeration, as a keyword or a string. The error message lists all cases.
template <class E>
dosk::ParseResult parseNamedCase(AsmParser &parser, E &value) {
  uint64_t bits = 0;
  if (detail::parseNamedCase(EnumerationOf<E>::description, parser, bits))
    return dosk::failure();
  value = static_cast<E>(bits);
  return dosk::success();
}

// Printing.

/// Prints the shortest text that a parser can read back if it knows the parameter's class. With
/// `isQualified`, prints attributes and types in full. List elements are separated by ", ".
template <class T>
void printParameter(AsmPrinter &printer, T value, bool isQualified = false) {
  if constexpr (requires { value.has_value(); }) {
    if (!value)
      return;
    // Prints attributes and types in full, because the parser recognises an optional one by its prefix.
    // Optional attributes also have no aliases.
    if constexpr (requires { printer.printAttributeWithoutAliases(*value); })
      printer.printAttributeWithoutAliases(*value);
    else if constexpr (requires { printer.printType(*value); })
      printer.printType(*value);
    else
      printParameter(printer, *value);
  } else if constexpr (std::is_convertible_v<const T &, dosk::StringRef> &&
                       !std::is_base_of_v<Attribute, T>) {
    printer.printString(value);
  } else if constexpr (std::is_base_of_v<Attribute, T> || std::is_base_of_v<Type, T>) {
    isQualified ? void(printer << value) : printShort(printer, value);
  } else if constexpr (std::is_base_of_v<AsmDialectResourceHandle, T>) {
    printer.printResourceHandle(value);
  } else if constexpr (requires { value.begin(); }) {
    detail::printJoined(value, printer,
                        [&](const auto &element) { printParameter(printer, element, isQualified); });
  } else {
    printer << value;
  }
}

/// Prints a string in quotes. Only quotes and backslashes are escaped; all other bytes are printed unchanged.
PYXO_EXPORT void printStoredString(AsmPrinter &printer, dosk::StringRef text);

struct PrintedEntry {
  dosk::StringRef name;
  bool isShown;
  dosk::function_ref<void()> print;
  /// Whether the parameter has its default, which the text may omit.
  bool isDefault = false;
};
/// Prints "a = 1, b = 2", without the entries that are not shown.
PYXO_EXPORT void printStruct(AsmPrinter &printer, std::initializer_list<PrintedEntry> entries);
/// Prints "1, 2". A parameter with its default value is only printed if a shown parameter follows, and then
/// has no comma behind it, as in "1 2": the parser expects none there.
PYXO_EXPORT void printList(AsmPrinter &printer, std::initializer_list<PrintedEntry> entries);

}  // namespace pyxo
