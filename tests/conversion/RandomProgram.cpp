#include "tests/conversion/RandomProgram.h"

#include "pyxo/dialects/cf/ControlFlowOps.h"
#include "pyxo/interfaces/RegionKindInterface.h"
#include "pyxo/ir/BuiltinLocations.h"
#include "pyxo/ir/BuiltinOps.h"
#include "pyxo/ir/Dominance.h"

namespace pyxo::tests {

namespace {

template <class Concrete, template <class> class... Traits>
struct HolderOp : Op<Concrete, Traits...> {
  using Op<Concrete, Traits...>::Op;
  static dosk::ArrayRef<dosk::StringRef> getAttributeNames() { return {}; }
};
struct ScopeOp : HolderOp<ScopeOp> {
  using HolderOp::HolderOp;
  static dosk::StringRef getOperationName() { return "r.scope"; }
};
struct CallOp : HolderOp<CallOp> {
  using HolderOp::HolderOp;
  static dosk::StringRef getOperationName() { return "r.call"; }
};
struct GraphOp : HolderOp<GraphOp, RegionKindInterface::Trait, OpTrait::HasOnlyGraphRegion> {
  using HolderOp::HolderOp;
  static dosk::StringRef getOperationName() { return "r.graph"; }
};

/// A constant. If its attribute "value" is 5, `ValueNames` calls its result "c5".
struct ConstantOp : HolderOp<ConstantOp, OpTrait::ConstantLike> {
  using HolderOp::HolderOp;
  static dosk::StringRef getOperationName() { return "r.constant"; }
  OpFoldResult fold(dosk::ArrayRef<Attribute>) { return getOperation()->getAttr("value"); }

  static std::string getResultName(Attribute value) {
    return "c" + std::to_string(cast<IntegerAttr>(value).getInt());
  }
};

/// An operation that can be folded. Its attribute "id" determines how: it is changed, or its results are
/// replaced by constants, by its operands, or by operands of an "r.fold" that defines an operand.
struct FoldOp : HolderOp<FoldOp> {
  using HolderOp::HolderOp;
  struct FoldAdaptor {
    FoldAdaptor(dosk::ArrayRef<Attribute>, FoldOp) {}
  };
  static dosk::StringRef getOperationName() { return "r.fold"; }

  dosk::LogicalResult fold(FoldAdaptor, dosk::SmallVectorImpl<OpFoldResult> &results) {
    Operation *op = getOperation();
    auto id = op->getAttrOfType<IntegerAttr>("id");
    Dice dice(id ? static_cast<uint64_t>(id.getInt()) : 0);
    if (dice.roll(3) == 0 && !op->hasAttr("folded"))
      return changeInPlace(op, dice);
    if (dice.roll(4) == 0 || op->getNumResults() == 0)
      return dosk::failure();
    DataFlow &flow = *static_cast<ScopeDialect *>(op->getDialect())->flow;
    std::vector<Value> sources = findSources(op, flow);
    ValueNames names;
    for (OpResult result : op->getResults()) {
      std::vector<Value> fitting;
      std::copy_if(sources.begin(), sources.end(), std::back_inserter(fitting),
                   [&](Value source) { return source.getType() == result.getType(); });
      std::string name = names.get(result), replacement;
      if (fitting.empty() || dice.roll(3) == 0) {
        results.push_back(Builder(op).getI64IntegerAttr(static_cast<int64_t>(dice.roll(20))));
        replacement = ConstantOp::getResultName(results.back().getAttribute());
      } else {
        results.push_back(dice.choose(fitting));
        replacement = names.get(results.back().getValue());
      }
      // If a value was split into several, the names of the parts contain ":" or ",". `flow` can't predict
      // such names after a fold, so it doesn't check the users of this result.
      if ((name + replacement).find_first_of(":,") == name.npos)
        flow.addReplacement(name, replacement);
      else
        flow.addDropped(name);
    }
    return dosk::success();
  }

private:
  /// Adds attributes, and may remove the last operand.
  static dosk::LogicalResult changeInPlace(Operation *op, Dice &dice) {
    Builder builder(op);
    op->setAttr("folded", builder.getUnitAttr());
    if (dice.roll(2))
      op->setAttr("done", builder.getUnitAttr());
    if (dice.roll(2) || op->hasAttr("counts") || op->getNumOperands() == 0)
      return dosk::success();
    dosk::SmallVector<Attribute, 4> counts(op->getNumOperands(), builder.getI64IntegerAttr(1));
    counts.back() = builder.getI64IntegerAttr(0);
    op->setAttr("counts", builder.getArrayAttr(counts));
    op->setOperands(op->getOperands().drop_back());
    return dosk::success();
  }

