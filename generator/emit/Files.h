#pragma once

#include <map>

#include "generator/interfaces/InterfaceModel.h"
#include "generator/model/Library.h"

namespace generator {

struct GeneratedFile {
  std::string name;
  std::string text;
};

/// The header of each class of operations in a library.
using OperationHeaders = std::map<std::string, std::string>;

/// The header and the source of what a file defines.
std::vector<GeneratedFile> emitClasses(const DefinitionFile &file, const LibraryDescription &library,
                                       const OperationHeaders &operationHeaders,
                                       const InterfaceSet &interfaces, Problems &problems);

/// A header that declares every operation, and a source that registers each unit of them.
std::vector<GeneratedFile> emitRegistration(const std::vector<DefinitionUnit> &units,
                                            const LibraryDescription &library);

/// The same for the attributes or the types of a library, which its dialect also finds by mnemonic.
std::vector<GeneratedFile> emitValueRegistration(ValueDefinition::Kind kind,
                                                 const std::deque<DefinitionFile> &files,
                                                 const LibraryDescription &library, Problems &problems);

}  // namespace generator
