/*
 * Folds operations to existing values or to constants, and merges equal constants that belong to
 * the same region. New constants go to the start of the region's first block, where the whole
 * region can use them. Two maps work together: `constants` leads from a key of region, dialect,
 * value and type to an operation, and `keys` leads back, so both must change in step. Entries can
 * become outdated and are therefore checked again at each lookup.
 */
#include "pyxo/rewrite/OperationFolder.h"

#include "pyxo/interfaces/DialectFoldInterface.h"
#include "pyxo/ir/Folding.h"
#include "pyxo/ir/Matchers.h"
#include "pyxo/rewrite/ChangeLog.h"

namespace pyxo {

using dosk::SmallVector;
using dosk::SmallVectorImpl;

// Leaves `op` in place on `Replaced`: the caller gets one value per result and has to substitute
// them itself.
FoldOutcome OperationFolder::fold(Operation *op, SmallVectorImpl<Value> &replacements) {
  if (!op->isRegistered())
    return FoldOutcome::Unchanged;
  // Taken before folding, because a fold that succeeds without answers may or may not have changed
  // the operation.
  detail::SavedOperation before(op);
  SmallVector<OpFoldResult, 4> answers;
  if (failed(foldWithConstants(op, answers)))
    return FoldOutcome::Unchanged;
  if (answers.empty())
    return before.isUnchanged() ? FoldOutcome::Unchanged : FoldOutcome::ChangedInPlace;

  Region *region = getConstantRegion(op);
  // Null if `op` is not in or below the first block. Any constant of the first block then comes
  // early enough.
  Operation *place = region ? region->front().findAncestorOpInBlock(*op) : nullptr;
  SmallVector<Operation *, 1> made;
  for (unsigned i = 0; i < answers.size(); ++i) {
    if (Value value = answers[i].getValue()) {
      replacements.push_back(value);
      continue;
    }
    Attribute attribute = answers[i].getAttribute();
    Type type = op->getResult(i).getType();
    auto findExisting = [&](Dialect *dialect) {
      // Finds nothing for a null region, since constants are recorded only with a region, so
      // `front()` is not reached then.
      Operation *constant = findConstant({region, dialect, attribute, type});
      return constant && constant->getBlock() == &region->front() &&
                     (!place || constant->isBeforeInBlock(place))
                 ? constant
                 : nullptr;
    };
    Operation *constant = findExisting(op->getDialect());
    if (!constant) {
      Operation *own = region ? makeFoldedConstant(op, attribute, type) : nullptr;
      // One failure gives up the whole fold. If result 0 got a new constant but result 1 can't
      // have one, the first is destroyed, which is possible because it isn't inserted yet.
      if (!own) {
        for (Operation *unused : made)
          unused->destroy();
        replacements.clear();
        return FoldOutcome::Unchanged;
      }
      // If the new constant is of another dialect, searches for an equal one of that dialect.
      constant = own->getDialect() != op->getDialect() ? findExisting(own->getDialect()) : nullptr;
      if (constant)
        own->destroy();
      else
        made.push_back(constant = own);
    }
    replacements.push_back(constant->getResult(0));
  }
  insertConstants(made, region);
  return FoldOutcome::Replaced;
}

void OperationFolder::insertConstants(dosk::ArrayRef<Operation *> made, Region *region) {
  if (made.empty())
    return;
  OpBuilder::InsertionGuard guard(rewriter);
  rewriter.setInsertionPointToStart(&region->front());
  for (Operation *constant : made) {
    Value result = constant->getResult(0);
    rewriter.insert(constant);
    // Builds the key from the constant itself, as its dialect may differ from that of the folded
    // operation.
    if (mergeConstants)
      record(constant, {region, constant->getDialect(), getConstantValue(result), result.getType()});
  }
}

// Climbs outwards until the limit, an operation that is isolated from above or has no parent
// region, or a region that its dialect wants constants in. For a loop in an isolated function,
// this gives the function's body unless the loop's dialect claims its own. Null if `op` is in no
// region.
Region *OperationFolder::getConstantRegion(Operation *op) const {
  Region *region = op->getParentRegion();
  while (region && region != limit) {
    Operation *parent = region->getParentOp();
    if (!parent || !parent->getParentRegion() || parent->getName().getFacts().isIsolatedFromAbove)
      break;
    Dialect *dialect = parent->getDialect();
    auto *folding = dialect ? dialect->getInterface<DialectFoldInterface>() : nullptr;
    if (folding && folding->shouldMaterializeInto(region))
      break;
    region = parent->getParentRegion();
  }
  return region;
}

Operation *OperationFolder::findConstant(const ConstantKey &key) {
  auto found = constants.find(key);
  if (found == constants.end())
    return nullptr;
  Operation *constant = found->second;
  Value result = constant->getResult(0);
  // The constant may have been changed or moved since it was recorded.
  if (result.getType() == key.type && getConstantValue(result) == key.value &&
      getConstantRegion(constant) == key.region)
    return constant;
  forget(constant);
  return nullptr;
}

/// Whether `first` is defined before all uses of `second`. Both constants belong to `region`.
static bool comesBefore(Operation *first, Operation *second, Region &region) {
  // Outside the first block, only the order within one shared block is known. Constants in two
  // such blocks are not merged.
  if (first->getBlock() != &region.front())
    return first->getBlock() == second->getBlock() && first->isBeforeInBlock(second);
  Operation *place = region.front().findAncestorOpInBlock(*second);
  return !place || first->isBeforeInBlock(place);
}

// Returns true if `constant` was replaced, after which it must not be used.
bool OperationFolder::mergeConstant(Operation *constant) {
  if (!mergeConstants || keys.count(constant))
    return false;
  Attribute value = constant->getNumResults() == 1 ? getConstantValue(constant->getResult(0)) : Attribute();
  Region *region = value ? getConstantRegion(constant) : nullptr;
  if (!region)
    return false;

  ConstantKey key{region, constant->getDialect(), value, constant->getResult(0).getType()};
  Operation *existing = findConstant(key);
  // If equal constants a and b follow each other in the first block and a is recorded, b is
  // replaced. If b stands before a, both stay and a remains recorded.
  if (existing && comesBefore(existing, constant, *region)) {
    rewriter.replaceOp(constant, ValueRange(existing->getResults()));
    return true;
  }
  // Prefers a constant in the first block, since it can replace constants in all blocks.
  if (!existing || existing->getBlock() != &region->front())
    record(constant, key);
  return false;
}

void OperationFolder::record(Operation *constant, const ConstantKey &key) {
  auto [entry, isNew] = constants.try_emplace(key, constant);
  // The key now leads to the new constant, so the former one must lose its way back.
  if (!isNew)
    keys.erase(std::exchange(entry->second, constant));
  keys.insert_or_assign(constant, key);
}

// Reads `op`, so it has to be called before the operation is destroyed.
void OperationFolder::forget(Operation *op) {
  if (!op->getName().getFacts().isConstantLike)
    return;
  auto found = keys.find(op);
  if (found == keys.end())
    return;
  auto entry = constants.find(found->second);
  if (entry != constants.end() && entry->second == op)
    constants.erase(entry);
  keys.erase(found);
}

}  // namespace pyxo
