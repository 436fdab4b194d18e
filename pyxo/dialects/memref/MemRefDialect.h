#pragma once

#include "pyxo/ir/Dialect.h"

namespace pyxo::memref {

/// The dialect of `memref.load` and `memref.store`.
class PYXO_EXPORT MemRefDialect : public Dialect {
public:
  static constexpr dosk::StringRef getDialectNamespace() { return "memref"; }

  explicit MemRefDialect(PYXOContext *context);
};

}  // namespace pyxo::memref

PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::memref::MemRefDialect)
