#pragma once

#include <cassert>
#include <type_traits>

namespace pyxo {

/// Class tests and casts for the handles of IR: attributes, types, values, locations, operations and
/// interfaces.
///
/// A target class needs the static functions `classof(source)` and `castFrom(source)`. `CastSource` prepares
/// the source: it converts any operation handle to `Operation *`, and any attribute or type class to the
/// plain `Attribute` or `Type`.
///
/// `isa` and `dyn_cast` accept null handles, which belong to no class. Unverified operations return null
/// handles for missing parts.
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

/// Whether a handle belongs to one of the classes.
template <class... To, class From>
[[nodiscard]] bool isa(const From &from) {
  return from && (detail::isaImpl<To>(from) || ...);
}

template <class To, class From>
[[nodiscard]] To cast(const From &from) {
  assert(isa<To>(from) && "the handle doesn't belong to this class");
  return detail::castImpl<To>(from);
}

/// The handle as `To`; null if it belongs to another class.
template <class To, class From>
[[nodiscard]] To dyn_cast(const From &from) {
  // For interfaces, test and cast need the same method table. This looks it up only once.
  if constexpr (requires { To::dynCastFrom(CastSource<From>::get(from)); })
    return To::dynCastFrom(CastSource<From>::get(from));
  else
    return isa<To>(from) ? detail::castImpl<To>(from) : To();
}

}  // namespace pyxo
