#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "dosk/StringRef.h"
#include "pyxo/ir/Location.h"

namespace pyxo {

class PYXOContext;

/// A position in a text, as shown to users. Both numbers begin with 1.
struct LineAndColumn {
  uint32_t line = 1;
  uint32_t column = 1;
};

/// A text from which IR was read. Each position in each text has its own number, which is never used again.
/// So a location in a text only needs to store this number. The context keeps the text, so that diagnostics
/// can show the source line.
///
/// Bytecode has no text: its derived class defines what a position means.
class PYXO_EXPORT SourceBuffer {
public:
  /// Adds a text. It is kept as long as the context exists.
  static SourceBuffer &add(PYXOContext *context, std::string name, std::string text);
  /// Moves the buffer into its context, since locations will refer to it.
  static SourceBuffer &add(std::unique_ptr<SourceBuffer> buffer);
  /// The buffer that contains the location. The location must be a position in a source text.
  static const SourceBuffer &get(Location location);

  SourceBuffer(PYXOContext *context, std::string name, std::string text);
  virtual ~SourceBuffer();
  SourceBuffer(const SourceBuffer &) = delete;

  PYXOContext *getContext() const { return context; }
  dosk::StringRef getName() const { return name; }
  dosk::StringRef getText() const { return text; }
  /// The offset of the first character. It is not 0 if the text begins with a byte order mark.
  uint64_t getStart() const { return text.starts_with("\xEF\xBB\xBF") ? 3 : 0; }

  /// The location of the byte at `offset`.
  Location at(uint64_t offset) const { return Location::atSource(firstPosition + offset); }
  bool contains(Location location) const {
    return location.isSourcePosition() && getOffset(location) < positionCount;
  }
  uint64_t getOffset(Location location) const { return location.getSourcePosition() - firstPosition; }

  LineAndColumn getLineAndColumn(uint64_t offset) const;
  /// Whether each character of the text is one byte.
  bool isAscii() const;
  /// The text of a line, without the line feed. Empty if there is no such line.
  dosk::StringRef getLine(uint32_t line) const;
  /// The attribute for a location in this buffer.
  virtual LocationAttr getLocation(uint64_t offset) const;

protected:
  /// Creates a buffer without text and name.
  SourceBuffer(PYXOContext *context, uint64_t positionCount);

private:
  struct LineTable;
  const LineTable &getLines() const;

  PYXOContext *context;
  std::string name;
  std::string text;
  uint64_t firstPosition;
  uint64_t positionCount;
  std::unique_ptr<LineTable> lineTable;
};

}  // namespace pyxo
