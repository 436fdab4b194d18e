/*
 * Finds out what a module loses when it is printed and read back. `findLoss` prints it, reads the
 * text into the same context as a copy, verifies that and compares the two. `Comparison` does so
 * in two passes: the first walks both trees side by side, checks their shape and records which
 * value or block on the right belongs to which on the left; the second uses this record to compare
 * operands and successors, and then compares attributes. Losses that `isMeantToLose` confirms are
 * not reported.
 */
#include "tests/runner/Comparison.h"

#include <algorithm>
#include <unordered_map>

#include "host/Session.h"
#include "pyxo/interfaces/FunctionOpInterface.h"
#include "pyxo/ir/Verifier.h"
#include "pyxo/text/Printer.h"
#include "tests/runner/KnownLosses.h"

namespace pyxo::tests {

namespace {

/// Attributes and types that refer to resources are not compared: reading a resource twice creates two
/// resources.
template <class Handle>
bool isSame(Handle left, Handle right) {
  // If the handles differ, only the text of the left one is searched for the resource. The right
  // one merely has to be set.
  if (left == right)
    return true;
  dosk::raw_buffer_ostream text;
  text << left;
  return left && right && text.str().contains("#test.e1di64_elements<");
}

/// The properties of the operation. For functions, omits lists that contain only empty dictionaries: such a
/// list means the same as no list.
Attribute getProperties(Operation *op) {
  DictionaryAttr properties = dyn_cast<DictionaryAttr>(op->getPropertiesAsAttribute());
  // Only functions get the special treatment below; others keep their properties as they are.
  if (!properties || !isa<FunctionOpInterface>(op))
    return op->getPropertiesAsAttribute();
  auto isEmpty = [](Attribute element) {
    DictionaryAttr dictionary = dyn_cast<DictionaryAttr>(element);
    return dictionary && dictionary.getValue().empty();
  };
  std::vector<NamedAttribute> entries;
  for (NamedAttribute entry : properties.getValue()) {
    // Lists such as `[{}, {}]` are dropped, and so is `[]`, for which `all_of` is true. `[{}, {a =
    // 1}]` is kept whole, since the position of an entry matters.
    ArrayAttr array = dyn_cast<ArrayAttr>(entry.getValue());
    if (!array || !std::all_of(array.begin(), array.end(), isEmpty))
      entries.push_back(entry);
  }
  return DictionaryAttr::get(op->getContext(), entries);
}

bool loses(Operation *op, Loss loss) { return isMeantToLose(op->getName().getStringRef(), loss); }

/// Whether the operation's text, or the text of the operation around it, omits discardable attributes.
bool leavesOutAttributes(Operation *op) {
  return loses(op, Loss::DiscardableAttributes) ||
         (op->getParentOp() && loses(op->getParentOp(), Loss::DiscardableAttributes));
}

// Use an object for one run only, since its two containers are filled and never cleared.
class Comparison {
public:
  /// First pairs the values and blocks that the operations define, then compares the uses, which may come
  /// before the definitions.
  std::string run(Operation *left, Operation *right) {
    // Uses are compared only if the shapes match, as otherwise the record of counterparts would be
    // incomplete.
    std::string difference = pairOperations(left, right);
    for (size_t i = 0; i < operations.size() && difference.empty(); ++i)
      difference = compareUses(operations[i].first, operations[i].second);
    return difference;
  }

private:
  static std::string describe(const char *what, Operation *op) {
    return std::string(what) + " of '" + op->getName().getStringRef().str() + "'";
  }

  std::string pairOperations(Operation *left, Operation *right) {
    if (!(left->getName() == right->getName()))
      return describe("the name", left);
    // The counts are compared before the loops, which use the same index on both sides.
    if (left->getNumResults() != right->getNumResults())
      return describe("the number of results", left);
    if (left->getNumRegions() != right->getNumRegions())
      return describe("the number of regions", left);
    for (unsigned i = 0; i < left->getNumResults(); ++i)
      if (!pair(left->getResult(i), right->getResult(i)))
        return describe("the type of a result", left);
    // Added before the operations in its regions, so the second pass reaches an outer operation
    // before the inner ones.
    operations.emplace_back(left, right);
    // Each level adds its name as the recursion returns, from the inside out: "the type of a
    // result of 'a' in a region of 'b' in a region of 'c'".
    for (unsigned i = 0; i < left->getNumRegions(); ++i)
      if (std::string difference = pairRegions(left->getRegion(i), right->getRegion(i)); !difference.empty())
        return difference + " in a region of '" + left->getName().getStringRef().str() + "'";
    return "";
  }

