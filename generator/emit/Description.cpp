/*
 * Writes the constant tables that describe one operation class, followed by the
 * `OperationDescription` that points to them. `DescriptionEmitter::emit` starts with the text
 * condition and the tables of value groups, regions and predicates. For operations with
 * properties, the field tables and the `PropertyTable` follow. The description comes last because
 * it refers to the earlier tables by name. Names of constraints come from `SourceConstants`, which
 * collects constants while the tables are written. Attributes are numbered by their sorted
 * position, and properties continue that numbering.
 */
#include "generator/emit/Emitters.h"
#include "generator/emit/FormReference.h"

namespace generator {

namespace {

// The last case breaks out and returns after the switch. Without a `default`, a compiler can still
// warn about an enumerator that has no case.
const char *nameOf(GroupKind kind) {
  switch (kind) {
  case GroupKind::Single:
    return "GroupKind::Single";
  case GroupKind::Optional:
    return "GroupKind::Optional";
  case GroupKind::Variadic:
    return "GroupKind::Variadic";
  case GroupKind::VariadicOfVariadic:
    break;
  }
  return "GroupKind::VariadicOfVariadic";
}

const char *nameOf(Presence presence) {
  switch (presence) {
  case Presence::Required:
    return "Presence::Required";
  case Presence::Optional:
    return "Presence::Optional";
  case Presence::Defaulted:
    break;
  }
  return "Presence::Defaulted";
}

class DescriptionEmitter {
public:
  DescriptionEmitter(const OperationFacts &facts, SourceConstants &constants, SourceWriter &out)
      : facts(facts), op(facts.op), constants(constants), out(out) {}

  void emit(const std::vector<FormElement> &form) {
    std::string textCondition = emitTextCondition(facts, form, out);
    emitGroups("operandsOf", op.operandGroups);
    emitGroups("resultsOf", op.resultGroups);
    emitRegions();
    emitPredicates();
    if (facts.hasProperties) {
      emitFields();
      emitPropertyTable(form);
    }

    // `constinit` makes the compiler reject an initializer that isn't constant. Designated
    // initializers must follow the order in which `OperationDescription` declares its members, so
    // a new line belongs at its member's place.
    out.block(
        format("constinit const OperationDescription detail::$0::description = {", {facts.adaptorBase()}),
        "};", [&] {
          out.line(".name = \"$0\",", facts.fullName());
          // Matches the early return in `emitGroups`: without groups there is no table to name.
          // The tests for results, regions and predicates pair up with their tables in the same
          // way.
          if (!op.operandGroups.empty())
            out.line(".operands = operandsOf$0,", op.className);
          if (!op.resultGroups.empty())
            out.line(".results = resultsOf$0,", op.className);
          if (!op.regionGroups.empty())
            out.line(".regions = regionsOf$0,", op.className);
          if (!op.successorGroups.empty())
            out.line(".successorGroups = $0,", std::to_string(op.successorGroups.size()));
          if (!op.predicates.empty())
            out.line(".predicates = predicatesOf$0,", op.className);
          if (facts.hasProperties)
            out.line(".properties = &propertyTableOf$0,", op.className);
          if (!textCondition.empty())
            out.line(".hasTextFor = &$0,", textCondition);
        });
  }

private:
  using Kind = OperationDefinition::Argument::Kind;

  /// Writes a constant array. `emitEntries` writes one line for each element.
  template <class EmitEntries>
  void emitTable(const std::string &type, const std::string &name, const EmitEntries &emitEntries) {
    // The name comes before the class: `operandsOf` and a class `AddOp` give `constexpr ValueGroup
    // operandsOfAddOp[] = {`. Callers leave out empty tables, since C++ has no arrays of length
    // zero.
    out.block(format("constexpr $0 $2$1[] = {", {type, op.className, name}), "};", emitEntries);
  }

  void emitGroups(const std::string &name, const std::vector<OperationDefinition::ValueGroup> &groups) {
    if (groups.empty())
      return;
    emitTable("ValueGroup", name, [&] {
      for (const auto &group : groups) {
        // If `refer` returns an empty name, the entry points to `uncheckedType`. For example, an
        // optional group `rhs` then becomes `{"rhs", GroupKind::Optional, &uncheckedType},`.
        std::string constraint = constants.refer(group.values.type, group.location);
        out.line("{$0, $1, $2$3},", quote(group.name), nameOf(group.values.kind),
                 constraint.empty() ? "&uncheckedType" : "&" + constraint,
                 group.isNested() ? ", " + quote(group.values.sizes) : "");
      }
    });
  }

  void emitRegions() {
    if (op.regionGroups.empty())
      return;
    emitTable("RegionGroup", "regionsOf", [&] {
      for (const auto &group : op.regionGroups)
        out.line("{$0, $1, $2, $3},", quote(group.name), group.isVariadic ? "true" : "false",
                 std::to_string(group.constraint.blocks), quote(group.constraint.summary));
    });
  }

  void emitPredicates() {
    if (op.predicates.empty())
      return;
    emitTable("OperationPredicate", "predicatesOf", [&] {
      for (const Predicate &predicate : op.predicates) {
        // The condition is C++ text from the definition and may use `op`, the operation as its own
        // class; `maybe_unused` covers conditions that don't.
        out.block("{[](Operation *operation) -> bool {", format(" }, $0},", {quote(predicate.summary)}), [&] {
          out.line("[[maybe_unused]] $0 op(operation);", op.className);
          out.lineFrom(predicate.location, "return $0;", predicate.condition);
        });
      }
    });
  }

