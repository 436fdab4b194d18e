#include "pyxo/ir/Verifier.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

#include "pyxo/interfaces/SymbolUserAttrInterface.h"
#include "pyxo/interfaces/SymbolUserOpInterface.h"
#include "pyxo/ir/BuiltinOps.h"
#include "pyxo/ir/BuiltinTypes.h"
#include "pyxo/ir/ContextImpl.h"
#include "pyxo/ir/Dominance.h"
#include "pyxo/ir/Nesting.h"
#include "pyxo/ir/SymbolTable.h"
#include "pyxo/ir/Traits.h"

// For each operation, the verifier first checks the operation itself, and then the operations inside. After
// that, it runs the checks that need valid nested operations, and finally the rules for the blocks of its
// regions.
//
// A single walk does all this. If an operation uses a value too early, the walk remembers the use. It is
// reported together with the rules for blocks.

namespace pyxo {

using dosk::failure;
using dosk::LogicalResult;
using dosk::success;

namespace {

/// Knows which dictionaries contain only plain attributes: those that neither a dialect nor a symbol table
/// has to check. Programs have few different dictionaries, so each is examined only once.
class PlainAttributes {
public:
  explicit PlainAttributes(PYXOContext *context) : latestPlain(DictionaryAttr::get(context)) {}

  bool contains(DictionaryAttr attributes) { return attributes == latestPlain || lookUp(attributes); }

private:
  /// Only called if the attributes differ from `latestPlain`.
  bool lookUp(DictionaryAttr attributes) {
    auto [isPlain, isNew] = known.insert(attributes.getAsOpaquePointer(), false);
    if (isNew)
      *isPlain = std::all_of(attributes.begin(), attributes.end(), [](NamedAttribute attribute) {
        dosk::StringRef name = attribute.getName().getValue();
        return attribute.getValue() && !name.contains('.') && name != SymbolTable::getSymbolAttrName() &&
               !isa<SymbolUserAttrInterface>(attribute.getValue());
      });
    if (*isPlain)
      latestPlain = attributes;
    return *isPlain;
  }

  DictionaryAttr latestPlain;
  detail::PointerMap<bool> known;
};

/// Whether an operation may be a symbol or use one. Most operations do neither.
bool concernsSymbols(Operation *op, bool hasPlainAttributes) {
  return !hasPlainAttributes || op->getNumRegions() != 0 || op->getName().hasProperties() ||
         (op->isRegistered() && isa<SymbolUserOpInterface>(op));
}

/// The results of tests for attributes and types. Operations can share an attribute or type, but it is tested
/// only once.
class TestResults {
public:
  bool test(const void *attributeOrType, const void *testKey, dosk::function_ref<bool()> test) {
    auto [entry, isNew] = results.try_emplace({attributeOrType, testKey});
    bool &result = entry->second;
    if (isNew)
      result = test();
    return result;
  }

private:
  using Key = std::pair<const void *, const void *>;
  struct Hash {
    size_t operator()(Key key) const {
      return static_cast<size_t>(dosk::hash_combine(key.first, key.second));
    }
  };
  std::unordered_map<Key, bool, Hash> results;
};

/// One run of the verifier.
class Verification {
public:
  explicit Verification(Operation *root)
      : root(root),
        previous(innermost),
        context(root->getContext()),
        allowsUnregisteredDialects(context->allowsUnregisteredDialects()),
        hasDeepNesting(context->getImpl().hasDeepNesting),
        tokenType(TokenType::get(context)),
        plainAttributes(context),
        current(root) {
    innermost = this;
    Operation *outermost = root;
    for (; outermost->getParentOp(); outermost = outermost->getParentOp())
      ++levels;
    mostRegionLevels = detail::deepestNesting + isa<ModuleOp>(outermost);
  }
  ~Verification() {
    innermost = previous;
    if (!previous)
      nestedCount = 0;
  }

