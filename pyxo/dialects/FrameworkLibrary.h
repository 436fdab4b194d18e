#pragma once

#include "generator/model/Library.h"

namespace generator {

/// Describes a dialect of the framework. For "func", its files are in `pyxo/dialects/func/`, its namespace is
/// `pyxo::func`, and `className` is the class of the dialect.
inline LibraryDescription describeFrameworkDialect(const std::string &name, const std::string &className,
                                                   std::vector<std::string> sourceHeaders = {}) {
  std::string folder = "pyxo/dialects/" + name + "/";
  sourceHeaders.push_back(folder + className + ".h");
  return {.dialect = name,
          .nameSpace = "pyxo::" + name,
          .exportMacro = "PYXO_EXPORT",
          .exportHeader = "pyxo/Export.h",
          .dialectClass = className,
          .commonHeader = folder + "Operations.h",
          .sourceHeaders = std::move(sourceHeaders),
          .registrars = {{"registerOperations", "pyxo/dialects/" + name}}};
}

}  // namespace generator
