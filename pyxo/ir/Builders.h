#pragma once

#include <cstdint>

#include "pyxo/ir/OpHandle.h"

namespace pyxo {

class IRMapping;

/// Creates attributes and types in a context.
class PYXO_EXPORT Builder {
public:
  explicit Builder(PYXOContext *context) : context(context) {}
  explicit Builder(Operation *op) : Builder(op->getContext()) {}

  PYXOContext *getContext() const { return context; }

  Location getUnknownLoc();
  Location getFusedLoc(dosk::ArrayRef<Location> locations, Attribute metadata = {});

  IntegerType getIntegerType(unsigned width);
  IntegerType getIntegerType(unsigned width, bool isSigned);
  IntegerType getI1Type() { return getIntegerType(1); }
  IntegerType getI32Type() { return getIntegerType(32); }
  IntegerType getI64Type() { return getIntegerType(64); }
  IndexType getIndexType();
  FloatType getF32Type();
  FloatType getF64Type();
  NoneType getNoneType();
  FunctionType getFunctionType(TypeRange inputs, TypeRange results);

  UnitAttr getUnitAttr();
  BoolAttr getBoolAttr(bool value);
  StringAttr getStringAttr(dosk::StringRef value);
  IntegerAttr getIntegerAttr(Type type, int64_t value);
  IntegerAttr getIntegerAttr(Type type, const dosk::APInt &value);
  IntegerAttr getI32IntegerAttr(int32_t value) { return getIntegerAttr(getI32Type(), value); }
  IntegerAttr getI64IntegerAttr(int64_t value) { return getIntegerAttr(getI64Type(), value); }
  IntegerAttr getIndexAttr(int64_t value);
  ArrayAttr getArrayAttr(dosk::ArrayRef<Attribute> elements);
  ArrayAttr getTypeArrayAttr(TypeRange types);
  DictionaryAttr getDictionaryAttr(dosk::ArrayRef<NamedAttribute> entries);
  NamedAttribute getNamedAttr(dosk::StringRef name, Attribute value);
  DenseBoolArrayAttr getDenseBoolArrayAttr(dosk::ArrayRef<bool> values);
  DenseI8ArrayAttr getDenseI8ArrayAttr(dosk::ArrayRef<int8_t> values);
  DenseI16ArrayAttr getDenseI16ArrayAttr(dosk::ArrayRef<int16_t> values);
  DenseI32ArrayAttr getDenseI32ArrayAttr(dosk::ArrayRef<int32_t> values);
  DenseI64ArrayAttr getDenseI64ArrayAttr(dosk::ArrayRef<int64_t> values);
  DenseF32ArrayAttr getDenseF32ArrayAttr(dosk::ArrayRef<float> values);
  DenseF64ArrayAttr getDenseF64ArrayAttr(dosk::ArrayRef<double> values);

protected:
  PYXOContext *context;
};

/// Creates operations and blocks at an insertion point, and notifies a listener of each.
class PYXO_EXPORT OpBuilder : public Builder {
public:
  /// Where to insert operations: before an operation, or at the end of a block. May be unset.
  class PYXO_EXPORT InsertPoint {
  public:
    InsertPoint() = default;
    InsertPoint(Block *block, Operation *before) : block(block), before(before) {}

    bool isSet() const { return block != nullptr; }
    /// Null if unset.
    Block *getBlock() const { return block; }
    /// The operation after the insertion point; null at the end of the block.
    Operation *getOperation() const { return before; }
    friend bool operator==(InsertPoint left, InsertPoint right) = default;

  private:
    Block *block = nullptr;
    Operation *before = nullptr;
  };

  /// Is notified of inserted operations and blocks. `RewriterBase::Listener` is also notified of other
  /// changes.
  class PYXO_EXPORT Listener {
  public:
    enum class Kind { Builder, Rewriter };

