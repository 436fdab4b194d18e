#pragma once

#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/ir/Value.h"

namespace pyxo {

class Operation;
class SymbolTableCollection;

/// The callee of a call: a symbol that names a function, a value that is a function, or nothing.
class CallInterfaceCallable {
public:
  CallInterfaceCallable() = default;
  CallInterfaceCallable(std::nullptr_t) {}
  CallInterfaceCallable(SymbolRefAttr symbol) : symbol(symbol) {}
  CallInterfaceCallable(Value value) : value(value) {}

  explicit operator bool() const { return symbol || value; }
  /// Null if the callee is not a symbol.
  SymbolRefAttr getSymbol() const { return symbol; }
  /// Null if the callee is not a value.
  Value getValue() const { return value; }
  friend bool operator==(const CallInterfaceCallable &, const CallInterfaceCallable &) = default;

private:
  SymbolRefAttr symbol;
  Value value;
};

namespace call_interface_impl {

/// The function that a call runs, or null. A symbol is looked up from the call outwards, using `symbolTables`
/// if given; for a value, the result is the operation that defines it.
PYXO_EXPORT Operation *resolveCallable(Operation *call, SymbolTableCollection *symbolTables);

/// For calls that name their callee in the attribute "callee". Such a call can't call a value.
PYXO_EXPORT CallInterfaceCallable getNamedCallee(Operation *call);
PYXO_EXPORT void setNamedCallee(Operation *call, CallInterfaceCallable callee);

}  // namespace call_interface_impl

}  // namespace pyxo
