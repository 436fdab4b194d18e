#pragma once

#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/ir/Location.h"

namespace pyxo {

class FileLineColLoc;
class FusedLoc;
class NameLoc;
class UnknownLoc;

}  // namespace pyxo

PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::FileLineColLoc)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::FusedLoc)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::NameLoc)
PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::UnknownLoc)

namespace pyxo {

namespace AttributeTrait {

/// Makes an attribute one that stands wherever a location does.
template <class Concrete>
class IsLocation {};

}  // namespace AttributeTrait

namespace detail {

struct FileLineColLocStorage;
struct FusedLocStorage;
struct NameLocStorage;

template <class Concrete, class Storage>
using LocationBase =
    StorageUserBase<Concrete, LocationAttr, Storage, AttributeUniquer, AttributeTrait::IsLocation>;

}  // namespace detail

class PYXO_EXPORT UnknownLoc : public detail::LocationBase<UnknownLoc, AttributeStorage> {
public:
  static constexpr dosk::StringRef name = "builtin.unknown_loc";
  using Base::Base;
  static UnknownLoc get(PYXOContext *context);
};

/// A place in a source text.
class PYXO_EXPORT FileLineColLoc
    : public detail::LocationBase<FileLineColLoc, detail::FileLineColLocStorage> {
public:
  static constexpr dosk::StringRef name = "builtin.source_loc";
  using Base::Base;
  static FileLineColLoc get(StringAttr file, unsigned line, unsigned column);
  static FileLineColLoc get(PYXOContext *context, dosk::StringRef file, unsigned line, unsigned column);

  StringAttr getFilename() const;
  unsigned getLine() const;
  unsigned getColumn() const;
};

/// A name, and the location that it was given to.
class PYXO_EXPORT NameLoc : public detail::LocationBase<NameLoc, detail::NameLocStorage> {
public:
  static constexpr dosk::StringRef name = "builtin.name_loc";
  using Base::Base;
  static NameLoc get(StringAttr locationName);
  static NameLoc get(StringAttr locationName, Location child);

  StringAttr getName() const;
  /// Null when only the name is known.
  LocationAttr getChildLoc() const;
};

/// Several locations in the order given, with what was said of them.
class PYXO_EXPORT FusedLoc : public detail::LocationBase<FusedLoc, detail::FusedLocStorage> {
public:
  static constexpr dosk::StringRef name = "builtin.fused_loc";
  using Base::Base;
  /// With metadata, the list as it stands. Without it, fused locations are taken apart and each place is
  /// named once; if that leaves one, it is the answer, and if there are too many, the last are left out.
  static Location get(PYXOContext *context, dosk::ArrayRef<Location> locations, Attribute metadata = {});
  static constexpr size_t maxPlaces = 100;
  /// The list as it stands.
  static FusedLoc getList(PYXOContext *context, dosk::ArrayRef<LocationAttr> locations,
                          Attribute metadata = {});

  dosk::ArrayRef<LocationAttr> getLocations() const;
  /// Null when there is none.
  Attribute getMetadata() const;
};

}  // namespace pyxo
