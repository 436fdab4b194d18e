/*
 * Turns program text into operations by recursive descent. readProgram prepares a module body and
 * hands it to readOperations, which reads operation after operation; readOperation picks the
 * generic or the custom form, and both can lead back through readRegion into nested code. Each
 * region gets a RegionScope for block names and a level in `values` for value names, opened before
 * its contents and checked at its end. `currentName`, `nameLocation`, `defaultDialect` and
 * `resultGroups` describe the current place in the text, so nested reading has to put them back. A
 * ParseResult is true on failure, so a chain of || stops at the first error.
 */
#include "pyxo/text/OperationReader.h"

#include "pyxo/interfaces/OpAsmOpInterface.h"
#include "pyxo/ir/Builders.h"
#include "pyxo/ir/OpHandle.h"
#include "pyxo/ir/Traits.h"
#include "pyxo/text/BuiltinReader.h"
#include "pyxo/text/Keyword.h"

namespace pyxo::detail {

using dosk::ArrayRef;
using dosk::failure;
using dosk::ParseResult;
using dosk::SmallVector;
using dosk::StringRef;
using dosk::success;

/// The named blocks of the region that is being read. The destructor restores the reader's state for the
/// outer region.
class OperationReader::RegionScope {
public:
  // The initializers save the reader's state, so the scope must exist before its user changes
  // `defaultDialect`. The scope of the whole text counts 0 regions around it, a region of a
  // top-level operation 1, a region inside that 2.
  explicit RegionScope(OperationReader &reader)
      : regionsAround(reader.region ? reader.region->regionsAround + 1 : 0),
        reader(reader),
        outer(reader.region),
        outerName(reader.currentName),
        outerDialect(reader.defaultDialect),
        outerGroups(reader.resultGroups) {
    reader.region = this;
  }
  // A block that was used but got no header is in no region, so nothing else would delete it. A
  // defined block belongs to its region and must be left alone.
  ~RegionScope() {
    blocks.forEach([](StringRef, NamedBlock &entry) {
      if (!entry.isDefined)
        delete entry.block;
    });
    reader.region = outer;
    reader.currentName = outerName;
    reader.defaultDialect = outerDialect;
    reader.resultGroups = outerGroups;
  }

  const unsigned regionsAround;

  /// The block with this name. Creates it if it doesn't exist yet.
  Block *use(StringRef name, SourcePosition position) {
    NamedBlock &entry = blocks[name];
    // Only the first use fills the entry. Later uses return the same block and keep `firstUse`,
    // which checkBlocks needs for its message.
    if (!entry.block)
      entry = {new Block(), position, false};
    return entry.block;
  }
  /// Called for the header of a block. Returns null if the block already has a header.
  Block *define(StringRef name) {
    NamedBlock &entry = blocks[name];
    if (entry.isDefined)
      return nullptr;
    // If the name was used before its header, operations may refer to the block already, so that
    // same block is kept.
    if (!entry.block)
      entry.block = new Block();
    // From now on the destructor doesn't delete the block, so the caller has to put it into a
    // region.
    entry.isDefined = true;
    return entry.block;
  }
  /// Names the first block, which already exists.
  void nameEntry(StringRef name, Block *entry) { blocks[name] = {entry, SourcePosition(), true}; }
  ParseResult checkBlocks() {
    std::optional<std::pair<SourcePosition, StringRef>> first;
    // Compares the positions instead of stopping at the first undefined block, so that the message
    // names the earliest use in the text, whatever the order of the map.
    blocks.forEach([&](StringRef name, NamedBlock &entry) {
      if (!entry.isDefined && (!first || entry.firstUse < first->first))
        first = {entry.firstUse, name};
    });
    return first ? reader.emitError(first->first, "use of undefined block '^") << first->second << "'"
                 : ParseResult(success());
  }

private:
  // An entry is in one of three states: just added by the lookup, with a null block; used but not
  // defined, when the scope owns the block; or defined, when the region owns it.
  struct NamedBlock {
    Block *block = nullptr;
    SourcePosition firstUse;
    bool isDefined = false;
  };

