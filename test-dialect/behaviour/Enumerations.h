#pragma once

#include "pyxo/classes/Enumeration.h"
#include "pyxo/interfaces/IteratorType.h"
#include "pyxo/text/AsmPrinter.h"
#include "pyxo/text/Keyword.h"

/// The keywords of `IteratorType`. The parser reads them, and lists them in error messages.
template <>
struct pyxo::EnumerationOf<pyxo::utils::IteratorType> {
  static constexpr EnumerationCase cases[] = {{"parallel", 0}, {"reduction", 1}};
  static constexpr EnumerationDescription description = {"::pyxo::utils::IteratorType", "iterator type", 32,
                                                         cases};
};

namespace test {

inline void printIteratorType(pyxo::AsmPrinter &printer, pyxo::utils::IteratorType type) {
  printer << stringifyIteratorType(type);
}

}  // namespace test
