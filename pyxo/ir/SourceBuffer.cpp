#include "pyxo/ir/SourceBuffer.h"

#include <algorithm>
#include <cstring>
#include <mutex>

#include "dosk/Process.h"
#include "pyxo/ir/ContextImpl.h"

namespace pyxo {

namespace {

/// Locations name buffers by number, so that they need no more room than a pointer. Numbers of ended buffers
/// are given out again.
struct BufferTable {
  /// Also for the lists of buffers that contexts have.
  std::mutex mutex;
  std::vector<SourceBuffer *> buffers;
  std::vector<uint32_t> freeNumbers;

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

SourceBuffer::SourceBuffer(PYXOContext *context, std::string name, std::string text)
    : context(context), name(std::move(name)), text(std::move(text)), lines(std::make_unique<LineTable>()) {
  BufferTable &table = BufferTable::get();
  std::lock_guard lock(table.mutex);
  if (!table.freeNumbers.empty()) {
    number = table.freeNumbers.back();
    table.freeNumbers.pop_back();
    table.buffers[number] = this;
    return;
  }
  number = static_cast<uint32_t>(table.buffers.size());
  if (number >= Location::maxSourceBuffers)
    dosk::report_fatal_error("more source texts in use than locations can tell apart");
  table.buffers.push_back(this);
}

SourceBuffer::~SourceBuffer() {
  BufferTable &table = BufferTable::get();
  std::lock_guard lock(table.mutex);
  table.buffers[number] = nullptr;
  table.freeNumbers.push_back(number);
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

SourceBuffer &SourceBuffer::get(uint32_t number) {
  BufferTable &table = BufferTable::get();
  std::lock_guard lock(table.mutex);
  return *table.buffers[number];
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
  dosk::StringRef rest = getText().substr(starts[line - 1]);
  return rest.substr(0, rest.find('\n'));
}

const SourceBuffer *SourceBuffer::find(PYXOContext *context, dosk::StringRef name) {
  std::lock_guard lock(BufferTable::get().mutex);
  const auto &buffers = context->getImpl().sourceBuffers;
  for (auto buffer = buffers.rbegin(); buffer != buffers.rend(); ++buffer)
    if ((*buffer)->getName() == name)
      return buffer->get();
  return nullptr;
}

}  // namespace pyxo
