#pragma once

#include "pyxo/ir/Dialect.h"

namespace pyxo {

/// The framework's own attributes, types and operations. Loaded in every context.
class PYXO_EXPORT BuiltinDialect : public Dialect {
public:
  static constexpr dosk::StringRef getDialectNamespace() { return "builtin"; }

  explicit BuiltinDialect(PYXOContext *context);

private:
  // Each function is defined next to the classes that it registers.
  void registerTypes();
  void registerAffineMaps();
  void registerAttributes();
  void registerDenseElements();
  void registerLocations();
  void registerOperations();
};

}  // namespace pyxo

PYXO_DECLARE_EXPLICIT_TYPE_ID(pyxo::BuiltinDialect)
