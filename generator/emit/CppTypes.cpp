/*
 * Judges C++ types by their spelling alone, without resolving them. Both public functions return a
 * message for the caller to report, or an empty text if the type is usable.
 */
#include "generator/emit/CppTypes.h"

#include <cctype>

namespace generator {

static bool isInteger(const std::string &type) {
  static const std::set<std::string> integers = {
      "bool",    "short",   "int",     "long",     "unsigned", "int8_t",   "int16_t",
      "int32_t", "int64_t", "uint8_t", "uint16_t", "uint32_t", "uint64_t", "size_t",
  };
  return integers.count(type);
}

std::string findNameFault(const std::string &type) {
  static const std::set<std::string> others = {"const", "char", "signed", "float", "double", "void", "auto"};
  for (size_t i = 0; i < type.size();) {
    size_t start = i;
    while (i < type.size() && isWordCharacter(type[i]))
      ++i;
    std::string word = type.substr(start, i - start);
    // In "pyxo::Type" the first word is followed by "::" and the second preceded by it, so both
    // pass, while a lone "Type" is a fault. `start >= 2` keeps the subtraction from wrapping
    // around.
    bool isQualified = type.compare(i, 2, "::") == 0 || (start >= 2 && type.compare(start - 2, 2, "::") == 0);
    // An empty word means that type[i] is a separator; skipping it keeps the loop moving.
    if (word.empty())
      ++i;
    else if (!isQualified && !isInteger(word) && !others.count(word) && !std::isdigit(word[0]))
      return "the type " + word + " has no namespace; write it as in pyxo::Type";
  }
  return type.find_first_not_of(' ') == std::string::npos ? "the C++ type is missing; add it" : "";
}

/// Returns "T" for "wrapper<T>"; otherwise the type itself.
static std::string unwrap(const std::string &type, const std::string &wrapper) {
  bool isWrapped = type.starts_with(wrapper + "<") && type.ends_with('>');
  // For "std::optional<int>" this takes 18 - 13 - 2 = 3 characters from index 14: "int".
  return isWrapped ? type.substr(wrapper.size() + 1, type.size() - wrapper.size() - 2) : type;
}

std::string findTextFault(const std::string &type, const KnownClasses &classes) {
  // The order allows optional elements in an array, but not the reverse:
  // "dosk::ArrayRef<std::optional<int>>" becomes "int", while "std::optional<dosk::ArrayRef<int>>"
  // stops at "dosk::ArrayRef<int>".
  std::string element = unwrap(unwrap(type, "dosk::ArrayRef"), "std::optional");
  bool isFramework =
      element.starts_with("pyxo::") && element.find('<') == std::string::npos &&
      (element.ends_with("Attr") || element.ends_with("Attribute") || element.ends_with("Type"));
  if (isInteger(element) || element == "std::string" || element == "dosk::StringRef" || isFramework ||
      classes.count(element))
    return "";
  return "the generator can't parse and print the C++ type " + type +
         "; set the parameter's options `parser` and `printer`";
}

}  // namespace generator
