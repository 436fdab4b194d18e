#pragma once

#include "pyxo/Export.h"

namespace pyxo {

/// Which layout a dialect uses for its own records in a file. Each dialect that has versions derives its own.
class PYXO_EXPORT DialectVersion {
public:
  virtual ~DialectVersion();
};

}  // namespace pyxo