  OperationReader &reader;
  NameMap<NamedBlock> blocks;
  // Null for the scope of the whole text.
  RegionScope *outer;
  OperationName outerName;
  StringRef outerDialect;
  ArrayRef<ResultGroup> outerGroups;
};

OperationReader::OperationReader(PYXOContext *context, SourceBuffer &buffer,
                                 const CompletionRequest *completion)
    : TextReader(context, buffer.getName(), buffer.getText(), &buffer, completion),
      values(*this),
      buffer(buffer),
      noAttributes(DictionaryAttr::get(context)) {}

// Files.

OwnedOperation OperationReader::readProgram() {
  moveTo(getText().data() + buffer.getStart());
  OperationState state(getLocation(SourcePosition()), OperationName("builtin.module", getContext()));
  Region &body = *state.addRegion();
  Block &block = body.emplaceBlock();
  RegionScope scope(*this);
  values.enter(/*hidesOuter=*/true);
  // Aliases come first, because readOperations treats them as errors. Block headers are not read
  // at this level, so a block that a top-level operation names as its successor stays undefined
  // and checkBlocks reports it.
  if (readAliases() || readOperations(body, &block, TokenKind::End) || scope.checkBlocks() ||
      values.leave() || hasReportedError())
    return nullptr;

  // If the text consists of one module, that module is the result.
  bool isModule = !block.empty() && &block.front() == &block.back() && block.front().getName() == state.name;
  // An empty text, two modules, or a module beside another operation all result in a new module
  // made from `state`. A single module must first be taken out of `block`, which stays behind with
  // `state`.
  Operation *op = isModule ? &block.front() : Operation::create(state);
  if (isModule)
    op->remove();
  return OwnedOperation(op);
}

// Regions and blocks.

ParseResult OperationReader::readRegion(Region &target, ArrayRef<Argument> arguments, bool shadowing) {
  RegionScope scope(*this);
  // Each nested region adds several calls to the stack, so this limit also bounds the depth of the
  // recursion.
  if (scope.regionsAround > mostLevels)
    return emitError("text is nested too deeply");
  SourcePosition open = getPosition();
  if (expect(TokenKind::LeftBrace))
    return failure();
  // `currentName` is still the operation that the region belongs to. Inside the region,
  // readCustomOperation and readGenericOperation replace it with the names of nested operations.
  bool isIsolated = currentName && currentName.getFacts().isIsolatedFromAbove;
  if (StringRef dialect = currentName ? getDefaultDialect(currentName) : StringRef(); !dialect.empty())
    defaultDialect = dialect;
  // Hides the outer values if the operation is isolated or the caller asks for it. An operation
  // without a default dialect of its own has left the surrounding one in force.
  values.enter(isIsolated || shadowing);

  // Stays null without arguments. Then readOperations creates the first block, or a block header
  // does.
  Block *entry = nullptr;
  if (!arguments.empty())
    entry = &target.emplaceBlock();
  for (const Argument &argument : arguments) {
    if (!argument.type)
      return emitError(argument.name.location, "argument '%") << argument.name.name << "' has no type";
    Value value = entry->addArgument(argument.type, getLocation(argument.name.location));
    if (values.defineArgument(argument.name, value))
      return failure();
  }
  // The arguments of the block are known already, so the header can only name the block.
  if (entry && isNext(TokenKind::Block)) {
    // The entry counts as defined, so a later header with the same name is a redefinition, and the
    // scope doesn't delete the block.
    scope.nameEntry(peek().getName(), entry);
    consume();
    if (expect(TokenKind::Colon))
      return failure();
  }
  // checkBlocks has to wait until all operations are read, because a block may be used before its
  // header.
  if (readOperations(target, entry, TokenKind::RightBrace, open) || scope.checkBlocks() || values.leave())
    return failure();
  consume();
  return success();
}

// Stops in front of the `end` token without consuming it. `block` may be null; then the first
// header or operation supplies one.
ParseResult OperationReader::readOperations(Region &target, Block *block, TokenKind end,
                                            SourcePosition open) {
  while (!isNext(end)) {
    if (isNext(TokenKind::End))
      return reportMissing(end, {}, open);
    // At the top level a block name falls through to readOperation, which reports that it expected
    // an operation.
    if (isNext(TokenKind::Block) && end != TokenKind::End) {
      block = readBlockHeader(target);
      if (!block)
        return failure();
      continue;
    }
    // Resources are only recognized outside of all regions, and nothing may follow them.
    if (end == TokenKind::End && opensResources()) {
      if (readResourceSection(*this))
        return failure();
      return isNext(end) ? success() : emitError("expected the end of the text after the resources");
    }
    // Creating the block this late leaves `{}` as a region without blocks, and a region that
    // begins with a header gets no extra block in front.
    if (!block)
      block = &target.emplaceBlock();
    if (readOperation(*block))
      return failure();
  }
  return success();
}

Block *OperationReader::readBlockHeader(Region &target) {
  StringRef name = peek().getName();
  Block *block = region->define(name);
  if (!block) {
    emitError("redefinition of block '^") << name << "'";
    return nullptr;
  }
  // Blocks are in the order of their headers, not of their first uses. The region owns the block
  // before the arguments are read, so an error there needs no cleanup here.
  target.push_back(block);
  consume();

  AsmParser parser(*this);
  auto readArgument = [&]() -> ParseResult {
    // The name and the position must be taken before `expect` moves on to the next token.
    StringRef argumentName = peek().getName();
    SourcePosition position = getPosition();
    Type type;
    if (expect(TokenKind::Value) || parser.parseColon() || parser.parseType(type))
      return failure();
    return values.define(argumentName, position, block->addArgument(type, getLocation(position)));
  };
  if (isNext(TokenKind::LeftParenthesis) &&
      parser.parseCommaSeparatedList(ListDelimiter::Parentheses, readArgument))
    return nullptr;
  return parser.parseColon() ? nullptr : block;
}

Block *OperationReader::readBlockName() {
  SourcePosition position = getPosition();
  StringRef name = peek().getName();
  if (expect(TokenKind::Block))
    return nullptr;
  return region->use(name, position);
}

// Tells a header such as `^a:` or `^a(%x: i32):` from a mere mention of a block. The look-ahead
// works on a separate lexer, so the reader doesn't move.
bool OperationReader::opensBlock() const {
  if (!isNext(TokenKind::Block))
    return false;
  Token next = lookAhead().next();
  return next.is(TokenKind::Colon) || next.is(TokenKind::LeftParenthesis);
}

// Look-ahead.

bool OperationReader::opensResources() const {
  // The brace is required so that the word alone can still be the name of an operation.
  return isNext(TokenKind::Keyword) && peek().getText() == "resources" &&
         lookAhead().next().is(TokenKind::LeftBrace);
}

// The next token must be a keyword. Looking up the operation can add to `knownNames`, which is why
// this method is not const.
bool OperationReader::opensNextPart() {
  StringRef word = peek().getText();
  return isLocationWord(word) || opensResources() || beginsOperation(getCustomName(word));
}

// Only asked about a token in the same line as the operation. An attribute name is accepted
// because it can be a location; strings, values and blocks need a look at what comes after them.
bool OperationReader::canFollowOperation() {
  switch (peek().kind) {
  case TokenKind::End:
  case TokenKind::RightBrace:
  case TokenKind::AttributeName:
    return true;
  case TokenKind::Keyword:
    return opensNextPart();
  case TokenKind::String:
    return lookAhead().next().is(TokenKind::LeftParenthesis);
  case TokenKind::Value:
    return opensResultList();
  case TokenKind::Block:
    return opensBlock();
  default:
    return false;
  }
}

bool OperationReader::opensAlias() const {
  return (isNext(TokenKind::AttributeName) || isNext(TokenKind::TypeName)) &&
         lookAhead().next().is(TokenKind::Equal);
}

// A string that isn't closed or a missing type explains the leftover text better than the general
// message, so these are tried first.
ParseResult OperationReader::reportUnreadText() {
  if (isNext(TokenKind::OpenString))
    return reportMissing(TokenKind::String);
  return isTypeMissing() ? reportMissingType() : emitError("expected the end of the operation");
}

bool OperationReader::opensRegion() const {
  if (beginsRegion(*this))
    return true;
  // An operation that can't have regions must be followed by a dictionary here.
  if (currentName && currentName.hasTrait(TypeID::get<OpTrait::ZeroRegions>()))
    return false;
  // Decides about `{name}`. If `test.done` is an operation, `{test.done}` at the end of an
  // operation is a region, but `{test.done} : i32` is a dictionary because of the colon. `{done}`
  // has no dot and is not taken for a region here.
  Lexer rest = lookAhead();
  Token first = rest.next();
  if (!first.is(TokenKind::Keyword) || !first.getText().contains('.') ||
      !rest.next().is(TokenKind::RightBrace))
    return false;
  // If the operation continues after the brace, this is a dictionary.
  Token next = rest.next();
  return !next.is(TokenKind::LeftBrace) && !next.is(TokenKind::Colon) &&
         beginsOperation(OperationName(first.getText(), getContext()));
}

// Operations.

ParseResult OperationReader::readOperation(Block &block) {
  SmallVector<ResultGroup, 2> groups;
  if (isNext(TokenKind::Value) && readResultGroups(groups))
    return failure();
  // `resultGroups` only points into the local `groups`. Operations in nested regions overwrite it,
  // and the RegionScope of their region sets it back. It is cleared after the operation, before
  // `groups` goes away.
  resultGroups = groups;
  Operation *op = isNext(TokenKind::String) ? readGenericOperation() : readCustomOperation();
  resultGroups = {};
  if (!op)
    return failure();
  // The block owns the operation from here on, so a bad location or result name needs no cleanup.
  block.push_back(op);

  if (readOptionalLocation(op))
    return failure();
  return groups.empty() ? success() : nameResults(op, groups);
}

ParseResult OperationReader::readOptionalLocation(Operation *op) {
  // A misplaced alias definition also begins with an attribute name. It is left unread, so that
  // the next readOperation can report it as an alias instead of a bad location.
  if ((!isNext(TokenKind::AttributeName) && !isNext(TokenKind::Keyword)) || opensAlias())
    return success();
  std::optional<Location> location;
  if (AsmParser(*this).parseOptionalLocationSpecifier(location))
    return failure();
  if (location)
    op->setLoc(*location);
  return success();
}

// For `%a:2, %b =` the first group gets `first` 0 and `count` 2, so it ends at 2. The second one
// gets `first` 2 and `count` 1, and the operation must have 3 results.
ParseResult OperationReader::readResultGroups(dosk::SmallVectorImpl<ResultGroup> &groups) {
  do {
    // Must be read before `emplace_back`, which makes the new group the last one.
    size_t first = groups.empty() ? 0 : groups.back().getEnd();
    ResultGroup &group = groups.emplace_back();
    group.name = peek().getName();
    group.position = getPosition();
    group.first = first;
    if (expect(TokenKind::Value))
      return failure();
    if (consumeIf(TokenKind::Colon)) {
      SourcePosition start = getPosition();
      if (AsmParser(*this).parseInteger(group.count))
        return failure();
      // Some operations create as many results as the text names, so the length of the text limits this
      // number. But even in a short text, `alwaysPossible` results are allowed.
      constexpr size_t alwaysPossible = 1 << 16;
      // A group of zero results could begin behind the last result, where nameResults would ask
      // for a result that doesn't exist.
      if (group.count == 0 || group.count > std::max(getText().size(), alwaysPossible))
        return emitError(start, "impossible number of results");
    }
  } while (consumeIf(TokenKind::Comma));
  return expect(TokenKind::Equal);
}

// Follows the same grammar as readResultGroups without moving the reader, so the two must change
// together. `%a:2, %b =` is a result list; `%a : i32` is not, because no integer follows the
// colon.
bool OperationReader::opensResultList() const {
  if (!isNext(TokenKind::Value))
    return false;
  Lexer rest = lookAhead();
  while (true) {
    Token next = rest.next();
    if (next.is(TokenKind::Colon)) {
      if (!rest.next().is(TokenKind::Integer))
        return false;
      next = rest.next();
    }
    if (!next.is(TokenKind::Comma))
      return next.is(TokenKind::Equal);
    if (!rest.next().is(TokenKind::Value))
      return false;
  }
}

// Needs at least one group. With equal counts, and no group of zero results, each `first` is the
// index of an existing result.
ParseResult OperationReader::nameResults(Operation *op, ArrayRef<ResultGroup> groups) {
  size_t count = groups.back().getEnd();
  if (count != op->getNumResults()) {
    // Unread text in the same line may be the reason for the wrong count, so it is reported
    // instead.
    if (verifyEndOfOperation())
      return failure();
    return emitError(groups.front().position, "operation has ")
           << op->getNumResults() << (op->getNumResults() == 1 ? " result" : " results") << ", but " << count
           << (count == 1 ? " is named" : " are named");
  }
  for (const ResultGroup &group : groups)
    if (values.define(group.name, group.position, op->getResult(static_cast<unsigned>(group.first)),
                      group.count))
      return failure();
  return success();
}

Operation *OperationReader::readCustomOperation() {
  if (!isNext(TokenKind::Keyword)) {
    (void)(isNext(TokenKind::OpenString) ? reportMissing(TokenKind::String)
           : opensAlias()                ? emitError("aliases must be defined before the first operation")
                                         : emitError("expected an operation"));
    return nullptr;
  }
  SourcePosition start = getPosition();
  OperationName name = getCustomName(peek().getText());
  consume();

  // The parse function can read regions, and readRegion takes the isolation and the default
  // dialect from `currentName`. Both fields are set back below, after success and failure alike.
  OperationName outerName = std::exchange(currentName, name);
  SourcePosition outerLocation = std::exchange(nameLocation, start);
  ErrorCounter errors;
  OperationState state(buffer.at(start.getOffset()), name);
  OpAsmParser parser(*this);
  ParseResult result = name.getImpl()->getParseAssemblyFn()(parser, state);
  // The operation has an owner until it is returned, so it is destroyed if the check of its
  // attributes fails.
  OwnedOperation op(result ? nullptr : Operation::create(state));
  if (op && parser.verifyHeldAttributes(op.get(), state))
    op = nullptr;
  currentName = outerName;
  nameLocation = outerLocation;
  if (op)
    return op.release();
  // A parse function may fail without a message. The counter began before the call, so this adds
  // one only if nothing was reported.
  if (errors.getCount() == 0)
    emitError(start, "invalid custom form of operation '") << name << "'";
  return nullptr;
}

// The generic form.

Operation *OperationReader::readGenericOperation() {
  SourcePosition start = getPosition();
  // A quoted name is taken as it is, without the default dialect.
  OperationName name = findName(peek().getStringLiteral(), {});
  if (!name)
    return nullptr;
  consume();
  SmallVector<Operand, 4> operands;
  if (readOperandsInParentheses(operands))
    return nullptr;
  Location location = buffer.at(start.getOffset());
  // The most common operations only have operands and types.
  if (isNext(TokenKind::Colon)) {
    // A colon right after the operands means that there are no successors, properties, regions or
    // attributes. So this needs neither an OperationState nor a change of `currentName`.
    SmallVector<Value, 4> operandValues;
    FunctionType type = readTypes(operands, operandValues);
    return type ? Operation::create(location, name, type.getResults(), operandValues, noAttributes) : nullptr;
  }

  // Regions need the name, and errors about properties need the location.
  OperationName outerName = std::exchange(currentName, name);
  SourcePosition outerLocation = std::exchange(nameLocation, start);
  OperationState state(location, name);
  ParseResult result = readGenericForm(state, operands);
  currentName = outerName;
  nameLocation = outerLocation;
  return result ? nullptr : Operation::create(state);
}

ParseResult OperationReader::readOperand(Operand &operand) {
  if (!isNext(TokenKind::Value))
    return reportMissing(TokenKind::Value);
  operand.name = peek().getName();
  // `%a` means the same as `%a#0`.
  operand.number = 0;
  operand.location = getPosition();
  consume();
  if (!isNext(TokenKind::ResultNumber))
    return success();
  uint64_t number = 0;
  // The check after each digit keeps `number` below 2^32 before the next step, so the
  // multiplication can't overflow 64 bits. 4294967295 passes; 4294967296 fails at its last digit.
  for (char digit : peek().getName()) {
    number = number * 10 + static_cast<uint64_t>(digit - '0');
    if (number > UINT32_MAX)
      return emitError("integer value too large");
  }
  operand.number = static_cast<uint32_t>(number);
  consume();
  return success();
}

ParseResult OperationReader::readOperandsInParentheses(dosk::SmallVectorImpl<Operand> &operands) {
  SourcePosition open = getPosition();
  if (expect(TokenKind::LeftParenthesis))
    return failure();
  if (consumeIf(TokenKind::RightParenthesis))
    return success();
  do {
    if (readOperand(operands.emplace_back()))
      return failure();
  } while (consumeIf(TokenKind::Comma));
  return consumeIf(TokenKind::RightParenthesis) ? success()
                                                : reportMissing(TokenKind::RightParenthesis, "',' or ", open);
}

// The parts are optional up to the type, but their order is fixed: successors, properties,
// regions, attributes, function type.
ParseResult OperationReader::readGenericForm(OperationState &state, ArrayRef<Operand> operands) {
  OpAsmParser parser(*this);
  if (isNext(TokenKind::LeftSquare) && parser.parseCommaSeparatedList(ListDelimiter::Square, [&] {
        return parser.parseSuccessor(state.successors.emplace_back());
      }))
    return failure();
  if (isNext(TokenKind::Less) && readGenericProperties(state))
    return failure();
  // Regions begin with "({". Any other parenthesis begins the function type, whose colon is missing.
  if (isNext(TokenKind::LeftParenthesis) && lookAhead().next().is(TokenKind::LeftBrace) &&
      parser.parseCommaSeparatedList(ListDelimiter::Parentheses,
                                     [&] { return readRegion(*state.addRegion(), {}, /*shadowing=*/false); }))
    return failure();
  if (isNext(TokenKind::LeftBrace)) {
    SourcePosition start = getPosition();
    if (readDictionary(*this, state.attributes) || verifyInherentAttributes(state, start))
      return failure();
  }
  // Operands can only be resolved now, because their types come last. The regions have been left
  // by then, so the names are looked up around the operation, not inside it.
  FunctionType type = readTypes(operands, state.operands);
  if (!type)
    return failure();
  state.types.append(type.getResults());
  return success();
}

FunctionType OperationReader::readTypes(ArrayRef<Operand> operands,
                                        dosk::SmallVectorImpl<Value> &operandValues) {
  SourcePosition start = getPosition();
  if (expect(TokenKind::Colon))
    return FunctionType();
  SourcePosition typeStart = getPosition();
  // `readOnce` remembers types that were read before, and recognizes them by the text up to the end of the
  // line, where most types end. 48 bytes are enough, because long types usually differ there.
  FunctionType type = readOnce<FunctionType>('\n', 48, [&] {
    Type read;
    // Reports only a type that was read but is of another kind. If parseType fails, this adds no
    // second message.
    if (!OpAsmParser(*this).parseType(read) && !isa<FunctionType>(read))
      emitError(typeStart, "expected a function type");
    return dyn_cast<FunctionType>(read);
  });
  if (!type)
    return FunctionType();
  ArrayRef<Type> inputs = type.getInputs();
  // The loop below uses one index for both lists, so their sizes must agree first. `(%1, %2) :
  // (i32) -> i32` fails with 2 operands and 1 types.
  if (operands.size() != inputs.size()) {
    emitError(start, "number of operands and types do not match: got ")
        << operands.size() << " operands and " << inputs.size() << " types";
    return FunctionType();
  }
  for (size_t i = 0; i < operands.size(); ++i) {
    Value value = values.use(operands[i], inputs[i]);
    if (!value)
      return FunctionType();
    operandValues.push_back(value);
  }
  return type;
}

ParseResult OperationReader::readGenericProperties(OperationState &state) {
  OpAsmParser parser(*this);
  Attribute properties;
  if (OpState::genericParseProperties(parser, properties))
    return failure();
  // Counts from here, after parsing. If setting the properties fails without using `openError`,
  // the last line reports the failure itself.
  ErrorCounter errors;
  auto openError = [&] {
    return emitError(nameLocation, "invalid properties ") << properties << " for op " << state.name << ": ";
  };
  if (succeeded(state.setPropertiesFromAttribute(properties, openError)))
    return success();
  return errors.getCount() == 0 ? openError() : ParseResult(failure());
}

ParseResult OperationReader::verifyInherentAttributes(OperationState &state, SourcePosition start) {
  ErrorCounter errors;
  auto openError = [&] { return emitError(start, "'") << state.name << "' op "; };
  // Uses the same fallback as readGenericProperties: a failure without a message gets a general
  // one.
  if (succeeded(state.name.getImpl()->verifyInherentAttrs(state.name, state.attributes, openError)))
    return success();
  return errors.getCount() == 0 ? openError() << "has an invalid attribute" : ParseResult(failure());
}

// Names of operations.

bool beginsOperation(OperationName name) {
  // A name that isn't registered can still be read if its dialect has a hook for it. The dialect
  // may be null.
  Dialect *dialect = name.getDialect();
  return name.isRegistered() || (dialect && dialect->getParseOperationHook(name.getStringRef()));
}

OperationName OperationReader::findName(StringRef text, StringRef dialect) {
  // The key is the text alone, so an entry holds only the latest dialect. If `yield` was found
  // with dialect `a` and is now read with `b`, the entry is replaced. A null name is resolved
  // again, which repeats its error.
  KnownName &known = knownNames[text];
  if (!known.name || known.dialect != dialect)
    known = {dialect, resolveName(text, dialect)};
  return known.name;
}

OperationName OperationReader::resolveName(StringRef text, StringRef dialect) {
  std::string name;
  if (decodeLiteral(*this, text, "string", name))
    return {};
  if (name.empty()) {
    emitError("expected the name of an operation");
    return {};
  }
  // `yield` with the dialect `a` becomes `a.yield`; without a dialect it stays `yield`.
  std::string full = dialect.empty() ? name : dialect.str() + '.' + name;
  return OperationName(full, getContext());
}

OperationName OperationReader::getCustomName(StringRef name) {
  // A name with a dot begins with its dialect.
  return findName(name, name.contains('.') ? StringRef() : defaultDialect);
}

StringRef OperationReader::getDefaultDialect(OperationName name) {
  // A registered operation without the interface has no default dialect, so no operation needs to
  // be created to ask.
  if (name.isRegistered() && !name.hasInterface<OpAsmOpInterface>())
    return {};
  auto [known, isNew] = defaultDialects.try_emplace(name);
  if (isNew) {
    // Only an operation can tell its default dialect, but the operation in the text is not complete yet. So
    // this creates an empty operation with the same name.
    OperationState state(getLocation(nameLocation), name);
    // Exists only for the question below and is destroyed at the end of this block. The answer is
    // kept as a string of the map, empty answers too, so each name is asked once.
    OwnedOperation stand(Operation::create(state));
    if (OpAsmOpInterface hooks = dyn_cast<OpAsmOpInterface>(stand.get()))
      known->second = hooks.getDefaultDialect();
  }
  // The result refers to the string in the map. An unordered_map doesn't move its elements when it
  // grows, so `defaultDialect` and the entries of `knownNames` can keep it.
  return known->second;
}

}  // namespace pyxo::detail