  std::string pairRegions(Region &left, Region &right) {
    // The right side advances by hand along with the loop over the left. A right side that is too
    // short is noticed within the loop, one that is too long only after it. The operations of a
    // block are handled in the same way.
    auto rightBlock = right.begin();
    for (Block &block : left) {
      if (rightBlock == right.end())
        return "the number of blocks";
      if (block.getNumArguments() != rightBlock->getNumArguments())
        return "the number of block arguments";
      for (unsigned i = 0; i < block.getNumArguments(); ++i)
        if (!pair(block.getArgument(i), rightBlock->getArgument(i)))
          return "the type of a block argument";
      // Recorded for the second pass, since a successor may be a block that comes later.
      counterparts[&block] = &*rightBlock;
      auto rightOperation = rightBlock->begin();
      for (Operation &op : block) {
        if (rightOperation == rightBlock->end())
          return "the number of operations";
        if (std::string difference = pairOperations(&op, &*rightOperation); !difference.empty())
          return difference;
        ++rightOperation;
      }
      if (rightOperation != rightBlock->end())
        return "the number of operations";
      ++rightBlock;
    }
    return rightBlock == right.end() ? "" : "the number of blocks";
  }

  bool pair(Value left, Value right) {
    // Values and blocks share one map, with their addresses as keys. The entry is made even if the
    // types differ, as the run then ends anyway.
    counterparts[left.getAsOpaquePointer()] = right.getAsOpaquePointer();
    return isSame(left.getType(), right.getType());
  }

  std::string compareUses(Operation *left, Operation *right) {
    if (left->getNumOperands() != right->getNumOperands())
      return describe("the number of operands", left);
    // A value defined outside the compared operations has no entry. The lookup then gives null,
    // which differs from the operand on the right.
    for (unsigned i = 0; i < left->getNumOperands(); ++i)
      if (counterparts[left->getOperand(i).getAsOpaquePointer()] != right->getOperand(i).getAsOpaquePointer())
        return describe("an operand", left);
    if (left->getNumSuccessors() != right->getNumSuccessors())
      return describe("the number of successors", left);
    for (unsigned i = 0; i < left->getNumSuccessors(); ++i)
      if (counterparts[left->getSuccessor(i)] != right->getSuccessor(i))
        return describe("a successor", left);
    if (!leavesOutAttributes(left) &&
        !isSame<Attribute>(left->getDiscardableAttrDictionary(), right->getDiscardableAttrDictionary()))
      return describe("the discardable attributes", left);
    // Sets missing attributes to their defaults, since a missing attribute means the default.
    for (Operation *op : {left, right})
      if (op->getName().hasProperties())
        op->getName().getImpl()->populateDefaultProperties(op->getName(), op->getPropertiesStorage());
    // Properties that are unequal in storage get a second chance as attributes, where
    // `getProperties` leaves out empty lists and `isSame` accepts resources.
    if (left->getName().hasProperties() && !loses(left, Loss::InherentAttributes) &&
        !left->getName().getImpl()->compareProperties(left->getPropertiesStorage(),
                                                      right->getPropertiesStorage()) &&
        !isSame(getProperties(left), getProperties(right)))
      return describe("the properties", left);
    return "";
  }

  std::unordered_map<const void *, const void *> counterparts;
  std::vector<std::pair<Operation *, Operation *>> operations;
};

std::string print(Operation *module, bool isGeneric) {
  PrintOptions options;
  options.genericForm = isGeneric;
  // `findLoss` prints the copy only after `verify` has accepted it.
  options.isVerified = true;
  std::string text;
  dosk::raw_string_ostream stream(text);
  printOperation(module, stream, options);
  stream.flush();
  return text;
}

std::string findLoss(Operation *module, bool isGeneric) {
  std::string text = print(module, isGeneric);

  std::string said;
  PYXOContext *context = module->getContext();
  // Collects what the reader and the verifier report, so that the result can say why the text was
  // rejected.
  ScopedDiagnosticHandler handler(context->getDiagEngine(), [&](Diagnostic &diagnostic) {
    said += diagnostic.str() + "\n";
    return dosk::success();
  });
  OwnedOperation copy = host::read(context, text, "copy");
  if (!copy || failed(verify(copy.get())))
    return "Its text does not read back:\n" + said + text;
  // The module goes on the left, so the names in the description are those of the original
  // operations.
  std::string difference = findDifference(module, copy.get());
  if (difference.empty())
    return "";
  // Shows both modules in the generic form as well, so that they can be compared even if the
  // custom form omits the part that changed.
  return "Its text changes " + difference + ":\n" + text + "It was printed for\n" + print(module, true) +
         "and reads back as\n" + print(copy.get(), true);
}

}  // namespace

std::string findDifference(Operation *left, Operation *right) { return Comparison().run(left, right); }

std::string findLoss(Operation *module) {
  // The generic form goes first. A loss reported for the custom form is thus one that appeared
  // only after the generic form had passed.
  std::string loss = findLoss(module, /*isGeneric=*/true);
  return loss.empty() ? findLoss(module, /*isGeneric=*/false) : loss;
}

}  // namespace pyxo::tests
