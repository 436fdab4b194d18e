#pragma once

#include <cstdint>
#include <cstring>
#include <optional>
#include <string>
#include <type_traits>

#include "dosk/Export.h"
#include "dosk/StringRef.h"

namespace dosk {

class raw_buffer_ostream;

/// An output stream for text. Text is first copied into a buffer. Derived classes provide this buffer, and
/// make room when it is full.
class DOSK_EXPORT raw_ostream {
public:
  virtual ~raw_ostream();
  raw_ostream(const raw_ostream &) = delete;
  raw_ostream &operator=(const raw_ostream &) = delete;

  raw_ostream &write(const char *data, size_t size) {
    if (size <= static_cast<size_t>(bufferEnd - position)) [[likely]] {
      if (size)
        std::memcpy(position, data, size);
      position += size;
      return *this;
    }
    writeSlowly(data, size);
    return *this;
  }
  raw_ostream &operator<<(char value) {
    if (position == bufferEnd)
      return write(&value, 1);
    *position++ = value;
    return *this;
  }
  raw_ostream &operator<<(StringRef text) { return write(text.data(), text.size()); }
  raw_ostream &operator<<(std::string_view text) { return write(text.data(), text.size()); }
  raw_ostream &operator<<(const std::string &text) { return write(text.data(), text.size()); }
  raw_ostream &operator<<(const char *text) { return write(text, std::strlen(text)); }
  template <class T>
  requires(std::is_integral_v<T> && !std::is_same_v<T, char>) raw_ostream &operator<<(T value) {
    if constexpr (std::is_signed_v<T>)
      return writeSigned(value);
    else
      return writeUnsigned(value);
  }
  /// Writes the shortest digits that read back as the same number.
  raw_ostream &operator<<(float value);
  raw_ostream &operator<<(double value);

  raw_ostream &indent(unsigned blanks);
  /// Writes the text of another stream. If this stream is an empty raw_buffer_ostream, it takes over the
  /// memory of the other stream instead of copying the text.
  virtual void take(raw_buffer_ostream &&collected);
  /// The number of bytes written so far.
  uint64_t tell() const { return flushed + static_cast<uint64_t>(position - bufferStart); }
  virtual void flush() {}

protected:
  raw_ostream() = default;

  /// Called when `size` bytes don't fit into the buffer: makes room, or writes them itself.
  virtual void writeSlowly(const char *data, size_t size) = 0;

  char *bufferStart = nullptr;
  char *position = nullptr;
  char *bufferEnd = nullptr;
  /// The number of bytes that have left the buffer.
  uint64_t flushed = 0;

private:
  raw_ostream &writeSigned(int64_t value);
  raw_ostream &writeUnsigned(uint64_t value);
  template <class T>
  raw_ostream &writeNumber(T value);
};

/// Appends to a string. The string is complete after every write.
class DOSK_EXPORT raw_string_ostream final : public raw_ostream {
public:
  explicit raw_string_ostream(std::string &target) : target(target) {}

  std::string &str() { return target; }

private:
  void writeSlowly(const char *data, size_t size) override;

  std::string &target;
};

/// Collects text in its own memory: the fastest stream for long texts.
class DOSK_EXPORT raw_buffer_ostream final : public raw_ostream {
public:
  raw_buffer_ostream() = default;
  ~raw_buffer_ostream() override;

  StringRef str() const { return StringRef(bufferStart, static_cast<size_t>(position - bufferStart)); }
  void clear() { position = bufferStart; }
  void take(raw_buffer_ostream &&collected) override;

private:
  void writeSlowly(const char *data, size_t size) override;
};

/// Returns whether to repeat a `read` or `write` that has just failed with `errno`. If the file wasn't ready,
/// first waits until it is: `event` is `POLLIN` or `POLLOUT`.
DOSK_EXPORT bool shouldRepeat(int file, short event);

/// Writes to an open file.
class DOSK_EXPORT raw_fd_ostream final : public raw_ostream {
public:
  explicit raw_fd_ostream(int file, bool ownsFile = false);
  ~raw_fd_ostream() override;

  void flush() override;
  bool hasError() const { return failed; }

private:
  void writeSlowly(const char *data, size_t size) override;
  void writeToFile(const char *data, size_t size);

  int file;
  bool ownsFile;
  bool failed = false;
  char buffer[16384];
};

/// Standard output, shared by all threads. Lines of different threads are not mixed, unless a line is longer
/// than 64 KB. The text is buffered; it is written when the process ends or when `errs()` is written to, so
/// that both outputs appear in the right order.
DOSK_EXPORT raw_ostream &outs();
/// Whether a write to standard output has failed, for example because the disk is full.
DOSK_EXPORT bool haveOutsFailed();
/// Standard error. Each line is written at once.
DOSK_EXPORT raw_ostream &errs();
/// Redirects `outs()` to standard error, or back. Used while standard output carries bytecode.
DOSK_EXPORT void leadOutsToErrs(bool lead);

/// Collects what this thread writes to `outs()` as long as the object exists.
class DOSK_EXPORT OutsCapture {
public:
  OutsCapture();
  ~OutsCapture();
  OutsCapture(const OutsCapture &) = delete;

  /// The complete lines that were collected.
  const std::string &str() const { return text; }

private:
  std::string text;
  std::string *outer;
};

inline raw_ostream &operator<<(raw_ostream &stream, std::nullopt_t) { return stream << "none"; }
template <class T>
raw_ostream &operator<<(raw_ostream &stream, const std::optional<T> &value) {
  return value ? stream << *value : stream << std::nullopt;
}

}  // namespace dosk
