#pragma once

#include <optional>

#include "generator/model/Library.h"

namespace generator {

/// The index of an attribute in the definition.
using AttributeNumber = size_t;

/// Facts that follow from the definition of an operation. They are computed once, for all emitters.
class OperationFacts {
public:
  OperationFacts(const OperationDefinition &op, const LibraryDescription &library);

  const OperationDefinition &op;
  const LibraryDescription &library;

  /// The attributes in the order of the members of `Properties`.
  std::vector<AttributeNumber> sortedAttributes;
  bool hasOperandSizes;
  bool hasResultSizes;
  bool hasProperties;
  bool hasVariadicRegions;
  size_t singleRegions;

  /// How result types are inferred.
  enum class Inference {
    /// The caller gives the result types.
    None,
    /// Each constraint allows only one type.
    FromConstraints,
    /// The type of an operand or attribute, possibly changed by `inferenceTransform`.
    FromOperand,
    FromAttribute,
    /// By a function that is written by hand.
    Own,
    /// By a function that is written by hand and takes an adaptor.
    FromAdaptor,
  };
  Inference inference = Inference::None;
  /// The index of the operand or attribute.
  size_t inferenceSource = 0;
  /// A C++ expression that computes the result type from `type`.
  std::string inferenceTransform = "type";
  bool infersTypes() const { return inference != Inference::None; }
  bool infersTypesByHand() const {
    return inference == Inference::Own || inference == Inference::FromAdaptor;
  }

  /// Whether results are printed with the names of their groups, instead of numbers.
  bool namesResults() const;

  std::string fullName() const { return library.dialect + "." + op.operationName; }
  std::string qualifiedClass() const { return library.nameSpace + "::" + op.className; }
  std::string adaptorBase() const { return op.className + "GenericAdaptorBase"; }
  /// The class that stores the attributes and properties.
  std::string propertiesClass() const { return "detail::" + adaptorBase() + "::Properties"; }

  std::optional<size_t> findOperand(const std::string &name) const;
  std::optional<size_t> findResult(const std::string &name) const;
  std::optional<size_t> findAttribute(const std::string &name) const;
  std::optional<size_t> findProperty(const std::string &name) const;
  std::optional<size_t> findRegion(const std::string &name) const;
  std::optional<size_t> findSuccessor(const std::string &name) const;
  /// Whether the attribute stores the lengths for a `variadicOfVariadic` operand.
  bool isSizesAttribute(AttributeNumber number) const;
  /// The index of the attribute in `sortedAttributes`.
  size_t sortedPosition(AttributeNumber number) const;

  /// Whether the group has exactly one value, with the same index in every operation of the class.
  bool hasFixedPlace(const std::vector<OperationDefinition::ValueGroup> &groups, size_t number) const;

private:
  void findInference();
  void addRelationInference(const OperationDefinition::TypeRelation &relation);
};

/// The number of groups with exactly one value.
size_t countSingle(const std::vector<OperationDefinition::ValueGroup> &groups);

/// Returns a valid name for a C++ member: appends "_" to C++ keywords.
std::string toIdentifier(const std::string &name);
/// Returns a valid name for a C++ variable: also appends "_" to names that generated functions use
/// themselves.
std::string toVariable(const std::string &name);

}  // namespace generator
