#pragma once

#include <algorithm>
#include <array>
#include <cassert>
#include <concepts>
#include <cstddef>
#include <initializer_list>
#include <iterator>
#include <optional>
#include <type_traits>
#include <vector>

namespace dosk {

namespace detail {

/// The common functions of ArrayRef and MutableArrayRef.
template <class Derived, class T>
class ArrayView {
public:
  using value_type = std::remove_cv_t<T>;
  using iterator = T *;
  using const_iterator = T *;

  constexpr ArrayView() = default;
  constexpr ArrayView(T *first, size_t count) : first(first), count(count) {}

  constexpr T *data() const { return first; }
  constexpr size_t size() const { return count; }
  constexpr bool empty() const { return count == 0; }
  constexpr T *begin() const { return first; }
  constexpr T *end() const { return first + count; }
  constexpr T &operator[](size_t index) const {
    assert(index < count && "past the end of the array");
    return first[index];
  }
  constexpr T &front() const { return (*this)[0]; }
  constexpr T &back() const { return (*this)[count - 1]; }

  constexpr Derived slice(size_t start, size_t length) const {
    assert(start + length <= count && "slice past the end of the array");
    return Derived(first + start, length);
  }
  // The following functions clamp their arguments to the length of the array.
  constexpr Derived slice(size_t start) const {
    start = std::min(start, count);
    return slice(start, count - start);
  }
  constexpr Derived drop_front(size_t number = 1) const { return slice(number); }
  constexpr Derived drop_back(size_t number = 1) const { return slice(0, count - std::min(number, count)); }
  constexpr Derived take_front(size_t number = 1) const { return slice(0, std::min(number, count)); }
  constexpr Derived take_back(size_t number = 1) const { return slice(count - std::min(number, count)); }

private:
  T *first = nullptr;
  size_t count = 0;
};

}  // namespace detail

/// A read-only view of consecutive elements. Views are equal if their elements are.
template <class T>
class ArrayRef : public detail::ArrayView<ArrayRef<T>, const T> {
public:
  using View = detail::ArrayView<ArrayRef<T>, const T>;
  using View::View;
  constexpr ArrayRef() = default;
  constexpr ArrayRef(std::nullopt_t) {}
  /// A view of one element, which must outlive the view.
  constexpr ArrayRef(const T &element) : View(&element, 1) {}
  /// The view is valid until the end of the full expression.
  constexpr ArrayRef(std::initializer_list<T> elements) : View(elements.begin(), elements.size()) {}
  template <size_t n>
  constexpr ArrayRef(const T (&elements)[n]) : View(elements, n) {}
  /// A view of any container with consecutive elements. Their class is `T`, or a derived class without
  /// members of its own: a vector of `IntegerAttr` can be viewed as an `ArrayRef<Attribute>`.
  template <class Container>
  requires(!std::is_same_v<Container, ArrayRef> && !std::is_same_v<Container, T> &&
           requires(const Container &container) {
             { container.data() } -> std::convertible_to<const T *>;
             { container.size() } -> std::convertible_to<size_t>;
             requires sizeof(*container.data()) == sizeof(T);
           }) constexpr ArrayRef(const Container &container)
      : View(container.data(), container.size()) {}

  friend bool operator==(ArrayRef left, ArrayRef right) {
    return left.size() == right.size() && std::equal(left.begin(), left.end(), right.begin());
  }
};

template <class Container>
requires requires(const Container &container) { container.data(), container.size(); }
ArrayRef(const Container &)->ArrayRef<typename Container::value_type>;

/// A writable view of fixed length.
template <class T>
class MutableArrayRef : public detail::ArrayView<MutableArrayRef<T>, T> {
public:
  using View = detail::ArrayView<MutableArrayRef<T>, T>;
  using View::View;
  constexpr MutableArrayRef() = default;
  template <size_t n>
  constexpr MutableArrayRef(T (&elements)[n]) : View(elements, n) {}
  template <class Container>
  requires(!std::is_same_v<std::remove_cvref_t<Container>, MutableArrayRef> &&
           requires(Container & container) {
             { container.data() } -> std::convertible_to<T *>;
             { container.size() } -> std::convertible_to<size_t>;
           }) constexpr MutableArrayRef(Container &container)
      : View(container.data(), container.size()) {}
};

}  // namespace dosk
