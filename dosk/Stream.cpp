/*
 * Moves text from the streams' buffers into strings, heap memory and file descriptors. Writers
 * copy into the space between `position` and `bufferEnd`; what doesn't fit goes to `writeSlowly`,
 * which each kind of stream overrides. `tell()` adds `flushed` to the used part of the buffer, so
 * the string and file streams count in `flushed` the bytes that bypass or leave it.
 */
#include "dosk/Stream.h"

#include <poll.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <cstdlib>

#include "dosk/Process.h"

namespace dosk {

raw_ostream::~raw_ostream() = default;

template <class T>
raw_ostream &raw_ostream::writeNumber(T value) {
  // The longest text of a double has 24 characters: "-2.2250738585072014e-308".
  constexpr std::ptrdiff_t mostDigits = 24;
  // The result of `to_chars` isn't checked for errors, so there must be room for the longest
  // number, not just this one: with 10 bytes left, even "7" takes the detour through `digits`.
  if (bufferEnd - position >= mostDigits) [[likely]] {
    position = std::to_chars(position, bufferEnd, value).ptr;
    return *this;
  }
  char digits[mostDigits];
  return write(digits, static_cast<size_t>(std::to_chars(digits, digits + mostDigits, value).ptr - digits));
}

raw_ostream &raw_ostream::writeSigned(int64_t value) { return writeNumber(value); }
raw_ostream &raw_ostream::writeUnsigned(uint64_t value) { return writeNumber(value); }
raw_ostream &raw_ostream::operator<<(float value) { return writeNumber(value); }
raw_ostream &raw_ostream::operator<<(double value) { return writeNumber(value); }

raw_ostream &raw_ostream::indent(unsigned blanks) {
  static constexpr char line[] = "                                                                ";
  constexpr unsigned most = sizeof line - 1;
  // Stops at `blanks == most`, so the last `write` never reads past `line`.
  for (; blanks > most; blanks -= most)
    write(line, most);
  return write(line, blanks);
}

void raw_ostream::take(raw_buffer_ostream &&collected) { *this << collected.str(); }

// Streams into memory.

void raw_string_ostream::writeSlowly(const char *data, size_t size) {
  // This stream has no buffer, so every write that isn't empty ends here.
  target.append(data, size);
  flushed += size;
}

raw_buffer_ostream::~raw_buffer_ostream() { std::free(bufferStart); }

void raw_buffer_ostream::writeSlowly(const char *data, size_t size) {
  size_t written = static_cast<size_t>(position - bufferStart);
  // `data` may point into this buffer, which may move.
  size_t offset = reinterpret_cast<uintptr_t>(data) - reinterpret_cast<uintptr_t>(bufferStart);
  // The subtraction is unsigned: for `data` below the buffer it wraps to a huge offset, so one
  // comparison checks both ends. It has to precede `realloc`, which may free the old block.
  bool isOwn = offset < written;
  // Doubles the size even for a large piece, so that the following writes fit: growing again would need
  // memory for both buffers.
  size_t room = std::max<size_t>((written + size) * 2, 1024);
  // With 1000 bytes written and 100 to add, `room` is 2200. The first call passes null, which
  // `realloc` treats like `malloc`.
  auto *grown = static_cast<char *>(std::realloc(bufferStart, room));
  if (!grown)
    reportOutOfMemory();
  std::memcpy(grown + written, isOwn ? grown + offset : data, size);
  bufferStart = grown;
  position = grown + written + size;
  bufferEnd = grown + room;
}

void raw_buffer_ostream::take(raw_buffer_ostream &&collected) {
  // Only an empty stream may swap, as its own text would otherwise end up in `collected`. After
  // the swap, `collected` is empty and owns the old memory of this stream.
  if (position != bufferStart)
    return raw_ostream::take(std::move(collected));
  std::swap(bufferStart, collected.bufferStart);
  std::swap(position, collected.position);
  std::swap(bufferEnd, collected.bufferEnd);
}

// Streams into files.

bool shouldRepeat(int file, short event) {
  // Call this right after the failure, before anything else changes `errno`. The result of `poll`
  // isn't needed: if the wait is interrupted, the caller's next attempt fails again and returns
  // here.
  if (errno != EAGAIN)
    return errno == EINTR;
  pollfd state = {file, event, 0};
  poll(&state, 1, /*timeout=*/-1);
  return true;
}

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
  // The text counts as flushed even if writing fails; it is then dropped, not kept for another
  // attempt.
  position = bufferStart;
  flushed += waiting;
  writeToFile(bufferStart, waiting);
}

void raw_fd_ostream::writeSlowly(const char *data, size_t size) {
  flush();
  // The buffer is empty now, so a smaller piece fits. A piece of 16384 bytes or more goes straight
  // to the file, after the earlier text.
  if (size < sizeof buffer) {
    std::memcpy(position, data, size);
    position += size;
    return;
  }
  flushed += size;
  writeToFile(data, size);
}

void raw_fd_ostream::writeToFile(const char *data, size_t size) {
  // `write` may accept only a part, so the loop continues with the rest. Once `failed` is set, all
  // later text is discarded.
  while (size && !failed) {
    ssize_t written = ::write(file, data, size);
    if (written < 0 && shouldRepeat(file, POLLOUT))
      continue;
    // A result of 0 counts as a failure too, or the loop might never end.
    if (written <= 0) {
      failed = true;
      return;
    }
    data += written;
    size -= static_cast<size_t>(written);
  }
}

}  // namespace dosk
