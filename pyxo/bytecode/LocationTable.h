#pragma once

#include "pyxo/ir/BuiltinLocations.h"
#include "pyxo/ir/SourceBuffer.h"

namespace pyxo::detail {

/// The locations of a bytecode file. Operations name them by their number; they become attributes when
/// somebody asks.
class LocationTable final : public SourceBuffer {
public:
  struct Place {
    /// The file's name, or the location itself.
    Attribute attribute;
    uint32_t line = 0;
    uint32_t column = 0;
  };

  using SourceBuffer::SourceBuffer;

  LocationAttr getLocation(uint64_t offset) const override {
    const Place &place = places[offset];
    if (auto file = dyn_cast<StringAttr>(place.attribute))
      return FileLineColLoc::get(file, place.line, place.column);
    return cast<LocationAttr>(place.attribute);
  }

  std::vector<Place> places;
};

}  // namespace pyxo::detail
