/*
 * Records the definition of an operation as plain data: each chained call appends to a list or
 * sets a flag and returns the same object. Operands, attributes and properties go into a list of
 * their kind and also into `arguments`, which keeps their common order for `build`. Relations
 * between types are stored twice, as structured entries and as predicates with a finished C++
 * condition, so both must be changed together. Conditions reach the parts through getters whose
 * names come from `toCamelCase`.
 */
#include "generator/model/OperationDefinition.h"

#include <algorithm>
#include <cctype>
#include <utility>

#include "generator/SourceWriter.h"

namespace generator {

using Definition = OperationDefinition;

// Drops underscores and capitalizes the letter after each, as well as the first one. Other letters
// keep their case, so "optAttr" also becomes "OptAttr", and "a__b" becomes "AB". Different names
// can therefore lead to the same getter name.
std::string toCamelCase(const std::string &name) {
  std::string result;
  bool startsWord = true;
  for (char character : name) {
    if (character == '_') {
      startsWord = true;
      continue;
    }
    // `std::toupper` is undefined for negative values other than EOF, which a plain `char` may
    // hold, hence the cast to `unsigned char`.
    result += startsWord ? static_cast<char>(std::toupper(static_cast<unsigned char>(character))) : character;
    startsWord = false;
  }
  return result;
}

Definition &Definition::operand(std::string name, ValueSpec values, DefinitionLocation location) {
  // The size before the insertion is the index of the new group, so this line must come before the
  // `push_back` into `operandGroups`. The same holds for `attribute` and `property`. For example,
  // an operand, an attribute and a second operand give the indices 0, 0 and 1.
  arguments.push_back({Argument::Kind::Operand, operandGroups.size()});
  operandGroups.push_back({std::move(name), std::move(values), std::move(location)});
  return *this;
}
Definition &Definition::result(std::string name, ValueSpec values, DefinitionLocation location) {
  // Results get no entry in `arguments`, which lists only operands, attributes and properties.
  resultGroups.push_back({std::move(name), std::move(values), std::move(location)});
  return *this;
}
Definition &Definition::attribute(std::string name, AttributeConstraint constraint,
                                  DefinitionLocation location) {
  arguments.push_back({Argument::Kind::Attribute, attributes.size()});
  attributes.push_back({std::move(name), std::move(constraint), std::move(location)});
  return *this;
}
Definition &Definition::property(std::string name, PropertyConstraint constraint,
                                 DefinitionLocation location) {
  arguments.push_back({Argument::Kind::Property, propertyMembers.size()});
  propertyMembers.push_back({std::move(name), std::move(constraint), std::move(location)});
  return *this;
}
Definition &Definition::derivedAttribute(std::string name, std::string type, std::string value,
                                         std::string attribute, DefinitionLocation location) {
  derivedAttributes.push_back(
      {std::move(name), std::move(type), std::move(value), std::move(attribute), std::move(location)});
  return *this;
}
Definition &Definition::region(std::string name, RegionConstraint constraint, DefinitionLocation location) {
  regionGroups.push_back({std::move(name), std::move(constraint), false, std::move(location)});
  return *this;
}
Definition &Definition::regions(std::string name, RegionConstraint constraint, DefinitionLocation location) {
  regionGroups.push_back({std::move(name), std::move(constraint), true, std::move(location)});
  return *this;
}
Definition &Definition::successor(std::string name, DefinitionLocation location) {
  successorGroups.push_back({std::move(name), false, std::move(location)});
  return *this;
}
Definition &Definition::successors(std::string name, DefinitionLocation location) {
  successorGroups.push_back({std::move(name), true, std::move(location)});
  return *this;
}

Definition &Definition::implements(std::string interface, std::vector<Method> methods,
                                   DefinitionLocation location) {
  // The entry keeps the interface's place among the traits. Its trait is default-constructed, and
  // its index is the size of `interfaces` before the insertion below. Entries for real traits keep
  // the index -1.
  traitEntries.push_back({{}, static_cast<int>(interfaces.size())});
  interfaces.push_back({std::move(interface), std::move(methods), std::move(location)});
  return *this;
}

Definition &Definition::effect(std::string kind, std::string target, std::string resource,
                               DefinitionLocation location) {
  // Only an effect without a target adds the `MemoryEffects` trait. An effect on a named part is
  // just recorded, but `statesEffects` is true in both cases because `effects` is not empty.
  if (target.empty())
    declareEffects();
  effects.push_back({std::move(kind), std::move(target), std::move(resource), std::move(location)});
  return *this;
}
Definition &Definition::noMemoryEffects() {
  declareEffects();
  return *this;
}
void Definition::declareEffects() {
  // `addTrait` doesn't look for duplicates, so without this check, two effects without a target
  // would list the trait twice.
  if (!hasTrait(MemoryEffects))
    addTrait(MemoryEffects);
}

// Appends the interface, then the speculation trait, then `MemoryEffects` unless an earlier call
// has already listed it.
Definition &Definition::pure() {
  return implements("ConditionallySpeculatable").traits(AlwaysSpeculatableImplTrait).noMemoryEffects();
}

Definition &Definition::predicate(std::string summary, std::string test, DefinitionLocation location) {
  predicates.push_back({std::move(summary), std::move(test), std::move(location)});
  return *this;
}

// Records the comparison as data and as a verifier condition. For the aspect "ElementType", the
// name "opt_attr" contributes "typeOf(op.getOptAttr())" to the argument list of a call to
// `haveSameElementType`. The aspect is thus part of a C++ function name, while `what` appears only
// in the message.
Definition &Definition::sameOf(const std::string &aspect, const std::string &what,
                               std::vector<std::string> names, DefinitionLocation location) {
  // `names` and `location` are copied here because the predicate below still needs them.
  comparisons.push_back({names, aspect, location});
  std::vector<std::string> types;
  for (const std::string &name : names)
    types.push_back("typeOf(op.get" + toCamelCase(name) + "())");
  predicates.push_back({"all of {" + joinTexts(names) + "} have same " + what,
                        "haveSame" + aspect + "({" + joinTexts(types) + "})", location});
  return *this;
}

Definition &Definition::sameTypes(std::vector<std::string> names, DefinitionLocation location) {
  // The empty transform marks a relation in which all types are equal. This entry copies the
  // arguments and must come before the next line, which moves them away. The other `same...`
  // functions add no type relation, since an equal shape or rank doesn't determine a type.
  typeRelations.push_back({names, "", true, location});
  return sameOf("Type", "type", std::move(names), std::move(location));
}
Definition &Definition::sameShapes(std::vector<std::string> names, DefinitionLocation location) {
  return sameOf("Shape", "shape", std::move(names), std::move(location));
}
Definition &Definition::sameRanks(std::vector<std::string> names, DefinitionLocation location) {
  return sameOf("Rank", "rank", std::move(names), std::move(location));
}
Definition &Definition::sameElementTypes(std::vector<std::string> names, DefinitionLocation location) {
  return sameOf("ElementType", "element type", std::move(names), std::move(location));
}
Definition &Definition::sameElementCounts(std::vector<std::string> names, DefinitionLocation location) {
  return sameOf("ElementCount", "element count", std::move(names), std::move(location));
}

Definition &Definition::typesRelate(std::string target, std::string source, std::string summary,
                                    std::string type, DefinitionLocation location) {
  // The target comes first in `names` and the source second; `relate` relies on this order. The
  // flag `false` means that the relation is checked but not used to infer the target's type.
  return relate({{std::move(target), std::move(source)}, std::move(type), false, std::move(location)},
                std::move(summary));
}
Definition &Definition::typeFrom(std::string target, std::string source, std::string summary,
                                 std::string type, DefinitionLocation location) {
  return relate({{std::move(target), std::move(source)}, std::move(type), true, std::move(location)},
                std::move(summary));
}
// Expects exactly the target and the source in `names`. The condition passes the source first: for
// the target "result", the source "input" and the transform "type", `typeFrom` yields
// "typesRelate(op.getInput(), op.getResult(), [](Type type) -> Type { return type; }, true)". For
// `typesRelate`, the last argument is left out.
Definition &Definition::relate(TypeRelation relation, std::string summary) {
  predicates.push_back({std::move(summary),
                        "typesRelate(op.get" + toCamelCase(relation.names[1]) + "(), op.get" +
                            toCamelCase(relation.names[0]) + "(), [](Type type) -> Type { return " +
                            relation.transform + "; }" + (relation.isInferred ? ", true)" : ")"),
                        relation.location});
  // Moves the relation only now, because the predicate above reads its names, transform and
  // location.
  typeRelations.push_back(std::move(relation));
  return *this;
}

Definition &Definition::form(std::string elements, DefinitionLocation location) {
  formText = std::move(elements);
  formLocation = std::move(location);
  // A separate flag, so that a form with empty text still differs from no form at all. A second
  // call replaces the first form.
  hasForm = true;
  return *this;
}
Definition &Definition::ownText() {
  hasOwnText = true;
  return *this;
}
Definition &Definition::textNeeds(std::string condition, DefinitionLocation location) {
  // Conditions accumulate, each with its own location, whereas `form` keeps only the latest text.
  textConditions.push_back({std::move(condition), std::move(location)});
  return *this;
}
Definition &Definition::lossyText() {
  hasLossyText = true;
  return *this;
}
Definition &Definition::ownPropertyText() {
  hasOwnPropertyText = true;
  return *this;
}
Definition &Definition::ownPropertyBytecode() {
  hasOwnPropertyBytecode = true;
  return *this;
}
Definition &Definition::verifier() {
  hasVerifier = true;
  return *this;
}
Definition &Definition::regionVerifier() {
  hasRegionVerifier = true;
  return *this;
}
Definition &Definition::folder() {
  hasFolder = true;
  return *this;
}
Definition &Definition::canonicalizer() {
  hasCanonicalizer = true;
  return *this;
}
Definition &Definition::builder(std::string parameters, std::string body, DefinitionLocation location) {
  ownBuilders.push_back({std::move(parameters), std::move(body), std::move(location)});
  return *this;
}
Definition &Definition::onlyOwnBuilders() {
  hasOnlyOwnBuilders = true;
  return *this;
}
Definition &Definition::members(std::string declarations) {
  memberDeclarations.push_back(std::move(declarations));
  return *this;
}
Definition &Definition::include(std::string header) {
  headers.push_back(std::move(header));
  return *this;
}
Definition &Definition::after(std::string otherClass) {
  // Holds a single class name, so the last call wins; `members` and `include` append instead.
  registeredAfter = std::move(otherClass);
  return *this;
}

bool Definition::hasTrait(const Trait &trait) const {
  // Compares names only. Entries that stand for interfaces are compared too, with the name of
  // their default-constructed trait.
  return std::any_of(traitEntries.begin(), traitEntries.end(),
                     [&](const TraitEntry &entry) { return entry.trait.name == trait.name; });
}
// Returns the first use with this name, or null. The pointer refers into `interfaces`, so a later
// call of `implements` or `pure` can invalidate it.
const Definition::InterfaceUse *Definition::findInterface(const std::string &name) const {
  for (const InterfaceUse &use : interfaces)
    if (use.name == name)
      return &use;
  return nullptr;
}
bool Definition::implementsInterface(const std::string &name) const { return findInterface(name) != nullptr; }

}  // namespace generator
