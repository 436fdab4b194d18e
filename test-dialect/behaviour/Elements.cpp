/*
 * Parses, prints and checks attributes that hold a shape or 64-bit integers, and hands the
 * integers out to generic code. On bad text the parsers return a null attribute. For uint64_t,
 * both element attributes go through readInPlace, so the indexer refers to memory that the
 * attribute or its blob holds. The attribute with inline elements can also compute other forms of
 * each number.
 */
#include "test-dialect/attributes/Elements.h"
#include "pyxo/ir/Builders.h"
#include "pyxo/text/AsmParser.h"
#include "pyxo/text/AsmPrinter.h"

// Attributes that hold a shape or a list of numbers.

using namespace pyxo;

namespace test {

// Text such as `<1x2x3>`.

Attribute TestDecimalShapeAttr::parse(AsmParser &parser, Type) {
  dosk::SmallVector<int64_t> shape;
  if (parser.parseLess())
    return {};
  // Runs until the closing bracket, so <> gives an empty shape. An empty list also marks the first
  // size, the only one without a separator before it.
  while (failed(parser.parseOptionalGreater())) {
    if (!shape.empty() && parser.parseDimensionSeparator())
      return {};
    // Reading decimal digits only keeps <0x3> a shape with the sizes 0 and 3. A hexadecimal
    // reading would take 0x3 as one number.
    OptionalParseResult read = parser.parseOptionalDecimalInteger(shape.emplace_back());
    if (!read.has_value() || failed(*read)) {
      parser.emitError(parser.getCurrentLocation(), "expected an integer");
      return {};
    }
  }
  return get(parser.getContext(), shape);
}

void TestDecimalShapeAttr::print(AsmPrinter &printer) const {
  // The opening bracket serves as the separator of the first size. Without sizes the loop prints
  // no bracket, so both come at the end.
  const char *separator = "<";
  for (int64_t size : getShape()) {
    printer << separator << size;
    separator = "x";
  }
  printer << (getShape().empty() ? "<>" : ">");
}

// Elements that are stored in the attribute.

Attribute TestI64ElementsAttr::parse(AsmParser &parser, Type type) {
  SourcePosition start = parser.getCurrentLocation();
  if (parser.parseLess() || parser.parseLeftSquare())
    return {};
  dosk::SmallVector<uint64_t> elements;
  do {
    uint64_t element = 0;
    // No value means that no integer starts here, which ends the list and makes [] valid. A
    // failure means that one couldn't be read.
    OptionalParseResult read = parser.parseOptionalInteger(element);
    if (!read.has_value())
      break;
    if (failed(*read))
      return {};
    elements.push_back(element);
  } while (succeeded(parser.parseOptionalComma()));
  if (parser.parseRightSquare() || parser.parseGreater())
    return {};

  ShapedType shapedType = dyn_cast<ShapedType>(type);
  if (!shapedType) {
    parser.emitError(start, type ? "invalid kind of type specified" : "expected a trailing type");
    return {};
  }
  return parser.getChecked<TestI64ElementsAttr>(parser.getContext(), shapedType, elements);
}

void TestI64ElementsAttr::print(AsmPrinter &printer) const { printer << "<[" << getElements() << "]>"; }

dosk::LogicalResult TestI64ElementsAttr::verify(EmitErrorFn emitError, ShapedType type,
                                                dosk::ArrayRef<uint64_t> elements) {
  // The number of elements is only known if all sizes are.
  if (type.hasStaticShape() && type.getNumElements() != static_cast<int64_t>(elements.size()))
    return emitOptionalError(emitError, "number of elements does not match the provided shape type, got: ",
                             elements.size(), ", but expected: ", type.getNumElements());
  // A shape that isn't static skips the count above and is refused here. Three numbers fit
  // tensor<3xi64>, while tensor<1x3xi64> passes the count and fails by its rank.
  if (type.hasStaticShape() && type.getRank() == 1 && type.getElementType().isSignlessInteger(64))
    return dosk::success();
  return emitOptionalError(emitError, "expected single rank 64-bit shape type, but got: ", Type(type));
}

/// Gives access to the stored numbers without copying them. Gives no elements if the type has none, even if
/// the attribute stores some.
static ElementsIndexer readInPlace(ShapedType type, dosk::ArrayRef<uint64_t> elements) {
  int64_t count = type.getNumElements();
  return ElementsIndexer::contiguous(count == 1, count == 0 ? dosk::ArrayRef<uint64_t>() : elements);
}

dosk::FailureOr<ElementsIndexer> TestI64ElementsAttr::getValuesImpl(TypeID valueType) const {
  dosk::ArrayRef<uint64_t> elements = getElements();
  if (valueType == TypeID::get<uint64_t>())
    return readInPlace(getType(), elements);
  // Captures the view by value, because the local variable is gone once this function returns. The
  // width of 64 matches the element type that verify demands.
  auto getInteger = [elements](size_t index) { return dosk::APInt(64, elements[index]); };
  if (valueType == TypeID::get<Attribute>())
    return ElementsIndexer::computed<Attribute>(
        isSplat(), elements.size(), [getInteger, elementType = getType().getElementType()](size_t index) {
          return IntegerAttr::get(elementType, getInteger(index));
        });
  if (valueType == TypeID::get<dosk::APInt>())
    return ElementsIndexer::computed<dosk::APInt>(isSplat(), elements.size(), getInteger);
  return dosk::failure();
}

// Elements that are stored in a resource of the dialect.

dosk::ArrayRef<uint64_t> TestExtern1DI64ElementsAttr::getElements() const {
  const AsmResourceBlob *blob = getHandle().getBlob();
  // The creator of a blob chooses its alignment. Misaligned numbers can't be read in place.
  if (!blob || reinterpret_cast<uintptr_t>(blob->getData().data()) % alignof(uint64_t) != 0)
    return {};
  // The division rounds down: a blob of 20 bytes gives two numbers, and the last 4 bytes are
  // ignored.
  return {reinterpret_cast<const uint64_t *>(blob->getData().data()),
          blob->getData().size() / sizeof(uint64_t)};
}

dosk::FailureOr<ElementsIndexer> TestExtern1DI64ElementsAttr::getValuesImpl(TypeID valueType) const {
  if (valueType != TypeID::get<uint64_t>())
    return dosk::failure();
  return readInPlace(getType(), getElements());
}

}  // namespace test
