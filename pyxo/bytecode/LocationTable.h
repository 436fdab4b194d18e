#pragma once

#include <cstdint>
#include <optional>

#include "pyxo/bytecode/Encoding.h"
#include "pyxo/ir/BuiltinLocations.h"
#include "pyxo/ir/SourceBuffer.h"

namespace pyxo::detail {

/// Reads the records of locations one after the other. Each record depends on those before it.
class LocationRecords {
public:
  struct Position {
    /// The name of the file; for a location without line and column, the location itself.
    Attribute attribute;
    uint32_t line = 0;
    uint32_t column = 0;

    friend bool operator==(const Position &, const Position &) = default;
  };

  LocationRecords() = default;
  LocationRecords(dosk::StringRef bytes, const std::vector<Attribute> &attributes)
      : records(bytes), attributes(&attributes) {}

  bool atEnd() const { return records.atEnd(); }
  const ByteCursor &getCursor() const { return records; }
  const Position &getPosition() const { return position; }

  /// Reads the next location. Fails at an invalid record and at the end.
  bool readNext() {
    uint64_t encoded, column;
    while (records.readUnsigned(encoded)) {
      uint64_t value = encoded >> 2;
      auto kind = static_cast<LocationKind>(encoded & 3);
      if (kind == LocationKind::Same)
        return static_cast<bool>(position.attribute);
      if (kind == LocationKind::Position) {
        line += decodeSigned(value);
        if (!file || line < 0 || line > UINT32_MAX || !records.readUnsigned(column) || column > UINT32_MAX)
          return false;
        position = {file, static_cast<uint32_t>(line), static_cast<uint32_t>(column)};
        return true;
      }
      if (value == 0 || value > attributes->size())
        return false;
      Attribute attribute = (*attributes)[value - 1];
      if (kind == LocationKind::Attribute) {
        position = {attribute};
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
  Position position;
  Attribute file;
  int64_t line = 0;
};

/// The locations of a bytecode file, in their encoded form. Operations refer to them by number. An attribute
/// is only created when a location is requested.
class LocationTable final : public SourceBuffer {
public:
  /// The position at which a search has ended. The search for a later location can continue there.
  struct Search {
    LocationRecords records;
    /// How many locations `records` has passed. The initial value makes `getPosition` begin a new search.
    uint64_t locationsRead = UINT64_MAX;
  };

  /// Each location takes at least one byte, so `bytes.size()` limits their number.
  LocationTable(PYXOContext *context, dosk::StringRef bytes,
                std::shared_ptr<const std::vector<Attribute>> attributes)
      : SourceBuffer(context, bytes.size() + 1), bytes(bytes), attributes(std::move(attributes)) {}

  /// Reads all records once. Returns the offset of the first invalid record.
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
  const LocationRecords::Position &getPosition(uint64_t number, Search &search) const {
    uint64_t start = number / distance * distance;
    if (number + 1 < search.locationsRead || start > search.locationsRead)
      search = {starts[number / distance], start};
    for (; search.locationsRead <= number; ++search.locationsRead)
      search.records.readNext();
    return search.records.getPosition();
  }

  LocationAttr getLocation(uint64_t number) const override {
    Search search;
    const LocationRecords::Position &position = getPosition(number, search);
    if (auto file = dyn_cast<StringAttr>(position.attribute))
      return FileLineColLoc::get(file, position.line, position.column);
    return cast<LocationAttr>(position.attribute);
  }

private:
  /// The number of locations between two entries of `starts`, where a search can begin. A search reads at
  /// most this many locations.
  static constexpr uint64_t distance = 64;

  std::string bytes;
  std::shared_ptr<const std::vector<Attribute>> attributes;
  std::vector<LocationRecords> starts;
  uint64_t count = 0;
};

}  // namespace pyxo::detail
