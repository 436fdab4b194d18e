#pragma once

#include <type_traits>

namespace pyxo::detail {

/// Defines `declares_NAME<X>`: whether the class X has a member with this name. Unlike a call in a
/// `requires`, this also finds members that are private, overloaded or have the wrong parameters. So a
/// function that the framework can't call causes an error, and isn't silently ignored.
///
/// `Has_NAME` has a member with this name, and `Inherits_NAME` inherits from X and `Has_NAME`. If X has the
/// member too, the name is ambiguous in `Inherits_NAME`, so it can't be used there. Nothing can inherit from
/// a final class, so only its accessible members are found.
#define PYXO_FIND_MEMBER(NAME)                           \
  struct Has_##NAME {                                    \
    int NAME;                                            \
  };                                                     \
  template <class X>                                     \
  struct Inherits_##NAME : X, Has_##NAME {};             \
  template <class X, bool isFinal = std::is_final_v<X>>  \
  constexpr bool declares_##NAME = requires {            \
    &X::NAME;                                            \
  };                                                     \
  template <class X>                                     \
  constexpr bool declares_##NAME<X, false> = !requires { \
    &Inherits_##NAME<X>::NAME;                           \
  };
PYXO_FIND_MEMBER(fold)
PYXO_FIND_MEMBER(verify)
PYXO_FIND_MEMBER(verifyRegions)
PYXO_FIND_MEMBER(getCanonicalizationPatterns)
PYXO_FIND_MEMBER(foldTrait)
PYXO_FIND_MEMBER(verifyTrait)
PYXO_FIND_MEMBER(verifyRegionTrait)
#undef PYXO_FIND_MEMBER

}  // namespace pyxo::detail