  /// Whether a run on this thread is currently verifying the operation or something inside it.
  static bool isRunningOn(Operation *op) {
    for (const Verification *run = innermost; run; run = run->previous)
      for (Operation *parent = run->current; parent != run->root->getParentOp();
           parent = parent->getParentOp())
        if (parent == op)
          return true;
    return false;
  }

  /// Whether nested runs have repeated too many checks. A nested run begins when the verifier of an operation
  /// calls `verify`. If every verifier does this for the operations inside, the work doubles with each level
  /// of nesting. Nested runs can skip operations, because the outermost run verifies all operations in its
  /// root. The limit is far above the needs of verifiers that only check a few operations again.
  static bool isRepeatedTooOften(Operation *op) {
    return nestedCount > 100'000 && (innermost->previous || innermost->root->isAncestor(op));
  }

  /// While the checks of the symbol table `table` run, returns the operations in it that may be symbols or
  /// use one. Otherwise returns null.
  static const std::vector<Operation *> *getSymbolOperations(Operation *table) {
    return innermost && innermost->checkedTable == table ? &innermost->symbolOperations : nullptr;
  }

  static bool testOnce(const void *attributeOrType, const void *testKey, dosk::function_ref<bool()> test) {
    return innermost ? innermost->testResults.test(attributeOrType, testKey, test) : test();
  }

  LogicalResult verify(Operation *op) {
    nestedCount += previous != nullptr;
    current = op;
    if (failed(verifyParts(op)) || (hasDeepNesting && failed(verifyDepth(op))) ||
        failed(verifyRegistration(op)) ||
        (!plainAttributes.contains(op->getDiscardableAttrDictionary()) &&
         failed(verifyDialectAttributes(op))))
      return failure();
    if (!op->isRegistered())
      return op->getNumRegions() == 0 ? success() : verifyRegions(op);

    OperationName::Impl *model = op->getName().getImpl();
    if (failed(model->verifyInvariants(op)) || failed(verifyTokens(op)))
      return failure();
    return op->getNumRegions() == 0 ? model->verifyRegionInvariants(op) : verifyRegions(op);
  }

  /// Called if a verifier has failed without an error message.
  void reportSilentFailure() { current->emitOpError("is invalid"); }

private:
  /// Checks that no operand, result type or successor is missing, since later checks rely on this. Also
  /// remembers the first operand whose value is defined later.
  LogicalResult verifyParts(Operation *op) {
    for (OpOperand &operand : op->getOpOperands()) {
      Value value = operand.get();
      if (!value)
        return op->emitOpError() << "operand #" << operand.getOperandNumber() << " has no value";
      if (!value.getType())
        return op->emitOpError() << "operand #" << operand.getOperandNumber() << " has no type";
      if (op != root && !firstEarlyUse && !dominance.isDefined(value, op))
        firstEarlyUse = &operand;
    }
    for (OpResult result : op->getResults())
      if (!result.getType())
        return op->emitOpError() << "result #" << result.getResultNumber() << " has no type";
    return op->hasSuccessors() ? verifySuccessors(op) : success();
  }

  LogicalResult verifyDepth(Operation *op) {
    auto isDeep = [](auto value) { return value.getLevels() > detail::deepestNesting; };
    auto hasDeepType = [&](Value value) { return isDeep(value.getType()); };
    auto hasDeepArgument = [&](BlockArgument argument) {
      return hasDeepType(argument) || isDeep(argument.getLoc().getAttribute());
    };
    // The dictionary itself is not counted as a level, only its entries.
    if (op->getDiscardableAttrDictionary().getLevels() > detail::mostLevels ||
        op->getPropertiesAsAttribute().getLevels() > detail::mostLevels)
      return op->emitOpError("has an attribute that is nested too deeply");
    ResultRange results = op->getResults();
    if (std::any_of(results.begin(), results.end(), hasDeepType))
      return op->emitOpError("has a type that is nested too deeply");
    if (isDeep(op->getLoc().getAttribute()))
      return op->emitOpError("has a location that is nested too deeply");
    for (Region &region : op->getRegions())
      for (Block &block : region)
        if (std::any_of(block.getArguments().begin(), block.getArguments().end(), hasDeepArgument))
          return op->emitOpError("has a block argument that is nested too deeply");
    return success();
  }

