#pragma once

#include <cstdint>

#include "dosk/ArrayRef.h"
#include "dosk/Result.h"
#include "dosk/StringRef.h"
#include "pyxo/ir/OpHandle.h"

// Describes an operation class that was generated from a definition, in tables of constants. The functions
// that use the tables are the same for all classes.

namespace pyxo {

class Builder;
struct PropertyTable;

struct TypeConstraint {
  /// Returns whether the type is accepted. Null if every type is accepted.
  bool (*accepts)(Type type) = nullptr;
  dosk::StringRef summary = {};
  /// Creates the only accepted type. Null if several types are accepted.
  Type (*build)(Builder &builder) = nullptr;
};

/// Accepts every type.
inline constexpr TypeConstraint uncheckedType = {};

enum class GroupKind : uint8_t { Single, Optional, Variadic, VariadicOfVariadic };

/// Operands or results that have a common name in the definition.
struct ValueGroup {
  dosk::StringRef name = {};
  GroupKind kind = GroupKind::Single;
  const TypeConstraint *type = nullptr;
  /// For `VariadicOfVariadic`: the name of the attribute with the length of each inner group.
  dosk::StringRef sizesName = {};

  constexpr bool isSingle() const { return kind == GroupKind::Single; }
};

struct RegionGroup {
  dosk::StringRef name = {};
  /// Whether the group contains all remaining regions of the operation.
  bool isVariadic = false;
  /// The number of blocks that each region must have. If it is negative, any number is valid.
  int blocks = -1;
  dosk::StringRef summary = {};
};

/// A condition for several parts of an operation. It is checked after the conditions for each part.
struct OperationPredicate {
  bool (*holds)(Operation *op);
  dosk::StringRef summary = {};
};

struct OperationDescription {
  dosk::StringRef name = {};
  dosk::ArrayRef<ValueGroup> operands = {};
  dosk::ArrayRef<ValueGroup> results = {};
  dosk::ArrayRef<RegionGroup> regions = {};
  unsigned successorGroups = 0;
  dosk::ArrayRef<OperationPredicate> predicates = {};
  /// Null for a class without properties.
  const PropertyTable *properties = nullptr;
  TextCondition hasTextFor = nullptr;
};

/// The start and the length of a group among the operands or results of an operation.
using GroupSlice = std::pair<unsigned, unsigned>;

/// Finds a group among `count` values. `sizes` contains the length of each group. If it is empty, all
/// optional and variadic groups have the same length. For an invalid operation, the result is clamped to the
/// existing values.
PYXO_EXPORT GroupSlice findGroup(dosk::ArrayRef<ValueGroup> groups, unsigned index, unsigned count,
                                 dosk::ArrayRef<int32_t> sizes);
/// Like `findGroup`, for the operands or results of an operation.
PYXO_EXPORT GroupSlice findOperandGroup(Operation *op, const OperationDescription &description,
                                        unsigned index);
PYXO_EXPORT GroupSlice findResultGroup(Operation *op, const OperationDescription &description,
                                       unsigned index);
PYXO_EXPORT OperandRange getOperandGroup(Operation *op, const OperationDescription &description,
                                         unsigned index);
PYXO_EXPORT ResultRange getResultGroup(Operation *op, const OperationDescription &description,
                                       unsigned index);
/// A group of operands that can be changed. Changes also update the segment sizes of the operation.
PYXO_EXPORT MutableOperandRange getMutableOperandGroup(Operation *op, const OperationDescription &description,
                                                       unsigned index);
PYXO_EXPORT MutableOperandRangeRange getMutableOperandGroups(Operation *op,
                                                             const OperationDescription &description,
                                                             unsigned index);

/// Checks all constraints of the definition. Stops at the first error and reports it.
PYXO_EXPORT dosk::LogicalResult verifyDescription(Operation *op, const OperationDescription &description);
/// Like `verifyDescription`, but checks only the properties. The operation might not exist yet.
PYXO_EXPORT dosk::LogicalResult verifyProperties(const OperationDescription &description,
                                                 const void *properties, Location location);

/// Calls `setName` for the first value of each group of results, with the name of the group.
PYXO_EXPORT void nameResultGroups(Operation *op, const OperationDescription &description,
                                  dosk::function_ref<void(Value, dosk::StringRef)> setName);

}  // namespace pyxo
