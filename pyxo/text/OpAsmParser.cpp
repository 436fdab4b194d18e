/*
 * Reads the parts that operation syntax is made of: result names, operands, arguments, regions,
 * successors, nested operations and dimension lists. The text is consumed through the shared
 * OperationReader, which also holds the result groups, the values and the blocks. A form typically
 * collects unresolved operands first, then reads types, and only then resolves the operands to
 * values, because a lookup needs the type. A ParseResult that converts to true means failure, so
 * `a || b` stops at the first error. Optional reads return an empty result without consuming
 * anything if their element doesn't follow.
 */
#include "pyxo/text/OpAsmParser.h"

#include <algorithm>

#include "pyxo/interfaces/ShapedType.h"
#include "pyxo/ir/OpHandle.h"
#include "pyxo/text/BuiltinReader.h"
#include "pyxo/text/OperationReader.h"

namespace pyxo {

using detail::TokenKind;
using dosk::ArrayRef;
using dosk::failure;
using dosk::ParseResult;
using dosk::StringRef;
using dosk::success;

OpAsmParser::OpAsmParser(detail::OperationReader &reader) : AsmParser(reader, /*isInOperation=*/true) {}

// The downcast is valid because the constructor accepts only an OperationReader and passes that
// same object to the base class.
detail::OperationReader &OpAsmParser::getReader() const {
  return static_cast<detail::OperationReader &>(reader);
}

// Results.

ParseResult OpAsmParser::countResults(uint64_t count, SourcePosition position) {
  // The approximate size of a result and its name in memory, in bytes.
  constexpr uint64_t resultSize = 64;
  // The count is capped before the multiplication, so a huge number from the text can't overflow:
  // the product stays below 2^38.
  return reader.addImpliedSize(std::min<uint64_t>(count, UINT32_MAX) * resultSize, position);
}

dosk::FailureOr<size_t> OpAsmParser::getNumResults() {
  ArrayRef<detail::OperationReader::ResultGroup> groups = getReader().resultGroups;
  if (groups.empty())
    return 0;
  // Group ends are cumulative, so the last one is the total. Groups of 2 and 1 results end at 2
  // and 3, which gives 3.
  size_t count = groups.back().getEnd();
  if (countResults(count, groups.front().position))
    return failure();
  return count;
}

StringRef OpAsmParser::getResultName(size_t index) const {
  ArrayRef<detail::OperationReader::ResultGroup> groups = getReader().resultGroups;
  // Binary search for the first group that ends after `index`. With ends 2 and 3, index 1 finds
  // the first group and index 2 the second. Index 3 is past all groups and gives an empty name.
  auto group = std::partition_point(groups.begin(), groups.end(),
                                    [&](const auto &other) { return other.getEnd() <= index; });
  return group == groups.end() ? StringRef() : group->name;
}

// Operands.

ParseResult OpAsmParser::parseOperand(UnresolvedOperand &result) { return getReader().readOperand(result); }

OptionalParseResult OpAsmParser::parseOptionalOperand(UnresolvedOperand &result) {
  // A value name can also start the result list of the next operation. That text must stay unread,
  // so it counts as no operand.
  if (!reader.isNext(TokenKind::Value) || getReader().opensResultList())
    return std::nullopt;
  return parseOperand(result);
}

ParseResult OpAsmParser::parseOperandList(dosk::SmallVectorImpl<UnresolvedOperand> &result) {
  // Only the start of the list is tested this way. After a comma, an operand is mandatory.
  if (!reader.isNext(TokenKind::Value) || getReader().opensResultList())
    return success();
  do {
    if (parseOperand(result.emplace_back()))
      return failure();
  } while (reader.consumeIf(TokenKind::Comma));
  return success();
}

ParseResult OpAsmParser::resolveOperand(const UnresolvedOperand &operand, Type type,
                                        dosk::SmallVectorImpl<Value> &values) {
  // Stops before the lookup, which needs both a name and a type.
  if (!type || operand.name.empty())
    return emitError(operand.location, "the type of value '%") << operand.name << "' is not known";
  Value value = getReader().values.use(operand, type);
  if (!value)
    return failure();
  values.push_back(value);
  return success();
}

ParseResult OpAsmParser::resolveOperands(ArrayRef<UnresolvedOperand> operands, TypeRange types,
                                         SourcePosition location, dosk::SmallVectorImpl<Value> &values) {
  // The counts are compared first, so the loop can index both lists and nothing is added to
  // `values` on a mismatch. If a later operand fails, the values before it remain in the list.
  if (operands.size() != types.size())
    return emitError(location, "number of operands and types do not match: got ")
           << operands.size() << " operands and " << types.size() << " types";
  for (size_t i = 0; i < operands.size(); ++i)
    if (resolveOperand(operands[i], types[i], values))
      return failure();
  return success();
}

ParseResult OpAsmParser::resolveOperands(ArrayRef<UnresolvedOperand> operands, Type type,
                                         dosk::SmallVectorImpl<Value> &values) {
  for (const UnresolvedOperand &operand : operands)
    if (resolveOperand(operand, type, values))
      return failure();
  return success();
}

// Regions and blocks.

ParseResult OpAsmParser::parseArgument(Argument &result, bool withType) {
  if (parseOperand(result.name))
    return failure();
  // The name points into the source text, so its end can be compared with the end of the last
  // token. For `%a` they are equal; for `%a#1` the token after the name moves the end, and the
  // argument is rejected.
  bool hasNumber = reader.getPreviousEnd() != result.name.name.end();
  if (hasNumber)
    return emitError(result.name.location, "an argument is a single value");
  return withType && (parseColon() || parseType(result.type)) ? failure() : success();
}

OptionalParseResult OpAsmParser::parseOptionalArgument(Argument &result, bool withType) {
  if (!reader.isNext(TokenKind::Value))
    return std::nullopt;
  return parseArgument(result, withType);
}

ParseResult OpAsmParser::parseArgumentList(dosk::SmallVectorImpl<Argument> &result, bool withTypes) {
  if (!reader.isNext(TokenKind::Value))
    return success();
  return parseCommaSeparatedList([&] { return parseArgument(result.emplace_back(), withTypes); });
}

ParseResult OpAsmParser::parseRegion(Region &region, ArrayRef<Argument> arguments, bool shadowing) {
  return getReader().readRegion(region, arguments, shadowing);
}

bool OpAsmParser::isLeftBraceNext() const { return reader.isNext(TokenKind::LeftBrace); }

OptionalParseResult OpAsmParser::parseOptionalRegion(std::unique_ptr<Region> &region,
                                                     ArrayRef<Argument> arguments, bool shadowing) {
  // A dictionary starts with the same brace, so the reader has to look further ahead. `region` is
  // assigned only once a region is certain.
  if (!isLeftBraceNext() || detail::beginsDictionary(reader))
    return std::nullopt;
  region = std::make_unique<Region>();
  return parseRegion(*region, arguments, shadowing);
}

ParseResult OpAsmParser::parseSuccessor(Block *&result) {
  result = getReader().readBlockName();
  return success(result != nullptr);
}

OptionalParseResult OpAsmParser::parseOptionalSuccessor(Block *&result, bool mayEnd) {
  // The lookahead for a block header matters only where the operation may end. Elsewhere a block
  // name must be a successor, even if a colon follows.
  if (!reader.isNext(TokenKind::Block) || (mayEnd && getReader().opensBlock()))
    return std::nullopt;
  return parseSuccessor(result);
}

// Operations inside the text of other operations.

Operation *OpAsmParser::parseGenericOperation(Block *block, Operation *before) {
  if (!reader.isNext(TokenKind::String)) {
    reader.emitExpected("an operation in generic form");
    return nullptr;
  }
  // The result groups in the reader belong to the outer operation. They are set aside so that the
  // inner one doesn't take them for its own, and restored before the null check so that an error
  // doesn't lose them.
  ArrayRef<detail::OperationReader::ResultGroup> outerGroups = std::exchange(getReader().resultGroups, {});
  Operation *op = getReader().readGenericOperation();
  getReader().resultGroups = outerGroups;
  if (!op)
    return nullptr;
  // From here on the operation is in the block. If its location is malformed, the function returns
  // null but the operation stays there.
  block->insert(before, op);
  return getReader().readOptionalLocation(op) ? nullptr : op;
}

ParseResult OpAsmParser::parseGenericOperationAfterName(OperationState &state,
                                                        ArrayRef<UnresolvedOperand> operands) {
  return getReader().readGenericForm(state, operands);
}

dosk::FailureOr<OperationName> OpAsmParser::parseCustomOperationName() {
  if (!reader.isNext(TokenKind::Keyword))
    return reader.emitExpected("the name of an operation");
  // The name must be looked up before the token is consumed, since `peek` then shows the next one.
  OperationName name = getReader().getCustomName(reader.peek().getText());
  reader.consume();
  return name;
}

ParseResult OpAsmParser::verifyEnd() { return getReader().verifyEndOfOperation(); }

ParseResult OpAsmParser::verifyInherentAttributes(OperationState &state) {
  // Taking the position out means that a dictionary is checked at most once; a second call
  // succeeds without work.
  std::optional<SourcePosition> start = std::exchange(uncheckedDictionary, std::nullopt);
  return start ? getReader().verifyInherentAttributes(state, *start) : success();
}

// Compares the entries from the text with what `op` now stores. A name that isn't inherent has no
// stored counterpart and passes. If an inherent entry is missing or differs, the dictionary is
// verified from its text position to report the problem there.
ParseResult OpAsmParser::verifyHeldAttributes(Operation *op, OperationState &state) {
  auto isHeld = [&](NamedAttribute entry) {
    std::optional<Attribute> held = op->getInherentAttr(entry.getName().getValue());
    return !held || *held == entry.getValue();
  };
  bool isHeldWhole =
      !uncheckedDictionary || std::all_of(state.attributes.begin(), state.attributes.end(), isHeld);
  return isHeldWhole ? success() : verifyInherentAttributes(state);
}

// The text of operations whose class defines no custom form.

ParseResult OpState::parse(OpAsmParser &parser, OperationState &state) {
  // The dialect's hook comes first, whether or not the operation is registered. The two errors
  // then distinguish an unknown name from a known operation without a custom form.
  Dialect *dialect = state.name.getDialect();
  std::optional<Dialect::ParseOpHook> parse =
      dialect ? dialect->getParseOperationHook(state.name.getStringRef()) : std::nullopt;
  if (parse)
    return (*parse)(parser, state);
  if (!state.name.isRegistered())
    return parser.emitError(parser.getNameLocation(), "unknown operation '") << state.name << "'";
  return parser.emitError(parser.getNameLocation(), "operation '")
         << state.name << "' has only the generic form: \"" << state.name << "\"(...)";
}

ParseResult OpState::genericParseProperties(OpAsmParser &parser, Attribute &result) {
  // Properties are optional: without "<", `result` keeps its value and the read succeeds.
  if (failed(parser.parseOptionalLess()))
    return success();
  return parser.parseAttribute(result) || parser.parseGreater() ? failure() : success();
}

// For example, `4x?x8` gives 4, kDynamic and 8. Since `[` must be followed directly by `]`, sizes
// can't be written inside the brackets. `result` is set only on success.
ParseResult parseDimensionList(OpAsmParser &parser, DenseI64ArrayAttr &result) {
  dosk::SmallVector<int64_t> sizes;
  if (succeeded(parser.parseOptionalLeftSquare())) {
    if (parser.parseRightSquare())
      return failure();
  } else {
    do {
      int64_t size = ShapedType::kDynamic;
      if (failed(parser.parseOptionalQuestion())) {
        SourcePosition start = parser.getCurrentLocation();
        OptionalParseResult read = parser.parseOptionalDecimalInteger(size);
        if (!read.has_value())
          return parser.emitError(start, "expected a size");
        if (*read)
          return failure();
      }
      sizes.push_back(size);
    } while (succeeded(parser.parseOptionalDimensionSeparator()));
  }
  result = DenseI64ArrayAttr::get(parser.getContext(), sizes);
  return success();
}

}  // namespace pyxo
