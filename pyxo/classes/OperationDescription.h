#pragma once

#include <cstdint>

#include "dosk/ArrayRef.h"
#include "dosk/Result.h"
#include "dosk/StringRef.h"
#include "pyxo/ir/Operation.h"

// What the framework needs to know of a class of operations that was generated from a definition: tables of
// constants. The functions that work on them stand here and beside this file, once for all classes.

namespace pyxo {

class Builder;
struct PropertyTable;

struct TypeConstraint {
  /// Null where nothing is checked.
  bool (*accepts)(Type type) = nullptr;
  dosk::StringRef summary = {};
  /// Makes the only type that passes; null where there are several.
  Type (*build)(Builder &builder) = nullptr;
};

/// Takes every type.
inline constexpr TypeConstraint uncheckedType = {};

enum class GroupKind : uint8_t { Single, Optional, Variadic, VariadicOfVariadic };

/// Operands or results that a definition names together.
struct ValueGroup {
  dosk::StringRef name = {};
  GroupKind kind = GroupKind::Single;
  const TypeConstraint *type = nullptr;
  /// The attribute that splits a group of groups.
  dosk::StringRef sizesName = {};

  constexpr bool isSingle() const { return kind == GroupKind::Single; }
};

struct RegionGroup {
  dosk::StringRef name = {};
  /// Takes in all regions from its place on.
  bool isVariadic = false;
  /// The number of blocks that each region must have; below zero for any.
  int blocks = -1;
  dosk::StringRef summary = {};
};

/// A condition over several parts of an operation, checked when each part by itself is in order.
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
};

/// The place of a group among the values of an operation: its start and its length.
using GroupSlice = std::pair<unsigned, unsigned>;

/// Finds a group among `count` values. All groups that are not single have the same length, unless `sizes`
/// gives the length of each. The answer is cut to what is there: the operation need not be valid.
PYXO_EXPORT GroupSlice findGroup(dosk::ArrayRef<ValueGroup> groups, unsigned index, unsigned count,
                                 dosk::ArrayRef<int32_t> sizes);
/// The same for groups among the operands and results of an operation.
PYXO_EXPORT GroupSlice findOperandGroup(Operation *op, const OperationDescription &description,
                                        unsigned index);
PYXO_EXPORT GroupSlice findResultGroup(Operation *op, const OperationDescription &description,
                                       unsigned index);
PYXO_EXPORT OperandRange getOperandGroup(Operation *op, const OperationDescription &description,
                                         unsigned index);
PYXO_EXPORT ResultRange getResultGroup(Operation *op, const OperationDescription &description,
                                       unsigned index);
/// An editable group, which keeps the segment sizes of the operation in step.
PYXO_EXPORT MutableOperandRange getMutableOperandGroup(Operation *op, const OperationDescription &description,
                                                       unsigned index);
PYXO_EXPORT MutableOperandRangeRange getMutableOperandGroups(Operation *op,
                                                             const OperationDescription &description,
                                                             unsigned index);

/// Everything that the definition demands, up to the first failure, which is reported.
PYXO_EXPORT dosk::LogicalResult verifyDescription(Operation *op, const OperationDescription &description);
/// The same for the properties alone, before there is an operation.
PYXO_EXPORT dosk::LogicalResult verifyProperties(const OperationDescription &description,
                                                 const void *properties, Location location);

/// Gives the first value of each group of results the name of the group.
PYXO_EXPORT void nameResultGroups(Operation *op, const OperationDescription &description,
                                  dosk::function_ref<void(Value, dosk::StringRef)> setName);

}  // namespace pyxo
