/*
 * Chooses and prints the names of values and blocks. `open` runs before the text of a region,
 * because it collects the names that operations suggest, and these can't replace a number that was
 * already given. A value that is still without a name gets the next number when it is first
 * printed. `close` ends the scope and, after an isolated region, returns to the outer numbering.
 */
#include "pyxo/text/ValueNames.h"

#include <algorithm>

#include "pyxo/interfaces/OpAsmOpInterface.h"

namespace pyxo::detail {

// Printing.

void ValueNames::print(Value value, dosk::raw_ostream &stream) {
  if (!value) {
    stream << "<<null value>>";
    return;
  }
  Name name = get(value);
  write('%', name, stream);
  if (name.position != none)
    stream << '#' << name.position;
}

void ValueNames::print(Block *block, dosk::raw_ostream &stream) {
  if (!block || !block->getParent()) {
    stream << "<<no block>>";
    return;
  }
  const Name *name = blocks.find(block);
  if (!name) {
    numberBlocks(*block->getParent());
    name = blocks.find(block);
  }
  write('^', *name, stream);
}

void ValueNames::printResults(Operation *op, dosk::raw_ostream &stream) {
  unsigned count = op->getNumResults();
  for (unsigned first = 0, end = 1; first < count; first = end++) {
    Name name = get(op, first);
    if (first != 0)
      stream << ", ";
    write('%', name, stream);
    if (name.position == none)
      continue;
    // Counts the results of a group. An operation with number 5 and three results is printed as
    // `%5:3`, and its results are used as `%5#0` to `%5#2`.
    while (end < count && get(op, end).position == end - first)
      ++end;
    stream << ':' << end - first;
  }
}

void ValueNames::write(char sign, Name name, dosk::raw_ostream &stream) {
  stream << sign;
  if (name.text)
    stream << *name.text;
  else
    stream << name.number;
}

// Looking up and creating names.

ValueNames::Name ValueNames::get(Value value) {
  if (OpResult::classof(value)) {
    OpResult result = OpResult::castFrom(value);
    return get(result.getOwner(), result.getResultNumber());
  }
  auto [name, isNew] = arguments.insert(value.getAsOpaquePointer(), {nullptr, nextNumber});
  if (isNew) {
    Region *region = BlockArgument::castFrom(value).getOwner()->getParent();
    if (region != lastArguments.region)
      lastArguments = {region, nextNumber, 0};
    ++lastArguments.count;
    ++nextNumber;
  }
  return *name;
}

ValueNames::Name ValueNames::get(Operation *op, unsigned result) {
  // Zero means that there is no name yet. A value below `suggested` is the number of the operation
  // plus 1, so 5 is stored as 6. Other values are `suggested` plus an index in `resultNames`.
  uint32_t &known = operations[op];
  if (known == 0)
    known = nextNumber++ + 1;
  if (known < suggested)
    return {nullptr, known - 1, op->getNumResults() == 1 ? none : result};

  Name *name = &resultNames[known - suggested + result];
  uint32_t position = name->position;
  // Only the first result of a group holds the name, and `position` leads back to it. Without a
  // text, the group gets its number here, at the first use.
  Name &first = position == none ? *name : *(name - position);
  if (!first.text && first.number == none)
    first.number = nextNumber++;
  return {first.text, first.number, position};
}

void ValueNames::numberBlocks(Region &region) {
  uint32_t number = 0;
  // A block with a suggested name keeps it but still uses up a number: if only the first of three
  // blocks is named `a`, they are `^a`, `^1` and `^2`.
  for (Block &block : region)
    blocks.insert(&block, {nullptr, number++});
}

// Names that operations suggest.

void ValueNames::nameResults(Operation *op) {
  unsigned count = op->getNumResults();
  if (!asksHooks || count == 0)
    return;
  OpAsmOpInterface hooks = dyn_cast<OpAsmOpInterface>(op);
  // An operation with an entry must keep it, because its number may already be in the printed
  // text.
  if (!hooks || operations[op] != 0)
    return;

  size_t start = resultNames.size();
  hooks.getAsmResultNames([&](Value value, dosk::StringRef wish) {
    if (!value || value.getDefiningOp() != op)
      return;
    resultNames.resize(start + count);
    Name &name = resultNames[start + OpResult::castFrom(value).getResultNumber()];
    // The first suggestion for a result wins. An empty one also sets the position to 0: the result
    // begins a group, but is named by a number.
    if (name.position == none)
      name = {wish.empty() ? nullptr : &names.claim(wish), none, 0};
  });
  if (resultNames.size() == start)
    return;
  operations[op] = static_cast<uint32_t>(start) + suggested;

  // A named result begins a group, which includes the unnamed results behind it.
  Name *results = &resultNames[start];
  // If results 0 and 2 of four are named `a` and `b`, the positions become 0, 1, 0, 1, and the
  // text is `%a:2, %b:2`. Result 0 begins a group even without a name. A group of one gets `none`,
  // so that no `#0` follows its name.
  for (unsigned first = 0, end = 1; first < count; first = end++) {
    for (; end < count && results[end].position == none; ++end)
      results[end].position = end - first;
    results[first].position = end - first == 1 ? none : 0;
  }
}

void ValueNames::shadow(BlockArgument argument, Value value) {
  if (!value)
    return;
  Name name = get(value);
  *arguments.insert(argument.getAsOpaquePointer(), name).first = name;
}

void ValueNames::nameArguments(Region &region, Operation *op) {
  // Arguments that were printed before the region already have names. Reserves these names in an isolated
  // region.
  for (BlockArgument argument : region.getArguments()) {
    const Name *name = arguments.find(argument.getAsOpaquePointer());
    if (!name)
      continue;
    if (name->text)
      names.reserve(*name->text);
    else
      nextNumber = std::max(nextNumber, name->number + 1);
  }

  OpAsmOpInterface hooks = dyn_cast<OpAsmOpInterface>(op);
  if (!hooks)
    return;
  hooks.getAsmBlockArgumentNames(region, [&](Value value, dosk::StringRef wish) {
    if (value && !wish.empty() && !arguments.find(value.getAsOpaquePointer()))
      arguments.insert(value.getAsOpaquePointer(), {&names.claim(wish)});
  });
}

void ValueNames::nameBlocks(Region &region, Operation *op) {
  OpAsmOpInterface hooks = dyn_cast<OpAsmOpInterface>(op);
  if (!hooks)
    return;
  // Names of blocks are unique in their region only.
  NameSet::Scope scope = blockNames.openScope(/*isIsolated=*/true);
  hooks.getAsmBlockNames([&](Block *block, dosk::StringRef wish) {
    if (block && block->getParent() == &region && !wish.empty() && !blocks.find(block))
      blocks.insert(block, {&blockNames.claim(wish)});
  });
  blockNames.closeScope(scope);
}

// Regions.

void ValueNames::announce(Region &region) {
  if (!asksHooks || announced == &region)
    return;
  announced = &region;
  nameArguments(region, region.getParentOp());
}

ValueNames::Scope ValueNames::open(Region &region) {
  Operation *op = region.getParentOp();
  bool isIsolated = asksHooks && op && op->getName().getFacts().isIsolatedFromAbove;
  Scope scope{names.openScope(isIsolated), nextNumber, isIsolated};
  if (isIsolated) {
    // The arguments of a function are printed before its region, and so got the next numbers of the outer
    // region. The values that follow the function in the outer region get the same numbers, as if there had
    // been no arguments.
    if (lastArguments.region == &region && lastArguments.first + lastArguments.count == nextNumber)
      scope.nextNumber = lastArguments.first;
    // If the outer region has reached 3 and the arguments were printed as `%3` and `%4`, the outer
    // numbering later resumes at 3. For the body, `nameArguments` raises this 0 to 5.
    nextNumber = 0;
  }
  if (!asksHooks)
    return scope;

  nameArguments(region, op);
  nameBlocks(region, op);
  // Names all results in advance, because a use may be printed before the definition and would
  // then fix a number. Operations in nested regions wait until those are opened.
  for (Block &block : region)
    for (Operation &inner : block)
      nameResults(&inner);
  return scope;
}

void ValueNames::close(Scope scope) {
  names.closeScope(scope.names);
  // After other regions, the numbers continue, so that the outer values don't repeat those of the
  // inner ones.
  if (scope.isIsolated)
    nextNumber = scope.nextNumber;
}

}  // namespace pyxo::detail
