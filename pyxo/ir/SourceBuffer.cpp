#include "pyxo/ir/SourceBuffer.h"

#include <algorithm>
#include <cassert>
#include <cstring>
#include <map>
#include <mutex>

#include "pyxo/ir/ContextImpl.h"

namespace pyxo {

namespace {

/// All buffers, by the number of their first place.
struct BufferTable {
  /// Also for the lists of buffers that contexts have.
  std::mutex mutex;
  std::map<uint64_t, const SourceBuffer *> buffers;
  uint64_t nextPlace = 0;

  static BufferTable &get() {
    static auto *table = new BufferTable();
    return *table;
  }
};

}  // namespace

struct SourceBuffer::LineTable {
  std::once_flag isMade;
  std::vector<uint64_t> starts;
};

// The end of a text is a place too.
SourceBuffer::SourceBuffer(PYXOContext *context, std::string name, std::string text)
    : SourceBuffer(context, text.size() + 1) {
  this->name = std::move(name);
  this->text = std::move(text);
}

SourceBuffer::SourceBuffer(PYXOContext *context, uint64_t placeCount)
    : context(context), placeCount(placeCount), lines(std::make_unique<LineTable>()) {
  BufferTable &table = BufferTable::get();
  std::lock_guard lock(table.mutex);
  firstPlace = table.nextPlace;
  table.nextPlace += placeCount;
  table.buffers.emplace_hint(table.buffers.end(), firstPlace, this);
}

SourceBuffer::~SourceBuffer() {
  BufferTable &table = BufferTable::get();
  std::lock_guard lock(table.mutex);
  table.buffers.erase(firstPlace);
}

SourceBuffer &SourceBuffer::add(PYXOContext *context, std::string name, std::string text) {
  return add(std::make_unique<SourceBuffer>(context, std::move(name), std::move(text)));
}

SourceBuffer &SourceBuffer::add(std::unique_ptr<SourceBuffer> buffer) {
  SourceBuffer &added = *buffer;
  std::lock_guard lock(BufferTable::get().mutex);
  added.context->getImpl().sourceBuffers.push_back(std::move(buffer));
  return added;
}

const SourceBuffer &SourceBuffer::get(Location location) {
  BufferTable &table = BufferTable::get();
  std::lock_guard lock(table.mutex);
  const SourceBuffer *buffer = std::prev(table.buffers.upper_bound(location.getSourcePlace()))->second;
  assert(buffer->contains(location) && "the text of this location is gone");
  return *buffer;
}

const std::vector<uint64_t> &SourceBuffer::getLineStarts() const {
  std::call_once(lines->isMade, [this] {
    std::vector<uint64_t> &starts = lines->starts;
    starts.push_back(0);
    const char *end = text.data() + text.size();
    for (const char *at = text.data();
         (at = static_cast<const char *>(std::memchr(at, '\n', static_cast<size_t>(end - at))));)
      starts.push_back(static_cast<uint64_t>(++at - text.data()));
  });
  return lines->starts;
}

LineAndColumn SourceBuffer::getLineAndColumn(uint64_t offset) const {
  const std::vector<uint64_t> &starts = getLineStarts();
  auto next = std::upper_bound(starts.begin(), starts.end(), offset);
  return {static_cast<uint32_t>(next - starts.begin()), static_cast<uint32_t>(offset - next[-1] + 1)};
}

LocationAttr SourceBuffer::getLocation(uint64_t offset) const {
  LineAndColumn place = getLineAndColumn(offset);
  return FileLineColLoc::get(context, name, place.line, place.column);
}

dosk::StringRef SourceBuffer::getLine(uint32_t line) const {
  const std::vector<uint64_t> &starts = getLineStarts();
  if (line == 0 || line > starts.size())
    return {};
  return getText().slice(starts[line - 1], line == starts.size() ? text.size() : starts[line] - 1);
}

}  // namespace pyxo
