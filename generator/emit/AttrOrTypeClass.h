#pragma once

#include "generator/SourceWriter.h"
#include "generator/form/Form.h"
#include "generator/interfaces/InterfaceModel.h"
#include "generator/model/Library.h"

namespace generator {

/// Declares a function's parameters: `before`, and then all parameters of the definition, as in "int a, bool
/// b".
std::string declareParameters(const AttrOrTypeDefinition &definition, const std::string &before = {});

/// Writes the class of an attribute or type to the generated header.
void emitAttrOrTypeClass(const AttrOrTypeDefinition &definition, const std::vector<FormElement> &form,
                         const LibraryDescription &library, const InterfaceSet &interfaces,
                         SourceWriter &out);
/// Writes the storage and the members of an attribute or type, and the functions that parse and print it, to
/// the generated source.
void emitAttrOrTypeMembers(const AttrOrTypeDefinition &definition, const std::vector<FormElement> &form,
                           const LibraryDescription &library, const InterfaceSet &interfaces,
                           SourceWriter &out);

/// Writes an enumeration to the generated header. It needs no code in the source.
void emitEnumeration(const EnumerationDefinition &enumeration, SourceWriter &out);

}  // namespace generator
