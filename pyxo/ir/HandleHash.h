#pragma once

#include <functional>

// Makes handles usable in standard containers: attributes, types, values, operations and TypeIDs. Written
// inside `namespace std`, not as `struct std::hash<T>`: g++ 11 would take a constrained specialization in
// another library for the same one.
namespace std {
template <class T>
requires requires(const T &handle) { handle.getAsOpaquePointer(); }
struct hash<T> {
  size_t operator()(const T &handle) const noexcept {
    return hash<const void *>()(handle.getAsOpaquePointer());
  }
};
}  // namespace std
