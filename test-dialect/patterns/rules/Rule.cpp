#include "test-dialect/patterns/rules/Rule.h"

#include <algorithm>

#include "pyxo/classes/PropertyTable.h"
#include "pyxo/ir/BuiltinLocations.h"
#include "pyxo/ir/Matchers.h"

using namespace pyxo;

namespace test::rules {

using dosk::StringRef;

// Parts of what is made.

Make::Argument::Argument(const char *name)
    : getOperands([=](Rewrite &rewrite) { return rewrite.match[name]; }) {}
Make::Argument::Argument(Make operation)
    : getOperands([=](Rewrite &rewrite) { return ValueRange(operation.create(rewrite)->getResults()); }),
      operations(operation.operations) {}
Make::Argument::Argument(NamedAttribute<> attribute)
    : attributeName(attribute.name), getAttribute(given(attribute.name)) {}
Make::Argument::Argument(NamedAttribute<Constant> attribute)
    : attributeName(attribute.name),
      getAttribute([get = attribute.value.get](Rewrite &rewrite) { return get(rewrite.getBuilder()); }) {}

/// Whether operations of the class store something of that name, as an attribute or not.
static bool hasProperty(const OperationClass &operationClass, StringRef name) {
  const PropertyTable *table = operationClass.description->properties;
  return operationClass.findAttribute(name) ||
         (table && std::any_of(table->properties.begin(), table->properties.end(),
                               [&](const PropertyField &field) { return field.name == name; }));
}

static bool areAllSingle(dosk::ArrayRef<ValueGroup> groups) {
  return std::all_of(groups.begin(), groups.end(), [](const ValueGroup &group) { return group.isSingle(); });
}

Make::Make(OperationClass operationClass, std::vector<Argument> arguments)
    : operationClass(operationClass), arguments(std::move(arguments)) {
  operations.push_back(operationClass.getName());
  size_t groups = 0;
  for (const Argument &argument : this->arguments) {
    groups += argument.attributeName.empty();
    operations.insert(operations.end(), argument.operations.begin(), argument.operations.end());
    if (!argument.attributeName.empty() && !hasProperty(operationClass, argument.attributeName))
      refuseRule(operationClass.getName(), "has no attribute '" + argument.attributeName.str() + "'");
  }
  const OperationDescription &description = *operationClass.description;
  bool isEachGiven = areAllSingle(description.operands) ||
                     (description.properties && description.properties->operandSizes.count > 0);
  if (isEachGiven && groups > description.operands.size())
    refuseRule(operationClass.getName(), "takes fewer operands");
}

Make &&Make::types(std::vector<Compute<Type>> types) && {
  resultTypes = std::move(types);
  return std::move(*this);
}
Make &&Make::at(Compute<Location> newLocation) && {
  location = std::move(newLocation);
  return std::move(*this);
}
Make &&Make::as(std::vector<const char *> names) && {
  resultNames = std::move(names);
  return std::move(*this);
}
Make &&Make::unlisted() && {
  operations.clear();
  return std::move(*this);
}

/// Sets an attribute, or a property that is stored as something else.
static void setProperty(const PropertyTable &table, void *properties, StringRef name, Attribute value) {
  for (const PropertyField &field : table.properties)
    if (field.name == name)
      static_cast<void>(
          field.kind->fromAttribute(static_cast<char *>(properties) + field.offset, value, nullptr));
  setInherentAttr(&table, properties, name, value);
}

Operation *Make::create(Rewrite &rewrite, TypeRange replacedTypes) const {
  const OperationDescription &description = *operationClass.description;
  // Operands may have to be made first, in front of it.
  OperationState state(location ? location(rewrite) : rewrite.location, description.name);
  const PropertyTable *table = description.properties;
  void *properties = table ? table->lifetime->getOrAdd(state) : nullptr;
  unsigned group = 0;
  for (const Argument &argument : arguments) {
    if (argument.getAttribute) {
      setProperty(*table, properties, argument.attributeName, argument.getAttribute(rewrite));
      continue;
    }
    ValueRange operands = argument.getOperands(rewrite);
    state.addOperands(operands);
    if (table && table->operandSizes.count > 0)
      table->operandSizes.get(properties)[group++] = static_cast<int32_t>(operands.size());
  }

  if (!resultTypes.empty())
    for (const Compute<Type> &type : resultTypes)
      state.types.push_back(type(rewrite));
  else if (replacedTypes.empty() && operationClass.inferTypes)
    addInferredTypes(state, operationClass.inferTypes);
  else
    state.addTypes(replacedTypes);
  return rewrite.getBuilder().create(state);
}

/// The types of those results of the root that an operation with these groups of results will stand for.
static TypeRange getReplacedTypes(const Rewrite &rewrite, dosk::ArrayRef<ValueGroup> groups) {
  TypeRange rest = TypeRange(rewrite.getRoot()->getResultTypes()).drop_front(rewrite.replacements.size());
  return areAllSingle(groups) ? rest.take_front(std::min(groups.size(), rest.size())) : rest;
}

Replacement::Replacement(const char *name)
    : apply([=](Rewrite &rewrite) {
        for (Value value : rewrite.match[name])
          rewrite.replacements.push_back(value);
      }) {}
Replacement::Replacement(Make operation) : operations(operation.getOperations()) {
  apply = [operation = std::move(operation)](Rewrite &rewrite) {
    dosk::ArrayRef<const char *> names = operation.getResultNames();
    if (names.empty()) {
      Operation *op =
          operation.create(rewrite, getReplacedTypes(rewrite, operation.getClass().description->results));
      for (Value result : op->getResults())
        rewrite.replacements.push_back(result);
      return;
    }
    ValueRange results = operation.create(rewrite)->getResults();
    for (size_t i = 0; i < names.size(); ++i)
      rewrite.match.bind(names[i], results.slice(i, 1));
  };
}

Compute<Attribute> given(const char *name) {
  return [=](Rewrite &rewrite) { return rewrite.rootClass.getAttribute(rewrite.getRoot(), name); };
}
Compute<Attribute> constantOf(const char *name) {
  return [=](Rewrite &rewrite) { return getConstantValue(rewrite.match[name][0]); };
}
Compute<Type> integerType(unsigned width) {
  return [=](Rewrite &rewrite) { return rewrite.getBuilder().getIntegerType(width); };
}
Compute<Type> typeOf(const char *name) {
  return [=](Rewrite &rewrite) { return rewrite.match[name][0].getType(); };
}
Compute<Location> name(const char *text) {
  return [=](Rewrite &rewrite) { return NameLoc::get(rewrite.getBuilder().getStringAttr(text)); };
}

// The rule.

Rule &&Rule::where(const char *entities, const char *summary, std::function<bool(Operation *)> holds) && {
  conditions.push_back({entities, summary, std::move(holds)});
  return std::move(*this);
}
Rule &&Rule::benefit(unsigned value) && {
  patternBenefit = value;
  return std::move(*this);
}

std::vector<StringRef> Rule::getGeneratedNames() const {
  std::vector<StringRef> names;
  for (const Replacement &replacement : replacements)
    names.insert(names.end(), replacement.operations.begin(), replacement.operations.end());
  std::sort(names.begin(), names.end());
  names.erase(std::unique(names.begin(), names.end()), names.end());
  return names;
}

dosk::LogicalResult Rule::matchAndRewrite(Operation *op, PatternRewriter &rewriter) const {
  Match match(op, rewriter);
  if (!source.matches(match, op) || !match.isConsistent())
    return dosk::failure();
  for (const Condition &condition : conditions)
    if (!condition.holds(op))
      return rewriter.notifyMatchFailure(op, [&](Diagnostic &reason) {
        reason << "entities '" << condition.entities << "' failed to satisfy constraint: '"
               << condition.summary << "'";
      });

  // From here on nothing fails.
  dosk::SmallVector<Location, 4> locations;
  for (Operation *matched : match.operations)
    locations.push_back(matched->getLoc());
  Rewrite rewrite = {match, source.getClass(), rewriter.getFusedLoc(locations)};
  for (const Replacement &replacement : replacements)
    replacement.apply(rewrite);
  if (op->getNumResults() > 0)
    rewriter.replaceOp(op, ValueRange(rewrite.replacements));
  else
    rewriter.eraseOp(op);
  return dosk::success();
}

namespace {

class RulePattern final : public RewritePattern {
public:
  RulePattern(const Rule &rule, PYXOContext *context)
      : RewritePattern(rule.getSource().getClass().getName(), rule.getBenefit(), context,
                       rule.getGeneratedNames()),
        rule(rule) {}
  dosk::LogicalResult matchAndRewrite(Operation *op, PatternRewriter &rewriter) const override {
    return rule.matchAndRewrite(op, rewriter);
  }

private:
  const Rule &rule;
};

}  // namespace

NamedRule Rule::named(const char *name) && { return {name, std::move(*this)}; }

void addRules(dosk::ArrayRef<NamedRule> rules, RewritePatternSet &patterns, StringRef name) {
  for (const NamedRule &entry : rules) {
    if (!name.empty() && entry.name != name)
      continue;
    auto pattern = std::make_unique<RulePattern>(entry.rule, patterns.getContext());
    pattern->setDebugName("(anonymous namespace)::" + std::string(entry.name));
    patterns.add(std::move(pattern));
  }
}

}  // namespace test::rules
