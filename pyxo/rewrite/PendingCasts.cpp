#include "pyxo/rewrite/PendingCasts.h"

#include <algorithm>

#include "pyxo/ir/BuiltinOps.h"
#include "pyxo/ir/Dominance.h"

namespace pyxo::detail {

using dosk::failure;
using dosk::LogicalResult;
using dosk::SmallVector;
using dosk::success;
using InsertPoint = OpBuilder::InsertPoint;

Operation *PendingCasts::make(Location location, ValueRange inputs, TypeRange types,
                              const CastInfo &newInfo) {
  OperationState state(location, name);
  state.addOperands(inputs);
  state.addTypes(types);
  Operation *cast = Operation::create(state);
  add(cast, newInfo);
  return cast;
}

void PendingCasts::add(Operation *cast, const CastInfo &newInfo) {
  infos.insert(cast, newInfo).first->holdCount = 0;
  made.push_back({cast, log.size()});
  hold(cast);
  log.addPendingCast(cast);
}

static InsertPoint getStart(Block *block) {
  return InsertPoint(block, block->empty() ? nullptr : &block->front());
}

/// The place directly behind the definition of a value. Unset if that place is not before all users, for
/// example if the value is a result of a branch with two successors.
static InsertPoint getPlaceBehind(Value value) {
  Operation *definition = value.getDefiningOp();
  if (!definition)
    return getStart(value.getParentBlock());
  if (!definition->isKnownTerminator() && !definition->hasSuccessors())
    return InsertPoint(definition->getBlock(), definition->getNextNode());
  auto successors = definition->getSuccessors();
  for (Block *successor : successors)
    if (!successor || successor != successors[0] || successor == definition->getBlock())
      return InsertPoint();
  return successors.empty() ? InsertPoint() : getStart(successors[0]);
}

Operation *PendingCasts::findUser(Operation *user) const {
  // The limit ends the loop if pending casts form a cycle, as they may in a graph region.
  for (size_t i = 0; i < maxValues && isPendingCast(user) && !user->use_empty(); ++i)
    user = *user->getUsers().begin();
  return user;
}

/// The block of `region` that contains `op` at any depth. If `op` is not in `region`, its own block.
static Block *findBlock(const Region *region, Operation *op) {
  Operation *ancestor = region->findAncestorOpInRegion(*op);
  return (ancestor ? ancestor : op)->getBlock();
}

/// The innermost region that contains both regions. Returns the one that is set if the other is null, and
/// `first` if they have no region in common.
static Region *findCommonRegion(Region *first, Region *second) {
  if (!first || !second)
    return first ? first : second;
  Region *common = first;
  while (common && !common->isAncestor(second))
    common = common->getParentRegion();
  return common ? common : first;
}

Region *PendingCasts::findRegionOfUsers(Operation *cast) const {
  Region *region = nullptr, *regionOfCasts = nullptr;
  dosk::SetVector<Operation *> casts = {cast};
  for (size_t i = 0; i < casts.size(); ++i)
    for (Operation *user : casts[i]->getUsers()) {
      Region *around = user->getParentRegion();
      if (isPendingCast(user)) {
        casts.insert(user);
        regionOfCasts = findCommonRegion(regionOfCasts, around);
      } else {
        region = findCommonRegion(region, around);
      }
    }
  // If only pending casts use the cast, it needs a place before those pending casts.
  return region ? region : regionOfCasts;
}

void PendingCasts::placeForUsers(Operation *cast) {
  Value last;
  for (Value input : cast->getOperands())
    if (input && input.getParentBlock() && (!last || comesAfter(input, last)))
      last = input;
  if (!last) {
    if (Region *region = findRegionOfUsers(cast))
      insert(cast, getStart(&region->front()));
    return;
  }
  if (InsertPoint place = getPlaceBehind(last); place.isSet())
    return insert(cast, place);

  // No place is before all users, so each block with users gets a cast of its own: the first block gets this
  // cast, the others get copies.
  Uses uses;
  for (OpResult result : cast->getResults())
    for (OpOperand &use : result.getUses())
      uses.push_back(&use);
  PointerMap<Operation *> casts;
  for (OpOperand *use : uses) {
    Block *block = findBlock(last.getParentRegion(), findUser(use->getOwner()));
    if (!block)
      continue;
    auto [own, isNew] = casts.insert(block, cast);
    if (isNew && cast->getBlock())
      *own = copy(cast, cast->getOperands(), getStart(block));
    else if (isNew)
      insert(cast, getStart(block));
    if (*own != cast)
      log.setOperand(*use, (*own)->getResult(OpResult::castFrom(use->get()).getResultNumber()));
  }
}

void PendingCasts::placeUsed(size_t start) {
  for (size_t i = start; i < inUse.size(); ++i) {
    Operation *cast = inUse[i];
    if (cast->getBlock() || cast->use_empty())
      continue;
    placeForUsers(cast);
    // The cast has no place if all its users are casts of an erased region.
    if (!cast->getBlock())
      continue;
    // Places the unlinked casts that define the inputs next: `hold` adds them to the end of `inUse`, and so
    // to this loop. If one of them gets a place behind `cast`, `keepBehindInput` unlinks `cast` again, and
    // the loop gives it a new place behind its input.
    for (Value input : cast->getOperands())
      if (input && !input.getParentBlock() && isPendingCast(input.getDefiningOp()))
        hold(input.getDefiningOp());
    for (OpResult result : cast->getResults())
      for (OpOperand &use : result.getUses())
        keepBehindInput(use);
  }
}

void PendingCasts::keepBehindInput(OpOperand &use) {
  Operation *cast = use.getOwner(), *definition = use.get().getDefiningOp();
  if (!cast->getBlock() || !isPendingCast(cast))
    return;
  Block *block = use.get().getParentBlock();
  Operation *ancestor = block ? block->findAncestorOpInBlock(*cast) : nullptr;
  if (!ancestor || (definition && !definition->isBeforeInBlock(ancestor))) {
    hold(cast);
    remove(cast);
  }
}

void PendingCasts::insert(Operation *cast, InsertPoint point) {
  remove(cast);
  point.getBlock()->insert(point.getOperation(), cast);
  log.addMoved(cast, InsertPoint());
}

void PendingCasts::remove(Operation *cast) {
  if (!cast->getBlock())
    return;
  log.addMoved(cast, InsertPoint(cast->getBlock(), cast->getNextNode()));
  cast->remove();
}

void PendingCasts::takeOut(Operation *op) {
  op->walk([&](Operation *nested) {
    holdOperands(nested);
    if (isPendingCast(nested)) {
      hold(nested);
      remove(nested);
    }
  });
}

void PendingCasts::removeAll() {
  for (const Made &entry : made)
    remove(entry.cast);
}

void PendingCasts::holdDefinition(Value value, InsertPoint point) {
  Operation *cast = value.getDefiningOp();
  if (!isPendingCast(cast))
    return;
  hold(cast);
  if (!cast->getBlock() && point.isSet())
    insert(cast, point);
}

void PendingCasts::holdOperands(Operation *op) {
  for (Value operand : op->getOperands())
    if (operand)
      holdDefinition(operand);
}

void PendingCasts::endTurn(size_t start) {
  placeUsed(start);
  while (inUse.size() > start) {
    Operation *cast = inUse.back();
    inUse.pop_back();
    copies.erase(cast);
    // If `inUse` still contains the cast, keeps it: the other entry may belong to a turn that began earlier.
    bool isHeld = --infos.find(cast)->holdCount > 0;
    if (isHeld || !cast->use_empty())
      continue;
    remove(cast);
    // Unused pending casts must not count as users, since patterns may count the uses of a value.
    for (OpOperand &operand : cast->getOpOperands())
      if (Value input = operand.get()) {
        log.setOperand(operand, Value());
        // If the input comes from another pending cast that is now unused, this loop removes that cast, too.
        holdDefinition(input);
      }
  }
}

bool PendingCasts::findNewest(Value value, Values &newest) const {
  Values waiting = {value};
  for (size_t steps = 0; !waiting.empty(); ++steps) {
    if (steps > maxValues)
      return false;
    Value next = waiting.pop_back_val();
    const CastInfo *standIn = getInfo(next.getDefiningOp());
    if (!standIn || !standIn->isStandIn()) {
      newest.push_back(next);
      continue;
    }
    OperandRange inputs = next.getDefiningOp()->getOperands();
    for (size_t i = inputs.size(); i-- > 0;)
      if (inputs[i])
        waiting.push_back(inputs[i]);
  }
  return true;
}

PendingCasts::Values PendingCasts::getInputs(Operation *cast) const {
  Values inputs;
  for (Value operand : cast->getOperands())
    if (!findNewest(operand, inputs))
      return Values(cast->getOperands());
  return inputs;
}

PendingCasts::Values PendingCasts::findOriginals(Values inputs, TypeRange types, const CastInfo &info) const {
  Values originals = UnrealizedConversionCastOp::findOriginals(ValueRange(inputs), types);
  if (!originals.empty())
    return originals;
  // A converter may change the type of a value in several steps, and then the type of its user in the same
  // steps. For example, the value is already an i64, and its user is converted from i8 to i16, i32 and i64.
  // For i16, the user gets a cast of the value; for i32, a cast of this cast; and for i64, the value itself.
  // This loop follows the casts back to the value. It ends at a cast that doesn't belong to the previous step
  // of the same converter, because such a cast may change the value. The limit is more than the steps of
  // ordinary conversions. It also ends the loop if pending casts form a cycle, as they may in a graph region.
  Type originalType = info.originalType;
  for (int i = 0; i < 100 && inputs.size() == 1 && inputs[0].getType() == originalType; ++i) {
    Operation *cast = inputs[0].getDefiningOp();
    const CastInfo *previous = getInfo(cast);
    if (!previous || previous->converter != info.converter || cast->getNumResults() != 1)
      break;
    inputs = getInputs(cast);
    originalType = previous->originalType;
    // If the value always had the wanted type, only its user was converted. Then the casts must stay.
    if (ValueRange(inputs).getTypes() == types && types != TypeRange(originalType))
      return inputs;
  }
  return {};
}

/// Follows the chain of casts that begins at the value, as long as each has a single user. Returns whether
/// the chain ends at a cast with several users. False if the value itself has several uses.
static bool hasSharedCast(Value value) {
  Operation *user = value.hasOneUse() ? *value.getUsers().begin() : nullptr;
  // The limit ends the loop if casts form a cycle, as they may in a graph region.
  for (size_t i = 0; i < PendingCasts::maxValues && user && isa<UnrealizedConversionCastOp>(user); ++i) {
    // Stops at the second user, because a cast may have many.
    Operation *next = nullptr;
    for (OpResult result : user->getResults())
      for (Operation *other : result.getUsers()) {
        if (next && (next != other || !isa<UnrealizedConversionCastOp>(next)))
          return true;
        next = other;
      }
    user = next;
  }
  return false;
}

LogicalResult PendingCasts::convert(Value value, const TypeConverter *converter, InsertPoint point,
                                    dosk::SmallVectorImpl<Value> &results) {
  if (!value)
    return failure();
  value = log.getLatest(value);
  // Fails if the value comes from a pending cast that was unused: `endTurn` has removed its operands.
  Operation *source = value.getDefiningOp();
  if (isPendingCast(source) && source->getNumOperands() != 0 && !source->getOperand(0))
    return failure();
  holdDefinition(value, point);
  Values parts;
  if (!findNewest(value, parts) || (converter && failed(adapt(value, parts, *converter, point))))
    return failure();
  for (Value part : parts) {
    results.push_back(part);
    holdDefinition(part, point);
  }
  // Patterns may check whether a value has only one use. Users that are not converted yet still use the old
  // value, so this adds a use for them.
  if (std::any_of(parts.begin(), parts.end(), hasSharedCast))
    insert(make(value.getLoc(), ValueRange(parts), {}, {}), point);
  return success();
}

LogicalResult PendingCasts::adapt(Value value, Values &parts, const TypeConverter &converter,
                                  InsertPoint point) {
  SmallVector<Type, 2> types;
  CastInfo *own = infos.find(value.getDefiningOp());
  if (own && own->types && own->converter == &converter)
    types = *own->types;
  else if (failed(converter.convertType(value, types)))
    return failure();
  // If the pending cast that defines `value` has no converter yet, `converter` will turn it into a real cast.
  if (own && !own->converter)
    own->converter = &converter;

  // If the converter asks for the old type, the pattern receives the old value or its stand-in.
  if (ValueRange(parts).getTypes() != TypeRange(types) && types.size() == 1 && types[0] == value.getType())
    parts = {value};
  // An earlier conversion or an earlier pattern may have left a cast from exactly these types.
  Values source = findOriginals(parts, TypeRange(types), {&converter, value.getType()});
  if (source.empty() && !types.empty())
    source = Values(provideCast(value, ValueRange(parts), TypeRange(types), converter, point)->getResults());
  parts = source;
  return success();
}

Operation *PendingCasts::provideCast(Value value, ValueRange parts, TypeRange types,
                                     const TypeConverter &converter, InsertPoint point) {
  // The place behind `value` is also behind all `parts`, the values that replace it.
  InsertPoint place = getPlaceBehind(value);
  if (!place.isSet() && point.getOperation() && value.getParentRegion())
    place = getStart(findBlock(value.getParentRegion(), point.getOperation()));
  if (!place.isSet())
    place = point;

  Operation *&last = *lastCasts.insert(value.getAsOpaquePointer(), nullptr).first;
  CastInfo *info = infos.find(last);
  bool isReusable = info && last->use_empty() && info->converter == &converter &&
                    last->getBlock() == place.getBlock() && last->getOperands() == parts &&
                    last->getResultTypes() == types;
  if (!isReusable) {
    last = make(value.getLoc(), parts, types, {&converter, value.getType()});
    insert(last, place);
  }
  return last;
}

PendingCasts::Uses PendingCasts::getUses(Value value, Value replacement) const {
  dosk::SetVector<Operation *> makers;
  auto addMaker = [&](Value made) {
    if (made && isPendingCast(made.getDefiningOp()))
      makers.insert(made.getDefiningOp());
  };
  // The pending casts that compute `replacement` must keep `value` as their operand. Only searches for them
  // if a pending cast uses `value` at all, because it can take long to follow a chain of casts.
  if (std::ranges::any_of(value.getUsers(), [&](Operation *user) { return isPendingCast(user); }))
    addMaker(replacement);
  for (size_t i = 0; i < makers.size(); ++i)
    std::ranges::for_each(makers[i]->getOperands(), addMaker);
  Uses uses;
  for (OpOperand &use : value.getUses())
    if (makers.empty() || !makers.count(use.getOwner()))
      uses.push_back(&use);
  return uses;
}

Value PendingCasts::makeStandIn(Value old, ValueRange values, const TypeConverter *converter) {
  holdDefinition(old);
  Values latest;
  for (Value value : values)
    if (value)
      latest.push_back(log.getLatest(value));
  if (latest.size() == 1 && latest[0].getType() == old.getType())
    return latest[0];
  CastInfo info{converter, {}};
  if (SmallVector<Type, 2> types;
      converter && old.getParentBlock() && succeeded(converter->convertType(old, types)))
    info.types = types;
  return make(old.getLoc(), ValueRange(latest), TypeRange(old.getType()), info)->getResult(0);
}

PendingCasts::Uses PendingCasts::replaceUses(Value from, ValueRange to, const TypeConverter *converter,
                                             Value &replacement) {
  Placement placement(*this);
  replacement = makeStandIn(from, to, converter);
  Uses uses = getUses(from, replacement);
  for (OpOperand *use : uses) {
    log.setOperand(*use, replacement);
    keepBehindInput(*use);
  }
  return uses;
}

PendingCasts::Uses PendingCasts::replaceUsesWithIf(Value from, ValueRange to, const TypeConverter *converter,
                                                   dosk::function_ref<bool(OpOperand &)> shouldReplace,
                                                   bool &replacesAll) {
  Placement placement(*this);
  Value standIn = makeStandIn(from, to, converter);
  replacesAll = true;
  Uses chosen;
  // Also calls `shouldReplace` for the users of pending casts. The chosen users get their own pending casts.
  dosk::SetVector<Value> values = getWithCopies(from);
  IRMapping mapping;
  for (Value value : values)
    mapping.map(value, standIn);
  for (size_t i = 0; i < values.size(); ++i)
    for (OpOperand *use : getUses(values[i], standIn)) {
      Operation *user = use->getOwner();
      if (isPendingCast(user))
        values.insert(user->getResults().begin(), user->getResults().end());
      else if (shouldReplace(*use))
        chosen.push_back(use);
      else
        replacesAll = false;
    }
  for (OpOperand *use : chosen)
    log.setOperand(*use, getMapped(use->get(), mapping));
  return chosen;
}

Value PendingCasts::getMapped(Value value, IRMapping &mapping) {
  Operation *cast = value.getDefiningOp();
  if (mapping.contains(value) || !isPendingCast(cast))
    return mapping.lookupOrDefault(value);
  Values inputs;
  for (Value input : cast->getOperands())
    inputs.push_back(input ? getMapped(input, mapping) : input);
  hold(cast);
  if (!(ValueRange(inputs) == cast->getOperands())) {
    Operation *copy = make(cast->getLoc(), ValueRange(inputs), cast->getResultTypes(), *getInfo(cast));
    copies.insert(cast, {}).first->push_back(copy);
    cast = copy;
  }
  mapping.mapRange(value.getDefiningOp()->getResults(), cast->getResults());
  return mapping.lookupOrNull(value);
}

dosk::SetVector<Value> PendingCasts::getWithCopies(Value value) const {
  dosk::SetVector<Value> values = {value};
  for (size_t i = 0; i < values.size(); ++i)
    if (const std::vector<Operation *> *made = copies.find(values[i].getDefiningOp()))
      for (Operation *copy : *made)
        values.insert(copy->getResult(OpResult::castFrom(value).getResultNumber()));
  return values;
}

Operation *PendingCasts::clone(Operation *cast, IRMapping &mapping, InsertPoint point) {
  Placement placement(*this);
  Values inputs;
  for (Value input : cast->getOperands())
    inputs.push_back(input ? getMapped(input, mapping) : input);
  Operation *made = copy(cast, ValueRange(inputs), point);
  mapping.mapRange(cast->getResults(), made->getResults());
  return made;
}

Operation *PendingCasts::copy(Operation *cast, ValueRange inputs, InsertPoint point) {
  Operation *copy = make(cast->getLoc(), inputs, cast->getResultTypes(), *getInfo(cast));
  insert(copy, point);
  return copy;
}

void PendingCasts::completeCopy(Operation *original, IRMapping &mapping) {
  Operation *copy = mapping.lookupOrNull(original);
  if (!copy)
    return;
  // If an operand comes from a pending cast whose inputs are mapped, the copied operation needs a copy of
  // this cast.
  for (OpOperand &operand : original->getOpOperands())
    if (operand.get() && isPendingCast(operand.get().getDefiningOp()))
      copy->setOperand(operand.getOperandNumber(), getMapped(operand.get(), mapping));
  if (isPendingCast(original))
    add(copy, *getInfo(original));
}

dosk::SmallVector<Operation *, 4> PendingCasts::getMade(size_t start, size_t end) const {
  dosk::SmallVector<Operation *, 4> casts;
  for (size_t i = made.size(); i-- > 0 && made[i].logEntry >= start;)
    if (made[i].logEntry < end)
      casts.push_back(made[i].cast);
  return casts;
}

void PendingCasts::forgetUndone() {
  for (; !made.empty() && made.back().logEntry >= log.size(); made.pop_back())
    infos.erase(made.back().cast);
}

}  // namespace pyxo::detail
