#pragma once

#include <string>
#include <vector>

#include "dosk/OptionValue.h"
#include "dosk/Stream.h"
#include "pyxo/Export.h"

namespace pyxo {

class Pass;

/// The base of all options of passes, whatever the type of their value.
class PYXO_EXPORT PassOptionBase {
public:
  PassOptionBase &operator=(const PassOptionBase &) = delete;

  dosk::StringRef getName() const { return name; }
  dosk::StringRef getHelp() const { return help; }
  /// The type for the help text: "bool", "integer", "string", or the names of an enumeration.
  virtual std::string getTypeText() const = 0;
  virtual std::string getValueText() const = 0;
  /// A line "NAME: HELP" for each name of an enumeration.
  virtual std::vector<std::string> getChoiceTexts() const { return {}; }

  /// Sets the option from a text. If the text is invalid, the option keeps its value.
  virtual dosk::LogicalResult parse(dosk::StringRef text) = 0;
  /// `other` must be the same option of another pass of the same class.
  virtual void copyValueFrom(const PassOptionBase &other) = 0;

protected:
  PassOptionBase(Pass &owner, dosk::StringRef name, dosk::StringRef help);
  /// Only for copies of a pass. `Pass::clone` then registers the options of the copy, and copies their
  /// values.
  PassOptionBase(const PassOptionBase &) = default;
  ~PassOptionBase() = default;

private:
  std::string name;
  std::string help;
};

/// An option of a pass: a member of its class, declared with its name, help text and default value.
///
///   Option<int32_t> rounds{*this, "rounds", "How often to run at most", 10};
template <class T>
class PassOption final : public PassOptionBase {
  static_assert(std::is_integral_v<T> || std::is_enum_v<T> || std::is_same_v<T, std::string>,
                "an option is a bool, an integer, an enumeration or a std::string");

public:
  PassOption(Pass &owner, dosk::StringRef name, dosk::StringRef help, T initial = T(),
             std::vector<dosk::OptionChoice<T>> choices = {})
      : PassOptionBase(owner, name, help), value(std::move(initial)), choices(std::move(choices)) {}

  const T &getValue() const { return value; }
  operator const T &() const { return value; }
  PassOption &operator=(T newValue) {
    value = std::move(newValue);
    return *this;
  }

  std::string getTypeText() const final {
    if constexpr (std::is_same_v<T, bool>) {
      return "bool";
    } else if constexpr (std::is_integral_v<T>) {
      return "integer";
    } else if constexpr (std::is_enum_v<T>) {
      std::vector<std::string> names;
      for (const dosk::OptionChoice<T> &choice : choices)
        names.push_back(choice.name);
      return dosk::join(names, "|");
    } else {
      return "string";
    }
  }

  std::string getValueText() const final {
    if constexpr (std::is_same_v<T, bool>) {
      return value ? "true" : "false";
    } else if constexpr (std::is_integral_v<T>) {
      return std::to_string(value);
    } else if constexpr (std::is_enum_v<T>) {
      for (const dosk::OptionChoice<T> &choice : choices)
        if (choice.value == value)
          return choice.name;
      return "";
    } else {
      return value;
    }
  }

  std::vector<std::string> getChoiceTexts() const final {
    std::vector<std::string> texts;
    for (const dosk::OptionChoice<T> &choice : choices)
      texts.push_back(choice.name + ": " + choice.help);
    return texts;
  }

  dosk::LogicalResult parse(dosk::StringRef text) final {
    return dosk::parseOptionValue(text, value, choices);
  }
  void copyValueFrom(const PassOptionBase &other) final {
    value = static_cast<const PassOption &>(other).value;
  }

private:
  T value;
  std::vector<dosk::OptionChoice<T>> choices;
};

}  // namespace pyxo
