#pragma once

#include <cstdint>

#include "pyxo/ir/Diagnostics.h"
#include "pyxo/ir/OperationState.h"

namespace pyxo {

/// The sizes and offsets of the parts of an operation. They are all in a single piece of memory, in this
/// order:
///
///   properties | results (last one first) | Operation | operands | counts | successors | regions
///
/// `counts` only exists if there are too many successors or regions for the counters in `Operation`.
struct OperationLayout {
  size_t prefix;
  size_t counts;
  size_t successors;
  size_t regions;
  size_t end;

  static OperationLayout compute(size_t results, size_t operands, size_t successors, size_t regions,
                                 size_t propertyBytes);
  /// Whether properties of this size may need an alignment of 16 bytes. All other parts need at most 8.
  static bool needsWideAlignment(size_t propertyBytes) {
    return propertyBytes != 0 && propertyBytes % 16 == 0;
  }
};

/// How a walk continues after its callback: with the regions of the operation, without them, or not at all.
enum class WalkResult { Advance, Skip, Interrupt };
/// Whether a walk visits an operation before or after the operations inside it.
enum class WalkOrder { PreOrder, PostOrder };

/// An operation with all its parts. Its block owns it. If it is in no block, the caller owns it.
class PYXO_EXPORT Operation : public detail::ListNode<Operation> {
public:
  // Creation.

  /// Creates an operation that is in no block. Moves the regions of the state into it. Verifies nothing.
  static Operation *create(OperationState &state);
  /// Creates an operation directly from its parts. The attributes must be discardable; null means none.
  static Operation *create(Location location, OperationName name, dosk::ArrayRef<Type> types,
                           dosk::ArrayRef<Value> operands, DictionaryAttr discardable,
                           PropertyRef properties = {}, dosk::ArrayRef<Block *> successors = {},
                           unsigned numRegions = 0);
  /// Destroys an operation that is in no block.
  void destroy();
  /// Removes the operation from its block, if any, and destroys it. Operands that used its results become
  /// null.
  void erase();
  Operation *clone(IRMapping &mapping) const;
  Operation *clone() const;
  /// Copies everything except the content of the regions.
  Operation *cloneWithoutRegions(IRMapping &mapping) const;

  // Name, class and location.

  OperationName getName() const { return name; }
  bool isRegistered() const { return name.isRegistered(); }
  PYXOContext *getContext() const { return name.getContext(); }
  Dialect *getDialect() const { return name.getDialect(); }
  Location getLoc() const { return location; }
  void setLoc(Location newLocation) { location = newLocation; }

  template <template <class> class Trait>
  [[gnu::always_inline]] bool hasTrait() const {
    return name.hasTrait<Trait>();
  }
  /// Whether the class is a terminator. An unregistered operation may also be one, but this is unknown.
  bool isKnownTerminator() const { return name.getFacts().isTerminator; }
  bool mightBeTerminator() const { return !isRegistered() || isKnownTerminator(); }

  // Position.

  Block *getBlock() const { return *sharedBlock; }
  Region *getParentRegion() const {
    Block *block = getBlock();
    return block ? block->getParent() : nullptr;
  }
  Operation *getParentOp() const {
    Block *block = getBlock();
    return block ? block->getParentOp() : nullptr;
  }
  /// The innermost operation around this one that has the given class or interface; null if there is none.
  template <class OpT>
  OpT getParentOfType() const {
    for (Operation *op = getParentOp(); op; op = op->getParentOp())
      if (OpT found = dyn_cast<OpT>(op))
        return found;
    return OpT();
  }
  bool isProperAncestor(const Operation *other) const;
  bool isAncestor(const Operation *other) const { return this == other || isProperAncestor(other); }
  /// Both operations must be in the same block.
  bool isBeforeInBlock(const Operation *other) const {
    assert(getBlock() && getBlock() == other->getBlock() && "operations of two blocks have no order");
    return order < other->order;
  }
  void moveBefore(Operation *other);
  void moveAfter(Operation *other);
  void moveBefore(Block *newBlock, Operation *before);
  void remove() { getBlock()->remove(this); }

  // Parts. An unverified operation may have fewer parts than its class requires. For a missing part,
  // `getOperand`, `getResult` and `getSuccessor` return null, and `getRegion` returns an empty region. All
  // other functions need an existing part.

  // Operands.

