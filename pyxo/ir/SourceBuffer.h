#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "dosk/StringRef.h"
#include "pyxo/ir/Location.h"

namespace pyxo {

class PYXOContext;

/// A place in a text as people count it, both from 1.
struct LineAndColumn {
  uint32_t line = 1;
  uint32_t column = 1;
};

/// A text that IR was read from. Locations in it need no more than a number, since the places of each text
/// have numbers of their own, which are never given out again. A context keeps it for them, and diagnostics
/// can show the line they speak of.
///
/// Files without text derive from it and say for themselves what their places mean.
class PYXO_EXPORT SourceBuffer {
public:
  /// Keeps `text` for as long as the context lives.
  static SourceBuffer &add(PYXOContext *context, std::string name, std::string text);
  /// Gives a buffer to its context, since locations in it will stay.
  static SourceBuffer &add(std::unique_ptr<SourceBuffer> buffer);
  /// The one that a location in a source text belongs to.
  static const SourceBuffer &get(Location location);

  SourceBuffer(PYXOContext *context, std::string name, std::string text);
  virtual ~SourceBuffer();
  SourceBuffer(const SourceBuffer &) = delete;

  PYXOContext *getContext() const { return context; }
  dosk::StringRef getName() const { return name; }
  dosk::StringRef getText() const { return text; }
  /// The offset of the first character, which may follow a byte order mark.
  uint64_t getStart() const { return text.starts_with("\xEF\xBB\xBF") ? 3 : 0; }

  /// The place so many bytes into the text.
  Location at(uint64_t offset) const { return Location::atSource(firstPlace + offset); }
  bool contains(Location location) const {
    return location.isSourcePlace() && getOffset(location) < placeCount;
  }
  uint64_t getOffset(Location location) const { return location.getSourcePlace() - firstPlace; }

  LineAndColumn getLineAndColumn(uint64_t offset) const;
  /// Whether each character of the text is one byte.
  bool isAscii() const;
  /// A line by its number, without its line feed; empty when there is none.
  dosk::StringRef getLine(uint32_t line) const;
  /// The attribute behind a location in this buffer.
  virtual LocationAttr getLocation(uint64_t offset) const;

protected:
  /// One without text or name.
  SourceBuffer(PYXOContext *context, uint64_t placeCount);

private:
  struct LineTable;
  const LineTable &getLines() const;

  PYXOContext *context;
  std::string name;
  std::string text;
  uint64_t firstPlace;
  uint64_t placeCount;
  std::unique_ptr<LineTable> lineTable;
};

}  // namespace pyxo
