#pragma once

#include <cstdint>
#include <cstring>

#include "dosk/Stream.h"
#include "pyxo/ir/Type.h"

namespace pyxo::detail {

/// A cache of the texts of recently printed types. Most programs use few different types.
class PrintedTypeCache {
public:
  /// Returns the text of the type; empty if the type isn't in the cache.
  dosk::StringRef find(Type type) const {
    const Entry &entry = getEntry(type);
    return entry.type == type ? dosk::StringRef(entry.text, entry.size) : dosk::StringRef();
  }
  /// Prints the type by calling `print`, and stores the text if it is short.
  template <class Print>
  dosk::StringRef add(Type type, Print print) {
    scratch.clear();
    print(scratch);
    dosk::StringRef text = scratch.str();
    // A text with several lines isn't stored, since it depends on the indentation.
    if (text.size() <= sizeof(Entry::text) && !text.contains('\n')) {
      Entry &entry = const_cast<Entry &>(getEntry(type));
      entry.type = type;
      entry.size = static_cast<uint8_t>(text.size());
      std::memcpy(entry.text, text.data(), text.size());
    }
    return text;
  }

private:
  struct Entry {
    Type type;
    uint8_t size = 0;
    char text[55];
  };
  static constexpr size_t count = 64;

  const Entry &getEntry(Type type) const {
    return entries[reinterpret_cast<uintptr_t>(type.getAsOpaquePointer()) / 16 % count];
  }

  Entry entries[count];
  dosk::raw_buffer_ostream scratch;
};

}  // namespace pyxo::detail
