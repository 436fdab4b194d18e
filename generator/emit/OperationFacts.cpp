/*
 * Computes the facts about an operation that the emitters share, and turns names into usable C++
 * identifiers. The constructor fills the fields once and ends with findInference, which decides
 * how result types are found and may call addRelationInference for relations between types. The
 * facts keep references to the definition and the library, so both must outlive them. The lookups
 * by name return an index into the lists of the definition, or nothing.
 */
#include "generator/emit/OperationFacts.h"

#include <algorithm>

namespace generator {

namespace {

template <class List>
std::optional<size_t> findNamed(const List &list, const std::string &name) {
  // Returns the first match. An empty name matches nothing, so unnamed groups can't be found by
  // accident.
  for (size_t i = 0; i < list.size(); ++i)
    if (!name.empty() && list[i].name == name)
      return i;
  return std::nullopt;
}

}  // namespace

std::string toIdentifier(const std::string &name) {
  static const char *const reserved[] = {
      "alignas",     "alignof",   "and",        "and_eq",    "asm",      "auto",         "bitand",
      "bitor",       "bool",      "break",      "case",      "catch",    "char",         "char8_t",
      "char16_t",    "char32_t",  "class",      "compl",     "concept",  "const",        "consteval",
      "constexpr",   "constinit", "const_cast", "continue",  "co_await", "co_return",    "co_yield",
      "decltype",    "default",   "delete",     "do",        "double",   "dynamic_cast", "else",
      "enum",        "explicit",  "export",     "extern",    "false",    "float",        "for",
      "friend",      "goto",      "if",         "inline",    "int",      "long",         "mutable",
      "namespace",   "new",       "noexcept",   "not",       "not_eq",   "nullptr",      "operator",
      "or",          "or_eq",     "private",    "protected", "public",   "register",     "reinterpret_cast",
      "requires",    "return",    "short",      "signed",    "sizeof",   "static",       "static_assert",
      "static_cast", "struct",    "switch",     "template",  "this",     "thread_local", "throw",
      "true",        "try",       "typedef",    "typeid",    "typename", "union",        "unsigned",
      "using",       "virtual",   "void",       "volatile",  "wchar_t",  "while",        "xor",
      "xor_eq"};
  // `name` is a std::string, so std::find compares the text and not the pointers.
  bool isReserved = std::find(std::begin(reserved), std::end(reserved), name) != std::end(reserved);
  return isReserved ? name + "_" : name;
}

std::string toVariable(const std::string &name) {
  static const char *const taken[] = {
      "addInferredTypes", "assignProperty", "attributes", "build",   "builder",        "context",
      "countMembers",     "create",         "emitError",  "form",    "getRangeSizes",  "givenType",
      "inferReturnTypes", "location",       "parser",     "printer", "properties",     "replacer",
      "resultTypes",      "selfType",       "state",      "types",   "walkAttributes", "walkTypes"};
  // No name is in both lists, so at most one "_" is added: `builder` becomes `builder_` here, and
  // `class` becomes `class_` in toIdentifier. A new local name in a generated function must be
  // added to `taken` if it could clash with a variable made from a definition.
  bool isTaken = std::find(std::begin(taken), std::end(taken), name) != std::end(taken);
  return isTaken ? name + "_" : toIdentifier(name);
}

OperationFacts::OperationFacts(const OperationDefinition &op, const LibraryDescription &library)
    : op(op), library(library) {
  for (size_t i = 0; i < op.attributes.size(); ++i)
    sortedAttributes.push_back(i);
  // Sorts the indexes, not the attributes. For the attributes `value` and `axis`, the list becomes
  // 1, 0, and sortedPosition(0) returns 1.
  std::sort(sortedAttributes.begin(), sortedAttributes.end(),
            [&](size_t left, size_t right) { return op.attributes[left].name < op.attributes[right].name; });
  hasOperandSizes = op.hasTrait(AttrSizedOperandSegments);
  hasResultSizes = op.hasTrait(AttrSizedResultSegments);
  // The segment sizes are stored as properties too, so an operation without attributes can still
  // have properties.
  hasProperties = !op.attributes.empty() || !op.propertyMembers.empty() || hasOperandSizes || hasResultSizes;
  hasVariadicRegions = !op.regionGroups.empty() && op.regionGroups.back().isVariadic;
  singleRegions = op.regionGroups.size() - hasVariadicRegions;
  findInference();
}

std::optional<size_t> OperationFacts::findOperand(const std::string &name) const {
  return findNamed(op.operandGroups, name);
}
std::optional<size_t> OperationFacts::findResult(const std::string &name) const {
  return findNamed(op.resultGroups, name);
}
std::optional<size_t> OperationFacts::findAttribute(const std::string &name) const {
  return findNamed(op.attributes, name);
}
std::optional<size_t> OperationFacts::findProperty(const std::string &name) const {
  return findNamed(op.propertyMembers, name);
}
std::optional<size_t> OperationFacts::findRegion(const std::string &name) const {
  return findNamed(op.regionGroups, name);
}
std::optional<size_t> OperationFacts::findSuccessor(const std::string &name) const {
  return findNamed(op.successorGroups, name);
}

bool OperationFacts::isSizesAttribute(AttributeNumber number) const {
  // The link is by name: a nested operand group names its attribute in `values.sizes`.
  return std::any_of(op.operandGroups.begin(), op.operandGroups.end(), [&](const auto &group) {
    return group.isNested() && group.values.sizes == op.attributes[number].name;
  });
}

size_t OperationFacts::sortedPosition(AttributeNumber number) const {
  // A number that is not in the list gives the size of the list, so callers must pass a valid one.
  return static_cast<size_t>(std::find(sortedAttributes.begin(), sortedAttributes.end(), number) -
                             sortedAttributes.begin());
}

bool OperationFacts::hasFixedPlace(const std::vector<OperationDefinition::ValueGroup> &groups,
                                   size_t number) const {
  // Checks the groups from 0 up to and including `number`, which must be a valid index. For
  // single, variadic, single, only group 0 has a fixed place.
  return std::all_of(groups.begin(), groups.begin() + static_cast<std::ptrdiff_t>(number) + 1,
                     [](const auto &group) { return group.isSingle(); });
}

bool OperationFacts::namesResults() const {
  auto named = std::count_if(op.resultGroups.begin(), op.resultGroups.end(),
                             [](auto &group) { return !group.name.empty(); });
  // One named group is not enough. An operation that declares OpAsmOpInterface itself is excluded,
  // so the generated code doesn't add it again.
  return named >= 2 && !op.implementsInterface("OpAsmOpInterface");
}

size_t countSingle(const std::vector<OperationDefinition::ValueGroup> &groups) {
  return static_cast<size_t>(
      std::count_if(groups.begin(), groups.end(), [](auto &group) { return group.isSingle(); }));
}

void OperationFacts::findInference() {
  const auto *declared = op.findInterface("InferTypeOpInterface");
  // The cases are tried in order of priority, and inference by hand comes first because it
  // overrides anything that could be derived.
  if (op.hasTrait(InferTypeOpAdaptor)) {
    inference = Inference::FromAdaptor;
    return;
  }
  // Declaring the interface without listing methods is not enough for `Own`; the type is then
  // derived below if possible.
  if (op.hasTrait(InferTensorType) || (declared && !declared->methods.empty())) {
    inference = Inference::Own;
    return;
  }
  // The number of results must be known, so a group that is not single leaves the inference at
  // `None`.
  if (op.resultGroups.empty() || countSingle(op.resultGroups) < op.resultGroups.size())
    return;

  if (std::all_of(op.resultGroups.begin(), op.resultGroups.end(),
                  [](auto &group) { return !group.values.type.build.empty(); }))
    inference = Inference::FromConstraints;
  // What follows derives one type only. Several results can be inferred just from their
  // constraints.
  if (op.resultGroups.size() != 1)
    return;
  // A usable relation replaces `FromConstraints`, and a later one replaces an earlier one.
  for (const auto &relation : op.typeRelations)
    if (relation.isInferred)
      addRelationInference(relation);
  // With SameOperandsAndResultType, the result can get the type of the first operand. If the constraint of
  // the result allows only one type, the first operand must always be there. Otherwise, the class must
  // declare InferTypeOpInterface, and no relation may give the type.
  bool hasOperand = !op.operandGroups.empty() && op.operandGroups[0].isSingle();
  bool usesOperand = inference == Inference::FromConstraints ? hasOperand : declared && !infersTypes();
  // `inferenceSource` is still 0 here, the first operand, because a relation that sets it also
  // changes `inference` and makes `usesOperand` false.
  if (op.hasTrait(SameOperandsAndResultType) && usesOperand)
    inference = Inference::FromOperand;
}

void OperationFacts::addRelationInference(const OperationDefinition::TypeRelation &relation) {
  const std::string &result = op.resultGroups[0].name;
  bool namesResult = std::find(relation.names.begin(), relation.names.end(), result) != relation.names.end();
  // A transform computes the type of the first name in the relation, so it is usable only if that
  // name is the result.
  if (!namesResult || (!relation.transform.empty() && relation.names[0] != result))
    return;
  // Infers the type from the last operand in `relation.names` that has a fixed place. If there is none,
  // infers it from an attribute.
  std::optional<size_t> operand, attribute;
  for (const std::string &name : relation.names) {
    if (std::optional<size_t> found = findOperand(name); found && hasFixedPlace(op.operandGroups, *found))
      operand = found;
    else if (std::optional<size_t> other = findAttribute(name))
      attribute = other;
  }
  if (!operand && !attribute)
    return;
  // An operand wins over an attribute, whatever their order. For the names `result`, `lhs` and
  // `rhs` with two single operand groups, the source is 1; if `rhs` is variadic, it is 0.
  inference = operand ? Inference::FromOperand : Inference::FromAttribute;
  inferenceSource = operand ? *operand : *attribute;
  if (!relation.transform.empty())
    inferenceTransform = relation.transform;
}

}  // namespace generator
