#pragma once

#include <map>
#include <set>

#include "generator/SourceWriter.h"
#include "generator/interfaces/InterfaceModel.h"
#include "generator/model/Library.h"

namespace generator {

struct GeneratedFile {
  std::string name;
  std::string text;
};

/// Includes headers, passing over empty names.
void emitIncludes(const std::set<std::string> &headers, SourceWriter &out);

/// The header of each class and enumeration that a library defines, by its name with the namespace.
using ClassHeaders = std::map<std::string, std::string>;

/// The header and the source of what a file defines.
std::vector<GeneratedFile> emitClasses(const DefinitionFile &file, const LibraryDescription &library,
                                       const ClassHeaders &classHeaders, const InterfaceSet &interfaces,
                                       Problems &problems);

/// The functions that register operations.
std::vector<GeneratedFile> emitRegistration(const std::deque<DefinitionFile> &files,
                                            const LibraryDescription &library);

/// A header with all attributes or types of a library, and the list by which the dialect registers and finds
/// them.
std::vector<GeneratedFile> emitAttrOrTypeRegistration(AttrOrTypeDefinition::Kind kind,
                                                      const std::deque<DefinitionFile> &files,
                                                      const LibraryDescription &library);

}  // namespace generator