    explicit Listener(Kind kind = Kind::Builder) : kind(kind) {}
    virtual ~Listener();
    /// `previous` is the operation's old position; unset if the operation was in no block.
    virtual void notifyOperationInserted([[maybe_unused]] Operation *op,
                                         [[maybe_unused]] InsertPoint previous) {}
    /// Called when the end of the block `previous`, from `first` to `last`, was moved at once. By default,
    /// calls `notifyOperationInserted` for each of these operations, in their order.
    virtual void notifyOperationsMoved(Operation *first, Operation *last, Block *previous);
    /// `previous` is the block's old region, or null; `previousNext` is the block that followed it in that
    /// region.
    virtual void notifyBlockInserted([[maybe_unused]] Block *block, [[maybe_unused]] Region *previous,
                                     [[maybe_unused]] Block *previousNext) {}

    /// Distinguishes a plain listener from a `RewriterBase::Listener`.
    Kind getKind() const { return kind; }

  private:
    Kind kind;
  };

  explicit OpBuilder(PYXOContext *context, Listener *listener = nullptr)
      : Builder(context), listener(listener) {}
  explicit OpBuilder(Operation *op, Listener *listener = nullptr) : OpBuilder(op->getContext(), listener) {
    setInsertionPoint(op);
  }
  OpBuilder(const OpBuilder &) = default;
  /// Not assignable: an `InsertionGuard` of this builder would lose the insertion point that it must restore.
  OpBuilder &operator=(const OpBuilder &) = delete;
  virtual ~OpBuilder() = default;

  // If the insertion point is before an operation, it moves with that operation, even to another block.

  /// A saved point is only valid while its block and its operation exist. An `InsertionGuard` has no such
  /// restriction.
  InsertPoint saveInsertionPoint() const { return InsertPoint(getInsertionBlock(), getInsertionOperation()); }
  void restoreInsertionPoint(InsertPoint saved) { points.back() = saved; }
  void clearInsertionPoint() { restoreInsertionPoint(InsertPoint()); }
  void setInsertionPoint(Operation *before) { setInsertionPoint(before->getBlock(), before); }
  void setInsertionPoint(Block *block, Operation *before) {
    restoreInsertionPoint(InsertPoint(block, before));
  }
  void setInsertionPointAfter(Operation *op) { setInsertionPoint(op->getBlock(), op->getNextNode()); }
  void setInsertionPointAfterValue(Value value);
  void setInsertionPointToStart(Block *block) {
    setInsertionPoint(block, block->empty() ? nullptr : &block->front());
  }
  void setInsertionPointToEnd(Block *block) { setInsertionPoint(block, nullptr); }
  Block *getInsertionBlock() const { return getCurrentBlock(points.back()); }
  /// The operation before which new operations are inserted; null at the end of the block.
  Operation *getInsertionOperation() const { return points.back().getOperation(); }

  /// Restores the insertion point when the guard is destroyed. If a rewriter erases the operation at this
  /// point or around it, the point moves to where that operation was. If a rewriter erases the block, the
  /// point is unset.
  class InsertionGuard {
  public:
    explicit InsertionGuard(OpBuilder &builder) : builder(builder) {
      // Copies the insertion point without looking at its block and operation: they may be erased already,
      // which does no harm if nothing more is inserted there.
      builder.points.push_back(builder.points.back());
    }
    ~InsertionGuard() { builder.points.pop_back(); }
    InsertionGuard(const InsertionGuard &) = delete;

  private:
    OpBuilder &builder;
  };

