#pragma once

#include <cassert>
#include <type_traits>

namespace pyxo {

/// Class tests and casts over the IR's handles: attributes, types, values, locations, operations and
/// interfaces.
///
/// A target class takes part with the static functions `classof(source)` and `castFrom(source)`. Sources are
/// seen through `CastSource`, which turns any operation handle into its `Operation *` and any attribute or
/// type class into the plain handle.
///
/// Null is of no class: operations that were never verified may lack what is asked about.
template <class From, class = void>
struct CastSource {
  static const From &get(const From &from) { return from; }
};

namespace detail {

template <class To, class From>
bool isaImpl(const From &from) {
  using Source = std::remove_cvref_t<decltype(CastSource<From>::get(from))>;
  if constexpr (std::is_base_of_v<To, From> && !std::is_pointer_v<From>)
    return true;
  else
    return To::classof(static_cast<const Source &>(CastSource<From>::get(from)));
}

template <class To, class From>
To castImpl(const From &from) {
  if constexpr (std::is_base_of_v<To, From> && !std::is_pointer_v<From>)
    return static_cast<const To &>(from);
  else
    return To::castFrom(CastSource<From>::get(from));
}

}  // namespace detail

/// Whether a handle is of one of the classes.
template <class... To, class From>
[[nodiscard]] bool isa(const From &from) {
  return from && (detail::isaImpl<To>(from) || ...);
}

template <class To, class From>
[[nodiscard]] To cast(const From &from) {
  assert(isa<To>(from) && "cast to a class that the handle is not of");
  return detail::castImpl<To>(from);
}

/// The handle as `To`, or the null handle when it is of another class.
template <class To, class From>
[[nodiscard]] To dyn_cast(const From &from) {
  // Interfaces find their method table once and answer null when there is none.
  if constexpr (requires { To::dynCastFrom(CastSource<From>::get(from)); })
    return To::dynCastFrom(CastSource<From>::get(from));
  else
    return isa<To>(from) ? detail::castImpl<To>(from) : To();
}

}  // namespace pyxo
