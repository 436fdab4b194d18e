/*
 * Pools of attributes, types and names feed one random change to a program in memory. The pools
 * are filled from whole programs by borrowFrom() and keep their contents, so material from earlier
 * programs can turn up in later ones. alter() borrows from its own program, adds a few fixed
 * entries, picks one nested operation and hands it to one of four kinds of change. The result is
 * not verified here.
 */
#include "tests/mutation/Alteration.h"

#include "pyxo/ir/Builders.h"

namespace pyxo::tests {

template <class Handle>
void Alteration::borrow(Handle value) {
  // The limit covers both pools together and is tested on entry. At a sum of 500 one more value
  // still gets in; at 501 borrowing stops. Duplicates stay, so frequent values are chosen more
  // often.
  constexpr size_t most = 500;
  if (!value || attributes.size() + types.size() > most)
    return;
  if constexpr (std::is_same_v<Handle, Type>)
    types.push_back(value);
  else
    attributes.push_back(value);
  // A type may contain itself. The recursion ends because the number of collected values is limited.
  value.walkImmediateSubElements([&](Attribute nested) { borrow(nested); },
                                 [&](Type nested) { borrow(nested); });
}

void Alteration::borrowFrom(Operation *program) {
  program->walk([&](Operation *op) {
    for (NamedAttribute attribute : op->getAttrs()) {
      // Names have no limit, so they are still collected when the other pools are full.
      names.push_back(attribute.getName());
      borrow(attribute.getValue());
    }
    for (Type type : op->getResultTypes())
      borrow(type);
    for (Region &region : op->getRegions())
      for (BlockArgument argument : region.getArguments())
        borrow(argument.getType());
  });
}

// Needs a filled pool. alter() adds four types before anything is chosen.
Type Alteration::chooseType() { return dice.choose(types); }

Attribute Alteration::makeAttribute() {
  Attribute attribute = dice.choose(attributes);
  // Three of eight rolls build a new attribute; the other five pass the borrowed one on unchanged.
  switch (dice.roll(8)) {
  case 0:
    return TypeAttr::get(chooseType());
  case 1:
    // Keeps the text but gives it a random type. Any other kind of attribute is returned as it is.
    if (StringAttr text = dyn_cast<StringAttr>(attribute))
      return StringAttr::get(text.getValue(), chooseType());
    return attribute;
  case 2:
    return ArrayAttr::get(attribute.getContext(), {attribute});
  default:
    return attribute;
  }
}

void Alteration::alter(Operation *program) {
  Builder builder(program->getContext());
  borrowFrom(program);
  // These entries bypass the limit in borrow() and keep the pools from being empty, even for a
  // program without attributes or results.
  for (Type type : {Type(builder.getNoneType()), Type(builder.getIndexType()), Type(builder.getI32Type()),
                    Type(builder.getFunctionType({}, {builder.getI32Type()}))})
    types.push_back(type);
  attributes.push_back(builder.getStringAttr("text"));
  for (const char *name : {"operandSegmentSizes", "resultSegmentSizes", "a b"})
    names.push_back(builder.getStringAttr(name));

  std::vector<Operation *> operations;
  // The operations are collected first because the change may erase one, which must not happen
  // during the walk. The root is left out, since rebuild() needs a place next to the operation.
  program->walk([&](Operation *op) {
    if (op != program)
      operations.push_back(op);
  });
  if (operations.empty())
    return;
  Operation *op = dice.choose(operations);
  switch (dice.roll(5)) {
  case 0:
  case 1:
    return alterAttribute(op);
  case 2:
    return alterType(op);
  case 3:
    return alterRegion(op);
  default:
    return rebuild(op);
  }
}

void Alteration::alterAttribute(Operation *op) {
  dosk::ArrayRef<StringAttr> own = op->getName().getAttributeNames();
  // Three of four rolls use a name the operation declares, if it has some. With three declared
  // names, each is taken this way in a quarter of the cases.
  StringAttr name = !own.empty() && dice.roll(4) != 0 ? own[dice.roll(own.size())] : dice.choose(names);
  if (dice.roll(4) == 0)
    op->removeAttr(name);
  else
    op->setAttr(name, makeAttribute());
}

void Alteration::alterType(Operation *op) {
  // Setting the type of an operand changes the value itself, so its definition and its other users
  // are affected too.
  std::vector<Value> values(op->getResults().begin(), op->getResults().end());
  values.insert(values.end(), op->getOperands().begin(), op->getOperands().end());
  for (Region &region : op->getRegions())
    values.insert(values.end(), region.getArguments().begin(), region.getArguments().end());
  if (!values.empty())
    values[dice.roll(values.size())].setType(chooseType());
}

void Alteration::alterRegion(Operation *op) {
  if (op->getNumRegions() == 0)
    return;
  Region &region = op->getRegion(static_cast<unsigned>(dice.roll(op->getNumRegions())));
  // An empty region has no first block, which the other cases rely on, so it gets a block.
  switch (region.empty() ? 1 : dice.roll(5)) {
  case 0:
    return region.clear();
  case 1:
    region.emplaceBlock();
    return;
  case 2:
    region.front().addArgument(chooseType(), op->getLoc());
    return;
  case 3:
    // Adds a copy of the last operation. If this is a terminator, the program becomes invalid. If not, the
    // printed program must contain the copy.
    if (!region.front().empty())
      region.front().push_back(region.front().back().clone());
    return;
  default:
    // An operation whose results are still used must not be erased.
    if (!region.front().empty() && region.front().front().use_empty())
      region.front().front().erase();
  }
}

/// Replaces an operation by one of the same name with another number of operands, results or regions.
void Alteration::rebuild(Operation *op) {
  // The new operation does not take over any uses, as its number of results may differ. The old
  // one must therefore be unused before it is erased.
  if (!op->use_empty())
    return;
  OperationState state(op->getLoc(), op->getName());
  state.addOperands(op->getOperands());
  state.addTypes(op->getResultTypes());
  state.addAttributes(op->getDiscardableAttrs());
  // This can fail, so it comes before the regions are moved. An early return then leaves the
  // operation whole.
  if (Attribute properties = op->getPropertiesAsAttribute())
    if (failed(state.setPropertiesFromAttribute(properties, [&] { return op->emitError(); })))
      return;
  for (Block *successor : op->getSuccessors())
    state.addSuccessors(successor);
  // Moves the blocks instead of copying them. From here on the old operation is an empty shell and
  // must be replaced.
  for (Region &region : op->getRegions())
    state.addRegion()->takeBody(region);
  switch (dice.roll(5)) {
  case 0:
    state.addTypes(chooseType());
    break;
  case 1:
    if (!state.types.empty())
      state.types.pop_back();
    break;
  case 2:
    // Repeats an operand. The state still holds the same operands as the operation, so the index
    // is valid for both.
    if (!state.operands.empty())
      state.addOperands(Value(op->getOperand(static_cast<unsigned>(dice.roll(state.operands.size())))));
    break;
  case 3:
    if (!state.operands.empty())
      state.operands.pop_back();
    break;
  default:
    state.addRegion();
  }
  OpBuilder(op).create(state);
  op->erase();
}

}  // namespace pyxo::tests
