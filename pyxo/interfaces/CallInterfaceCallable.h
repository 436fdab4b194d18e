#pragma once

#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/ir/Value.h"

namespace pyxo {

class Operation;
class SymbolTableCollection;

/// What a call runs: the function of a name, a function as a value, or nothing.
class CallInterfaceCallable {
public:
  CallInterfaceCallable() = default;
  CallInterfaceCallable(std::nullptr_t) {}
  CallInterfaceCallable(SymbolRefAttr symbol) : symbol(symbol) {}
  CallInterfaceCallable(Value value) : value(value) {}

  explicit operator bool() const { return symbol || value; }
  /// Null unless the callable is a symbol.
  SymbolRefAttr getSymbol() const { return symbol; }
  /// Null unless the callable is a value.
  Value getValue() const { return value; }
  friend bool operator==(const CallInterfaceCallable &, const CallInterfaceCallable &) = default;

private:
  SymbolRefAttr symbol;
  Value value;
};

namespace call_interface_impl {

/// The operation that a call runs, or null: a symbol is looked up from the call on, through the tables when
/// there are any; a value leads to the operation that defines it.
PYXO_EXPORT Operation *resolveCallable(Operation *call, SymbolTableCollection *symbolTables);

/// For calls that name their callee by the attribute "callee". They can call no value.
PYXO_EXPORT CallInterfaceCallable getNamedCallee(Operation *call);
PYXO_EXPORT void setNamedCallee(Operation *call, CallInterfaceCallable callee);

}  // namespace call_interface_impl

}  // namespace pyxo