  unsigned getNumOperands() const { return numOperands; }
  Value getOperand(unsigned index) const {
    return index < numOperands ? getFirstOperand()[index].get() : Value();
  }
  void setOperand(unsigned index, Value value) { getOpOperands()[index].set(value); }
  OperandRange getOperands() const { return OperandRange(getFirstOperand(), numOperands); }
  dosk::MutableArrayRef<OpOperand> getOpOperands() const { return {getFirstOperand(), numOperands}; }
  OpOperand &getOpOperand(unsigned index) const { return getOpOperands()[index]; }
  TypeRange getOperandTypes() const { return getOperands().getTypes(); }
  void setOperands(ValueRange values);
  /// Replaces `length` operands, beginning with the operand `start`. The number of new values may differ from
  /// `length`.
  void setOperands(unsigned start, unsigned length, ValueRange values);
  void insertOperands(unsigned index, ValueRange values) { setOperands(index, 0, values); }
  void eraseOperands(unsigned index, unsigned length = 1) { setOperands(index, length, {}); }

  // Results.

  unsigned getNumResults() const { return numResults; }
  OpResult getResult(unsigned index) const {
    return index < numResults ? OpResult(getFirstResult() - index) : OpResult();
  }
  ResultRange getResults() const { return ResultRange(detail::ResultSource{getFirstResult()}, numResults); }
  TypeRange getResultTypes() const { return getResults().getTypes(); }
  bool use_empty() const { return getResults().use_empty(); }
  void replaceAllUsesWith(ValueRange values);
  void replaceAllUsesWith(Operation *other) { replaceAllUsesWith(ValueRange(other->getResults())); }
  /// The operations that use the results, with one entry for each use.
  dosk::SmallVector<Operation *, 4> getUsers() const;

  // Regions and successors.

  unsigned getNumRegions() const {
    return numRegions == countedElsewhere ? getPartCounts().regions : numRegions;
  }
  dosk::MutableArrayRef<Region> getRegions() const;
  Region &getRegion(unsigned index) const {
    return index < getNumRegions() ? getRegions()[index] : detail::getMissingRegion();
  }
  unsigned getNumSuccessors() const {
    return numSuccessors == countedElsewhere ? getPartCounts().successors : numSuccessors;
  }
  bool hasSuccessors() const { return numSuccessors != 0; }
  dosk::MutableArrayRef<BlockOperand> getBlockOperands() const;
  Block *getSuccessor(unsigned index) const {
    return index < getNumSuccessors() ? getBlockOperands()[index].get() : nullptr;
  }
  void setSuccessor(Block *successor, unsigned index) { getBlockOperands()[index].set(successor); }
  SuccessorRange getSuccessors() const {
    dosk::MutableArrayRef<BlockOperand> successors = getBlockOperands();
    return SuccessorRange(successors.data(), successors.size());
  }

  // Attributes. Inherent attributes are defined by the operation class and stored in its properties. All
  // other attributes are discardable.

  /// Returns `std::nullopt` if the class defines no such attribute, and null if the attribute is not set.
  std::optional<Attribute> getInherentAttr(dosk::StringRef attributeName) const;
  /// Sets the attribute, or removes it if `value` doesn't have the class that the definition requires.
  void setInherentAttr(StringAttr attributeName, Attribute value);
  Attribute getDiscardableAttr(dosk::StringRef attributeName) const {
    return getDiscardableAttrDictionary().get(attributeName);
  }
  /// The stored dictionary. It only contains discardable attributes.
  DictionaryAttr getDiscardableAttrDictionary() const {
    if (wasUnregistered && name.hasProperties()) [[unlikely]]
      getLateProperties();
    return discardable;
  }
  dosk::ArrayRef<NamedAttribute> getDiscardableAttrs() const {
    return getDiscardableAttrDictionary().getValue();
  }
  /// Replaces all discardable attributes. If the dictionary contains inherent attributes, moves them into the
  /// properties.
  void setDiscardableAttrs(DictionaryAttr attributes);

  /// Looks for an inherent or discardable attribute. Null if it is absent.
  Attribute getAttr(dosk::StringRef attributeName) const;
  template <class AttributeT>
  AttributeT getAttrOfType(dosk::StringRef attributeName) const {
    return dyn_cast<AttributeT>(getAttr(attributeName));
  }
  bool hasAttr(dosk::StringRef attributeName) const { return static_cast<bool>(getAttr(attributeName)); }
  void setAttr(StringAttr attributeName, Attribute value);
  void setAttr(dosk::StringRef attributeName, Attribute value);
  Attribute removeAttr(StringAttr attributeName);
  Attribute removeAttr(dosk::StringRef attributeName);
  /// All inherent and discardable attributes, sorted by name. Properties that are not attributes are missing.
  DictionaryAttr getAttrDictionary() const;
  dosk::ArrayRef<NamedAttribute> getAttrs() const { return getAttrDictionary().getValue(); }

