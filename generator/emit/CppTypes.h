#pragma once

#include <string>

#include "generator/emit/Files.h"

namespace generator {

// C++ types as definitions write them. Each function says what is wrong with one; nothing when all is well.

/// Whether each class has its namespace, as headers need it.
std::string findNameFault(const std::string &type);
/// Whether generated code can read and print a parameter of this type.
std::string findTextFault(const std::string &type, const KnownClasses &classes);

}  // namespace generator
