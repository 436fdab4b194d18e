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
class TypeRange;

namespace detail {
class TextWriter;
}

/// Writes attributes and types. This is what their `print` members and the hooks of dialects are given; it
/// only refers to the writer that holds the text, the names and the aliases.
class PYXO_EXPORT AsmPrinter {
public:
  explicit AsmPrinter(detail::TextWriter &writer);
  AsmPrinter(const AsmPrinter &) = delete;
  AsmPrinter &operator=(const AsmPrinter &) = delete;

  /// All text goes through this stream.
  dosk::raw_ostream &getStream() const { return stream; }
  /// Runs the function and says whether it wrote anything.
  bool writesText(dosk::function_ref<void()> print);

  // Layout. A new line begins with the current indentation.

  void printNewline();
  void increaseIndentation();
  void decreaseIndentation();

  // Values. Each prints as its alias when it has one; null prints as `<<null>>`.

  void printType(Type type);
  void printAttribute(Attribute attribute);
  /// Leaves out " : " and the type that follows some attributes.
  void printAttributeWithoutType(Attribute attribute);
  /// Writes the attribute and all that is in it in full, whatever has an alias.
  void printAttributeWithoutAliases(Attribute attribute);
  /// Fails, having written nothing, when there is no alias.
  dosk::LogicalResult printAlias(Attribute attribute);
  dosk::LogicalResult printAlias(Type type);
  /// The alias, else the bare body that the class's `print` writes, else the full form, which alone shows the
  /// type of an attribute. Lists are joined by ", ".
  template <class T>
  void printStrippedAttrOrType(const T &value);
  /// Whether " : " and a type follow the attribute.
  static bool isTypeShown(Attribute attribute);
  static bool isTypeShown(Type) { return false; }
  /// "(inputs) -> results".
  void printFunctionalType(TypeRange inputs, TypeRange results);
  /// " -> results"; a single result stands without parentheses unless it is a function type.
  void printArrowTypeList(TypeRange results);

  // Texts and numbers.

  /// In quotes, with escapes for whatever would not read back.
  void printString(dosk::StringRef text);
  /// Bare when it is a keyword, else in quotes.
  void printKeywordOrString(dosk::StringRef text);
  /// "@" and the name.
  void printSymbolName(dosk::StringRef name);
  /// Digits that read back bit for bit, without the type.
  void printFloat(const dosk::APFloat &value);
  /// The key of the resource, whose data then follows after the operations.
  void printResourceHandle(const AsmDialectResourceHandle &handle);

  /// For types that contain themselves: fails when the type is being printed already, and then only its short
  /// form may be written. Each success needs its `endCyclicPrint`.
  dosk::LogicalResult startCyclicPrint(Type type);
  void endCyclicPrint();

protected:
  detail::TextWriter &writer;

private:
  void printTypeAnew(Type type);
  void printBody(Attribute attribute);

  dosk::raw_ostream &stream;
};

/// What the hooks of a dialect print its attributes and types with.
class PYXO_EXPORT DialectAsmPrinter : public AsmPrinter {
public:
  using AsmPrinter::AsmPrinter;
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

/// Attributes and types print as `printAttribute` and `printType` do, bytes as numbers, everything else as
/// its own operator for streams has it, and ranges without one as their elements joined by ", ". The result
/// is the printer as it was given, so that an `OpAsmPrinter` stays one.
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
  // Some attributes are ranges too.
  if constexpr (requires { std::begin(value); } && !std::is_convertible_v<const T &, Attribute>) {
    detail::printJoined(value, *this, [&](const auto &element) { printStrippedAttrOrType(element); });
  } else {
    if (succeeded(printAlias(value)))
      return;
    if constexpr (requires { value.print(*this); }) {
      if (value && !isTypeShown(value) && writesText([&] { value.print(*this); }))
        return;
    }
    *this << value;
  }
}

}  // namespace pyxo
