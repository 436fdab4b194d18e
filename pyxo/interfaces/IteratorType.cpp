/*
 * Converts iterator types to their names and back; both directions take the spelling from the same
 * switch.
 */
#include "pyxo/interfaces/IteratorType.h"

namespace pyxo::utils {

dosk::StringRef stringifyIteratorType(IteratorType type) {
  switch (type) {
  case IteratorType::parallel:
    return "parallel";
  case IteratorType::reduction:
    return "reduction";
  }
  return "";
}

std::optional<IteratorType> symbolizeIteratorType(dosk::StringRef text) {
  // A new enumerator must be added to this list too, or its name isn't found.
  for (IteratorType type : {IteratorType::parallel, IteratorType::reduction})
    if (text == stringifyIteratorType(type))
      return type;
  return std::nullopt;
}

}  // namespace pyxo::utils
