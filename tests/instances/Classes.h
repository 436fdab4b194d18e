#pragma once

#include "pyxo/classes/OperationDescription.h"
#include "pyxo/ir/Builders.h"
#include "tests/instances/RandomValues.h"

// Lists of what is generated from definitions: operations, attributes and types, and enumerations.
// tests/unverified/ListAccessors.cpp writes them.

namespace pyxo::tests {

struct OperationClass {
  const OperationDescription *description;
  /// The name of the operation's implicit terminator. Empty if it has none.
  dosk::StringRef terminator = {};
};
extern const std::vector<OperationClass> operationClasses;

/// An attribute or type class.
struct AttrOrTypeClass {
  dosk::StringRef name;
  /// "#" for attributes, "!" for types.
  std::string sigil;
  /// Creates an instance with random parameters, and returns a type as a type attribute. Returns null if the
  /// parameters don't fit together.
  Attribute (*make)(PYXOContext *context, RandomValues &values, Dice &dice);
};
extern const std::vector<AttrOrTypeClass> attrOrTypeClasses;

extern const std::vector<const EnumerationDescription *> enumerations;

template <class X>
constexpr OperationClass describeOperation() {
  if constexpr (requires { typename X::ImplicitTerminatorOpT; })
    return {&X::description, X::ImplicitTerminatorOpT::getOperationName()};
  else
    return {&X::description};
}

inline Attribute toAttribute(Attribute attribute) { return attribute; }
inline Attribute toAttribute(Type type) { return type ? TypeAttr::get(type) : Attribute(); }

/// Whether `RandomValues` had no attribute or type for the parameter, or for one of its elements.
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
    // Resources can't be created here, because they belong to the text of a whole program.
    return std::is_base_of_v<AsmDialectResourceHandle, T>;
}

/// Creates an `X` with random parameters. The first argument is only used to infer their types.
template <class X, class Result, class... Parameters>
Attribute makeAttrOrType(Result (*)(PYXOContext *, Parameters...), PYXOContext *context, RandomValues &values,
                         Dice &dice) {
  std::tuple<std::remove_cvref_t<Parameters>...> arguments{values.make<Parameters>(dice)...};
  return std::apply(
      [&](const auto &...argument) {
        if ((isMissing(argument) || ...))
          return Attribute();
        // One class has a `get` that returns an attribute of another class.
        if constexpr (std::is_same_v<Result, X>)
          return toAttribute(X::getChecked(nullptr, context, argument...));
        else
          return toAttribute(X::get(context, argument...));
      },
      arguments);
}
template <class X>
AttrOrTypeClass describeAttrOrType() {
  return {X::name, std::is_base_of_v<Type, X> ? "!" : "#",
          [](PYXOContext *context, RandomValues &values, Dice &dice) {
            return makeAttrOrType<X>(&X::get, context, values, dice);
          }};
}

}  // namespace pyxo::tests
