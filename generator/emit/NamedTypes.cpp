/*
 * Writes a C++ source that lets the compiler test the type names in the definitions. Each name
 * becomes a static_assert behind a #line directive, so an error message points to the definition
 * and not to generated code. emitNamedTypes walks through all files once and collects headers and
 * questions side by side. It then joins the includes, the helper templates, the library's own
 * types from declareOwnTypes and the questions, in this order, because each part uses names from
 * the parts before it.
 */
#include <set>

#include "generator/SourceWriter.h"
#include "generator/emit/Files.h"

namespace generator {

/// Declares the classes and enumerations that `files` define, whose headers would repeat each mistake.
static std::string declareOwnTypes(const std::deque<DefinitionFile> &files,
                                   const LibraryDescription &library) {
  SourceWriter out;
  for (const DefinitionFile &file : files) {
    // Set again for each file, because an enumeration of the previous file may have switched to
    // its own namespace.
    out.inNamespace(library.nameSpace);
    for (const ValueDefinition &value : file.values)
      out.line("class $0 : public pyxo::$1 {};", value.className, value.isAttribute() ? "Attribute" : "Type");
    for (const EnumerationDefinition &enumeration : file.enumerations) {
      out.inNamespace(enumeration.nameSpace);
      // With the name Mode and the width 32, this gives `enum class Mode : uint32_t;`. The fixed
      // underlying type makes the enumeration complete without its enumerators.
      out.line("enum class $0 : uint$1_t;", enumeration.name, std::to_string(enumeration.width));
      if (enumeration.hasIntegerAttribute)
        out.line("class $0Attr : public pyxo::Attribute {};", enumeration.name);
    }
  }
  // The questions that follow belong to no namespace, so the last one must end here.
  out.inNamespace("");
  return out.str();
}

// isType is true for every type, so its assertion fails only if the name doesn't denote one.
// isReadable uses sizeof because it rejects an incomplete FieldParser specialization. Lists are
// unwrapped recursively, so a list of lists of enumerations is readable, too.
static constexpr const char *questionsAboutTypes = R"(template <class Type>
constexpr bool isType = true;
template <class Type>
constexpr bool isReadable = std::is_enum_v<Type> || requires { sizeof(pyxo::FieldParser<Type>); };
template <class Type>
constexpr bool isReadable<dosk::ArrayRef<Type>> = isReadable<Type>;
template <class Type>
requires std::is_enum_v<Type>
constexpr bool isReadable<std::optional<Type>> = true;
)";

GeneratedFile emitNamedTypes(const std::deque<DefinitionFile> &files, const LibraryDescription &library) {
  GeneratedFile result = {library.dialect + "-types.cpp", ""};
  // Others name only types of the framework, by constants. A check would cost more than it finds.
  if (library.attributeHeader.empty() && library.typeHeader.empty())
    return result;

  std::set<std::string> headers = {"pyxo/ir/BuiltinAttributes.h", "pyxo/ir/BuiltinTypes.h",
                                   "pyxo/text/FieldParser.h"},
                        known, readable;
  std::string questions;
  // The header is added even if no type is new. Empty names are skipped, so callers can pass
  // optional parts such as getterType without a test.
  auto ask = [&](const Place &place, const std::string &header, const std::vector<std::string> &types) {
    headers.insert(header);
    // Many definitions may share a constant that names a type. The first of them is enough.
    for (const std::string &type : types)
      if (!type.empty() && known.insert(type).second)
        questions += format("#line $0 \"$1\"\nstatic_assert(isType<$2>);\n",
                            {std::to_string(place.line), place.file, type});
  };
  for (const DefinitionFile &file : files) {
    for (const ValueDefinition &value : file.values) {
      headers.insert(value.headers.begin(), value.headers.end());
      for (const auto &[name, type, options, place] : value.parameters)
        ask(place, options.header, {type, options.getterType});
      // Directives read their parameters by themselves.
      bool isReadByForm = value.hasForm && value.formText.find("custom ") == std::string::npos;
      // insert() comes last in the condition, so a type that first occurs with its own parser is
      // still tested at a later parameter without one.
      for (const auto &[name, type, options, place] : value.parameters)
        if (isReadByForm && options.parser.empty() && readable.insert(type).second)
          questions += format(
              "#line $0 \"$1\"\nstatic_assert(isReadable<$2>, \"no text is known for $2; give "
              "the parameter a parser and a printer\");\n",
              {std::to_string(place.line), place.file, type});
    }
    for (const OperationDefinition &op : file.operations) {
      headers.insert(op.headers.begin(), op.headers.end());
      for (const auto *groups : {&op.operandGroups, &op.resultGroups})
        for (const auto &[name, values, place] : *groups)
          ask(place, values.type.header, {values.type.cppClass});
      for (const auto &[name, constraint, place] : op.attributes)
        ask(place, constraint.header, {constraint.storageClass, constraint.plainType});
      for (const auto &[name, constraint, place] : op.propertyMembers)
        ask(place, constraint.header, {constraint.storage, constraint.valueType});
      for (const auto &derived : op.derivedAttributes)
        ask(derived.place, "", {derived.type});
    }
  }
  // What the library defines itself is declared below.
  for (const DefinitionFile &file : files)
    headers.erase(file.path + ".h");
  // erase() ignores a name that isn't in the set, so one of the two headers may be empty here.
  headers.erase(library.attributeHeader);
  headers.erase(library.typeHeader);

  SourceWriter start;
  start.line("// The C++ types that definitions name, each at the line that names it.");
  emitIncludes(headers, start);
  result.text = start.str() + questionsAboutTypes + declareOwnTypes(files, library) + questions;
  return result;
}

}  // namespace generator
