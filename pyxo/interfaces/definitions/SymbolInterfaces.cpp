/*
 * Describes the interfaces that connect names, functions and calls, again as strings of C++ for
 * the generator. A symbol has a name and a visibility, and a callable has a region with argument
 * and result types. A function combines both, together with the attribute dictionaries that calls
 * share. A call leads back to a callable through `resolveCallable`, with or without a collection
 * of symbol tables.
 */
#include "pyxo/interfaces/definitions/Definitions.h"

void defineSymbolInterfaces(generator::InterfaceSet &interfaces) {
  // Every method has a default, most of them passing `self` on to `SymbolTable`, so an operation
  // can be a symbol without writing any of them. The visibility shortcuts go through
  // `getVisibility` and `setVisibility`; replacing those two changes the shortcuts as well. By
  // default an unused symbol may be discarded if it is private or nested, but not if it is public.
  // A missing result of `getSymbolUses` differs from an empty range: it means that uses may exist,
  // so nothing may be removed on its account.
  interfaces.op("pyxo::SymbolOpInterface", "An operation that others refer to by name.")
      .include("pyxo/ir/SymbolTable.h")
      .method("StringAttr", "getNameAttr")
      .says("Null for a symbol without a name.")
      .byDefault("SymbolTable::getSymbolName(self)")
      .method("void", "setName", {{"StringAttr", "name"}})
      .byDefault("self->setAttr(SymbolTable::getSymbolAttrName(), name)")
      .method("SymbolTable::Visibility", "getVisibility")
      .byDefault("SymbolTable::getSymbolVisibility(self)")
      .method("bool", "isNested")
      .byDefault("SymbolOpInterface(self).getVisibility() == SymbolTable::Visibility::Nested")
      .method("bool", "isPrivate")
      .byDefault("SymbolOpInterface(self).getVisibility() == SymbolTable::Visibility::Private")
      .method("bool", "isPublic")
      .byDefault("SymbolOpInterface(self).getVisibility() == SymbolTable::Visibility::Public")
      .method("void", "setVisibility", {{"SymbolTable::Visibility", "visibility"}})
      .byDefault("SymbolTable::setSymbolVisibility(self, visibility)")
      .method("void", "setNested")
      .byDefault("SymbolOpInterface(self).setVisibility(SymbolTable::Visibility::Nested)")
      .method("void", "setPrivate")
      .byDefault("SymbolOpInterface(self).setVisibility(SymbolTable::Visibility::Private)")
      .method("void", "setPublic")
      .byDefault("SymbolOpInterface(self).setVisibility(SymbolTable::Visibility::Public)")
      .method("std::optional<SymbolTable::UseRange>", "getSymbolUses", {{"Operation *", "from"}})
      .says("The uses in `from`; nothing when they can't all be known.")
      .byDefault("SymbolTable::getSymbolUses(self, from)")
      .method("bool", "symbolKnownUseEmpty", {{"Operation *", "from"}})
      .byDefault("SymbolTable::symbolKnownUseEmpty(self, from)")
      .method("dosk::LogicalResult", "replaceAllSymbolUses",
              {{"StringAttr", "newName"}, {"Operation *", "from"}})
      .byDefault("SymbolTable::replaceAllSymbolUses(self, newName, from)")
      .method("bool", "isOptionalSymbol")
      .says("Whether an operation of the class may do without a name.")
      .byDefault("false")
      .method("bool", "canDiscardOnUseEmpty")
      .byDefault("!SymbolOpInterface(self).isPublic()")
      .method("bool", "isDeclaration")
      .byDefault("false")
      .verifiedBy("detail::verifySymbolOpInterface");

  // The check has no default. It receives the collection of symbol tables by reference, so lookups
  // of several operations can share it.
  interfaces
      .op("pyxo::SymbolUserOpInterface", "An operation that refers to symbols and can tell whether they fit.")
      .forward("class SymbolTableCollection")
      .method("dosk::LogicalResult", "verifySymbolUses", {{"SymbolTableCollection &", "symbolTables"}});

  // Arguments and results have separate arrays, each with a getter, a setter and a remover. None
  // has a default, so an operation decides itself where the arrays are kept.
  interfaces
      .op("pyxo::ArgAndResultAttrsOpInterface",
          "An operation with a dictionary for each argument and each result.")
      .method("ArrayAttr", "getArgAttrsAttr")
      .method("ArrayAttr", "getResAttrsAttr")
      .method("void", "setArgAttrsAttr", {{"ArrayAttr", "attributes"}})
      .method("void", "setResAttrsAttr", {{"ArrayAttr", "attributes"}})
      .method("Attribute", "removeArgAttrsAttr")
      .says("What was there.")
      .method("Attribute", "removeResAttrsAttr");

  // Check the region for null before entering it. The argument and result types are separate
  // methods, which lets a declaration report them without a body.
  interfaces.op("pyxo::CallableOpInterface", "An operation with a region that calls run.")
      .base("pyxo::ArgAndResultAttrsOpInterface")
      .method("Region *", "getCallableRegion")
      .says("Null for a declaration.")
      .method("dosk::ArrayRef<Type>", "getArgumentTypes")
      .method("dosk::ArrayRef<Type>", "getResultTypes");

  // Reaches the argument and result dictionaries both directly and through `CallableOpInterface`.
  // `isDeclaration` comes from `SymbolOpInterface`, where it answers false, so a kind of function
  // that may lack a body needs its own version. `verifyType` accepts any type unless the operation
  // replaces it.
  interfaces.op("pyxo::FunctionOpInterface", "A function: a symbol with a function type and a body.")
      .base("pyxo::SymbolOpInterface")
      .base("pyxo::ArgAndResultAttrsOpInterface")
      .base("pyxo::CallableOpInterface")
      .include("pyxo/ir/BuiltinTypes.h")
      .method("Type", "getFunctionType")
      .method("void", "setFunctionTypeAttr", {{"TypeAttr", "type"}})
      .method("Type", "cloneTypeWith", {{"TypeRange", "inputs"}, {"TypeRange", "results"}})
      .says("The function's kind of type with other arguments and results.")
      .method("dosk::LogicalResult", "verifyBody")
      .byDefaultCalls("detail::verifyFunctionBody")
      .method("dosk::LogicalResult", "verifyType")
      .byDefault("dosk::success()")
      .verifiedBy("detail::verifyFunctionOpInterface");

  // Both resolving methods end in the same function; `resolveCallable` passes a null collection of
  // symbol tables. Either can return null, so a caller has to handle a callee that isn't found.
  interfaces.op("pyxo::CallOpInterface", "An operation that runs the region of another one.")
      .base("pyxo::ArgAndResultAttrsOpInterface")
      .include("pyxo/interfaces/CallInterfaceCallable.h")
      .forward("class SymbolTableCollection")
      .method("CallInterfaceCallable", "getCallableForCallee")
      .method("void", "setCalleeFromCallable", {{"CallInterfaceCallable", "callee"}})
      .method("OperandRange", "getArgOperands")
      .says("The operands that are arguments of the call.")
      .method("MutableOperandRange", "getArgOperandsMutable")
      .method("Operation *", "resolveCallableInTable", {{"SymbolTableCollection *", "symbolTables"}})
      .says("The operation that is called, or null.")
      .byDefault("call_interface_impl::resolveCallable(self, symbolTables)")
      .method("Operation *", "resolveCallable")
      .byDefault("call_interface_impl::resolveCallable(self, nullptr)");
}
