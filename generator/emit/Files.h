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

/// Something that a definition of the library makes.
struct KnownClass {
  std::string header;
  /// "a type" and the like, for messages.
  std::string kind;
  std::string nameSpace;
  /// As in "class CompoundAType".
  std::string declaration;
};
/// The classes and enumerations of a library by their names, which include the namespace.
using KnownClasses = std::map<std::string, KnownClass>;

/// The header and the source of what a file defines.
std::vector<GeneratedFile> emitClasses(const DefinitionFile &file, const LibraryDescription &library,
                                       const KnownClasses &classes, const InterfaceSet &interfaces,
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
