#pragma once

#include <cstddef>
#include <iterator>

namespace pyxo::detail {

/// The links that an element carries itself: a list of operations or blocks allocates nothing of its own.
template <class T>
class ListNode {
public:
  T *getNextNode() const { return next; }
  T *getPrevNode() const { return previous; }

private:
  template <class>
  friend class IntrusiveList;

  T *previous = nullptr;
  T *next = nullptr;
};

template <class T>
class IntrusiveList;

template <class T>
class ListIterator {
public:
  using iterator_category = std::bidirectional_iterator_tag;
  using value_type = T;
  using difference_type = std::ptrdiff_t;
  using pointer = T *;
  using reference = T &;

  ListIterator() = default;
  /// The end of a list knows the list, so that stepping back from it leads to whatever is last by then.
  ListIterator(T *node, const IntrusiveList<T> *list) : node(node), list(list) {}

  T &operator*() const { return *node; }
  T *operator->() const { return node; }

  ListIterator &operator++() {
    node = node->getNextNode();
    return *this;
  }
  ListIterator operator++(int) {
    ListIterator before = *this;
    ++*this;
    return before;
  }
  ListIterator &operator--() {
    node = node ? node->getPrevNode() : list->getLast();
    return *this;
  }
  friend bool operator==(ListIterator left, ListIterator right) { return left.node == right.node; }

private:
  T *node = nullptr;
  const IntrusiveList<T> *list = nullptr;
};

/// A doubly linked list through its elements. It links only; who owns the elements is the holder's affair.
template <class T>
class IntrusiveList {
public:
  using iterator = ListIterator<T>;

  iterator begin() const { return {first, this}; }
  iterator end() const { return {nullptr, this}; }
  bool empty() const { return first == nullptr; }
  T *getFirst() const { return first; }
  T *getLast() const { return last; }

  /// Links `node` before `position`, or at the end when that is null.
  void insertBefore(T *position, T *node) {
    Node &links = *node;
    links.next = position;
    links.previous = position ? asNode(position).previous : last;
    (links.previous ? asNode(links.previous).next : first) = node;
    (position ? asNode(position).previous : last) = node;
  }

  void remove(T *node) {
    Node &links = *node;
    (links.previous ? asNode(links.previous).next : first) = links.next;
    (links.next ? asNode(links.next).previous : last) = links.previous;
    links.previous = links.next = nullptr;
  }

  /// Moves the elements from `from` up to, not including, `to` (null: to the end) out of `source`.
  void splice(T *position, IntrusiveList &source, T *from, T *to) {
    if (!from || from == to)
      return;
    T *tail = to ? asNode(to).previous : source.last;
    T *before = asNode(from).previous;
    (before ? asNode(before).next : source.first) = to;
    (to ? asNode(to).previous : source.last) = before;

    T *previous = position ? asNode(position).previous : last;
    asNode(from).previous = previous;
    asNode(tail).next = position;
    (previous ? asNode(previous).next : first) = from;
    (position ? asNode(position).previous : last) = tail;
  }

private:
  using Node = ListNode<T>;
  static Node &asNode(T *node) { return *node; }

  T *first = nullptr;
  T *last = nullptr;
};

}  // namespace pyxo::detail
