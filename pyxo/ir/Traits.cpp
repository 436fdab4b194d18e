/*
 * Implements the shared checks and folds behind operation traits. A check that passes returns
 * success silently; one that fails reports an error on the operation and returns it as the
 * failure. Small descriptors for counts and type relations let a few helpers serve many thin entry
 * points, while `IsolationCheck` and `BroadcastShape` hold state for a single check only.
 * `foldIdempotent` and `foldInvolution` return a replacement or null, and `takeSingleFoldResult`
 * turns such an answer into a result list. `foldCommutative` reorders the operands in place
 * instead, and `ensureRegionTerminator` completes a region by inserting an operation.
 */
#include "pyxo/ir/Traits.h"

#include <algorithm>

#include "pyxo/ir/BuiltinTypes.h"

namespace pyxo {

using dosk::ArrayRef;
using dosk::failure;
using dosk::LogicalResult;
using dosk::StringRef;
using dosk::success;

namespace OpTrait::impl {

// Numbers of operands, results, regions and successors.

namespace {

/// A kind of part, such as operands or regions, with its names for messages.
struct Countable {
  const char *singular;
  const char *plural;
  // The getter for the actual number. It is a member pointer, so the same helpers can count any of
  // the four kinds on any operation.
  unsigned (Operation::*count)() const;
};

constexpr Countable operands{"operand", "operands", &Operation::getNumOperands};
constexpr Countable results{"result", "results", &Operation::getNumResults};
constexpr Countable regions{"region", "regions", &Operation::getNumRegions};
constexpr Countable successors{"successor", "successors", &Operation::getNumSuccessors};

// Builds the message for both count checks; `bound` is empty or "at least ". With 2 expected
// operands and 1 present, `verifyAtLeast` gives "expected at least 2 operands, but had 1". The
// expected number selects singular or plural, not the actual one, so the text can also be
// "expected 1 result, but had 3".
LogicalResult emitWrongCount(Operation *op, const Countable &things, const char *bound, unsigned expected) {
  return op->emitOpError() << "expected " << bound << expected << " "
                           << (expected == 1 ? things.singular : things.plural) << ", but had "
                           << (op->*things.count)();
}

LogicalResult verifyCount(Operation *op, const Countable &things, unsigned expected) {
  return (op->*things.count)() == expected ? success() : emitWrongCount(op, things, "", expected);
}

LogicalResult verifyAtLeast(Operation *op, const Countable &things, unsigned expected) {
  return (op->*things.count)() >= expected ? success() : emitWrongCount(op, things, "at least ", expected);
}

}  // namespace

LogicalResult verifyZeroOperands(Operation *op) { return verifyCount(op, operands, 0); }
LogicalResult verifyOneOperand(Operation *op) { return verifyCount(op, operands, 1); }
LogicalResult verifyNOperands(Operation *op, unsigned count) { return verifyCount(op, operands, count); }
LogicalResult verifyAtLeastNOperands(Operation *op, unsigned count) {
  return verifyAtLeast(op, operands, count);
}
LogicalResult verifyZeroResults(Operation *op) { return verifyCount(op, results, 0); }
LogicalResult verifyOneResult(Operation *op) { return verifyCount(op, results, 1); }
LogicalResult verifyNResults(Operation *op, unsigned count) { return verifyCount(op, results, count); }
LogicalResult verifyAtLeastNResults(Operation *op, unsigned count) {
  return verifyAtLeast(op, results, count);
}
LogicalResult verifyZeroRegions(Operation *op) { return verifyCount(op, regions, 0); }
LogicalResult verifyOneRegion(Operation *op) { return verifyCount(op, regions, 1); }
LogicalResult verifyNRegions(Operation *op, unsigned count) { return verifyCount(op, regions, count); }
LogicalResult verifyAtLeastNRegions(Operation *op, unsigned count) {
  return verifyAtLeast(op, regions, count);
}
LogicalResult verifyZeroSuccessors(Operation *op) { return verifyCount(op, successors, 0); }
LogicalResult verifyOneSuccessor(Operation *op) { return verifyCount(op, successors, 1); }
LogicalResult verifyNSuccessors(Operation *op, unsigned count) { return verifyCount(op, successors, count); }
LogicalResult verifyAtLeastNSuccessors(Operation *op, unsigned count) {
  return verifyAtLeast(op, successors, count);
}

// Segment sizes.

namespace {

/// Checks the segment sizes in the attribute `name`. For messages, `where` is " of 'GROUP'" if the sizes
/// divide a nested group, and empty if they divide all operands or results.
LogicalResult verifySizes(Operation *op, StringRef name, const std::string &where, size_t expected) {
  auto sizes = op->getAttrOfType<DenseI32ArrayAttr>(name);
  // The sum has 64 bits because 32-bit sizes can exceed their own range together: two sizes of
  // 2000000000 add up to 4000000000.
  int64_t sum = 0;
  // An attribute that is missing or has another type counts as an empty list. Its sum is 0, so it
  // passes only if nothing is expected.
  for (int32_t size : sizes ? sizes.asArrayRef() : ArrayRef<int32_t>()) {
    // Negative sizes must be rejected before the sum is compared. Otherwise {3, -1} would add up
    // to 2 and pass for two operands.
    if (size < 0)
      return op->emitOpError() << "expected non-negative sizes in '" << name << "'" << where << ", but had "
                               << size;
    sum += size;
  }
  if (sum == static_cast<int64_t>(expected))
    return success();
  return op->emitOpError() << "expected sizes in '" << name << "'" << where << " to add up to " << expected
                           << ", but had " << sum;
}

}  // namespace

LogicalResult verifyOperandSizeAttr(Operation *op, StringRef attributeName) {
  return verifySizes(op, attributeName, "", op->getNumOperands());
}

LogicalResult verifyResultSizeAttr(Operation *op, StringRef attributeName) {
  return verifySizes(op, attributeName, "", op->getNumResults());
}

// The caller passes the expected count, because the operation itself only knows its total numbers
// of operands and results, not the size of one group.
LogicalResult verifyValueSizeAttr(Operation *op, StringRef attributeName, StringRef groupName,
                                  size_t expectedCount) {
  return verifySizes(op, attributeName, " of '" + groupName.str() + "'", expectedCount);
}

// Position, blocks and terminators.

namespace {

// Whether `op` is an instance of one of the classes. An operation that isn't registered matches
// none of them, so it can't satisfy a parent, ancestor or terminator check.
bool isOneOf(Operation *op, ArrayRef<TypeID> classes) {
  return op->isRegistered() &&
         std::find(classes.begin(), classes.end(), op->getName().getTypeID()) != classes.end();
}

// `names` serves only the message, while `classes` decides the check. Callers must keep both lists
// in step, or the error names the wrong operations.
LogicalResult emitWrongAncestor(Operation *op, const char *kind, ArrayRef<StringRef> names) {
  return op->emitOpError() << "expects " << kind << " op " << (names.size() > 1 ? "to be one of " : "") << "'"
                           << names << "'";
}

}  // namespace

// Looks only at the direct parent. An operation without a parent fails too.
LogicalResult verifyHasParent(Operation *op, ArrayRef<TypeID> classes, ArrayRef<StringRef> names) {
  Operation *parent = op->getParentOp();
  return parent && isOneOf(parent, classes) ? success() : emitWrongAncestor(op, "parent", names);
}

LogicalResult verifyHasAncestor(Operation *op, ArrayRef<TypeID> classes, ArrayRef<StringRef> names) {
  // Starts at the parent, so the operation doesn't count as its own ancestor. Any distance is
  // accepted, and the loop ends at the outermost operation.
  for (Operation *ancestor = op->getParentOp(); ancestor; ancestor = ancestor->getParentOp())
    if (isOneOf(ancestor, classes))
      return success();
  return emitWrongAncestor(op, "ancestor", names);
}

// Accepts regions without blocks. If a region has its one block, this block must contain at least
// one operation, unless `hasNoTerminator` is set. Whether the last operation really is a
// terminator isn't tested here.
LogicalResult verifySingleBlock(Operation *op, bool hasNoTerminator) {
  for (Region &region : op->getRegions()) {
    if (region.empty())
      continue;
    // This test comes before the next one, which looks only at the first block and so relies on
    // there being no others.
    if (!region.hasOneBlock())
      return op->emitOpError() << "expects region #" << region.getRegionNumber() << " to have 0 or 1 blocks";
    if (region.front().empty() && !hasNoTerminator)
      return op->emitOpError("expects a non-empty block");
  }
  return success();
}

LogicalResult verifyImplicitTerminator(Operation *op, TypeID terminator, StringRef name) {
  for (Region &region : op->getRegions()) {
    // Looks at the first block only. A region without blocks, or a block for which `getTerminator`
    // returns null, is passed over without an error.
    Operation *last = region.empty() ? nullptr : region.front().getTerminator();
    if (!last || isOneOf(last, terminator))
      continue;
    InFlightDiagnostic error = op->emitOpError() << "expects regions to end with '" << name << "', found '"
                                                 << last->getName() << "'";
    error.attachNote() << "in custom textual format, the absence of terminator implies '" << name << "'";
    return error;
  }
  return success();
}

LogicalResult verifyIsTerminator(Operation *op) {
  // An operation outside of any block fails as well, since it has no block to end.
  return op->getBlock() && !op->getNextNode() ? success() : op->emitOpError("expects to end its block");
}

namespace {

/// Looks for operations inside `op` that use values from outside.
class IsolationCheck {
public:
  explicit IsolationCheck(Operation *op) : op(op) {}

