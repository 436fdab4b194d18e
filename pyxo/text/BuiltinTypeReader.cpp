#include "pyxo/ir/BuiltinTypes.h"

#include "pyxo/interfaces/MemRefLayoutAttrInterface.h"
#include "pyxo/text/BuiltinReader.h"
#include "pyxo/text/Keyword.h"

namespace pyxo::detail {

using dosk::failure;
using dosk::ParseResult;
using dosk::SmallVector;
using dosk::StringRef;
using dosk::success;

namespace {

template <class T>
Type readWithoutParameters(AsmParser &parser) {
  return T::get(parser.getContext());
}

Type readComplexType(AsmParser &parser) {
  Type elementType;
  if (parser.parseLess() || parser.parseType(elementType) || parser.parseGreater())
    return Type();
  return ComplexType::get(elementType);
}

Type readTupleType(AsmParser &parser) {
  SmallVector<Type> types;
  if (parser.parseCommaSeparatedList(ListDelimiter::Less,
                                     [&] { return parser.parseType(types.emplace_back()); }))
    return Type();
  return TupleType::get(parser.getContext(), types);
}

/// Reads a size, if one follows.
OptionalParseResult readSize(AsmParser &parser, int64_t &size) {
  if (succeeded(parser.parseOptionalQuestion())) {
    size = ShapedType::kDynamic;
    return success();
  }
  SourcePosition start = parser.getCurrentLocation();
  OptionalParseResult read = parser.parseOptionalDecimalInteger(size);
  if (read.has_value() && succeeded(*read) && size < 0)
    return parser.emitError(start, "a size can't be negative");
  return read;
}

/// Reads the shape of a tensor or memref, with an "x" after each size. `*x` means that the type is unranked.
ParseResult readShape(AsmParser &parser, SmallVector<int64_t> &shape, bool &isRanked) {
  isRanked = failed(parser.parseOptionalStar());
  if (!isRanked)
    return parser.parseDimensionSeparator();
  while (true) {
    int64_t size = 0;
    OptionalParseResult read = readSize(parser, size);
    if (!read.has_value())
      return success();
    if (*read || parser.parseDimensionSeparator())
      return failure();
    shape.push_back(size);
  }
}

Type readTensorType(AsmParser &parser) {
  SmallVector<int64_t> shape;
  bool isRanked = true;
  Type elementType;
  Attribute encoding;
  if (parser.parseLess() || readShape(parser, shape, isRanked) || parser.parseType(elementType))
    return Type();
  if (isRanked && succeeded(parser.parseOptionalComma()) && parser.parseAttribute(encoding))
    return Type();
  if (parser.parseGreater())
    return Type();
  if (!isRanked)
    return UnrankedTensorType::get(elementType);
  return parser.getChecked<RankedTensorType>(shape, elementType, encoding);
}

/// Reads `<4x4xf32, LAYOUT, MEMORY_SPACE>`, where the last two are optional. A single attribute is the layout
/// if its class implements the interface for layouts, otherwise the memory space.
Type readMemRefType(AsmParser &parser) {
  SmallVector<int64_t> shape;
  bool isRanked = true;
  Type elementType;
  Attribute first, second;
  if (parser.parseLess() || readShape(parser, shape, isRanked) || parser.parseType(elementType))
    return Type();
  if (succeeded(parser.parseOptionalComma()) && parser.parseAttribute(first))
    return Type();
  if (first && isRanked && succeeded(parser.parseOptionalComma()) && parser.parseAttribute(second))
    return Type();
  if (parser.parseGreater())
    return Type();
  if (!isRanked)
    return parser.getChecked<UnrankedMemRefType>(elementType, first);
  if (first && !isa<MemRefLayoutAttrInterface>(first)) {
    if (second) {
      parser.emitError(parser.getNameLocation(), "expected a layout in front of the memory space");
      return Type();
    }
    std::swap(first, second);
  }
  return parser.getChecked<MemRefType>(shape, elementType, first, second);
}

/// Scalable sizes are written in square brackets.
Type readVectorType(AsmParser &parser) {
  SmallVector<int64_t> shape;
  SmallVector<bool> scalable;
  bool isScalable = false;
  if (parser.parseLess())
    return Type();
  while (true) {
    bool isScalableSize = succeeded(parser.parseOptionalLeftSquare());
    int64_t size = 0;
    SourcePosition start = parser.getCurrentLocation();
    OptionalParseResult read = readSize(parser, size);
    if (!read.has_value() && !isScalableSize)
      break;
    if (!read.has_value() || size == ShapedType::kDynamic) {
      parser.emitError(start, "expected the size of a vector");
      return Type();
    }
    if (*read || (isScalableSize && parser.parseRightSquare()) || parser.parseDimensionSeparator())
      return Type();
    shape.push_back(size);
    scalable.push_back(isScalableSize);
    isScalable |= isScalableSize;
  }
  Type elementType;
  if (parser.parseType(elementType) || parser.parseGreater())
    return Type();
  return VectorType::get(shape, elementType,
                         isScalable ? dosk::ArrayRef<bool>(scalable) : dosk::ArrayRef<bool>());
}

struct TypeWord {
  StringRef word;
  Type (*read)(AsmParser &parser);
};

constexpr TypeWord typeWords[] = {
    {"index", readWithoutParameters<IndexType>},
    {"f32", readWithoutParameters<Float32Type>},
    {"f64", readWithoutParameters<Float64Type>},
    {"memref", readMemRefType},
    {"tensor", readTensorType},
    {"vector", readVectorType},
    {"tuple", readTupleType},
    {"f16", readWithoutParameters<Float16Type>},
    {"bf16", readWithoutParameters<BFloat16Type>},
    {"f80", readWithoutParameters<Float80Type>},
    {"none", readWithoutParameters<NoneType>},
    {"token", readWithoutParameters<TokenType>},
    {"complex", readComplexType},
};

constexpr uint64_t tooWide = uint64_t(UINT32_MAX) + 1;

/// The width of an integer type: 32 for `i32`, `si32` or `ui32`. Empty for any other keyword.
std::optional<uint64_t> getIntegerWidth(StringRef keyword) {
  const char *letter = keyword.begin() + (keyword[0] == 's' || keyword[0] == 'u');
  if (*letter != 'i')
    return std::nullopt;
  uint64_t width = 0;
  const char *digit = letter + 1;
  for (; isDigit(*digit); ++digit)
    width = std::min(width * 10 + static_cast<uint64_t>(*digit - '0'), tooWide);
  return digit == keyword.end() && digit != letter + 1 ? std::optional(width) : std::nullopt;
}

const TypeWord *findTypeWord(StringRef keyword) {
  for (const TypeWord &entry : typeWords)
    if (entry.word == keyword)
      return &entry;
  return nullptr;
}

}  // namespace

bool isBuiltinTypeWord(StringRef keyword) { return getIntegerWidth(keyword) || findTypeWord(keyword); }

Type getIntegerType(PYXOContext *context, StringRef keyword) {
  std::optional<uint64_t> width = getIntegerWidth(keyword);
  if (!width || *width == tooWide)
    return Type();
  return IntegerType::get(context, static_cast<unsigned>(*width),
                          keyword[0] == 's'   ? IntegerType::Signed
                          : keyword[0] == 'u' ? IntegerType::Unsigned
                                              : IntegerType::Signless);
}

Type readBuiltinType(TextReader &reader) {
  StringRef keyword = reader.peek().getText();
  if (Type type = getIntegerType(reader.getContext(), keyword)) {
    reader.consume();
    return type;
  }
  const TypeWord *entry = findTypeWord(keyword);
  if (!entry) {
    reader.emitError(getIntegerWidth(keyword) ? "integer type is too wide" : "expected a type");
    return Type();
  }
  SourcePosition outerName = std::exchange(reader.nameLocation, reader.getPosition());
  reader.consume();
  AsmParser parser(reader);
  Type type = entry->read(parser);
  reader.nameLocation = outerName;
  return type;
}

Type readFunctionType(TextReader &reader) {
  AsmParser parser(reader);
  SmallVector<Type> inputs, results;
  if (parser.parseCommaSeparatedList(ListDelimiter::Parentheses,
                                     [&] { return parser.parseType(inputs.emplace_back()); }) ||
      parser.parseArrowTypeList(results))
    return Type();
  return FunctionType::get(reader.getContext(), inputs, results);
}

}  // namespace pyxo::detail
