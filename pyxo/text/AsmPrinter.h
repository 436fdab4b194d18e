#pragma once

#include <concepts>
#include <iterator>
#include <type_traits>

#include "dosk/Function.h"
#include "dosk/Result.h"
#include "dosk/Stream.h"
#include "dosk/StringRef.h"
#include "pyxo/ir/Attribute.h"
#include "pyxo/ir/Type.h"

namespace dosk {
class APFloat;
}

namespace pyxo {

class AsmDialectResourceHandle;
class AsmParser;
class TypeRange;

namespace detail {
class TextWriter;
}

/// Prints attributes and types. `print` functions of classes and hooks of dialects get this printer. It
/// refers to a writer, which holds the text, the names and the aliases.
class PYXO_EXPORT AsmPrinter {
public:
  explicit AsmPrinter(detail::TextWriter &writer);
  AsmPrinter(const AsmPrinter &) = delete;
  AsmPrinter &operator=(const AsmPrinter &) = delete;

  /// The stream that all text is written to.
  dosk::raw_ostream &getStream() const { return stream; }
  /// Calls the function and returns whether it wrote any text.
  bool writesText(dosk::function_ref<void()> print);

  // Layout. A new line begins with the current indentation.

  void printNewline();
  void increaseIndentation();
  void decreaseIndentation();

  // Attributes and types. If there is an alias, it is printed. Null is printed as `<<null>>`.

  void printType(Type type);
  void printAttribute(Attribute attribute);
  /// Doesn't print the " : " and the type that follow some attributes.
  void printAttributeWithoutType(Attribute attribute);
  /// Prints the attribute and everything in it in full, without aliases.
  void printAttributeWithoutAliases(Attribute attribute);
  /// Prints the alias of an attribute or type. If there is no alias, fails and prints nothing.
  dosk::LogicalResult printAlias(Attribute attribute);
  dosk::LogicalResult printAlias(Type type);
  /// Prints the alias, else the short form that the `print` function of the class writes, else the full form.
  /// Attributes that are printed with their type have no short form. Elements of lists are separated by ", ".
  template <class T>
  void printStrippedAttrOrType(const T &value);
  /// Whether " : " and a type follow the attribute.
  static bool isTypeShown(Attribute attribute);
  static bool isTypeShown(Type) { return false; }
  /// Prints "(inputs) -> results".
  void printFunctionalType(TypeRange inputs, TypeRange results);
  /// Prints " -> results". A single result has no parentheses, unless it is a function type.
  void printArrowTypeList(TypeRange results);

  // Strings and numbers.

  /// Prints the text in quotes, with escapes where they are needed.
  void printString(dosk::StringRef text);
  /// Prints a keyword without quotes, and any other text in quotes.
  void printKeywordOrString(dosk::StringRef text);
  /// Prints "@" and the name.
  void printSymbolName(dosk::StringRef name);
  /// Prints digits that read back as the same bits, without the type.
  void printFloat(const dosk::APFloat &value);
  /// Prints the key of the resource. Its data is printed after the operations.
  void printResourceHandle(const AsmDialectResourceHandle &handle);

  /// Starts to print a recursive type. Fails if the type is already being printed: the caller must then print
  /// only its short form. After success, call `endCyclicPrint` at the end of the body.
  dosk::LogicalResult startCyclicPrint(Type type);
  void endCyclicPrint();

protected:
  detail::TextWriter &writer;

private:
  void printTypeAnew(Type type);
  void printBody(Attribute attribute);

  dosk::raw_ostream &stream;
};

/// The printer for the hooks by which a dialect prints its attributes and types.
class PYXO_EXPORT DialectAsmPrinter : public AsmPrinter {
public:
  using AsmPrinter::AsmPrinter;

  /// Prints a type inside another type of its dialect, without the prefix of the dialect.
  void printBareType(Type type);
};

namespace detail {

template <class Range, class PrintElement>
void printJoined(const Range &range, AsmPrinter &printer, PrintElement printElement) {
  bool isFirst = true;
  for (const auto &element : range) {
    if (!isFirst)
      printer.getStream() << ", ";
    isFirst = false;
    printElement(element);
  }
}

}  // namespace detail

/// Prints attributes and types like `printAttribute` and `printType`, bytes as numbers, and the elements of
/// ranges separated by ", ". Everything else is printed by its stream operator. Returns the printer with its
/// own type, so that an `OpAsmPrinter` can print operands next.
template <std::derived_from<AsmPrinter> Printer, class T>
requires(!std::derived_from<T, AsmPrinter>) Printer &operator<<(Printer &printer, const T &value) {
  if constexpr (std::is_convertible_v<const T &, Type>)
    printer.printType(value);
  else if constexpr (std::is_convertible_v<const T &, Attribute>)
    printer.printAttribute(value);
  else if constexpr (std::is_same_v<T, bool>)
    printer.getStream() << (value ? "true" : "false");
  else if constexpr (std::is_same_v<T, signed char> || std::is_same_v<T, unsigned char>)
    printer.getStream() << static_cast<int>(value);
  else if constexpr (requires { printer.getStream() << value; })
    printer.getStream() << value;
  else
    detail::printJoined(value, printer, [&](const auto &element) { printer << element; });
  return printer;
}

template <class T>
void AsmPrinter::printStrippedAttrOrType(const T &value) {
  // Some attributes are ranges, too, but are printed as attributes.
  if constexpr (requires { std::begin(value); } && !std::is_convertible_v<const T &, Attribute>) {
    detail::printJoined(value, *this, [&](const auto &element) { printStrippedAttrOrType(element); });
  } else {
    if (succeeded(printAlias(value)))
      return;
    if constexpr (requires { value.print(*this); }) {
      static_assert(
          requires(AsmParser & parser, Type type) { T::parse(parser); } ||
              requires(AsmParser & parser, Type type) { T::parse(parser, type); },
          "a class with a short form of its own also needs a static 'parse' that reads it");
      if (value && !isTypeShown(value) && writesText([&] { value.print(*this); }))
        return;
    }
    *this << value;
  }
}

}  // namespace pyxo
