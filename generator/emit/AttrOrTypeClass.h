#pragma once

#include "generator/SourceWriter.h"
#include "generator/emit/Files.h"
#include "generator/form/Form.h"
#include "generator/interfaces/InterfaceModel.h"
#include "generator/model/Library.h"

namespace generator {

/// The class of an attribute or type, as its header has it.
void emitAttrOrTypeClass(const AttrOrTypeDefinition &definition, const std::vector<FormElement> &form,
                         const LibraryDescription &library, const InterfaceSet &interfaces,
                         SourceWriter &out);
/// Its storage, members and text.
void emitAttrOrTypeMembers(const AttrOrTypeDefinition &definition, const std::vector<FormElement> &form,
                           const LibraryDescription &library, const InterfaceSet &interfaces,
                           SourceWriter &out);

void checkAttrOrType(const AttrOrTypeDefinition &definition, const std::vector<FormElement> &form,
                     const KnownClasses &classes, const InterfaceSet &interfaces, Problems &problems);

/// The whole of an enumeration, which needs no source.
void emitEnumeration(const EnumerationDefinition &enumeration, SourceWriter &out);

void checkEnumeration(const EnumerationDefinition &enumeration, Problems &problems);

}  // namespace generator
