/*
 * Creates, changes, walks and destroys operations. An operation shares one block of arena memory
 * with its parts: properties and results lie before it, and operands, successors and regions
 * behind it. Creation and destruction therefore have to agree on the layout. Operands move to a
 * separate array when they outgrow their place, and properties live in the context if the
 * operation was created before its class was registered. Lookups of an attribute by name ask the
 * properties first and the dictionary of discardable attributes second.
 */
#include "pyxo/ir/Operation.h"

#include <cstdlib>
#include <new>

#include "dosk/Process.h"
#include "pyxo/interfaces/DialectFoldInterface.h"
#include "pyxo/ir/ContextImpl.h"
#include "pyxo/ir/IRMapping.h"
#include "pyxo/ir/OperationArena.h"
#include "pyxo/ir/RegionCloner.h"

namespace pyxo {

using dosk::ArrayRef;
using dosk::MutableArrayRef;
using dosk::StringRef;

// Creation and destruction.

inline Operation::Operation(Location location, OperationName name, DictionaryAttr discardable,
                            unsigned numOperands, unsigned numResults, unsigned numSuccessors,
                            unsigned numRegions, unsigned offsetInChunk)
    : sharedBlock(&Block::none),
      location(location),
      name(name),
      discardable(discardable),
      numOperands(numOperands),
      inlineOperands(numOperands),
      numResults(numResults),
      numSuccessors(std::min(numSuccessors, countedElsewhere) & countedElsewhere),
      numRegions(std::min(numRegions, countedElsewhere) & countedElsewhere),
      hasGrownOperands(false),
      wasUnregistered(!name.isRegistered()),
      offsetInChunk(offsetInChunk & 0x3FFF) {}

Operation *Operation::create(Location location, OperationName name, ArrayRef<Type> types,
                             ArrayRef<Value> values, DictionaryAttr discardable, PropertyRef properties,
                             ArrayRef<Block *> successors, unsigned numRegions) {
  // The bitwise or exceeds 32 bits exactly if one of the sizes does, so one comparison checks all
  // three. The counts are narrowed to `unsigned` below.
  if ((types.size() | values.size() | successors.size()) > UINT32_MAX) [[unlikely]]
    dosk::report_fatal_error("an operation can't have that many results, operands or successors");
  // `discardable` is never left null here, because functions such as `getAttr` look names up in it
  // without a check.
  if (!discardable)
    discardable = DictionaryAttr::get(name.getContext());
  auto numResults = static_cast<unsigned>(types.size());
  auto numOperands = static_cast<unsigned>(values.size());
  auto make = [&](unsigned numSuccessors, unsigned regionCount) __attribute__((always_inline)) {
    OperationLayout layout = OperationLayout::compute(numResults, numOperands, numSuccessors, regionCount,
                                                      name.getFacts().propertyBytes);
    size_t size = layout.prefix + layout.end;
    uint32_t offset;
    char *memory = OperationArena::allocate(
        size, offset, OperationLayout::needsWideAlignment(name.getFacts().propertyBytes));
    // The operation doesn't begin at the start of the memory, but `prefix` bytes behind it.
    // `destroy` subtracts the same number to release the block.
    auto *op = new (memory + layout.prefix)
        Operation(location, name, discardable, numOperands, numResults, numSuccessors, regionCount, offset);

    auto *results = reinterpret_cast<detail::ResultImpl *>(op);
    // Results are laid out backwards: result 0 is directly before the operation, result 1 before
    // that. The place of a result thus depends on its index alone, not on the number of results.
    for (unsigned i = 0; i < numResults; ++i)
      new (results - 1 - i) detail::ResultImpl(types[i], i);
    auto *operands = reinterpret_cast<OpOperand *>(op + 1);
    for (unsigned i = 0; i < numOperands; ++i)
      new (operands + i) OpOperand(i, /*isInGrownArray=*/false, values[i]);

    // The fields in the operation are narrow and stop at `countedElsewhere`. If one of the two
    // counts reaches that value, both real counts are stored behind the operands. Code that needs
    // a count has to handle this case.
    if (numSuccessors >= countedElsewhere || regionCount >= countedElsewhere)
      *reinterpret_cast<PartCounts *>(op->at(layout.counts)) = {numSuccessors, regionCount};
    auto *blocks = reinterpret_cast<BlockOperand *>(op->at(layout.successors));
    for (unsigned i = 0; i < numSuccessors; ++i)
      new (blocks + i) BlockOperand(op, successors[i]);
    auto *regions = reinterpret_cast<Region *>(op->at(layout.regions));
    for (unsigned i = 0; i < regionCount; ++i)
      new (regions + i) Region(op);
    // The properties are at the very start of the memory, before the results.
    if (name.hasProperties())
      name.getImpl()->initProperties(name, PropertyRef(name.getPropertiesTypeID(), memory), properties);
    return op;
  };
  // Most operations have no successors and no regions. Passing constants for them lets the compiler simplify
  // the computation of the layout.
  return successors.empty() && numRegions == 0 ? make(0, 0)
                                               : make(static_cast<unsigned>(successors.size()), numRegions);
}

namespace {

/// Moves inherent attributes into the properties of the operation. Returns the others as a dictionary.
DictionaryAttr takeInherentAttributes(Operation *op, NamedAttrList &attributes) {
  OperationName name = op->getName();
  ArrayRef<StringAttr> currentNames = name.getAttributeNames();
  auto isCurrent = [&](NamedAttribute entry) {
    return std::find(currentNames.begin(), currentNames.end(), entry.getName()) != currentNames.end();
  };
  // Collects the entries that the properties refuse. These stay discardable.
  NamedAttrList rest;
  bool tookSome = false, tookOlder = false;
  for (NamedAttribute entry : attributes) {
    if (name.getImpl()->setInherentAttr(op, entry.getName(), entry.getValue())) {
      tookSome = true;
      // An accepted name that isn't in the current list of the class counts as an older one. The
      // second pass is needed because the older entry may come later in the list and overwrite the
      // current one.
      tookOlder |= !isCurrent(entry);
    } else {
      rest.push_back(entry);
    }
  }
  // Some attributes are also accepted under an older name. If both names occur, the entry with the current
  // name wins.
  if (tookOlder)
    for (NamedAttribute entry : attributes)
      if (isCurrent(entry))
        name.getImpl()->setInherentAttr(op, entry.getName(), entry.getValue());
  // An attribute of the wrong class clears its property. This sets the default again, if there is one.
  if (tookSome)
    name.getImpl()->populateDefaultProperties(name, op->getPropertiesStorage());
  return rest.getDictionary(op->getContext());
}

}  // namespace

Operation *Operation::create(OperationState &state) {
  // The list in the state can mix inherent and discardable attributes. Without properties there is
  // nothing to sort out, and the whole list becomes the dictionary at once.
  bool mayHaveInherent = state.name.hasProperties() && !state.attributes.empty();
  DictionaryAttr discardable;
  if (!mayHaveInherent)
    discardable = state.attributes.getDictionary(state.getContext());
  Operation *op =
      create(state.location, state.name, state.types, state.operands, discardable, state.getRawProperties(),
             state.successors, static_cast<unsigned>(state.regions.size()));
  // Needs the finished operation, since the inherent attributes are written into its properties.
  // They are applied after the raw properties of the state, so an attribute in the list wins over
  // them.
  if (mayHaveInherent)
    op->discardable = takeInherentAttributes(op, state.attributes);
  MutableArrayRef<Region> regions = op->getRegions();
  // A null entry in the state leaves the region with that index empty.
  for (size_t i = 0; i < regions.size(); ++i)
    if (state.regions[i])
      regions[i].takeBlocks(*state.regions[i]);
  return op;
}

// Leaves the memory itself to `destroy`. Operations that still use the results aren't destroyed;
// they lose these operands.
Operation::~Operation() {
  for (Region &region : getRegions())
    region.~Region();
  if (name.hasProperties()) {
    // The memory of such an operation was laid out before the class was known, so its properties
    // are kept in a map in the context. The map may have no entry if nobody asked for them.
    if (wasUnregistered) [[unlikely]]
      getContext()->getImpl().lateProperties.destroy(this);
    else
      name.getImpl()->deleteProperties(getPropertiesStorage());
  }
  for (BlockOperand &successor : getBlockOperands())
    successor.~BlockOperand();
  for (OpOperand &operand : getOpOperands())
    operand.~OpOperand();
  // The operands had to be destroyed first, because they are stored in this array.
  if (hasGrownOperands)
    std::free(detail::GrownOperands::of(getFirstOperand()));
  dropAllUses();
}

void Operation::destroy() {
  if (getBlock()) [[unlikely]]
    dosk::report_fatal_error("destroying an operation that is in a block, from which it has to be erased");
  // The layout and the offset are read from the operation, so they must be fetched before the
  // destructor ends its lifetime.
  OperationLayout layout = getLayout();
  uint32_t offset = offsetInChunk;
  this->~Operation();
  OperationArena::release(reinterpret_cast<char *>(this) - layout.prefix, layout.prefix + layout.end, offset);
}

void Operation::erase() {
  // Also accepts an operation that isn't in a block, which makes this the general way to get rid
  // of one.
  if (getBlock())
    remove();
  destroy();
}

Operation *Operation::cloneWithoutRegions(IRMapping &mapping) const {
  detail::RegionCloner cloner(mapping);
  Operation *copy = cloner.cloneWithoutRegions(*this);
  cloner.connect();
  return copy;
}

Operation *Operation::clone(IRMapping &mapping) const {
  detail::RegionCloner cloner(mapping);
  Operation *copy = cloner.clone(*this);
  cloner.connect();
  return copy;
}

// The mapping starts empty and is lost on return. A caller that needs the mapping afterwards has
// to pass its own.
Operation *Operation::clone() const {
  IRMapping mapping;
  return clone(mapping);
}

// Position.

bool Operation::isProperAncestor(const Operation *other) const {
  // Starts with the parent, so an operation isn't its own proper ancestor.
  while ((other = other->getParentOp()))
    if (other == this)
      return true;
  return false;
}

void Operation::moveBefore(Operation *other) { moveBefore(other->getBlock(), other); }
// If this operation already follows `other`, the next node is this operation, and the call below
// returns without a change.
void Operation::moveAfter(Operation *other) { moveBefore(other->getBlock(), other->getNextNode()); }
void Operation::moveBefore(Block *newBlock, Operation *before) {
  // Without this check, `remove` would take `before` out of the block, and `insert` would have no
  // valid position.
  if (before == this)
    return;
  if (getBlock())
    remove();
  newBlock->insert(before, this);
}

// Operands.

void Operation::setOperands(ValueRange values) { setOperands(0, numOperands, values); }

// The number of operands that fit without a new array. `inlineOperands` keeps the count from
// creation, so places that became free by erasing operands can be used again.
unsigned Operation::getOperandCapacity() const {
  return hasGrownOperands ? static_cast<unsigned>(detail::GrownOperands::of(getFirstOperand())->capacity)
                          : inlineOperands;
}

// Moves the operands to a larger array. `capacity` must be at least the current number of
// operands. Pointers to the old operands become invalid.
void Operation::growOperands(unsigned capacity) {
  // One allocation holds the header and the operands behind it, so the header can be found from
  // the first operand.
  auto *array = static_cast<detail::GrownOperands *>(
      std::malloc(sizeof(detail::GrownOperands) + capacity * sizeof(OpOperand)));
  if (!array)
    dosk::reportOutOfMemory();
  array->owner = this;
  array->capacity = capacity;
  OpOperand *operands = getFirstOperand(), *grown = array->getOperands();
  for (unsigned i = 0; i < numOperands; ++i) {
    new (grown + i) OpOperand(i, /*isInGrownArray=*/true, Value());
    grown[i].moveFrom(operands[i]);
    operands[i].~OpOperand();
  }
  // Frees an array from an earlier growth; inline operands belong to the memory of the operation.
  // The pointer to the new array is then written directly behind the operation, over the place of
  // the first inline operand. This must wait until the loop has moved the operands out.
  if (hasGrownOperands)
    std::free(detail::GrownOperands::of(operands));
  *reinterpret_cast<OpOperand **>(at(sizeof(Operation))) = grown;
  hasGrownOperands = 1;
}

void Operation::setOperands(unsigned start, unsigned length, ValueRange values) {
  // `start` and `length` may be outdated if operands were erased in the meantime.
  start = std::min(start, numOperands);
  // With 5 operands, a start of 4 and a length of 3, the length becomes 1. This also keeps the
  // subtractions below from wrapping around.
  length = std::min(length, numOperands - start);
  // Copies the values, since the range may refer to the operands that change below.
  dosk::SmallVector<Value, 8> newValues(values.begin(), values.end());
  unsigned newLength = static_cast<unsigned>(values.size());
  unsigned newCount = numOperands - length + newLength;
  // Doubling keeps repeated appending cheap: if 4 places are full and a fifth is needed, the new
  // array has 8.
  if (newCount > getOperandCapacity())
    growOperands(std::max(newCount, getOperandCapacity() * 2));

  // Must be read after growing, which moves the operands. Example: replacing `b` in [a, b, c, d]
  // by x, y, z gives a count of 6. Places 4 and 5 are created empty, d moves from 3 to 5, c from 2
  // to 4, and places 1 to 3 are set. Replacing b and c by x moves d from 3 to 2 and destroys place
  // 3.
  OpOperand *operands = getFirstOperand();
  for (unsigned i = numOperands; i < newCount; ++i)
    new (operands + i) OpOperand(i, hasGrownOperands, Value());
  // Moves the operands behind the replaced ones. Begins at the end if they move towards it, so that none is
  // overwritten.
  if (newLength > length)
    for (unsigned i = numOperands; i-- > start + length;)
      operands[i - length + newLength].moveFrom(operands[i]);
  else if (newLength < length)
    for (unsigned i = start + length; i < numOperands; ++i)
      operands[i - length + newLength].moveFrom(operands[i]);
  for (unsigned i = newCount; i < numOperands; ++i)
    operands[i].~OpOperand();
  // The loops above need the old count, so it is updated after them.
  numOperands = newCount;
  for (unsigned i = 0; i < newLength; ++i)
    operands[start + i].set(newValues[i]);
}

// Results.

void Operation::replaceAllUsesWith(ValueRange values) {
  // Checked before the first replacement, so a mismatch never leaves the results half replaced.
  if (values.size() != numResults)
    dosk::report_fatal_error("replacing the results of an operation by another number of values");
  for (unsigned i = 0; i < numResults; ++i)
    getResult(i).replaceAllUsesWith(values[i]);
}

// An operation that uses several results occurs several times. The list is a copy, so the caller
// may change uses while going through it.
dosk::SmallVector<Operation *, 4> Operation::getUsers() const {
  dosk::SmallVector<Operation *, 4> users;
  for (OpResult result : getResults())
    for (Operation *user : result.getUsers())
      users.push_back(user);
  return users;
}

// Attributes.

std::optional<Attribute> Operation::getInherentAttr(StringRef attributeName) const {
  // No value means that the name isn't inherent. That differs from a null attribute, which means
  // an inherent attribute that isn't set.
  if (!name.hasProperties())
    return std::nullopt;
  return name.getImpl()->getInherentAttr(const_cast<Operation *>(this), attributeName);
}

void Operation::setInherentAttr(StringAttr attributeName, Attribute value) {
  // The hook's answer whether it accepted the name is dropped. Callers that aren't sure ask
  // `getInherentAttr` first, as `setAttr` does.
  name.getImpl()->setInherentAttr(this, attributeName, value);
}

void Operation::setDiscardableAttrs(DictionaryAttr attributes) {
  NamedAttrList entries(attributes);
  // If the operation was created before its class was registered, this moves inherent attributes into the
  // properties, so that they are kept.
  (void)getPropertiesStorage();
  discardable = takeInherentAttributes(this, entries);
}

Attribute Operation::getAttr(StringRef attributeName) const {
  // An inherent attribute that isn't set gives null here, and the dictionary isn't searched.
  if (std::optional<Attribute> inherent = getInherentAttr(attributeName))
    return *inherent;
  return discardable.get(attributeName);
}

void Operation::setAttr(StringAttr attributeName, Attribute value) {
  // Tests whether the name is inherent, not whether the attribute is set. An unset one therefore
  // goes into the properties too, and not into the dictionary.
  if (getInherentAttr(attributeName.getValue()))
    return setInherentAttr(attributeName, value);
  NamedAttrList attributes(discardable);
  // A null value removes the entry. Dictionaries are immutable, so the change is made in a list,
  // from which a new dictionary is built.
  value ? attributes.set(attributeName, value) : attributes.erase(attributeName);
  discardable = attributes.getDictionary(getContext());
}

void Operation::setAttr(StringRef attributeName, Attribute value) {
  setAttr(StringAttr::get(getContext(), attributeName), value);
}

Attribute Operation::removeAttr(StringAttr attributeName) {
  if (std::optional<Attribute> inherent = getInherentAttr(attributeName.getValue())) {
    // Returns the old value in both cases; null means that there was nothing to remove.
    if (*inherent)
      setInherentAttr(attributeName, Attribute());
    return *inherent;
  }
  Attribute removed = discardable.get(attributeName);
  if (removed)
    setAttr(attributeName, Attribute());
  return removed;
}

Attribute Operation::removeAttr(StringRef attributeName) {
  return removeAttr(StringAttr::get(getContext(), attributeName));
}

DictionaryAttr Operation::getAttrDictionary() const {
  if (!name.hasProperties())
    return discardable;
  // Builds a merged dictionary on each call. Later changes of the operation don't show up in it.
  NamedAttrList attributes(getDiscardableAttrDictionary());
  name.getImpl()->populateInherentAttrs(const_cast<Operation *>(this), attributes);
  return attributes.getDictionary(getContext());
}

// Properties.

PropertyRef Operation::getLateProperties() const {
  return getContext()->getImpl().lateProperties.get(const_cast<Operation *>(this));
}

Attribute Operation::getPropertiesAsAttribute() const {
  return name.hasProperties() ? name.getImpl()->getPropertiesAsAttr(const_cast<Operation *>(this))
                              : Attribute();
}

void Operation::copyProperties(PropertyRef source) {
  if (name.hasProperties())
    name.getImpl()->copyProperties(getPropertiesStorage(), source);
}

// Walking.

WalkResult Operation::walkOperations(WalkOrder order, dosk::function_ref<WalkResult(Operation *)> callback) {
  // Most operations have no regions. For them, only the callback has to run.
  if (numRegions == 0)
    return callback(this) == WalkResult::Interrupt ? WalkResult::Interrupt : WalkResult::Advance;
  // An operation whose regions are being visited, and what remains to be visited in them. The walk keeps a
  // list of these instead of using recursion, so that no nesting depth can exhaust the stack.
  struct OpenOperation {
    Operation *op;
    MutableArrayRef<Region> regions;
    Block *block = nullptr;
    Operation *next = nullptr;

    /// Returns the next operation; null at the end. Advances at once, because the callback may erase the
    /// returned operation.
    Operation *takeNext() {
      // Goes from regions to blocks to operations until it finds one. An empty block or region
      // leaves `next` null, and the loop continues with what follows.
      while (!next) {
        if (block) {
          next = block->operations.getFirst();
          block = block->getNextNode();
        } else if (!regions.empty()) {
          block = regions.front().blocks.getFirst();
          regions = regions.drop_front();
        } else {
          return nullptr;
        }
      }
      // `next` already refers to the following sibling when the callback runs. The callback may
      // erase the operation it was given, but not that sibling.
      return std::exchange(next, next->getNextNode());
    }
  };
  dosk::SmallVector<OpenOperation, 4> openOperations;

  // Example: an operation P contains a, b and d, and b contains c. Pre-order calls P, a, b, c, d;
  // post-order calls a, c, b, d, P.
  for (Operation *op = this;;) {
    WalkResult result = order == WalkOrder::PreOrder ? callback(op) : WalkResult::Advance;
    // In pre-order, the operation is read again after the callback returned `Advance`. A callback
    // that erases the operation must therefore return another result, which also keeps the walk
    // out of its regions.
    if (result == WalkResult::Advance && op->numRegions != 0)
      openOperations.push_back({op, op->getRegions()});
    else if (order == WalkOrder::PostOrder)
      result = callback(op);
    if (result == WalkResult::Interrupt)
      return result;

    // Finds the next operation. Removes open operations in which everything was visited.
    while (true) {
      if (openOperations.empty())
        return WalkResult::Advance;
      op = openOperations.back().takeNext();
      if (op)
        break;
      // The entry is removed before the post-order callback runs, and the operation isn't read
      // afterwards, so the callback may erase it.
      Operation *seen = openOperations.back().op;
      openOperations.pop_back();
      if (order == WalkOrder::PostOrder && callback(seen) == WalkResult::Interrupt)
        return WalkResult::Interrupt;
    }
  }
}

// Folding, references, diagnostics.

dosk::LogicalResult Operation::fold(ArrayRef<Attribute> constants,
                                    dosk::SmallVectorImpl<OpFoldResult> &results) {
  // Without a registered class there is no fold hook to ask.
  if (!isRegistered())
    return dosk::failure();
  if (succeeded(name.getImpl()->foldHook(this, constants, results)))
    return dosk::success();
  // The dialect is asked if the class and its traits couldn't fold. Success with no results means
  // that the operation was changed in place.
  auto *folding = getDialect()->getInterface<DialectFoldInterface>();
  return folding ? folding->fold(this, constants, results) : dosk::failure();
}

// Covers this operation and everything nested in it. Afterwards, these operations can be destroyed
// in any order, even if they referred to each other in cycles.
void Operation::dropAllReferences() {
  walk([](Operation *op) {
    for (OpOperand &operand : op->getOpOperands())
      operand.drop();
    for (BlockOperand &successor : op->getBlockOperands())
      successor.drop();
  });
}

void Operation::dropAllUses() {
  // Dropping a use takes it out of the list, so the loop fetches the first one anew instead of
  // advancing an iterator.
  for (OpResult result : getResults())
    while (!result.use_empty())
      result.getUses().begin()->drop();
}

InFlightDiagnostic Operation::emitOpError(dosk::Twine text) {
  return emitError() << "'" << name << "' op " << text;
}

namespace detail {

// Doesn't lock. The caller must hold the mutex, as `get` and `destroy` do.
PropertyRef LateProperties::find(const Operation *op) const {
  auto found = storages.find(op);
  return found == storages.end() ? PropertyRef()
                                 : PropertyRef(op->getName().getPropertiesTypeID(), found->second.get());
}

// Creates the properties on the first request and returns the same storage afterwards.
PropertyRef LateProperties::get(Operation *op) {
  std::lock_guard lock(mutex);
  if (PropertyRef known = find(op))
    return known;
  OperationName name = op->getName();
  // Rounds up to whole units, with at least one. With units of 32 bytes, 40 bytes give 40 / 32 + 1
  // = 2 units, and 64 bytes give 3, one more than needed. The unit type provides the alignment.
  size_t size = name.getFacts().propertyBytes / sizeof(std::max_align_t) + 1;
  // Must be in the map before `setDiscardableAttrs` is called below. That function asks for the
  // properties again, and has to find them instead of creating them a second time. The same thread
  // then locks the mutex twice, so the mutex has to be recursive.
  storages.emplace(op, std::make_unique<std::max_align_t[]>(size));
  PropertyRef properties = find(op);
  name.getImpl()->initProperties(name, properties, PropertyRef());
  // Moves the inherent attributes into the properties.
  op->setDiscardableAttrs(op->getDiscardableAttrDictionary());
  return properties;
}

// The map is keyed by address. The entry must go with the operation, or a new operation at the
// same address would find the old properties.
void LateProperties::destroy(Operation *op) {
  std::lock_guard lock(mutex);
  PropertyRef properties = find(op);
  if (!properties)
    return;
  // The properties are destroyed while their storage still exists; `erase` then frees the storage.
  op->getName().getImpl()->deleteProperties(properties);
  storages.erase(op);
}

}  // namespace detail
}  // namespace pyxo
