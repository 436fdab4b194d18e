/*
 * Matches a tree of operations against a rule and collects the values that its names stand for.
 * `Source::matches` hands the arguments their operand groups, and `from` calls it again for the
 * operation that defines an operand. The arguments are closures that record names and operations
 * in a shared `Match`; afterwards, `isConsistent` can compare the values of repeated names.
 * `Source::addNames` must accept a rule before it is matched, because matching indexes the operand
 * groups without checking their number. A mistake in a rule ends the process, while a mismatch
 * returns false.
 */
#include "test-dialect/patterns/rules/Match.h"

#include <algorithm>

#include "dosk/Process.h"
#include "pyxo/classes/PropertyTable.h"

using namespace pyxo;

namespace test::rules {

using dosk::ArrayRef;
using dosk::StringRef;

namespace {

// Finds the field by its byte offset in the property storage. `op` must belong to the class that
// `field` describes, or the offset points at unrelated data.
Attribute readAttribute(Operation *op, const AttributeField &field) {
  return field.attributeClass->get(static_cast<const char *>(op->getPropertiesStorage().getStorage()) +
                                   field.offset);
}

bool failMissing(Match &match, const MatchedOperands &operands, const AttributeField &field) {
  return match.fail(operands.op, [&](Diagnostic &reason) {
    reason << "expected op '" << operands.operationClass.getName() << "' to have attribute '" << field.name
           << "' of type '::" << field.attributeClass->name << "'";
  });
}

bool failAttribute(Match &match, const MatchedOperands &operands, StringRef name, StringRef summary) {
  return match.failConstraint(operands.op, summary, [&](Diagnostic &reason) {
    reason << "op '" << operands.operationClass.getName() << "' attribute '" << name << "'";
  });
}

/// The operation that defines an operand. Reports a match failure and returns null if there is none.
Operation *findDefinition(Match &match, const MatchedOperands &operands) {
  // An absent optional operand fails without a message. An operand that no operation defines, such
  // as a block argument, gets one.
  if (operands.operands.empty())
    return nullptr;
  if (Operation *definition = operands.operands[0].getDefiningOp())
    return definition;
  match.fail(operands.op, [&](Diagnostic &reason) {
    reason << "There's no operation that defines ";
    if (operands.element)
      reason << "variadic operand " << operands.group << " (variadic sub-opearnd #" << *operands.element
             << ")";
    else
      reason << "operand " << operands.group;
    reason << " of castedOp" << operands.depth;
  });
  return nullptr;
}

}  // namespace

const AttributeField *OperationClass::findAttribute(StringRef name) const {
  if (description->properties)
    for (const AttributeField &field : description->properties->attributes)
      if (field.name == name)
        return &field;
  return nullptr;
}

bool OperationClass::hasProperty(StringRef name) const {
  const PropertyTable *table = description->properties;
  return table && std::any_of(table->properties.begin(), table->properties.end(),
                              [&](const PropertyField &field) { return field.name == name; });
}

const AttributeField &OperationClass::requireAttribute(StringRef name) const {
  if (const AttributeField *field = findAttribute(name))
    return *field;
  // Only a name that exists as a property gets this advice. A name that is unknown altogether gets
  // the plain message.
  const char *remedy =
      ", but a property; test it by property(), and copy it by attr() with a function that returns it as an "
      "attribute";
  refuseRule(getName(), "has no attribute '" + name.str() + "'" + (hasProperty(name) ? remedy : ""));
}

Attribute OperationClass::getAttribute(Operation *op, StringRef name) const {
  const AttributeField &field = requireAttribute(name);
  Attribute value = readAttribute(op, field);
  // The default is only returned, not stored in the operation. Without a default the result is
  // null, and the caller decides what that means.
  if (value || !field.makeDefault)
    return value;
  Builder builder(op);
  return field.makeDefault(builder);
}

// A single, a variadic and another single group give 2, the least number of values that such an
// operation has.
size_t countSingles(ArrayRef<ValueGroup> groups) {
  return static_cast<size_t>(
      std::count_if(groups.begin(), groups.end(), [](const ValueGroup &group) { return group.isSingle(); }));
}

// The result of matching.

ValueRange Match::operator[](StringRef name) const {
  // If a name was bound several times, the first binding wins. `isConsistent` relies on that to
  // compare the others with it.
  for (const Binding &binding : bindings)
    if (binding.name == name)
      return binding.values;
  refuseRule(name, "stands for nothing");
}

bool Match::isConsistent() {
  // Checks the last operand first, because messages number the operands of a name from the end: `x0` is the
  // last `x`.
  for (size_t i = bindings.size(); i-- > 0;) {
    const Binding &binding = bindings[i];
    ValueRange first = (*this)[binding.name];
    // The first binding of a name is compared with itself and passes. Ranges of different lengths
    // are unequal.
    if (std::equal(first.begin(), first.end(), binding.values.begin(), binding.values.end()))
      continue;
    return fail(getRoot(), [&](Diagnostic &reason) {
      // Counts the later bindings of the same name. If `x` was bound three times and the second
      // differs from the first, one binding follows it, so the message names `x1`.
      unsigned number = 0;
      for (size_t later = i + 1; later < bindings.size(); ++later)
        number += bindings[later].name == binding.name;
      reason << "Operands '" << binding.name << "' and '" << binding.name << number << "' must be equal";
    });
  }
  return true;
}

// Tests only append to both lists, so cutting them back to their old sizes undoes a failed test.
// Names left over from it would otherwise take part in `isConsistent`.
bool Match::attempt(dosk::function_ref<bool()> test) {
  size_t bindingCount = bindings.size();
  size_t operationCount = operations.size();
  if (test())
    return true;
  bindings.truncate(bindingCount);
  operations.truncate(operationCount);
  return false;
}

// `notifyMatchFailure` returns failure, so this gives false, and callers can write `test ||
// fail(...)`.
bool Match::fail(Operation *where, WriteText writeReason) {
  return succeeded(rewriter.notifyMatchFailure(where, writeReason));
}

bool Match::failConstraint(Operation *where, StringRef summary, WriteText writeSubject) {
  return fail(where, [&](Diagnostic &reason) {
    writeSubject(reason);
    reason << " failed to satisfy constraint: '" << summary << "'"
           << ": " << summary;
  });
}

// Attributes.

Constant integer(unsigned width, int64_t value) {
  return {std::to_string(value),
          [=](Builder &builder) { return builder.getIntegerAttr(builder.getIntegerType(width), value); }};
}
Constant boolean(bool value) {
  return {value ? "true" : "false", [=](Builder &builder) { return builder.getBoolAttr(value); }};
}
// The function keeps the pointer, not a copy, so the characters must live as long as the constant.
Constant string(const char *value) {
  return {'"' + std::string(value) + '"', [=](Builder &builder) { return builder.getStringAttr(value); }};
}
Constant unit() {
  return {"unit", [](Builder &builder) { return builder.getUnitAttr(); }};
}

// Compares only the number, not the width of the integer type.
AttributeTest enumCase(const char *name, int64_t value) {
  return {std::string("case ") + name, [=](Attribute attribute) {
            auto integer = dyn_cast<IntegerAttr>(attribute);
            return integer && integer.getInt() == value;
          }};
}
AttributeTest integerOf(unsigned width) {
  return {std::to_string(width) + "-bit signless integer attribute", [=](Attribute attribute) {
            auto integer = dyn_cast<IntegerAttr>(attribute);
            return integer && integer.getType().isSignlessInteger(width);
          }};
}

/// Matches an attribute that passes the condition. If an optional attribute is missing, fails silently.
static Argument testAttribute(StringRef name, std::string summary,
                              std::function<bool(Attribute, Match &)> accepts) {
  Argument argument(0, [=](Match &match, const MatchedOperands &operands) {
    // This includes the default, so a missing attribute that has one is tested by its default
    // value.
    Attribute value = operands.operationClass.getAttribute(operands.op, name);
    const AttributeField &field = operands.operationClass.requireAttribute(name);
    if (!value)
      return field.presence == Presence::Required && failMissing(match, operands, field);
    return accepts(value, match) || failAttribute(match, operands, name, summary);
  });
  // Lets `Source::check` refuse an unknown name before matching starts.
  argument.attributeName = name;
  return argument;
}

Argument::Argument(AttributeArgument<> attribute)
    : Argument(testAttribute(attribute.name, "", [](Attribute, Match &) { return true; })) {}
Argument::Argument(AttributeArgument<Constant> attribute)
    : Argument(testAttribute(attribute.name, "constant attribute " + attribute.value.text,
                             [get = attribute.value.get](Attribute value, Match &match) {
                               // The type counts too: `i32(1)` doesn't equal a 64-bit attribute
                               // with the value 1.
                               return value == get(match.rewriter);
                             })) {}
Argument::Argument(AttributeArgument<AttributeTest> attribute)
    : Argument(testAttribute(
          attribute.name, attribute.value.summary,
          [accepts = attribute.value.accepts](Attribute value, Match &) { return accepts(value); })) {}

// Leaves `attributeName` empty, because `requireAttribute` would refuse a property.
Argument property(const char *name, const char *summary, std::function<bool(Operation *)> accepts) {
  return {0, [=](Match &match, const MatchedOperands &operands) {
            return accepts(operands.op) ||
                   match.failConstraint(operands.op, summary, [&](Diagnostic &reason) {
                     reason << "op '" << operands.operationClass.getName() << "' property '" << name << "'";
                   });
          }};
}

// Operands.

Argument::Argument(const char *name)
    : Argument(
          1,
          [=](Match &match, const MatchedOperands &operands) {
            // Binds the whole group, which may be empty or hold several values.
            match.bind(name, operands.operands);
            return true;
          },
          [=](NameSizes &names, bool isSingle) {
            // `emplace` keeps the size from the first use of a name.
            names.emplace(name, isSingle ? std::optional<size_t>(1) : std::nullopt);
          }) {}

Argument any() {
  return {1, [](Match &, const MatchedOperands &) { return true; }};
}

Argument typed(unsigned width, Argument next) {
  std::string summary = std::to_string(width) + "-bit signless integer";
  Argument::Test test = [=](Match &match, const MatchedOperands &operands) {
    // The test for emptiness must come first, because an optional operand may be absent.
    if (!operands.operands.empty() && operands.operands[0].getType().isSignlessInteger(width))
      return next.test(match, operands);
    return match.failConstraint(operands.op, summary, [&](Diagnostic &reason) {
      reason << "operand " << operands.group << " of op '" << operands.operationClass.getName() << "'";
    });
  };
  // Passes on the names of `next`, because its test still binds them.
  return {1, std::move(test), next.addNames};
}

/// Returns a function that adds the names of all arguments.
static Argument::AddNames joinNames(std::vector<Argument> arguments) {
  return [=](NameSizes &names, bool isSingle) {
    for (const Argument &argument : arguments)
      if (argument.addNames)
        argument.addNames(names, isSingle);
  };
}

Argument group(std::vector<Argument> elements) {
  Argument::Test test = [=](Match &match, const MatchedOperands &operands) {
    // A different number of operands fails without a message.
    if (operands.operands.size() != elements.size())
      return false;
    for (unsigned i = 0; i < elements.size(); ++i) {
      // The element sees a range of one operand. The group number stays the same, and `i` tells
      // messages which operand is meant.
      MatchedOperands element = {operands.op,    operands.operationClass,       operands.depth,
                                 operands.group, operands.operands.slice(i, 1), i};
      if (!elements[i].test(match, element))
        return false;
    }
    return true;
  };
  auto addNames = [=, addElements = joinNames(elements)](NameSizes &names, bool isSingle) {
    // One operand can't match zero or two elements, so the rule is wrong, not the program.
    if (isSingle && elements.size() != 1)
      refuseRule("group", "tests several operands where the operation has one");
    // Once the size is right, each element gets exactly one operand, even though the group is
    // variadic.
    addElements(names, /*isSingle=*/true);
  };
  return {1, std::move(test), addNames};
}

Argument either(Argument first, Argument second) {
  Argument::Test test = [=](Match &match, const MatchedOperands &operands) {
    // The caller supplies only the first group, so the second is fetched here. If the groups hold
    // `a` and `b`, `first` tests `a` and `second` tests `b`, then the other way round. The first
    // order that passes is final: if a later argument fails, the other order isn't tried.
    MatchedOperands next = operands;
    ++next.group;
    next.operands = getOperandGroup(operands.op, *operands.operationClass.description, next.group);
    // Exchanges only the operands, to try both orders. The group numbers stay in the order of the rule,
    // because messages show them.
    MatchedOperands swapped = operands, swappedNext = next;
    std::swap(swapped.operands, swappedNext.operands);
    return match.attempt([&] { return first.test(match, operands) && second.test(match, next); }) ||
           match.attempt([&] { return first.test(match, swapped) && second.test(match, swappedNext); });
  };
  // The 2 makes `Source::matches` go on behind both groups.
  return {2, std::move(test), joinNames({first, second})};
}

// Unlike `from`, this doesn't itself add the definition to `match.operations`.
Argument definedBy(const char *name, std::function<bool(Match &, Operation *)> test) {
  return {1,
          [=](Match &match, const MatchedOperands &operands) {
            Operation *definition = findDefinition(match, operands);
            if (!definition || !test(match, definition))
              return false;
            match.bind(name, ValueRange(definition->getResults()).take_front(1));
            return true;
          },
          [=](NameSizes &names, bool) { names.emplace(name, 1); }};
}

// Operations.

Argument from(Source source) {
  Argument::Test test = [=](Match &match, const MatchedOperands &operands) {
    Operation *definition = findDefinition(match, operands);
    if (!definition)
      return false;
    const OperationClass &expected = source.getClass();
    // The class must fit before `matches` runs, because that reads properties by the layout of the
    // expected class. Messages count from the root: the operation that defines a root operand is
    // castedOp1.
    if (definition->getName().getTypeID() != expected.typeID)
      return match.fail(definition, [&](Diagnostic &reason) {
        reason << "castedOp" << operands.depth + 1 << " is not ::" << expected.className << " type";
      });
    if (!source.matches(match, definition, operands.depth + 1))
      return false;
    // Added only after its own arguments have passed. For a root that uses A, which uses B, the
    // list is root, B, A.
    match.operations.push_back(definition);
    return true;
  };
  // The names belong to operands of the inner operation, so it doesn't matter whether the outer
  // operand is single. This call also checks the inner source.
  return {1, std::move(test), [=](NameSizes &names, bool) { source.addNames(names); }};
}

thread_local const std::source_location *currentRule = nullptr;

void refuseRule(StringRef subject, const std::string &mistake) {
  std::string place;
  // Outside of a rule the pointer is null, and the message names no place.
  if (currentRule)
    place = " in " + std::string(currentRule->file_name()) + ":" + std::to_string(currentRule->line());
  dosk::report_fatal_error("rewrite rule" + place + ": '" + subject.str() + "' " + mistake, false);
}

// Attribute arguments count as 0 groups and `either` as 2, so an attribute, a name and `either`
// together need an operation with at least 3.
void Source::check() const {
  size_t groups = 0;
  for (const Argument &argument : arguments) {
    groups += argument.groups;
    if (!argument.attributeName.empty())
      operationClass.requireAttribute(argument.attributeName);
  }
  if (groups > operationClass.description->operands.size())
    refuseRule(operationClass.getName(), "takes fewer operands");
}

void Source::addNames(NameSizes &names) const {
  // Must come before the loop, which uses `group` as an index.
  check();
  size_t group = 0;
  for (const Argument &argument : arguments) {
    // Attribute tests add no names and so skip the index. This matters behind the last operand,
    // where `group` equals the number of groups.
    if (argument.addNames)
      argument.addNames(names, operationClass.description->operands[group].isSingle());
    group += argument.groups;
  }
}

// Expects `op` to be of the class of this source, and doesn't compare the type itself.
// `operands.group` tracks the next group: for a name, an attribute and `either`, the name takes
// group 0, the attribute none, and `either` groups 1 and 2.
bool Source::matches(Match &match, Operation *op, unsigned depth) const {
  const OperationDescription &description = *operationClass.description;
  // An operation that wasn't verified may lack results.
  if (op->getNumResults() < countSingles(description.results))
    return false;
  MatchedOperands operands = {op, operationClass, depth};
  for (const Argument &argument : arguments) {
    if (argument.groups > 0)
      operands.operands = getOperandGroup(op, description, operands.group);
    // An operation that wasn't verified may also lack operands.
    bool isComplete = argument.groups == 0 || !description.operands[operands.group].isSingle() ||
                      !operands.operands.empty();
    if (!isComplete || !argument.test(match, operands))
      return false;
    operands.group += argument.groups;
  }

  if (!description.properties)
    return true;
  // Reads the stored value, because `getAttribute` would hide a missing attribute behind its
  // default. This runs last, so a failed argument is reported first.
  for (uint8_t number : description.properties->declaredAttributes) {
    const AttributeField &field = description.properties->attributes[number];
    if (field.presence == Presence::Required && !readAttribute(op, field))
      return failMissing(match, operands, field);
  }
  return true;
}

}  // namespace test::rules