  LogicalResult verifySuccessors(Operation *op) {
    for (BlockOperand &successor : op->getBlockOperands()) {
      if (!successor.get())
        return op->emitOpError() << "successor #" << successor.getOperandNumber() << " has no block";
      if (successor.get()->getParent() != op->getParentRegion())
        return op->emitOpError() << "successor #" << successor.getOperandNumber() << " is in another region";
    }
    return success();
  }

  LogicalResult verifyRegistration(Operation *op) {
    if (op->isRegistered())
      return success();
    if (Dialect *dialect = op->getDialect()) {
      if (!dialect->allowsUnregisteredOperations())
        return op->emitOpError() << "is not registered in dialect '" << dialect->getNamespace() << "'";
    } else if (!allowsUnregisteredDialects) {
      return op->emitOpError("is of no registered dialect");
    }
    return success();
  }

  /// If the name of a discardable attribute has the prefix of a dialect, this dialect checks the attribute.
  /// Few operations need this, and `verify` is faster if it doesn't contain this code.
  [[gnu::noinline]] LogicalResult verifyDialectAttributes(Operation *op) {
    DictionaryAttr attributes = op->getDiscardableAttrDictionary();
    auto isAccepted = [&](NamedAttribute attribute) {
      dosk::StringRef name = attribute.getName().getValue();
      if (!attribute.getValue()) {
        op->emitOpError() << "attribute '" << name << "' has no value";
        return false;
      }
      size_t dot = name.find('.');
      Dialect *dialect =
          dot == dosk::StringRef::npos ? nullptr : context->getOrLoadDialect(name.take_front(dot));
      return !dialect || succeeded(dialect->verifyOperationAttribute(op, attribute));
    };
    return dosk::success(testResults.test(attributes.getAsOpaquePointer(), op->getName().getImpl(), [&] {
      return std::all_of(attributes.begin(), attributes.end(), isAccepted);
    }));
  }

  /// Checks that an operation has the required traits if it defines or uses values of the token type.
  LogicalResult verifyTokens(Operation *op) {
    auto isToken = [this](Value value) { return value.getType() == tokenType; };
    auto holdsToken = [&](Region &region) {
      return std::any_of(region.begin(), region.end(), [&](Block &block) {
        return std::any_of(block.getArguments().begin(), block.getArguments().end(), isToken);
      });
    };
    ResultRange results = op->getResults();
    dosk::MutableArrayRef<Region> regions = op->getRegions();
    bool producesToken = std::any_of(results.begin(), results.end(), isToken) ||
                         std::any_of(regions.begin(), regions.end(), holdsToken);
    if (producesToken && !op->hasTrait<OpTrait::TokenProducerTrait>())
      return op->emitOpError("operation should have trait 'TokenProducerTrait'");
    OperandRange operands = op->getOperands();
    if (std::any_of(operands.begin(), operands.end(), isToken) &&
        !op->hasTrait<OpTrait::TokenConsumerTrait>())
      return op->emitOpError("operation should have trait 'TokenConsumerTrait'");
    return success();
  }

  LogicalResult verifyRegions(Operation *op) {
    if (levels >= mostRegionLevels)
      return op->emitOpError("has regions that are nested too deeply");
    OpOperand *outerEarlyUse = firstEarlyUse;
    firstEarlyUse = nullptr;
    bool isSymbolTable = op->getName().getFacts().isSymbolTable;
    std::vector<Operation *> outerSymbolOperations;
    if (isSymbolTable)
      outerSymbolOperations.swap(symbolOperations);
    ++levels;
    for (Region &region : op->getRegions()) {
      for (Block &block : region) {
        for (Operation &nested : block) {
          if (failed(verify(&nested)))
            return failure();
          if (isSymbolTable &&
              concernsSymbols(&nested, plainAttributes.contains(nested.getDiscardableAttrDictionary())))
            symbolOperations.push_back(&nested);
        }
      }
      dominance.forget(region);
    }
    --levels;
    current = op;
    checkedTable = isSymbolTable ? op : nullptr;
    if (failed(op->getName().getImpl()->verifyRegionInvariants(op)) || failed(verifyBlockEnds(op)))
      return failure();
    if (isSymbolTable)
      symbolOperations.swap(outerSymbolOperations);
    checkedTable = nullptr;
    if (firstEarlyUse)
      return reportEarlyUse(*firstEarlyUse);
    firstEarlyUse = outerEarlyUse;
    return success();
  }

