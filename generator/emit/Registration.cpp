#include <algorithm>
#include <tuple>

#include "generator/SourceWriter.h"
#include "generator/emit/Files.h"

// Generates the functions that register operation classes in their dialect.

namespace generator {

namespace {

/// Returns the operations of a registrar, sorted by class name. An operation with `.after("OtherOp")` follows
/// that class.
std::vector<const OperationDefinition *> collectOperations(const Registrar &registrar,
                                                           const std::deque<DefinitionFile> &files,
                                                           const LibraryDescription &library) {
  std::vector<const OperationDefinition *> operations;
  for (const DefinitionFile &file : files) {
    auto isResponsible = [&](const Registrar &other) { return file.path.starts_with(other.directory + "/"); };
    auto first = std::find_if(library.registrars.begin(), library.registrars.end(), isResponsible);
    if (first != library.registrars.end() && first->function == registrar.function)
      for (const OperationDefinition &op : file.operations)
        operations.push_back(&op);
  }
  auto placeOf = [](const OperationDefinition *op) {
    bool standsBehind = !op->registeredAfter.empty();
    return std::tie(standsBehind ? op->registeredAfter : op->className, op->registeredAfter, op->className);
  };
  std::sort(operations.begin(), operations.end(),
            [&](auto *left, auto *right) { return placeOf(left) < placeOf(right); });
  return operations;
}

class RegistrationWriter {
public:
  explicit RegistrationWriter(const LibraryDescription &library) : library(library) {
    header.line("#pragma once");
    header.blank();
    header.line("#include \"$0\"", library.exportHeader);
    header.inNamespace(library.nameSpace);
    header.line("class $0;", library.dialectClass);
    header.blank();

    source.line("#include \"$0\"", library.commonHeader);
    source.blank();
    for (const std::string &include : library.sourceHeaders)
      source.line("#include \"$0\"", include);
  }

  void add(const Registrar &registrar, const std::vector<const OperationDefinition *> &operations) {
    source.inNamespace(library.nameSpace + "::detail");
    for (const OperationDefinition *op : operations)
      source.line("void register$0(pyxo::Dialect &dialect);", op->className);
    source.inNamespace(library.nameSpace);
    if (registrar.runs == 0) {
      addRun(registrar.function, operations.begin(), operations.end());
      return;
    }
    auto next = operations.begin();
    for (size_t run = 0; run < registrar.runs; ++run) {
      size_t length = operations.size() / registrar.runs + (run < operations.size() % registrar.runs);
      addRun(registrar.function + std::to_string(run), next, next + length);
      next += length;
    }
    addFunction(registrar.function, [&] {
      for (size_t run = 0; run < registrar.runs; ++run)
        source.line("$0$1(dialect);", registrar.function, std::to_string(run));
    });
  }

  std::vector<GeneratedFile> finish() {
    header.inNamespace("");
    source.inNamespace("");
    std::string base = library.commonHeader.substr(0, library.commonHeader.rfind('.'));
    return {{library.commonHeader, header.str()}, {base + ".cpp", source.str()}};
  }

private:
  template <class Iterator>
  void addRun(const std::string &function, Iterator begin, Iterator end) {
    addFunction(function, [&] {
      for (Iterator op = begin; op != end; ++op)
        source.line("detail::register$0(*dialect);", (*op)->className);
    });
  }

  template <class Body>
  void addFunction(const std::string &name, const Body &writeBody) {
    header.line("$0 void $1($2 *dialect);", library.exportMacro, name, library.dialectClass);
    source.block(format("void $0([[maybe_unused]] $1 *dialect) {", {name, library.dialectClass}), "}",
                 writeBody);
    source.blank();
  }

  const LibraryDescription &library;
  SourceWriter header, source;
};

}  // namespace

std::vector<GeneratedFile> emitRegistration(const std::deque<DefinitionFile> &files,
                                            const LibraryDescription &library) {
  RegistrationWriter writer(library);
  for (const Registrar &registrar : library.registrars)
    writer.add(registrar, collectOperations(registrar, files, library));
  return writer.finish();
}

}  // namespace generator
