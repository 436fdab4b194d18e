#pragma once

#include "generator/SourceWriter.h"
#include "generator/form/Form.h"
#include "generator/interfaces/InterfaceModel.h"
#include "generator/model/Library.h"

namespace generator {

/// Writes the class of an attribute or type, for the header.
void emitAttrOrTypeClass(const AttrOrTypeDefinition &definition, const std::vector<FormElement> &form,
                         const LibraryDescription &library, const InterfaceSet &interfaces,
                         SourceWriter &out);
/// Writes its storage, its members, and the functions that parse and print it, for the source.
void emitAttrOrTypeMembers(const AttrOrTypeDefinition &definition, const std::vector<FormElement> &form,
                           const LibraryDescription &library, const InterfaceSet &interfaces,
                           SourceWriter &out);

/// Writes an enumeration, for the header. It needs no code in the source.
void emitEnumeration(const EnumerationDefinition &enumeration, SourceWriter &out);

}  // namespace generator
