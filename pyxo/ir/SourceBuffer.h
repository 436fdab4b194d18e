#pragma once

#include <string>
#include <vector>

#include "dosk/StringRef.h"
#include "pyxo/Export.h"

namespace pyxo {

class PYXOContext;

/// A place in a text as people count it, both from 1.
struct LineAndColumn {
  uint32_t line = 1;
  uint32_t column = 1;
};

/// A text that IR was read from. It stays for the life of the context, so that locations need no more than an
/// offset and diagnostics can show the line they speak of.
class PYXO_EXPORT SourceBuffer {
public:
  /// Keeps `text` and gives it a number that locations can name.
  static SourceBuffer &add(PYXOContext *context, std::string name, std::string text);
  static SourceBuffer &get(uint32_t number);

  uint32_t getNumber() const { return number; }
  PYXOContext *getContext() const { return context; }
  dosk::StringRef getName() const { return name; }
  dosk::StringRef getText() const { return text; }

  LineAndColumn getLineAndColumn(uint64_t offset) const;
  /// The line that holds the offset, without its line feed.
  dosk::StringRef getLineAt(uint64_t offset) const;

  SourceBuffer(PYXOContext *context, uint32_t number, std::string name, std::string text);
  ~SourceBuffer();

private:
  const std::vector<uint64_t> &getLineStarts() const;

  PYXOContext *context;
  uint32_t number;
  std::string name;
  std::string text;
  struct LineTable;
  LineTable *lines;
};

}  // namespace pyxo
