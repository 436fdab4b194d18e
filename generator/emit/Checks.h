#pragma once

#include <functional>

#include "generator/emit/Emitters.h"
#include "generator/emit/Files.h"

namespace generator {

/// Reports a name that can't be used in C++ or in the text of IR. If `hasForm`, also reports names with a
/// special meaning in forms.
void requireName(const std::string &name, const std::string &className, const DefinitionLocation &location,
                 Problems &problems, bool hasForm = false);

/// Like `requireName`, but for the names of classes and cases. Also reports C++ keywords.
void requireCapitalName(const std::string &name, const std::string &owner, const DefinitionLocation &location,
                        Problems &problems);

/// Checks that an optional part of a form has exactly one anchor, and that this element isn't always present.
/// Returns the problem, or an empty text if there is none.
std::string findAnchorFault(const FormElement &part,
                            const std::function<bool(const FormElement &)> &isAlwaysThere);

/// The problem of an optional part that begins with the wrong element.
inline const std::string unclearStart =
    "the first element of an optional part doesn't show the parser whether the part is present; put a "
    "keyword before it";

/// Each of the next three functions reports all problems in one definition.
void checkOperation(const OperationFacts &facts, const std::vector<FormElement> &form,
                    const InterfaceSet &interfaces, Problems &problems);
void checkAttrOrType(const AttrOrTypeDefinition &definition, const std::vector<FormElement> &form,
                     const KnownClasses &classes, const InterfaceSet &interfaces, Problems &problems);
void checkEnumeration(const EnumerationDefinition &enumeration, Problems &problems);

/// Reports unknown interfaces, interfaces of the wrong kind, unknown methods, and methods that the class must
/// implement, but doesn't. A method may be listed in `uses`, declared in `members`, or come from elsewhere,
/// such as a trait. `isProvided` says whether it comes from elsewhere.
void checkInterfaceMethods(const std::string &className, InterfaceKind kind, const InterfaceUses &uses,
                           const std::vector<std::string> &members, const InterfaceSet &interfaces,
                           const std::function<bool(const InterfaceMethod &)> &isProvided,
                           Problems &problems);

/// Reports names and types in interfaces that generated headers can't use.
void checkInterfaces(const InterfaceSet &interfaces, Problems &problems);

/// Reports wrong names of definitions, and problems that concern several definitions, such as equal names.
void checkNamesOfLibrary(const std::deque<DefinitionFile> &files, const LibraryDescription &library,
                         Problems &problems);

}  // namespace generator