  // Properties.

  PropertyRef getPropertiesStorage() const;
  template <class Properties>
  Properties &getProperties() const {
    return *static_cast<Properties *>(getPropertiesStorage().getStorage());
  }
  Attribute getPropertiesAsAttribute() const;
  void copyProperties(PropertyRef source);

  // Walking. The callback takes `Operation *`, an operation class or an interface. It returns nothing or a
  // `WalkResult`. It may erase its operation. In a pre-order walk, it must then return `Skip` or `Interrupt`.

  template <WalkOrder order = WalkOrder::PostOrder, class Callback>
  WalkResult walk(Callback &&callback);
  WalkResult walkOperations(WalkOrder order, dosk::function_ref<WalkResult(Operation *)> callback);

  dosk::LogicalResult fold(dosk::ArrayRef<Attribute> constants, dosk::SmallVectorImpl<OpFoldResult> &results);
  void dropAllReferences();
  void dropAllUses();

  // Diagnostics at the operation's location.

  /// The message begins with "'NAME' op ".
  InFlightDiagnostic emitOpError(dosk::Twine text = {});
  InFlightDiagnostic emitError(dosk::Twine text = {}) { return pyxo::emitError(getLoc(), text); }
  InFlightDiagnostic emitWarning(dosk::Twine text = {}) { return pyxo::emitWarning(getLoc(), text); }
  InFlightDiagnostic emitRemark(dosk::Twine text = {}) { return pyxo::emitRemark(getLoc(), text); }

  void print(dosk::raw_ostream &stream);
  void dump();

private:
  friend class Block;
  friend class detail::IntrusiveList<Operation>;
  friend class Region;

  /// The numbers of successors and regions. Only stored if one of them is at least `countedElsewhere`, and so
  /// too large for `numSuccessors` or `numRegions`.
  struct PartCounts {
    uint32_t successors;
    uint32_t regions;
  };
  static constexpr unsigned countedElsewhere = 255;
  friend struct OperationLayout;

  Operation(Location location, OperationName name, DictionaryAttr discardable, unsigned numOperands,
            unsigned numResults, unsigned numSuccessors, unsigned numRegions, unsigned offsetInChunk);
  ~Operation();
  /// The list that contains the operation, or null.
  const detail::IntrusiveList<Operation> *getList() const {
    const Block *block = getBlock();
    return block ? &block->operations : nullptr;
  }
  OperationLayout getLayout() const;
  char *at(size_t offset) const { return reinterpret_cast<char *>(const_cast<Operation *>(this)) + offset; }
  detail::ValueImpl *getFirstResult() const {
    return reinterpret_cast<detail::ValueImpl *>(const_cast<Operation *>(this)) - 1;
  }
  /// The operands directly follow the operation. If they have become too many for this memory, it contains a
  /// pointer to them instead.
  OpOperand *getFirstOperand() const {
    char *start = at(sizeof(Operation));
    return hasGrownOperands ? *reinterpret_cast<OpOperand **>(start) : reinterpret_cast<OpOperand *>(start);
  }
  unsigned getOperandCapacity() const;
  /// Moves the operands into an array outside the operation, which can hold `capacity` operands.
  void growOperands(unsigned capacity);
  PartCounts &getPartCounts() const;
  [[gnu::cold]] PropertyRef getLateProperties() const;

