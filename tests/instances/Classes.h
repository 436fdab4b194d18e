#pragma once

#include "pyxo/classes/OperationDescription.h"
#include "pyxo/ir/Builders.h"
#include "tests/instances/RandomValues.h"

// The classes that definitions made. ListAccessors.cpp lists them.

namespace pyxo::tests {

struct OperationClass {
  const OperationDescription *description;
  /// The name of what its blocks have to end in, if that is one operation.
  dosk::StringRef terminator = {};
};
extern const std::vector<OperationClass> operationClasses;

/// A class of attributes or types.
struct ValueClass {
  dosk::StringRef name;
  /// "#" or "!".
  std::string sigil;
  /// An instance with random parameters, a type as an attribute; null where they make no sense together.
  Attribute (*make)(PYXOContext *context, RandomValues &values, Dice &dice);
};
extern const std::vector<ValueClass> valueClasses;

template <class X>
constexpr OperationClass describeOperation() {
  if constexpr (requires { typename X::ImplicitTerminatorOpT; })
    return {&X::description, X::ImplicitTerminatorOpT::getOperationName()};
  else
    return {&X::description};
}

inline Attribute toAttribute(Attribute attribute) { return attribute; }
inline Attribute toAttribute(Type type) { return type ? TypeAttr::get(type) : Attribute(); }

/// Whether nothing that is known could be the parameter, or an element of it.
template <class T>
bool isMissing(const T &value) {
  if constexpr (
      std::is_class_v<T> && requires { !value; } && !requires { value.has_value(); })
    return !value;
  else if constexpr (requires {
                       value.begin() != value.end();
                       *value.begin();
                     })
    return std::any_of(value.begin(), value.end(), [](const auto &element) { return isMissing(element); });
  else
    // Resources come with the text of a whole program.
    return std::is_base_of_v<AsmDialectResourceHandle, T>;
}

/// The first parameter is only there to tell the types of the others.
template <class X, class Result, class... Parameters>
Attribute makeValue(Result (*)(PYXOContext *, Parameters...), PYXOContext *context, RandomValues &values,
                    Dice &dice) {
  std::tuple<std::remove_cvref_t<Parameters>...> arguments{values.make<Parameters>(dice)...};
  return std::apply(
      [&](const auto &...argument) {
        if ((isMissing(argument) || ...))
          return Attribute();
        // One class makes something else.
        if constexpr (std::is_same_v<Result, X>)
          return toAttribute(X::getChecked(nullptr, context, argument...));
        else
          return toAttribute(X::get(context, argument...));
      },
      arguments);
}
template <class X>
ValueClass describeValue() {
  return {X::name, std::is_base_of_v<Type, X> ? "!" : "#",
          [](PYXOContext *context, RandomValues &values, Dice &dice) {
            return makeValue<X>(&X::get, context, values, dice);
          }};
}

}  // namespace pyxo::tests
