#include "pyxo/text/DenseElementsReader.h"

#include "dosk/APFloat.h"
#include "pyxo/interfaces/DenseElementType.h"
#include "pyxo/ir/BuiltinTypes.h"

namespace pyxo::detail {

using dosk::APFloat;
using dosk::APInt;
using dosk::failure;
using dosk::ParseResult;
using dosk::success;

namespace {

/// The maximum width of integers in attributes. An integer needs memory for the full width of its type, even
/// if its text is only "0".
constexpr unsigned widestValue = 4096;

/// Reads the elements into one of four lists, depending on their type.
class DenseElementsReader {
public:
  DenseElementsReader(TextReader &reader, ShapedType type)
      : reader(reader),
        parser(reader),
        type(type),
        elementType(type.getElementType()),
        shape(type.getShape()) {}

  Attribute read() {
    if (reader.isNext(TokenKind::Greater))
      return build(/*isSplat=*/false);
    if (!reader.isNext(TokenKind::LeftSquare))
      return readElement() ? Attribute() : build(/*isSplat=*/true);
    return readList(0) ? Attribute() : build(/*isSplat=*/false);
  }

private:
  ParseResult readList(size_t dimension) {
    TextReader::NestedLevel level(reader);
    if (level.check())
      return failure();
    SourcePosition start = reader.getPosition();
    int64_t count = 0;
    auto readPart = [&] {
      ++count;
      return dimension + 1 < shape.size() ? readList(dimension + 1) : readElement();
    };
    if (parser.parseCommaSeparatedList(ListDelimiter::Square, readPart))
      return failure();
    // If the shape has no elements, the text may omit inner lists.
    if (dimension >= shape.size() ||
        (count != shape[dimension] && !(count == 0 && type.getNumElements() == 0)))
      return reader.emitError(start, "this list does not fit the shape of ") << Type(type);
    return success();
  }

  ParseResult readElement() {
    if (hasStrings()) {
      bool isNumber = reader.isNext(TokenKind::Integer) || reader.isNext(TokenKind::Float);
      if (isNumber && !elementType.isIntOrIndexOrFloat())
        return reader.emitError("expected string, since elements of type ")
               << elementType << " are no numbers";
      return parser.parseString(strings.emplace_back());
    }
    if (isa<FloatType>(elementType))
      return readFloat();
    if (elementType.isIntOrIndex())
      return readInteger();
    return parser.parseAttribute(attributes.emplace_back());
  }

  /// Whether the next element must be a string. Numbers can be written as strings too, but then all of them
  /// must be.
  bool hasStrings() const {
    if (isa<DenseElementType>(elementType))
      return false;
    if (!elementType.isIntOrIndexOrFloat())
      return true;
    return integers.empty() && floats.empty() && (!strings.empty() || reader.isNext(TokenKind::String));
  }

  ParseResult readFloat() {
    auto type = cast<FloatType>(elementType);
    const dosk::fltSemantics &semantics = type.getFloatSemantics();
    return parser.parseFloat(semantics, floats.emplace_back(semantics));
  }

  ParseResult readInteger() {
    SourcePosition start = reader.getPosition();
    if (elementType.isInteger(1) && reader.isNext(TokenKind::Keyword)) {
      bool value = false;
      if (parser.parseInteger(value))
        return failure();
      integers.emplace_back(1, value);
      return success();
    }
    if (!reader.isNext(TokenKind::Integer))
      return reader.emitError("expected integer value");
    return getIntegerOfType(reader, start, readIntegerLiteral(reader), elementType, integers.emplace_back());
  }

  Attribute build(bool isSplat) {
    size_t count = integers.size() + floats.size() + attributes.size() + strings.size();
    if (!isSplat && count != static_cast<uint64_t>(type.getNumElements())) {
      reader.emitError("expected ") << type.getNumElements() << " elements for " << Type(type);
      return Attribute();
    }
    if (!strings.empty()) {
      dosk::SmallVector<dosk::StringRef> views(strings.begin(), strings.end());
      return DenseElementsAttr::get(type, views);
    }
    if (isa<FloatType>(elementType))
      return DenseElementsAttr::get(type, floats);
    if (elementType.isIntOrIndex())
      return DenseElementsAttr::get(type, integers);
    if (!isa<DenseElementType>(elementType))
      return DenseElementsAttr::get(type, dosk::ArrayRef<dosk::StringRef>());
    Attribute elements = DenseElementsAttr::get(type, attributes);
    if (!elements)
      reader.emitError("elements do not fit ") << Type(type);
    return elements;
  }

  TextReader &reader;
  AsmParser parser;
  ShapedType type;
  Type elementType;
  dosk::ArrayRef<int64_t> shape;

  std::vector<APInt> integers;
  std::vector<APFloat> floats;
  std::vector<Attribute> attributes;
  std::vector<std::string> strings;
};

}  // namespace

/// Converts a literal to an integer of the type's width. Returns false if it doesn't fit.
static bool convertToType(const IntegerLiteral &literal, Type type, APInt &value) {
  IntegerType integerType = dyn_cast<IntegerType>(type);
  unsigned width = integerType ? integerType.getWidth() : IndexType::kInternalStorageBitWidth;
  auto signedness = integerType ? integerType.getSignedness() : IntegerType::Signless;
  bool isBelowZero = literal.isNegative && (literal.isTooLarge || literal.magnitude != 0);
  if (isBelowZero && signedness == IntegerType::Unsigned)
    return false;

  if (literal.isTooLarge) {
    constexpr size_t mostDigits = widestValue / 3;
    if (literal.text.size() > mostDigits)
      return false;
    dosk::StringRef digits = literal.text;
    std::string withoutBase = literal.isNegative ? "-" : "";
    withoutBase += digits.drop_front(literal.isHexadecimal ? digits.find('x') + 1 : literal.isNegative);
    if (!APInt::fromText(withoutBase, literal.isHexadecimal ? 16 : 10, /*isSigned=*/true, value))
      return false;
  } else {
    value = APInt(65, literal.magnitude);
    if (literal.isNegative)
      value = -value;
  }
  // Zero needs no bit for a sign, so it fits into any width.
  bool hasSign = !value.isZero() && (literal.isNegative || signedness == IntegerType::Signed);
  bool fits = hasSign ? value.isSignedIntN(width) : value.isIntN(width);
  value = value.sextOrTrunc(width);
  return fits;
}

ParseResult getIntegerOfType(TextReader &reader, SourcePosition start, const IntegerLiteral &literal,
                             Type type, APInt &value) {
  unsigned width = type.isInteger() ? type.getIntOrFloatBitWidth() : 0;
  if (width > widestValue)
    return reader.emitError(start, "type ")
           << type << " is too wide for values, which have " << widestValue << " bits at most";
  return convertToType(literal, type, value)
             ? success()
             : ParseResult(reader.emitError(start, "integer value too large"));
}

Attribute readDenseElements(TextReader &reader, Type type) {
  ShapedType shaped = type ? dyn_cast<ShapedType>(type) : ShapedType();
  if (!shaped || !isa<RankedTensorType, VectorType>(type) || !shaped.hasStaticShape()) {
    reader.emitError("expected a tensor or vector of static shape behind the elements");
    return Attribute();
  }
  return DenseElementsReader(reader, shaped).read();
}

}  // namespace pyxo::detail
