/*
 * Finds, edits and verifies the parts of an operation by interpreting the tables of its
 * description. Group lookup is the base of the rest: segment sizes come from the property storage
 * if the table has them, otherwise the optional and variadic groups share the values equally.
 * Slices are clamped to the existing values, so verification can run on a malformed operation and
 * report a wrong group length instead of reading out of bounds. Verification goes from properties
 * through operands, results and regions to the predicates, and the first error ends it.
 */
#include "pyxo/classes/OperationDescription.h"

#include "pyxo/classes/PropertyTable.h"
#include "pyxo/ir/Builders.h"
#include "pyxo/ir/Traits.h"
#include "pyxo/ir/Verifier.h"

namespace pyxo {

using dosk::failure;
using dosk::LogicalResult;
using dosk::StringRef;
using dosk::success;

namespace {

// Sums the lengths of the groups before `index`. A negative size counts as 0 and each length is
// cut to the values that remain, so `start` cannot pass `count` and `count - start` cannot wrap
// around. With sizes {2, -1, 5} and 4 values, the groups are {0, 2}, {2, 0} and {2, 2}. `sizes`
// must have an entry for each group up to `index`.
GroupSlice findSizedGroup(unsigned index, unsigned count, dosk::ArrayRef<int32_t> sizes) {
  unsigned start = 0;
  for (unsigned i = 0; i <= index; ++i) {
    unsigned length = std::min(sizes[i] > 0 ? static_cast<unsigned>(sizes[i]) : 0, count - start);
    if (i == index)
      return {start, length};
    start += length;
  }
  return {count, 0};
}

// The member pointer selects the operand or the result sizes of the table. An empty return value
// makes `findGroup` share the values equally.
dosk::ArrayRef<int32_t> getSizes(Operation *op, const OperationDescription &description,
                                 SegmentSizes PropertyTable::*sizes) {
  const PropertyTable *table = description.properties;
  if (!table || !(table->*sizes).count)
    return {};
  return (table->*sizes).get(static_cast<const void *>(op->getPropertiesStorage().getStorage()));
}

}  // namespace

GroupSlice findGroup(dosk::ArrayRef<ValueGroup> groups, unsigned index, unsigned count,
                     dosk::ArrayRef<int32_t> sizes) {
  if (!sizes.empty())
    return findSizedGroup(index, count, sizes);

  // Single groups take one value each and the others divide the rest. For the groups single,
  // variadic, single and 5 values, `sharedLength` is 3. The last group has `index` 2 and
  // `othersBefore` 1, so it starts at 2 - 1 + 1 * 3 = 4 and has length 1.
  unsigned single = 0, others = 0, othersBefore = 0;
  for (unsigned i = 0; i < groups.size(); ++i) {
    (groups[i].isSingle() ? single : others) += 1;
    othersBefore += i < index && !groups[i].isSingle();
  }
  // Testing `others` avoids a division by zero, and `count > single` keeps the unsigned
  // subtraction from wrapping when values are missing.
  unsigned sharedLength = others && count > single ? (count - single) / others : 0;
  // The start is clamped first so that `count - start` below cannot wrap. A group beyond the
  // existing values gets length 0.
  unsigned start = std::min(index - othersBefore + othersBefore * sharedLength, count);
  unsigned length = groups[index].isSingle() ? 1 : sharedLength;
  return {start, std::min(length, count - start)};
}

GroupSlice findOperandGroup(Operation *op, const OperationDescription &description, unsigned index) {
  return findGroup(description.operands, index, op->getNumOperands(),
                   getSizes(op, description, &PropertyTable::operandSizes));
}
GroupSlice findResultGroup(Operation *op, const OperationDescription &description, unsigned index) {
  return findGroup(description.results, index, op->getNumResults(),
                   getSizes(op, description, &PropertyTable::resultSizes));
}
OperandRange getOperandGroup(Operation *op, const OperationDescription &description, unsigned index) {
  auto [start, length] = findOperandGroup(op, description, index);
  return op->getOperands().slice(start, length);
}
ResultRange getResultGroup(Operation *op, const OperationDescription &description, unsigned index) {
  auto [start, length] = findResultGroup(op, description, index);
  return op->getResults().slice(start, length);
}

MutableOperandRange getMutableOperandGroup(Operation *op, const OperationDescription &description,
                                           unsigned index) {
  auto [start, length] = findOperandGroup(op, description, index);
  dosk::ArrayRef<int32_t> sizes = getSizes(op, description, &PropertyTable::operandSizes);
  // Without segment sizes, there is no attribute to keep in step with the length of the range.
  if (sizes.empty())
    return MutableOperandRange(op, start, length);
  // The name of the segment sizes is always the last attribute name that the class registers.
  NamedAttribute segment(op->getName().getAttributeNames().back(), Builder(op).getDenseI32ArrayAttr(sizes));
  return MutableOperandRange(op, start, length, MutableOperandRange::OperandSegment(index, segment));
}
MutableOperandRangeRange getMutableOperandGroups(Operation *op, const OperationDescription &description,
                                                 unsigned index) {
  // The lengths of the inner groups are in an attribute of their own, which `split` receives with
  // its name. An empty list stands in for an absent attribute.
  StringRef sizesName = description.operands[index].sizesName;
  Attribute sizes = op->getAttr(sizesName);
  if (!sizes)
    sizes = Builder(op).getDenseI32ArrayAttr({});
  return getMutableOperandGroup(op, description, index)
      .split(NamedAttribute(StringAttr::get(op->getContext(), sizesName), sizes));
}

namespace {

bool isSuccess(LogicalResult result) { return succeeded(result); }

bool isList(Type type) { return isa<TupleType>(type); }
bool isList(Attribute attribute) { return isa<ArrayAttr, DenseI32ArrayAttr, DenseI64ArrayAttr>(attribute); }

/// Tests a constraint. Remembers the result for lists, since many operations may share a long list. For other
/// attributes and types, testing is faster than a lookup.
template <class Constraint, class Handle>
bool satisfies(Handle value, const Constraint &constraint) {
  auto test = [&] { return constraint.accepts(value); };
  // The remembered result depends on both pointers, since the same list can satisfy one constraint
  // and fail another.
  return isList(value) ? detail::testOnce(value.getAsOpaquePointer(), &constraint, test) : test();
}

/// Checks that required attributes are present, then the constraints of attributes, then those of properties.
/// `emitError` begins the error message. With `trustsClasses`, skips constraints that every attribute of the
/// stored class satisfies.
template <class EmitError>
LogicalResult verifyPropertyTable(const PropertyTable &table, const void *properties, bool trustsClasses,
                                  const EmitError &emitError) {
  auto fieldAt = [&](uint32_t offset) { return static_cast<const char *>(properties) + offset; };
  // Presence is checked for the whole table first, so a null value in the next loop belongs to an
  // attribute that may be absent. In the returns, the comma operator first builds the message and
  // then yields `failure()`.
  for (const AttributeField &field : table.attributes)
    if (field.presence == Presence::Required && !field.attributeClass->get(fieldAt(field.offset)))
      return emitError() << "requires attribute '" << field.name << "'", failure();
  // Each number is an index into `table.attributes`, so this list decides which of several
  // violated constraints is reported.
  for (uint8_t number : table.declaredAttributes) {
    const AttributeField &field = table.attributes[number];
    Attribute value = field.attributeClass->get(fieldAt(field.offset));
    if (!value || !field.constraint || (trustsClasses && field.constraint->asksForClassAlone))
      continue;
    if (!satisfies(value, *field.constraint))
      return emitError() << "attribute '" << field.name
                         << "' failed to satisfy constraint: " << field.constraint->summary,
             failure();
  }
  for (const PropertyField &field : table.properties)
    if (field.accepts && !field.accepts(fieldAt(field.offset)))
      return emitError() << "property '" << field.name << "' failed to satisfy constraint: " << field.summary,
             failure();
  return success();
}

LogicalResult verifyType(Operation *op, const ValueGroup &group, Type type, StringRef kind, unsigned index) {
  const TypeConstraint *constraint = group.type;
  // A null type is an error unless the group accepts every type. It is tested before `satisfies`,
  // so no constraint has to handle it.
  if (!constraint || !constraint->accepts || (type && satisfies(type, *constraint)))
    return success();
  bool isVariadic = group.kind == GroupKind::Variadic || group.kind == GroupKind::VariadicOfVariadic;
  op->emitOpError() << kind << " #" << index << " must be " << (isVariadic ? "variadic of " : "")
                    << constraint->summary << ", but got " << type;
  return failure();
}

/// Checks all groups of operands or of results. `find` returns the start and the length of a group, `typeAt`
/// the type of a value.
template <class Find, class TypeAt>
LogicalResult verifyGroups(Operation *op, dosk::ArrayRef<ValueGroup> groups, StringRef kind, const Find &find,
                           const TypeAt &typeAt) {
  for (unsigned number = 0; number < groups.size(); ++number) {
    const ValueGroup &group = groups[number];
    auto [start, length] = find(number);
    // Segment sizes with the correct sum may still be wrong for a single group.
    bool isSingle = group.isSingle(), isOptional = group.kind == GroupKind::Optional;
    // Because lookup clamps its slices, a missing single value shows up here as length 0.
    if ((isSingle && length != 1) || (isOptional && length > 1)) {
      op->emitOpError() << kind << " group starting at #" << start << " requires "
                        << (isOptional ? "0 or 1" : "1") << " element, but found " << length;
      return failure();
    }
    if (group.kind == GroupKind::VariadicOfVariadic &&
        failed(OpTrait::impl::verifyValueSizeAttr(op, group.sizesName, group.name, length)))
      return failure();
    // `index` counts among all operands or results, not within the group. In the group {2, 3}, a
    // wrong second value is reported as #3.
    for (unsigned index = start; index < start + length; ++index)
      if (failed(verifyType(op, group, typeAt(index), kind, index)))
        return failure();
  }
  return success();
}

// `index` runs on across the groups, so each group starts where the previous one ended. With 3
// regions and the groups single, variadic, the first checks region 0 and the second regions 1 and
// 2.
LogicalResult verifyRegions(Operation *op, dosk::ArrayRef<RegionGroup> groups) {
  unsigned index = 0;
  for (const RegionGroup &group : groups) {
    // The minimum gives a group without a remaining region an empty range, so `getRegion` is not
    // called with an index past the end.
    unsigned end = group.isVariadic ? op->getNumRegions() : std::min(index + 1, op->getNumRegions());
    for (; index < end; ++index) {
      if (group.blocks < 0 || op->getRegion(index).size() == static_cast<size_t>(group.blocks))
        continue;
      InFlightDiagnostic error = op->emitOpError();
      error << "region #" << index;
      if (group.name.empty())
        error << " ";
      else
        error << " ('" << group.name << "') ";
      error << "failed to verify constraint: " << group.summary;
      return failure();
    }
  }
  return success();
}

}  // namespace

// Properties come first because the lookup of groups reads the segment sizes from them.
LogicalResult verifyDescription(Operation *op, const OperationDescription &description) {
  if (description.properties &&
      failed(verifyPropertyTable(*description.properties, op->getPropertiesStorage().getStorage(),
                                 /*trustsClasses=*/false, [&] { return op->emitOpError(); })))
    return failure();
  // The chain stops at the first failure, so later parts add no further errors.
  bool areValid = isSuccess(verifyGroups(
                      op, description.operands, "operand",
                      [&](unsigned number) { return findOperandGroup(op, description, number); },
                      [&](unsigned index) {
                        // A null operand has no type to ask for. The null type lets `verifyType`
                        // report it.
                        Value operand = op->getOperand(index);
                        return operand ? operand.getType() : Type();
                      })) &&
                  isSuccess(verifyGroups(
                      op, description.results, "result",
                      [&](unsigned number) { return findResultGroup(op, description, number); },
                      [&](unsigned index) { return op->getResult(index).getType(); })) &&
                  isSuccess(verifyRegions(op, description.regions));
  if (!areValid)
    return failure();
  // Predicates run last, so they can rely on groups, types and regions that have passed their
  // checks.
  for (const OperationPredicate &predicate : description.predicates)
    if (!predicate.holds(op))
      return op->emitOpError() << "failed to verify that " << predicate.summary, failure();
  return success();
}

// Builds the start of the message from the description, since there may be no operation to call
// `emitOpError` on.
LogicalResult verifyProperties(const OperationDescription &description, const void *properties,
                               Location location) {
  if (!description.properties)
    return success();
  return verifyPropertyTable(*description.properties, properties, /*trustsClasses=*/true,
                             [&] { return emitError(location) << "'" << description.name << "' op "; });
}

// For a variadic group with 3 results, `setName` gets the first one. Empty groups have no first
// value and are skipped, as are groups without a name.
void nameResultGroups(Operation *op, const OperationDescription &description,
                      dosk::function_ref<void(Value, StringRef)> setName) {
  for (unsigned number = 0; number < description.results.size(); ++number) {
    ResultRange group = getResultGroup(op, description, number);
    if (!group.empty() && !description.results[number].name.empty())
      setName(group.front(), description.results[number].name);
  }
}

}  // namespace pyxo
