#include <set>

#include "generator/SourceWriter.h"
#include "generator/emit/Files.h"

namespace generator {

/// Declares the classes and enumerations that `files` define, whose headers would repeat each mistake.
static std::string declareOwnTypes(const std::deque<DefinitionFile> &files,
                                   const LibraryDescription &library) {
  SourceWriter out;
  for (const DefinitionFile &file : files) {
    out.inNamespace(library.nameSpace);
    for (const ValueDefinition &value : file.values)
      out.line("class $0;", value.className);
    for (const EnumerationDefinition &enumeration : file.enumerations) {
      out.inNamespace(enumeration.nameSpace);
      out.line("enum class $0 : uint$1_t;", enumeration.name, std::to_string(enumeration.width));
      if (enumeration.hasIntegerAttribute)
        out.line("class $0Attr;", enumeration.name);
    }
  }
  out.inNamespace("");
  return out.str();
}

GeneratedFile emitNamedTypes(const std::deque<DefinitionFile> &files, const LibraryDescription &library) {
  GeneratedFile result = {library.dialect + "-types.cpp", ""};
  // Others name only types of the framework, by constants. A check would cost more than it finds.
  if (library.attributeHeader.empty() && library.typeHeader.empty())
    return result;

  std::set<std::string> headers = {"pyxo/ir/BuiltinAttributes.h", "pyxo/ir/BuiltinTypes.h"}, known;
  std::string questions;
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
  headers.erase(library.attributeHeader);
  headers.erase(library.typeHeader);

  SourceWriter start;
  start.line("// The C++ types that definitions name, each at the line that names it.");
  emitIncludes(headers, start);
  start.line("template <class Type>\nconstexpr bool isType = true;");
  result.text = start.str() + declareOwnTypes(files, library) + questions;
  return result;
}

}  // namespace generator