  /// Blocks of unregistered operations may have any meaning, so they need no terminator. An unregistered
  /// operation at the end of a block may be a terminator.
  LogicalResult verifyBlockEnds(Operation *op) {
    if (!op->isRegistered() || op->getName().getFacts().hasNoTerminator)
      return success();
    for (Region &region : op->getRegions())
      for (Block &block : region)
        if (!block.mightHaveTerminator()) {
          InFlightDiagnostic error = op->emitOpError() << "region #" << region.getRegionNumber()
                                                       << " has a block without terminator";
          if (!block.empty())
            error.attachNote(block.back().getLoc())
                << "'" << block.back().getName() << "' ends it, but is no terminator";
          return error;
        }
    return success();
  }

  LogicalResult reportEarlyUse(OpOperand &use) {
    Region *defining = use.get().getParentRegion();
    bool isVisible = defining && defining->isAncestor(use.getOwner()->getParentRegion());
    return use.getOwner()->emitOpError()
           << "operand #" << use.getOperandNumber()
           << (isVisible ? " is used before its definition"
                         : " is defined in a region that does not hold the operation");
  }

  Operation *root;
  /// The run inside of which this one was started, or null. Runs are nested if the verifier of an operation
  /// calls `verify`.
  Verification *previous;
  PYXOContext *context;
  bool allowsUnregisteredDialects;
  bool hasDeepNesting;
  Type tokenType;
  PlainAttributes plainAttributes;
  TestResults testResults;
  Dominance dominance;
  /// The operation that is being verified.
  Operation *current;
  /// The number of regions around the current operation.
  size_t levels = 0;
  size_t mostRegionLevels;
  /// The first operand that uses its value too early, among the operations directly in the current regions.
  OpOperand *firstEarlyUse = nullptr;
  /// The result of `findSymbolOperations` for the innermost symbol table. Contains the operations that were
  /// already visited.
  std::vector<Operation *> symbolOperations;
  /// The symbol table whose regions have just been verified, while its own checks run. Otherwise null.
  Operation *checkedTable = nullptr;

  /// The run that is inside of all others on this thread, or null.
  static thread_local Verification *innermost;
  /// The number of operations that nested runs have verified.
  static thread_local size_t nestedCount;
};

thread_local Verification *Verification::innermost = nullptr;
thread_local size_t Verification::nestedCount = 0;

}  // namespace

std::vector<Operation *> detail::findSymbolOperations(Operation *table) {
  if (const std::vector<Operation *> *known = Verification::getSymbolOperations(table))
    return *known;
  std::vector<Operation *> concerned;
  for (Region &region : table->getRegions())
    for (Block &block : region)
      for (Operation &op : block)
        if (concernsSymbols(&op, op.getDiscardableAttrDictionary().empty()))
          concerned.push_back(&op);
  return concerned;
}

bool detail::testOnce(const void *attributeOrType, const void *testKey, dosk::function_ref<bool()> test) {
  return Verification::testOnce(attributeOrType, testKey, test);
}

LogicalResult verify(Operation *op) {
  if (!op)
    return failure();
  if (Verification::isRunningOn(op) || Verification::isRepeatedTooOften(op))
    return success();
  ErrorCounter errors;
  Verification run(op);
  if (succeeded(run.verify(op)))
    return success();
  if (errors.getCount() == 0)
    run.reportSilentFailure();
  return failure();
}

}  // namespace pyxo
