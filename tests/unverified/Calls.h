#pragma once

#include <memory>
#include <string>
#include <vector>

#include "pyxo/bytecode/DialectBytecodeReader.h"
#include "pyxo/bytecode/DialectBytecodeWriter.h"
#include "pyxo/dialects/bufferization/Buffers.h"
#include "pyxo/interfaces/BufferAliasing.h"
#include "pyxo/interfaces/ControlFlow.h"
#include "pyxo/interfaces/DataLayout.h"
#include "pyxo/interfaces/IntegerRanges.h"
#include "pyxo/interfaces/MemorySlot.h"
#include "pyxo/interfaces/ShapeInference.h"
#include "pyxo/interfaces/ValueBounds.h"
#include "pyxo/ir/OpHandle.h"
#include "pyxo/ir/SymbolTable.h"
#include "pyxo/rewrite/PatternRewriter.h"

// Calls accessors and interface methods on invalid operations. ListAccessors.cpp generates the list of calls.

namespace pyxo::tests {

struct Call {
  std::string text;
  void (*run)(Operation *op);
  /// The name of the operations that have the accessor. Empty if all have it.
  dosk::StringRef operationName = {};
  /// The interface whose method is called. Null if an accessor is called.
  TypeID interface = {};
};
extern const std::vector<Call> accessorCalls;
extern const std::vector<Call> interfaceCalls;

/// Reads everything that a returned object contains. If it is a group of operands that can be edited, also
/// adds an operand and clears the group.
template <class T>
void readAll(const T &result) {
  if constexpr (requires { failed(result); }) {
    if (failed(result))
      return;
  } else if constexpr (requires { static_cast<bool>(result); }) {
    if (!static_cast<bool>(result))
      return;
  }
  if constexpr (std::is_same_v<T, MutableOperandRange>) {
    T range = result;
    readAll(range.getAsOperandRange());
    range.append(range.getOwner()->getBlock()->getArgument(0));
    range.clear();
  } else if constexpr (std::is_base_of_v<Value, T>) {
    (void)result.getType();
  } else if constexpr (std::is_same_v<T, Block> || std::is_same_v<T, Operation>) {
    (void)result.getParentOp();
  } else if constexpr (requires { result.begin() != result.end(); }) {
    for (const auto &element : result)
      readAll(element);
  } else if constexpr (requires { *result; }) {
    readAll(*result);
  }
}

/// Provides arguments for interface methods: parts of the operation if the method expects them, or else any
/// suitable object.
class Arguments {
public:
  explicit Arguments(Operation *op) : op(op), rewriter(op->getContext()) { rewriter.setInsertionPoint(op); }

  /// False if an argument of type `T` must be a part of the operation, and the operation has no such part.
  /// Must be called for all parameters of a method before `get`.
  template <class T>
  bool canProvide() {
    using Plain = std::remove_cvref_t<T>;
    isAboutSlot |= std::is_base_of_v<MemorySlot, Plain>;
    if constexpr (std::is_same_v<Plain, OpOperand> || std::is_same_v<Plain, OpOperand *>)
      return op->getNumOperands() != 0;
    else if constexpr (std::is_same_v<Plain, OpResult>)
      return op->getNumResults() != 0;
    else if constexpr (std::is_same_v<Plain, Region>)
      return op->getNumRegions() != 0;
    else
      return true;
  }

  template <class T>
  T get() {
    using Plain = std::remove_cvref_t<T>;
    if constexpr (std::is_base_of_v<Plain, PatternRewriter>)
      return rewriter;
    else if constexpr (std::is_same_v<Plain, OpOperand>)
      return op->getOpOperand(0);
    else if constexpr (std::is_same_v<Plain, OpOperand *>)
      return &op->getOpOperand(0);
    else if constexpr (std::is_same_v<Plain, Region>)
      return op->getRegion(0);
    else if constexpr (std::is_same_v<Plain, OpResult>)
      return op->getResult(0);
    else if constexpr (std::is_same_v<Plain, PYXOContext *>)
      return op->getContext();
    else if constexpr (std::is_same_v<Plain, Location>)
      return op->getLoc();
    else if constexpr (std::is_same_v<Plain, Operation *>)
      return &op->getBlock()->front();
    else if constexpr (std::is_same_v<Plain, Value>)
      return isAboutSlot ? Value(op->getBlock()->getArgument(0)) : getValue();
    else if constexpr (std::is_same_v<Plain, BlockArgument>)
      return op->getBlock()->getArgument(0);
    else if constexpr (std::is_same_v<Plain, Type>)
      return rewriter.getI32Type();
    else if constexpr (std::is_same_v<Plain, DictionaryAttr>)
      return op->getDiscardableAttrDictionary();
    else if constexpr (std::is_same_v<Plain, PropertyRef>)
      return op->getPropertiesStorage();
    else if constexpr (std::is_same_v<Plain, RegionRange>)
      return RegionRange(op->getRegions());
    else if constexpr (std::is_same_v<Plain, ValueRange> || std::is_same_v<Plain, ValueShapeRange>)
      return ValueRange(op->getOperands());
    else if constexpr (std::is_same_v<Plain, RegionSuccessor>)
      return op->getNumRegions() ? RegionSuccessor(&op->getRegion(0)) : RegionSuccessor::parent();
    else if constexpr (std::is_same_v<Plain, RegionBranchPoint>)
      return RegionBranchPoint::parent();
    else if constexpr (std::is_base_of_v<MemorySlot, Plain>)
      return getSlot<Plain>();
    else if constexpr (std::is_same_v<Plain, ConstantIntRanges>)
      return ConstantIntRanges({32, 0}, {32, 9}, {32, 0}, {32, 9});
    else
      return getOther(std::type_identity<T>());
  }

private:
  Value getValue() {
    return op->getNumResults() ? Value(op->getResult(0)) : Value(op->getBlock()->getArgument(0));
  }

