#pragma once

#include <cstdint>

#include "pyxo/classes/Enumeration.h"
#include "pyxo/classes/ShortText.h"
#include "pyxo/ir/Builders.h"
#include "pyxo/text/AsmParser.h"
#include "pyxo/text/AsmPrinter.h"
#include "pyxo/text/FieldParser.h"

// What the `parse` and `print` functions of generated attribute and type classes call for the elements of
// their forms.

namespace pyxo {

namespace detail {

/// What holds a parameter until the value is made: views get something to look at.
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

/// A parameter that is being read.
template <class T>
struct ParsedParameter {
  dosk::StringRef name;
  /// As messages quote it.
  dosk::StringRef type;
  typename detail::ReadParameter<T>::Type value{};
  /// Whether the text had a place for it, even an empty one.
  bool isRead = false;

  bool isPresent() const { return detail::isPresent(value); }
};

/// Reads the body of an attribute or type.
class PYXO_EXPORT AttrOrTypeParser {
public:
  /// `className` is what messages call the class.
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
  /// The type given for an attribute that can't do without one.
  template <class T>
  dosk::ParseResult checkSelfType(Type given, T &selfType) {
    selfType = dyn_cast<T>(given);
    return selfType ? dosk::success() : reportSelfType(given);
  }
  /// What became of a parameter that a function of its own has read.
  template <class T>
  dosk::ParseResult check(ParsedParameter<T> &parameter, dosk::ParseResult result) {
    parameter.isRead = true;
    return result ? reportFailure(parameter.name, parameter.type) : dosk::success();
  }

  struct Entry {
    dosk::StringRef name;
    bool isOptional;
    dosk::function_ref<dosk::ParseResult()> parse;
    /// For lists: whether there is a value that a comma could follow.
    dosk::function_ref<bool()> isPresent = nullptr;
  };
  /// `name = value` entries in any order.
  dosk::ParseResult parseStruct(std::initializer_list<Entry> entries);
  /// Values in a row, of which some may be missing.
  dosk::ParseResult parseList(std::initializer_list<Entry> entries);

private:
  dosk::ParseResult reportFailure(dosk::StringRef parameter, dosk::StringRef type);
  dosk::ParseResult reportSelfType(Type given);

  AsmParser &parser;
  dosk::StringRef className;
  SourcePosition start;
};

/// Reads an enumeration by keyword or string, and names the cases when it is none of them.
template <class E>
dosk::ParseResult parseNamedCase(AsmParser &parser, E &value) {
  uint64_t bits = 0;
  if (detail::parseNamedCase(EnumerationOf<E>::description, parser, bits))
    return dosk::failure();
  value = static_cast<E>(bits);
  return dosk::success();
}

// Printing.

/// In the shortest form that reads back where the class is known. Lists are joined by ", ".
template <class T>
void printParameter(AsmPrinter &printer, T value) {
  if constexpr (std::is_same_v<T, std::optional<Attribute>>) {
    // Nobody who walks over the value sees it, aliases included.
    if (value)
      printer.printAttributeWithoutAliases(*value);
  } else if constexpr (requires { value.has_value(); }) {
    if (value)
      printParameter(printer, *value);
  } else if constexpr (std::is_convertible_v<const T &, dosk::StringRef> &&
                       !std::is_base_of_v<Attribute, T>) {
    printer.printString(value);
  } else if constexpr (std::is_base_of_v<Attribute, T> || std::is_base_of_v<Type, T>) {
    printShort(printer, value);
  } else if constexpr (std::is_base_of_v<AsmDialectResourceHandle, T>) {
    printer.printResourceHandle(value);
  } else if constexpr (requires { value.begin(); }) {
    detail::printJoined(value, printer, [&](const auto &element) { printParameter(printer, element); });
  } else {
    printer << value;
  }
}

/// A text whose bytes stand as they are, but for those that would end it or mean something else.
PYXO_EXPORT void printStoredString(AsmPrinter &printer, dosk::StringRef text);

struct PrintedEntry {
  dosk::StringRef name;
  bool isShown;
  dosk::function_ref<void()> print;
  /// Has a value, but one that text need not show.
  bool isDefault = false;
};
/// "a = 1, b = 2", without what is not shown.
PYXO_EXPORT void printStruct(AsmPrinter &printer, std::initializer_list<PrintedEntry> entries);
/// "1, 2". A default that another value follows is written, without a comma, as the parser reads it.
PYXO_EXPORT void printList(AsmPrinter &printer, std::initializer_list<PrintedEntry> entries);

}  // namespace pyxo
