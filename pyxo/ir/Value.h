#pragma once

#include <cstdint>

#include "dosk/Function.h"
#include "pyxo/ir/Casting.h"
#include "pyxo/ir/HandleHash.h"
#include "pyxo/ir/Location.h"
#include "pyxo/ir/NumberedPointer.h"
#include "pyxo/ir/OperationArena.h"
#include "pyxo/ir/Type.h"
#include "pyxo/ir/UseList.h"

namespace pyxo {

class Block;
class OpOperand;
class Region;

namespace detail {

/// The data of a value.
class ValueImpl {
public:
  Type getType() const { return Type(type.getPointer()); }
  void setType(Type newType) { type.setPointer(newType.getImpl()); }
  bool isResult() const { return type.getFlag(); }

  OpOperand *firstUse = nullptr;

protected:
  ValueImpl(Type type, uint32_t number, bool isResult) : type(type.getImpl(), number, isResult) {}

  NumberedPointer<const TypeStorage> type;
};

/// The data of a result. The results are stored directly in front of their operation, in reverse order.
class ResultImpl : public ValueImpl {
public:
  ResultImpl(Type type, uint32_t index) : ValueImpl(type, index, /*isResult=*/true) {}

  uint32_t getIndex() const {
    // `type` also stores the index, but at most `step`. A larger index is computed from the result that is
    // `step` places closer to the operation's first result.
    constexpr uint32_t step = decltype(type)::largestNumber;
    uint32_t distance = 0;
    while (this[distance].type.getNumber() == step)
      distance += step;
    return distance + this[distance].type.getNumber();
  }
};

class BlockArgumentImpl : public ValueImpl, public AmongOperations {
public:
  BlockArgumentImpl(Type type, uint32_t index, Block *owner, Location location)
      : ValueImpl(type, 0, /*isResult=*/false), index(index), owner(owner), location(location) {}

  uint32_t index;
  Block *owner;
  Location location;
};

}  // namespace detail

/// A result of an operation or an argument of a block. Null means absent.
class PYXO_EXPORT Value {
public:
  constexpr Value() = default;
  constexpr Value(std::nullptr_t) {}
  explicit Value(detail::ValueImpl *impl) : impl(impl) {}

  explicit operator bool() const { return impl != nullptr; }
  friend bool operator==(const Value &left, const Value &right) { return left.impl == right.impl; }
  friend dosk::hash_code hash_value(const Value &value) {
    return dosk::hash_value(value.getAsOpaquePointer());
  }
  static bool classof(Value) { return true; }
  static Value castFrom(Value value) { return value; }

  /// The type, or null if the value is null.
  Type getType() const { return impl ? impl->getType() : Type(); }
  void setType(Type type) { impl->setType(type); }
  PYXOContext *getContext() const { return getType().getContext(); }

  /// The operation that has this value as a result. Null if this is a block argument or null.
  Operation *getDefiningOp() const;
  template <class OpT>
  OpT getDefiningOp() const {
    return dyn_cast<OpT>(getDefiningOp());
  }
  Location getLoc() const;
  Block *getParentBlock() const;
  Region *getParentRegion() const;

  /// The operands that have this value. A loop over them may give the current operand another value. It may
  /// also erase the operand's operation, unless the next use belongs to the same operation or to one inside.
  /// The loop skips uses that are added meanwhile. To erase all users, erase the first until none is left.
  detail::UseRange<OpOperand> getUses() const { return detail::UseRange<OpOperand>(impl->firstUse); }
  bool use_empty() const { return impl->firstUse == nullptr; }
  bool hasOneUse() const;
  /// The operations that use the value, with one entry for each use. For loops, see `getUses`.
  detail::UserRange<OpOperand> getUsers() const { return detail::UserRange<OpOperand>(impl->firstUse); }
  void replaceAllUsesWith(Value other) const;

  void print(dosk::raw_ostream &stream) const;
  void dump() const;

  detail::ValueImpl *getImpl() const { return impl; }
  const void *getAsOpaquePointer() const { return impl; }

protected:
  detail::ValueImpl *impl = nullptr;
};

/// An operand of an operation. Its address stays the same when its value changes.
///
/// An operand doesn't store its operation, but finds it by its own address: the operands are directly behind
/// the operation, or in an array that begins with a pointer to the operation (`GrownOperands`).
class PYXO_EXPORT OpOperand : public detail::Use<OpOperand> {
public:
  OpOperand(uint32_t number, bool isInGrownArray, Value value) : value(nullptr, number, isInGrownArray) {
    insert(value);
  }

