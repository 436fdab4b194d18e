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

struct Question {
  std::string words;
  void (*ask)(Operation *op);
  /// The operation whose accessor is called. Empty if every operation has the accessor.
  dosk::StringRef operationName = {};
  /// The interface whose method is called. Null if an accessor is called.
  TypeID interface = {};
};
extern const std::vector<Question> accessorQuestions;
extern const std::vector<Question> interfaceQuestions;

/// Reads everything that a returned object contains.
template <class T>
void look(const T &answer) {
  if constexpr (requires { failed(answer); }) {
    if (failed(answer))
      return;
  } else if constexpr (requires { static_cast<bool>(answer); }) {
    if (!static_cast<bool>(answer))
      return;
  }
  if constexpr (std::is_same_v<T, MutableOperandRange>) {
    T range = answer;
    look(range.getAsOperandRange());
    range.append(range.getOwner()->getBlock()->getArgument(0));
    range.clear();
  } else if constexpr (std::is_base_of_v<Value, T>) {
    (void)answer.getType();
  } else if constexpr (std::is_same_v<T, Block> || std::is_same_v<T, Operation>) {
    (void)answer.getParentOp();
  } else if constexpr (requires { answer.begin() != answer.end(); }) {
    for (const auto &element : answer)
      look(element);
  } else if constexpr (requires { *answer; }) {
    look(*answer);
  }
}

/// Provides arguments for interface methods: parts of the operation if the method expects them, or else any
/// suitable object.
class Arguments {
public:
  explicit Arguments(Operation *op) : op(op), rewriter(op->getContext()) { rewriter.setInsertionPoint(op); }

  /// False if an argument of type `T` must be a part of the operation, and the operation has no such part.
  template <class T>
  bool has() {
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

  /// If the elements describe operands, returns one for each operand. Otherwise, returns an empty array.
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
  /// Whether the current method has a parameter for a memory slot. If so, its parameters for values get
  /// values that are stored in the slot.
  bool isAboutSlot = false;
  PatternRewriter rewriter;
  std::vector<std::shared_ptr<void>> storage;
};

/// Whether a parameter is for bytecode. Methods with such parameters are tested elsewhere, with whole files.
template <class T>
constexpr bool isBytecode =
    std::is_same_v<T, DialectBytecodeReader &> || std::is_same_v<T, DialectBytecodeWriter &>;

/// Calls a method with suitable arguments, unless the operation lacks a part that the method needs.
template <class Result, class... Args, class Call>
void callWithArguments(Operation *op, std::type_identity<Result(Args...)>, const Call &call) {
  if constexpr (!(isBytecode<Args> || ...)) {
    Arguments arguments(op);
    if (!(arguments.has<Args>() && ...))
      return;
    if constexpr (std::is_void_v<Result>)
      call(arguments.get<Args>()...);
    else
      look(call(arguments.get<Args>()...));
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

/// Returns the entry of `interfaceQuestions` for the method `entry` of an interface.
template <class Interface, auto entry>
Question ask(const char *words) {
  auto call = [](Operation *op) {
    const auto *methods = static_cast<const typename Interface::Concept *>(
        op->getName().getInterface(Interface::getInterfaceID()));
    callEntry(op, methods, methods->*entry);
  };
  return {words, call, {}, Interface::getInterfaceID()};
}

/// Calls the accessors that ListAccessors.cpp found in a class and its adaptors.
template <class OpT>
struct Accessors;

template <class OpT>
void callAccessors(Operation *op) {
  OpT it(op);
  Accessors<OpT>::call(it);
  // Accessors that come from traits.
  if constexpr (requires { it.getOperand(); })
    look(it.getOperand());
  if constexpr (requires { it.getResult(); })
    look(it.getResult());
  if constexpr (requires { it.getType(); })
    look(it.getType());
  if constexpr (requires { it.getRegion(); })
    look(it.getRegion());
  if constexpr (requires { it.getBody(); })
    look(it.getBody());
  if constexpr (requires { it.getSuccessor(); })
    look(it.getSuccessor());

  std::vector<Attribute> constants(op->getNumOperands());
  Accessors<OpT>::callAdaptor(typename OpT::Adaptor(it));
  Accessors<OpT>::callAdaptor(typename OpT::Adaptor(ValueRange()));
  Accessors<OpT>::callAdaptor(typename OpT::FoldAdaptor(constants, it));
}

}  // namespace pyxo::tests
