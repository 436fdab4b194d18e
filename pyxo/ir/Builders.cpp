#include "pyxo/ir/Builders.h"

#include <algorithm>

#include "dosk/Process.h"
#include "pyxo/ir/BuiltinLocations.h"
#include "pyxo/ir/Folding.h"
#include "pyxo/ir/IRMapping.h"

namespace pyxo {

using dosk::ArrayRef;
using dosk::StringRef;

// Attributes and types.

Location Builder::getUnknownLoc() { return UnknownLoc::get(context); }
Location Builder::getFusedLoc(ArrayRef<Location> locations, Attribute metadata) {
  return FusedLoc::get(context, locations, metadata);
}

IntegerType Builder::getIntegerType(unsigned width) { return IntegerType::get(context, width); }
IntegerType Builder::getIntegerType(unsigned width, bool isSigned) {
  return IntegerType::get(context, width, isSigned ? IntegerType::Signed : IntegerType::Unsigned);
}
IndexType Builder::getIndexType() { return IndexType::get(context); }
FloatType Builder::getF32Type() { return Float32Type::get(context); }
FloatType Builder::getF64Type() { return Float64Type::get(context); }
NoneType Builder::getNoneType() { return NoneType::get(context); }
FunctionType Builder::getFunctionType(TypeRange inputs, TypeRange results) {
  dosk::SmallVector<Type, 4> inputTypes(inputs.begin(), inputs.end());
  dosk::SmallVector<Type, 4> resultTypes(results.begin(), results.end());
  return FunctionType::get(context, inputTypes, resultTypes);
}

UnitAttr Builder::getUnitAttr() { return UnitAttr::get(context); }
BoolAttr Builder::getBoolAttr(bool value) { return BoolAttr::get(context, value); }
StringAttr Builder::getStringAttr(StringRef value) { return StringAttr::get(context, value); }
IntegerAttr Builder::getIntegerAttr(Type type, int64_t value) { return IntegerAttr::get(type, value); }
IntegerAttr Builder::getIntegerAttr(Type type, const dosk::APInt &value) {
  return IntegerAttr::get(type, value);
}
IntegerAttr Builder::getIndexAttr(int64_t value) { return IntegerAttr::get(getIndexType(), value); }
ArrayAttr Builder::getArrayAttr(ArrayRef<Attribute> elements) { return ArrayAttr::get(context, elements); }
ArrayAttr Builder::getTypeArrayAttr(TypeRange types) {
  dosk::SmallVector<Attribute, 4> elements;
  for (Type type : types)
    elements.push_back(TypeAttr::get(type));
  return getArrayAttr(elements);
}
DictionaryAttr Builder::getDictionaryAttr(ArrayRef<NamedAttribute> entries) {
  return DictionaryAttr::get(context, entries);
}
NamedAttribute Builder::getNamedAttr(StringRef name, Attribute value) {
  return NamedAttribute(getStringAttr(name), value);
}
DenseBoolArrayAttr Builder::getDenseBoolArrayAttr(ArrayRef<bool> values) {
  return DenseBoolArrayAttr::get(context, values);
}
DenseI8ArrayAttr Builder::getDenseI8ArrayAttr(ArrayRef<int8_t> values) {
  return DenseI8ArrayAttr::get(context, values);
}
DenseI16ArrayAttr Builder::getDenseI16ArrayAttr(ArrayRef<int16_t> values) {
  return DenseI16ArrayAttr::get(context, values);
}
DenseI32ArrayAttr Builder::getDenseI32ArrayAttr(ArrayRef<int32_t> values) {
  return DenseI32ArrayAttr::get(context, values);
}
DenseI64ArrayAttr Builder::getDenseI64ArrayAttr(ArrayRef<int64_t> values) {
  return DenseI64ArrayAttr::get(context, values);
}
DenseF32ArrayAttr Builder::getDenseF32ArrayAttr(ArrayRef<float> values) {
  return DenseF32ArrayAttr::get(context, values);
}
DenseF64ArrayAttr Builder::getDenseF64ArrayAttr(ArrayRef<double> values) {
  return DenseF64ArrayAttr::get(context, values);
}

// Operations and blocks.

OpBuilder::Listener::~Listener() = default;

void OpBuilder::Listener::notifyOperationsMoved(Operation *first, Operation *last, Block *previous) {
  for (Operation *op = first, *next; op; op = next) {
    next = op == last ? nullptr : op->getNextNode();
    notifyOperationInserted(op, InsertPoint(previous, next));
  }
}

void OpBuilder::setInsertionPointAfterValue(Value value) {
  if (Operation *op = value.getDefiningOp())
    setInsertionPointAfter(op);
  else
    setInsertionPointToStart(value.getParentBlock());
}

void OpBuilder::moveInsertionPoints(dosk::function_ref<bool(Block *, Operation *)> shouldMove,
                                    InsertPoint target) {
  for (InsertPoint &point : points)
    if (shouldMove(getCurrentBlock(point), point.getOperation()))
      point = target;
}

Operation *OpBuilder::insert(Operation *op) {
  Block *block = getInsertionBlock();
  if (!block)
    return op;
  block->insert(getInsertionOperation(), op);
  if (listener)
    listener->notifyOperationInserted(op, InsertPoint());
  return op;
}

Operation *OpBuilder::create(OperationState &state) { return insert(Operation::create(state)); }

Operation *OpBuilder::create(Location location, OperationName name, ValueRange operands, TypeRange types,
                             ArrayRef<NamedAttribute> attributes, BlockRange successors) {
  OperationState state(location, name);
  state.addOperands(operands);
  state.addTypes(types);
  state.addAttributes(attributes);
  state.addSuccessors(successors);
  return create(state);
}

Operation *OpBuilder::create(Location location, StringRef name, ValueRange operands, TypeRange types,
                             ArrayRef<NamedAttribute> attributes, BlockRange successors) {
  return create(location, OperationName(name, context), operands, types, attributes, successors);
}

OperationState OpBuilder::makeState(Location location, TypeID typeID, StringRef name) {
  if (std::optional<RegisteredOperationName> registered = RegisteredOperationName::lookup(typeID, context))
    return OperationState(location, *registered);
  // Looks up the operation name. This also loads the dialect if the context knows it, but hasn't loaded it
  // yet. If the name is registered, but not for the class `typeID`, the operation gets the registered class.
  if (OperationName known(name, context); known.isRegistered())
    return OperationState(location, known);
  dosk::report_fatal_error("building operation '" + name.str() +
                           "', whose dialect is not loaded in this context");
}

dosk::LogicalResult OpBuilder::fold(Operation *op, dosk::SmallVectorImpl<Value> &results, bool erasesOp) {
  dosk::SmallVector<OpFoldResult, 4> folded;
  if (failed(foldWithConstants(op, folded)) || folded.empty())
    return dosk::failure();

  // Creates all constants before any is inserted: if one can't be created, nothing has changed.
  dosk::SmallVector<Operation *, 1> made;
  size_t start = results.size();
  for (unsigned i = 0; i < folded.size(); ++i) {
    if (Value value = folded[i].getValue()) {
      results.push_back(value);
      continue;
    }
    Operation *constant = makeFoldedConstant(op, folded[i].getAttribute(), op->getResult(i).getType());
    if (!constant) {
      for (Operation *unused : made)
        unused->destroy();
      results.resize(start);
      return dosk::failure();
    }
    made.push_back(constant);
    results.push_back(constant->getResult(0));
  }
  // Erases the operation before the constants are inserted. The listener may look at the operations beside
  // the constants, and was not notified of this one.
  if (erasesOp)
    op->erase();
  for (Operation *constant : made)
    insert(constant);
  return dosk::success();
}

void OpBuilder::createOrFold(dosk::SmallVectorImpl<Value> &results, OperationState &state) {
  Operation *op = Operation::create(state);
  // Inserts the operation before folding, since a fold may look at the surrounding operations. The listener
  // is only notified if the operation stays.
  if (Block *block = getInsertionBlock())
    block->insert(getInsertionOperation(), op);
  bool hasBody = std::ranges::any_of(op->getRegions(), [](Region &region) { return !region.empty(); });
  if (!(listener && hasBody) && succeeded(fold(op, results, true)))
    return;
  if (listener && op->getBlock())
    listener->notifyOperationInserted(op, InsertPoint());
  for (OpResult result : op->getResults())
    results.push_back(result);
}

Operation *OpBuilder::clone(Operation &op, IRMapping &mapping) { return insert(op.clone(mapping)); }

Operation *OpBuilder::clone(Operation &op) {
  IRMapping mapping;
  return clone(op, mapping);
}

Block *OpBuilder::createBlock(Region *region, Block *before, TypeRange types, ArrayRef<Location> locations) {
  Operation *parent = region->getParentOp();
  Location ownLocation = parent ? parent->getLoc() : getUnknownLoc();
  Block *block = new Block();
  for (size_t i = 0; i < types.size(); ++i)
    block->addArgument(types[i], i < locations.size() ? locations[i] : ownLocation);
  region->insert(before, block);
  setInsertionPointToEnd(block);
  if (listener)
    listener->notifyBlockInserted(block, nullptr, nullptr);
  return block;
}

void OpBuilder::cloneRegionBefore(Region &region, Region &destination, Block *before) {
  IRMapping mapping;
  cloneRegionBefore(region, destination, before, mapping);
}

void OpBuilder::cloneRegionBefore(Region &region, Region &destination, Block *before, IRMapping &mapping) {
  dosk::SmallVector<Block *, 4> blocks;
  for (Block &block : region)
    blocks.push_back(&block);
  region.cloneInto(&destination, before, mapping);
  if (listener)
    for (Block *block : blocks)
      listener->notifyBlockInserted(mapping.lookupOrNull(block), nullptr, nullptr);
}

}  // namespace pyxo
