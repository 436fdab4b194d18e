/*
 * Fills the lists of side effects that operations report, and decides when an operation may be
 * speculated. For two of the operations the effects are data: one helper walks the "effects"
 * attribute, and others pick the kind, target and resource for each entry. A separate attribute
 * yields the test effect with its affine map. The interface methods at the end forward to these
 * helpers or answer directly.
 */
#include "test-dialect/behaviour/Effects.h"

#include "pyxo/dialects/arith/ArithOps.h"
#include "pyxo/ir/BuiltinAttributes.h"
#include "test-dialect/ops/Effects.h"

// Effects that operations compute from their attributes.

using namespace pyxo;

namespace test {

using MemoryEffectList = dosk::SmallVectorImpl<MemoryEffects::EffectInstance>;
using TestEffectList = dosk::SmallVectorImpl<SideEffects::EffectInstance<TestEffects::Effect>>;

void testSideEffectOpGetEffect(Operation *op, TestEffectList &effects) {
  auto parameter = dyn_cast<AffineMapAttr>(op->getAttr("effect_parameter"));
  if (!parameter)
    return;
  effects.emplace_back(SideEffects::Effect::get<TestEffects::Concrete>());
  // Applies to the entry just added, so nothing may be appended between these two lines.
  effects.back().setParameters(parameter);
}

/// The effect with this name. An unknown name means a write.
static MemoryEffects::Effect *getMemoryEffect(Attribute name) {
  auto text = dyn_cast<StringAttr>(name);
  dosk::StringRef word = text ? text.getValue() : "";
  if (word == "allocate")
    return MemoryEffects::Allocate::get();
  if (word == "free")
    return MemoryEffects::Free::get();
  if (word == "read")
    return MemoryEffects::Read::get();
  return MemoryEffects::Write::get();
}

static SideEffects::Resource *getResource(DictionaryAttr effect) {
  // Only the presence of a key counts, not its value, and the first match in this order wins. An
  // entry with both `test_resource` and `test_nonaddressable_resource_a` gets TestResource.
  if (effect.contains("test_resource"))
    return TestResource::get();
  if (effect.contains("test_nonaddressable_resource"))
    return TestNonAddressableResource::get();
  if (effect.contains("test_nonaddressable_resource_a"))
    return TestNonAddressableResourceA::get();
  if (effect.contains("test_nonaddressable_resource_b"))
    return TestNonAddressableResourceB::get();
  return SideEffects::DefaultResource::get();
}

/// The value or the symbol that an effect applies to, if the operation has it. Only operations with a region
/// can name an operand or a block argument.
static SideEffects::EffectTarget getTarget(Operation *op, DictionaryAttr effect) {
  SideEffects::EffectTarget none;
  auto withRegion = dyn_cast<SideEffectWithRegionOp>(op);
  // A matching key settles the answer: `on_result` on an operation without results gives no
  // target, and later keys are not tried.
  if (effect.contains("on_result"))
    return op->getNumResults() == 0 ? none : OpResult(op->getResult(0));
  // For other operations this key is passed over, and the lookup goes on to `on_reference`.
  if (withRegion && effect.contains("on_operand"))
    return op->getNumOperands() == 0 ? none : &op->getOpOperand(0);
  if (withRegion && effect.contains("on_argument")) {
    Region &body = withRegion.getBody();
    // The test for an empty body comes first, since without a block there are no arguments to
    // count.
    return body.empty() || body.getNumArguments() == 0 ? none : body.getArgument(0);
  }
  auto symbol = dyn_cast<SymbolRefAttr>(effect.get("on_reference"));
  return symbol ? symbol : none;
}

/// Adds one effect for each dictionary in "effects", such as {effect = "read", test_resource, on_result}.
static void appendListedEffects(Operation *op, MemoryEffectList &effects) {
  auto list = dyn_cast<ArrayAttr>(op->getAttr("effects"));
  if (!list)
    return;
  for (Attribute element : list) {
    auto effect = dyn_cast<DictionaryAttr>(element);
    // An entry that is not a dictionary still adds an effect. The empty dictionary names no
    // resource, so the default one is used.
    if (!effect)
      effect = DictionaryAttr::get(op->getContext());
    effects.emplace_back(getMemoryEffect(effect.get("effect")), getTarget(op, effect), getResource(effect));
  }
}

// Interface methods of the operations.

void ConditionalSideEffectOp::getEffects(MemoryEffectList &effects) {
  if (!getHasEffects())
    return;
  effects.emplace_back(MemoryEffects::Read::get());
  effects.emplace_back(MemoryEffects::Write::get());
  effects.emplace_back(MemoryEffects::Free::get());
  effects.emplace_back(MemoryEffects::Allocate::get());
}

Speculatability ConditionallySpeculatableOp::getSpeculatability() {
  Value operand = getOperand();
  // The null test must come first, because `getDefiningOp` is called on the operand. A null
  // operand gives NotSpeculatable.
  return operand && isa<arith::ConstantOp>(operand.getDefiningOp()) ? Speculatability::Speculatable
                                                                    : Speculatability::NotSpeculatable;
}

void SideEffectOp::getEffects(MemoryEffectList &effects) { appendListedEffects(*this, effects); }
void SideEffectOp::getEffects(TestEffectList &effects) { testSideEffectOpGetEffect(*this, effects); }
// Shares its helper with SideEffectOp. The cast in `getTarget` tells the two apart, so
// `on_operand` and `on_argument` take effect only here.
void SideEffectWithRegionOp::getEffects(MemoryEffectList &effects) { appendListedEffects(*this, effects); }
void SideEffectWithRegionOp::getEffects(TestEffectList &effects) {
  testSideEffectOpGetEffect(*this, effects);
}

}  // namespace test
