#pragma once

#include <unordered_map>
#include <vector>

#include "dosk/ArrayRef.h"
#include "dosk/Hashing.h"

// Sets and maps that remember the order in which their elements came: nothing that a user can see follows a hash or
// an address.

namespace dosk {

namespace detail {

/// Hashes by the `hash_value` that stands beside the type.
struct ValueHash {
  template <class T>
  size_t operator()(const T &value) const {
    return static_cast<size_t>(hash_value(value));
  }
};

}  // namespace detail

/// Unique elements in the order of their first insertion.
template <class T>
class SetVector {
public:
  using value_type = T;
  using iterator = typename std::vector<T>::const_iterator;

  SetVector() = default;
  template <class It>
  SetVector(It from, It to) {
    insert(from, to);
  }

  /// Whether the element is new.
  bool insert(const T &element) {
    if (!positions.emplace(element, elements.size()).second)
      return false;
    elements.push_back(element);
    return true;
  }
  template <class It>
  void insert(It from, It to) {
    for (; from != to; ++from)
      insert(*from);
  }
  bool erase(const T &element) {
    auto found = positions.find(element);
    if (found == positions.end())
      return false;
    elements.erase(elements.begin() + static_cast<std::ptrdiff_t>(found->second));
    for (auto &[other, position] : positions)
      if (position > found->second)
        --position;
    positions.erase(found);
    return true;
  }
  void clear() {
    elements.clear();
    positions.clear();
  }

  bool contains(const T &element) const { return positions.count(element) != 0; }
  size_t count(const T &element) const { return positions.count(element); }
  size_t size() const { return elements.size(); }
  bool empty() const { return elements.empty(); }
  iterator begin() const { return elements.begin(); }
  iterator end() const { return elements.end(); }
  const T &operator[](size_t index) const { return elements[index]; }
  const T &front() const { return elements.front(); }
  const T &back() const { return elements.back(); }
  ArrayRef<T> getArrayRef() const { return elements; }

private:
  std::vector<T> elements;
  std::unordered_map<T, size_t, detail::ValueHash> positions;
};

/// The parameter type of functions that take a set of pointers or handles.
template <class T>
using SmallPtrSetImpl = SetVector<T>;
template <class T, size_t = 0>
using SmallPtrSet = SetVector<T>;

/// A map in the order of first insertion.
template <class K, class V>
class MapVector {
public:
  using value_type = std::pair<K, V>;
  using iterator = typename std::vector<value_type>::iterator;
  using const_iterator = typename std::vector<value_type>::const_iterator;

  /// The entry of the key and whether it is new.
  std::pair<iterator, bool> insert(value_type entry) {
    auto [position, isNew] = positions.emplace(entry.first, entries.size());
    if (isNew)
      entries.push_back(std::move(entry));
    return {entries.begin() + static_cast<std::ptrdiff_t>(position->second), isNew};
  }
  V &operator[](const K &key) { return insert({key, V()}).first->second; }
  iterator find(const K &key) {
    auto found = positions.find(key);
    return found == positions.end() ? entries.end() : entries.begin() + static_cast<std::ptrdiff_t>(found->second);
  }
  const_iterator find(const K &key) const { return const_cast<MapVector *>(this)->find(key); }
  /// The value of the key, or a value-initialised one.
  V lookup(const K &key) const {
    auto found = find(key);
    return found == end() ? V() : found->second;
  }
  bool contains(const K &key) const { return positions.count(key) != 0; }
  size_t count(const K &key) const { return positions.count(key); }
  size_t size() const { return entries.size(); }
  bool empty() const { return entries.empty(); }
  void clear() {
    entries.clear();
    positions.clear();
  }
  iterator begin() { return entries.begin(); }
  iterator end() { return entries.end(); }
  const_iterator begin() const { return entries.begin(); }
  const_iterator end() const { return entries.end(); }

private:
  std::vector<value_type> entries;
  std::unordered_map<K, size_t, detail::ValueHash> positions;
};

}  // namespace dosk