  static std::vector<Value> findSources(Operation *op, const DataFlow &flow) {
    // In a graph and in unreachable code, the operands may be computed from the results.
    bool mayUseItself = !flow.isOrderly;
    for (Operation *parent = op->getParentOp(); parent; parent = parent->getParentOp())
      mayUseItself |= isa<GraphOp>(parent);
    std::vector<Value> sources;
    if (mayUseItself)
      return sources;
    for (Value operand : op->getOperands()) {
      sources.push_back(operand);
      if (FoldOp producer = operand.getDefiningOp<FoldOp>())
        sources.insert(sources.end(), producer->getOperands().begin(), producer->getOperands().end());
    }
    return sources;
  }
};

class ProgramMaker {
public:
  ProgramMaker(PYXOContext *context, Dice &dice, bool isOrderly)
      : builder(context), dice(dice), isOrderly(isOrderly) {}

  OwnedOperation make() {
    OwnedOperation module(builder.create<ModuleOp>(builder.getUnknownLoc()).getOperation());
    Region &body = module->getRegion(0);
    builder.setInsertionPointToEnd(body.empty() ? &body.emplaceBlock() : &body.front());
    for (size_t count = 1 + dice.roll(2); count > 0; --count)
      addHolder(dice.roll(3) ? "r.scope" : "r.graph", 0);
    // All values exist now, so each operation can use every value that it can see.
    Dominance dominance;
    auto findVisible = [&](Operation *op, Type type) {
      std::vector<Value> visible;
      for (Value value : values)
        if ((!type || value.getType() == type) && dominance.isDefined(value, op))
          visible.push_back(value);
      return visible;
    };
    for (Operation *op : operations) {
      dosk::SmallVector<Value, 4> operands;
      std::vector<Value> visible = findVisible(op, {});
      size_t count = operandCounts[op];
      while (!visible.empty() && operands.size() < count)
        operands.push_back(dice.choose(visible));
      op->setOperands(ValueRange(operands));
    }
    for (Operation *branch : branches)
      for (OpOperand &operand : branch->getOpOperands())
        if (std::vector<Value> visible = findVisible(branch, operand.get().getType()); !visible.empty())
          operand.set(dice.choose(visible));
    for (Operation *op : operations)
      if (!isOrderly && op->getName().getStringRef() == "r.scope" && dice.roll(4) == 0)
        replaceByUnknownOperation(op);
    return module;
  }

private:
  Operation *create(dosk::StringRef name, size_t operandCount, size_t resultCount, size_t regionCount = 0,
                    BlockRange successors = {}) {
    OperationState state(builder.getUnknownLoc(), name);
    dosk::SmallVector<Attribute, 4> names;
    for (size_t i = 0; i < resultCount; ++i) {
      state.types.push_back(makeRandomType(builder.getContext(), dice));
      names.push_back(builder.getStringAttr(std::to_string(nextId) + "." + std::to_string(i)));
    }
    for (size_t i = 0; i < regionCount; ++i)
      state.addRegion();
    state.addSuccessors(successors);
    Operation *op = builder.create(state);
    op->setAttr("id", builder.getI64IntegerAttr(nextId++));
    if (name == "r.constant") {
      op->setAttr("value", builder.getI64IntegerAttr(static_cast<int64_t>(dice.roll(20))));
      names[0] = builder.getStringAttr(ConstantOp::getResultName(op->getAttr("value")));
    }
    if (resultCount != 0 && name != "x.copy" && name != "r.call")
      op->setAttr("names", builder.getArrayAttr(names));
    if (dice.roll(4) == 0)
      op->setAttr("done", builder.getUnitAttr());
    values.insert(values.end(), op->getResults().begin(), op->getResults().end());
    operations.push_back(op);
    operandCounts[op] = operandCount;
    return op;
  }

  /// Replaces a scope by an unknown operation, in which uses may precede definitions.
  void replaceByUnknownOperation(Operation *scope) {
    OperationState state(scope->getLoc(), "x.hold");
    state.addRegion()->takeBody(scope->getRegion(0));
    state.addAttributes(scope->getAttrs());
    builder.setInsertionPoint(scope);
    builder.create(state);
    scope->erase();
  }

  void addArguments(Block *block, size_t count) {
    for (; count > 0; --count) {
      Location location = NameLoc::get(builder.getStringAttr("a" + std::to_string(nextId++)));
      values.push_back(block->addArgument(makeRandomType(builder.getContext(), dice), location));
    }
  }

