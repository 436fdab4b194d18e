#pragma once

#include "generator/model/Constraints.h"
#include "generator/model/DefinitionLocation.h"
#include "generator/model/Traits.h"

namespace generator {

/// An interface method that the class implements itself. Without a C++ body, it is written by hand elsewhere.
struct Method {
  /// The name in the method table; see `InterfaceMethod::entry`.
  std::string entry;
  std::string body;

  Method(const char *entry, std::string body = {}) : entry(entry), body(std::move(body)) {}
  Method(std::string entry, std::string body = {}) : entry(std::move(entry)), body(std::move(body)) {}
};

/// The definition of one operation class. Its functions can be called in any order, but operands get the
/// order in which they were added, and so do results, regions and so on. `build` takes operands, attributes
/// and properties in the order in which they were added, whatever their kind.
class OperationDefinition {
public:
  OperationDefinition(std::string className, std::string operationName, DefinitionLocation location)
      : className(std::move(className)),
        operationName(std::move(operationName)),
        location(std::move(location)) {}

  // The parts of the operation. Accessors, messages and the form use the names. A part may have an empty name
  // if neither the form nor C++ code needs it.

  OperationDefinition &operand(std::string name, ValueSpec values, DefinitionLocation location = {});
  OperationDefinition &result(std::string name, ValueSpec values, DefinitionLocation location = {});
  OperationDefinition &attribute(std::string name, AttributeConstraint constraint,
                                 DefinitionLocation location = {});
  OperationDefinition &property(std::string name, PropertyConstraint constraint,
                                DefinitionLocation location = {});
  /// An attribute that is not stored, but computed on request, in two steps. The C++ expression `value`, such
  /// as `op.getSize()`, computes an object of the class `type`. The expression `attribute`, such as
  /// `builder.getI64IntegerAttr(value)`, converts this object to an attribute.
  OperationDefinition &derivedAttribute(std::string name, std::string type, std::string value,
                                        std::string attribute, DefinitionLocation location = {});
  OperationDefinition &region(std::string name = {}, RegionConstraint constraint = {},
                              DefinitionLocation location = {});
  /// Any number of regions. This must be the last region group.
  OperationDefinition &regions(std::string name = {}, RegionConstraint constraint = {},
                               DefinitionLocation location = {});
  OperationDefinition &successor(std::string name, DefinitionLocation location = {});
  /// Any number of successors. This must be the last successor group.
  OperationDefinition &successors(std::string name, DefinitionLocation location = {});

  // Traits, interfaces and effects.

  template <class... Traits>
  OperationDefinition &traits(const Traits &...newTraits) {
    (addTrait(newTraits), ...);
    return *this;
  }
  /// Implements an interface, such as "CallOpInterface". `methods` are the methods that the class implements
  /// itself. The definition of the interface provides their signatures.
  OperationDefinition &implements(std::string interface, std::vector<Method> methods = {},
                                  DefinitionLocation location = {});

  /// States an effect on memory. `kind` is "Read", "Write", "Allocate" or "Free". `target` is the operand or
  /// result that refers to the memory, or the attribute with its symbol; it may be empty. `resource` is the
  /// C++ class of the affected resource. If it is empty, this is `DefaultResource`.
  OperationDefinition &effect(std::string kind, std::string target = {}, std::string resource = {},
                              DefinitionLocation location = {});
  OperationDefinition &noMemoryEffects();
  /// Like `noMemoryEffects`. In addition, the operation may be executed speculatively: even where the program
  /// would not reach it.
  OperationDefinition &pure();

  // Conditions on several parts of the operation, which are checked last.

  /// `test` sees the operation as `op`. If it fails, the diagnostic is "failed to verify that", followed by
  /// the summary.
  OperationDefinition &predicate(std::string summary, std::string test, DefinitionLocation location = {});
  /// The named operands, results and typed attributes must have the same type. The form needs to write only
  /// one of these types.
  OperationDefinition &sameTypes(std::vector<std::string> names, DefinitionLocation location = {});
  /// Computes the type of `target` from the type of `source`. The last argument is a C++ expression, such as
  /// `TupleType::get(type.getContext(), {type})`, in which `type` is the type of `source`.
  OperationDefinition &typeFrom(std::string target, std::string source, std::string summary,
                                std::string type = "type", DefinitionLocation location = {});
  /// Like `typeFrom`, but only checks the types. The text must contain both types.
  OperationDefinition &typesRelate(std::string target, std::string source, std::string summary,
                                   std::string type = "type", DefinitionLocation location = {});
  OperationDefinition &sameShapes(std::vector<std::string> names, DefinitionLocation location = {});
  OperationDefinition &sameRanks(std::vector<std::string> names, DefinitionLocation location = {});
  OperationDefinition &sameElementTypes(std::vector<std::string> names, DefinitionLocation location = {});
  OperationDefinition &sameElementCounts(std::vector<std::string> names, DefinitionLocation location = {});

