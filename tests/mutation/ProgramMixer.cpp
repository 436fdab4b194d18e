/*
 * Grows a new program from operations copied out of random sample texts. Each attempt picks a
 * place in the program, clones an operation there and connects its outside operands and successors
 * to what the new place offers. The whole program is verified after each copy, and a copy that
 * breaks it is removed. Some surviving copies are then renamed, which is undone in the same way if
 * the verifier objects.
 */
#include "tests/mutation/ProgramMixer.h"

#include "host/Session.h"
#include "pyxo/ir/BuiltinOps.h"
#include "pyxo/ir/IRMapping.h"
#include "pyxo/ir/Verifier.h"

namespace pyxo::tests {

namespace {

class Mixer {
public:
  Mixer(PYXOContext *context, const std::vector<std::string> &texts, Dice &dice)
      : texts(texts), dice(dice), builder(context), program(ModuleOp::create(builder.getUnknownLoc())) {}

  OwnedOperation run() {
    // Makes 4 to 15 attempts. Those that add nothing count as well.
    for (size_t count = 4 + dice.roll(12); count != 0; --count)
      addSomething();
    return std::move(program);
  }

private:
  /// Chooses an operation from a random text. Returns null if the text is no valid program.
  Operation *chooseOperation() {
    // Replaces the previous source program, so an operation chosen earlier must no longer be used
    // after this call.
    source = host::read(builder.getContext(), dice.choose(texts), "input");
    std::vector<Operation *> operations;
    if (source && succeeded(verify(source.get())))
      source->walk([&](Operation *op) { operations.push_back(op); });
    // A single operation is the module itself, which leaves nothing to copy.
    if (operations.size() < 2)
      return nullptr;
    operations.pop_back();  // the module, which the walk visits last
    return dice.choose(operations);
  }

  void addSomething() {
    std::vector<Block *> blocks;
    program->walk([&](Operation *op) {
      for (Region &region : op->getRegions())
        for (Block &block : region)
          blocks.push_back(&block);
    });
    // Chooses a random insertion point.
    Block *block = dice.choose(blocks);
    // A block of three operations has four places, 0 to 3, where 3 is the end. The loop below
    // moves past one operation per step.
    size_t place = dice.roll(block->size() + 1);
    builder.setInsertionPointToStart(block);
    while (place-- != 0)
      builder.setInsertionPointAfter(builder.getInsertionOperation());

    Operation *original = chooseOperation();
    if (!original)
      return;
    IRMapping mapping;
    findValues(original, mapping);
    for (Block *successor : original->getSuccessors()) {
      size_t index = dice.roll(block->getParent()->size());
      // A branch must stay within its region, so the target is a random block of the region that
      // receives the copy.
      mapping.map(successor, &*std::next(block->getParent()->begin(), static_cast<ptrdiff_t>(index)));
    }
    Operation *copy = builder.clone(*original, mapping);
    if (failed(verify(program.get()))) {
      // Nothing uses the new copy yet, so it can go at once. Operations that findValues() created
      // for it stay.
      copy->erase();
      return;
    }
    if (dice.roll(4) == 0)
      rename(copy);
  }

  /// Chooses a value of the program for each operand that is defined outside the operation.
  void findValues(Operation *original, IRMapping &mapping) {
    std::vector<Value> known;
    for (BlockArgument argument : builder.getInsertionBlock()->getArguments())
      known.push_back(argument);
    // Stops at the insertion point, because the copy may not use results that are defined after
    // it.
    for (Operation &op : *builder.getInsertionBlock()) {
      if (&op == builder.getInsertionOperation())
        break;
      for (OpResult result : op.getResults())
        known.push_back(result);
    }
    original->walk([&](Operation *op) {
      for (Value operand : op->getOperands()) {
        Operation *holder = operand.getParentBlock()->getParentOp();
        // Values defined inside the operation or by it are skipped, since cloning replaces them
        // itself. A value that is used twice keeps its first replacement.
        if (mapping.contains(operand) || original->isAncestor(holder) || operand.getDefiningOp() == original)
          continue;
        std::vector<Value> fitting;
        for (Value value : known)
          if (value.getType() == operand.getType())
            fitting.push_back(value);
        // Without a value of exactly this type, a new operation supplies one. It is created at the
        // insertion point and so comes before the copy.
        if (fitting.empty())
          fitting.push_back(
              builder.create(op->getLoc(), "x.value", {}, TypeRange(operand.getType()))->getResult(0));
        mapping.map(operand, dice.choose(fitting));
      }
    });
  }

  /// Gives an operation an unregistered name from another text, if that is valid: many patterns match
  /// unregistered operations.
  void rename(Operation *op) {
    Operation *other = chooseOperation();
    // Operations with successors are left out, as the state below does not carry any.
    if (!other || other->isRegistered() || op->getNumSuccessors() != 0)
      return;
    OperationState state(op->getLoc(), other->getName());
    state.addOperands(ValueRange(op->getOperands()));
    state.addTypes(op->getResultTypes());
    state.addAttributes(op->getAttrs());
    // Moves the bodies, so they have to be moved back if the new name is rejected.
    for (unsigned i = 0; i < op->getNumRegions(); ++i)
      state.addRegion()->takeBody(op->getRegion(i));
    builder.setInsertionPoint(op);
    Operation *renamed = builder.create(state);
    op->replaceAllUsesWith(renamed);
    // The old operation is kept until the check has passed, so that it can be restored.
    if (succeeded(verify(program.get()))) {
      op->erase();
      return;
    }
    // Uses and bodies must return to the old operation before the renamed one is erased, or they
    // would be lost with it.
    renamed->replaceAllUsesWith(op);
    for (unsigned i = 0; i < op->getNumRegions(); ++i)
      op->getRegion(i).takeBody(renamed->getRegion(i));
    renamed->erase();
  }

  // Both references must outlive the mixer. The builder is declared before the program because the
  // program is created with a location from it.
  const std::vector<std::string> &texts;
  Dice &dice;
  OpBuilder builder;
  OwnedOperation program;
  /// Owns the operation that was chosen last.
  OwnedOperation source;
};

}  // namespace

OwnedOperation mixProgram(PYXOContext *context, const std::vector<std::string> &texts, Dice &dice) {
  return Mixer(context, texts, dice).run();
}

}  // namespace pyxo::tests
