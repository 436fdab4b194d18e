#pragma once

#include <cstring>
#include <string>

#include "dosk/StringRef.h"

// The primitives that everything in a file is made of.

namespace pyxo::detail {

/// Section numbers. A reader skips those that it does not know, so later versions can add some.
enum class BytecodeSection : uint8_t {
  Dialects = 1,
  Resources = 2,
  Values = 3,
  Shapes = 4,
  Operations = 5,
  Locations = 6,
  ResourceData = 7,
};

/// How an attribute or type is recorded.
enum class ValueEncoding : uint8_t {
  /// The full textual form, without aliases.
  Text = 0,
  /// The dialect's own, preceded by the dialect's number.
  Dialect = 1,
};

/// Bytes that grow at the end.
class ByteSink {
public:
  void writeByte(uint8_t value) { bytes.push_back(static_cast<char>(value)); }
  void writeBytes(dosk::StringRef value) { bytes.append(value.data(), value.size()); }
  /// Seven bits a byte, lowest first; the top bit is set while more follow.
  void writeUnsigned(uint64_t value) {
    char encoded[10];
    int length = 0;
    while (value >= 0x80) {
      encoded[length++] = static_cast<char>(value | 0x80);
      value >>= 7;
    }
    encoded[length++] = static_cast<char>(value);
    bytes.append(encoded, length);
  }
  /// Small for numbers near zero on both sides.
  void writeSigned(int64_t value) {
    writeUnsigned((static_cast<uint64_t>(value) << 1) ^ static_cast<uint64_t>(value >> 63));
  }
  void writeString(dosk::StringRef value) {
    writeUnsigned(value.size());
    writeBytes(value);
  }
  void writeSection(BytecodeSection section, const ByteSink &content) {
    writeByte(static_cast<uint8_t>(section));
    writeString(content.getBytes());
  }

  size_t size() const { return bytes.size(); }
  void clear() { bytes.clear(); }
  dosk::StringRef getBytes() const { return bytes; }

private:
  std::string bytes;
};

/// Reads bytes from the front. Nothing is trusted: each read says whether it was possible.
class ByteCursor {
public:
  ByteCursor() = default;
  explicit ByteCursor(dosk::StringRef bytes) : position(bytes.data()), end(bytes.data() + bytes.size()) {}

  bool atEnd() const { return position == end; }
  size_t getRemainingSize() const { return static_cast<size_t>(end - position); }
  const char *getPosition() const { return position; }

  bool readByte(uint8_t &value) {
    if (atEnd())
      return false;
    value = static_cast<uint8_t>(*position++);
    return true;
  }
  bool readUnsigned(uint64_t &value) {
    if (position != end && !(*position & 0x80)) {
      value = static_cast<uint8_t>(*position++);
      return true;
    }
    return readLongUnsigned(value);
  }
  bool readSigned(int64_t &value) {
    uint64_t encoded;
    if (!readUnsigned(encoded))
      return false;
    value = static_cast<int64_t>((encoded >> 1) ^ (~(encoded & 1) + 1));
    return true;
  }
  /// An unsigned number below `limit`.
  bool readIndex(size_t limit, size_t &value) {
    uint64_t read;
    if (!readUnsigned(read) || read >= limit)
      return false;
    value = static_cast<size_t>(read);
    return true;
  }
  /// A count of things that take at least a byte each, so no more than there are bytes left.
  bool readCount(size_t &value) { return readIndex(getRemainingSize() + 1, value); }
  bool readString(dosk::StringRef &value) {
    size_t size;
    if (!readCount(size))
      return false;
    value = dosk::StringRef(position, size);
    position += size;
    return true;
  }

private:
  bool readLongUnsigned(uint64_t &value) {
    value = 0;
    for (int shift = 0; position != end; shift += 7) {
      uint64_t byte = static_cast<uint8_t>(*position++);
      if (shift == 63 && byte > 1)
        return false;
      value |= (byte & 0x7F) << shift;
      if (!(byte & 0x80))
        return true;
      if (shift == 63)
        return false;
    }
    return false;
  }

  const char *position = nullptr;
  const char *end = nullptr;
};

}  // namespace pyxo::detail
