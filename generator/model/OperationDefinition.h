#pragma once

#include "generator/model/Constraints.h"
#include "generator/model/DefinitionLocation.h"
#include "generator/model/Traits.h"

namespace generator {

/// A method of an interface, or another member that is declared by name, with its body where the definition
/// gives one. Without a body it is written by hand elsewhere.
struct Method {
  std::string name;
  std::string body;

  Method(const char *name, std::string body = {}) : name(name), body(std::move(body)) {}
  Method(std::string name, std::string body = {}) : name(std::move(name)), body(std::move(body)) {}
};

/// What is particular to one class of operations. The builder calls fill it in any order, but operands,
/// attributes and properties are the arguments of the operation in the order of their calls, and so are the
/// members of every other list.
class OperationDefinition {
public:
  OperationDefinition(std::string className, std::string operationName, DefinitionLocation location)
      : className(std::move(className)),
        operationName(std::move(operationName)),
        location(std::move(location)) {}

  // What it is made of. Names are those of accessors, messages and the form; what the form never names may go
  // without.

  OperationDefinition &operand(std::string name, ValueSpec values, DefinitionLocation location = {});
  OperationDefinition &result(std::string name, ValueSpec values, DefinitionLocation location = {});
  OperationDefinition &attribute(std::string name, AttributeConstraint constraint,
                                 DefinitionLocation location = {});
  OperationDefinition &property(std::string name, PropertyConstraint constraint,
                                DefinitionLocation location = {});
  /// An attribute that is worked out when asked for: `value`, an expression over `op`, is of type `type`;
  /// `attribute` turns it into an attribute and sees it as `value`.
  OperationDefinition &derivedAttribute(std::string name, std::string type, std::string value,
                                        std::string attribute, DefinitionLocation location = {});
  OperationDefinition &region(std::string name = {}, RegionConstraint constraint = {},
                              DefinitionLocation location = {});
  /// All regions from here on; the last region group.
  OperationDefinition &regions(std::string name = {}, RegionConstraint constraint = {},
                               DefinitionLocation location = {});
  OperationDefinition &successor(std::string name, DefinitionLocation location = {});
  /// All successors from here on; the last successor group.
  OperationDefinition &successors(std::string name, DefinitionLocation location = {});

  // What it promises.

  template <class... Traits>
  OperationDefinition &traits(const Traits &...newTraits) {
    (addTrait(newTraits), ...);
    return *this;
  }
  /// An interface by its name, as in "CallOpInterface", with the methods that the class has its own version
  /// of. The signatures come from the definition of the interface.
  OperationDefinition &implements(std::string interface, std::vector<Method> methods = {},
                                  DefinitionLocation location = {});

  /// An effect on memory: "Read", "Write", "Allocate" or "Free"; on an operand, a result or the symbol that
  /// an attribute names, or on none in particular; of a resource class, by default the default one.
  OperationDefinition &effect(std::string kind, std::string target = {}, std::string resource = {},
                              DefinitionLocation location = {});
  OperationDefinition &noMemoryEffects();
  /// The same, and it may always run early.
  OperationDefinition &pure();

  // Conditions over several of its parts, checked last.

  /// `test` sees the operation's handle as `op`. The diagnostic is "failed to verify that" and the summary.
  OperationDefinition &predicate(std::string summary, std::string test, DefinitionLocation location = {});
  /// The named operands, results and typed attributes have one type. The form need to write only one of them.
  OperationDefinition &sameTypes(std::vector<std::string> names, DefinitionLocation location = {});
  /// The type of `target` follows from that of `source`: `type` turns one into the other and sees it as
  /// `type`.
  OperationDefinition &typeFrom(std::string target, std::string source, std::string summary,
                                std::string type = "type", DefinitionLocation location = {});
  /// The same, but text always writes both types and nothing is inferred.
  OperationDefinition &typesRelate(std::string target, std::string source, std::string summary,
                                   std::string type = "type", DefinitionLocation location = {});
  OperationDefinition &sameShapes(std::vector<std::string> names, DefinitionLocation location = {});
  OperationDefinition &sameRanks(std::vector<std::string> names, DefinitionLocation location = {});
  OperationDefinition &sameElementTypes(std::vector<std::string> names, DefinitionLocation location = {});
  OperationDefinition &sameElementCounts(std::vector<std::string> names, DefinitionLocation location = {});

  // Its text. Without either it has the generic form, or what its dialect makes of it.

  /// See README.md for the elements.
  OperationDefinition &form(std::string elements, DefinitionLocation location = {});
  /// `parse` and `print` are written by hand.
  OperationDefinition &ownText();
  /// Its text can't say everything that the operation may hold: without this condition, which sees the handle
  /// as `op`, it prints in the generic form. What follows from a form need not be stated.
  OperationDefinition &textNeeds(std::string condition);
  /// It prints in its own form even where that leaves something out.
  OperationDefinition &lossyText();
  /// The text of the property dictionary is written by hand: `parseProperties` and `printProperties`.
  OperationDefinition &ownPropertyText();
  /// The bytecode of the properties is written by hand: `readProperties` and `writeProperties`.
  OperationDefinition &ownPropertyBytecode();

