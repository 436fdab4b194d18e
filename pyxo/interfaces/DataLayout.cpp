/*
 * Computes sizes and alignments of types, and checks the layout specifications attached to
 * operations. A query goes to the type itself if it implements DataLayoutTypeInterface, else to
 * the enclosing scope, else to the defaults. The defaults call back into DataLayout for element
 * types and related properties, so a type or scope that decides for itself is respected inside
 * complex and vector types too. The verifiers collect entries by type class and let the type judge
 * them, also against the enclosing specification.
 */
#include "pyxo/interfaces/DataLayout.h"

#include "pyxo/interfaces/DataLayoutTypeInterface.h"
#include "pyxo/ir/BuiltinTypes.h"

namespace pyxo {

using dosk::LogicalResult;
using dosk::TypeSize;

/// Returns the entries of a layout specification that apply to a type class, in their original order.
static dosk::SmallVector<DataLayoutEntryInterface, 4> getEntriesFor(DataLayoutSpecInterface spec,
                                                                    TypeID typeClass) {
  dosk::SmallVector<DataLayoutEntryInterface, 4> found;
  if (!spec)
    return found;
  // Compares the class, not the exact type, so an entry for one type is also returned for other
  // types of its class. The type has to pick the entry that fits.
  for (DataLayoutEntryInterface entry : spec.getEntries())
    if (auto key = dyn_cast<TypeAttr>(entry.getKey()); key && key.getValue().getTypeID() == typeClass)
      found.push_back(entry);
  return found;
}

// The specification is fetched once, so an object that was built before the operation gets another
// specification keeps using the old one.
DataLayout::DataLayout(DataLayoutOpInterface scope)
    : scope(scope), spec(scope ? scope.getDataLayoutSpec() : DataLayoutSpecInterface()) {}

DataLayout DataLayout::closest(Operation *op) {
  // Searches from the parent outwards, so an operation with its own specification gets the layout
  // around it, not the one that it sets. If nothing is found, the scope is null and the defaults
  // apply.
  return DataLayout(op->getParentOfType<DataLayoutOpInterface>());
}

dosk::SmallVector<DataLayoutEntryInterface, 4> DataLayout::getEntries(Type type) const {
  return getEntriesFor(spec, type.getTypeID());
}

TypeSize DataLayout::getTypeSize(Type type) const {
  if (auto own = dyn_cast<DataLayoutTypeInterface>(type))
    return own.getTypeSize(*this, getEntries(type));
  // Without a scope, the bytes follow from the bits, rounded up: 1 bit takes 1 byte, and 12 bits
  // take 2.
  return scope ? scope.getTypeSize(type, *this, getEntries(type))
               : detail::divideCeil(getTypeSizeInBits(type), 8);
}

TypeSize DataLayout::getTypeSizeInBits(Type type) const {
  if (auto own = dyn_cast<DataLayoutTypeInterface>(type))
    return own.getTypeSizeInBits(*this, getEntries(type));
  // The default gets an empty list of entries, since without a scope there is no specification to
  // take them from.
  return scope ? scope.getTypeSizeInBits(type, *this, getEntries(type))
               : detail::getDefaultTypeSizeInBits(type, *this, {});
}

uint64_t DataLayout::getTypeABIAlignment(Type type) const {
  if (auto own = dyn_cast<DataLayoutTypeInterface>(type))
    return own.getABIAlignment(*this, getEntries(type));
  return scope ? scope.getTypeABIAlignment(type, *this, getEntries(type))
               : detail::getDefaultABIAlignment(type, *this, {});
}

uint64_t DataLayout::getTypePreferredAlignment(Type type) const {
  if (auto own = dyn_cast<DataLayoutTypeInterface>(type))
    return own.getPreferredAlignment(*this, getEntries(type));
  return scope ? scope.getTypePreferredAlignment(type, *this, getEntries(type))
               : detail::getDefaultPreferredAlignment(type, *this, {});
}

std::optional<uint64_t> DataLayout::getTypeIndexBitwidth(Type type) const {
  if (auto own = dyn_cast<DataLayoutTypeInterface>(type))
    return own.getIndexBitwidth(*this, getEntries(type));
  return scope ? scope.getIndexBitwidth(type, *this, getEntries(type))
               : detail::getDefaultIndexBitwidth(type, *this, {});
}

// Default sizes and alignments.

/// The width of pointers and of `index`.
constexpr uint64_t pointerBits = 64;

TypeSize detail::divideCeil(TypeSize size, uint64_t divisor) {
  uint64_t minimum = size.getKnownMinValue();
  // Adds the remainder's byte after dividing, because adding `divisor - 1` first could wrap around
  // for the clamped vector size UINT64_MAX. For 12 bits and divisor 8, this gives 1 + 1 = 2. The
  // divisor must not be zero. For a scalable size, the known minimum is rounded.
  return TypeSize(minimum / divisor + (minimum % divisor != 0), size.isScalable());
}

TypeSize detail::getTypeSizeFromBits(Type self, const DataLayout &layout, DataLayoutEntryListRef entries) {
  // Asks the type itself for its bits and passes on the caller's entries, so it only fits types
  // that implement DataLayoutTypeInterface.
  return divideCeil(DataLayoutTypeInterface(self).getTypeSizeInBits(layout, entries), 8);
}

TypeSize detail::getDefaultTypeSizeInBits(Type type, const DataLayout &layout, DataLayoutEntryListRef) {
  if (type.isIntOrFloat())
    return TypeSize::getFixed(type.getIntOrFloatBitWidth());
  // The element size comes from the layout, not from the bit width, so an element with its own
  // layout counts correctly. Two parts of 32 bits give 64.
  if (auto complex = dyn_cast<ComplexType>(type))
    return TypeSize::getFixed(2 * layout.getTypeSizeInBits(complex.getElementType()).getKnownMinValue());
  if (auto vector = dyn_cast<VectorType>(type)) {
    // The size is the plain product without padding: 3 elements of 1 bit give 3 bits, which a
    // query in bytes rounds up to 1. For a scalable vector, the product is the minimum size.
    uint64_t bits = layout.getTypeSizeInBits(vector.getElementType()).getKnownMinValue();
    // Clamps the size on overflow. Otherwise, a huge vector could seem to be small.
    if (__builtin_mul_overflow(ShapedType::getNumElements(vector.getShape()), bits, &bits))
      bits = UINT64_MAX;
    return TypeSize(bits, vector.isScalable());
  }
  // Values of all other types are stored behind a pointer, so only the pointer counts.
  return TypeSize::getFixed(pointerBits);
}

uint64_t detail::getDefaultABIAlignment(Type type, const DataLayout &layout, DataLayoutEntryListRef) {
  // The alignment is the size, rounded up to a power of two, but at most the size of a pointer.
  uint64_t bytes = layout.getTypeSize(type).getKnownMinValue();
  uint64_t alignment = 1;
  // 3 bytes give 4, 16 bytes stop at 8, and 0 bytes keep the alignment 1. The second condition
  // also keeps `alignment` from overflowing for huge sizes.
  while (alignment < bytes && alignment < pointerBits / 8)
    alignment *= 2;
  return alignment;
}

uint64_t detail::getDefaultPreferredAlignment(Type type, const DataLayout &layout, DataLayoutEntryListRef) {
  // Goes through the layout instead of calling the default ABI alignment, so a type or scope that
  // sets its own ABI alignment also changes the preferred one.
  return layout.getTypeABIAlignment(type);
}

std::optional<uint64_t> detail::getDefaultIndexBitwidth(Type type, const DataLayout &,
                                                        DataLayoutEntryListRef) {
  return type.isIndex() ? std::optional<uint64_t>(pointerBits) : std::nullopt;
}

static Attribute getValueOrNull(DataLayoutEntryInterface entry) {
  // A null entry becomes a null attribute, which tells callers that the specification doesn't set
  // the property.
  return entry ? entry.getValue() : Attribute();
}

Attribute detail::getDefaultEndianness(DataLayoutEntryInterface entry) { return getValueOrNull(entry); }
Attribute detail::getDefaultMemorySpace(DataLayoutEntryInterface entry) { return getValueOrNull(entry); }
Attribute detail::getDefaultAllocaMemorySpace(DataLayoutEntryInterface entry) {
  return getValueOrNull(entry);
}
Attribute detail::getDefaultManglingMode(DataLayoutEntryInterface entry) { return getValueOrNull(entry); }
Attribute detail::getDefaultProgramMemorySpace(DataLayoutEntryInterface entry) {
  return getValueOrNull(entry);
}
Attribute detail::getDefaultGlobalMemorySpace(DataLayoutEntryInterface entry) {
  return getValueOrNull(entry);
}
uint64_t detail::getDefaultStackAlignment(DataLayoutEntryInterface entry) {
  auto value = dyn_cast<IntegerAttr>(getValueOrNull(entry));
  // A value that isn't an integer attribute gives 0, which callers can't tell apart from an entry
  // that says 0.
  return value ? value.getUInt() : 0;
}
Attribute detail::getDefaultFunctionPointerAlignment(DataLayoutEntryInterface entry) {
  return getValueOrNull(entry);
}
Attribute detail::getDefaultLegalIntWidths(DataLayoutEntryInterface entry) { return getValueOrNull(entry); }
Attribute detail::getDevicePropertyValue(DataLayoutEntryInterface entry) { return getValueOrNull(entry); }

// Specifications that are attached to operations.

/// The first discardable attribute that implements the interface, whatever its name.
template <class Interface>
static Interface findAttached(Operation *op) {
  // If several attributes match, their order decides. For layout specifications,
  // `verifyHasDefaultDLTIDataLayoutTrait` rejects that case.
  for (NamedAttribute attribute : op->getDiscardableAttrs())
    if (auto found = dyn_cast<Interface>(attribute.getValue()))
      return found;
  return nullptr;
}

DataLayoutSpecInterface impl::getDataLayoutSpec(Operation *op) {
  return findAttached<DataLayoutSpecInterface>(op);
}
TargetSystemSpecInterface impl::getTargetSystemSpec(Operation *op) {
  return findAttached<TargetSystemSpecInterface>(op);
}

LogicalResult impl::verifyHasDefaultDLTIDataLayoutTrait(Operation *op) {
  unsigned specifications = 0;
  // Counts all matches instead of stopping at the second, because the message states the number.
  for (NamedAttribute attribute : op->getDiscardableAttrs())
    specifications += isa<DataLayoutSpecInterface>(attribute.getValue());
  if (specifications > 1)
    return op->emitOpError() << "expected one data layout specification, but had " << specifications;
  return dosk::success();
}

/// Lets a type check the entries for its class, and compare them with the enclosing specification.
static LogicalResult verifyEntriesOf(DataLayoutTypeInterface type, Operation *op,
                                     DataLayoutSpecInterface spec, DataLayoutSpecInterface enclosing,
                                     const DataLayoutIdentifiedEntryMap &identified) {
  auto entries = getEntriesFor(spec, type.getTypeID());
  // The entries must be valid by themselves before they are compared with the enclosing ones.
  if (failed(type.verifyEntries(entries, op->getLoc())))
    return dosk::failure();
  // The enclosing entries come first and the inner ones second; swapping them would reverse the
  // comparison. Without an enclosing specification, there is nothing to contradict.
  if (!enclosing || type.areCompatible(getEntriesFor(enclosing, type.getTypeID()), entries, spec, identified))
    return dosk::success();
  return op->emitOpError() << "data layout of " << type << " does not fit the enclosing one";
}

LogicalResult detail::verifyDataLayoutOp(Operation *self) {
  DataLayoutSpecInterface spec = DataLayoutOpInterface(self).getDataLayoutSpec();
  if (!spec)
    return dosk::success();
  // Only the nearest enclosing operation with the interface is asked. If it has no specification,
  // the comparison is skipped.
  auto outer = self->getParentOfType<DataLayoutOpInterface>();
  DataLayoutSpecInterface enclosing = outer ? outer.getDataLayoutSpec() : DataLayoutSpecInterface();

  DataLayoutIdentifiedEntryMap identified;
  dosk::SetVector<TypeID> judged;
  // Collects the named entries in a pass of their own, because a type's check receives the whole
  // map and names may follow types in the list. If a name occurs twice, the later entry wins.
  for (DataLayoutEntryInterface entry : spec.getEntries())
    if (auto name = dyn_cast<StringAttr>(entry.getKey()))
      identified[name] = entry;
  for (DataLayoutEntryInterface entry : spec.getEntries()) {
    auto key = dyn_cast<TypeAttr>(entry.getKey());
    // Entries with other keys, such as names, aren't checked on their own here.
    if (!key)
      continue;
    auto type = dyn_cast<DataLayoutTypeInterface>(key.getValue());
    if (!type)
      return self->emitOpError() << "data layout speaks of " << key.getValue()
                                 << ", whose layout never changes";
    // One call covers all entries of a class, so only the first key of each class triggers it.
    // Three keys from two classes lead to two calls. The insertion has to come first in the
    // condition, since it decides whether the check runs.
    if (judged.insert(type.getTypeID()) && failed(verifyEntriesOf(type, self, spec, enclosing, identified)))
      return dosk::failure();
  }
  return dosk::success();
}

}  // namespace pyxo
