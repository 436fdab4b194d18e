#pragma once

#include <functional>
#include <iterator>
#include <optional>

#include "dosk/ArrayRef.h"

namespace pyxo {

/// Reads the elements of a constant by position, as values of one C++ type that both sides know. Copied
/// freely; good as long as the attribute that it came from.
class ElementsIndexer {
public:
  /// Elements that lie one after the other. Those of a splat are all the first one.
  template <class T>
  static ElementsIndexer contiguous(bool isSplat, dosk::ArrayRef<T> values) {
    ElementsIndexer indexer(isSplat, values.size());
    indexer.first = values.data();
    return indexer;
  }
  /// Elements that are made when they are read.
  template <class T>
  static ElementsIndexer computed(bool isSplat, size_t count, std::function<T(size_t)> compute) {
    ElementsIndexer indexer(isSplat, count);
    indexer.compute = [compute = std::move(compute)](size_t index, void *result) {
      static_cast<std::optional<T> *>(result)->emplace(compute(index));
    };
    return indexer;
  }

  bool isSplat() const { return splat; }
  bool isContiguous() const { return !compute; }
  /// How many elements there are to read, where the type may promise more.
  size_t size() const { return count; }

  template <class T>
  T at(size_t index) const {
    if (splat)
      index = 0;
    if (isContiguous())
      return static_cast<const T *>(first)[index];
    std::optional<T> result;
    compute(index, &result);
    return *std::move(result);
  }

private:
  ElementsIndexer(bool isSplat, size_t count) : splat(isSplat), count(count) {}

  bool splat;
  size_t count;
  const void *first = nullptr;
  std::function<void(size_t index, void *result)> compute;
};

/// The elements of a constant in their order.
template <class T>
class ElementsRange {
public:
  class iterator {
  public:
    using iterator_category = std::input_iterator_tag;
    using value_type = T;
    using difference_type = std::ptrdiff_t;
    using pointer = void;
    using reference = T;

    iterator(const ElementsIndexer *indexer, size_t index) : indexer(indexer), index(index) {}
    T operator*() const { return indexer->at<T>(index); }
    iterator &operator++() {
      ++index;
      return *this;
    }
    friend bool operator==(iterator left, iterator right) { return left.index == right.index; }

  private:
    const ElementsIndexer *indexer;
    size_t index;
  };

  /// `elementCount` is what the type has. Of a splat one element is enough; otherwise reading stops at the
  /// last one.
  ElementsRange(ElementsIndexer indexer, size_t elementCount)
      : indexer(std::move(indexer)),
        count(this->indexer.isSplat() && this->indexer.size() > 0
                  ? elementCount
                  : std::min(elementCount, this->indexer.size())) {}

  size_t size() const { return count; }
  bool empty() const { return count == 0; }
  T operator[](size_t index) const { return indexer.at<T>(index); }
  iterator begin() const { return iterator(&indexer, 0); }
  iterator end() const { return iterator(&indexer, count); }

private:
  ElementsIndexer indexer;
  size_t count;
};

}  // namespace pyxo
