#pragma once

#include <cstddef>
#include <iterator>

namespace pyxo {

class Operation;

namespace detail {

/// One use of something by an operation, linked into the list of all its uses; the newest use comes first.
///
/// `Derived` says which operation it belongs to.
template <class Derived>
class Use {
public:
  Use() = default;
  Use(const Use &) = delete;
  Use &operator=(const Use &) = delete;
  ~Use() { unlink(); }

  Derived *getNextUse() const { return next; }

protected:
  void link(Derived **head) {
    next = *head;
    if (next)
      next->back = &next;
    back = head;
    *head = static_cast<Derived *>(this);
  }
  void unlink() {
    if (!back)
      return;
    *back = next;
    if (next)
      next->back = back;
    back = nullptr;
    next = nullptr;
  }
  /// Takes the place of `other` in its list.
  void takePlaceOf(Derived &other) {
    next = other.next;
    back = other.back;
    if (back)
      *back = static_cast<Derived *>(this);
    if (next)
      next->back = &next;
    other.back = nullptr;
    other.next = nullptr;
  }

private:
  Derived *next = nullptr;
  Derived **back = nullptr;
};

/// Iterates over uses. The current use may be redirected after the iterator has moved on.
template <class UseT>
class UseIterator {
public:
  using iterator_category = std::forward_iterator_tag;
  using value_type = UseT;
  using difference_type = std::ptrdiff_t;
  using pointer = UseT *;
  using reference = UseT &;

  UseIterator(UseT *use = nullptr) : use(use) {}
  UseT &operator*() const { return *use; }
  UseT *operator->() const { return use; }
  UseIterator &operator++() {
    use = use->getNextUse();
    return *this;
  }
  UseIterator operator++(int) {
    UseIterator previous = *this;
    ++*this;
    return previous;
  }
  friend bool operator==(UseIterator left, UseIterator right) { return left.use == right.use; }

private:
  UseT *use;
};

template <class UseT>
class UseRange {
public:
  explicit UseRange(UseT *first) : first(first) {}
  UseIterator<UseT> begin() const { return first; }
  UseIterator<UseT> end() const { return nullptr; }
  bool empty() const { return first == nullptr; }

private:
  UseT *first;
};

/// The operations behind a list of uses: one entry for each use, so an operation may come up more than once.
template <class UseT>
class UserRange {
public:
  class iterator {
  public:
    using iterator_category = std::forward_iterator_tag;
    using value_type = Operation *;
    using difference_type = std::ptrdiff_t;
    using pointer = void;
    using reference = Operation *;

    iterator(UseT *use = nullptr) : use(use) {}
    Operation *operator*() const { return use->getOwner(); }
    iterator &operator++() {
      use = use->getNextUse();
      return *this;
    }
    iterator operator++(int) {
      iterator previous = *this;
      ++*this;
      return previous;
    }
    friend bool operator==(iterator left, iterator right) { return left.use == right.use; }

  private:
    UseT *use;
  };

  explicit UserRange(UseT *first) : first(first) {}
  iterator begin() const { return first; }
  iterator end() const { return nullptr; }
  bool empty() const { return first == nullptr; }

private:
  UseT *first;
};

}  // namespace detail
}  // namespace pyxo
