#pragma once

#include <functional>
#include <iterator>
#include <optional>

#include "dosk/ArrayRef.h"

namespace pyxo {

/// Reads the elements of a constant by position. For `at<T>`, `T` must be the C++ type of the stored or
/// computed elements. The indexer is valid as long as the attribute that returned it.
class ElementsIndexer {
public:
  /// Creates an indexer for elements that are stored consecutively. A splat has a single element.
  template <class T>
  static ElementsIndexer contiguous(bool isSplat, dosk::ArrayRef<T> values) {
    ElementsIndexer indexer(isSplat, values.size());
    indexer.first = values.data();
    return indexer;
  }
  /// Creates an indexer for elements that are computed when they are read.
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
  /// The number of elements that can be read. The constant's type may have more elements.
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

/// The elements of a constant, in order.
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

  /// `elementCount` is the number of elements of the type. A splat repeats its element that often; otherwise,
  /// the range ends with the last stored element.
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
