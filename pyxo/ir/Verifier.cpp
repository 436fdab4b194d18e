#include "pyxo/ir/Verifier.h"

#include <algorithm>
#include <memory>
#include <unordered_map>
#include <vector>

#include "pyxo/interfaces/RegionKindInterface.h"
#include "pyxo/interfaces/SymbolUserAttrInterface.h"
#include "pyxo/interfaces/SymbolUserOpInterface.h"
#include "pyxo/ir/BuiltinOps.h"
#include "pyxo/ir/BuiltinTypes.h"
#include "pyxo/ir/ContextImpl.h"
#include "pyxo/ir/Dominance.h"
#include "pyxo/ir/Nesting.h"
#include "pyxo/ir/SymbolTable.h"
#include "pyxo/ir/Traits.h"

// An operation is judged from the outside in, and once more on the way back: its own shape and promises, then
// what it holds, then the promises that need the held operations to be sound, and last the rules for the
// blocks of its regions.
//
// A single walk does it all. A use that comes before its definition is noted when the walk passes it and
// reported with the rules for blocks, where it belongs.

namespace pyxo {

using dosk::failure;
using dosk::LogicalResult;
using dosk::success;

namespace {

/// Attributes in which neither a dialect nor a symbol table has a say. Programs have few different
/// dictionaries, so each is looked through once.
class PlainAttributes {
public:
  explicit PlainAttributes(PYXOContext *context) : latest(DictionaryAttr::get(context)) {}

  bool contains(DictionaryAttr attributes) {
    if (attributes == latest)
      return true;
    auto [isPlain, isNew] = known.insert(attributes.getAsOpaquePointer(), false);
    if (isNew)
      *isPlain = std::all_of(attributes.begin(), attributes.end(), [](NamedAttribute attribute) {
        dosk::StringRef name = attribute.getName().getValue();
        return !name.contains('.') && name != SymbolTable::getSymbolAttrName() &&
               !isa<SymbolUserAttrInterface>(attribute.getValue());
      });
    if (*isPlain)
      latest = attributes;
    return *isPlain;
  }

private:
  DictionaryAttr latest;
  detail::PointerMap<bool> known;
};

/// Whether an operation has a name or may use one. Most do neither.
bool concernsSymbols(Operation *op, bool hasPlainAttributes) {
  return !hasPlainAttributes || op->getNumRegions() != 0 || op->getName().hasProperties() ||
         (op->isRegistered() && isa<SymbolUserOpInterface>(op));
}

/// The results of tests of attributes and types, so that each is tested once and not for each operation that
/// has it.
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
        previous(latest),
        context(root->getContext()),
        allowsUnregisteredDialects(context->allowsUnregisteredDialects()),
        hasDeepValues(context->getImpl().hasDeepValues),
        tokenType(TokenType::get(context)),
        plainAttributes(context),
        current(root) {
    latest = this;
    Operation *outermost = root;
    for (; outermost->getParentOp(); outermost = outermost->getParentOp())
      ++levels;
    mostLevels = detail::deepestNesting + isa<ModuleOp>(outermost);
  }
  ~Verification() {
    latest = previous;
    if (!previous)
      repetitions = 0;
  }

  /// Whether some run on this thread is inside the operation right now.
  static bool isRunningOn(Operation *op) {
    for (const Verification *run = latest; run; run = run->previous)
      for (Operation *holder = run->current; holder != run->root->getParentOp();
           holder = holder->getParentOp())
        if (holder == op)
          return true;
    return false;
  }

  /// Whether verifiers have had enough repeated. Each that asks about what is nested in it doubles the work
  /// for those around it; the outermost run gets to every operation in its root in any case, and then hears
  /// what the operation's own verifier asks about others.
  static bool isRepeatedTooOften(Operation *op) {
    return repetitions > 100'000 && (latest->previous || latest->root->isAncestor(op));
  }

  /// The operations met in the table whose regions some run on this thread has just been through; null for
  /// others.
  static const std::vector<Operation *> *getSymbolOperations(Operation *table) {
    return latest && latest->tableAtHand == table ? &latest->symbolOperations : nullptr;
  }

