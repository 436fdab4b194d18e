#pragma once

#include <set>
#include <string>
#include <vector>

#include "generator/model/DefinitionLocation.h"

// Constraints: what definitions demand of a single type, attribute, property or region. The files beside this
// one contain common constraints, and functions that create others.
//
// Conditions and conversions are C++ expressions. A condition sees a type as `type`, an attribute as
// `attribute` and a property as `value`. An expression that creates a type or attribute can use `builder`, a
// `pyxo::Builder`.

namespace generator {

/// Join C++ conditions: `allOf` requires all of them, `anyOf` at least one. An empty condition always holds.
std::string allOf(std::vector<std::string> conditions);
std::string anyOf(const std::vector<std::string> &conditions);

struct TypeConstraint {
  /// Describes the expected type in diagnostics. May be empty.
  std::string summary = {};
  /// Empty if every type is allowed.
  std::string condition = {};
  /// The C++ class of the type. Getters return a `TypedValue` of this class, and the parser expects a type of
  /// this class.
  std::string cppClass = "pyxo::Type";
  /// The expression that creates the type, if only one type is allowed. The text then leaves out the type,
  /// and a result with this type needs no inference.
  std::string build = {};
  /// The headers that the C++ code above needs, such as those of interfaces. Types and attributes need none
  /// if they are built in or defined in the same library.
  std::set<std::string> headers = {};
  /// Whether the type is written without prefix and mnemonic where its class is known.
  bool hasShortForm = false;
};

/// How the form of an operation writes an attribute.
enum class AttributeText {
  /// Like any other attribute, but without its type if that is known.
  Plain,
  /// Without prefix and mnemonic.
  Short,
  /// The keyword of an enumeration's case.
  Keyword,
  /// "@name".
  SymbolName,
  /// The name of an operation, without quotes.
  OperationName,
  /// "loc(...)". If the text has no location, the attribute is the operation's place in the text.
  Location,
};

enum class Presence { Required, Optional, Defaulted };

struct AttributeConstraint {
  std::string summary = {};
  /// The class in which the operation stores the attribute. Attributes of other classes can't be stored.
  std::string storageClass = "pyxo::Attribute";
  /// A further condition on `attribute`, whose C++ class is `storageClass`.
  std::string condition = {};
  /// The plain C++ type, such as `int64_t`, that accessors and builders use instead of the attribute. Empty
  /// if there is none.
  std::string plainType = {};
  /// Converts `attribute` to the plain C++ type.
  std::string read = {};
  /// Creates the attribute from `value`, which has the plain C++ type. Empty if this is not possible.
  std::string write = {};
  /// The attribute's type, if only one is possible. The text then leaves it out.
  std::string expectedType = {};
  AttributeText text = AttributeText::Plain;
  std::set<std::string> headers = {};
  /// Whether the attribute is a flag: true if it is present, false if it is absent. Its plain C++ type is
  /// `bool`.
  bool isUnit = false;

  Presence presence = Presence::Required;
  /// The attribute that is used if none was set.
  std::string defaultValue = {};
  /// Why the constraint can't be used, if it was created from constraints that don't fit together. Each
  /// definition that uses it is refused with this reason.
  std::string fault = {};

  /// Returns this constraint with a default, in the plain C++ type. If attributes can't be created from that
  /// type, `value` must create the attribute itself.
  AttributeConstraint withDefault(std::string value) const;
};

/// A constraint on a property, which is C++ data and no attribute. `kind` is a class of
/// `pyxo/classes/PropertyKinds.h`, which stores, converts, prints and parses the property.
struct PropertyConstraint {
  std::string summary = {};
  std::string kind = {};
  /// The C++ type in which the operation stores the property.
  std::string storage = {};
  /// The C++ type that getters return and builders take.
  std::string valueType = {};
  std::string condition = {};
  /// The default. Empty if the property must be set.
  std::string defaultValue = {};
  std::set<std::string> headers = {};
  bool isOptional = false;
  /// Whether the property is a flag. In an optional part, a flag that isn't the first element has no text of
  /// its own: it is true if the part is present.
  bool isFlag = false;
  /// See `AttributeConstraint::fault`.
  std::string fault = {};

  PropertyConstraint withDefault(std::string value) const;
  /// Returns this constraint with one more condition.
  PropertyConstraint where(std::string newTest, std::string newSummary) const;
};

/// Names an enumeration, for attributes and properties that hold its cases.
struct EnumerationName {
  /// The C++ name with its namespace.
  std::string name = {};
  /// Describes a case in messages.
  std::string summary = {};
  /// The header that declares the enumeration. Only needed if no definition of the same library creates it.
  std::string header = {};
};

struct RegionConstraint {
  std::string summary = {};
  /// The exact number of blocks. A negative number allows any.
  int blocks = -1;
};

/// How many values a group of operands or results has.
enum class GroupKind { Single, Optional, Variadic, VariadicOfVariadic };

/// The type and number of the values in a group of operands or results.
struct ValueSpec {
  TypeConstraint type;
  GroupKind kind = GroupKind::Single;
  /// For VariadicOfVariadic: the name of the attribute with the length of each inner group.
  std::string sizes = {};

  ValueSpec(TypeConstraint type) : type(std::move(type)) {}
  ValueSpec(TypeConstraint type, GroupKind kind, std::string sizes = {})
      : type(std::move(type)), kind(kind), sizes(std::move(sizes)) {}
};

inline ValueSpec optional(TypeConstraint type) { return {std::move(type), GroupKind::Optional}; }
inline ValueSpec variadic(TypeConstraint type) { return {std::move(type), GroupKind::Variadic}; }
/// Any number of groups, each with any number of values. The operation stores the lengths of the groups in
/// the attribute with the name `sizes`.
inline ValueSpec variadicOfVariadic(TypeConstraint type, std::string sizes) {
  return {std::move(type), GroupKind::VariadicOfVariadic, std::move(sizes)};
}

inline AttributeConstraint optional(AttributeConstraint attribute) {
  attribute.presence = Presence::Optional;
  return attribute;
}

/// A condition on several parts of a definition.
struct Predicate {
  std::string summary = {};
  /// Sees an operation as `op`, and the parameters of an attribute or type by their names.
  std::string condition = {};
  DefinitionLocation location = {};
};

}  // namespace generator
