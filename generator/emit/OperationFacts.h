#pragma once

#include <optional>

#include "generator/model/Library.h"

namespace generator {

/// Something that an operation's properties hold: one of its attributes, by number.
using AttributeNumber = size_t;

/// What follows from a definition, worked out once for all emitters.
class OperationFacts {
public:
  OperationFacts(const OperationDefinition &op, const LibraryDescription &library);

  const OperationDefinition &op;
  const LibraryDescription &library;

  /// In the order of the members of `Properties`.
  std::vector<AttributeNumber> sortedAttributes;
  bool hasOperandSizes;
  bool hasResultSizes;
  bool hasProperties;
  bool hasVariadicRegions;
  size_t singleRegions;

  /// How the types of results follow from the rest.
  enum class Inference {
    /// They don't.
    None,
    /// Each constraint leaves one type only.
    Built,
    /// The type of an operand, or what a relation makes of it.
    FromOperand,
    FromAttribute,
    /// By a function of the class.
    Own,
    /// The same, but that function sees an adaptor.
    FromAdaptor,
  };
  Inference inference = Inference::None;
  /// Which one; for an operand its position among the operands.
  size_t inferenceSource = 0;
  /// What the relation makes of a `type`.
  std::string inferenceTransform = "type";
  bool infersTypes() const { return inference != Inference::None; }

  /// Whether printed results are named after their groups.
  bool namesResults() const;

  std::string fullName() const { return library.dialect + "." + op.operationName; }
  std::string qualifiedClass() const { return library.nameSpace + "::" + op.className; }
  std::string adaptorBase() const { return op.className + "GenericAdaptorBase"; }

  std::optional<size_t> findOperand(const std::string &name) const;
  std::optional<size_t> findResult(const std::string &name) const;
  std::optional<size_t> findAttribute(const std::string &name) const;
  std::optional<size_t> findProperty(const std::string &name) const;
  std::optional<size_t> findRegion(const std::string &name) const;
  std::optional<size_t> findSuccessor(const std::string &name) const;
  /// Whether an attribute holds the lengths of a group of groups.
  bool isSizesAttribute(AttributeNumber number) const;
  /// The number of the attribute among the members of `Properties`.
  size_t sortedPosition(AttributeNumber number) const;

  /// The value group stands at the same place in every operation.
  bool hasFixedPlace(const std::vector<OperationDefinition::ValueGroup> &groups, size_t number) const;

private:
  void findInference();
  void addRelationInference(const OperationDefinition::TypeRelation &relation);
};

/// How many of the groups hold exactly one value.
size_t countSingle(const std::vector<OperationDefinition::ValueGroup> &groups);

/// A name that can stand for a member: words of the language get a "_".
std::string toIdentifier(const std::string &name);
/// One that can stand for a variable: so do names that generated functions give to others.
std::string toVariable(const std::string &name);

}  // namespace generator
