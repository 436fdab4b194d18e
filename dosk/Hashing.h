#pragma once

#include <cstdint>
#include <iterator>
#include <memory>
#include <optional>
#include <string>
#include <type_traits>

#include "dosk/ArrayRef.h"
#include "dosk/Export.h"
#include "dosk/StringRef.h"

namespace dosk {

/// The hash of an object. Equal objects have equal hashes, but only within one run of the program.
class hash_code {
public:
  constexpr hash_code() = default;
  constexpr hash_code(size_t value) : value(value) {}
  constexpr explicit operator size_t() const { return value; }
  friend constexpr bool operator==(hash_code, hash_code) = default;
  friend constexpr hash_code hash_value(hash_code code) { return code; }

private:
  size_t value = 0;
};

namespace detail {

__extension__ typedef unsigned __int128 uint128;

/// Mixes the bits of a word, so that each of them affects the whole result.
inline uint64_t spreadHash(uint64_t word, uint64_t factor = 0xE7037ED1A0B428DBull) {
  uint128 product = static_cast<uint128>(word ^ 0x9E3779B97F4A7C15ull) * factor;
  return static_cast<uint64_t>(product) ^ static_cast<uint64_t>(product >> 64);
}

/// The address of this constant differs in each process. Hashes depend on the address, so that an attacker
/// can't prepare an input whose names all have the same hash.
DOSK_EXPORT extern const char hashSecret;

/// Combines two words. At least one of them must come from `spreadHash`, or the result must be passed to it.
/// Otherwise, the result isn't well mixed.
inline uint64_t mixHashes(uint64_t left, uint64_t right) {
  return spreadHash(left, right ^ 0xE7037ED1A0B428DBull ^ reinterpret_cast<uintptr_t>(&hashSecret));
}

DOSK_EXPORT uint64_t hashBytes(const void *data, size_t size);

}  // namespace detail

template <class T>
requires(std::is_integral_v<T> || std::is_enum_v<T>) hash_code hash_value(T value) {
  return detail::spreadHash(static_cast<uint64_t>(value));
}
inline hash_code hash_value(const void *pointer) {
  return detail::spreadHash(reinterpret_cast<uintptr_t>(pointer));
}
inline hash_code hash_value(StringRef text) { return detail::hashBytes(text.data(), text.size()); }
inline hash_code hash_value(const std::string &text) { return hash_value(StringRef(text)); }
inline hash_code hash_value(const char *) = delete;

template <class T>
hash_code hash_value(const std::optional<T> &value);
template <class First, class Second>
hash_code hash_value(const std::pair<First, Second> &pair);
template <class T>
hash_code hash_value(ArrayRef<T> elements);
template <class T>
class SmallVectorImpl;
template <class T>
hash_code hash_value(const SmallVectorImpl<T> &elements);
template <class T>
hash_code hash_value(const std::vector<T> &elements);
template <class T, size_t n>
hash_code hash_value(const std::array<T, n> &elements);

/// Returns the hash that `hash_combine` gives if `value` follows the objects in `combined`.
template <class T>
hash_code hash_append(hash_code combined, const T &value) {
  return detail::mixHashes(static_cast<size_t>(combined), static_cast<size_t>(hash_value(value)));
}

/// The hash of several objects. It depends on their order.
template <class... Values>
hash_code hash_combine(const Values &...values) {
  hash_code combined = 0x2545F4914F6CDD1Dull;
  ((combined = dosk::hash_append(combined, values)), ...);
  return combined;
}

template <class It>
hash_code hash_combine_range(It from, It to) {
  using Element = std::remove_cvref_t<decltype(*from)>;
  if constexpr (std::is_integral_v<Element> && std::contiguous_iterator<It>) {
    return detail::hashBytes(std::to_address(from), static_cast<size_t>(to - from) * sizeof(Element));
  } else {
    hash_code combined = 0x2545F4914F6CDD1Dull;
    for (; from != to; ++from)
      combined = dosk::hash_append(combined, static_cast<const Element &>(*from));
    return combined;
  }
}
template <class Range>
hash_code hash_combine_range(const Range &range) {
  return hash_combine_range(std::begin(range), std::end(range));
}

template <class T>
hash_code hash_value(const std::optional<T> &value) {
  return value ? hash_combine(true, *value) : hash_value(false);
}
template <class First, class Second>
hash_code hash_value(const std::pair<First, Second> &pair) {
  return hash_combine(pair.first, pair.second);
}
template <class T>
hash_code hash_value(ArrayRef<T> elements) {
  return hash_combine_range(elements);
}
template <class T>
hash_code hash_value(const SmallVectorImpl<T> &elements) {
  return hash_combine_range(elements);
}
template <class T>
hash_code hash_value(const std::vector<T> &elements) {
  return hash_combine_range(elements);
}
template <class T, size_t n>
hash_code hash_value(const std::array<T, n> &elements) {
  return hash_combine_range(elements);
}

template <class T>
struct DenseMapInfo;

template <>
struct DenseMapInfo<StringRef> {
  static unsigned getHashValue(StringRef text) {
    return static_cast<unsigned>(static_cast<size_t>(hash_value(text)));
  }
};

}  // namespace dosk