  template <class Slot>
  Slot &getSlot() {
    Slot slot;
    slot.pointer = getValue();
    slot.elementType = rewriter.getI32Type();
    return keep(slot);
  }

  /// Returns an element for each operand if `Element` describes an operand, otherwise an empty array.
  template <class Element>
  dosk::ArrayRef<Element> getOther(std::type_identity<dosk::ArrayRef<Element>>) {
    if constexpr (std::is_same_v<Element, Attribute> || std::is_same_v<Element, IntegerValueRange>)
      return keep(std::vector<Element>(op->getNumOperands()));
    else if constexpr (std::is_same_v<Element, ConstantIntRanges>)
      return keep(std::vector<Element>(op->getNumOperands(), get<Element>()));
    else
      return {};
  }
  template <class Element>
  dosk::SmallVectorImpl<Element> &getOther(std::type_identity<dosk::SmallVectorImpl<Element> &>) {
    return keep(dosk::SmallVector<Element, 4>());
  }
  template <class Result, class... Args>
  auto getOther(std::type_identity<dosk::function_ref<Result(Args...)>>) {
    static const auto ignore = [](Args...) { return Result(); };
    return dosk::function_ref<Result(Args...)>(ignore);
  }
  /// Returns a callback that reads the value it gets, so that a null value causes a crash.
  template <class Result, class... Args>
  auto getOther(std::type_identity<dosk::function_ref<Result(Value, Args...)>>) {
    static const auto lookAtUses = [](Value value, Args...) {
      (void)value.use_empty();
      return Result();
    };
    return dosk::function_ref<Result(Value, Args...)>(lookAtUses);
  }
  template <class T>
  T getOther(std::type_identity<T>) {
    if constexpr (std::is_pointer_v<T>)
      return &keep(std::remove_pointer_t<T>());
    else if constexpr (std::is_reference_v<T>)
      return keep(std::remove_cvref_t<T>());
    else
      return T();
  }

  template <class T>
  T &keep(T value) {
    auto kept = std::make_shared<T>(std::move(value));
    storage.push_back(kept);
    return *kept;
  }

  Operation *op;
  /// Whether the current method has a parameter for a memory slot. Its parameters of class `Value` are then
  /// values to store in the slot, so they get an argument of the block.
  bool isAboutSlot = false;
  PatternRewriter rewriter;
  std::vector<std::shared_ptr<void>> storage;
};

/// Whether a parameter is for bytecode. Methods with such parameters are tested elsewhere, with whole files.
template <class T>
constexpr bool isBytecode =
    std::is_same_v<T, DialectBytecodeReader &> || std::is_same_v<T, DialectBytecodeWriter &>;

/// Calls a method with suitable arguments, unless the operation lacks a part that the method needs.
template <class Result, class... Args, class Method>
void callWithArguments(Operation *op, std::type_identity<Result(Args...)>, const Method &method) {
  if constexpr (!(isBytecode<Args> || ...)) {
    Arguments arguments(op);
    if (!(arguments.canProvide<Args>() && ...))
      return;
    if constexpr (std::is_void_v<Result>)
      method(arguments.get<Args>()...);
    else
      readAll(method(arguments.get<Args>()...));
  }
}
template <class Concept, class Result, class... Args>
void callEntry(Operation *op, const Concept *methods,
               Result (*method)(const Concept *, Operation *, Args...)) {
  callWithArguments(op, std::type_identity<Result(Args...)>(), [&](Args... arguments) -> Result {
    return method(methods, op, std::forward<Args>(arguments)...);
  });
}
template <class Result, class... Args>
void callEntry(Operation *op, const void *, Result (*method)(Args...)) {
  callWithArguments(op, std::type_identity<Result(Args...)>(), method);
}

/// Returns a call of one method of an interface. `entry` is the method's member of `Interface::Concept`.
template <class Interface, auto entry>
Call makeCall(const char *text) {
  auto run = [](Operation *op) {
    const auto *methods = static_cast<const typename Interface::Concept *>(
        op->getName().getInterface(Interface::getInterfaceID()));
    callEntry(op, methods, methods->*entry);
  };
  return {text, run, {}, Interface::getInterfaceID()};
}

/// Calls the accessors that ListAccessors.cpp found in a class and its adaptors.
template <class OpT>
struct Accessors;

template <class OpT>
void callAccessors(Operation *op) {
  OpT handle(op);
  Accessors<OpT>::call(handle);
  // Accessors that come from traits.
  if constexpr (requires { handle.getOperand(); })
    readAll(handle.getOperand());
  if constexpr (requires { handle.getResult(); })
    readAll(handle.getResult());
  if constexpr (requires { handle.getType(); })
    readAll(handle.getType());
  if constexpr (requires { handle.getRegion(); })
    readAll(handle.getRegion());
  if constexpr (requires { handle.getBody(); })
    readAll(handle.getBody());
  if constexpr (requires { handle.getSuccessor(); })
    readAll(handle.getSuccessor());

  std::vector<Attribute> constants(op->getNumOperands());
  Accessors<OpT>::callAdaptor(typename OpT::Adaptor(handle));
  Accessors<OpT>::callAdaptor(typename OpT::Adaptor(ValueRange()));
  Accessors<OpT>::callAdaptor(typename OpT::FoldAdaptor(constants, handle));
}

}  // namespace pyxo::tests
