/*
 * Writes builtin types, builtin attributes and dimension lists as text. `printBuiltinType` and
 * `printBuiltinAttribute` test for one class after another, and what no test takes is printed as
 * its short name. Types and attributes inside others go back through `printer <<`, so that they
 * can be printed as aliases. The type after a number or string is not written here. The functions
 * keep no state between calls, and the spelling has to agree with what the readers of builtin text
 * accept.
 */
#include "pyxo/text/BuiltinPrinter.h"

#include "pyxo/ir/BuiltinLocations.h"
#include "pyxo/text/OpAsmPrinter.h"

namespace pyxo {

using dosk::ArrayRef;
using dosk::StringRef;

namespace {

/// The name without "builtin.". It is the whole text of classes without parameters, such as `f32`.
template <class Handle>
StringRef getShortName(Handle value) {
  // `sizeof` counts the null at the end of the literal, so 1 is subtracted: 8 characters are
  // dropped, and "builtin.f32" becomes "f32". The prefix is not checked, so the value must be of a
  // builtin class.
  return value.getAbstractClass().getName().drop_front(sizeof("builtin.") - 1);
}

// Types.

void printSize(int64_t size, AsmPrinter &printer) {
  if (size == ShapedType::kDynamic)
    printer << '?';
  else
    printer << size;
}

/// Prints "x" after each size, and scalable sizes in square brackets.
void printShape(ArrayRef<int64_t> shape, AsmPrinter &printer, ArrayRef<bool> scalable = {}) {
  for (size_t index = 0; index < shape.size(); ++index) {
    // `scalable` can be shorter than the shape, or empty as it is by default. Sizes without an
    // entry are not scalable. The sizes 2 and 4, with only the second scalable, give `2x[4]x`, and
    // the element type comes right after the last "x". An empty shape prints nothing, as in
    // `tensor<f32>`.
    bool isScalable = index < scalable.size() && scalable[index];
    if (isScalable)
      printer << '[';
    printSize(shape[index], printer);
    printer << (isScalable ? "]x" : "x");
  }
}

/// Prints a signless 64-bit number without its type.
void printMemorySpace(Attribute space, AsmPrinter &printer) {
  // A null memory space prints nothing, not even the comma.
  if (!space)
    return;
  printer << ", ";
  IntegerAttr number = dyn_cast<IntegerAttr>(space);
  // A number without a type is read as an i64, so only this type can be left out. An i32 must keep
  // it, as in `1 : i32`, to be read back as the same attribute.
  if (number && number.getType().isSignlessInteger(64))
    printer.printAttributeWithoutType(number);
  else
    printer << space;
}

void printMemRefType(MemRefType type, AsmPrinter &printer) {
  printer << "memref<";
  printShape(type.getShape(), printer);
  printer << type.getElementType();

  // If the memory space could also be a layout, prints the layout in front of it, even the identity.
  // Otherwise, the parser would read the memory space as the layout.
  if (!type.hasIdentityLayout() || isa<MemRefLayoutAttrInterface>(type.getMemorySpace()))
    printer << ", " << type.getLayout();
  printMemorySpace(type.getMemorySpace(), printer);
  printer << '>';
}

void printIntegerType(IntegerType type, AsmPrinter &printer) {
  // Indexed by the signedness, so the order must be that of the enum: signless, signed, unsigned.
  // Examples are `i8`, `si8` and `ui8`.
  constexpr const char *prefixes[] = {"i", "si", "ui"};
  printer << prefixes[type.getSignedness()] << type.getWidth();
}

}  // namespace

// The first three kinds of types return at once, because they need no ">" from here. The other
// types with parameters open a "<" in their branch and share the ">" at the end. A new branch must
// do one or the other.
void detail::printBuiltinType(Type type, AsmPrinter &printer) {
  if (auto integer = dyn_cast<IntegerType>(type))
    return printIntegerType(integer, printer);
  if (auto memref = dyn_cast<MemRefType>(type))
    return printMemRefType(memref, printer);
  if (auto function = dyn_cast<FunctionType>(type))
    return printer.printFunctionalType(function.getInputs(), function.getResults());

  if (auto tensor = dyn_cast<RankedTensorType>(type)) {
    printer << "tensor<";
    printShape(tensor.getShape(), printer);
    printer << tensor.getElementType();
    if (tensor.getEncoding())
      printer << ", " << tensor.getEncoding();
  } else if (auto unrankedTensor = dyn_cast<UnrankedTensorType>(type)) {
    printer << "tensor<*x" << unrankedTensor.getElementType();
  } else if (auto unrankedMemref = dyn_cast<UnrankedMemRefType>(type)) {
    printer << "memref<*x" << unrankedMemref.getElementType();
    printMemorySpace(unrankedMemref.getMemorySpace(), printer);
  } else if (auto vector = dyn_cast<VectorType>(type)) {
    printer << "vector<";
    printShape(vector.getShape(), printer, vector.getScalableDims());
    printer << vector.getElementType();
  } else if (auto tuple = dyn_cast<TupleType>(type)) {
    // The types are a range, so `<<` puts ", " between them. An empty tuple prints as `tuple<>`.
    printer << "tuple<" << tuple.getTypes();
  } else if (auto complex = dyn_cast<ComplexType>(type)) {
    printer << "complex<" << complex.getElementType();
  } else {
    // Returns before the shared ">", since a short name opens no "<".
    printer << getShortName(type);
    return;
  }
  printer << '>';
}

// Attributes.

namespace {

// Signless numbers and indices are printed as signed ones: with 8 bits set, an i8 prints as -1,
// but a ui8 as 255. Values of more than 64 bits don't fit the two conversions to 64-bit integers
// and are printed from their digits.
void printInteger(const dosk::APInt &value, Type type, AsmPrinter &printer) {
  bool isSigned = !type.isUnsignedInteger();
  if (value.getBitWidth() > 64)
    printer << value.toString(isSigned);
  else if (isSigned)
    printer << value.getSExtValue();
  else
    printer << value.getZExtValue();
}

/// Prints the elements in order, with square brackets for each dimension.
template <class Values, class PrintElement>
void printElements(const Values &values, ArrayRef<int64_t> shape, size_t &next, AsmPrinter &printer,
                   PrintElement printElement) {
  // No dimension is left, so this is a single element. `next` is shared by all levels of the
  // recursion and counts through the values, with the last dimension running fastest. The shape
  // {2, 2} with the values 1 to 4 gives `[[1, 2], [3, 4]]`. For a size of 0, no value is touched.
  if (shape.empty())
    return printElement(values[next++]);
  printer << '[';
  for (int64_t index = 0; index < shape[0]; ++index) {
    if (index != 0)
      printer << ", ";
    printElements(values, shape.drop_front(), next, printer, printElement);
  }
  printer << ']';
}

template <class T, class PrintElement>
void printElementsAs(DenseElementsAttr elements, AsmPrinter &printer, PrintElement printElement) {
  // A splat prints as one element, an empty constant as `[]`.
  constexpr int64_t noElements[] = {0};
  ArrayRef<int64_t> shape = elements.getShapedType().getShape();
  // With the empty shape, a splat prints only its first value without brackets, as in `dense<5>`.
  // An empty constant of shape {2, 0} would give `[[], []]`, and the shape {0} in its place gives
  // `[]`. `shape` only refers to `noElements`, so that array must live as long as the printing.
  if (elements.isSplat())
    shape = {};
  else if (elements.getNumElements() == 0)
    shape = noElements;
  size_t next = 0;
  printElements(elements.getValues<T>(), shape, next, printer, printElement);
}

void printDenseElements(DenseElementsAttr elements, AsmPrinter &printer) {
  Type elementType = elements.getElementType();
  printer << "dense<";
  // The order of the tests matters. Strings are recognized by the class of the constant, before
  // its element type is looked at. One-bit integers come before the other integers, because
  // `printInteger` would print a set bit as -1 and not as `true`. Elements of other types are
  // printed as attributes.
  if (isa<DenseStringElementsAttr>(elements))
    printElementsAs<StringRef>(elements, printer, [&](StringRef text) { printer.printString(text); });
  else if (isa<FloatType>(elementType))
    printElementsAs<dosk::APFloat>(elements, printer,
                                   [&](const dosk::APFloat &value) { printer.printFloat(value); });
  else if (elementType.isInteger(1))
    printElementsAs<dosk::APInt>(elements, printer,
                                 [&](const dosk::APInt &value) { printer << !value.isZero(); });
  else if (elementType.isIntOrIndex())
    printElementsAs<dosk::APInt>(
        elements, printer, [&](const dosk::APInt &value) { printInteger(value, elementType, printer); });
  else
    printElementsAs<Attribute>(elements, printer, [&](Attribute value) { printer << value; });
  printer << '>';
}

void printSymbolReference(SymbolRefAttr symbol, AsmPrinter &printer) {
  printer.printSymbolName(symbol.getRootReference().getValue());
  for (FlatSymbolRefAttr nested : symbol.getNestedReferences()) {
    // Written without spaces, because `readSymbolReference` accepts the two colons only if they
    // touch.
    printer << "::";
    printer.printSymbolName(nested.getValue());
  }
}

void printDictionary(DictionaryAttr dictionary, AsmPrinter &printer) {
  // There is no return after the braces, so this relies on `printEntries` writing nothing at all
  // for an empty list.
  if (dictionary.empty())
    printer << "{}";
  detail::printEntries(printer, "{", dictionary.getValue(), {}, "}");
}

/// Prints a location that has parameters. For any other attribute, prints nothing and returns false.
bool printLocation(Attribute attribute, AsmPrinter &printer) {
  // The result tells `printBuiltinAttribute` whether to go on with other classes. A location
  // without parameters also gets false and is printed by its short name.
  if (auto source = dyn_cast<FileLineColLoc>(attribute)) {
    printer << "source_loc<";
    printer.printString(source.getFilename().getValue());
    printer << ", " << source.getLine() << ", " << source.getColumn() << '>';
    return true;
  }
  if (auto named = dyn_cast<NameLoc>(attribute)) {
    printer << "name_loc<";
    printer.printString(named.getName().getValue());
    // The child is optional. The comma is written only with it, since the reader requires a
    // location after a comma.
    if (named.getChildLoc())
      printer << ", " << named.getChildLoc();
    printer << '>';
    return true;
  }
  if (auto fused = dyn_cast<FusedLoc>(attribute)) {
    // The brackets separate the locations from the metadata, which is also an attribute and
    // follows only if it isn't null.
    printer << "fused_loc<[" << fused.getLocations() << ']';
    if (fused.getMetadata())
      printer << ", " << fused.getMetadata();
    printer << '>';
    return true;
  }
  return false;
}

template <class... Arrays>
bool printDenseArray(Attribute attribute, AsmPrinter &printer) {
  // Prints the attribute if it is an `ArrayT`. The cast gives null for any other class, and then
  // nothing is written.
  auto printAs = [&]<class ArrayT>(ArrayT array) {
    if (!array)
      return false;
    printer << "dense_array<" << ArrayT::getElementKeyword() << ", ";
    // Writes just the list in brackets. The keyword and the angle brackets around it are added
    // here, as in `dense_array<i32, [1, 2]>`, and `readDenseArray` splits the text in the same
    // way.
    array.print(printer);
    printer << '>';
    return true;
  };
  // Tries the classes in order and stops at the first one that prints, so the attribute is written
  // at most once.
  return (printAs(dyn_cast<Arrays>(attribute)) || ...);
}

}  // namespace

// `BoolAttr` is tested before `IntegerAttr`, because `printInteger` would write a signless one-bit
// 1 as -1. The last two tests print as a side effect: the short name is written only if both
// return false.
void detail::printBuiltinAttribute(Attribute attribute, AsmPrinter &printer) {
  if (auto boolean = dyn_cast<BoolAttr>(attribute))
    printer << boolean.getValue();
  else if (auto integer = dyn_cast<IntegerAttr>(attribute))
    printInteger(integer.getValue(), integer.getType(), printer);
  else if (auto string = dyn_cast<StringAttr>(attribute))
    printer.printString(string.getValue());
  else if (auto array = dyn_cast<ArrayAttr>(attribute))
    printer << '[' << array.getValue() << ']';
  else if (auto dictionary = dyn_cast<DictionaryAttr>(attribute))
    printDictionary(dictionary, printer);
  else if (auto type = dyn_cast<TypeAttr>(attribute))
    printer << type.getValue();
  else if (auto symbol = dyn_cast<SymbolRefAttr>(attribute))
    printSymbolReference(symbol, printer);
  else if (auto number = dyn_cast<FloatAttr>(attribute))
    printer.printFloat(number.getValue());
  else if (auto elements = dyn_cast<DenseElementsAttr>(attribute))
    printDenseElements(elements, printer);
  else if (auto map = dyn_cast<AffineMapAttr>(attribute))
    printer << "affine_map<" << map.getValue() << '>';
  else if (!printLocation(attribute, printer) &&
           !printDenseArray<DenseI32ArrayAttr, DenseI64ArrayAttr, DenseBoolArrayAttr, DenseI8ArrayAttr,
                            DenseI16ArrayAttr, DenseF32ArrayAttr, DenseF64ArrayAttr>(attribute, printer))
    printer << getShortName(attribute);
}

template <class T>
void detail::DenseArrayAttrImpl<T>::print(AsmPrinter &printer) const {
  printer << '[';
  // Floats go through `printFloat`, whose digits read back as the same bits. The other elements
  // use the `<<` of the printer, which writes an `int8_t` as a number and not as a character, and
  // a bool as `true` or `false`.
  printJoined(asArrayRef(), printer, [&](T value) {
    if constexpr (std::is_floating_point_v<T>)
      printer.printFloat(dosk::APFloat(value));
    else
      printer << value;
  });
  printer << ']';
}

// The template is defined in this source file, so other code can link only with the element types
// listed here. They are the same ones for which `parse` is instantiated.
template void detail::DenseArrayAttrImpl<bool>::print(AsmPrinter &) const;
template void detail::DenseArrayAttrImpl<int8_t>::print(AsmPrinter &) const;
template void detail::DenseArrayAttrImpl<int16_t>::print(AsmPrinter &) const;
template void detail::DenseArrayAttrImpl<int32_t>::print(AsmPrinter &) const;
template void detail::DenseArrayAttrImpl<int64_t>::print(AsmPrinter &) const;
template void detail::DenseArrayAttrImpl<float>::print(AsmPrinter &) const;
template void detail::DenseArrayAttrImpl<double>::print(AsmPrinter &) const;

// Prints sizes such as `2x?x4`. Unlike `printShape`, it writes no "x" after the last size, because
// no element type follows. The empty list needs a text of its own, as it would leave no trace
// otherwise.
void printDimensionList(OpAsmPrinter &printer, Operation *, ArrayRef<int64_t> dimensions) {
  if (dimensions.empty())
    printer << "[]";
  // Empty before the first size and "x" from then on.
  const char *separator = "";
  for (int64_t size : dimensions) {
    printer << separator;
    printSize(size, printer);
    separator = "x";
  }
}

}  // namespace pyxo