  Value get() const { return Value(value.getPointer()); }
  void set(Value newValue) {
    unlink();
    insert(newValue);
  }
  void drop() { set(Value()); }
  /// Takes the value of `other`, and replaces `other` in the list of this value's uses.
  void moveFrom(OpOperand &other) {
    unlink();
    value.setPointer(other.value.getPointer());
    other.value.setPointer(nullptr);
    takePlaceOf(other);
  }
  /// The operation that has this operand.
  Operation *getOwner() const;
  unsigned getOperandNumber() const {
    // Large indices are computed as in `ResultImpl::getIndex`.
    constexpr uint32_t step = decltype(value)::largestNumber;
    uint32_t distance = 0;
    while ((this - distance)->value.getNumber() == step)
      distance += step;
    return distance + (this - distance)->value.getNumber();
  }

private:
  void insert(Value newValue) {
    value.setPointer(newValue.getImpl());
    if (newValue)
      link(&newValue.getImpl()->firstUse);
  }

  detail::NumberedPointer<detail::ValueImpl> value;
};

inline bool Value::hasOneUse() const { return impl->firstUse && !impl->firstUse->getNextUse(); }

class PYXO_EXPORT OpResult : public Value {
public:
  using Value::Value;
  static bool classof(Value value) { return value.getImpl()->isResult(); }
  static OpResult castFrom(Value value) { return OpResult(value.getImpl()); }

  Operation *getOwner() const { return reinterpret_cast<Operation *>(impl + getResultNumber() + 1); }
  unsigned getResultNumber() const { return static_cast<detail::ResultImpl *>(impl)->getIndex(); }
};

class PYXO_EXPORT BlockArgument : public Value {
public:
  using Value::Value;
  static bool classof(Value value) { return !value.getImpl()->isResult(); }
  static BlockArgument castFrom(Value value) { return BlockArgument(value.getImpl()); }

  Block *getOwner() const { return getArgument()->owner; }
  unsigned getArgNumber() const { return getArgument()->index; }
  Location getLoc() const { return getArgument()->location; }
  void setLoc(Location location) { getArgument()->location = location; }

private:
  detail::BlockArgumentImpl *getArgument() const { return static_cast<detail::BlockArgumentImpl *>(impl); }
};

inline Operation *Value::getDefiningOp() const {
  return isa<OpResult>(*this) ? OpResult::castFrom(*this).getOwner() : nullptr;
}

/// A value with a known C++ class for its type. Operation classes return such values from their accessors.
/// The type is only certain after the operation was verified.
template <class T>
class TypedValue : public Value {
public:
  TypedValue() = default;
  TypedValue(std::nullptr_t) {}
  explicit TypedValue(Value value) : Value(value) {}
  static bool classof(Value value) { return isa<T>(value.getType()); }
  static TypedValue castFrom(Value value) { return TypedValue(value); }

  /// Null if the value has another type. This is possible in an unverified operation.
  T getType() const { return dyn_cast<T>(Value::getType()); }
};

template <class From>
struct CastSource<From, std::enable_if_t<std::is_base_of_v<Value, From>>> {
  static const Value &get(const From &from) { return from; }
};

/// An attribute or a value, stored in a single pointer. Used for the results of folds, and for sizes that may
/// be constants.
class OpFoldResult {
public:
  OpFoldResult() = default;
  OpFoldResult(std::nullptr_t) {}
  OpFoldResult(Attribute attribute) : bits(reinterpret_cast<uintptr_t>(attribute.getAsOpaquePointer())) {}
  OpFoldResult(Value value) : bits(value ? reinterpret_cast<uintptr_t>(value.getAsOpaquePointer()) | 1 : 0) {}

  explicit operator bool() const { return bits != 0; }
  friend bool operator==(OpFoldResult, OpFoldResult) = default;

  /// The attribute; null if this is a value.
  Attribute getAttribute() const {
    return bits & 1 ? Attribute() : Attribute(reinterpret_cast<const AttributeStorage *>(bits));
  }
  /// The value; null if this is an attribute.
  Value getValue() const {
    return bits & 1 ? Value(reinterpret_cast<detail::ValueImpl *>(bits & ~uintptr_t(1))) : Value();
  }

private:
  uintptr_t bits = 0;
};

}  // namespace pyxo
