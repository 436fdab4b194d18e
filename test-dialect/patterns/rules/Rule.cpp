/*
 * Builds, checks and applies rewrite rules that are held as data. A rule is put together through
 * chained calls on an rvalue, then `Rule::named` checks it against the descriptions of its
 * operation classes and freezes it behind a shared const pointer, which `addRules` wraps in a
 * pattern. On a match, a `Rewrite` carries the named values, the fused location and the
 * replacement values gathered so far through the recursive creation of operations. `countResults`
 * and `checkOperands` predict what `Make::create` will do, so a change to one side needs the same
 * change to the other.
 */
#include "test-dialect/patterns/rules/Rule.h"

#include <algorithm>

#include "pyxo/classes/PropertyTable.h"
#include "pyxo/ir/BuiltinLocations.h"
#include "pyxo/ir/Matchers.h"

using namespace pyxo;

namespace test::rules {

using dosk::StringRef;

// Values and operations that a rule creates.

ValueSource::ValueSource(Make operation) : operation(std::make_shared<const Make>(std::move(operation))) {}

/// Creates the operation of the source, if it has one. See `Make::create` for `replacedTypes`.
static ValueRange getValues(const ValueSource &source, Rewrite &rewrite, TypeRange replacedTypes = {}) {
  // A name can also stand for a result that an earlier replacement bound in `applyReplacement`, so
  // replacements must be applied in order.
  return source.operation ? ValueRange(source.operation->create(rewrite, replacedTypes)->getResults())
                          : rewrite.match[source.name];
}

Make::Argument::Argument(AttributeArgument<Constant> attribute)
    : attributeName(attribute.name),
      getAttribute([get = attribute.value.get](Rewrite &rewrite) { return get(rewrite.getBuilder()); }) {}

// Also true for an empty list of groups, whose number of values is known to be 0.
static bool areAllSingle(dosk::ArrayRef<ValueGroup> groups) { return countSingles(groups) == groups.size(); }

Make::Make(OperationClass operationClass, std::vector<Argument> arguments)
    : operationClass(operationClass), arguments(std::move(arguments)) {
  operationNames.push_back(operationClass.getName());
  // Reads the member, because the parameter with the same name has been moved from.
  for (const Argument &argument : this->arguments)
    if (argument.operands && argument.operands->operation) {
      // The nested list already includes the names from deeper levels, so one level is enough
      // here.
      const std::vector<StringRef> &nested = argument.operands->operation->operationNames;
      operationNames.insert(operationNames.end(), nested.begin(), nested.end());
    }
}

// An empty list has the same effect as not calling this: `create` then copies or infers the types.
Make &&Make::types(std::vector<Compute<Type>> types) && {
  resultTypes = std::move(types);
  return std::move(*this);
}
// Applies to this operation alone. Operations nested as operands use their own location function
// or the fused location.
Make &&Make::at(Compute<Location> newLocation) && {
  location = std::move(newLocation);
  return std::move(*this);
}
// `applyReplacement` binds the names, so they take effect on operations given directly to
// `becomes`, not on those nested as operands.
Make &&Make::as(std::vector<const char *> names) && {
  resultNames = std::move(names);
  return std::move(*this);
}
// Also drops the names of nested operations, which the constructor has gathered into the same
// list.
Make &&Make::unlisted() && {
  operationNames.clear();
  return std::move(*this);
}

/// Stores `value` as the attribute `name`, or converts it into the property `name`.
static void setProperty(const OperationClass &operationClass, void *properties, StringRef name,
                        Attribute value) {
  // The properties are one untyped block, in which each field is found by its offset in bytes.
  auto fieldOf = [&](const auto &member) { return static_cast<char *>(properties) + member.offset; };
  bool fits = true;
  if (const AttributeField *field = operationClass.findAttribute(name))
    fits = field->attributeClass->set(fieldOf(*field), value);
  for (const PropertyField &field : operationClass.description->properties->properties)
    if (field.name == name)
      fits = succeeded(field.kind->fromAttribute(fieldOf(field), value, nullptr));
  // This can't be found out in `Make::check`, which compares names: the attribute itself exists
  // only once a match has computed it.
  if (!fits)
    refuseRule(operationClass.getName(), "can't store the attribute that is given for '" + name.str() + "'");
}

Operation *Make::create(Rewrite &rewrite, TypeRange replacedTypes) const {
  const OperationDescription &description = *operationClass.description;
  // Operands that are new operations are created first, so that they are inserted before this operation.
  OperationState state(location ? location(rewrite) : rewrite.location, description.name);
  const PropertyTable *table = description.properties;
  // The fields are written straight into the state's properties, so they are complete before the
  // operation is created.
  void *properties = table ? table->lifetime->getOrAdd(state) : nullptr;
  // Counts operand arguments only. For the arguments "x", an attribute and "y", the sizes of "x"
  // and "y" go to entries 0 and 1.
  unsigned group = 0;
  for (const Argument &argument : arguments) {
    if (!argument.operands) {
      Attribute attribute = argument.getAttribute
                                ? argument.getAttribute(rewrite)
                                : rewrite.rootClass.getAttribute(rewrite.getRoot(), argument.attributeName);
      setProperty(operationClass, properties, argument.attributeName, attribute);
      continue;
    }
    // Recurses if the operand is a new operation. No replaced types are passed, so that operation
    // needs `types` or inference for its results.
    ValueRange operands = getValues(*argument.operands, rewrite);
    state.addOperands(operands);
    if (table && table->operandSizes.count > 0)
      table->operandSizes.get(properties)[group++] = static_cast<int32_t>(operands.size());
  }

  // Types given by the rule come first. Inference is used only if no replaced types were passed;
  // otherwise those are copied, and the list is empty for an operation that has no results.
  if (!resultTypes.empty())
    for (const Compute<Type> &type : resultTypes)
      state.types.push_back(type(rewrite));
  else if (replacedTypes.empty() && operationClass.inferTypes)
    addInferredTypes(state, operationClass.inferTypes);
  else
    state.addTypes(replacedTypes);
  return rewrite.getBuilder().create(state);
}

/// Returns the types of the root's results that the next new operation replaces. `groups` are the result
/// groups of that operation.
static TypeRange getReplacedTypes(const Rewrite &rewrite, dosk::ArrayRef<ValueGroup> groups) {
  // Skips the results that already have a replacement. If the root has three results and one is
  // replaced, a new operation with one single result takes the second type, while one with a
  // variadic group takes both remaining types.
  TypeRange rest = TypeRange(rewrite.getRoot()->getResultTypes()).drop_front(rewrite.replacements.size());
  return areAllSingle(groups) ? rest.take_front(std::min(groups.size(), rest.size())) : rest;
}

/// Replaces the next results of the root by those of a new operation, or by existing values. If the new
/// operation's results have names, only binds the names.
static void applyReplacement(const ValueSource &replacement, Rewrite &rewrite) {
  const Make *made = replacement.operation.get();
  if (made && !made->getResultNames().empty()) {
    // Nothing is added to `replacements` here, so the next source still replaces the same results
    // of the root.
    ValueRange results = made->create(rewrite)->getResults();
    // Each name stands for exactly one result, which is why `Rule::check` records these names with
    // size 1.
    for (unsigned i = 0; const char *name : made->getResultNames())
      rewrite.match.bind(name, results.slice(i++, 1));
    return;
  }
  TypeRange replacedTypes =
      made ? getReplacedTypes(rewrite, made->getClass().description->results) : TypeRange();
  for (Value value : getValues(replacement, rewrite, replacedTypes))
    rewrite.replacements.push_back(value);
}

// The function keeps the pointer, not the text, so `name` must live as long as the rule, as a
// string literal does. The same holds for the functions below that take text.
Compute<Attribute> given(const char *name) {
  return [=](Rewrite &rewrite) { return rewrite.rootClass.getAttribute(rewrite.getRoot(), name); };
}
// Uses the first value of the name, which must therefore stand for at least one value.
Compute<Attribute> constantOf(const char *name) {
  return [=](Rewrite &rewrite) { return getConstantValue(rewrite.match[name][0]); };
}
Compute<Type> integerType(unsigned width) {
  return [=](Rewrite &rewrite) { return rewrite.getBuilder().getIntegerType(width); };
}
Compute<Type> typeOf(const char *name) {
  return [=](Rewrite &rewrite) { return rewrite.match[name][0].getType(); };
}
Compute<Location> namedLocation(const char *text) {
  return [=](Rewrite &rewrite) { return NameLoc::get(rewrite.getBuilder().getStringAttr(text)); };
}

// Checks of a rule, before it is used.

/// Ends the process if the groups can't have `count` operands or results. If the count is unknown, one of the
/// groups must be optional or variadic.
static void checkCount(const OperationClass &operationClass, dosk::ArrayRef<ValueGroup> groups,
                       std::optional<size_t> count, const std::string &what) {
  size_t singles = countSingles(groups);
  bool isFixed = singles == groups.size();
  // Two single groups accept exactly 2, and an unknown count fails. One single and one variadic
  // group accept an unknown count or any count from 1 up.
  if (isFixed ? count == singles : !count || *count >= singles)
    return;
  refuseRule(operationClass.getName(), "needs " + std::string(isFixed ? "" : "at least ") +
                                           std::to_string(singles) + " " + what + (singles == 1 ? "" : "s") +
                                           ", not " + (count ? std::to_string(*count) : "any number"));
}

// One unknown count makes the whole sum unknown.
static std::optional<size_t> add(std::optional<size_t> left, std::optional<size_t> right) {
  return left && right ? std::optional(*left + *right) : std::nullopt;
}

std::optional<size_t> ValueSource::check(const RuleScope &scope, std::optional<size_t> replaced) const {
  if (operation)
    return operation->check(scope, replaced);
  auto found = scope.names.find(name);
  // The scope holds the names of the source and of replacements checked so far, so a name must be
  // bound before it is used.
  if (found == scope.names.end())
    refuseRule(name, "stands for nothing");
  return found->second;
}

std::optional<size_t> Make::check(const RuleScope &scope, std::optional<size_t> replaced) const {
  const OperationDescription &description = *operationClass.description;
  // `create` fills in attributes, properties, operands, operand sizes and result types, so classes
  // that need more are refused here and below.
  if (!description.regions.empty() || description.successorGroups > 0)
    refuseRule(operationClass.getName(), "has regions or successors, which rules can't make");
  if (description.properties && description.properties->resultSizes.count > 0)
    refuseRule(operationClass.getName(), "stores the sizes of its result groups, which rules can't set");
  checkAttributes(scope.rootClass);
  checkOperands(scope);

  std::optional<size_t> count = countResults(replaced);
  // Catches an operation that gets too few types: with two single results but one result left to
  // replace, the count is 1 and the message says "needs 2 results, not 1".
  checkCount(operationClass, description.results, count, "result");
  if (count && resultNames.size() > *count)
    refuseRule(operationClass.getName(), "has fewer results than names");
  return count;
}

/// The number of results that `create` gives the operation; unset if it differs from match to match. The rule
/// gives their types, or they are inferred, or copied from the results of the root that they replace.
std::optional<size_t> Make::countResults(std::optional<size_t> replaced) const {
  // The cases follow the order in which `create` chooses the types.
  if (!resultTypes.empty())
    return resultTypes.size();
  dosk::ArrayRef<ValueGroup> groups = operationClass.description->results;
  bool isEachSingle = areAllSingle(groups);
  // There are no types to copy, so they must be inferred. An unset `replaced` doesn't equal 0 and
  // goes on to the last line.
  if (replaced == 0) {
    if (!operationClass.inferTypes && !groups.empty())
      refuseRule(operationClass.getName(), "needs 'types' for its results");
    return isEachSingle ? std::optional(groups.size()) : std::nullopt;
  }
  // With 3 results left to replace, an operation with one single group takes 1, and one with a
  // variadic group takes all 3.
  return replaced && isEachSingle ? std::min(*replaced, groups.size()) : replaced;
}

void Make::checkAttributes(const OperationClass &rootClass) const {
  for (const Argument &argument : arguments) {
    if (argument.operands)
      continue;
    if (!operationClass.hasProperty(argument.attributeName))
      operationClass.requireAttribute(argument.attributeName);
    // Without a function, `create` copies the attribute from the root, so the root's class must
    // have it too.
    if (!argument.getAttribute)
      rootClass.requireAttribute(argument.attributeName);
  }
  const PropertyTable *table = operationClass.description->properties;
  if (!table)
    return;
  // Arguments for operands have an empty `attributeName`, so they don't match a field's name.
  auto require = [&](const std::string &what, StringRef name) {
    if (std::none_of(arguments.begin(), arguments.end(),
                     [&](const Argument &argument) { return argument.attributeName == name; }))
      refuseRule(operationClass.getName(), "needs the " + what + " '" + name.str() + "'");
  };
  for (const AttributeField &field : table->attributes)
    if (field.presence == Presence::Required)
      require("attribute", field.name);
  // A property without a default would stay unset if the rule didn't give it.
  for (const PropertyField &field : table->properties)
    if (!field.setDefault)
      require("property", field.name);
}

void Make::checkOperands(const RuleScope &scope) const {
  const OperationDescription &description = *operationClass.description;
  dosk::ArrayRef<ValueGroup> groups = description.operands;
  // Starts as a known 0, so that a rule without operand arguments is checked against that count.
  std::optional<size_t> total = 0;
  std::vector<std::optional<size_t>> counts;
  for (const Argument &argument : arguments)
    if (argument.operands) {
      counts.push_back(argument.operands->check(scope));
      total = add(total, counts.back());
    }
  // Without stored sizes the operands are one flat list, so only the total matters: two names with
  // one value each can fill a single variadic group.
  if (!description.properties || description.properties->operandSizes.count == 0)
    return checkCount(operationClass, groups, total, "operand");

  // If the operation stores the size of each group, each argument is one group. Arguments for the last groups
  // can be left out.
  if (counts.size() > groups.size())
    refuseRule(operationClass.getName(), "takes fewer operands");
  // Groups without an argument count as 0, which `checkCount` accepts for an optional or variadic
  // group but not for a single one.
  counts.resize(groups.size(), 0);
  for (size_t i = 0; i < groups.size(); ++i)
    checkCount(operationClass, groups.slice(i, 1), counts[i], "'" + groups[i].name.str() + "' operand");
}

void Rule::check() const {
  RuleScope scope = {source.getClass()};
  source.addNames(scope.names);
  dosk::ArrayRef<ValueGroup> results = scope.rootClass.description->results;
  std::optional<size_t> replaced = 0;
  for (const ValueSource &replacement : replacements) {
    if (replacement.operation && !replacement.operation->getResultNames().empty()) {
      // Checked before its result names are added, so the operation can't use its own results as
      // operands.
      replacement.check(scope);
      for (const char *name : replacement.operation->getResultNames())
        if (!scope.names.emplace(name, 1).second)
          refuseRule(name, "stands for two things");
      continue;
    }
    // The number of results that still need a replacement, if it is known.
    std::optional<size_t> rest;
    // If the root has 3 results and 1 is replaced, the rest is 2. The minimum keeps the
    // subtraction from wrapping when too many values are given.
    if (areAllSingle(results) && replaced)
      rest = results.size() - std::min(*replaced, results.size());
    replaced = add(replaced, replacement.check(scope, rest));
    // New operations are still allowed for such a root: they are created before it is erased.
    if (results.empty() && !replacement.operation)
      refuseRule(replacement.name,
                 "can't replace '" + scope.rootClass.getName().str() + "', which has no results");
  }
  if (!results.empty())
    checkCount(scope.rootClass, results, replaced, "result");
}

// Matching and rewriting.

Rule &&Rule::where(const char *entities, const char *summary, std::function<bool(Operation *)> holds) && {
  // Conditions are tested in the order in which they were added, and the first that fails gives
  // the message.
  conditions.push_back({entities, summary, std::move(holds)});
  return std::move(*this);
}
Rule &&Rule::benefit(unsigned value) && {
  patternBenefit = value;
  return std::move(*this);
}

std::vector<StringRef> Rule::getGeneratedNames() const {
  std::vector<StringRef> names;
  for (const ValueSource &replacement : replacements)
    if (replacement.operation)
      names.insert(names.end(), replacement.operation->getOperationNames().begin(),
                   replacement.operation->getOperationNames().end());
  // `std::unique` removes only neighbouring duplicates, so the names must be sorted first.
  std::sort(names.begin(), names.end());
  names.erase(std::unique(names.begin(), names.end()), names.end());
  return names;
}

dosk::LogicalResult Rule::matchAndRewrite(Operation *op, PatternRewriter &rewriter) const {
  // `setProperty` can still refuse the rule while it is applied, so the place for messages is set
  // again here.
  currentRule = &location;
  Match match(op, rewriter);
  if (!source.matches(match, op) || !match.isConsistent())
    return dosk::failure();
  for (const Condition &condition : conditions)
    if (!condition.holds(op))
      return rewriter.notifyMatchFailure(op, [&](Diagnostic &reason) {
        reason << "entities '" << condition.entities << "' failed to satisfy constraint: '"
               << condition.summary << "'";
      });

  // Nothing fails from here on, so the operations can be changed.
  dosk::SmallVector<Location, 4> locations;
  for (Operation *matched : match.operations)
    locations.push_back(matched->getLoc());
  // Refers to `match` rather than copying it, so names bound by one replacement are visible to the
  // next.
  Rewrite rewrite = {match, source.getClass(), rewriter.getFusedLoc(locations)};
  for (const ValueSource &replacement : replacements)
    applyReplacement(replacement, rewrite);
  // Only the root is replaced or erased. Other matched operations stay, even if they have no uses
  // left.
  if (op->getNumResults() > 0)
    rewriter.replaceOp(op, ValueRange(rewrite.replacements));
  else
    rewriter.eraseOp(op);
  return dosk::success();
}

namespace {

class RulePattern final : public RewritePattern {
public:
  // The base class is initialized before the member, so the calls on the parameter `rule` run
  // before it is moved from.
  RulePattern(std::shared_ptr<const Rule> rule, PYXOContext *context)
      : RewritePattern(rule->getSource().getClass().getName(), rule->getBenefit(), context,
                       rule->getGeneratedNames()),
        rule(std::move(rule)) {}
  dosk::LogicalResult matchAndRewrite(Operation *op, PatternRewriter &rewriter) const override {
    return rule->matchAndRewrite(op, rewriter);
  }

private:
  // Shared with the `NamedRule`, so the pattern stays valid after the list of rules is gone.
  std::shared_ptr<const Rule> rule;
};

}  // namespace

NamedRule Rule::named(const char *name, std::source_location newLocation) && {
  location = newLocation;
  // Points into this object, which is moved from below, so it is reset once the check has passed.
  currentRule = &location;
  if (replacements.empty())
    refuseRule(name, "has no 'becomes'");
  check();
  currentRule = nullptr;
  return {name, std::make_shared<const Rule>(std::move(*this))};
}

void addRules(dosk::ArrayRef<NamedRule> rules, RewritePatternSet &patterns, StringRef name) {
  for (const NamedRule &entry : rules) {
    // Compares the text. If no rule has the name, nothing is added and nothing is reported.
    if (!name.empty() && entry.name != name)
      continue;
    auto pattern = std::make_unique<RulePattern>(entry.rule, patterns.getContext());
    // Gives the name that a pattern class in an unnamed namespace would have, such as "(anonymous
    // namespace)::JoinOpA".
    pattern->setDebugName("(anonymous namespace)::" + std::string(entry.name));
    patterns.add(std::move(pattern));
  }
}

}  // namespace test::rules
