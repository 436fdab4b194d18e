/*
 * Collects what the text of an operation contains, group by group, and turns it into an
 * `OperationState`. The parse methods only record operands, types, regions and successors in lists
 * indexed by group, because types may come later in the text than the operands they belong to. The
 * derive methods then fill in types that follow from others, without replacing types already
 * known. `finish` comes last: it stores group lengths, settles result types, resolves operands
 * against their types and moves the regions into the state. If the operation infers its result
 * types, that happens at the very end, when everything it depends on is in place.
 */
#include "pyxo/classes/FormParser.h"

#include "pyxo/classes/OperationClass.h"
#include "pyxo/ir/Block.h"
#include "pyxo/ir/Region.h"

namespace pyxo {

using dosk::failure;
using dosk::ParseResult;
using dosk::StringRef;
using dosk::success;

// These are the kinds of groups that can hold more than one value. An optional group isn't among
// them, although its length varies too.
static bool isVariadic(const ValueGroup &group) {
  return group.kind == GroupKind::Variadic || group.kind == GroupKind::VariadicOfVariadic;
}

FormParser::FormParser(OpAsmParser &parser, OperationState &state, const OperationDescription &description)
    : parser(parser), state(state), description(description) {
  // Each list gets one entry per group of the description, present in the text or not, so the
  // parse methods can index by group without checks and `finish` can walk all groups.
  operands.resize(description.operands.size());
  results.resize(description.results.size());
  regions.resize(description.regions.size());
  successors.resize(description.successorGroups);
}

// Defined here, so that it isn't compiled into every `parse` function.
FormParser::~FormParser() = default;

// Operands.

ParseResult FormParser::parseOperands(unsigned group) {
  // The position is kept for `resolveGroup`, which may report a mismatch between operands and
  // types long after this text has been read.
  OperandGroup &read = operands[group];
  read.location = parser.getCurrentLocation();
  if (isSingle(group))
    return parser.parseOperand(read.operands.emplace_back());
  return acceptAbsent(parseOptionalOperands(group));
}

OptionalParseResult FormParser::parseOptionalOperands(unsigned group) {
  OperandGroup &read = operands[group];
  read.location = parser.getCurrentLocation();
  if (description.operands[group].kind == GroupKind::Variadic) {
    if (parser.parseOperandList(read.operands))
      return failure();
    // An empty list is reported as absent, so that a caller can tell it from a list that was read.
    return read.operands.empty() ? OptionalParseResult() : success();
  }
  // Parsed into a local variable, so that the group stays empty, and its length 0, if no operand
  // follows.
  UnresolvedOperand operand;
  OptionalParseResult result = parser.parseOptionalOperand(operand);
  if (result.has_value() && succeeded(*result))
    read.operands.push_back(operand);
  return result;
}

// Reads the operands of all groups as one list. Which operand belongs to which group stays open
// here; `resolveAllOperands` matches the whole list with the types.
ParseResult FormParser::parseAllOperands() {
  allOperands.location = parser.getCurrentLocation();
  areOperandsTogether = true;
  return parser.parseOperandList(allOperands.operands);
}

// Reads parenthesized lists into one flat list and returns their lengths separately. The text
// "(%a, %b), (), (%c)" adds three operands and gives the sizes 2, 0, 1.
ParseResult FormParser::parseOperandGroups(unsigned group, DenseI32ArrayAttr &sizes) {
  OperandGroup &read = operands[group];
  read.location = parser.getCurrentLocation();
  dosk::SmallVector<int32_t> lengths;
  while (succeeded(parser.parseOptionalLeftParenthesis())) {
    size_t before = read.operands.size();
    if (parser.parseOperandList(read.operands) || parser.parseRightParenthesis())
      return failure();
    // The operands of all the lists share one vector, so the length of this list is the growth
    // since `before`.
    lengths.push_back(static_cast<int32_t>(read.operands.size() - before));
    // As with the other parse calls here, the result converts to true on failure: without a comma,
    // the loop ends.
    if (parser.parseOptionalComma())
      break;
  }
  sizes = parser.getBuilder().getDenseI32ArrayAttr(lengths);
  return success();
}

// Types.

ParseResult FormParser::parseTypes(TypeList &list, bool isSingle) {
  // Set even if the list turns out empty: the text has spoken about these types, so `deriveType`
  // must not replace them.
  list.isKnown = true;
  return isSingle ? parser.parseType(list.types.emplace_back()) : parser.parseTypeList(list.types);
}

OptionalParseResult FormParser::parseOptionalTypes(TypeList &list, const ValueGroup &group) {
  Type type;
  OptionalParseResult result = parser.parseOptionalType(type);
  // Set before the result is examined, so absent types count as a known, empty list and aren't
  // derived afterwards.
  list.isKnown = true;
  if (!result.has_value() || failed(*result))
    return result;
  list.types.push_back(type);
  // Only variadic groups go on after a comma. For an optional group, the comma stays unread and
  // belongs to whatever follows in the form.
  while (isVariadic(group) && succeeded(parser.parseOptionalComma()))
    if (parser.parseType(list.types.emplace_back()))
      return failure();
  return success();
}

// Reads the types that go with `parseOperandGroups`, as parenthesized lists put into one flat
// list. The lengths aren't recorded here, since the operands already provide them.
ParseResult FormParser::parseOperandGroupTypes(unsigned group) {
  TypeList &list = operands[group].types;
  list.isKnown = true;
  while (succeeded(parser.parseOptionalLeftParenthesis())) {
    if (parser.parseTypeList(list.types) || parser.parseRightParenthesis())
      return failure();
    if (parser.parseOptionalComma())
      break;
  }
  return success();
}

ParseResult FormParser::parseAllOperandTypes() { return parseTypes(allOperands.types, false); }
ParseResult FormParser::parseAllResultTypes() { return parseTypes(allResults, false); }

// One function type supplies two lists: `(i32, f32) -> i64` adds i32 and f32 to `inputs` and i64
// to `outputs`.
ParseResult FormParser::parseFunctionType(TypeList &inputs, TypeList &outputs) {
  FunctionType type;
  if (parser.parseType(type))
    return failure();
  inputs.isKnown = outputs.isKnown = true;
  inputs.types.append(type.getInputs());
  outputs.types.append(type.getResults());
  return success();
}

// Only the first type of the source is used. An empty source gives a null type, which leaves the
// target known but without a type.
void FormParser::deriveType(TypeList &target, const TypeList &source) {
  deriveType(target, source.types.empty() ? Type() : source.types.front());
}

void FormParser::deriveType(TypeList &target, Type type) {
  if (target.isKnown)
    return;
  target.isKnown = true;
  // A shared list holds at most one type, which stands for every value of the group, however many
  // there are.
  target.isShared = true;
  // With a null type, the list stays empty. `resolveGroup` reports this only if the group has
  // operands, so an empty variadic group is still accepted.
  if (type)
    target.types.push_back(type);
}

// Computes the target's types one by one from those of the source. Source types (A, B) give
// (compute(A), compute(B)), and a shared source gives a shared target.
ParseResult FormParser::deriveType(TypeList &target, const TypeList &source, const ValueGroup &sourceGroup,
                                   Type (*compute)(Type)) {
  const TypeConstraint *constraint = sourceGroup.type;
  // Checks the source before calling `compute`, so that `compute` sees only types that the
  // constraint accepts. The check also runs if the target is already known.
  for (Type type : source.types)
    if (constraint && constraint->accepts && !constraint->accepts(type))
      return parser.emitError(parser.getNameLocation())
             << "'" << sourceGroup.name << "' must be " << (isVariadic(sourceGroup) ? "variadic of " : "")
             << constraint->summary << ", but got " << type;
  if (target.isKnown)
    return success();
  target.isKnown = true;
  // A single source has just one type, which then has to serve all values of the target, so the
  // result counts as shared.
  target.isShared = source.isShared || sourceGroup.isSingle();
  for (Type type : source.types)
    target.types.push_back(compute(type));
  return success();
}

// Regions and successors.

ParseResult FormParser::parseRegion(unsigned group) {
  // The region is owned by the list until `addRegions` moves it into the state.
  regions[group].push_back(std::make_unique<Region>());
  return parser.parseRegion(*regions[group].back());
}

ParseResult FormParser::parseRegions(unsigned group) { return acceptAbsent(parseOptionalRegions(group)); }

ParseResult FormParser::parseAllRegions() { return acceptAbsent(parseOptionalAllRegions()); }
OptionalParseResult FormParser::parseOptionalAllRegions() {
  // All regions are collected in group 0, whatever group they belong to. The flag keeps
  // `addRegions` from adding empty regions for the other groups.
  areRegionsTogether = true;
  return parseOptionalRegions(0);
}

// Stores the region only if one was read, so an empty group still means that the text has none.
OptionalParseResult FormParser::parseOptionalRegion(unsigned group) {
  std::unique_ptr<Region> region;
  OptionalParseResult result = parser.parseOptionalRegion(region);
  if (result.has_value() && succeeded(*result))
    regions[group].push_back(std::move(region));
  return result;
}

OptionalParseResult FormParser::parseOptionalRegions(unsigned group) {
  std::unique_ptr<Region> first;
  OptionalParseResult result = parser.parseOptionalRegion(first);
  if (!result.has_value() || failed(*result))
    return result;
  regions[group].push_back(std::move(first));
  // After a comma, a region is required, so a failure here is an error and not the end of the
  // list.
  while (succeeded(parser.parseOptionalComma()))
    if (parseRegion(group))
      return failure();
  return success();
}

// Gives each region read so far at least one block. It has to run before `addRegions`, which moves
// the regions out and leaves null pointers in the lists.
void FormParser::ensureBlocks(unsigned group) {
  for (std::unique_ptr<Region> &region : regions[group])
    if (region->empty())
      region->emplaceBlock();
}

// Leaves the choice of terminator to the function passed in. New operations get the location of
// the operation being parsed, so `state.location` must be set by then.
void FormParser::ensureTerminators(unsigned group,
                                   void (*ensureTerminator)(Region &, OpBuilder &, Location)) {
  OpBuilder builder(parser.getContext());
  for (std::unique_ptr<Region> &region : regions[group])
    ensureTerminator(*region, builder, state.location);
}

ParseResult FormParser::parseSuccessor(unsigned group) { return parser.parseSuccessor(successor(group)); }

ParseResult FormParser::parseSuccessors(unsigned group, bool mayEnd) {
  return acceptAbsent(parseOptionalSuccessors(group, mayEnd));
}

// `mayEnd` applies to the first successor only. Once a comma has been read, another successor must
// follow.
OptionalParseResult FormParser::parseOptionalSuccessors(unsigned group, bool mayEnd) {
  Block *block = nullptr;
  OptionalParseResult result = parser.parseOptionalSuccessor(block, mayEnd);
  if (!result.has_value() || failed(*result))
    return result;
  successors[group].push_back(block);
  while (succeeded(parser.parseOptionalComma()))
    if (parser.parseSuccessor(successors[group].emplace_back()))
      return failure();
  return success();
}

// Attributes.

ParseResult FormParser::parseAttributeDictionary(bool withKeyword) {
  // Kept for `checkLengths`, which may reject an entry of the dictionary after the whole form has
  // been read.
  dictionaryLocation = parser.getCurrentLocation();
  if (withKeyword ? parser.parseOptionalAttributeDictionaryWithKeyword(state.attributes)
                  : parser.parseOptionalAttributeDictionary(state.attributes))
    return failure();
  return parser.verifyInherentAttributes(state);
}

// Reads the properties as one dictionary and sets them from it. A missing dictionary is treated as
// an empty one, so the setter still runs and can report a property that it requires.
ParseResult parsePropertyDictionary(OpAsmParser &parser, OperationState &state,
                                    const OperationDescription &description) {
  Attribute dictionary;
  if (OpState::genericParseProperties(parser, dictionary))
    return failure();
  if (!dictionary)
    dictionary = DictionaryAttr::get(parser.getContext(), {});
  // Captures by reference, so that the message shows the dictionary actually used, including the
  // empty replacement.
  auto emitError = [&] {
    return pyxo::emitError(state.location)
           << "invalid properties " << dictionary << " for op " << state.name.getStringRef() << ": ";
  };
  // An operation without a property table passes null for its properties.
  void *properties = description.properties ? description.properties->lifetime->getOrAdd(state) : nullptr;
  return setPropertiesFromParsedAttr(description.properties, properties, dictionary, emitError);
}

// Accepts a case as a bare keyword or as a string. `value` is written only if a case was found;
// when the attribute is missing or invalid, it stays as it was.
OptionalParseResult FormParser::parseOptionalCase(const EnumerationDescription &enumeration, StringRef name,
                                                  uint64_t &value) {
  SourcePosition start = parser.getCurrentLocation();
  dosk::FailureOr<std::optional<uint64_t>> found = detail::parseOptionalKeywords(enumeration, parser);
  if (failed(found))
    return failure();
  // No bare keyword followed. A string can also name cases whose names are no keywords, or several
  // cases of a bit set at once.
  if (!*found) {
    StringAttr text;
    OptionalParseResult result = parser.parseOptionalAttribute(text, parser.getBuilder().getNoneType());
    if (!result.has_value() || failed(*result))
      return result;
    // An empty string counts as a missing attribute.
    if (text.getValue().empty())
      return std::nullopt;
    found = detail::symbolize(enumeration, text.getValue());
    if (!*found)
      return parser.emitError(start) << "invalid " << name << " attribute specification: \""
                                     << text.getValue() << '"';
  }
  value = **found;
  return success();
}

ParseResult FormParser::parseOperationName(StringAttr &name) {
  dosk::FailureOr<OperationName> read = parser.parseCustomOperationName();
  if (failed(read))
    return failure();
  name = parser.getBuilder().getStringAttr(read->getStringRef());
  return success();
}

ParseResult FormParser::parseLocation(Attribute &location) {
  // Taken before the optional specifier, so that without one the location is the place in the text
  // where it could have stood.
  SourcePosition start = parser.getCurrentLocation();
  std::optional<Location> written;
  if (parser.parseOptionalLocationSpecifier(written))
    return failure();
  location = written ? written->getAttribute() : parser.getLocation(start).getAttribute();
  return success();
}

ParseResult FormParser::reportInvalidProperty(SourcePosition start, StringRef name, StringRef summary) {
  // If the property's class parses the text itself, `summary` is empty, and the class has already reported
  // the error.
  if (summary.empty())
    return failure();
  return parser.emitError(start) << "invalid value for property " << name << ", expected " << summary;
}

// Arguments for the functions of custom directives.

FormParser::OperandSlot::OperandSlot(dosk::SmallVectorImpl<UnresolvedOperand> &operands, GroupKind kind)
    : operands(operands), kind(kind) {
  if (!operands.empty())
    optional = operands.front();
  else if (kind == GroupKind::Single)
    optional.emplace();
}
// Writes the operand back when the slot goes out of scope, so the slot must be gone before the
// group is used. Variadic groups need no copy, because their list is accessed directly.
FormParser::OperandSlot::~OperandSlot() {
  if (kind != GroupKind::Single && kind != GroupKind::Optional)
    return;
  operands.clear();
  if (optional)
    operands.push_back(*optional);
}

FormParser::TypeSlot::TypeSlot(TypeList &list, bool isVariadic)
    : list(list), isVariadic(isVariadic), type(list.types.empty() ? Type() : list.types.front()) {}
// Replaces the list with the one type the function left behind, or empties it if that type is
// null. Variadic lists are kept as they are.
FormParser::TypeSlot::~TypeSlot() {
  if (!isVariadic) {
    list.types.clear();
    if (type)
      list.types.push_back(type);
  }
  // If the function has read no type, the definition of the operation may still determine the types. So they
  // don't count as known yet.
  list.isKnown |= !list.types.empty();
}

FormParser::OperandSlot FormParser::operandSlot(unsigned group) {
  // The directive's function reads the operands itself, so their position has to be noted before
  // it runs.
  operands[group].location = parser.getCurrentLocation();
  return OperandSlot(operands[group].operands, description.operands[group].kind);
}
FormParser::TypeSlot FormParser::operandTypeSlot(unsigned group) {
  return TypeSlot(operands[group].types, isVariadic(description.operands[group]));
}
FormParser::TypeSlot FormParser::resultTypeSlot(unsigned group) {
  return TypeSlot(results[group], isVariadic(description.results[group]));
}

// Creates the region on first use, and later calls return the same one. This lets a directive's
// function fill in a region that no parse method has created.
Region &FormParser::region(unsigned group) {
  if (regions[group].empty())
    regions[group].push_back(std::make_unique<Region>());
  return *regions[group].front();
}
// Returns a reference into the list, so that the caller can set the successor in place. It starts
// as null.
Block *&FormParser::successor(unsigned group) {
  if (successors[group].empty())
    successors[group].push_back(nullptr);
  return successors[group].front();
}

// The end of a form: lengths of groups, types, and operands.

void FormParser::storeSegmentSizes() {
  const PropertyTable *table = description.properties;
  if (!table || (!table->operandSizes.count && !table->resultSizes.count))
    return;
  void *properties = table->lifetime->getOrAdd(state);
  if (table->operandSizes.count)
    for (unsigned i = 0; i < operands.size(); ++i)
      table->operandSizes.get(properties)[i] =
          isSingle(i) ? 1 : static_cast<int32_t>(operands[i].operands.size());
  // A single result counts as 1 whatever its list holds: its type may still be missing here, since
  // `addResultTypes` runs later.
  if (table->resultSizes.count)
    for (unsigned i = 0; i < results.size(); ++i)
      table->resultSizes.get(properties)[i] =
          isSingleResult(i) ? 1 : static_cast<int32_t>(results[i].types.size());
}

/// Whether the entry contains the lengths of operand or result groups.
static bool hasLengths(const OperationDescription &description, NamedAttribute entry) {
  StringRef name = entry.getName().getValue();
  auto isSplitBy = [&](const ValueGroup &group) {
    return group.kind == GroupKind::VariadicOfVariadic && group.sizesName == name;
  };
  return hasSegmentSizes(*description.properties, name) ||
         std::any_of(description.operands.begin(), description.operands.end(), isSplitBy);
}

/// Reports group lengths in the attribute dictionary that differ from the text. They can't override the text
/// as other attributes do, because the text has already assigned the values to groups.
ParseResult FormParser::checkLengths() {
  for (NamedAttribute entry : state.attributes) {
    if (!description.properties || !hasLengths(description, entry))
      continue;
    // Compares with what the properties hold now, so `storeSegmentSizes` must have run before. An
    // entry that equals the stored lengths is accepted.
    Attribute known =
        *getInherentAttr(description.properties, parser.getContext(),
                         description.properties->lifetime->getOrAdd(state), entry.getName().getValue());
    if (known && known != entry.getValue())
      return parser.emitError(dictionaryLocation)
             << "'" << entry.getName() << "' differs from what the text has";
  }
  return success();
}

/// Copies the inherent attributes of the dictionary into the properties, since result types may be inferred
/// from them. `Operation::create` does the same later.
void FormParser::copyInherentAttributes() {
  if (state.attributes.empty() || !description.properties)
    return;
  void *properties = description.properties->lifetime->getOrAdd(state);
  for (NamedAttribute entry : state.attributes)
    setInherentAttr(description.properties, properties, entry.getName().getValue(), entry.getValue());
}

// Adds the result types in the order of the groups. A single list for all results takes precedence
// over the lists of the groups.
ParseResult FormParser::addResultTypes() {
  if (allResults.isKnown) {
    state.types.append(allResults.types);
    return success();
  }
  Builder builder = parser.getBuilder();
  for (unsigned i = 0; i < results.size(); ++i) {
    const ValueGroup &group = description.results[i];
    if (isSingleResult(i) && results[i].isMissing()) {
      // A constraint with a `build` function determines its type by itself, so the text may omit
      // it. Without one, a missing type is an error.
      if (!group.type->build)
        return parser.emitError(parser.getNameLocation())
               << "the type of result '" << group.name << "' does not follow from the text";
      results[i].types.push_back(group.type->build(builder));
    }
    state.types.append(results[i].types);
  }
  return success();
}

// Resolves one group in four steps: an absent optional operand needs nothing, a constraint can
// supply a missing type, a shared type is applied to all operands, and otherwise operands and
// types are paired one to one.
ParseResult FormParser::resolveGroup(unsigned group) {
  OperandGroup &read = operands[group];
  const ValueGroup &definition = description.operands[group];
  // Returns before the types are looked at, so an absent operand never causes an error about its
  // type.
  if (definition.kind == GroupKind::Optional && read.operands.empty())
    return success();
  if (read.types.isMissing() && definition.type->build) {
    Builder builder = parser.getBuilder();
    return parser.resolveOperands(read.operands, definition.type->build(builder), state.operands);
  }
  if (read.types.isShared) {
    if (read.operands.empty())
      return success();
    if (read.types.types.empty())
      return parser.emitError(read.location)
             << "the type of operand '" << definition.name << "' does not follow from the text";
    return parser.resolveOperands(read.operands, read.types.types.front(), state.operands);
  }
  // A default position means that none was recorded for the group. The error then points at the
  // operation's name.
  SourcePosition location = read.location == SourcePosition() ? parser.getNameLocation() : read.location;
  return parser.resolveOperands(read.operands, read.types.types, location, state.operands);
}

// Matches one list of operands with types that may come as one shared type, one full list, or
// separate lists of the groups.
ParseResult FormParser::resolveAllOperands() {
  const TypeList &list = allOperands.types;
  if (list.isShared && !list.types.empty())
    return parser.resolveOperands(allOperands.operands, list.types.front(), state.operands);
  if (list.isKnown)
    return parser.resolveOperands(allOperands.operands, list.types, allOperands.location, state.operands);

  // The text contains types for some groups only. The constraints determine the types of the others.
  Builder builder = parser.getBuilder();
  dosk::SmallVector<Type> types;
  for (unsigned i = 0; i < operands.size(); ++i) {
    TypeList &group = operands[i].types;
    if (!group.isKnown && description.operands[i].type->build)
      deriveType(group, description.operands[i].type->build(builder));
    // A shared type has to be repeated for each operand of its group, because the final list needs
    // one type per operand. The length of the group is worked out from the total number of
    // operands.
    if (group.isShared && !isSingle(i) && !group.types.empty())
      types.append(findGroup(description.operands, i, allOperands.operands.size(), {}).second,
                   group.types.front());
    else
      types.append(group.types);
  }
  return parser.resolveOperands(allOperands.operands, types, allOperands.location, state.operands);
}

// Resolves either everything at once or group by group. The groups are handled in the order of the
// description, since `state.operands` is one flat list in which the position decides the group.
ParseResult FormParser::resolveOperands() {
  if (!areOperandsTogether && allOperands.types.isKnown) {
    // The text has one list of types for all groups of operands. If the list has the wrong length, this can't
    // be blamed on one group, so the error refers to the whole operation.
    for (OperandGroup &read : operands)
      allOperands.operands.append(read.operands);
    allOperands.location = parser.getNameLocation();
    areOperandsTogether = true;
  }
  if (areOperandsTogether)
    return resolveAllOperands();
  for (unsigned i = 0; i < operands.size(); ++i)
    if (resolveGroup(i))
      return failure();
  return success();
}

// Moves the regions into the state in the order of the groups. Afterwards the lists hold only null
// pointers, so this can run just once.
void FormParser::addRegions() {
  for (unsigned i = 0; i < regions.size(); ++i) {
    // Adds an empty region if the text omits one, because the operation needs it.
    if (regions[i].empty() && !description.regions[i].isVariadic && !areRegionsTogether)
      regions[i].push_back(std::make_unique<Region>());
    for (std::unique_ptr<Region> &region : regions[i])
      state.addRegion(std::move(region));
  }
}

// The steps depend on each other: lengths are stored before they are compared with the dictionary,
// and operands are resolved once the whole text, with its types, has been read. Result types are
// added here only if no inference function is given.
ParseResult FormParser::finish(InferTypesFn inferTypes) {
  if (parser.verifyEnd())
    return failure();
  storeSegmentSizes();
  if (checkLengths() || (!inferTypes && addResultTypes()) || resolveOperands())
    return failure();
  addRegions();
  for (auto &group : successors)
    state.addSuccessors(group);
  if (!inferTypes)
    return success();

  copyInherentAttributes();
  // By now `state` holds the resolved operands, regions and properties that the inference function
  // receives. Its results go into a separate list first, so a failure adds no types to the state.
  dosk::SmallVector<Type> types;
  if (failed(inferTypes(parser.getContext(), state.location, state.operands,
                        state.attributes.getDictionary(parser.getContext()), state.getRawProperties(),
                        state.regions, types)))
    return failure();
  state.addTypes(types);
  return success();
}

// Remembers each clause the first time its keyword is seen. The clauses may come in any order, but
// a second one with the same keyword is an error.
ParseResult ClauseSet::enter(StringRef keyword) {
  if (std::find(entered.begin(), entered.end(), keyword) != entered.end())
    return parser.emitError(parser.getNameLocation())
           << "`" << keyword << "` clause can appear at most once in the expansion of the oilist directive";
  entered.push_back(keyword);
  return success();
}

}  // namespace pyxo
