#pragma once

#include <cstddef>
#include <iterator>
#include <type_traits>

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

/// The uses of something. The one that a loop is at may be redirected, or end with its operation; the next
/// one has to stay for that long.
template <class UseT, class Element = UseT &>
class UseRange {
  static constexpr bool showsUses = std::is_same_v<Element, UseT &>;

public:
  class iterator {
  public:
    using iterator_category = std::forward_iterator_tag;
    using value_type = std::remove_reference_t<Element>;
    using difference_type = std::ptrdiff_t;
    using pointer = std::conditional_t<showsUses, UseT *, void>;
    using reference = Element;

    iterator(UseT *use = nullptr) : use(use), next(use ? use->getNextUse() : nullptr) {}
    Element operator*() const {
      if constexpr (showsUses)
        return *use;
      else
        return use->getOwner();
    }
    UseT *operator->() const requires showsUses { return use; }
    iterator &operator++() { return *this = next; }
    iterator operator++(int) {
      iterator previous = *this;
      ++*this;
      return previous;
    }
    friend bool operator==(iterator left, iterator right) { return left.use == right.use; }

  private:
    UseT *use;
    UseT *next;
  };

  explicit UseRange(UseT *first) : first(first) {}
  iterator begin() const { return first; }
  iterator end() const { return nullptr; }
  bool empty() const { return first == nullptr; }

private:
  UseT *first;
};

/// The operations behind uses: one entry for each use, so an operation may come up more than once.
template <class UseT>
using UserRange = UseRange<UseT, Operation *>;

}  // namespace detail
}  // namespace pyxo
