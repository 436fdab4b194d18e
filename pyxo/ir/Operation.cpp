#include "pyxo/ir/Operation.h"

#include <cstdlib>
#include <cstring>
#include <new>
#include <string>

#include "pyxo/ir/IRMapping.h"
#include "pyxo/ir/RegionCloner.h"

namespace pyxo {

using dosk::ArrayRef;
using dosk::MutableArrayRef;
using dosk::StringRef;

// Creation and destruction.

Operation::Operation(Location location, OperationName name, DictionaryAttr discardable, unsigned numResults,
                     unsigned numSuccessors, unsigned numRegions)
    : location(location), name(name), discardable(discardable), operands(nullptr), numResults(numResults),
      numSuccessors(numSuccessors), numRegions(numRegions) {}

Operation *Operation::create(Location location, OperationName name, TypeRange types, ValueRange values,
                             DictionaryAttr discardable, PropertyRef properties, BlockRange successors,
                             unsigned numRegions) {
  unsigned numResults = static_cast<unsigned>(types.size());
  unsigned numOperands = static_cast<unsigned>(values.size());
  OperationLayout layout = OperationLayout::compute(numResults, numOperands, static_cast<unsigned>(successors.size()),
                                                    numRegions, name.getFacts().propertyBytes);
  char *memory = static_cast<char *>(std::malloc(layout.prefix + layout.end));
  if (!memory)
    std::abort();
  auto *op = new (memory + layout.prefix)
      Operation(location, name, discardable, numResults, static_cast<unsigned>(successors.size()), numRegions);

  auto *results = reinterpret_cast<detail::ValueImpl *>(op);
  for (unsigned i = 0; i < numResults; ++i)
    new (results - 1 - i) detail::ValueImpl(types[i], detail::ValueImpl::Kind::OpResult, i);

  op->operands = reinterpret_cast<OpOperand *>(op->at(layout.operands));
  op->numOperands = op->inlineOperands = op->operandCapacity = numOperands;
  for (unsigned i = 0; i < numOperands; ++i)
    new (op->operands + i) OpOperand(op, values[i]);

  auto *blocks = reinterpret_cast<BlockOperand *>(op->at(layout.successors));
  for (unsigned i = 0; i < successors.size(); ++i)
    new (blocks + i) BlockOperand(op, successors[i]);
  auto *regions = reinterpret_cast<Region *>(op->at(layout.regions));
  for (unsigned i = 0; i < numRegions; ++i)
    new (regions + i) Region(op);
  if (name.hasProperties())
    name.getImpl()->initProperties(name, op->getPropertiesStorage(), properties);
  return op;
}

namespace {

/// Entries that the class answers for go into its properties; the others are returned as a dictionary.
DictionaryAttr takeInherentAttributes(Operation *op, NamedAttrList &attributes) {
  OperationName name = op->getName();
  if (attributes.empty() || !name.hasProperties())
    return attributes.getDictionary(op->getContext());

  NamedAttrList rest;
  bool tookSome = false;
  for (NamedAttribute entry : attributes) {
    if (name.getImpl()->getInherentAttr(op, entry.getName().getValue())) {
      name.getImpl()->setInherentAttr(op, entry.getName(), entry.getValue());
      tookSome = true;
    } else {
      rest.push_back(entry);
    }
  }
  // An entry of the wrong class has cleared its field; one that has a default is never null on an operation.
  if (tookSome)
    name.getImpl()->populateDefaultProperties(name, op->getPropertiesStorage());
  return rest.getDictionary(op->getContext());
}

}  // namespace

Operation *Operation::create(OperationState &state) {
  DictionaryAttr none = DictionaryAttr::get(state.getContext());
  Operation *op = create(state.location, state.name, TypeRange(state.types), ValueRange(state.operands), none,
                         state.getRawProperties(), BlockRange(state.successors),
                         static_cast<unsigned>(state.regions.size()));
  if (!state.attributes.empty())
    op->discardable = takeInherentAttributes(op, state.attributes);
  for (unsigned i = 0; i < state.regions.size(); ++i)
    if (state.regions[i])
      op->getRegion(i).takeBody(*state.regions[i]);
  return op;
}

Operation::~Operation() {
  for (Region &region : getRegions())
    region.~Region();
  if (name.hasProperties())
    name.getImpl()->deleteProperties(getPropertiesStorage());
  for (BlockOperand &successor : getBlockOperands())
    successor.~BlockOperand();
  for (OpOperand &operand : getOpOperands())
    operand.~OpOperand();
  if (operandCapacity != inlineOperands)
    std::free(operands);
  dropAllUses();
}

void Operation::destroy() {
  assert(!block && "an operation in a block is erased, not destroyed");
  char *memory = reinterpret_cast<char *>(this) - getLayout().prefix;
  this->~Operation();
  std::free(memory);
}

void Operation::erase() {
  if (block)
    block->remove(this);
  destroy();
}

Operation *Operation::cloneWithoutRegions(IRMapping &mapping) const {
  detail::RegionCloner cloner(mapping);
  return cloner.cloneWithoutRegions(*this);
}

Operation *Operation::clone(IRMapping &mapping) const {
  detail::RegionCloner cloner(mapping);
  Operation *copy = cloner.clone(*this);
  cloner.connect();
  return copy;
}

Operation *Operation::clone() const {
  IRMapping mapping;
  return clone(mapping);
}

// Place.

bool Operation::isProperAncestor(const Operation *other) const {
  while ((other = other->getParentOp()))
    if (other == this)
      return true;
  return false;
}

bool Operation::isBeforeInBlock(const Operation *other) const {
  assert(block && block == other->block && "operations of two blocks have no order");
  if (!block->orderIsValid)
    block->renumberOperations();
  return order < other->order;
}

void Operation::moveBefore(Operation *other) { moveBefore(other->block, other); }
void Operation::moveAfter(Operation *other) { moveBefore(other->block, other->getNextNode()); }
void Operation::moveBefore(Block *newBlock, Operation *before) {
  if (before == this)
    return;
  // One operation finds a number between its new neighbours; those of the whole block stay good.
  block->remove(this);
  newBlock->insert(before, this);
}

// Operands.

void Operation::setOperands(ValueRange values) { setOperands(0, numOperands, values); }

void Operation::setOperands(unsigned start, unsigned length, ValueRange values) {
  assert(start + length <= numOperands && "no such operands");
  unsigned newLength = static_cast<unsigned>(values.size());
  if (newLength == length) {
    for (unsigned i = 0; i < length; ++i)
      operands[start + i].set(values[i]);
    return;
  }

  // The values may come from the very operands that move.
  dosk::SmallVector<Value, 8> newValues(values.begin(), values.end());
  unsigned newCount = numOperands - length + newLength;
  unsigned tail = start + length;
  if (newCount > operandCapacity) {
    unsigned newCapacity = std::max(newCount, operandCapacity * 2);
    auto *grown = static_cast<OpOperand *>(std::malloc(newCapacity * sizeof(OpOperand)));
    if (!grown)
      std::abort();
    for (unsigned i = 0; i < newCount; ++i)
      new (grown + i) OpOperand(this, Value());
    for (unsigned i = 0; i < start; ++i)
      grown[i].moveFrom(operands[i]);
    for (unsigned i = tail; i < numOperands; ++i)
      grown[i - length + newLength].moveFrom(operands[i]);
    for (OpOperand &operand : getOpOperands())
      operand.~OpOperand();
    if (operandCapacity != inlineOperands)
      std::free(operands);
    operands = grown;
    operandCapacity = newCapacity;
  } else if (newLength < length) {
    for (unsigned i = tail; i < numOperands; ++i)
      operands[i - length + newLength].moveFrom(operands[i]);
    for (unsigned i = newCount; i < numOperands; ++i)
      operands[i].~OpOperand();
  } else {
    for (unsigned i = numOperands; i < newCount; ++i)
      new (operands + i) OpOperand(this, Value());
    for (unsigned i = numOperands; i-- > tail;)
      operands[i - length + newLength].moveFrom(operands[i]);
  }
  numOperands = newCount;
  for (unsigned i = 0; i < newLength; ++i)
    operands[start + i].set(newValues[i]);
}

void Operation::replaceUsesOfWith(Value from, Value to) {
  if (from == to)
    return;
  for (OpOperand &operand : getOpOperands())
    if (operand.get() == from)
      operand.set(to);
}

// Results.

void Operation::replaceAllUsesWith(ValueRange values) {
  assert(values.size() == numResults && "one value for each result");
  for (unsigned i = 0; i < numResults; ++i)
    getResult(i).replaceAllUsesWith(values[i]);
}

dosk::SmallVector<Operation *, 4> Operation::getUsers() const {
  dosk::SmallVector<Operation *, 4> users;
  for (OpResult result : getResults())
    for (Operation *user : result.getUsers())
      users.push_back(user);
  return users;
}

// Attributes.

std::optional<Attribute> Operation::getInherentAttr(StringRef attributeName) const {
  if (!name.hasProperties())
    return std::nullopt;
  return name.getImpl()->getInherentAttr(const_cast<Operation *>(this), attributeName);
}

void Operation::setInherentAttr(StringAttr attributeName, Attribute value) {
  name.getImpl()->setInherentAttr(this, attributeName, value);
}

void Operation::setDiscardableAttr(StringAttr attributeName, Attribute value) {
  if (!value) {
    removeDiscardableAttr(attributeName);
    return;
  }
  NamedAttrList attributes(discardable);
  attributes.set(attributeName, value);
  discardable = attributes.getDictionary(getContext());
}

void Operation::setDiscardableAttr(StringRef attributeName, Attribute value) {
  setDiscardableAttr(StringAttr::get(getContext(), attributeName), value);
}

Attribute Operation::removeDiscardableAttr(StringAttr attributeName) {
  Attribute removed = discardable.get(attributeName);
  if (!removed)
    return removed;
  NamedAttrList attributes(discardable);
  attributes.erase(attributeName);
  discardable = attributes.getDictionary(getContext());
  return removed;
}

Attribute Operation::getAttr(StringRef attributeName) const {
  if (std::optional<Attribute> inherent = getInherentAttr(attributeName))
    return *inherent;
  return discardable.get(attributeName);
}

void Operation::setAttr(StringAttr attributeName, Attribute value) {
  if (getInherentAttr(attributeName.getValue()))
    setInherentAttr(attributeName, value);
  else
    setDiscardableAttr(attributeName, value);
}

void Operation::setAttr(StringRef attributeName, Attribute value) {
  setAttr(StringAttr::get(getContext(), attributeName), value);
}

Attribute Operation::removeAttr(StringAttr attributeName) {
  if (std::optional<Attribute> inherent = getInherentAttr(attributeName.getValue())) {
    if (*inherent)
      setInherentAttr(attributeName, Attribute());
    return *inherent;
  }
  return removeDiscardableAttr(attributeName);
}

Attribute Operation::removeAttr(StringRef attributeName) {
  return removeAttr(StringAttr::get(getContext(), attributeName));
}

DictionaryAttr Operation::getAttrDictionary() const {
  if (!name.hasProperties())
    return discardable;
  NamedAttrList attributes(discardable);
  name.getImpl()->populateInherentAttrs(const_cast<Operation *>(this), attributes);
  return attributes.getDictionary(getContext());
}

// Properties.

Attribute Operation::getPropertiesAsAttribute() const {
  return name.hasProperties() ? name.getImpl()->getPropertiesAsAttr(const_cast<Operation *>(this)) : Attribute();
}

dosk::LogicalResult Operation::setPropertiesFromAttribute(Attribute value, EmitErrorFn emitError) {
  return name.getImpl()->setPropertiesFromAttr(name, getPropertiesStorage(), value, emitError);
}

void Operation::copyProperties(PropertyRef source) {
  if (name.hasProperties())
    name.getImpl()->copyProperties(getPropertiesStorage(), source);
}

// Walking.

WalkResult Operation::walkOperations(WalkOrder order, dosk::function_ref<WalkResult(Operation *)> callback) {
  if (order == WalkOrder::PreOrder) {
    WalkResult result = callback(this);
    if (result != WalkResult::Advance)
      return result == WalkResult::Skip ? WalkResult::Advance : result;
  }
  for (Region &region : getRegions()) {
    for (auto block = region.begin(); block != region.end();) {
      Block &current = *block++;
      for (auto op = current.begin(); op != current.end();) {
        Operation &nested = *op++;
        if (nested.walkOperations(order, callback) == WalkResult::Interrupt)
          return WalkResult::Interrupt;
      }
    }
  }
  return order == WalkOrder::PostOrder ? callback(this) : WalkResult::Advance;
}

// Folding, references, diagnostics.

dosk::LogicalResult Operation::fold(ArrayRef<Attribute> constants, dosk::SmallVectorImpl<OpFoldResult> &results) {
  return isRegistered() ? name.getImpl()->foldHook(this, constants, results) : dosk::failure();
}

void Operation::dropAllReferences() {
  for (OpOperand &operand : getOpOperands())
    operand.drop();
  for (Region &region : getRegions())
    region.dropAllReferences();
  for (BlockOperand &successor : getBlockOperands())
    successor.drop();
}

void Operation::dropAllUses() {
  for (OpResult result : getResults())
    while (!result.use_empty())
      result.getUses().begin()->drop();
}

InFlightDiagnostic Operation::emitOpError(dosk::Twine text) {
  return emitError() << "'" << name << "' op " << text;
}

}  // namespace pyxo