  /// Writes the tables of attributes and properties.
  void emitFields() {
    if (!op.attributes.empty())
      emitTable("AttributeField", "attributesOf", [&] {
        // Entries stand in sorted order, not in the order of the definition, so other tables must
        // refer to them through `sortedPosition`.
        for (size_t number : facts.sortedAttributes) {
          const auto &[name, constraint, location] = op.attributes[number];
          std::string check = constants.refer(constraint, location);
          // Leaves the brace open: an attribute with a default still adds a function that builds
          // the value. For others the entry is closed at once, and its last member keeps its
          // initial value.
          std::string field =
              format("{$0, offsetof($1, $2), &attributeClass<$3>, $4, $5",
                     {quote(name), facts.propertiesClass(), toIdentifier(name), constraint.storageClass,
                      nameOf(constraint.presence), check.empty() ? "nullptr" : "&" + check});
          if (constraint.presence == Presence::Defaulted)
            out.lineFrom(location, "$0, []([[maybe_unused]] Builder &builder) -> Attribute { return $1; }},",
                         field, constraint.defaultValue);
          else
            out.line("$0},", field);
        }
      });
    if (!op.propertyMembers.empty())
      emitTable("PropertyField", "propertiesOf", [&] {
        for (const OperationDefinition::PropertyMember &property : op.propertyMembers)
          emitPropertyField(property);
      });
  }

  /// Writes the table that refers to the tables of `emitFields`, and says how properties are stored.
  void emitPropertyTable(const std::vector<FormElement> &form) {
    std::string members = facts.propertiesClass();
    std::vector<std::string> declared, dictionary = listDictionary(form);
    // Element `i` is the place of the definition's attribute `i` in `attributesOf`. The elements
    // are `uint8_t` in braces, so a position above 255 would be a narrowing error in the generated
    // code.
    for (size_t i = 0; i < op.attributes.size(); ++i)
      declared.push_back(std::to_string(facts.sortedPosition(i)));
    if (!declared.empty())
      out.line("constexpr uint8_t declaredAttributesOf$0[] = {$1};", op.className, joinTexts(declared));
    if (!dictionary.empty())
      out.line("constexpr uint8_t dictionaryOf$0[] = {$1};", op.className, joinTexts(dictionary));

    out.block(format("constexpr PropertyTable propertyTableOf$0 = {", {op.className}), "};", [&] {
      out.line(".lifetime = &propertyLifetime<$0>,", members);
      if (!op.attributes.empty())
        out.line(".attributes = attributesOf$0,", op.className);
      if (facts.hasOperandSizes)
        out.line(".operandSizes = {offsetof($0, operandSegmentSizes), $1},", members,
                 std::to_string(op.operandGroups.size()));
      if (facts.hasResultSizes)
        out.line(".resultSizes = {offsetof($0, resultSegmentSizes), $1},", members,
                 std::to_string(op.resultGroups.size()));
      if (!op.propertyMembers.empty())
        out.line(".properties = propertiesOf$0,", op.className);
      if (!declared.empty())
        out.line(".declaredAttributes = declaredAttributesOf$0,", op.className);
      if (!dictionary.empty())
        out.line(".dictionary = dictionaryOf$0,", op.className);
    });
  }

  void emitPropertyField(const OperationDefinition::PropertyMember &property) {
    const auto &[name, constraint, location] = property;
    // Holds two initializers in one string, one that sets the default and one that compares with
    // it, so `$4` below fills two members. For storage `int64_t` and default `4`, they assign `4`
    // and compare with `int64_t(4)`.
    std::string setDefault = "nullptr, nullptr", accepts = "nullptr";
    if (!constraint.defaultValue.empty())
      setDefault = format(
          "[](void *field) { *static_cast<$0 *>(field) = $1; }, "
          "[](const void *field) { return *static_cast<const $0 *>(field) == $0($1); }",
          {constraint.storage, constraint.defaultValue});
    if (!constraint.condition.empty())
      accepts =
          format("[](const void *field) { const auto &value = *static_cast<const $0 *>(field); return $1; }",
                 {constraint.storage, constraint.condition});
    out.lineFrom(location, "{$0, offsetof($1, $2), &propertyKind<$3>, $4, $5, $6},", quote(name),
                 facts.propertiesClass(), toIdentifier(name), constraint.kind, setDefault, accepts,
                 quote(constraint.summary));
  }

  /// Returns the indices of the attributes and properties in the property dictionary, in the order of the
  /// definition. If the form has `prop-dict`, these are the ones that no other element writes; otherwise all.
  std::vector<std::string> listDictionary(const std::vector<FormElement> &form) {
    std::vector<std::string> result;
    std::map<std::string, unsigned> written;
    // Without `prop-dict`, `written` stays empty and the tests below let everything through.
    if (hasElement(form, FormElement::Kind::PropertyDictionary))
      written = countWritten(op, form);
    for (const auto &[kind, index] : op.arguments) {
      if (kind == Kind::Attribute && !written.count(op.attributes[index].name))
        result.push_back(std::to_string(facts.sortedPosition(index)));
      // Properties are numbered after the attributes: with two attributes, the first property has
      // index 2.
      if (kind == Kind::Property && !written.count(op.propertyMembers[index].name))
        result.push_back(std::to_string(op.attributes.size() + index));
    }
    return result;
  }

  const OperationFacts &facts;
  const OperationDefinition &op;
  SourceConstants &constants;
  SourceWriter &out;
};

}  // namespace

// Expects `out` to be in the library's namespace already, since names such as `detail::` are
// relative to it. `constants` gains the constraints that the tables use, so it has to be emitted
// afterwards.
void emitDescription(const OperationFacts &facts, const std::vector<FormElement> &form,
                     SourceConstants &constants, SourceWriter &out) {
  DescriptionEmitter(facts, constants, out).emit(form);
}

}  // namespace generator
