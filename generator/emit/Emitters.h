#pragma once

#include "generator/SourceWriter.h"
#include "generator/emit/OperationFacts.h"
#include "generator/emit/SourceConstants.h"
#include "generator/form/Form.h"
#include "generator/interfaces/InterfaceModel.h"

// Each emitter writes one kind of thing for one class of operations. What stands in the header names the
// framework's classes in full; sources are written under `using namespace pyxo`.

namespace generator {

// Headers.

/// The class of the properties, then the adaptors: views of an operation's parts that need no operation.
void emitAdaptors(const OperationFacts &facts, SourceWriter &out);
void emitOperationClass(const OperationFacts &facts, const InterfaceSet &interfaces, SourceWriter &out);
/// Accessors as they stand in the class, and in its adaptors.
void emitAttributeGetters(const OperationFacts &facts, const std::string &properties, SourceWriter &out);
void emitBuilderDeclarations(const OperationFacts &facts, SourceWriter &out);

// Sources.

/// The tables that the framework works with.
void emitDescription(const OperationFacts &facts, const std::vector<FormElement> &form,
                     SourceConstants &constants, SourceWriter &out);
void emitMembers(const OperationFacts &facts, const InterfaceSet &interfaces, SourceWriter &out);
void emitBuilders(const OperationFacts &facts, SourceWriter &out);
/// Whether the class has a `build` that takes nothing but the builder and the state.
bool hasBuildWithoutArguments(const OperationFacts &facts);
/// Says what is wrong with the builders that a definition declares; nothing when all is well.
std::string findBuilderFault(const OperationFacts &facts);
/// A call of `test` for each `build`, with the class and the types of the parameters: `probe`, or `probeCall`
/// where running it takes more than arguments of the right types.
void emitBuilderProbe(const OperationFacts &facts, SourceWriter &out);
void emitInference(const OperationFacts &facts, SourceWriter &out);
void emitParse(const OperationFacts &facts, const std::vector<FormElement> &form, SourceWriter &out);
void emitPrint(const OperationFacts &facts, const std::vector<FormElement> &form, SourceWriter &out);
/// A function that tells whether the text of an operation says all of it. Returns its name; empty where the
/// definition rules out anything else.
std::string emitTextCondition(const OperationFacts &facts, const std::vector<FormElement> &form,
                              SourceWriter &out);

/// Finds the interface that a definition names without its namespace, or null.
const InterfaceDefinition *findInterface(const InterfaceSet &interfaces, const std::string &name);

using InterfaceUses = std::vector<OperationDefinition::InterfaceUse>;
/// Declares those methods of interfaces that a class has its own version of.
void emitInterfaceMethods(const InterfaceUses &uses, const InterfaceSet &interfaces, SourceWriter &out);
/// Those among them whose body stands in the definition.
void emitMethodBodies(const std::string &className, const InterfaceUses &uses, const InterfaceSet &interfaces,
                      SourceWriter &out);
/// Reports interfaces that do not exist or are for something else, and methods that do not exist.
void checkInterfaceMethods(const std::string &className, InterfaceKind kind, const InterfaceUses &uses,
                           const InterfaceSet &interfaces, Problems &problems);

/// "->" as "Arrow", the way the parser's functions are named.
std::string nameOfToken(const std::string &token);
/// "Type name", or "Type *name".
std::string declareVariable(const std::string &type, const std::string &name);
/// Whether the framework has a class of that name that generated code and interfaces of other namespaces mean
/// by it.
bool isCoreName(const std::string &name);
/// Puts the namespace before the names of classes in a type that was written inside it.
std::string qualifyNames(const std::string &text, const std::string &nameSpace);
std::string joinTexts(const std::vector<std::string> &pieces, const std::string &separator = ", ");
bool hasImplicitTerminator(const OperationDefinition &op);

}  // namespace generator
