#pragma once

#include <cstdint>

#include "pyxo/bytecode/DialectBytecodeReader.h"
#include "pyxo/bytecode/DialectBytecodeWriter.h"
#include "pyxo/classes/Enumeration.h"
#include "pyxo/classes/PropertyTable.h"
#include "pyxo/ir/PropertyConversion.h"
#include "pyxo/text/AsmParser.h"
#include "pyxo/text/AsmPrinter.h"

// The kinds of properties. A kind defines how a property is stored (`Storage`), and how it is converted to
// and from an attribute, bytecode and text. Kinds for arrays and optional properties are built from other
// kinds.

namespace pyxo {

class OpAsmParser;
class OpAsmPrinter;

/// Conversions that most kinds share.
template <class T>
struct ConvertedProperty {
  using Storage = T;
  static dosk::LogicalResult fromAttribute(T &value, Attribute attribute, EmitErrorFn emitError) {
    return convertFromAttribute(value, attribute, emitError);
  }
  static Attribute toAttribute(PYXOContext *context, const T &value) {
    return convertToAttribute(context, value);
  }
  static dosk::hash_code hash(const T &value) { return dosk::hash_value(value); }
};

template <class T>
struct IntegerProperty : ConvertedProperty<T> {
  static dosk::LogicalResult read(DialectBytecodeReader &reader, T &value) {
    uint64_t bits = 0;
    if (failed(reader.readUnsigned(bits)))
      return dosk::failure();
    value = static_cast<T>(bits);
    return dosk::success();
  }
  static void write(DialectBytecodeWriter &writer, const T &value) {
    writer.writeUnsigned(static_cast<uint64_t>(static_cast<int64_t>(value)));
  }
  static dosk::ParseResult parse(AsmParser &parser, T &value) { return parser.parseInteger(value); }
  static OptionalParseResult parseOptional(AsmParser &parser, T &value) {
    return parser.parseOptionalInteger(value);
  }
  static void print(AsmPrinter &printer, const T &value) { printer << value; }
};

/// An integer that bytecode stores as an attribute. Files from the time before properties had their own
/// encoding use this format.
template <class T>
struct IntegerAsAttributeProperty : IntegerProperty<T> {
  static dosk::LogicalResult read(DialectBytecodeReader &reader, T &value) {
    Attribute attribute;
    if (failed(reader.readAttribute(attribute)))
      return dosk::failure();
    return convertFromAttribute(value, attribute, EmitErrorFn());
  }
  static void write(DialectBytecodeWriter &writer, PYXOContext *context, const T &value) {
    writer.writeAttribute(convertToAttribute(context, value));
  }
};

struct BooleanProperty : ConvertedProperty<bool> {
  static dosk::LogicalResult read(DialectBytecodeReader &reader, bool &value) {
    return reader.readBoolean(value);
  }
  static void write(DialectBytecodeWriter &writer, bool value) { writer.writeBoolean(value); }
  static dosk::ParseResult parse(AsmParser &parser, bool &value) { return parser.parseInteger(value); }
  static OptionalParseResult parseOptional(AsmParser &parser, bool &value) {
    return parser.parseOptionalInteger(value);
  }
  static void print(AsmPrinter &printer, bool value) { printer << value; }
};

/// A flag. Its text is "unit" for true and "unit_absent" for false.
struct PYXO_EXPORT UnitProperty : BooleanProperty {
  static dosk::LogicalResult fromAttribute(bool &value, Attribute attribute, EmitErrorFn emitError);
  static Attribute toAttribute(PYXOContext *context, bool value);
  static dosk::ParseResult parse(AsmParser &parser, bool &value);
  static OptionalParseResult parseOptional(AsmParser &parser, bool &value);
  static void print(AsmPrinter &printer, bool value);
};

struct PYXO_EXPORT StringProperty : ConvertedProperty<std::string> {
  static dosk::LogicalResult read(DialectBytecodeReader &reader, std::string &value);
  static void write(DialectBytecodeWriter &writer, const std::string &value) { writer.writeString(value); }
  static dosk::ParseResult parse(AsmParser &parser, std::string &value) { return parser.parseString(value); }
  static OptionalParseResult parseOptional(AsmParser &parser, std::string &value);
  static void print(AsmPrinter &printer, const std::string &value) { printer.printString(value); }
};

namespace detail {

/// Reads the length of a list. Fails if it exceeds the number of remaining bytes, since each element takes at
/// least one.
PYXO_EXPORT dosk::LogicalResult readCount(DialectBytecodeReader &reader, uint64_t &count);
PYXO_EXPORT dosk::ParseResult parseSquareList(AsmParser &parser,
                                              dosk::function_ref<dosk::ParseResult()> parseElement);
/// Returns an empty result if the next token is not "[".
PYXO_EXPORT OptionalParseResult parseOptionalSquareList(AsmParser &parser,
                                                        dosk::function_ref<dosk::ParseResult()> parseElement);

/// Writes a property as bytecode. Passes `context` only to the kinds that need it.
template <class Kind>
void writeProperty(DialectBytecodeWriter &writer, PYXOContext *context, const typename Kind::Storage &value) {
  if constexpr (requires { Kind::write(writer, context, value); })
    Kind::write(writer, context, value);
  else
    Kind::write(writer, value);
}

/// The text and the bytecode of a list. Derived kinds define how the list is converted to an attribute.
template <class Element, class List>
struct ListText {
  static dosk::LogicalResult read(DialectBytecodeReader &reader, List &elements) {
    uint64_t count = 0;
    if (failed(readCount(reader, count)))
      return dosk::failure();
    elements.clear();
    for (; count > 0; --count)
      if (failed(Element::read(reader, elements.emplace_back())))
        return dosk::failure();
    return dosk::success();
  }
  static void write(DialectBytecodeWriter &writer, PYXOContext *context, const List &elements) {
    writer.writeUnsigned(elements.size());
    for (const auto &element : elements)
      writeProperty<Element>(writer, context, element);
  }
  static dosk::ParseResult parse(AsmParser &parser, List &elements) {
    elements.clear();
    return parseSquareList(parser, [&] { return Element::parse(parser, elements.emplace_back()); });
  }
  static OptionalParseResult parseOptional(AsmParser &parser, List &elements) {
    List read;
    OptionalParseResult result =
        parseOptionalSquareList(parser, [&] { return Element::parse(parser, read.emplace_back()); });
    if (result.has_value())
      elements = std::move(read);
    return result;
  }
  static void print(AsmPrinter &printer, const List &elements) {
    printer << "[";
    printJoined(elements, printer, [&](const auto &element) { Element::print(printer, element); });
    printer << "]";
  }
};

}  // namespace detail

/// A list of integers, which is converted to a single attribute.
template <class T>
struct IntegerListProperty : ConvertedProperty<dosk::SmallVector<T>>,
                             detail::ListText<IntegerProperty<T>, dosk::SmallVector<T>> {};

/// A list of properties of another kind, which is converted to an array with an attribute for each element.
template <class Element>
struct ArrayProperty : detail::ListText<Element, dosk::SmallVector<typename Element::Storage>> {
  using Storage = dosk::SmallVector<typename Element::Storage>;

