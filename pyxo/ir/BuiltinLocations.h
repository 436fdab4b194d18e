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

/// Marks attributes that can be used as a location.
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

/// A position in a source text.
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

/// A name for a location.
class PYXO_EXPORT NameLoc : public detail::LocationBase<NameLoc, detail::NameLocStorage> {
public:
  static constexpr dosk::StringRef name = "builtin.name_loc";
  using Base::Base;
  static NameLoc get(StringAttr locationName);
  static NameLoc get(StringAttr locationName, Location child);

  StringAttr getName() const;
  /// The named location; null if only the name is known.
  LocationAttr getChildLoc() const;
};

/// A list of locations, with optional metadata.
class PYXO_EXPORT FusedLoc : public detail::LocationBase<FusedLoc, detail::FusedLocStorage> {
public:
  static constexpr dosk::StringRef name = "builtin.fused_loc";
  using Base::Base;
  /// With metadata, keeps the list unchanged. Otherwise, replaces fused locations without metadata by their
  /// parts, and removes duplicates. If a single location remains, returns the first given one.
  static Location get(PYXOContext *context, dosk::ArrayRef<Location> locations, Attribute metadata = {});
  /// The number of locations that `get` keeps if there is no metadata. Without a limit, lists would grow
  /// forever, since patterns fuse locations again and again.
  static constexpr size_t maxLocations = 100;
  /// Keeps the list unchanged.
  static FusedLoc getList(PYXOContext *context, dosk::ArrayRef<LocationAttr> locations,
                          Attribute metadata = {});

  dosk::ArrayRef<LocationAttr> getLocations() const;
  /// The metadata, or null.
  Attribute getMetadata() const;
};

}  // namespace pyxo
