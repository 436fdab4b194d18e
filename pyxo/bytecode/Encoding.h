#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <memory>

#include "dosk/StringRef.h"
#include "pyxo/ir/DialectResources.h"

// The basic encodings in a bytecode file.

namespace pyxo::detail {

/// The first bytes of every file.
constexpr dosk::StringRef bytecodeMark("PYXO\0", 5);

/// The sections of a file, in their order.
enum class BytecodeSection : uint8_t {
  Dialects = 1,
  Resources = 2,
  AttributesAndTypes = 3,
  Shapes = 4,
  Locations = 5,
  Operations = 6,
  ResourceData = 7,
};

enum class AttrOrTypeKind : uint8_t { Attribute = 0, Type = 1 };

/// The first byte of the record of an attribute or type. It says which of the two follows, and whether in the
/// dialect's own encoding or as text.
constexpr uint8_t encodeAttrOrTypeHeader(AttrOrTypeKind kind, bool hasOwnRecord) {
  return static_cast<uint8_t>(static_cast<unsigned>(kind) << 1 | static_cast<unsigned>(hasOwnRecord));
}

/// The first byte of a record that defines aliases. All texts after it in the file can use them.
constexpr uint8_t aliasHeader = 4;
constexpr uint64_t lastVersionWithoutAliases = 6;

/// Encodes a signed integer so that small positive and negative numbers both take few bytes.
constexpr uint64_t encodeSigned(int64_t value) {
  return (static_cast<uint64_t>(value) << 1) ^ static_cast<uint64_t>(value >> 63);
}
constexpr int64_t decodeSigned(uint64_t value) {
  return static_cast<int64_t>((value >> 1) ^ (~(value & 1) + 1));
}

enum class LocationKind : uint8_t {
  /// A line and a column in the current file. The line is stored as the distance from the previous one.
  Position = 0,
  /// Any location attribute.
  Attribute = 1,
  /// The previous location again.
  Same = 2,
  /// Not a location, but the name of the file for the following locations. The next line is stored as the
  /// distance from 0.
  File = 3,
};
constexpr uint64_t encodeLocation(LocationKind kind, uint64_t value) {
  return value << 2 | static_cast<uint64_t>(kind);
}

/// Similar operations share a record, the shape. It lists their result types if there are at most this many.
/// Otherwise, each operation lists them itself, so that a small file can't create very many results.
constexpr unsigned mostSharedResults = 4;
/// The data of all resources begins at an offset in the file that is a multiple of this number. Within this
/// data, each resource has its own alignment.
constexpr size_t resourceDataAlignment = AsmResourceBlob::largestAlignment;

/// A growing sequence of bytes.
class ByteSink {
public:
  void writeByte(uint8_t value) { *makeRoom(1) = static_cast<char>(value), ++count; }
  void writeBytes(dosk::StringRef value) {
    if (value.empty())
      return;
    std::memcpy(makeRoom(value.size()), value.data(), value.size());
    count += value.size();
  }
  /// Writes seven bits in each byte, the lowest ones first. The top bit is set in all bytes except the last.
  void writeUnsigned(uint64_t value) {
    char *next = makeRoom(10);
    while (value >= 0x80) {
      *next++ = static_cast<char>(value | 0x80);
      value >>= 7;
    }
    *next++ = static_cast<char>(value);
    count = static_cast<size_t>(next - bytes.get());
  }
  void writeString(dosk::StringRef value) {
    writeUnsigned(value.size());
    writeBytes(value);
  }
  void writeZeros(size_t number) {
    std::memset(makeRoom(number), 0, number);
    count += number;
  }
  /// The number of bytes from the offset to the next multiple of the alignment.
  static size_t getPadding(size_t offset, size_t alignment) {
    return alignment ? (~offset + 1) % alignment : 0;
  }
  void writeSection(BytecodeSection section, const ByteSink &content) {
    writeByte(static_cast<uint8_t>(section));
    writeString(content.getBytes());
  }

  size_t size() const { return count; }
  void clear() { count = 0; }
  dosk::StringRef getBytes() const { return dosk::StringRef(bytes.get(), count); }

private:
  char *makeRoom(size_t size) {
    if (size > capacity - count) [[unlikely]]
      grow(size);
    return bytes.get() + count;
  }
  void grow(size_t size) {
    capacity = std::max<size_t>({capacity * 2, count + size, 64});
    std::unique_ptr<char[]> larger(new char[capacity]);
    if (count)
      std::memcpy(larger.get(), bytes.get(), count);
    bytes = std::move(larger);
  }

  std::unique_ptr<char[]> bytes;
  size_t count = 0;
  size_t capacity = 0;
};

/// Reads bytes from the front. The bytes may be damaged, so each function returns false if it can't read.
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
    // Uses a copy, so that the compiler can keep `position` in a register.
    const char *next = position;
    bool isRead = readLongUnsigned(next, end, value);
    position = next;
    return isRead;
  }
  /// Reads an unsigned integer. Fails if it is not below `limit`.
  bool readIndex(size_t limit, size_t &value) {
    uint64_t read;
    if (!readUnsigned(read) || read >= limit)
      return false;
    value = static_cast<size_t>(read);
    return true;
  }
  /// Reads the length of a list or string. Fails if it exceeds the number of remaining bytes, since each
  /// element takes at least one.
  bool readCount(size_t &value) {
    uint64_t read;
    if (!readUnsigned(read) || read > getRemainingSize())
      return false;
    value = static_cast<size_t>(read);
    return true;
  }
  bool readString(dosk::StringRef &value) {
    size_t size;
    if (!readCount(size))
      return false;
    value = dosk::StringRef(position, size);
    position += size;
    return true;
  }

  bool skip(size_t count) {
    if (count > getRemainingSize())
      return false;
    position += count;
    return true;
  }

private:
  static bool readLongUnsigned(const char *&position, const char *end, uint64_t &value) {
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
