/*
 * Gives compiler-written type names one fixed spelling, first for anonymous namespaces, then for
 * the element type of a dense array.
 */
#include "dosk/TypeName.h"

namespace dosk::detail {

namespace {

void replaceAll(std::string &text, std::string_view from, std::string_view to) {
  // Continues after the inserted text, so a replacement is never searched again. `from` must not
  // be empty.
  for (size_t position = 0; (position = text.find(from, position)) != std::string::npos; position += to.size())
    text.replace(position, from.size(), to);
}

}  // namespace

std::string makeTypeName(std::string_view rawName) {
  std::string name(rawName);
  replaceAll(name, "{anonymous}", "(anonymous namespace)");
  // The elements of dense arrays are told apart by their width.
  constexpr std::string_view dense = "DenseArrayAttrImpl<";
  size_t position = name.find(dense);
  if (position == std::string::npos)
    return name;
  static constexpr std::pair<std::string_view, std::string_view> widths[] = {
      {"signed char>", "int8_t>"}, {"short int>", "int16_t>"}, {"int>", "int32_t>"}, {"long int>", "int64_t>"}};
  size_t element = position + dense.size();
  // The whole rest must match: "DenseArrayAttrImpl<int>" becomes "DenseArrayAttrImpl<int32_t>",
  // but a name with more text after the ">" stays as it is.
  for (auto [compilerName, fixedName] : widths)
    if (std::string_view(name).substr(element) == compilerName)
      return name.substr(0, element) + std::string(fixedName);
  return name;
}

}  // namespace dosk::detail