  static dosk::LogicalResult fromAttribute(Storage &elements, Attribute attribute, EmitErrorFn emitError) {
    ArrayAttr array = dyn_cast<ArrayAttr>(attribute);
    if (!array)
      return emitOptionalError(emitError, "expected array attribute");
    Storage converted;
    for (Attribute element : array.getValue())
      if (failed(Element::fromAttribute(converted.emplace_back(), element, emitError)))
        return dosk::failure();
    elements = std::move(converted);
    return dosk::success();
  }
  static Attribute toAttribute(PYXOContext *context, const Storage &elements) {
    dosk::SmallVector<Attribute> attributes;
    for (const auto &element : elements)
      attributes.push_back(Element::toAttribute(context, element));
    return ArrayAttr::get(context, attributes);
  }
  static dosk::hash_code hash(const Storage &elements) { return dosk::hash_value(elements); }
};

/// An optional property of another kind. It is converted to an array with one element or none.
template <class Inner>
struct OptionalProperty {
  using Storage = std::optional<typename Inner::Storage>;

  static dosk::LogicalResult fromAttribute(Storage &value, Attribute attribute, EmitErrorFn emitError) {
    ArrayAttr array = dyn_cast<ArrayAttr>(attribute);
    if (!array || array.size() > 1)
      return emitOptionalError(emitError,
                               array ? "expected optional properties to become 0- or 1-element arrays"
                                     : "expected optional properties to materialize as arrays");
    Storage converted;
    if (!array.empty() && failed(Inner::fromAttribute(converted.emplace(), array[0], emitError)))
      return dosk::failure();
    value = std::move(converted);
    return dosk::success();
  }
  static Attribute toAttribute(PYXOContext *context, const Storage &value) {
    dosk::SmallVector<Attribute, 1> elements;
    if (value)
      elements.push_back(Inner::toAttribute(context, *value));
    return ArrayAttr::get(context, elements);
  }
  static dosk::hash_code hash(const Storage &value) {
    return value ? dosk::hash_combine(true, Inner::hash(*value)) : dosk::hash_value(false);
  }
  static dosk::LogicalResult read(DialectBytecodeReader &reader, Storage &value) {
    bool isPresent = false;
    if (failed(reader.readBoolean(isPresent)))
      return dosk::failure();
    value.reset();
    return isPresent ? Inner::read(reader, value.emplace()) : dosk::success();
  }
  static void write(DialectBytecodeWriter &writer, PYXOContext *context, const Storage &value) {
    writer.writeBoolean(value.has_value());
    if (value)
      detail::writeProperty<Inner>(writer, context, *value);
  }
  /// If no property follows, fails without a message: the caller reports what was expected.
  static dosk::ParseResult parse(AsmParser &parser, Storage &value) {
    parser.claimString();
    OptionalParseResult result = parseOptional(parser, value);
    return result.has_value() ? *result : dosk::failure();
  }
  static OptionalParseResult parseOptional(AsmParser &parser, Storage &value) {
    if (succeeded(parser.parseOptionalKeyword("none"))) {
      value.reset();
      return dosk::success();
    }
    typename Inner::Storage read{};
    OptionalParseResult result = Inner::parseOptional(parser, read);
    if (result.has_value())
      value = std::move(read);
    return result;
  }
  static void print(AsmPrinter &printer, const Storage &value) {
    if (value)
      Inner::print(printer, *value);
    else
      printer << "none";
  }
};

/// Like OptionalProperty, but a present property is printed between "some<" and ">". For inner kinds whose
/// text would be ambiguous otherwise.
template <class Inner>
struct DelimitedOptionalProperty : OptionalProperty<Inner> {
  using typename OptionalProperty<Inner>::Storage;

