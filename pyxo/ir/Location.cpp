/*
 * Turns compact locations into attributes and builds the builtin location attributes. A Location
 * holds either an attribute or a source position; the position becomes a FileLineColLoc-style
 * attribute only through its SourceBuffer, when one is asked for. Fusing needs attributes for its
 * list, so it resolves what it is given, but hands back the original Location where one is enough.
 */
#include "pyxo/ir/Location.h"

#include <algorithm>

#include "pyxo/ir/BuiltinDialect.h"
#include "pyxo/ir/BuiltinLocations.h"
#include "pyxo/ir/ContextImpl.h"
#include "pyxo/ir/ParametricStorage.h"
#include "pyxo/ir/SourceBuffer.h"

PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::FileLineColLoc)
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::FusedLoc)
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::NameLoc)
PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::UnknownLoc)

namespace pyxo {

using dosk::ArrayRef;

namespace detail {

// The order of these parameters fixes the indices in the getters below: 0 is the file, 1 the line,
// 2 the column.
struct FileLineColLocStorage
    : ParametricStorage<FileLineColLocStorage, AttributeStorage, StringAttr, unsigned, unsigned> {};
struct FusedLocStorage
    : ParametricStorage<FusedLocStorage, AttributeStorage, ArrayRef<LocationAttr>, Attribute> {};
struct NameLocStorage : ParametricStorage<NameLocStorage, AttributeStorage, StringAttr, LocationAttr> {};

}  // namespace detail

bool LocationAttr::classof(Attribute value) { return value.hasTrait<AttributeTrait::IsLocation>(); }

// Valid only for a source position, which getAttribute tests first. The number selects the buffer,
// and the buffer then turns it into an offset in its own text.
LocationAttr Location::resolve() const {
  const SourceBuffer &buffer = SourceBuffer::get(*this);
  return buffer.getLocation(buffer.getOffset(*this));
}

// Asks the buffer for a source position, so that no attribute is created just to find the context.
PYXOContext *Location::getContext() const {
  return isSourcePosition() ? SourceBuffer::get(*this).getContext() : getAttribute().getContext();
}

UnknownLoc UnknownLoc::get(PYXOContext *context) { return Base::get(context); }

FileLineColLoc FileLineColLoc::get(StringAttr file, unsigned line, unsigned column) {
  return Base::get(file.getContext(), file, line, column);
}
FileLineColLoc FileLineColLoc::get(PYXOContext *context, dosk::StringRef file, unsigned line,
                                   unsigned column) {
  return get(StringAttr::get(context, file), line, column);
}
StringAttr FileLineColLoc::getFilename() const { return getImpl()->get<0>(); }
unsigned FileLineColLoc::getLine() const { return getImpl()->get<1>(); }
unsigned FileLineColLoc::getColumn() const { return getImpl()->get<2>(); }

// Without a child, a null LocationAttr is stored, and getChildLoc returns null.
NameLoc NameLoc::get(StringAttr locationName) {
  return Base::get(locationName.getContext(), locationName, LocationAttr());
}
NameLoc NameLoc::get(StringAttr locationName, Location child) {
  return Base::get(locationName.getContext(), locationName, child.getAttribute());
}
StringAttr NameLoc::getName() const { return getImpl()->get<0>(); }
LocationAttr NameLoc::getChildLoc() const { return getImpl()->get<1>(); }

/// Adds locations that are not in the list yet, until the list is full.
static void addLocations(dosk::SmallVectorImpl<LocationAttr> &list, ArrayRef<LocationAttr> locations) {
  for (LocationAttr location : locations) {
    // Later locations are dropped silently, so the earliest ones are kept. The limit also bounds
    // the linear search below.
    if (list.size() == FusedLoc::maxLocations)
      return;
    if (std::find(list.begin(), list.end(), location) == list.end())
      list.push_back(location);
  }
}

Location FusedLoc::get(PYXOContext *context, ArrayRef<Location> locations, Attribute metadata) {
  dosk::SmallVector<LocationAttr, 4> list;
  // With metadata, the locations are stored as given: duplicates stay, nothing is unpacked and
  // maxLocations does not apply.
  if (metadata) {
    list.append(locations.begin(), locations.end());
    return getList(context, list, metadata);
  }
  // A single location is returned as it is: as an attribute, it would no longer know its source text.
  if (locations.size() == 1)
    return locations.front();
  // If operations are rewritten again and again, their locations are fused each time. The result must neither
  // become deeply nested nor grow without limit.
  for (LocationAttr location : locations) {
    // A fused location without metadata is replaced by its parts: fused(A, B), B and C give A, B,
    // C. One with metadata stays whole, or its metadata would be lost.
    auto fused = dyn_cast<FusedLoc>(location);
    addLocations(list, fused && !fused.getMetadata() ? fused.getLocations() : ArrayRef(location));
  }
  // Duplicates can leave one entry: A and A give the list A. Returning the first input keeps its
  // source position.
  return list.size() == 1 ? locations.front() : Location(getList(context, list, metadata));
}
FusedLoc FusedLoc::getList(PYXOContext *context, ArrayRef<LocationAttr> locations, Attribute metadata) {
  return Base::get(context, locations, metadata);
}
ArrayRef<LocationAttr> FusedLoc::getLocations() const { return getImpl()->get<0>(); }
Attribute FusedLoc::getMetadata() const { return getImpl()->get<1>(); }

void BuiltinDialect::registerLocations() { addAttributes<UnknownLoc, FileLineColLoc, NameLoc, FusedLoc>(); }

}  // namespace pyxo
