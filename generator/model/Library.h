#pragma once

#include <deque>

#include "generator/interfaces/InterfaceModel.h"
#include "generator/model/AttrOrTypeDefinition.h"

namespace generator {

/// Describes a generated function that registers the operations of one folder, in the order of their class
/// names.
struct Registrar {
  std::string function;
  /// The folder of the definitions. If the folders of several registrars contain a file, the first registrar
  /// is responsible for it.
  std::string directory;
  /// If not 0, splits the registration into this number of functions, "NAME0", "NAME1" and so on, and
  /// `function` calls them all. If 0, `function` registers all classes itself. If the classes can't be
  /// divided equally, the first functions register one more.
  unsigned runs = 0;
};

/// Describes the library that generated classes belong to.
struct LibraryDescription {
  /// The prefix of names in IR, such as "test" in "test.pair".
  std::string dialect = {};
  std::string nameSpace = {};
  std::string exportMacro = {};
  /// The header that defines `exportMacro`.
  std::string exportHeader = {};
  /// The C++ class of the dialect.
  std::string dialectClass = {};
  /// Three headers to generate: with the functions that register operations, with all attributes, and with
  /// all types.
  std::string commonHeader = {};
  std::string attributeHeader = {};
  std::string typeHeader = {};
  /// The order in which attribute and type classes are registered. The parser tries their mnemonics in the
  /// same order. Classes that are not listed follow in alphabetical order.
  std::vector<std::string> attributeOrder = {};
  std::vector<std::string> typeOrder = {};
  /// Headers that the generated sources need, such as the header with the functions for custom directives.
  std::vector<std::string> sourceHeaders = {};
  /// Defines the library's own interfaces. `interfaceDirectory` is the folder of their headers.
  void (*defineInterfaces)(InterfaceSet &interfaces) = nullptr;
  std::string interfaceDirectory = {};
  /// The folder of functions that are written by hand. Code that is generated from "ops/Calls.cpp" includes
  /// "Calls.h" of this folder, if that exists.
  std::string behaviourDirectory = {};
  std::vector<Registrar> registrars = {};
};

/// The definitions in one file. One header and one source are generated from them.
struct DefinitionFile {
  /// The path without the extension, as in "ops/Calls". The generated files have the same path.
  std::string path = {};
  std::deque<OperationDefinition> operations = {};
  std::deque<AttrOrTypeDefinition> attributesAndTypes = {};
  std::deque<EnumerationDefinition> enumerations = {};
};

}  // namespace generator
