/*
 * Copies in two phases. The first creates the copies, enters the original blocks, arguments,
 * operations and results in `mapping`, and notes each non-null operand. The second, `connect`,
 * sets the operands, so it must run after the last copy is made, while those copies and `mapping`
 * still exist.
 */
#include "pyxo/ir/RegionCloner.h"

namespace pyxo::detail {

Operation *RegionCloner::cloneWithoutRegions(const Operation &op) {
  // Null values reserve the operand slots. Successors can be set at once, because
  // `cloneEmptyBlocks` maps all blocks of a region before any operation in them is copied.
  dosk::SmallVector<Value, 8> noValues(op.getNumOperands(), Value());
  dosk::SmallVector<Block *, 2> successors;
  for (Block *successor : op.getSuccessors())
    successors.push_back(mapping.lookupOrDefault(successor));

  TypeRange resultTypes = op.getResultTypes();
  dosk::SmallVector<Type, 4> types(resultTypes.begin(), resultTypes.end());

  Operation *copy =
      Operation::create(op.getLoc(), op.getName(), types, noValues, op.getDiscardableAttrDictionary(),
                        op.getPropertiesStorage(), successors, op.getNumRegions());
  for (unsigned i = 0; i < op.getNumOperands(); ++i)
    if (Value operand = op.getOperand(i))
      operands.push_back({&copy->getOpOperand(i), operand});

  mapping.map(const_cast<Operation *>(&op), copy);
  for (unsigned i = 0; i < op.getNumResults(); ++i)
    mapping.map(op.getResult(i), copy->getResult(i));
  return copy;
}

Operation *RegionCloner::clone(const Operation &op) {
  Operation *result = nullptr;
  Block *block = nullptr;
  Block *blockCopy = nullptr;
  // Pre-order guarantees that the parent's copy and its empty blocks exist before a nested
  // operation needs them. The outermost copy is put into no block; that is left to the caller.
  const_cast<Operation &>(op).walk<WalkOrder::PreOrder>([&](Operation *original) {
    Operation *copy = cloneWithoutRegions(*original);
    if (!result) {
      result = copy;
    } else {
      // Saves a lookup for neighbours in the same block. After a nested region the walk returns to
      // an outer block, which is looked up again.
      if (original->getBlock() != block) {
        block = original->getBlock();
        blockCopy = mapping.lookupOrNull(block);
      }
      blockCopy->push_back(copy);
    }
    for (unsigned i = 0; i < original->getNumRegions(); ++i)
      for (Block *nested : cloneEmptyBlocks(original->getRegion(i)))
        copy->getRegion(i).push_back(nested);
  });
  return result;
}

/// Creates all blocks before their operations, since an operation may have a later block as successor.
dosk::SmallVector<Block *, 4> RegionCloner::cloneEmptyBlocks(Region &source) {
  dosk::SmallVector<Block *, 4> copies;
  for (Block &block : source) {
    Block *copy = copies.emplace_back(new Block());
    mapping.map(&block, copy);
    for (BlockArgument argument : block.getArguments())
      mapping.map(argument, copy->addArgument(argument.getType(), argument.getLoc()));
  }
  return copies;
}

void RegionCloner::cloneBlocks(Region &source, Region &destination, Block *before) {
  // `destination` may be the source itself, so inserts the new blocks only after all of them are filled.
  dosk::SmallVector<Block *, 4> copies = cloneEmptyBlocks(source);
  auto copy = copies.begin();
  for (Block &block : source) {
    for (Operation &op : block)
      (*copy)->push_back(clone(op));
    ++copy;
  }
  // Each block goes directly before the same `before`, which keeps their order.
  for (Block *block : copies)
    destination.insert(before, block);
}

void RegionCloner::connect() {
  // A value without an entry is defined outside the copied code, so the copy uses the original
  // value.
  for (auto [operand, original] : operands)
    operand->set(mapping.lookupOrDefault(original));
}

}  // namespace pyxo::detail