  /// Ends a block with a "cf.br". Its operands must have the types of the successor's arguments, before and
  /// after a conversion.
  void addBranch(Block *successor) {
    dosk::SmallVector<Value, 4> operands;
    for (Type type : successor->getArgumentTypes())
      operands.push_back(builder.create(builder.getUnknownLoc(), "x.value", {}, type)->getResult(0));
    branches.push_back(
        builder.create<cf::BranchOp>(builder.getUnknownLoc(), ValueRange(operands), successor));
  }

  void addHolder(dosk::StringRef name, unsigned depth) {
    OpBuilder::InsertionGuard guard(builder);
    bool isCall = name == "r.call";
    size_t count = isCall ? dice.roll(3) : 0;
    Operation *parent = create(name, count, isCall ? dice.roll(3) : 0, 1);
    Region &region = parent->getRegion(0);
    std::vector<Block *> blocks;
    for (size_t i = name == "r.scope" ? 1 + dice.roll(4) : 1; i > 0; --i) {
      blocks.push_back(&region.emplaceBlock());
      // The first block always has an argument, so that operations have something to compute from.
      addArguments(blocks.back(), isCall ? count : dice.roll(3) + (blocks.size() == 1));
    }
    for (Block *block : blocks) {
      builder.setInsertionPointToEnd(block);
      for (size_t operations = dice.roll(5); operations > 0; --operations)
        addOperation(depth);
      // An orderly program has no unreachable blocks: each block can branch to the next.
      Block *next = isOrderly ? block->getNextNode() : nullptr;
      if (name == "r.scope" && dice.roll(8) == 0) {
        addBranch(next ? next : dice.choose(blocks));
        continue;
      }
      dosk::SmallVector<Block *, 2> successors;
      if (next)
        successors.push_back(next);
      for (size_t i = dice.roll(3); i > 0 && blocks.size() > 1; --i)
        successors.push_back(blocks[1 + dice.roll(blocks.size() - 1)]);
      // If a conversion needs a cast of the terminator's result, it must place the cast in a successor,
      // because no operation can follow the terminator. With several successors, that cast might not precede
      // all its users.
      bool mayHaveResult = isOrderly ? successors.size() == 1 : !successors.empty();
      create("x.br", isCall ? parent->getNumResults() : dice.roll(3), mayHaveResult ? dice.roll(2) : 0, 0,
             BlockRange(successors));
    }
  }

  void addOperation(unsigned depth) {
    constexpr unsigned deepest = 2;
    switch (dice.roll(depth < deepest ? 11 : 9)) {
    case 0:
    case 1:
      create("x.copy", 1, 1);
      return;
    case 2:
    case 3:
      create("r.fold", dice.roll(4), dice.roll(3));
      return;
    case 4:
      create("r.constant", 0, 1);
      return;
    case 9:
      return addHolder("r.call", depth + 1);
    case 10:
      return addHolder(dice.roll(4) ? "r.scope" : "r.graph", depth + 1);
    default:
      create("x.old", dice.roll(4), dice.roll(3));
    }
  }

  OpBuilder builder;
  Dice &dice;
  bool isOrderly;
  std::vector<Value> values;
  std::vector<Operation *> operations;
  std::vector<Operation *> branches;
  std::unordered_map<Operation *, size_t> operandCounts;
  int64_t nextId = 0;
};

}  // namespace

ScopeDialect::ScopeDialect(PYXOContext *context)
    : Dialect(getDialectNamespace(), context, TypeID::get<ScopeDialect>()) {
  addOperations<ScopeOp, CallOp, GraphOp, ConstantOp, FoldOp>();
}

Operation *ScopeDialect::materializeConstant(OpBuilder &builder, Attribute value, Type type,
                                             Location location) {
  // This dialect has no constant 0, so some operations can't be folded.
  if (cast<IntegerAttr>(value).getInt() == 0)
    return nullptr;
  Operation *constant = builder.create(location, "r.constant", {}, type);
  constant->setAttr("value", value);
  constant->setAttr("names", builder.getArrayAttr({builder.getStringAttr(ConstantOp::getResultName(value))}));
  return constant;
}

OwnedOperation makeRandomProgram(PYXOContext *context, Dice &dice, bool isOrderly) {
  return ProgramMaker(context, dice, isOrderly).make();
}

Type makeRandomType(PYXOContext *context, Dice &dice) {
  return IntegerType::get(context, 1u << dice.roll(6));
}

}  // namespace pyxo::tests