  static dosk::ParseResult parse(AsmParser &parser, Storage &value) {
    OptionalParseResult result = parseOptional(parser, value);
    if (result.has_value())
      return *result;
    return parser.emitError(parser.getCurrentLocation(), "expected 'none' or 'some<prop>'");
  }
  static OptionalParseResult parseOptional(AsmParser &parser, Storage &value) {
    if (succeeded(parser.parseOptionalKeyword("none"))) {
      value.reset();
      return dosk::success();
    }
    if (failed(parser.parseOptionalKeyword("some")))
      return std::nullopt;
    if (parser.parseLess() || Inner::parse(parser, value.emplace()) || parser.parseGreater())
      return dosk::failure();
    return dosk::success();
  }
  static void print(AsmPrinter &printer, const Storage &value) {
    if (!value) {
      printer << "none";
      return;
    }
    printer << "some<";
    Inner::print(printer, *value);
    printer << ">";
  }
};

/// A case of an enumeration, or a bit set. It is converted to an integer attribute of the enumeration's
/// width. In the other direction, wider integers are truncated, and the verifier checks whether the result is
/// a valid case.
template <class E>
struct EnumProperty {
  using Storage = E;
  using Integer = std::underlying_type_t<E>;

  static dosk::LogicalResult fromAttribute(E &value, Attribute attribute, EmitErrorFn emitError) {
    uint64_t bits = 0;
    if (failed(detail::convertToEnumeration(EnumerationOf<E>::description, attribute, emitError, bits)))
      return dosk::failure();
    value = static_cast<E>(static_cast<Integer>(bits));
    return dosk::success();
  }
  static Attribute toAttribute(PYXOContext *context, E value) {
    return detail::convertFromEnumeration(EnumerationOf<E>::description, context,
                                          static_cast<Integer>(value));
  }
  static dosk::hash_code hash(E value) { return dosk::hash_value(static_cast<Integer>(value)); }
  static dosk::LogicalResult read(DialectBytecodeReader &reader, E &value) {
    uint64_t bits = 0;
    if (failed(reader.readUnsigned(bits)))
      return dosk::failure();
    if (bits > std::numeric_limits<Integer>::max())
      return dosk::failure();
    value = static_cast<E>(bits);
    return dosk::success();
  }
  static void write(DialectBytecodeWriter &writer, E value) {
    writer.writeUnsigned(static_cast<Integer>(value));
  }
  static dosk::ParseResult parse(AsmParser &parser, E &value) {
    dosk::FailureOr<E> read = FieldParser<E>::parse(parser);
    if (succeeded(read))
      value = *read;
    return dosk::LogicalResult(read);
  }
  static OptionalParseResult parseOptional(AsmParser &parser, E &value) {
    dosk::FailureOr<std::optional<E>> read = FieldParser<std::optional<E>>::parse(parser);
    if (failed(read))
      return dosk::failure();
    if (!*read)
      return std::nullopt;
    value = **read;
    return dosk::success();
  }
  static void print(AsmPrinter &printer, E value) { printer << value; }
};

/// Like EnumProperty, but also accepts an attribute of the enumeration's own class `EnumAttr`.
template <class E, class EnumAttr>
struct EnumOrAttributeProperty : EnumProperty<E> {
  static dosk::LogicalResult fromAttribute(E &value, Attribute attribute, EmitErrorFn emitError) {
    if (EnumAttr given = dyn_cast<EnumAttr>(attribute)) {
      value = given.getValue();
      return dosk::success();
    }
    if (!isa<IntegerAttr>(attribute) && emitError) {
      emitError() << "expected ::" << dosk::getTypeName<EnumAttr>() << " or IntegerAttr storage for "
                  << EnumerationOf<E>::description.name;
      return dosk::failure();
    }
    return EnumProperty<E>::fromAttribute(value, attribute, emitError);
  }
};
/// Like EnumOrAttributeProperty, but is converted to an attribute of the class `EnumAttr`, not to an integer
/// attribute.
template <class E, class EnumAttr>
struct EnumAsAttributeProperty : EnumOrAttributeProperty<E, EnumAttr> {
  static Attribute toAttribute(PYXOContext *context, E value) { return EnumAttr::get(context, value); }
};

/// A bit set with the text "bit_enum<one, other>".
template <class E>
struct NamedBitsProperty : EnumProperty<E> {
  static dosk::ParseResult parse(AsmParser &parser, E &value) {
    if (parser.parseKeyword("bit_enum"))
      return dosk::failure();
    return parseBits(parser, value);
  }
  static OptionalParseResult parseOptional(AsmParser &parser, E &value) {
    if (parser.parseOptionalKeyword("bit_enum"))
      return std::nullopt;
    return parseBits(parser, value);
  }
  static void print(AsmPrinter &printer, E value) { printer << "bit_enum<" << value << ">"; }

private:
  static dosk::ParseResult parseBits(AsmParser &parser, E &value) {
    if (parser.parseLess() || EnumProperty<E>::parse(parser, value) || parser.parseGreater())
      return dosk::failure();
    return dosk::success();
  }
};

/// A property whose class `T` has functions that convert it to an attribute and back, as members or free
/// functions. If the operation class has functions for the bytecode of this property, `Bytecode` is that
/// class.
template <class T, class Bytecode = void>
struct StructProperty {
  using Storage = T;

