#pragma once

#include <deque>

#include "generator/interfaces/InterfaceModel.h"
#include "generator/model/AttrOrTypeDefinition.h"

namespace generator {

/// A function that registers operations in the order of their class names.
struct Registrar {
  std::string function;
  /// Where they are defined, in files or folders. The first registrar whose folder it is takes a file.
  std::string directory;
  /// When it calls others, "NAME0" and so on, how many: each registers an equal share of consecutive classes,
  /// the first ones one more where the number does not come out even.
  unsigned runs = 0;
};

/// What the classes of a library have in common.
struct LibraryDescription {
  /// The prefix of names in IR, as in "test" of "test.pair".
  std::string dialect = {};
  std::string nameSpace = {};
  std::string exportMacro = {};
  /// Where the macro is defined.
  std::string exportHeader = {};
  /// The class of the dialect object, which registers the operations.
  std::string dialectClass = {};
  /// The headers with the functions that register operations, with all attributes, and with all types.
  std::string commonHeader = {};
  std::string attributeHeader = {};
  std::string typeHeader = {};
  /// The classes of attributes and of types in the order in which they are registered and tried. Those that
  /// are not listed follow by name.
  std::vector<std::string> attributeOrder = {};
  std::vector<std::string> typeOrder = {};
  /// Headers that the generated sources need, such as that of the functions behind `custom` directives.
  std::vector<std::string> sourceHeaders = {};
  /// The interfaces of the library itself, beside those of the framework, and where their headers are.
  void (*defineInterfaces)(InterfaceSet &interfaces) = nullptr;
  std::string interfaceDirectory = {};
  /// Where functions stand that the C++ in definitions calls: those for "ops/Calls.cpp" in "Calls.h".
  std::string behaviourDirectory = {};
  std::vector<Registrar> registrars = {};
};

/// Definitions that stand in one file, and whose classes become one header and one source.
struct DefinitionFile {
  /// Where it stands, without the extension, as in "ops/Calls". Generated files have the same name.
  std::string path = {};
  std::deque<OperationDefinition> operations = {};
  std::deque<AttrOrTypeDefinition> attributesAndTypes = {};
  std::deque<EnumerationDefinition> enumerations = {};
};

}  // namespace generator
