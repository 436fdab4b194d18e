#pragma once

#include <cstdlib>
#include <cstring>
#include <iterator>
#include <memory>
#include <new>

#include "dosk/ArrayRef.h"
#include "dosk/Export.h"

namespace dosk {

namespace detail {

/// Returns memory for at least `needed` elements. `room` is the capacity, which at least doubles. `old` is
/// null or came from this function; it is extended or freed. Ends the process if memory is exhausted.
DOSK_EXPORT void *reallocateElements(void *old, size_t &room, size_t needed, size_t elementSize);

}  // namespace detail

/// The base class of all SmallVectors of `T`, whatever their inline capacity. Functions that fill an array
/// take a reference to it.
template <class T>
class SmallVectorImpl {
public:
  using value_type = T;
  using size_type = size_t;
  using difference_type = std::ptrdiff_t;
  using reference = T &;
  using const_reference = const T &;
  using pointer = T *;
  using iterator = T *;
  using const_iterator = const T *;

  SmallVectorImpl(const SmallVectorImpl &) = delete;
  SmallVectorImpl &operator=(const SmallVectorImpl &other) {
    if (this != &other)
      assign(other.begin(), other.end());
    return *this;
  }
  SmallVectorImpl &operator=(SmallVectorImpl &&other) noexcept {
    if (this != &other) {
      clear();
      if (!isInline() && !other.isInline())
        std::free(first);
      takeFrom(other);
    }
    return *this;
  }

  T *data() { return first; }
  const T *data() const { return first; }
  size_t size() const { return count; }
  bool empty() const { return count == 0; }
  T *begin() { return first; }
  T *end() { return first + count; }
  const T *begin() const { return first; }
  const T *end() const { return first + count; }
  T &operator[](size_t index) {
    assert(index < count && "past the end of the list");
    return first[index];
  }
  const T &operator[](size_t index) const {
    assert(index < count && "past the end of the list");
    return first[index];
  }
  T &front() { return (*this)[0]; }
  const T &front() const { return (*this)[0]; }
  T &back() { return (*this)[count - 1]; }
  const T &back() const { return (*this)[count - 1]; }

  void push_back(const T &element) { emplace_back(element); }
  void push_back(T &&element) { emplace_back(std::move(element)); }
  template <class... Args>
  T &emplace_back(Args &&...arguments) {
    if (count == room) {
      // The arguments may refer to an element of this array, which `grow` moves.
      T element(std::forward<Args>(arguments)...);
      grow(count + 1);
      return *new (first + count++) T(std::move(element));
    }
    return *new (first + count++) T(std::forward<Args>(arguments)...);
  }
  void pop_back() {
    assert(count && "nothing to remove");
    first[--count].~T();
  }
  T pop_back_val() {
    T last = std::move(back());
    pop_back();
    return last;
  }

  void clear() { truncate(0); }
  void reserve(size_t number) {
    if (number > room)
      grow(number);
  }
  /// Removes all elements behind the first `number`.
  void truncate(size_t number) {
    assert(number <= count && "nothing to drop");
    std::destroy(first + number, first + count);
    count = number;
  }
  /// Removes elements, or adds value-initialised ones.
  void resize(size_t number) {
    if (number < count)
      return truncate(number);
    reserve(number);
    std::uninitialized_value_construct(first + count, first + number);
    count = number;
  }
  void resize(size_t number, const T &element) {
    if (number < count)
      truncate(number);
    else
      append(number - count, element);
  }

  /// The range must not be part of this array.
  template <std::input_iterator It>
  void append(It from, It to) {
    if constexpr (std::forward_iterator<It>) {
      size_t number = static_cast<size_t>(std::distance(from, to));
      reserve(count + number);
      std::uninitialized_copy(from, to, end());
      count += number;
    } else {
      for (; from != to; ++from)
        emplace_back(*from);
    }
  }
  void append(size_t number, const T &element) {
    T copy = element;
    reserve(count + number);
    std::uninitialized_fill_n(end(), number, copy);
    count += number;
  }
  void append(std::initializer_list<T> elements) { append(elements.begin(), elements.end()); }
  template <class Range>
  requires requires(const Range &range) { std::begin(range), std::end(range); }
  void append(const Range &range) { append(std::begin(range), std::end(range)); }
  template <std::input_iterator It>
  void assign(It from, It to) {
    clear();
    append(from, to);
  }
  void assign(size_t number, const T &element) {
    T copy = element;
    clear();
    append(number, copy);
  }
  void assign(ArrayRef<T> elements) { assign(elements.begin(), elements.end()); }

  T *insert(const T *position, T element) {
    size_t index = static_cast<size_t>(position - first);
    emplace_back(std::move(element));
    std::rotate(first + index, first + count - 1, first + count);
    return first + index;
  }
  T *erase(const T *position) { return erase(position, position + 1); }
  T *erase(const T *from, const T *to) {
    T *start = first + (from - first);
    // If there is nothing to erase, moves nothing, because moving an element onto itself may clear it.
    if (from == to)
      return start;
    T *newEnd = std::move(first + (to - first), end(), start);
    truncate(static_cast<size_t>(newEnd - first));
    return start;
  }