  /// Points to the address of the block, which is stored once for all operations of the block; see
  /// `Block::sharedBlock`.
  Block *const *sharedBlock;
  Location location;
  OperationName name;
  DictionaryAttr discardable;
  /// Increases along the block, with gaps between neighbours.
  uint64_t order = 0;
  uint32_t numOperands;
  /// The number of operands for which there is memory directly after the operation.
  uint32_t inlineOperands;
  uint32_t numResults;
  uint32_t numSuccessors : 8;
  uint32_t numRegions : 8;
  uint32_t hasGrownOperands : 1;
  /// Whether the name was unregistered when the operation was created. Then the operation has no memory for
  /// properties. If its class is registered later, `LateProperties` stores them.
  uint32_t wasUnregistered : 1;
  /// The offset in the memory chunk, see `OperationArena`. 0 if the operation has its own allocation.
  uint32_t offsetInChunk : 14;
};

inline OperationLayout OperationLayout::compute(size_t results, size_t operands, size_t successors,
                                                size_t regions, size_t propertyBytes) {
  OperationLayout layout;
  layout.prefix = (propertyBytes + 7) / 8 * 8 + results * sizeof(detail::ValueImpl);
  layout.counts = sizeof(Operation) + (operands ? operands * sizeof(OpOperand) : sizeof(OpOperand *));
  bool hasMany = successors >= Operation::countedElsewhere || regions >= Operation::countedElsewhere;
  layout.successors = layout.counts + (hasMany ? sizeof(Operation::PartCounts) : 0);
  layout.regions = layout.successors + successors * sizeof(BlockOperand);
  layout.end = layout.regions + regions * sizeof(Region);
  return layout;
}

namespace detail {

/// Reports a fatal error if an operation would be moved into itself. `parent` is the operation into which it
/// is moved. `isMoving` returns true for an operation that is being moved.
template <class IsMoving>
void checkParents(const Operation *parent, IsMoving isMoving) {
  for (; parent; parent = parent->getParentOp())
    if (isMoving(*parent)) [[unlikely]]
      dosk::report_fatal_error("putting an operation into a region of its own");
}

/// The start of the array that holds the operands if they no longer fit directly after their operation.
struct GrownOperands {
  Operation *owner;
  uint64_t capacity;

  OpOperand *getOperands() { return reinterpret_cast<OpOperand *>(this + 1); }
  static GrownOperands *of(const OpOperand *first) {
    return reinterpret_cast<GrownOperands *>(const_cast<OpOperand *>(first)) - 1;
  }
};

}  // namespace detail

inline Operation *OpOperand::getOwner() const {
  const OpOperand *first = this - getOperandNumber();
  if (value.getFlag())
    return detail::GrownOperands::of(first)->owner;
  return reinterpret_cast<Operation *>(const_cast<OpOperand *>(first)) - 1;
}

inline OperationLayout Operation::getLayout() const {
  return OperationLayout::compute(numResults, inlineOperands, getNumSuccessors(), getNumRegions(),
                                  wasUnregistered ? 0 : name.getFacts().propertyBytes);
}
inline Operation::PartCounts &Operation::getPartCounts() const {
  return *reinterpret_cast<PartCounts *>(at(OperationLayout::compute(0, inlineOperands, 0, 0, 0).counts));
}
inline dosk::MutableArrayRef<Region> Operation::getRegions() const {
  if (numRegions == 0)
    return {};
  return {reinterpret_cast<Region *>(at(getLayout().regions)), getNumRegions()};
}
inline dosk::MutableArrayRef<BlockOperand> Operation::getBlockOperands() const {
  if (numSuccessors == 0)
    return {};
  return {reinterpret_cast<BlockOperand *>(at(getLayout().successors)), getNumSuccessors()};
}
inline PropertyRef Operation::getPropertiesStorage() const {
  if (!name.hasProperties())
    return PropertyRef();
  if (wasUnregistered) [[unlikely]]
    return getLateProperties();
  return PropertyRef(name.getPropertiesTypeID(), at(0) - getLayout().prefix);
}

template <WalkOrder order, class Callback>
WalkResult Operation::walk(Callback &&callback) {
  using Walked = typename dosk::FirstArgument<std::remove_cvref_t<Callback>>::type;
  static_assert(std::is_constructible_v<Walked, Operation *>,
                "the callback of 'walk' takes an Operation *, an operation class or an interface");
  return walkOperations(order, [&](Operation *op) -> WalkResult {
    auto visit = [&](auto &&walked) {
      if constexpr (std::is_void_v<decltype(callback(walked))>) {
        callback(walked);
        return WalkResult::Advance;
      } else {
        return callback(walked);
      }
    };
    if constexpr (std::is_same_v<Walked, Operation *>) {
      return visit(op);
    } else {
      if (Walked walked = dyn_cast<Walked>(op))
        return visit(walked);
      return WalkResult::Advance;
    }
  });
}

inline Region *Value::getParentRegion() const {
  Block *parent = getParentBlock();
  return parent ? parent->getParent() : nullptr;
}

}  // namespace pyxo
