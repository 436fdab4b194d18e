#pragma once

#include "generator/emit/OperationFacts.h"
#include "generator/form/Form.h"
#include "generator/interfaces/InterfaceModel.h"
#include "generator/model/Library.h"

namespace generator {

/// Refuses what C++ and the text of IR take for no name, or for several.
void requireName(const std::string &name, const std::string &className, const DefinitionLocation &location,
                 Problems &problems);

/// The same for names that stand in C++ as they are.
void requireClassName(const std::string &name, const std::string &owner, const DefinitionLocation &location,
                      Problems &problems);

/// What a problem says of a method that a class needs and does not have.
std::string describeMissing(const InterfaceMethod &method, const OperationDefinition::InterfaceUse &use);

/// Reports what makes no sense in a definition, each with what to do about it.
void checkOperation(const OperationFacts &facts, const std::vector<FormElement> &form,
                    const InterfaceSet &interfaces, Problems &problems);

/// The same for what several definitions have in common: names that are there twice or not at all.
void checkNamesOfLibrary(const std::deque<DefinitionFile> &files, const LibraryDescription &library,
                         Problems &problems);

}  // namespace generator
