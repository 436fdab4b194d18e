/*
 * Gives each position of each text a number that is unique in the process, and turns such numbers
 * back into a buffer, line and column. A constructor reserves a range of numbers in a global
 * table, and the destructor removes the entry without freeing the range for reuse. Line tables are
 * made at the first query, under their own `once_flag` instead of the global mutex.
 */
#include "pyxo/ir/SourceBuffer.h"

#include <algorithm>
#include <cassert>
#include <map>
#include <mutex>

#include "dosk/DisplayWidth.h"
#include "pyxo/ir/ContextImpl.h"

namespace pyxo {

namespace {

/// All buffers. `buffers` maps the number of a buffer's first position to the buffer.
struct BufferTable {
  /// Also protects the lists of buffers in the contexts.
  std::mutex mutex;
  std::map<uint64_t, const SourceBuffer *> buffers;
  uint64_t nextPosition = 0;

  static BufferTable &get() {
    // Never destroyed, so that a buffer destroyed during program exit can still lock the mutex and
    // remove its entry.
    static auto *table = new BufferTable();
    return *table;
  }
};

}  // namespace

struct SourceBuffer::LineTable {
  std::once_flag isMade;
  std::vector<uint64_t> starts;
  /// For each block of `blockSize` bytes, the number of characters before it. Without this table, finding a
  /// column would be slow if the whole program is a single line. Empty if each character is one byte.
  std::vector<uint64_t> charactersBefore;
  static constexpr uint64_t blockSize = 1024;

  void make(dosk::StringRef text, uint64_t start) {
    starts.push_back(start);
    // For "ab\ncd" the starts are 0 and 3. A text that ends with a line feed gets a last, empty
    // line.
    for (size_t lineFeed = 0; (lineFeed = text.find('\n', lineFeed)) != dosk::StringRef::npos;)
      starts.push_back(++lineFeed);
    if (dosk::isAscii(text))
      return;
    charactersBefore.push_back(0);
    // Only full blocks add an entry. A text of 2500 bytes has entries for the offsets 0, 1024 and
    // 2048, so offset 2100 takes the third and counts just 52 bytes. The end of the text has an
    // entry too.
    for (uint64_t block = 0; block + blockSize <= text.size(); block += blockSize)
      charactersBefore.push_back(charactersBefore.back() +
                                 dosk::countCharacters(text.substr(block, blockSize)));
  }
  uint64_t countCharactersBefore(dosk::StringRef text, uint64_t offset) const {
    if (charactersBefore.empty())
      return offset;
    uint64_t block = offset / blockSize;
    return charactersBefore[block] + dosk::countCharacters(text.slice(block * blockSize, offset));
  }
};

// The end of the text also needs a position.
SourceBuffer::SourceBuffer(PYXOContext *context, std::string name, std::string text)
    : SourceBuffer(context, text.size() + 1) {
  this->name = std::move(name);
  this->text = std::move(text);
}

SourceBuffer::SourceBuffer(PYXOContext *context, uint64_t positionCount)
    : context(context), positionCount(positionCount), lineTable(std::make_unique<LineTable>()) {
  BufferTable &table = BufferTable::get();
  std::lock_guard lock(table.mutex);
  // A text of 10 bytes takes the numbers 0 to 10, so the next buffer begins at 11. New keys are
  // the highest so far, which makes the end of the map the right hint.
  firstPosition = table.nextPosition;
  table.nextPosition += positionCount;
  table.buffers.emplace_hint(table.buffers.end(), firstPosition, this);
}

SourceBuffer::~SourceBuffer() {
  BufferTable &table = BufferTable::get();
  std::lock_guard lock(table.mutex);
  table.buffers.erase(firstPosition);
}

SourceBuffer &SourceBuffer::add(PYXOContext *context, std::string name, std::string text) {
  return add(std::make_unique<SourceBuffer>(context, std::move(name), std::move(text)));
}

SourceBuffer &SourceBuffer::add(std::unique_ptr<SourceBuffer> buffer) {
  SourceBuffer &added = *buffer;
  // The mutex isn't recursive. The buffer's constructor locks it too, but has released it by now.
  std::lock_guard lock(BufferTable::get().mutex);
  added.context->getImpl().sourceBuffers.push_back(std::move(buffer));
  return added;
}

const SourceBuffer &SourceBuffer::get(Location location) {
  BufferTable &table = BufferTable::get();
  std::lock_guard lock(table.mutex);
  // Finds the last buffer that begins at or before the position. With buffers at 0 and 11,
  // position 12 belongs to the second.
  const SourceBuffer *buffer = std::prev(table.buffers.upper_bound(location.getSourcePosition()))->second;
  assert(buffer->contains(location) && "the text of this location was destroyed");
  return *buffer;
}

const SourceBuffer::LineTable &SourceBuffer::getLines() const {
  std::call_once(lineTable->isMade, [this] { lineTable->make(text, getStart()); });
  return *lineTable;
}

LineAndColumn SourceBuffer::getLineAndColumn(uint64_t offset) const {
  const LineTable &lines = getLines();
  // An offset within the byte order mark counts as the first character. This also ensures that
  // `next[-1]` exists.
  offset = std::max(offset, lines.starts.front());
  auto next = std::upper_bound(lines.starts.begin(), lines.starts.end(), offset);
  uint64_t column =
      lines.countCharactersBefore(text, offset) - lines.countCharactersBefore(text, next[-1]) + 1;
  return {static_cast<uint32_t>(next - lines.starts.begin()), static_cast<uint32_t>(column)};
}

bool SourceBuffer::isAscii() const { return getLines().charactersBefore.empty(); }

LocationAttr SourceBuffer::getLocation(uint64_t offset) const {
  LineAndColumn position = getLineAndColumn(offset);
  return FileLineColLoc::get(context, name, position.line, position.column);
}

dosk::StringRef SourceBuffer::getLine(uint32_t line) const {
  const std::vector<uint64_t> &starts = getLines().starts;
  if (line == 0 || line > starts.size())
    return {};
  // The last line has no line feed to leave out, so it ends with the text.
  return getText().slice(starts[line - 1], line == starts.size() ? text.size() : starts[line] - 1);
}

}  // namespace pyxo