  friend bool operator==(const SmallVectorImpl &left, const SmallVectorImpl &right) {
    return left.size() == right.size() && std::equal(left.begin(), left.end(), right.begin());
  }

protected:
  SmallVectorImpl(void *inlineRoom, size_t room) : first(static_cast<T *>(inlineRoom)), room(room) {}
  ~SmallVectorImpl() {
    std::destroy(first, first + count);
    if (!isInline())
      std::free(first);
  }

  /// Takes the heap memory of `other`, or moves its elements one by one. `other` is empty afterwards. This
  /// array must be empty. If `other` has heap memory, this array must have none, since nothing would free it.
  void takeFrom(SmallVectorImpl &other) {
    if (other.isInline()) {
      reserve(other.count);
      std::uninitialized_move(other.begin(), other.end(), first);
      count = other.count;
      other.clear();
      return;
    }
    first = other.first;
    count = other.count;
    room = other.room;
    // `other` continues without inline capacity, because only SmallVector knows how large this capacity is.
    other.first = other.getInlineRoom();
    other.count = 0;
    other.room = 0;
  }

private:
  /// The inline elements of SmallVector follow this object directly.
  T *getInlineRoom() const {
    constexpr size_t alignment = alignof(T) > alignof(void *) ? alignof(T) : alignof(void *);
    constexpr size_t offset = (sizeof(SmallVectorImpl) + alignment - 1) / alignment * alignment;
    return reinterpret_cast<T *>(reinterpret_cast<char *>(const_cast<SmallVectorImpl *>(this)) + offset);
  }
  bool isInline() const { return first == getInlineRoom(); }

  [[gnu::noinline]] void grow(size_t needed) {
    static_assert(alignof(T) <= alignof(std::max_align_t));
    void *old = isInline() ? nullptr : first;
    if constexpr (std::is_trivially_copyable_v<T>) {
      T *grown = static_cast<T *>(detail::reallocateElements(old, room, needed, sizeof(T)));
      if (!old && count)
        std::memcpy(static_cast<void *>(grown), first, count * sizeof(T));
      first = grown;
    } else {
      T *grown = static_cast<T *>(detail::reallocateElements(nullptr, room, needed, sizeof(T)));
      std::uninitialized_move(begin(), end(), grown);
      std::destroy(begin(), end());
      std::free(old);
      first = grown;
    }
  }

  T *first;
  size_t count = 0;
  size_t room;
};

namespace detail {

/// The default inline capacity: 40 elements of one byte, or as many larger ones as fit into 48 bytes, but at
/// least one.
template <class T>
constexpr size_t defaultInlineCount = sizeof(T) == 1   ? 40
                                      : sizeof(T) > 48 ? 1
                                                       : 48 / sizeof(T);

}  // namespace detail

/// A growable array with inline capacity for `N` elements. Uses the heap only for more.
template <class T, size_t N = detail::defaultInlineCount<T>>
class SmallVector : public SmallVectorImpl<T> {
public:
  SmallVector() : SmallVectorImpl<T>(inlineElements, N) {}
  explicit SmallVector(size_t number) : SmallVector() { this->resize(number); }
  SmallVector(size_t number, const T &element) : SmallVector() { this->append(number, element); }
  template <std::input_iterator It>
  SmallVector(It from, It to) : SmallVector() {
    this->append(from, to);
  }
  SmallVector(std::initializer_list<T> elements) : SmallVector() { this->append(elements); }
  SmallVector(ArrayRef<T> elements) : SmallVector() { this->append(elements.begin(), elements.end()); }
  template <class Range>
  requires(!std::is_base_of_v<SmallVectorImpl<T>, Range> &&
           requires(const Range &range) {
             std::begin(range), std::end(range);
           }) explicit SmallVector(const Range &range)
      : SmallVector() {
    this->append(range);
  }
  SmallVector(const SmallVector &other) : SmallVector() { this->append(other.begin(), other.end()); }
  SmallVector(const SmallVectorImpl<T> &other) : SmallVector() { this->append(other.begin(), other.end()); }
  SmallVector(SmallVector &&other) noexcept : SmallVector() { this->takeFrom(other); }
  SmallVector(SmallVectorImpl<T> &&other) : SmallVector() { this->takeFrom(other); }
  SmallVector &operator=(const SmallVector &other) {
    SmallVectorImpl<T>::operator=(other);
    return *this;
  }
  SmallVector &operator=(SmallVector &&other) noexcept {
    SmallVectorImpl<T>::operator=(std::move(other));
    return *this;
  }
  SmallVector &operator=(std::initializer_list<T> elements) {
    this->assign(elements.begin(), elements.end());
    return *this;
  }

private:
  alignas(alignof(T) > alignof(void *) ? alignof(T)
                                       : alignof(void *)) char inlineElements[(N ? N : 1) * sizeof(T)];
};

}  // namespace dosk
