#pragma once

#include "generator/interfaces/InterfaceModel.h"
#include "generator/model/Library.h"

namespace generator {

struct GeneratedFile {
  std::string name;
  std::string text;
};

/// The header and the source of the operations that a file defines.
std::vector<GeneratedFile> emitOperationFiles(const DefinitionFile &file, const LibraryDescription &library,
                                              const InterfaceSet &interfaces, Problems &problems);

/// A header that declares every operation, and a source that registers each unit of them.
std::vector<GeneratedFile> emitRegistration(const std::vector<DefinitionUnit> &units,
                                            const LibraryDescription &library);

}  // namespace generator
