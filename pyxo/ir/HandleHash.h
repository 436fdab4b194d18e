#pragma once

#include <functional>

// Makes handles usable in standard containers: attributes, types, values, operations and TypeIDs. The
// specialization is inside `namespace std`, because g++ 11 confuses a constrained `struct std::hash<T>` with
// the constrained specializations of other libraries.
namespace std {
template <class T>
requires requires(const T &handle) { handle.getAsOpaquePointer(); }
struct hash<T> {
  size_t operator()(const T &handle) const noexcept {
    return hash<const void *>()(handle.getAsOpaquePointer());
  }
};
}  // namespace std