  /// The first operand from outside, or null.
  OpOperand *findOutsideOperand() { return findOutsideOperand(op); }

private:
  // Visits the nested operations in order and descends depth first, so the result is the first
  // offending operand in that order. The tests for one operand go from cheap to expensive: the
  // same region, then the region accepted last, and only then the climb in `isInside`. The first
  // shortcut is valid because the recursion starts at `op`, so each visited `region` lies inside
  // it.
  OpOperand *findOutsideOperand(Operation *parent) {
    for (Region &region : parent->getRegions())
      for (Block &block : region)
        for (Operation &nested : block) {
          for (OpOperand &operand : nested.getOpOperands())
            if (Region *defining = operand.get().getParentRegion();
                defining != &region && defining != lastInside && !isInside(defining))
              return &operand;
          // An isolated operation has already checked everything inside it.
          if (!nested.getName().getFacts().isIsolatedFromAbove)
            if (OpOperand *operand = findOutsideOperand(&nested))
              return operand;
        }
    return nullptr;
  }

  // Climbs from the region through its enclosing regions until one belongs directly to `op`.
  // Reaching the outermost region without a match means that the value comes from outside.
  bool isInside(Region *region) {
    for (Region *around = region; around; around = around->getParentRegion()) {
      if (around->getParentOp() != op)
        continue;
      // Remembers the region where the value is defined, not `around`, because
      // `findOutsideOperand` compares the defining region with it. If a deep loop body uses ten
      // values from one outer region in a row, only the first one needs the climb.
      lastInside = region;
      return true;
    }
    return false;
  }

