#include "dosk/Stream.h"

#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <charconv>
#include <cstdlib>
#include <mutex>

namespace dosk {

raw_ostream::~raw_ostream() = default;

template <class T>
raw_ostream &raw_ostream::writeDecimal(T value) {
  constexpr std::ptrdiff_t mostDigits = 20;
  if (bufferEnd - position >= mostDigits) [[likely]] {
    position = std::to_chars(position, bufferEnd, value).ptr;
    return *this;
  }
  char digits[mostDigits];
  return write(digits, static_cast<size_t>(std::to_chars(digits, digits + mostDigits, value).ptr - digits));
}

raw_ostream &raw_ostream::writeSigned(int64_t value) { return writeDecimal(value); }
raw_ostream &raw_ostream::writeUnsigned(uint64_t value) { return writeDecimal(value); }

raw_ostream &raw_ostream::operator<<(double value) {
  char digits[64];
  return write(digits,
               static_cast<size_t>(std::to_chars(digits, digits + sizeof digits, value).ptr - digits));
}

raw_ostream &raw_ostream::operator<<(const void *address) {
  return (*this << "0x").write_hex(reinterpret_cast<uintptr_t>(address));
}

raw_ostream &raw_ostream::write_hex(uint64_t value) {
  char digits[24];
  return write(digits,
               static_cast<size_t>(std::to_chars(digits, digits + sizeof digits, value, 16).ptr - digits));
}

raw_ostream &raw_ostream::indent(unsigned blanks) {
  static constexpr char line[] = "                                                                ";
  constexpr unsigned most = sizeof line - 1;
  for (; blanks > most; blanks -= most)
    write(line, most);
  return write(line, blanks);
}

void raw_ostream::take(raw_buffer_ostream &&collected) { *this << collected.str(); }

// Memory.

void raw_string_ostream::writeSlowly(const char *data, size_t size) {
  target.append(data, size);
  flushed += size;
}

raw_buffer_ostream::~raw_buffer_ostream() { std::free(bufferStart); }

void raw_buffer_ostream::writeSlowly(const char *data, size_t size) {
  size_t written = static_cast<size_t>(position - bufferStart);
  size_t room = std::max(written + size, std::max<size_t>(written * 2, 1024));
  auto *grown = static_cast<char *>(std::realloc(bufferStart, room));
  if (!grown)
    std::abort();
  std::memcpy(grown + written, data, size);
  bufferStart = grown;
  position = grown + written + size;
  bufferEnd = grown + room;
}

void raw_buffer_ostream::take(raw_buffer_ostream &&collected) {
  if (position != bufferStart)
    return raw_ostream::take(std::move(collected));
  std::swap(bufferStart, collected.bufferStart);
  std::swap(position, collected.position);
  std::swap(bufferEnd, collected.bufferEnd);
}

// Files.

raw_fd_ostream::raw_fd_ostream(int file, bool ownsFile) : file(file), ownsFile(ownsFile) {
  bufferStart = position = buffer;
  bufferEnd = buffer + sizeof buffer;
}

raw_fd_ostream::~raw_fd_ostream() {
  flush();
  if (ownsFile)
    close(file);
}

void raw_fd_ostream::flush() {
  size_t waiting = static_cast<size_t>(position - bufferStart);
  position = bufferStart;
  flushed += waiting;
  writeToFile(bufferStart, waiting);
}

void raw_fd_ostream::writeSlowly(const char *data, size_t size) {
  flush();
  if (size < sizeof buffer) {
    std::memcpy(position, data, size);
    position += size;
    return;
  }
  flushed += size;
  writeToFile(data, size);
}

void raw_fd_ostream::writeToFile(const char *data, size_t size) {
  while (size && !failed) {
    ssize_t written = ::write(file, data, size);
    if (written < 0 && errno == EINTR)
      continue;
    if (written <= 0) {
      failed = true;
      return;
    }
    data += written;
    size -= static_cast<size_t>(written);
  }
}

// Standard output.

namespace {

std::atomic<bool> outsLeadToErrs = false;
thread_local std::string *outsCapture = nullptr;

/// Holds back what a thread writes until its line is complete.
class LineStream final : public raw_ostream {
public:
  ~LineStream() override { flush(); }

  void flush() override {
    size_t waiting = line.size();
    flushed += waiting;
    if (outsCapture) {
      outsCapture->append(line);
      line.clear();
      return;
    }
    static std::mutex mutex;
    std::lock_guard lock(mutex);
    const char *data = line.data();
    while (waiting) {
      ssize_t written = ::write(outsLeadToErrs ? STDERR_FILENO : STDOUT_FILENO, data, waiting);
      if (written < 0 && errno == EINTR)
        continue;
      if (written <= 0)
        break;
      data += written;
      waiting -= static_cast<size_t>(written);
    }
    line.clear();
  }

private:
  void writeSlowly(const char *data, size_t size) override {
    line.append(data, size);
    constexpr size_t mostHeldBack = 1 << 16;
    if (line.size() > mostHeldBack || (size && data[size - 1] == '\n'))
      flush();
  }

  std::string line;
};

}  // namespace

raw_ostream &outs() {
  static thread_local LineStream stream;
  return stream;
}

raw_ostream &errs() {
  // Never destroyed, so that a message can still come out at the very end.
  static auto *stream = new raw_fd_ostream(STDERR_FILENO);
  return *stream;
}

void leadOutsToErrs(bool lead) {
  outs().flush();
  outsLeadToErrs = lead;
}

OutsCapture::OutsCapture() {
  outs().flush();
  outer = std::exchange(outsCapture, &text);
}

OutsCapture::~OutsCapture() {
  outs().flush();
  outsCapture = outer;
}

}  // namespace dosk
