/*
 * Writes an enumeration as a C++ `enum class`, with a table of its cases and functions that
 * convert between cases, keywords and numbers. `emitEnumeration` writes the enum first, then the
 * specialization of `pyxo::EnumerationOf` that holds the table, then the functions of
 * `emitConversions`, which read its `description`. The order matters, because a specialization
 * must be declared before its first use. An attribute class follows only if the definition asks
 * for one.
 */
#include "generator/emit/AttrOrTypeClass.h"
#include "generator/emit/Emitters.h"

namespace generator {

/// Writes the functions that convert between cases, keywords and numbers.
static void emitConversions(const EnumerationDefinition &enumeration, SourceWriter &out) {
  const std::string &name = enumeration.name;
  std::string integer = "uint" + std::to_string(enumeration.width) + "_t";
  std::string description = "pyxo::EnumerationOf<" + name + ">::description";
  // With a separator, the text is put together from bits and needs a `std::string`; otherwise a
  // `StringRef` to one case is enough.
  if (enumeration.separator)
    out.line(
        "inline std::string stringify$0($0 value) {\n  return pyxo::detail::stringifyBits($1, "
        "pyxo::detail::toBits(value));\n}",
        name, description);
  else
    out.line(
        "inline dosk::StringRef stringify$0($0 value) {\n  return pyxo::detail::stringifyCase($1, "
        "pyxo::detail::toBits(value));\n}",
        name, description);
  out.line(
      "inline std::optional<$0> symbolize$0(dosk::StringRef text) {\n  return "
      "pyxo::detail::toCase<$0>(pyxo::detail::symbolize($1, text));\n}",
      name, description);
  out.line(
      "inline std::optional<$0> symbolize$0($1 value) {\n  return "
      "pyxo::detail::toCase<$0>(pyxo::detail::symbolize($2, uint64_t(value)));\n}",
      name, integer, description);
  // Stands in the enumeration's namespace, where argument-dependent lookup finds the operator.
  out.line(
      "inline dosk::raw_ostream &operator<<(dosk::raw_ostream &stream, $0 value) {\n"
      "  pyxo::detail::printEnumeration($1, pyxo::detail::toBits(value), stream);\n  return stream;\n}",
      name, description);
}

void emitEnumeration(const EnumerationDefinition &enumeration, SourceWriter &out) {
  const std::string &name = enumeration.name, qualified = enumeration.qualifiedName();
  std::string integer = "uint" + std::to_string(enumeration.width) + "_t";

  out.inNamespace(enumeration.nameSpace);
  out.line("/// $0.", enumeration.summary);
  out.block(format("enum class $0 : $1 {", {name, integer}), "};", [&] {
    // Each number has to fit the underlying type: with width 8, a case `256u` would not compile.
    for (const auto &entry : enumeration.cases)
      out.line("$0 = $1u,", entry.name, std::to_string(entry.number));
  });
  // Leaves the enumeration's namespace, since a specialization must stand in a namespace that
  // encloses the template's.
  out.inNamespace("");
  out.line("template <>");
  out.block(format("struct pyxo::EnumerationOf<$0> {", {qualified}), "};", [&] {
    out.block("static constexpr EnumerationCase cases[] = {", "};", [&] {
      for (const auto &entry : enumeration.cases)
        out.line("{$0, $1u},", quote(entry.keyword), std::to_string(entry.number));
    });
    // A separator `|` adds `, '|'` after `cases`; without one, the last member keeps its initial
    // value.
    std::string separator = enumeration.separator ? std::string(", '") + enumeration.separator + "'" : "";
    out.line("static constexpr EnumerationDescription description = {$0, $1, $2, cases$3};",
             quote(enumeration.messageName), quote(enumeration.summary), std::to_string(enumeration.width),
             separator);
  });

  out.inNamespace(enumeration.nameSpace);
  emitConversions(enumeration, out);
  if (!enumeration.hasIntegerAttribute)
    return;
  out.blank();
  out.line("/// An integer attribute that holds a case of `$0`.", name);
  out.line("class $0Attr : public pyxo::IntegerEnumAttr<$0Attr, $0> {", name);
  out.block("public:", "};", [&] { out.line("using IntegerEnumAttr::IntegerEnumAttr;"); });
}

}  // namespace generator
