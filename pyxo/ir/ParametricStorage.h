#pragma once

#include <algorithm>
#include <cstdint>
#include <tuple>

#include "dosk/SmallVector.h"
#include "pyxo/ir/Attribute.h"
#include "pyxo/ir/Type.h"

namespace pyxo {

namespace detail {

template <class T>
constexpr bool isArrayRef = false;
template <class T>
constexpr bool isArrayRef<dosk::ArrayRef<T>> = true;

/// Prepares a parameter for storage. Copies strings and arrays into the context's memory, also inside arrays,
/// pairs and optional parameters. Moves all other parameters, unless their class has its own `keepParameter`.
template <class T>
T keepParameter(StorageUniquer::StorageAllocator &allocator, T &&value) {
  if constexpr (std::is_same_v<T, dosk::StringRef>) {
    return allocator.copyInto(value);
  } else if constexpr (isArrayRef<T>) {
    using Element = typename T::value_type;
    static_assert(std::is_trivially_destructible_v<Element>,
                  "elements that must be destroyed need a std::vector");
    if (value.empty())
      return T();
    Element *kept = allocator.allocate<Element>(value.size());
    for (size_t index = 0; index < value.size(); ++index)
      new (kept + index) Element(keepParameter(allocator, Element(value[index])));
    return T(kept, value.size());
  } else if constexpr (requires { value.has_value(); }) {
    return value ? T(keepParameter(allocator, std::move(*value))) : T();
  } else if constexpr (requires { value.first, value.second; }) {
    return T(keepParameter(allocator, std::move(value.first)),
             keepParameter(allocator, std::move(value.second)));
  } else {
    return std::move(value);
  }
}

/// A parameter's part of the combined hash. Addresses and numbers are used unchanged, since `hashParameters`
/// mixes them.
template <class T>
uint64_t hashParameter(const T &value) {
  using dosk::hash_value;
  if constexpr (requires { value.getAsOpaquePointer(); })
    return reinterpret_cast<uintptr_t>(value.getAsOpaquePointer());
  else if constexpr (std::is_pointer_v<T>)
    return reinterpret_cast<uintptr_t>(value);
  else if constexpr (std::is_integral_v<T> || std::is_enum_v<T>)
    return static_cast<uint64_t>(value);
  else
    return static_cast<size_t>(hash_value(value));
}
template <class T>
uint64_t hashParameter(const dosk::ArrayRef<T> &values) {
  if constexpr (std::is_integral_v<T>) {
    return values.empty() ? 0 : static_cast<size_t>(dosk::hash_value(values));
  } else {
    uint64_t hash = values.size();
    for (const T &value : values)
      hash = dosk::detail::mixHashes(hash, hashParameter(value));
    return hash;
  }
}

template <class First, class... Rest>
uint64_t hashParameters(const First &first, const Rest &...rest) {
  uint64_t hash = hashParameter(first);
  ((hash = dosk::detail::mixHashes(hash, hashParameter(rest))), ...);
  return dosk::detail::spreadHash(hash);
}

/// How deeply attributes and types are nested in a parameter.
template <class T>
unsigned countLevels(const T &value) {
  if constexpr (requires { value.getLevels(); }) {
    return value.getLevels();
  } else if constexpr (requires { value.has_value(); }) {
    return value ? countLevels(*value) : 0;
  } else if constexpr (requires { value.begin(); }) {
    unsigned levels = 0;
    if constexpr (!std::is_arithmetic_v<std::remove_cvref_t<decltype(*value.begin())>>)
      for (const auto &element : value)
        levels = std::max(levels, countLevels(element));
    return levels;
  } else {
    return 0;
  }
}

}  // namespace detail

/// Calls the callbacks for a parameter that is an attribute, a type or a list of these. Skips all others,
/// also optional ones.
template <class T>
void walkParameter(T value, detail::WalkAttributesFn walkAttributes, detail::WalkTypesFn walkTypes) {
  if constexpr (std::is_base_of_v<Attribute, T>) {
    if (value)
      walkAttributes(value);
  } else if constexpr (std::is_base_of_v<Type, T>) {
    if (value)
      walkTypes(value);
  } else if constexpr (requires { value.begin()->getAbstractClass(); }) {
    for (const auto &element : value)
      walkParameter(element, walkAttributes, walkTypes);
  }
}

/// Replaces the attributes and types in parameters. The new ones come from two lists, in the order of the
/// walk.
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
    } else if constexpr (requires { value.begin()->getAbstractClass(); }) {
      using Element = std::remove_cvref_t<decltype(*value.begin())>;
      dosk::SmallVector<Element> elements;
      for (const Element &element : value)
        if (!element || !(std::is_base_of_v<Attribute, Element> ? attributes.empty() : types.empty()))
          elements.push_back(replace(element));
      if constexpr (detail::isArrayRef<T>)
        return elements;
      else
        return T(elements.begin(), elements.end());
    } else {
      return value;
    }
  }

  /// False if a new attribute or type has the wrong class for its parameter.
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

/// The storage of an attribute or type class that only consists of parameters; see `TypeBase`.
template <class Concrete, class BaseStorage, class... Parameters>
struct ParametricStorage : BaseStorage {
  using KeyTy = std::tuple<Parameters...>;

  bool operator==(const KeyTy &key) const { return key == parameters; }
  static dosk::hash_code hashKey(const KeyTy &key) {
    return std::apply([](const auto &...values) { return detail::hashParameters(values...); }, key);
  }
  static Concrete *construct(StorageUniquer::StorageAllocator &allocator, KeyTy &&key) {
    // The class of a parameter can have its own version of these functions, which is then preferred.
    using detail::keepParameter, detail::countLevels;
    auto *storage = new (allocator.allocate<Concrete>()) Concrete();
    storage->parameters = std::apply(
        [&](auto &...values) {
          storage->setContentLevels(std::max({0u, countLevels(values)...}));
          return KeyTy(keepParameter(allocator, std::move(values))...);
        },
        key);
    return storage;
  }

  /// Visits the attributes and types among the parameters. Used if the class has no such function itself.
  void walk(detail::WalkAttributesFn walkAttributes, detail::WalkTypesFn walkTypes) const {
    std::apply([&](const auto &...values) { (walkParameter(values, walkAttributes, walkTypes), ...); },
               parameters);
  }
  /// Creates an attribute or type with other attributes and types as parameters. Null if one of them has the
  /// wrong class.
  template <class Value, class Uniquer>
  Value replace(PYXOContext *context, dosk::ArrayRef<Attribute> attributes,
                dosk::ArrayRef<Type> types) const {
    ParameterReplacer replacer(attributes, types);
    auto make = [&](const auto &...values) { return Uniquer::template get<Value>(context, values...); };
    auto replaceAll = [&](const auto &...values) {
      std::tuple<decltype(replacer.replace(values))...> replaced{replacer.replace(values)...};
      return replacer ? std::apply(make, replaced) : Value();
    };
    return std::apply(replaceAll, parameters);
  }

  template <size_t index>
  const auto &get() const {
    return std::get<index>(parameters);
  }

  KeyTy parameters;
};

}  // namespace pyxo
