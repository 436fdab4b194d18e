#pragma once

#include "generator/SourceWriter.h"
#include "generator/emit/OperationFacts.h"
#include "generator/emit/SourceConstants.h"
#include "generator/form/Form.h"
#include "generator/interfaces/InterfaceModel.h"

// Each `emit` function writes one kind of code for one class. Code for headers uses the full names of the
// framework's classes. Code for sources is placed after `using namespace pyxo`.

namespace generator {

// Headers.

/// Writes the class of the properties, and the adaptors. Adaptors have the same accessors as the operation,
/// but don't need an operation.
void emitAdaptors(const OperationFacts &facts, SourceWriter &out);
void emitOperationClass(const OperationFacts &facts, const InterfaceSet &interfaces, SourceWriter &out);
/// Writes the getters of attributes, for the operation class and its adaptors.
void emitAttributeGetters(const OperationFacts &facts, const std::string &properties, SourceWriter &out);
void emitBuilderDeclarations(const OperationFacts &facts, SourceWriter &out);

// Sources.

/// Writes the tables that describe the operation to the framework.
void emitDescription(const OperationFacts &facts, const std::vector<FormElement> &form,
                     SourceConstants &constants, SourceWriter &out);
void emitMembers(const OperationFacts &facts, const InterfaceSet &interfaces, SourceWriter &out);
void emitBuilders(const OperationFacts &facts, SourceWriter &out);
/// Whether the class has a `build` function that needs only the builder and the state.
bool hasBuildWithoutArguments(const OperationFacts &facts);
/// Reports problems of the builders that a definition adds.
void checkBuilders(const OperationFacts &facts, Problems &problems);
/// Writes a test for each `build` function: a call of `test.probe` with the class and the parameter types as
/// template arguments. Functions that infer result types or come from `.builder` could fail for arbitrary
/// arguments, so they get a call of `test.checkCallCompiles`, which doesn't run them.
void emitBuilderProbe(const OperationFacts &facts, SourceWriter &out);
void emitInference(const OperationFacts &facts, SourceWriter &out);
void emitParse(const OperationFacts &facts, const std::vector<FormElement> &form, SourceWriter &out);
void emitPrint(const OperationFacts &facts, const std::vector<FormElement> &form, SourceWriter &out);
/// Writes a function that returns whether the form can print everything in a given operation. Returns the
/// name of this function, or an empty string if the form always can.
std::string emitTextCondition(const OperationFacts &facts, const std::vector<FormElement> &form,
                              SourceWriter &out);

/// Finds an interface by its name, with or without the namespace. Returns null if there is none.
const InterfaceDefinition *findInterface(const InterfaceSet &interfaces, const std::string &name);

using InterfaceUses = std::vector<OperationDefinition::InterfaceUse>;
/// Declares the interface methods that the class implements itself.
void emitInterfaceMethods(const InterfaceUses &uses, const InterfaceSet &interfaces, SourceWriter &out);
/// Writes the interface methods whose body is part of the definition.
void emitMethodBodies(const std::string &className, const InterfaceUses &uses, const InterfaceSet &interfaces,
                      SourceWriter &out);

/// Returns a call that parses a keyword or punctuation, as in "parser.parseArrow()" or, if it `isOptional`,
/// "parser.parseOptionalArrow()".
std::string parseLiteral(const FormElement &literal, bool isOptional = false);
/// Whether generated code uses this name for a class of the framework. Definitions can't use such a name for
/// another class.
bool isCoreName(const std::string &name);
/// Adds the namespace to the class names in a C++ type.
std::string qualifyNames(const std::string &text, const std::string &nameSpace);
bool hasImplicitTerminator(const OperationDefinition &op);

}  // namespace generator