  static dosk::LogicalResult fromAttribute(T &value, Attribute attribute, EmitErrorFn emitError) {
    if constexpr (requires { T::setFromAttr(value, attribute, emitError); })
      return T::setFromAttr(value, attribute, emitError);
    else
      return setPropertiesFromAttribute(value, attribute, emitError);
  }
  static Attribute toAttribute(PYXOContext *context, const T &value) {
    if constexpr (requires { value.asAttribute(context); })
      return value.asAttribute(context);
    else
      return getPropertiesAsAttribute(context, value);
  }
  static dosk::hash_code hash(const T &value) {
    if constexpr (requires { value.hash(); })
      return value.hash();
    else
      return computeHash(value);
  }
  static dosk::LogicalResult read(DialectBytecodeReader &reader, T &value) {
    if constexpr (std::is_void_v<Bytecode>)
      return readFromPyxoBytecode(reader, value);
    else
      return Bytecode::readFromPyxoBytecode(reader, value);
  }
  static void write(DialectBytecodeWriter &writer, T value) {
    if constexpr (std::is_void_v<Bytecode>)
      writeToPyxoBytecode(writer, value);
    else
      Bytecode::writeToPyxoBytecode(writer, value);
  }
  static dosk::ParseResult parse(OpAsmParser &parser, T &value) {
    return customParseProperties(parser, value);
  }
  static void print(OpAsmPrinter &printer, const T &value) { customPrintProperties(printer, value); }
};

/// The functions of a property kind. The tables that describe operation classes contain them.
template <class Kind>
inline constexpr PropertyKind propertyKind = {
    [](void *field, Attribute value, EmitErrorFn emitError) {
      return Kind::fromAttribute(*static_cast<typename Kind::Storage *>(field), value, emitError);
    },
    [](PYXOContext *context, const void *field) -> Attribute {
      return Kind::toAttribute(context, *static_cast<const typename Kind::Storage *>(field));
    },
    [](const void *field) { return Kind::hash(*static_cast<const typename Kind::Storage *>(field)); },
    [](DialectBytecodeReader &reader, void *field) {
      return Kind::read(reader, *static_cast<typename Kind::Storage *>(field));
    },
    [](DialectBytecodeWriter &writer, PYXOContext *context, const void *field) {
      detail::writeProperty<Kind>(writer, context, *static_cast<const typename Kind::Storage *>(field));
    },
};

/// The functions for an attribute class. The tables that describe operation classes contain them.
template <class T>
inline constexpr AttributeClass attributeClass = {
    dosk::getTypeName<T>(),
    [](const void *field) -> Attribute { return *static_cast<const T *>(field); },
    [](void *field, Attribute value) {
      T &target = *static_cast<T *>(field);
      target = dyn_cast<T>(value);
      return static_cast<bool>(target) == static_cast<bool>(value);
    },
    [](DialectBytecodeReader &reader, void *field, bool isOptional) {
      T &target = *static_cast<T *>(field);
      return isOptional ? reader.readOptionalAttribute(target) : reader.readAttribute(target);
    },
};

}  // namespace pyxo
