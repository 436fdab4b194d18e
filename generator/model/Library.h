#pragma once

#include <deque>

#include "generator/interfaces/InterfaceModel.h"
#include "generator/model/ValueDefinition.h"

namespace generator {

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
  /// The light headers with the declarations of all operations, of all attributes and of all types.
  std::string commonHeader = {};
  std::string attributeHeader = {};
  std::string typeHeader = {};
  /// The classes of attributes and of types in the order in which they are registered and tried.
  std::vector<std::string> attributeOrder = {};
  std::vector<std::string> typeOrder = {};
  /// Headers that the generated sources need, such as that of the functions behind `custom` directives.
  std::vector<std::string> sourceHeaders = {};
  /// The interfaces of the library itself, beside those of the framework, and where their headers are.
  void (*defineInterfaces)(InterfaceSet &interfaces) = nullptr;
  std::string interfaceFolder = {};
  /// Units that have their function even when nothing is defined in them.
  std::vector<std::string> units = {};
  /// The name of the function that registers a unit.
  std::string (*registrationName)(const std::string &unit) = nullptr;
};

/// Definitions that are registered together, in the order of their class names.
struct DefinitionUnit {
  std::string name = {};
  std::vector<const OperationDefinition *> operations;
};

/// Definitions that stand in one file, and whose classes become one header and one source.
struct DefinitionFile {
  /// Where it stands, without the extension, as in "ops/TestOps.3". Generated files have the same name.
  std::string path = {};
  std::deque<OperationDefinition> operations = {};
  std::deque<ValueDefinition> values = {};
  std::deque<EnumerationDefinition> enumerations = {};
  std::vector<std::string> sourceHeaders = {};
};

}  // namespace generator
