#include <algorithm>
#include <cctype>

#include "generator/emit/Emitters.h"

namespace generator {

bool isCoreName(const std::string &name) {
  static const char *const names[] = {"AffineMap",      "ArrayAttr",
                                      "Attribute",      "Block",
                                      "BlockArgument",  "Builder",
                                      "Location",       "MutableOperandRange",
                                      "OpBuilder",      "OpFoldResult",
                                      "OpOperand",      "OpResult",
                                      "OperandRange",   "Operation",
                                      "PYXOContext",    "Region",
                                      "ResultRange",    "RewriterBase",
                                      "Type",           "Value",
                                      "ValueRange",     "ImplicitLocOpBuilder",
                                      "NamedAttribute", "DictionaryAttr",
                                      "DataLayout",     "EmitErrorFn"};
  return std::find(std::begin(names), std::end(names), name) != std::end(names);
}

std::string qualifyNames(const std::string &text, const std::string &nameSpace) {
  // All namespaces except these are inside the framework's namespace, as in "utils::IteratorType".
  const std::string outermost[] = {"std", "dosk", "pyxo", nameSpace.substr(0, nameSpace.find("::"))};
  std::string result;
  for (size_t i = 0; i < text.size();) {
    if (!isWordCharacter(text[i])) {
      result += text[i++];
      continue;
    }
    size_t start = i;
    while (i < text.size() && isWordCharacter(text[i]))
      ++i;
    std::string word = text.substr(start, i - start);
    bool isMember = start >= 2 && text.compare(start - 2, 2, "::") == 0;
    // Lowercase words before "::" are namespaces. Capitalized words are classes, never template parameters.
    if (!isMember && text.compare(i, 2, "::") == 0 && std::islower(static_cast<unsigned char>(word[0])))
      result +=
          std::find(std::begin(outermost), std::end(outermost), word) == std::end(outermost) ? "pyxo::" : "";
    else if (!isMember && std::isupper(static_cast<unsigned char>(word[0])))
      result += (nameSpace != "pyxo" && isCoreName(word) ? "pyxo" : nameSpace) + "::";
    result += word;
  }
  return result;
}

}  // namespace generator