  /// Creates the operation and inserts it. Without an insertion point, the operation is in no block.
  Operation *create(OperationState &state);
  Operation *create(Location location, OperationName name, ValueRange operands, TypeRange types = {},
                    dosk::ArrayRef<NamedAttribute> attributes = {}, BlockRange successors = {});
  Operation *create(Location location, dosk::StringRef name, ValueRange operands, TypeRange types = {},
                    dosk::ArrayRef<NamedAttribute> attributes = {}, BlockRange successors = {});
  /// Returns a state for the `build` functions of the class. A fatal error if no loaded or recorded dialect
  /// has the operation.
  template <class OpT>
  OperationState makeState(Location location) {
    return makeState(location, TypeID::get<OpT>(), OpT::getOperationName());
  }
  /// Creates an operation of the class, using the `build` function that accepts the arguments.
  template <class OpT, class... Args>
  OpT create(Location location, Args &&...arguments) {
    OperationState state = makeState<OpT>(location);
    OpT::build(*this, state, std::forward<Args>(arguments)...);
    return dyn_cast<OpT>(create(state));
  }
  /// Creates an operation and tries to fold it. If that succeeds, erases the operation and adds the folded
  /// values to `results`. Otherwise adds the results of the operation. If there is a listener, doesn't fold
  /// an operation with a body, because the listener may know the operations in the body.
  template <class OpT, class... Args>
  void createOrFold(dosk::SmallVectorImpl<Value> &results, Location location, Args &&...arguments) {
    OperationState state = makeState<OpT>(location);
    OpT::build(*this, state, std::forward<Args>(arguments)...);
    createOrFold(results, state);
  }
  /// Creates an operation with one result and tries to fold it. Returns the folded value or the result.
  template <class OpT, class... Args>
  Value createOrFold(Location location, Args &&...arguments) {
    dosk::SmallVector<Value, 1> results;
    createOrFold<OpT>(results, location, std::forward<Args>(arguments)...);
    return results.empty() ? Value() : results.front();
  }
  /// Folds an operation that is in a block. On success, adds the values that can replace its results to
  /// `results`. The operation stays. On failure, it may have been changed in place.
  dosk::LogicalResult tryFold(Operation *op, dosk::SmallVectorImpl<Value> &results) {
    return fold(op, results, false);
  }

  virtual Operation *insert(Operation *op);
  virtual Operation *clone(Operation &op, IRMapping &mapping);
  Operation *clone(Operation &op);

  /// Creates a block before `before`, or at the end of the region, and sets the insertion point into the new
  /// block. Arguments without a location get the location of the operation that contains the region.
  Block *createBlock(Region *region, Block *before = nullptr, TypeRange types = {},
                     dosk::ArrayRef<Location> locations = {});
  void cloneRegionBefore(Region &region, Region &destination, Block *before);
  virtual void cloneRegionBefore(Region &region, Region &destination, Block *before, IRMapping &mapping);

protected:
  /// Moves all insertion points for which `shouldMove` returns true to `target`, including the points that
  /// guards will restore.
  void moveInsertionPoints(dosk::function_ref<bool(Block *, Operation *)> shouldMove, InsertPoint target);

  Listener *listener = nullptr;

private:
  static Block *getCurrentBlock(InsertPoint point) {
    return point.getOperation() ? point.getOperation()->getBlock() : point.getBlock();
  }
  OperationState makeState(Location location, TypeID typeID, dosk::StringRef name);
  void createOrFold(dosk::SmallVectorImpl<Value> &results, OperationState &state);
  /// See `tryFold`. With `erasesOp`, erases the operation on success, without a notification.
  dosk::LogicalResult fold(Operation *op, dosk::SmallVectorImpl<Value> &results, bool erasesOp);

  /// The last point is the current one. The others will be restored by guards.
  dosk::SmallVector<InsertPoint, 3> points = {InsertPoint()};
};

/// A builder that gives all operations the same location.
class PYXO_EXPORT ImplicitLocOpBuilder : public OpBuilder {
public:
  ImplicitLocOpBuilder(Location location, PYXOContext *context, Listener *listener = nullptr)
      : OpBuilder(context, listener), location(location) {}
  ImplicitLocOpBuilder(Location location, const OpBuilder &builder)
      : OpBuilder(builder), location(location) {}

  Location getLoc() const { return location; }
  using OpBuilder::create;
  template <class OpT, class... Args>
  OpT create(Args &&...arguments) {
    return OpBuilder::create<OpT>(location, std::forward<Args>(arguments)...);
  }

private:
  Location location;
};

}  // namespace pyxo
