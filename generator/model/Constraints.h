#pragma once

#include <set>
#include <string>
#include <vector>

// What definitions say of a single type, attribute, property or region. Each constraint is one named
// constant, found in the libraries beside this file; whatever needs it refers to that constant.
//
// Tests and conversions are C++ expressions. A test of a type sees it as `type`, one of an attribute as
// `attribute`, one of a property as `value`. An expression that makes something sees a `pyxo::Builder` as
// `builder`.

namespace generator {

struct TypeConstraint {
  /// What a diagnostic says is expected. May be empty.
  std::string summary = {};
  /// Empty where every type will do.
  std::string condition = {};
  /// What values of such a type are handed out as, and what text is read as.
  std::string cppClass = "pyxo::Type";
  /// Makes the only type that passes; text then leaves the type out, and a result of it needs no inference.
  std::string build = {};
  /// Where the classes and functions above are declared, if neither in the framework's own headers nor by a
  /// definition of the library.
  std::set<std::string> headers = {};
  /// Whether its class writes its body without prefix and mnemonic where the class is known.
  bool hasShortForm = false;
  /// Why no definition can use it: it was made from constraints that don't go together.
  std::string fault = {};

  friend bool operator==(const TypeConstraint &, const TypeConstraint &) = default;
};

/// How a form writes an attribute.
enum class AttributeText {
  /// As any attribute; without its type where that is known.
  Plain,
  /// The body alone, without prefix and mnemonic.
  Short,
  /// The keyword of an enumeration's case.
  Keyword,
  /// "@name".
  SymbolName,
  /// The name of an operation, without quotes.
  OperationName,
  /// "loc(...)", or nothing: the attribute is then the place in the text.
  Location,
};

enum class Presence { Required, Optional, Defaulted };

struct AttributeConstraint {
  std::string summary = {};
  /// What the operation's properties hold it as: only attributes of this class can be stored.
  std::string storageClass = "pyxo::Attribute";
  /// What has to hold beyond that; `attribute` is of the storage class.
  std::string condition = {};
  /// What getters, setters and builders that speak of plain values take it as; empty for the attribute
  /// itself.
  std::string plainType = {};
  /// The plain value of `attribute`.
  std::string read = {};
  /// The attribute for a plain `value`; empty where it can't be set by one.
  std::string write = {};
  /// The type that text leaves out.
  std::string expectedType = {};
  AttributeText text = AttributeText::Plain;
  std::set<std::string> headers = {};
  /// Presence is its value: as a plain value it is a `bool`.
  bool isUnit = false;

  Presence presence = Presence::Required;
  /// The attribute that stands for a missing one.
  std::string defaultValue = {};
  /// See `TypeConstraint`.
  std::string fault = {};

  /// The same with a default: a plain value, or an attribute where the constraint knows no plain values.
  AttributeConstraint withDefault(std::string value) const;
};

/// A property that is no attribute. Its kind is a class of `pyxo/classes/PropertyKinds.h`, which knows how
/// such a value is stored, converted, written and read.
struct PropertyConstraint {
  std::string summary = {};
  std::string kind = {};
  /// What the operation's properties hold.
  std::string storage = {};
  /// What getters and builders speak of.
  std::string valueType = {};
  std::string condition = {};
  /// The value of a property that was never set; empty where there is none and it must be given.
  std::string defaultValue = {};
  std::set<std::string> headers = {};
  bool isOptional = false;
  /// Present means true: as the anchor of a group it has no text of its own.
  bool isFlag = false;
  /// See `TypeConstraint`.
  std::string fault = {};

  PropertyConstraint withDefault(std::string value) const;
  /// The same with one more test.
  PropertyConstraint where(std::string newTest, std::string newSummary) const;
};

/// An enumeration, which attributes and properties hold.
struct EnumerationName {
  /// With its namespace.
  std::string name = {};
  /// What messages say of its values.
  std::string summary = {};
  std::string header = {};
};

struct RegionConstraint {
  std::string summary = {};
  /// The exact number of blocks, or less than zero for any.
  int blocks = -1;
};

/// How many values a group of operands or results holds.
enum class GroupKind { Single, Optional, Variadic, VariadicOfVariadic };

/// What the values of a group are.
struct ValueSpec {
  TypeConstraint type;
  GroupKind kind = GroupKind::Single;
  /// The attribute with the lengths of the groups in a group of groups.
  std::string sizes = {};

  ValueSpec(TypeConstraint type) : type(std::move(type)) {}
  ValueSpec(TypeConstraint type, GroupKind kind, std::string sizes = {})
      : type(std::move(type)), kind(kind), sizes(std::move(sizes)) {}
};

inline ValueSpec optional(TypeConstraint type) { return {std::move(type), GroupKind::Optional}; }
inline ValueSpec variadic(TypeConstraint type) { return {std::move(type), GroupKind::Variadic}; }
/// Any number of groups of any number of values; the operation's attribute `sizes` holds their lengths.
inline ValueSpec variadicOfVariadic(TypeConstraint type, std::string sizes) {
  return {std::move(type), GroupKind::VariadicOfVariadic, std::move(sizes)};
}

inline AttributeConstraint optional(AttributeConstraint attribute) {
  attribute.presence = Presence::Optional;
  return attribute;
}

/// A condition that involves several parts of an operation.
struct Predicate {
  std::string summary = {};
  /// Sees the operation's handle as `op`.
  std::string condition = {};
};

}  // namespace generator
