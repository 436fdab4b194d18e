#pragma once

#include "pyxo/ir/ParametricStorage.h"
#include "pyxo/ops/ValueClasses.h"
#include "pyxo/ops/ValueParser.h"

// What the sources of generated attribute and type classes stand on.

namespace pyxo {

/// Shows a parameter to whoever walks over attributes and types. An optional one is not shown.
template <class T>
void walkParameter(T value, detail::WalkAttributesFn walkAttributes, detail::WalkTypesFn walkTypes) {
  if constexpr (std::is_base_of_v<Attribute, T>) {
    if (value)
      walkAttributes(value);
  } else if constexpr (std::is_base_of_v<Type, T>) {
    if (value)
      walkTypes(value);
  } else if constexpr (requires { value.begin()->getAsOpaquePointer(); }) {
    for (const auto &element : value)
      walkParameter(element, walkAttributes, walkTypes);
  }
}

/// Gives each parameter its place in lists of new attributes and types, which come in the order of the walk.
class ParameterReplacer {
public:
  ParameterReplacer(dosk::ArrayRef<Attribute> attributes, dosk::ArrayRef<Type> types)
      : attributes(attributes), types(types) {}

  template <class T>
  auto replace(const T &value) {
    if constexpr (std::is_base_of_v<Attribute, T>) {
      return value && !attributes.empty() ? take<T>(attributes) : T();
    } else if constexpr (std::is_base_of_v<Type, T>) {
      return value && !types.empty() ? take<T>(types) : T();
    } else if constexpr (requires { value.begin()->getAsOpaquePointer(); }) {
      using Element = std::remove_cvref_t<decltype(*value.begin())>;
      dosk::SmallVector<Element> elements;
      for (const Element &element : value)
        if (!element || !(std::is_base_of_v<Attribute, Element> ? attributes.empty() : types.empty()))
          elements.push_back(replace(element));
      return elements;
    } else {
      return value;
    }
  }

  /// Whether each new part is of the class that its parameter wants.
  explicit operator bool() const { return allFit; }

private:
  template <class T, class Handle>
  T take(dosk::ArrayRef<Handle> &list) {
    T first = dyn_cast<T>(list.front());
    list = list.drop_front();
    allFit &= static_cast<bool>(first);
    return first;
  }

  dosk::ArrayRef<Attribute> attributes;
  dosk::ArrayRef<Type> types;
  bool allFit = true;
};

}  // namespace pyxo