  // Behaviour written by hand.

  OperationDefinition &verifier();
  OperationDefinition &regionVerifier();
  /// Folds to a result list when the operation has not exactly one result.
  OperationDefinition &folder();
  OperationDefinition &canonicalizer();
  /// One more `build`, after the builder and the state; a body given here sees them as `builder` and `state`.
  OperationDefinition &builder(std::string parameters, std::string body = {});
  /// Leaves out the usual ones.
  OperationDefinition &onlyOwnBuilders();
  /// Declarations as they stand in the class.
  OperationDefinition &members(std::string declarations);
  /// A header that the class needs.
  OperationDefinition &include(std::string header);
  /// Registers the class behind another one instead of at its place in the order of names.
  OperationDefinition &after(std::string otherClass);

  struct ValueGroup {
    std::string name;
    ValueSpec values;
    DefinitionLocation location;

    bool isSingle() const { return values.kind == GroupKind::Single; }
    bool isVariadic() const { return values.kind == GroupKind::Variadic || isNested(); }
    bool isNested() const { return values.kind == GroupKind::VariadicOfVariadic; }
  };
  struct AttributeMember {
    std::string name;
    AttributeConstraint constraint;
    DefinitionLocation location;
  };
  struct PropertyMember {
    std::string name;
    PropertyConstraint constraint;
    DefinitionLocation location;
  };
  struct DerivedAttribute {
    std::string name, type, value, attribute;
    DefinitionLocation location;
  };
  /// What the operation takes, in the order in which the definition names it.
  struct Argument {
    enum class Kind { Operand, Attribute, Property } kind;
    size_t index;
  };
  struct RegionGroup {
    std::string name;
    RegionConstraint constraint;
    bool isVariadic;
    DefinitionLocation location;
  };
  struct SuccessorGroup {
    std::string name;
    bool isVariadic;
    DefinitionLocation location;
  };
  struct InterfaceUse {
    std::string name;
    std::vector<Method> methods;
    DefinitionLocation location;
  };
  /// A plain trait, or the number of an interface.
  struct TraitEntry {
    Trait trait;
    int interface = -1;
  };
  struct Effect {
    std::string kind, target, resource;
    DefinitionLocation location;
  };
  struct TypeRelation {
    /// All alike; or a target, then its source.
    std::vector<std::string> names;
    /// Empty where all are alike.
    std::string transform;
    bool isInferred;
    DefinitionLocation location;
  };
  /// Values whose types are compared one with the other.
  struct Comparison {
    std::vector<std::string> names;
    DefinitionLocation location;
  };
  struct OwnBuilder {
    std::string parameters, body;
  };

  std::string className;
  /// Without the dialect's prefix.
  std::string operationName;
  DefinitionLocation location;

  std::vector<ValueGroup> operandGroups, resultGroups;
  std::vector<AttributeMember> attributes;
  std::vector<PropertyMember> propertyMembers;
  std::vector<DerivedAttribute> derivedAttributes;
  std::vector<Argument> arguments;
  std::vector<RegionGroup> regionGroups;
  std::vector<SuccessorGroup> successorGroups;
  std::vector<TraitEntry> traitEntries;
  std::vector<InterfaceUse> interfaces;
  std::vector<Effect> effects;
  std::vector<Predicate> predicates;
  std::vector<TypeRelation> typeRelations;
  std::vector<Comparison> comparisons;

  std::string formText;
  std::vector<std::string> textConditions;
  DefinitionLocation formLocation;
  bool hasForm = false, hasOwnText = false, hasFixedText = false, hasOwnPropertyText = false,
       hasOwnPropertyBytecode = false;
  bool hasVerifier = false, hasRegionVerifier = false, hasFolder = false, hasCanonicalizer = false;
  std::vector<OwnBuilder> ownBuilders;
  bool hasOnlyOwnBuilders = false;
  std::vector<std::string> memberDeclarations, headers;
  std::string registeredAfter;

  bool hasTrait(const Trait &trait) const;
  /// Whether the definition says what the operation does to memory, be it nothing.
  bool statesEffects() const { return !effects.empty() || hasTrait(MemoryEffects); }
  bool implementsInterface(const std::string &name) const;
  const InterfaceUse *findInterface(const std::string &name) const;

private:
  void addTrait(const Trait &trait) { traitEntries.push_back({trait}); }
  /// Effects of the operation as a whole stand where they are stated, those of its parts after all else.
  void declareEffects();
  /// A condition on all the named parts: `function` is given an expression for each, made by `part`.
  OperationDefinition &sameOf(const std::string &function, const std::string &what,
                              std::vector<std::string> names, DefinitionLocation location);
};

/// "opt_attr" as "OptAttr".
std::string toCamelCase(const std::string &name);

}  // namespace generator
