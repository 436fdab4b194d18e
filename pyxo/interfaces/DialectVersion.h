#pragma once

#include "pyxo/Export.h"

namespace pyxo {

/// The version of a dialect's encoding in a bytecode file. A dialect that has versions derives a class from
/// this one.
class PYXO_EXPORT DialectVersion {
public:
  virtual ~DialectVersion();
};

}  // namespace pyxo
