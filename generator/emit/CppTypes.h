#pragma once

#include <string>

#include "generator/emit/Files.h"

namespace generator {

// Checks of C++ types in definitions. Each function returns the problem; empty if there is none.

/// Checks that each class name has its namespace, which generated headers need.
std::string findNameFault(const std::string &type);
/// Checks that generated code can parse and print a parameter of this type.
std::string findTextFault(const std::string &type, const KnownClasses &classes);

}  // namespace generator
