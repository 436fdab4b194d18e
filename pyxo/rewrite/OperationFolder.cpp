#include "pyxo/rewrite/OperationFolder.h"

#include "pyxo/interfaces/DialectFoldInterface.h"
#include "pyxo/ir/Matchers.h"

namespace pyxo {

using dosk::SmallVector;
using dosk::SmallVectorImpl;

namespace {

/// What an operation is made of, apart from its regions: tells whether a fold that claims to have changed it did.
struct OperationContent {
  SmallVector<Value, 4> operands;
  DictionaryAttr discardable;
  dosk::hash_code properties;

  explicit OperationContent(Operation *op)
      : discardable(op->getDiscardableAttrDictionary()),
        properties(op->getName().getImpl()->hashProperties(op->getPropertiesStorage())) {
    for (Value operand : op->getOperands())
      operands.push_back(operand);
  }
  friend bool operator==(const OperationContent &, const OperationContent &) = default;
};

/// Whether the answers of a fold can stand in for the results. A value of another type, or a result in place of
/// itself, can't.
bool canReplaceResults(Operation *op, const SmallVectorImpl<OpFoldResult> &answers) {
  if (answers.size() != op->getNumResults())
    return false;
  for (unsigned i = 0; i < answers.size(); ++i) {
    if (!answers[i])
      return false;
    Value value = answers[i].getValue();
    if (value && (value.getType() != op->getResult(i).getType() || value.getDefiningOp() == op))
      return false;
  }
  return true;
}

}  // namespace

FoldOutcome OperationFolder::fold(Operation *op, SmallVectorImpl<Value> &replacements) {
  // Constants would fold to themselves for ever.
  if (!op->isRegistered() || op->getName().getFacts().isConstantLike)
    return FoldOutcome::Unchanged;

  SmallVector<Attribute, 4> operandConstants;
  for (Value operand : op->getOperands())
    operandConstants.push_back(operand ? getConstantValue(operand) : Attribute());

  OperationContent before(op);
  SmallVector<OpFoldResult, 4> answers;
  if (failed(op->fold(operandConstants, answers)))
    return FoldOutcome::Unchanged;
  if (answers.empty())
    return OperationContent(op) == before ? FoldOutcome::Unchanged : FoldOutcome::ChangedInPlace;
  if (!canReplaceResults(op, answers))
    return FoldOutcome::Unchanged;

  for (unsigned i = 0; i < answers.size(); ++i) {
    Value value = answers[i].getValue();
    if (!value)
      value = getOrMakeConstant(op, answers[i].getAttribute(), op->getResult(i).getType());
    if (!value) {
      // The dialect can't make the constant. Others that were made are left: nobody uses them.
      replacements.clear();
      return FoldOutcome::Unchanged;
    }
    replacements.push_back(value);
  }
  return FoldOutcome::Replaced;
}

Region *OperationFolder::getConstantRegion(Operation *op) const {
  Region *region = op->getParentRegion();
  while (region && region != limit) {
    Operation *holder = region->getParentOp();
    if (!holder || !holder->getParentRegion() || holder->getName().getFacts().isIsolatedFromAbove)
      break;
    Dialect *dialect = holder->getDialect();
    auto *folding = dialect ? dialect->getInterface<DialectFoldInterface>() : nullptr;
    if (folding && folding->shouldMaterializeInto(region))
      break;
    region = holder->getParentRegion();
  }
  return region;
}

Value OperationFolder::getOrMakeConstant(Operation *op, Attribute value, Type type) {
  Region *region = getConstantRegion(op);
  Dialect *dialect = op->getDialect();
  if (!region || !dialect)
    return Value();
  ConstantKey key{region, dialect, value, type};
  Block &entry = region->front();
  if (mergeConstants) {
    auto found = constants.find(key);
    if (found != constants.end()) {
      Operation *existing = found->second;
      Operation *place = entry.findAncestorOpInBlock(*op);
      if (existing->getBlock() == &entry && (!place || existing->isBeforeInBlock(place)))
        return existing->getResult(0);
    }
  }

  OpBuilder::InsertionGuard guard(rewriter);
  rewriter.setInsertionPointToStart(&entry);
  Operation *constant = dialect->materializeConstant(rewriter, value, type, op->getLoc());
  if (!constant || constant->getNumResults() != 1)
    return Value();
  if (mergeConstants)
    record(constant, key);
  return constant->getResult(0);
}

bool OperationFolder::visitConstant(Operation *constant) {
  if (!mergeConstants || keys.count(constant))
    return false;
  Attribute value = constant->getNumResults() == 1 ? getConstantValue(constant->getResult(0)) : Attribute();
  Region *region = value ? getConstantRegion(constant) : nullptr;
  if (!region)
    return false;

  ConstantKey key{region, constant->getDialect(), value, constant->getResult(0).getType()};
  auto found = constants.find(key);
  if (found == constants.end()) {
    record(constant, key);
    return false;
  }
  // Of two equal constants the one that comes before all uses of the other stays.
  Operation *existing = found->second;
  auto comesBefore = [&](Operation *first, Operation *second) {
    if (first->getBlock() != &region->front())
      return first->getBlock() == second->getBlock() && first->isBeforeInBlock(second);
    Operation *place = region->front().findAncestorOpInBlock(*second);
    return !place || first->isBeforeInBlock(place);
  };
  if (comesBefore(existing, constant)) {
    rewriter.replaceOp(constant, ValueRange(existing->getResults()));
    return true;
  }
  if (comesBefore(constant, existing)) {
    forget(existing);
    rewriter.replaceOp(existing, ValueRange(constant->getResults()));
    record(constant, key);
  }
  return false;
}

void OperationFolder::record(Operation *constant, const ConstantKey &key) {
  auto [entry, isNew] = constants.insert_or_assign(key, constant);
  (void)isNew;
  keys.insert_or_assign(constant, entry->first);
}

void OperationFolder::forget(Operation *op) {
  auto found = keys.find(op);
  if (found == keys.end())
    return;
  auto entry = constants.find(found->second);
  if (entry != constants.end() && entry->second == op)
    constants.erase(entry);
  keys.erase(found);
}

}  // namespace pyxo
