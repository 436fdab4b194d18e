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

/// Writes an `#include` for each header. Skips empty names.
void emitIncludes(const std::set<std::string> &headers, SourceWriter &out);

/// A class or enumeration that a definition of the library creates.
struct KnownClass {
  std::string header;
  /// For messages, as in "a type".
  std::string kind;
  std::string nameSpace;
  /// A forward declaration, as in "class CompoundAType".
  std::string declaration;
};
/// Maps the full name of each class and enumeration of a library to its description.
using KnownClasses = std::map<std::string, KnownClass>;

/// Generates the header and the source for one file of definitions.
std::vector<GeneratedFile> emitClasses(const DefinitionFile &file, const LibraryDescription &library,
                                       const KnownClasses &classes, const InterfaceSet &interfaces,
                                       Problems &problems);

/// Generates the functions that register operations.
std::vector<GeneratedFile> emitRegistration(const std::deque<DefinitionFile> &files,
                                            const LibraryDescription &library);

/// Generates a header that includes all attributes or types of a library, and the list with which the dialect
/// registers and finds them.
std::vector<GeneratedFile> emitAttrOrTypeRegistration(AttrOrTypeDefinition::Kind kind,
                                                      const std::deque<DefinitionFile> &files,
                                                      const LibraryDescription &library);

}  // namespace generator
