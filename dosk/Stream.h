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

/// Where text goes. Writing copies into a buffer; derived classes say where the buffer lies and what to do
/// when it is full.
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
  /// The shortest digits that read back as the same number.
  raw_ostream &operator<<(float value);
  raw_ostream &operator<<(double value);

  raw_ostream &indent(unsigned blanks);
  /// Writes all that was collected in memory; a collector that is still empty takes the memory itself.
  virtual void take(raw_buffer_ostream &&collected);
  /// How many bytes have been written so far.
  uint64_t tell() const { return flushed + static_cast<uint64_t>(position - bufferStart); }
  virtual void flush() {}

protected:
  raw_ostream() = default;

  /// Makes room for `size` bytes, or writes them itself and returns.
  virtual void writeSlowly(const char *data, size_t size) = 0;

  char *bufferStart = nullptr;
  char *position = nullptr;
  char *bufferEnd = nullptr;
  /// What has left the buffer.
  uint64_t flushed = 0;

private:
  raw_ostream &writeSigned(int64_t value);
  raw_ostream &writeUnsigned(uint64_t value);
  template <class T>
  raw_ostream &writeNumber(T value);
};

/// Appends to a string, which is complete after every write.
class DOSK_EXPORT raw_string_ostream final : public raw_ostream {
public:
  explicit raw_string_ostream(std::string &target) : target(target) {}

  std::string &str() { return target; }

private:
  void writeSlowly(const char *data, size_t size) override;

  std::string &target;
};

/// Collects text in memory of its own: the quickest way to write much.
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

/// The process's standard output, shared by all threads: each line comes out in one piece. It is written in
/// large pieces, at the latest at the end of the process or when something goes to `errs()`, so that both
/// keep their order.
DOSK_EXPORT raw_ostream &outs();
/// Whether something written to `outs()` could not leave the process, as on a full disk.
DOSK_EXPORT bool haveOutsFailed();
/// Standard error: each line is written at once.
DOSK_EXPORT raw_ostream &errs();
/// From now on `outs()` leads to standard error: standard output carries something that is no text.
DOSK_EXPORT void leadOutsToErrs(bool lead);

/// Collects what this thread writes to `outs()` for as long as it lives.
class DOSK_EXPORT OutsCapture {
public:
  OutsCapture();
  ~OutsCapture();
  OutsCapture(const OutsCapture &) = delete;

  /// The lines that are complete.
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
