#pragma once

#include <cstddef>
#include <iterator>

#include "dosk/Process.h"

namespace pyxo::detail {

/// The links to the neighbours. Each element contains its own links, so a list of operations or blocks needs
/// no other memory.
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
  /// The end iterator has no node. It needs the list to step back to the last element.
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

/// A doubly linked list whose elements contain the links. It doesn't own the elements. `T::getList()` must
/// return the list that contains the element; the class that uses the list ensures this after each change. A
/// position or an element from another list is a fatal error, since linking it would damage both lists.
template <class T>
class IntrusiveList {
public:
  using iterator = ListIterator<T>;

  iterator begin() const { return {first, this}; }
  iterator end() const { return {nullptr, this}; }
  bool empty() const { return first == nullptr; }
  T *getFirst() const { return first; }
  T *getLast() const { return last; }

  /// Reports a fatal error if the element is not in this list. Null means the end of the list and is always
  /// valid.
  void check(const T *element) const {
    if (element && element->getList() != this) [[unlikely]]
      dosk::report_fatal_error("the operation is not in this block, or the block not in this region");
  }

  /// Links `node` before `position`, or at the end if that is null.
  void insertBefore(T *position, T *node) {
    check(position);
    Node &links = *node;
    links.next = position;
    links.previous = position ? asNode(position).previous : last;
    (links.previous ? asNode(links.previous).next : first) = node;
    (position ? asNode(position).previous : last) = node;
  }

  void remove(T *node) {
    check(node);
    Node &links = *node;
    (links.previous ? asNode(links.previous).next : first) = links.next;
    (links.next ? asNode(links.next).previous : last) = links.previous;
    links.previous = links.next = nullptr;
  }

  /// Moves all elements from another list, which must not be empty, before `position`.
  void takeAll(T *position, IntrusiveList &source) {
    check(position);
    T *previous = position ? asNode(position).previous : last;
    asNode(source.first).previous = previous;
    asNode(source.last).next = position;
    (previous ? asNode(previous).next : first) = source.first;
    (position ? asNode(position).previous : last) = source.last;
    source.first = source.last = nullptr;
  }

private:
  using Node = ListNode<T>;
  static Node &asNode(T *node) { return *node; }

  T *first = nullptr;
  T *last = nullptr;
};

}  // namespace pyxo::detail
