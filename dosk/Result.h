/*
 * Carries success or failure in return values. LogicalResult holds a single flag, ParseResult adds
 * a conversion to bool, and FailureOr keeps an optional value whose presence means success.
 * FailureOr also converts to LogicalResult, so its outcome can be passed on without the value. The
 * three classes are nodiscard, so the compiler warns when a caller drops a result.
 */
#pragma once

#include <cassert>
#include <optional>
#include <type_traits>
#include <utility>

namespace dosk {

/// Success or failure. It doesn't convert to bool, which wouldn't say which one `true` means: use `succeeded`
/// and `failed`.
class [[nodiscard]] LogicalResult {
public:
  static constexpr LogicalResult success(bool isSuccess = true) { return LogicalResult(isSuccess); }
  // A false argument gives success, so an error condition can be passed directly.
  static constexpr LogicalResult failure(bool isFailure = true) { return LogicalResult(!isFailure); }

  constexpr bool succeeded() const { return isSuccess; }
  constexpr bool failed() const { return !isSuccess; }

private:
  constexpr explicit LogicalResult(bool isSuccess) : isSuccess(isSuccess) {}

  bool isSuccess;
};

constexpr LogicalResult success(bool isSuccess = true) { return LogicalResult::success(isSuccess); }
constexpr LogicalResult failure(bool isFailure = true) { return LogicalResult::failure(isFailure); }
constexpr bool succeeded(LogicalResult result) { return result.succeeded(); }
constexpr bool failed(LogicalResult result) { return result.failed(); }

/// The result of a parse. Converts to `true` for a failure, so that several reads can be joined by `||`.
class [[nodiscard]] ParseResult : public LogicalResult {
public:
  constexpr ParseResult(LogicalResult result = LogicalResult::success()) : LogicalResult(result) {}
  // In a() || b(), a failed a() gives true, so b() isn't called.
  constexpr explicit operator bool() const { return failed(); }
};

/// A value, or failure.
template <class T>
class [[nodiscard]] FailureOr {
public:
  FailureOr() = default;
  // Accepts only a failure. With assertions disabled, a success would leave the object empty,
  // which counts as failure.
  FailureOr([[maybe_unused]] LogicalResult result) { assert(result.failed() && "success needs a value"); }
  // Leaves out arguments that convert to LogicalResult, so that they reach the constructor above
  // even if T could be made from them.
  template <class U>
  requires(std::is_convertible_v<U &&, T> && !std::is_same_v<std::remove_cvref_t<U>, FailureOr> &&
           !std::is_convertible_v<U &&, LogicalResult>) FailureOr(U &&value)
      : value(std::forward<U>(value)) {}
  template <class U>
  requires(std::is_convertible_v<U &&, T> && !std::is_same_v<U, T>) FailureOr(FailureOr<U> &&other) {
    if (other.has_value())
      value.emplace(std::move(*other));
  }

  bool has_value() const { return value.has_value(); }
  operator LogicalResult() const { return LogicalResult::success(has_value()); }

  // Access needs a value, so check for failure first.
  T &operator*() & { return *value; }
  const T &operator*() const & { return *value; }
  T &&operator*() && { return *std::move(value); }
  T *operator->() { return &*value; }
  const T *operator->() const { return &*value; }

private:
  std::optional<T> value;
};

template <class T>
bool succeeded(const FailureOr<T> &result) {
  return result.has_value();
}
template <class T>
bool failed(const FailureOr<T> &result) {
  return !result.has_value();
}

}  // namespace dosk
