#pragma once

#include <memory>
#include <string>
#include <vector>

#include "dosk/APFloat.h"
#include "dosk/SmallVector.h"
#include "pyxo/classes/Enumeration.h"
#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/ir/BuiltinTypes.h"
#include "pyxo/ir/DialectResources.h"
#include "tests/random-support/Dice.h"

namespace pyxo::tests {

/// Creates random parameters for attributes and types, in every C++ type that such parameters have.
class RandomValues {
public:
  explicit RandomValues(PYXOContext *context);

  /// Adds an attribute or type that later calls can choose.
  void add(Attribute attribute) { attributes.push_back(attribute); }
  void add(Type type) { types.push_back(type); }

  template <class T>
  T make(Dice &dice) {
    using Plain = std::remove_cvref_t<T>;
    if constexpr (std::is_base_of_v<Attribute, Plain>)
      return choose<Plain>(attributes, dice);
    else if constexpr (std::is_base_of_v<Type, Plain>)
      return choose<Plain>(types, dice);
    else if constexpr (std::is_same_v<Plain, bool>)
      return dice.roll(2) != 0;
    else if constexpr (std::is_integral_v<Plain>)
      return makeNumber<Plain>(dice);
    else if constexpr (Enumeration<Plain>)
      return makeCase<Plain>(EnumerationOf<Plain>::description, dice);
    else if constexpr (std::is_enum_v<Plain>)
      return static_cast<Plain>(dice.roll(2));
    else if constexpr (std::is_same_v<Plain, dosk::StringRef> || std::is_same_v<Plain, std::string>)
      return dice.choose(texts);
    else if constexpr (std::is_same_v<Plain, dosk::APFloat>)
      return make<FloatAttr>(dice).getValue();
    else
      return makeOther(std::type_identity<Plain>(), dice);
  }

  /// At least half of the time, chooses a literal: an attribute that RandomValues.cpp lists as text, or the
  /// number of a case of an enumeration. Otherwise, literals would be rare, because the test adds many more
  /// attributes.
  Attribute chooseAttribute(Dice &dice) const {
    return attributes[dice.roll(dice.roll(2) ? literalCount : attributes.size())];
  }

  std::vector<Attribute> attributes;
  std::vector<Type> types;
  bool makesEmptyLists = true;

private:
  size_t literalCount;

  template <class Handle, class Root>
  static Handle choose(const std::vector<Root> &values, Dice &dice) {
    // Collects all attributes or types of the right class first, so that each one has the same chance.
    std::vector<Handle> fitting;
    for (Root value : values)
      if (Handle handle = dyn_cast<Handle>(value))
        fitting.push_back(handle);
    return fitting.empty() ? Handle() : dice.choose(fitting);
  }

  template <class Number>
  static Number makeNumber(Dice &dice) {
    constexpr auto largest = std::numeric_limits<Number>::max(),
                   smallest = std::numeric_limits<Number>::min();
    const std::vector<Number> numbers = {0, 1, 2, 10, 100, largest, smallest, static_cast<Number>(-1)};
    return dice.choose(numbers);
  }

  template <class E>
  static E makeCase(const EnumerationDescription &enumeration, Dice &dice) {
    uint64_t bits = enumeration.cases[dice.roll(enumeration.cases.size())].value;
    if (enumeration.isBitSet())
      bits |= enumeration.cases[dice.roll(enumeration.cases.size())].value;
    return static_cast<E>(bits);
  }

  template <class Element>
  dosk::ArrayRef<Element> makeOther(std::type_identity<dosk::ArrayRef<Element>>, Dice &dice) {
    auto list = std::make_shared<dosk::SmallVector<Element>>();
    for (size_t count = makesEmptyLists ? dice.roll(4) : 1 + dice.roll(3); count != 0; --count)
      list->push_back(make<Element>(dice));
    storage.push_back(list);
    return *list;
  }
  template <class Inner>
  std::optional<Inner> makeOther(std::type_identity<std::optional<Inner>>, Dice &dice) {
    return dice.roll(2) ? std::optional<Inner>(make<Inner>(dice)) : std::nullopt;
  }
  /// Creates a parameter whose C++ class is written by hand.
  template <class T>
  T makeOther(std::type_identity<T>, Dice &dice) {
    if constexpr (requires { T{dosk::StringRef(), Type()}; })
      return T{dice.choose(texts), make<Type>(dice)};
    else if constexpr (requires { T{std::string()}; })
      return T{std::string("word")};
    else if constexpr (requires { T{std::declval<int>()}; })
      return T{make<int>(dice)};
    else
      return T();
  }

  std::vector<std::string> texts = {"",       "a",       "two words", "1",       "true",
                                    "a\"b\\", "tab\t\n", "a>, b",     "\xc3\xa4"};
  /// Owns the elements of lists, because parameters only refer to them.
  std::vector<std::shared_ptr<void>> storage;
};

}  // namespace pyxo::tests
