#pragma once

#include <cstddef>
#include <iterator>
#include <type_traits>

namespace pyxo {

class Operation;

namespace detail {

/// A use of a value or a block by an operation. All uses of the same value or block form a linked list. The
/// newest use comes first.
///
/// `Derived` provides the operation.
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
  /// Replaces `other` in the linked list of uses.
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

/// The uses of a value or a block. During a loop, the current use may be redirected or destroyed, but the
/// next use must stay.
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

/// The operations that contain the uses. There is one entry for each use, so an operation can occur several
/// times.
template <class UseT>
using UserRange = UseRange<UseT, Operation *>;

}  // namespace detail
}  // namespace pyxo
