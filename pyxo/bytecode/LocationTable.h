#pragma once

#include <cstdint>
#include <optional>

#include "pyxo/bytecode/Encoding.h"
#include "pyxo/ir/BuiltinLocations.h"
#include "pyxo/ir/SourceBuffer.h"

namespace pyxo::detail {

/// Goes through the records of locations, of which each refers to the one before.
class LocationRecords {
public:
  struct Place {
    /// The file's name, or the location itself.
    Attribute attribute;
    uint32_t line = 0;
    uint32_t column = 0;

    friend bool operator==(const Place &, const Place &) = default;
  };

  LocationRecords() = default;
  LocationRecords(dosk::StringRef bytes, const std::vector<Attribute> &attributes)
      : records(bytes), attributes(&attributes) {}

  bool atEnd() const { return records.atEnd(); }
  const ByteCursor &getCursor() const { return records; }
  const Place &getPlace() const { return place; }

  /// Goes to the next place. Fails at a record that makes no sense, and at the end.
  bool readNext() {
    uint64_t encoded, column;
    while (records.readUnsigned(encoded)) {
      uint64_t value = encoded >> 2;
      auto kind = static_cast<LocationKind>(encoded & 3);
      if (kind == LocationKind::Same)
        return static_cast<bool>(place.attribute);
      if (kind == LocationKind::Place) {
        line += decodeSigned(value);
        if (!file || line < 0 || line > UINT32_MAX || !records.readUnsigned(column) || column > UINT32_MAX)
          return false;
        place = {file, static_cast<uint32_t>(line), static_cast<uint32_t>(column)};
        return true;
      }
      if (value == 0 || value > attributes->size())
        return false;
      Attribute attribute = (*attributes)[value - 1];
      if (kind == LocationKind::Attribute) {
        place = {attribute};
        return isa<LocationAttr>(attribute);
      }
      if (!isa<StringAttr>(attribute))
        return false;
      file = attribute;
      line = 0;
    }
    return false;
  }

private:
  ByteCursor records;
  const std::vector<Attribute> *attributes = nullptr;
  Place place;
  Attribute file;
  int64_t line = 0;
};

/// The locations of a bytecode file, kept as they stand there. Operations name them by their number; they
/// become attributes when somebody asks.
class LocationTable final : public SourceBuffer {
public:
  /// Where a search has ended. The next one is shorter when it goes on from there.
  struct Search {
    LocationRecords records;
    uint64_t placesRead = UINT64_MAX;
  };

  /// Each place takes a byte at least.
  LocationTable(PYXOContext *context, dosk::StringRef bytes,
                std::shared_ptr<const std::vector<Attribute>> attributes)
      : SourceBuffer(context, bytes.size() + 1), bytes(bytes), attributes(std::move(attributes)) {}

  /// Looks at all records once. Says where one makes no sense.
  std::optional<size_t> findFault() {
    LocationRecords records(bytes, *attributes);
    for (; !records.atEnd(); ++count) {
      if (count % distance == 0)
        starts.push_back(records);
      if (!records.readNext())
        return bytes.size() - records.getCursor().getRemainingSize();
    }
    return std::nullopt;
  }

  uint64_t size() const { return count; }
  const LocationRecords::Place &getPlace(uint64_t number, Search &search) const {
    uint64_t start = number / distance * distance;
    if (number + 1 < search.placesRead || start > search.placesRead)
      search = {starts[number / distance], start};
    for (; search.placesRead <= number; ++search.placesRead)
      search.records.readNext();
    return search.records.getPlace();
  }

  LocationAttr getLocation(uint64_t number) const override {
    Search search;
    const LocationRecords::Place &place = getPlace(number, search);
    if (auto file = dyn_cast<StringAttr>(place.attribute))
      return FileLineColLoc::get(file, place.line, place.column);
    return cast<LocationAttr>(place.attribute);
  }

private:
  /// So many places lie between two at which a search can begin.
  static constexpr uint64_t distance = 64;

  std::string bytes;
  std::shared_ptr<const std::vector<Attribute>> attributes;
  std::vector<LocationRecords> starts;
  uint64_t count = 0;
};

}  // namespace pyxo::detail
