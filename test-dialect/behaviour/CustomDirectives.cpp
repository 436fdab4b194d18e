/*
 * Reads and writes the custom text for operands, types, regions, successors, attributes and
 * properties. A parse function and its print function must agree on the text, so change them
 * together. Parse functions fill their output parameters in the order of the text and stop at the
 * first failure, which can leave some outputs filled. Some of them compare or use what an earlier
 * directive has read, so the form must read that first.
 */
#include "test-dialect/behaviour/CustomDirectives.h"

#include "pyxo/ir/Builders.h"

using namespace pyxo;

namespace test {
using dosk::ArrayRef;
using dosk::failure;
using dosk::ParseResult;
using dosk::SmallVectorImpl;
using dosk::success;

// Operands.

ParseResult parseCustomDirectiveOperands(OpAsmParser &parser, UnresolvedOperand &operand,
                                         std::optional<UnresolvedOperand> &optionalOperand,
                                         SmallVectorImpl<UnresolvedOperand> &variadicOperands) {
  if (parser.parseOperand(operand))
    return failure();
  // The comma decides whether a second operand follows. Without it, `optionalOperand` stays as it
  // was, and that is no failure.
  if (succeeded(parser.parseOptionalComma())) {
    optionalOperand.emplace();
    if (parser.parseOperand(*optionalOperand))
      return failure();
  }
  // The arrow and both parentheses are required, and the printer writes them even for an empty
  // list, as in `%a -> ()`. A failed step converts to true, so `||` skips the steps after it.
  if (parser.parseArrow() || parser.parseLeftParenthesis() || parser.parseOperandList(variadicOperands) ||
      parser.parseRightParenthesis())
    return failure();
  return success();
}

void printCustomDirectiveOperands(OpAsmPrinter &printer, Operation *, Value operand, Value optionalOperand,
                                  OperandRange variadicOperands) {
  printer << operand;
  if (optionalOperand)
    printer << ", " << optionalOperand;
  printer << " -> (";
  printer.printOperands(variadicOperands);
  printer << ")";
}

// Types.

ParseResult parseCustomDirectiveResults(OpAsmParser &parser, Type &type, Type &optionalType,
                                        SmallVectorImpl<Type> &variadicTypes) {
  if (parser.parseColon() || parser.parseType(type))
    return failure();
  // Without a comma, `&&` skips the second read and `optionalType` keeps the caller's value. Only
  // a comma with no type after it fails.
  if (succeeded(parser.parseOptionalComma()) && parser.parseType(optionalType))
    return failure();
  if (parser.parseArrow() || parser.parseLeftParenthesis() || parser.parseTypeList(variadicTypes) ||
      parser.parseRightParenthesis())
    return failure();
  return success();
}

void printCustomDirectiveResults(OpAsmPrinter &printer, Operation *, Type type, Type optionalType,
                                 TypeRange variadicTypes) {
  printer << " : " << type;
  if (optionalType)
    printer << ", " << optionalType;
  printer << " -> (" << variadicTypes << ")";
}

// Reads the types into locals and compares them with the given ones, so the directive that read
// those must come earlier in the form.
ParseResult parseCustomDirectiveWithTypeRefs(OpAsmParser &parser, Type type, Type optionalType,
                                             const SmallVectorImpl<Type> &variadicTypes) {
  if (parser.parseKeyword("type_refs_capture"))
    return failure();
  Type repeatedType, repeatedOptionalType;
  dosk::SmallVector<Type, 4> repeatedTypes;
  if (parseCustomDirectiveResults(parser, repeatedType, repeatedOptionalType, repeatedTypes))
    return failure();
  // An optional type left out of the text stays null, so it matches only if the given one is null
  // too. Given `i32`, null and `(f32)`, the text `: i32 -> (f32)` succeeds, and `: i32, i64 ->
  // (f32)` fails.
  return success(repeatedType == type && repeatedOptionalType == optionalType &&
                 repeatedTypes == variadicTypes);
}

void printCustomDirectiveWithTypeRefs(OpAsmPrinter &printer, Operation *op, Type type, Type optionalType,
                                      TypeRange variadicTypes) {
  printer << " type_refs_capture ";
  printCustomDirectiveResults(printer, op, type, optionalType, variadicTypes);
}

ParseResult parseCustomDirectiveOperandsAndTypes(OpAsmParser &parser, UnresolvedOperand &operand,
                                                 std::optional<UnresolvedOperand> &optionalOperand,
                                                 SmallVectorImpl<UnresolvedOperand> &variadicOperands,
                                                 Type &type, Type &optionalType,
                                                 SmallVectorImpl<Type> &variadicTypes) {
  if (parseCustomDirectiveOperands(parser, operand, optionalOperand, variadicOperands))
    return failure();
  return parseCustomDirectiveResults(parser, type, optionalType, variadicTypes);
}

void printCustomDirectiveOperandsAndTypes(OpAsmPrinter &printer, Operation *op, Value operand,
                                          Value optionalOperand, OperandRange variadicOperands, Type type,
                                          Type optionalType, TypeRange variadicTypes) {
  printCustomDirectiveOperands(printer, op, operand, optionalOperand, variadicOperands);
  printCustomDirectiveResults(printer, op, type, optionalType, variadicTypes);
}

// Regions and successors.

ParseResult parseCustomDirectiveRegions(OpAsmParser &parser, Region &region,
                                        SmallVectorImpl<std::unique_ptr<Region>> &otherRegions) {
  if (parser.parseRegion(region))
    return failure();
  if (failed(parser.parseOptionalComma()))
    return success();
  // This function owns the region until it is read in full. If the read fails, the region is freed
  // here and `otherRegions` does not receive it.
  auto other = std::make_unique<Region>();
  if (parser.parseRegion(*other))
    return failure();
  otherRegions.push_back(std::move(other));
  return success();
}

void printCustomDirectiveRegions(OpAsmPrinter &printer, Operation *, Region &region,
                                 dosk::MutableArrayRef<Region> otherRegions) {
  printer.printRegion(region, /*entryArguments=*/true, /*terminators=*/true, /*emptyBlock=*/false);
  if (!otherRegions.empty())
    printer << ", ";
  for (Region &other : otherRegions)
    printer.printRegion(other, /*entryArguments=*/true, /*terminators=*/true, /*emptyBlock=*/false);
}

ParseResult parseCustomDirectiveSuccessors(OpAsmParser &parser, Block *&successor,
                                           SmallVectorImpl<Block *> &otherSuccessors) {
  if (parser.parseSuccessor(successor))
    return failure();
  if (failed(parser.parseOptionalComma()))
    return success();
  Block *second = nullptr;
  if (parser.parseSuccessor(second))
    return failure();
  // Appends the same block twice, so `^a, ^b` leaves two equal entries and `^a` alone leaves none.
  // That is why the printer needs only the first entry.
  otherSuccessors.append(2, second);
  return success();
}

void printCustomDirectiveSuccessors(OpAsmPrinter &printer, Operation *, Block *successor,
                                    SuccessorRange otherSuccessors) {
  printer << successor;
  if (!otherSuccessors.empty())
    printer << ", " << otherSuccessors.front();
}

// Attributes.

ParseResult parseCustomDirectiveAttributes(OpAsmParser &parser, IntegerAttr &attribute,
                                           IntegerAttr &optionalAttribute) {
  if (parser.parseAttribute(attribute))
    return failure();
  if (succeeded(parser.parseOptionalComma()) && parser.parseAttribute(optionalAttribute))
    return failure();
  return success();
}

void printCustomDirectiveAttributes(OpAsmPrinter &printer, Operation *, Attribute attribute,
                                    Attribute optionalAttribute) {
  printer << attribute;
  if (optionalAttribute)
    printer << ", " << optionalAttribute;
}

ParseResult parseCustomDirectiveAttrDict(OpAsmParser &parser, NamedAttrList &attributes) {
  return parser.parseOptionalAttributeDictionary(attributes);
}

void printCustomDirectiveAttrDict(OpAsmPrinter &printer, Operation *, DictionaryAttr attributes) {
  printer.printOptionalAttributeDictionary(attributes.getValue());
}

ParseResult parseCustomDirectiveSpacing(OpAsmParser &parser, StringAttr &text) {
  return parser.parseAttribute(text);
}
void printCustomDirectiveSpacing(OpAsmPrinter &printer, Operation *, Attribute text) {
  printer.printAttribute(text);
}

// Compares the number with what an earlier directive stored in `optionalOperand`, so it must run
// after that one. It does not change the operand.
ParseResult parseCustomDirectiveOptionalOperandRef(OpAsmParser &parser,
                                                   std::optional<UnresolvedOperand> &optionalOperand) {
  int64_t isPresent = 0;
  if (parser.parseInteger(isPresent))
    return failure();
  // Any number but 0 counts as present: if there is an operand, `5` passes and `0` fails.
  return success((isPresent != 0) == optionalOperand.has_value());
}

void printCustomDirectiveOptionalOperandRef(OpAsmPrinter &printer, Operation *, Value optionalOperand) {
  printer << (optionalOperand ? "1" : "0");
}

ParseResult parseCustomOptionalOperand(OpAsmParser &parser,
                                       std::optional<UnresolvedOperand> &optionalOperand) {
  if (failed(parser.parseOptionalLeftParenthesis()))
    return success();
  optionalOperand.emplace();
  if (parser.parseOperand(*optionalOperand) || parser.parseRightParenthesis())
    return failure();
  return success();
}

void printCustomOptionalOperand(OpAsmPrinter &printer, Operation *, Value optionalOperand) {
  if (optionalOperand)
    printer << "(" << optionalOperand << ") ";
}

// Regions, each with a number.

ParseResult parseSwitchCases(OpAsmParser &parser, DenseI64ArrayAttr &cases,
                             SmallVectorImpl<std::unique_ptr<Region>> &caseRegions) {
  dosk::SmallVector<int64_t> values;
  while (succeeded(parser.parseOptionalKeyword("case"))) {
    // The region goes into the list before it is read. The reference stays valid when the list
    // grows, since the list holds pointers and the region itself does not move.
    Region &region = *caseRegions.emplace_back(std::make_unique<Region>());
    int64_t value = 0;
    if (parser.parseInteger(value) || parser.parseRegion(region))
      return failure();
    // Added only after the region was read, so that numbers and regions pair up by index. `case 1
    // {...} case 5 {...}` gives the numbers 1 and 5 and two regions.
    values.push_back(value);
  }
  // With no case at all, this is an empty array and not a null attribute.
  cases = parser.getBuilder().getDenseI64ArrayAttr(values);
  return success();
}

void printSwitchCases(OpAsmPrinter &printer, Operation *, DenseI64ArrayAttr cases, RegionRange caseRegions) {
  // A null attribute counts as no cases. If the lists differ in length, the shorter one limits the
  // loop: three numbers and two regions print two cases.
  size_t count = cases ? std::min<size_t>(static_cast<size_t>(cases.size()), caseRegions.size()) : 0;
  for (size_t i = 0; i < count; ++i) {
    printer.printNewline();
    printer << "case " << cases[i] << " ";
    printer.printRegion(*caseRegions[i]);
  }
}

// Properties.

bool parseUsingPropertyInCustom(OpAsmParser &parser, dosk::SmallVector<int64_t, 6> &values) {
  // The callback runs once for each element between the brackets. Numbers read before a failure
  // stay in `values`.
  return failed(parser.parseCommaSeparatedList(ListDelimiter::Square, [&]() -> ParseResult {
    int64_t value = 0;
    if (parser.parseInteger(value))
      return failure();
    values.push_back(value);
    return success();
  }));
}

void printUsingPropertyInCustom(OpAsmPrinter &printer, Operation *, ArrayRef<int64_t> values) {
  printer << "[" << values << "]";
}

bool parseIntProperty(OpAsmParser &parser, int64_t &value) { return failed(parser.parseInteger(value)); }
void printIntProperty(OpAsmPrinter &printer, Operation *, int64_t value) { printer << value; }

namespace {

/// Addition that wraps around, since users choose the numbers.
int64_t add(int64_t left, int64_t right) {
  // Signed overflow is undefined in C++, so the sum is formed on unsigned numbers, where it wraps.
  // The largest int64_t plus 1 gives the smallest.
  return static_cast<int64_t>(static_cast<uint64_t>(left) + static_cast<uint64_t>(right));
}

}  // namespace

// Checks the text against `first`, which must have been read already. If `first` is 4, the text `7
// = 11` stores 7 in `second` and returns false, and `7 = 12` returns true.
bool parseSumProperty(OpAsmParser &parser, int64_t &second, int64_t first) {
  // Taken before the first read, so that the error points to the start of the text and not behind
  // it.
  SourcePosition start = parser.getCurrentLocation();
  int64_t sum = 0;
  if (parser.parseInteger(second) || parser.parseEqual() || parser.parseInteger(sum))
    return true;
  if (add(first, second) == sum)
    return false;
  parser.emitError(start, "Expected sum to equal first + second");
  return true;
}

// Computes the sum anew with the same `add` as the parser, so the printed text passes its check
// even if the sum overflows.
void printSumProperty(OpAsmPrinter &printer, Operation *, int64_t second, int64_t first) {
  printer << second << " = " << add(first, second);
}

// Has three outcomes: no value if the keyword is missing, success, or failure if the keyword is
// there but no fitting attribute follows.
OptionalParseResult parseOptionalCustomParser(AsmParser &parser, IntegerAttr &result) {
  if (failed(parser.parseOptionalKeyword("foo")))
    return std::nullopt;
  return parser.parseAttribute(result);
}

void printOptionalCustomParser(AsmPrinter &printer, Operation *, IntegerAttr result) {
  printer << "foo " << result;
}

// Takes the type from `type`, so that attribute must be read first and must not be null. The text
// then needs only the value.
ParseResult parseAttrElideType(AsmParser &parser, TypeAttr type, Attribute &attribute) {
  return parser.parseAttribute(attribute, type.getValue());
}

void printAttrElideType(AsmPrinter &printer, Operation *, TypeAttr, Attribute attribute) {
  printer.printAttributeWithoutType(attribute);
}

// Directives that test `ref(...)` in a form. They read and print nothing.

ParseResult parseDummyRegionRef(OpAsmParser &, Region &) { return success(); }
void printDummyRegionRef(OpAsmPrinter &, Operation *, Region &) {}
ParseResult parseDummySuccessorRef(OpAsmParser &, Block *) { return success(); }
void printDummySuccessorRef(OpAsmPrinter &, Operation *, Block *) {}

}  // namespace test
