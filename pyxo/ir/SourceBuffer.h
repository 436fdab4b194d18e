#pragma once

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

/// A text that IR was read from. It stays for the life of the context, so that locations need no more than an
/// offset and diagnostics can show the line they speak of.
///
/// Files without text derive from it and say for themselves what their offsets mean.
class PYXO_EXPORT SourceBuffer {
public:
  /// Keeps `text` and gives it a number that locations can name.
  static SourceBuffer &add(PYXOContext *context, std::string name, std::string text);
  /// Gives a buffer to its context.
  static SourceBuffer &add(std::unique_ptr<SourceBuffer> buffer);
  static SourceBuffer &get(uint32_t number);
  /// The text read last under that name, or null.
  static const SourceBuffer *find(PYXOContext *context, dosk::StringRef name);

  SourceBuffer(PYXOContext *context, std::string name, std::string text);
  virtual ~SourceBuffer();
  SourceBuffer(const SourceBuffer &) = delete;

  uint32_t getNumber() const { return number; }
  PYXOContext *getContext() const { return context; }
  dosk::StringRef getName() const { return name; }
  dosk::StringRef getText() const { return text; }

  LineAndColumn getLineAndColumn(uint64_t offset) const;
  /// A line by its number, without its line feed; empty when there is none.
  dosk::StringRef getLine(uint32_t line) const;
  /// The attribute behind a location that names this buffer.
  virtual LocationAttr getLocation(uint64_t offset) const;

private:
  struct LineTable;
  const std::vector<uint64_t> &getLineStarts() const;

  PYXOContext *context;
  uint32_t number;
  std::string name;
  std::string text;
  std::unique_ptr<LineTable> lines;
};

}  // namespace pyxo
