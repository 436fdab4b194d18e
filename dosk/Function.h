#pragma once

#include <cstdint>
#include <functional>
#include <type_traits>
#include <utility>

namespace dosk {

template <class Signature>
class function_ref;

/// A reference to a callable object, normally valid only during the call that receives it. May be empty. If
/// it is made from a plain function, it holds the function's address and may be stored.
template <class Result, class... Args>
class function_ref<Result(Args...)> {
public:
  function_ref() = default;
  function_ref(std::nullptr_t) {}
  template <class F>
  requires(std::is_function_v<F> &&std::is_invocable_r_v<Result, F *, Args...>) function_ref(F *function)
      : callable(reinterpret_cast<intptr_t>(function)) {
    if (function)
      call = callAs<F>;
  }
  template <class F>
  requires(!std::is_same_v<std::remove_cvref_t<F>, function_ref> &&
           !std::is_function_v<std::remove_pointer_t<std::remove_cvref_t<F>>> &&
           std::is_invocable_r_v<Result, F &, Args...>) function_ref(F &&object)
      : callable(reinterpret_cast<intptr_t>(&object)) {
    // An empty std::function gives an empty reference.
    if constexpr (std::is_constructible_v<bool, F &> && !std::is_convertible_v<F &, bool>) {
      if (!static_cast<bool>(object))
        return;
    }
    call = callAs<std::remove_reference_t<F>>;
  }

  Result operator()(Args... arguments) const { return call(callable, std::forward<Args>(arguments)...); }
  explicit operator bool() const { return call != nullptr; }

private:
  template <class F>
  static Result callAs(intptr_t callable, Args... arguments) {
    F &target = *reinterpret_cast<F *>(callable);
    // Ignores the callable's result if the signature returns void.
    if constexpr (std::is_void_v<Result>)
      target(std::forward<Args>(arguments)...);
    else
      return target(std::forward<Args>(arguments)...);
  }

  Result (*call)(intptr_t callable, Args... arguments) = nullptr;
  intptr_t callable = 0;
};

/// The type of a callable's first parameter, without reference and const.
template <class Function>
struct FirstArgument : FirstArgument<decltype(&Function::operator())> {};
template <class Result, class First, class... Rest, bool isNoexcept>
struct FirstArgument<Result(First, Rest...) noexcept(isNoexcept)> {
  using type = std::remove_cvref_t<First>;
};
template <class Result, class... Args, bool isNoexcept>
struct FirstArgument<Result (*)(Args...) noexcept(isNoexcept)> : FirstArgument<Result(Args...)> {};
template <class Class, class Result, class... Args, bool isNoexcept>
struct FirstArgument<Result (Class::*)(Args...) noexcept(isNoexcept)> : FirstArgument<Result(Args...)> {};
template <class Class, class Result, class... Args, bool isNoexcept>
struct FirstArgument<Result (Class::*)(Args...) const noexcept(isNoexcept)> : FirstArgument<Result(Args...)> {
};

/// A callable object that owns what it captures; may be empty.
template <class Signature>
using unique_function = std::function<Signature>;

}  // namespace dosk
