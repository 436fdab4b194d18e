#include "generator/emit/Files.h"

#include <map>
#include <set>

#include "generator/emit/Checks.h"
#include "generator/emit/Emitters.h"

namespace generator {

namespace {

void emitIncludes(const std::set<std::string> &headers, SourceWriter &out) {
  for (const std::string &header : headers)
    if (!header.empty())
      out.line(header.front() == '<' ? "#include $0" : "#include \"$0\"", header);
}

/// What the classes of an operation's values, attributes, properties and traits need.
void collectHeaders(const OperationFacts &facts, const InterfaceSet &interfaces,
                    std::set<std::string> &headers) {
  const OperationDefinition &op = facts.op;
  for (const auto &group : op.operandGroups)
    headers.insert(group.values.type.header);
  for (const auto &group : op.resultGroups)
    headers.insert(group.values.type.header);
  for (const auto &attribute : op.attributes)
    headers.insert(attribute.constraint.header);
  for (const auto &property : op.propertyMembers)
    headers.insert(property.constraint.header);
  for (const auto &entry : op.traitEntries)
    headers.insert(entry.trait.header);
  headers.insert(op.headers.begin(), op.headers.end());

  auto addInterface = [&](const std::string &name) {
    if (const InterfaceDefinition *interface = findInterface(interfaces, name))
      headers.insert(interface->header());
  };
  for (const auto &use : op.interfaces)
    addInterface(use.name);
  if (facts.hasProperties)
    addInterface("BytecodeOpInterface");
  if (facts.infersTypes())
    addInterface("InferTypeOpInterface");
  if (facts.namesResults())
    addInterface("OpAsmOpInterface");
  if (op.declaresEffects)
    addInterface("MemoryEffectOpInterface");
}

}  // namespace

std::vector<GeneratedFile> emitOperationFiles(const DefinitionFile &file, const LibraryDescription &library,
                                              const InterfaceSet &interfaces, Problems &problems) {
  std::set<std::string> headers = {library.commonHeader, "pyxo/ops/OperationClass.h"};
  std::set<std::string> sourceHeaders = {"pyxo/ops/OperationSource.h"};
  sourceHeaders.insert(library.sourceHeaders.begin(), library.sourceHeaders.end());
  SourceWriter classes, bodies, tables;
  SourceConstants constants;

  for (const OperationDefinition &op : file.operations) {
    OperationFacts facts(op, library);
    std::vector<FormElement> form =
        op.hasForm ? readForm(op.formText, op.formPlace, problems) : std::vector<FormElement>();
    size_t known = problems.size();
    checkOperation(facts, form, interfaces, problems);
    if (problems.size() > known)
      continue;

    collectHeaders(facts, interfaces, headers);
    sourceHeaders.insert(op.sourceHeaders.begin(), op.sourceHeaders.end());
    emitAdaptors(facts, classes);
    emitOperationClass(facts, interfaces, classes);
    classes.inNamespace("");
    if (facts.hasProperties)
      classes.line("PYXO_DECLARE_EXPLICIT_TYPE_ID($0::detail::$1::Properties)", library.nameSpace,
                   facts.adaptorBase());

    bodies.inNamespace(library.nameSpace);
    bodies.line("// \"$0\".", facts.fullName());
    bodies.blank();
    emitDescription(facts, form, constants, bodies);
    bodies.blank();
    emitMembers(facts, interfaces, bodies);
    emitBuilders(facts, bodies);
    emitInference(facts, bodies);
    if (op.hasForm) {
      bodies.blank();
      emitParse(facts, form, bodies);
      bodies.blank();
      emitPrint(facts, form, bodies);
    }
    bodies.blank();
    bodies.line("void detail::register$0(Dialect &dialect) { RegisteredOperationName::insert<$0>(dialect); }",
                op.className);
    bodies.inNamespace("");
    bodies.line("PYXO_DEFINE_EXPLICIT_TYPE_ID($0)", facts.qualifiedClass());
    if (facts.hasProperties)
      bodies.line("PYXO_DEFINE_EXPLICIT_TYPE_ID($0::detail::$1::Properties)", library.nameSpace,
                  facts.adaptorBase());
  }

  SourceWriter header;
  header.line("#pragma once");
  header.blank();
  emitIncludes(headers, header);
  SourceWriter source;
  source.line("#include \"$0.h\"", file.path);
  source.blank();
  emitIncludes(sourceHeaders, source);
  source.blank();
  source.line("using namespace pyxo;");
  source.inNamespace(library.nameSpace);
  constants.emit(source);
  source.inNamespace("");
  return {{file.path + ".h", header.str() + "\n" + classes.str()},
          {file.path + ".cpp", source.str() + "\n" + bodies.str()}};
}

std::vector<GeneratedFile> emitRegistration(const std::vector<DefinitionUnit> &units,
                                            const LibraryDescription &library) {
  SourceWriter header;
  header.line("#pragma once");
  header.blank();
  header.line("#include \"$0\"", library.exportHeader);
  header.line("#include \"pyxo/ir/TypeID.h\"");
  header.inNamespace("pyxo");
  header.line("class Dialect;");
  header.inNamespace(library.nameSpace);
  header.line("class $0;", library.dialectClass);
  for (const DefinitionUnit &unit : units)
    for (const OperationDefinition *op : unit.operations)
      header.line("class $0;", op->className);
  header.inNamespace("");
  for (const DefinitionUnit &unit : units)
    for (const OperationDefinition *op : unit.operations)
      header.line("PYXO_DECLARE_EXPLICIT_TYPE_ID($0::$1)", library.nameSpace, op->className);
  header.inNamespace(library.nameSpace + "::detail");
  header.line("// Each adds its class of operations to the dialect.");
  for (const DefinitionUnit &unit : units)
    for (const OperationDefinition *op : unit.operations)
      header.line("void register$0(pyxo::Dialect &dialect);", op->className);
  header.inNamespace(library.nameSpace);
  SourceWriter source;
  source.line("#include \"$0\"", library.commonHeader);
  source.blank();
  emitIncludes({library.sourceHeaders.begin(), library.sourceHeaders.end()}, source);
  source.inNamespace(library.nameSpace);
  for (const DefinitionUnit &unit : units) {
    std::string function = library.registrationName(unit.name);
    header.line("$0 void $1($2 *dialect);", library.exportMacro, function, library.dialectClass);
    source.block(format("void $0($1 *dialect) {", {function, library.dialectClass}), "}", [&] {
      for (const OperationDefinition *op : unit.operations)
        source.line("detail::register$0(*dialect);", op->className);
    });
    source.blank();
  }
  header.inNamespace("");
  source.inNamespace("");
  std::string base = library.commonHeader.substr(0, library.commonHeader.rfind('.'));
  return {{library.commonHeader, header.str()}, {base + ".cpp", source.str()}};
}

}  // namespace generator