  static bool testOnce(const void *attributeOrType, const void *testKey, dosk::function_ref<bool()> test) {
    return latest ? latest->testResults.test(attributeOrType, testKey, test) : test();
  }

  LogicalResult verify(Operation *op) {
    repetitions += previous != nullptr;
    current = op;
    if (failed(verifyParts(op)) || (hasDeepValues && failed(verifyDepth(op))) ||
        failed(verifyRegistration(op)) || failed(verifyDialectAttributes(op)))
      return failure();
    if (!op->isRegistered())
      return op->getNumRegions() == 0 ? success() : verifyRegions(op);

    OperationName::Impl *model = op->getName().getImpl();
    if (failed(model->verifyInvariants(op)) || failed(verifyTokens(op)))
      return failure();
    return op->getNumRegions() == 0 ? model->verifyRegionInvariants(op) : verifyRegions(op);
  }

private:
  /// Everything that an operation refers to must be there, for the checks after this one take it for granted.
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
    // The entries count, not the dictionary.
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

  /// A discardable attribute is judged by the dialect whose prefix its name bears.
  LogicalResult verifyDialectAttributes(Operation *op) {
    DictionaryAttr attributes = op->getDiscardableAttrDictionary();
    if (plainAttributes.contains(attributes))
      return success();
    auto isAccepted = [&](NamedAttribute attribute) {
      dosk::StringRef name = attribute.getName().getValue();
      size_t dot = name.find('.');
      Dialect *dialect =
          dot == dosk::StringRef::npos ? nullptr : context->getOrLoadDialect(name.take_front(dot));
      return !dialect || succeeded(dialect->verifyOperationAttribute(op, attribute));
    };
    return dosk::success(testResults.test(attributes.getAsOpaquePointer(), op->getName().getImpl(), [&] {
      return std::all_of(attributes.begin(), attributes.end(), isAccepted);
    }));
  }

  /// Tokens tie operations together, so both ends must know what they do.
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
    if (levels >= mostLevels)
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
    tableAtHand = isSymbolTable ? op : nullptr;
    if (failed(op->getName().getImpl()->verifyRegionInvariants(op)) || failed(verifyBlockEnds(op)))
      return failure();
    if (isSymbolTable)
      symbolOperations.swap(outerSymbolOperations);
    tableAtHand = nullptr;
    if (firstEarlyUse)
      return reportEarlyUse(*firstEarlyUse);
    firstEarlyUse = outerEarlyUse;
    return success();
  }

  /// An unregistered operation may mean anything by its blocks, or be a terminator.
  LogicalResult verifyBlockEnds(Operation *op) {
    if (!op->isRegistered() || op->getName().getFacts().hasNoTerminator)
      return success();
    for (Region &region : op->getRegions())
      for (Block &block : region)
        if (!block.mightHaveTerminator())
          return op->emitOpError() << "region #" << region.getRegionNumber()
                                   << " has a block without terminator";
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
  /// The run that called the hook which started this one.
  Verification *previous;
  PYXOContext *context;
  bool allowsUnregisteredDialects;
  bool hasDeepValues;
  Type tokenType;
  PlainAttributes plainAttributes;
  TestResults testResults;
  Dominance dominance;
  /// The operation whose hooks may be running.
  Operation *current;
  /// How many regions lie around what is being verified.
  size_t levels = 0;
  size_t mostLevels;
  /// The first use among the operations directly in the regions at hand whose value is not there yet.
  OpOperand *firstEarlyUse = nullptr;
  /// What `findSymbolOperations` gives for the innermost symbol table, as far as the walk has got.
  std::vector<Operation *> symbolOperations;
  /// The operation whose rules for regions are being checked, when it is a symbol table.
  Operation *tableAtHand = nullptr;

  static thread_local Verification *latest;
  /// How many operations were verified by runs inside other runs.
  static thread_local size_t repetitions;
};

thread_local Verification *Verification::latest = nullptr;
thread_local size_t Verification::repetitions = 0;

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
  return Verification(op).verify(op);
}

}  // namespace pyxo