  Operation *op;
  /// The region that `isInside` accepted last. Many values from outer regions come from the same region.
  Region *lastInside = nullptr;
};

}  // namespace

LogicalResult verifyIsIsolatedFromAbove(Operation *op) {
  // If the operation is in no block, the verifier itself reports uses of values from outside.
  OpOperand *operand = op->getBlock() ? IsolationCheck(op).findOutsideOperand() : nullptr;
  if (!operand)
    return success();
  InFlightDiagnostic error = op->emitOpError("expects no use of a value defined outside the operation");
  // The error is located at the isolated operation, and the note at the nested operation that uses
  // the outside value, which may be many levels deeper.
  error.attachNote(operand->getOwner()->getLoc())
      << "'" << operand->getOwner()->getName() << "' uses one as operand #" << operand->getOperandNumber();
  return error;
}

// Relations between types.

namespace {

/// A way in which types can be alike, with its name for messages.
struct TypeRelation {
  const char *name;
  // Gets the type of the first operand as `left` and the type under test as `right`.
  bool (*holds)(Type left, Type right);
};

// Types without a shape yield an empty one. So a scalar counts as having rank 0, and `sameShape`
// and `sameRank` treat it like a tensor without dimensions.
ArrayRef<int64_t> getShape(Type type) {
  auto shaped = dyn_cast<ShapedType>(type);
  return shaped ? shaped.getShape() : ArrayRef<int64_t>();
}

constexpr TypeRelation sameType{"type", [](Type left, Type right) { return left == right; }};
// A scalar stands for its own element type, so f32 and tensor<4xf32> are alike here, although
// `sameType` tells them apart.
constexpr TypeRelation sameElementType{"element type", [](Type left, Type right) {
                                         return getElementTypeOrSelf(left) == getElementTypeOrSelf(right);
                                       }};
// Compares the sizes exactly: a dynamic size doesn't match a static one. `mayHaveSameShape` below
// is more lenient.
constexpr TypeRelation sameShape{"shape",
                                 [](Type left, Type right) { return getShape(left) == getShape(right); }};
constexpr TypeRelation sameRank{
    "rank", [](Type left, Type right) { return getShape(left).size() == getShape(right).size(); }};

/// Compares all types with the type of the first operand. Without operands, there is nothing to compare.
LogicalResult verifyAlike(Operation *op, const TypeRelation &relation, bool withResults) {
  if (op->getNumOperands() == 0)
    return success();
  // One reference type is enough, because these relations are equalities: types that are each
  // alike to the first are also alike to each other.
  Type first = op->getOperand(0).getType();
  auto isAlike = [&](Type type) { return relation.holds(first, type); };
  TypeRange operandTypes = op->getOperandTypes();
  TypeRange resultTypes = op->getResultTypes();
  if (std::all_of(operandTypes.begin(), operandTypes.end(), isAlike) &&
      (!withResults || std::all_of(resultTypes.begin(), resultTypes.end(), isAlike)))
    return success();
  return op->emitOpError() << "failed to verify that all of {operands" << (withResults ? ", results" : "")
                           << "} have same " << relation.name;
}

}  // namespace

LogicalResult verifySameOperandsAndResultType(Operation *op) { return verifyAlike(op, sameType, true); }
LogicalResult verifySameOperandsAndResultElementType(Operation *op) {
  return verifyAlike(op, sameElementType, true);
}
LogicalResult verifySameOperandsAndResultShape(Operation *op) { return verifyAlike(op, sameShape, true); }
LogicalResult verifySameOperandsAndResultRank(Operation *op) { return verifyAlike(op, sameRank, true); }
LogicalResult verifySameOperandsElementType(Operation *op) { return verifyAlike(op, sameElementType, false); }
LogicalResult verifySameOperandsShape(Operation *op) { return verifyAlike(op, sameShape, false); }

namespace {

/// A dynamic size may be equal to any other size at run time.
bool mayBeEqual(int64_t left, int64_t right) {
  return left == right || ShapedType::isDynamic(left) || ShapedType::isDynamic(right);
}

/// Whether two shapes may be equal at run time. An unranked type can have any shape.
bool mayHaveSameShape(ShapedType left, ShapedType right) {
  if (!left.hasRank() || !right.hasRank())
    return true;
  ArrayRef<int64_t> leftShape = left.getShape();
  ArrayRef<int64_t> rightShape = right.getShape();
  // With both ends given, `std::equal` returns false for different ranks. So [4, ?] may equal [4,
  // 8], but not [4].
  return std::equal(leftShape.begin(), leftShape.end(), rightShape.begin(), rightShape.end(), mayBeEqual);
}

/// Whether an operation can process the elements one by one. This is the case for vectors and tensors.
bool hasElements(Type type) { return type.hasTrait<ValueSemantics>() && isa<ShapedType>(type); }

}  // namespace

// Requires results with elements if at least one operand has them, and results without elements
// otherwise. For example, operands f32 and tensor<4xf32> with a result tensor<?xf32> pass: the
// scalar is skipped, and ? may be 4. If the result were f32, the first test would report it.
LogicalResult verifyElementwise(Operation *op) {
  TypeRange operandTypes = op->getOperandTypes();
  TypeRange resultTypes = op->getResultTypes();
  auto firstShaped = std::find_if(operandTypes.begin(), operandTypes.end(), hasElements);
  bool areShaped = firstShaped != operandTypes.end();
  for (Type type : resultTypes)
    if (hasElements(type) != areShaped)
      return op->emitOpError("failed to verify that results have elements exactly when operands have");
  if (!areShaped)
    return success();

  // Scalar operands are combined with each element, so they have no shape to compare.
  ShapedType first = cast<ShapedType>(*firstShaped);
  // Types without elements always fit. For results this exception has no effect here, because the
  // loop above has already ensured that they all have elements.
  auto fits = [&](Type type) {
    return !hasElements(type) || mayHaveSameShape(first, cast<ShapedType>(type));
  };
  if (std::all_of(operandTypes.begin(), operandTypes.end(), fits) &&
      std::all_of(resultTypes.begin(), resultTypes.end(), fits))
    return success();
  return op->emitOpError("failed to verify that all of {operands, results} have same shape");
}

namespace {

/// The shape to which all operands are broadcast. Compares sizes from the last dimension to the first. A size
/// of 1 matches every other size.
class BroadcastShape {
public:
  /// Returns false if the shape doesn't match the previous ones.
  bool add(ArrayRef<int64_t> shape) {
    // New outer dimensions start as 1, which the size from the longer shape then replaces. A
    // shorter shape leaves the outer dimensions as they are.
    if (sizes.size() < shape.size())
      sizes.resize(shape.size(), 1);
    for (size_t i = 0; i < shape.size(); ++i) {
      int64_t &size = sizes[i];
      int64_t other = shape[shape.size() - 1 - i];
      // A static size other than 1 is more precise than a dynamic one, so ? followed by 4 becomes
      // 4. But ? followed by 1 stays ?, because the 1 is stretched to whatever the size turns out
      // to be.
      if (size == 1 || (ShapedType::isDynamic(size) && other != 1))
        size = other;
      else if (other != 1 && !mayBeEqual(size, other))
        return false;
    }
    return true;
  }
  // Results aren't stretched: the rank must be the same, and a 1 doesn't match a 4. Only dynamic
  // sizes are flexible. The reversed iterators bring `shape` into the order of `sizes`.
  bool fits(ArrayRef<int64_t> shape) const {
    return std::equal(sizes.begin(), sizes.end(), std::make_reverse_iterator(shape.end()),
                      std::make_reverse_iterator(shape.begin()), mayBeEqual);
  }

private:
  /// The size of each dimension, in reverse order: the last dimension comes first.
  dosk::SmallVector<int64_t, 4> sizes;
};

}  // namespace

LogicalResult verifyCompatibleOperandBroadcast(Operation *op) {
  if (op->getNumOperands() == 0)
    return success();
  BroadcastShape shape;
  for (Type type : op->getOperandTypes()) {
    auto shaped = dyn_cast<ShapedType>(type);
    // An unranked operand can have any shape, so the broadcast shape is unknown and the check ends
    // with success, without looking at the results. A mismatch between earlier operands has
    // already been reported by then.
    if (shaped && !shaped.hasRank())
      return success();
    if (!shape.add(getShape(type)))
      return op->emitOpError("failed to verify that operands have broadcast-compatible shapes");
  }
  for (OpResult result : op->getResults()) {
    auto shaped = dyn_cast<ShapedType>(result.getType());
    // Unranked results are skipped, since they can take any shape. A scalar result has an empty
    // shape, so it fits only if all operands have empty shapes too.
    if ((!shaped || shaped.hasRank()) && !shape.fits(getShape(result.getType())))
      return op->emitOpError() << "failed to verify that operands broadcast to the shape of result #"
                               << result.getResultNumber();
  }
  return success();
}

// Nothing is left to check for `IsIdempotent` and `IsInvolution`: definitions combine them with traits that
// check the counts and types of operands and results.
LogicalResult verifyIsIdempotent(Operation *) { return success(); }
LogicalResult verifyIsInvolution(Operation *) { return success(); }

// Folds.

namespace {

/// The operation that defines the first operand, if it has the same name as `op`; otherwise null.
Operation *getInnerApplication(Operation *op) {
  // Tolerates a missing or null first operand. Excluding `op` itself matters if it uses its own
  // result: `foldInvolution` would otherwise offer this same result as the replacement.
  Operation *inner =
      op->getNumOperands() != 0 && op->getOperand(0) ? op->getOperand(0).getDefiningOp() : nullptr;
  return inner && inner != op && inner->getName() == op->getName() ? inner : nullptr;
}

}  // namespace

// With one operand, f(f(x)) folds to f(x), which is the operand itself. With several, the
// operation folds if all operands are the same value, as in max(x, x), which gives x. Otherwise,
// the answer is null.
OpFoldResult foldIdempotent(Operation *op) {
  if (op->getNumOperands() == 1)
    return getInnerApplication(op) ? op->getOperand(0) : Value();
  OperandRange values = op->getOperands();
  bool areEqual = !values.empty() && std::all_of(values.begin(), values.end(),
                                                 [&](Value value) { return value == values.front(); });
  return areEqual ? values.front() : Value();
}

// Two applications cancel each other out: f(f(x)) folds to x, the first operand of the inner
// operation. The inner operation isn't erased here.
OpFoldResult foldInvolution(Operation *op) {
  Operation *inner = getInnerApplication(op);
  return inner && inner->getNumOperands() != 0 ? inner->getOperand(0) : Value();
}

// Moves constant operands behind the others and keeps the order within both groups: (c, a, b)
// becomes (a, b, c). A null entry in `constants` marks an operand that isn't constant. Success
// without any added result means that the operation was changed in place.
LogicalResult foldCommutative(Operation *op, ArrayRef<Attribute> constants,
                              dosk::SmallVectorImpl<OpFoldResult> &) {
  auto isConstant = [](Attribute constant) { return static_cast<bool>(constant); };
  assert(constants.size() == op->getNumOperands() && "one constant or null for each operand");
  // If the constants are already last, reports failure, meaning no change. Without this, repeated
  // folding would see a success each time and never settle.
  if (std::is_partitioned(constants.begin(), constants.end(), std::not_fn(isConstant)))
    return failure();

  // Collects the new order completely before `setOperands`, so that no operand is overwritten
  // while it is still to be read. The first pass takes the non-constants, the second the
  // constants.
  dosk::SmallVector<Value, 8> values;
  for (bool wanted : {false, true})
    for (unsigned i = 0; i < op->getNumOperands(); ++i)
      if (isConstant(constants[i]) == wanted)
        values.push_back(op->getOperand(i));
  op->setOperands(values);
  return success();
}

}  // namespace OpTrait::impl

// Translates the answer of a fold with a single result. Null means that nothing was folded. The
// operation's own result means that it was changed in place, which is a success with no
// replacement added. Anything else is added as the replacement. The operation must have at least
// one result.
LogicalResult detail::takeSingleFoldResult(Operation *op, OpFoldResult answer,
                                           dosk::SmallVectorImpl<OpFoldResult> &results) {
  if (!answer)
    return failure();
  if (answer.getValue() != Value(op->getResult(0)))
    results.push_back(answer);
  return success();
}

// Does nothing if the last block already ends with a known terminator, so calling it again after
// such a terminator was added is harmless. Earlier blocks aren't examined.
void impl::ensureRegionTerminator(Region &region, OpBuilder &builder, Location location,
                                  dosk::function_ref<Operation *(OpBuilder &, Location)> buildTerminator) {
  if (!region.empty() && !region.back().empty() && region.back().back().isKnownTerminator())
    return;
  // The callback should only create the operation and leave it outside of any block, because it is
  // inserted below.
  Operation *terminator = buildTerminator(builder, location);
  // Creating a block and setting the insertion point both move the builder. The guard puts it back
  // where the caller left it.
  OpBuilder::InsertionGuard guard(builder);
  // A region without blocks gets one first, since `region.back()` needs an existing block.
  if (region.empty())
    builder.createBlock(&region);
  builder.setInsertionPointToEnd(&region.back());
  builder.insert(terminator);
}

}  // namespace pyxo