  // The text. Without `form` and `ownText`, the operation is printed in the generic form, unless its dialect
  // prints it.

  /// Sets the operation's form. generator/README.md lists the elements.
  OperationDefinition &form(std::string elements, DefinitionLocation location = {});
  /// `parse` and `print` are written by hand.
  OperationDefinition &ownText();
  /// A condition under which the operation's own text is complete; it sees the operation as `op`. If it
  /// fails, the operation is printed in the generic form. Conditions that follow from the form are added
  /// automatically.
  OperationDefinition &textNeeds(std::string condition, DefinitionLocation location = {});
  /// Prints the operation's own text even if the text omits a part of the operation.
  OperationDefinition &lossyText();
  /// `parseProperties` and `printProperties`, for the property dictionary, are written by hand.
  OperationDefinition &ownPropertyText();
  /// `readProperties` and `writeProperties`, for bytecode, are written by hand.
  OperationDefinition &ownPropertyBytecode();

  // Functions that are written by hand.

  OperationDefinition &verifier();
  OperationDefinition &regionVerifier();
  /// Declares `fold`. If the operation has exactly one result, `fold` returns the replacement for it.
  /// Otherwise, `fold` adds the replacements for all results to a list.
  OperationDefinition &folder();
  OperationDefinition &canonicalizer();
  /// Adds a `build` function. `parameters` follow the builder and the state, which `body` sees as `builder`
  /// and `state`. Without a body, the function is written by hand.
  OperationDefinition &builder(std::string parameters, std::string body = {},
                               DefinitionLocation location = {});
  /// Leaves out the generated `build` functions.
  OperationDefinition &onlyOwnBuilders();
  /// Adds declarations to the class.
  OperationDefinition &members(std::string declarations);
  /// Includes a header in the generated header.
  OperationDefinition &include(std::string header);
  /// Registers the class directly after another one, instead of in alphabetical order.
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
  /// An argument of `build`, by its kind and its index among the parts of this kind.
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
  /// A trait, or the index of an interface.
  struct TraitEntry {
    Trait trait;
    int interface = -1;
  };
  struct Effect {
    std::string kind, target, resource;
    DefinitionLocation location;
  };
  struct TypeRelation {
    /// The parts whose types are related: all parts with the same type or, with a `transform`, the target and
    /// the source.
    std::vector<std::string> names;
    /// The C++ expression for the type of the target. Empty if all types are the same.
    std::string transform;
    bool isInferred;
    DefinitionLocation location;
  };
  /// Parts whose types are compared with each other.
  struct Comparison {
    std::vector<std::string> names;
    /// The facts that must be the same, such as "Type" or "ElementType".
    std::string aspect;
    DefinitionLocation location;
  };
  struct OwnBuilder {
    std::string parameters, body;
    DefinitionLocation location;
  };
  struct TextCondition {
    std::string condition;
    DefinitionLocation location;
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
  std::vector<TextCondition> textConditions;
  DefinitionLocation formLocation;
  bool hasForm = false, hasOwnText = false, hasLossyText = false, hasOwnPropertyText = false,
       hasOwnPropertyBytecode = false;
  bool hasVerifier = false, hasRegionVerifier = false, hasFolder = false, hasCanonicalizer = false;
  std::vector<OwnBuilder> ownBuilders;
  bool hasOnlyOwnBuilders = false;
  std::vector<std::string> memberDeclarations, headers;
  std::string registeredAfter;

  bool hasTrait(const Trait &trait) const;
  /// Whether the definition states the memory effects, or that there are none.
  bool statesEffects() const { return !effects.empty() || hasTrait(MemoryEffects); }
  bool implementsInterface(const std::string &name) const;
  const InterfaceUse *findInterface(const std::string &name) const;

private:
  void addTrait(const Trait &trait) { traitEntries.push_back({trait}); }
  /// Adds the trait for memory effects, unless it is already listed.
  void declareEffects();
  /// Adds a relation with a `transform`.
  OperationDefinition &relate(TypeRelation relation, std::string summary);
  /// Adds the condition that the types of the named parts have the same `aspect`, which messages call `what`.
  OperationDefinition &sameOf(const std::string &aspect, const std::string &what,
                              std::vector<std::string> names, DefinitionLocation location);
};

/// Returns "OptAttr" for "opt_attr".
std::string toCamelCase(const std::string &name);

}  // namespace generator
