#pragma once

#include <unordered_map>
#include <utility>
#include <vector>

#include "dosk/ArrayRef.h"
#include "dosk/Hashing.h"

// Sets and maps that keep the order of insertion, so that no output depends on a hash or an address.

namespace dosk {

namespace detail {

/// Entries in the order of their first insertion, found by key. A small table is searched linearly; only a
/// larger one allocates an index.
template <class Key, class Entry>
class OrderedTable {
public:
  using value_type = Entry;
  using const_iterator = typename std::vector<Entry>::const_iterator;

  /// Removes the entry of a key, and returns whether it existed. Later entries move up, which takes linear
  /// time; removing the last entry takes constant time.
  bool erase(const Key &key) {
    size_t erased = findPosition(key);
    if (erased == entries.size())
      return false;
    if (!positions.empty()) {
      positions.erase(key);
      if (erased + 1 != entries.size())
        for (auto &[other, position] : positions)
          position -= position > erased;
    }
    entries.erase(entries.begin() + static_cast<std::ptrdiff_t>(erased));
    return true;
  }

  bool contains(const Key &key) const { return findPosition(key) != entries.size(); }
  size_t count(const Key &key) const { return contains(key); }
  size_t size() const { return entries.size(); }
  bool empty() const { return entries.empty(); }
  const_iterator begin() const { return entries.begin(); }
  const_iterator end() const { return entries.end(); }
  const Entry &front() const { return entries.front(); }
  const Entry &back() const { return entries.back(); }
  /// Moves the entries out of a table that isn't needed any more.
  std::vector<Entry> takeEntries() && { return std::move(entries); }

protected:
  /// The position of a key's entry; the number of entries if there is none.
  size_t findPosition(const Key &key) const {
    if (positions.empty()) {
      size_t position = 0;
      while (position < entries.size() && !(getKey(entries[position]) == key))
        ++position;
      return position;
    }
    auto found = positions.find(key);
    return found == positions.end() ? entries.size() : found->second;
  }

  /// The position of the entry with this key, and whether it was inserted now.
  std::pair<size_t, bool> insertEntry(Entry entry) {
    size_t position = findPosition(getKey(entry));
    if (position != entries.size())
      return {position, false};
    entries.push_back(std::move(entry));
    constexpr size_t fewEntries = 8;
    if (!positions.empty())
      positions.emplace(getKey(entries.back()), position);
    else if (entries.size() > fewEntries)
      for (size_t i = 0; i < entries.size(); ++i)
        positions.emplace(getKey(entries[i]), i);
    return {position, true};
  }

  std::vector<Entry> entries;

private:
  struct Hash {
    size_t operator()(const Key &key) const { return static_cast<size_t>(hash_value(key)); }
  };

  static const Key &getKey(const Entry &entry) {
    if constexpr (std::is_same_v<Key, Entry>)
      return entry;
    else
      return entry.first;
  }

  /// Position by key. Empty while the table is small.
  std::unordered_map<Key, size_t, Hash> positions;
};

}  // namespace detail

/// Unique elements in the order of their first insertion.
template <class T>
class SetVector : public detail::OrderedTable<T, T> {
public:
  using iterator = typename SetVector::const_iterator;

  SetVector() = default;
  SetVector(std::initializer_list<T> elements) { insert(elements.begin(), elements.end()); }

  /// Returns whether the element is new.
  bool insert(const T &element) { return this->insertEntry(element).second; }
  template <std::input_iterator It>
  void insert(It from, It to) {
    for (; from != to; ++from)
      insert(*from);
  }

  const T &operator[](size_t index) const { return this->entries[index]; }
};

/// The parameter type of functions that take a set of pointers or handles.
template <class T>
using SmallPtrSetImpl = SetVector<T>;

/// A map in the order of first insertion.
template <class K, class V>
class MapVector : public detail::OrderedTable<K, std::pair<K, V>> {
public:
  using value_type = std::pair<K, V>;
  using iterator = typename std::vector<value_type>::iterator;
  using const_iterator = typename MapVector::const_iterator;

  /// Returns the entry of the key, and whether it is new. An existing entry is not changed.
  std::pair<iterator, bool> insert(value_type entry) {
    auto [position, isNew] = this->insertEntry(std::move(entry));
    return {begin() + static_cast<std::ptrdiff_t>(position), isNew};
  }
  V &operator[](const K &key) {
    size_t position = this->findPosition(key);
    return position < this->size() ? this->entries[position].second : insert({key, V()}).first->second;
  }
  const_iterator find(const K &key) const {
    return begin() + static_cast<std::ptrdiff_t>(this->findPosition(key));
  }
  /// The value of the key; a value-initialised one if there is none.
  V lookup(const K &key) const {
    auto found = find(key);
    return found == end() ? V() : found->second;
  }

  using detail::OrderedTable<K, value_type>::begin;
  using detail::OrderedTable<K, value_type>::end;
  iterator begin() { return this->entries.begin(); }
  iterator end() { return this->entries.end(); }
};

}  // namespace dosk
