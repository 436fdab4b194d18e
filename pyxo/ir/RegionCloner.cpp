#include "pyxo/ir/RegionCloner.h"

namespace pyxo::detail {

Operation *RegionCloner::cloneWithoutRegions(const Operation &op) {
  dosk::SmallVector<Value, 8> values;
  for (Value operand : op.getOperands())
    values.push_back(mapping.lookupOrNull(operand));
  dosk::SmallVector<Block *, 2> successors;
  for (Block *successor : op.getSuccessors())
    successors.push_back(mapping.lookupOrDefault(successor));

  TypeRange resultTypes = op.getResultTypes();
  dosk::SmallVector<Type, 4> types(resultTypes.begin(), resultTypes.end());

  Operation *copy =
      Operation::create(op.getLoc(), op.getName(), types, values, op.getDiscardableAttrDictionary(),
                        op.getPropertiesStorage(), successors, op.getNumRegions());
  for (unsigned i = 0; i < op.getNumOperands(); ++i)
    if (Value operand = op.getOperand(i); operand && !values[i])
      unresolved.push_back({&copy->getOpOperand(i), operand});

  mapping.map(const_cast<Operation *>(&op), copy);
  for (unsigned i = 0; i < op.getNumResults(); ++i)
    mapping.map(op.getResult(i), copy->getResult(i));
  return copy;
}

Operation *RegionCloner::clone(const Operation &op) {
  Operation *copy = cloneWithoutRegions(op);
  for (unsigned i = 0; i < op.getNumRegions(); ++i)
    cloneBlocks(op.getRegion(i), copy->getRegion(i), nullptr);
  return copy;
}

void RegionCloner::cloneBlocks(Region &source, Region &destination, Block *before) {
  // The copies may go into the source itself.
  dosk::SmallVector<Block *, 4> blocks;
  for (Block &block : source)
    blocks.push_back(&block);

  // Successors may be blocks that come later.
  dosk::SmallVector<Block *, 4> copies;
  for (Block *block : blocks) {
    Block *copy = copies.emplace_back(new Block());
    mapping.map(block, copy);
    for (BlockArgument argument : block->getArguments())
      mapping.map(argument, copy->addArgument(argument.getType(), argument.getLoc()));
  }
  for (size_t i = 0; i < blocks.size(); ++i)
    for (Operation &op : *blocks[i])
      copies[i]->push_back(clone(op));
  for (Block *copy : copies)
    destination.insert(before, copy);
}

void RegionCloner::connect() {
  for (auto [operand, original] : unresolved)
    operand->set(mapping.lookupOrDefault(original));
}

}  // namespace pyxo::detail
