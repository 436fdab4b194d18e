#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "dosk/Function.h"
#include "dosk/Result.h"
#include "pyxo/ir/Attribute.h"
#include "pyxo/ir/Context.h"
#include "pyxo/ir/DialectRegistry.h"
#include "pyxo/ir/Location.h"
#include "pyxo/ir/Type.h"

namespace pyxo {

class DialectAsmParser;
class DialectAsmPrinter;
class NamedAttribute;
class OpAsmParser;
class OpAsmPrinter;
class OpBuilder;
class Operation;
class OperationName;
struct OperationState;
class RewritePatternSet;

/// A feature of a whole dialect, such as aliases or rules for inlining. Found by the TypeID of its interface
/// class.
class PYXO_EXPORT DialectInterface {
public:
  virtual ~DialectInterface();

  Dialect *getDialect() const { return dialect; }
  PYXOContext *getContext() const;
  TypeID getID() const { return interfaceID; }

  /// The base of the interface class `Concrete`. Dialects derive their own classes from `Concrete`.
  template <class Concrete>
  class Base;

protected:
  DialectInterface(Dialect *dialect, TypeID interfaceID) : dialect(dialect), interfaceID(interfaceID) {}

private:
  Dialect *dialect;
  TypeID interfaceID;
};

template <class Concrete>
class DialectInterface::Base : public DialectInterface {
public:
  static TypeID getInterfaceID() { return TypeID::get<Concrete>(); }

protected:
  explicit Base(Dialect *dialect) : DialectInterface(dialect, getInterfaceID()) {}
};

/// A namespace of operations, attributes and types. The framework calls the hooks of this class to read,
/// print and check them.
class PYXO_EXPORT Dialect {
public:
  /// Reads the custom form of an operation, after its name.
  using ParseOpHook = dosk::function_ref<dosk::ParseResult(OpAsmParser &, OperationState &)>;
  using PrintOpHook = dosk::unique_function<void(Operation *, OpAsmPrinter &)>;

  virtual ~Dialect();

  /// Adds canonicalization patterns that are not specific to one operation class.
  virtual void getCanonicalizationPatterns(RewritePatternSet &patterns) const;
  /// Creates an operation whose result is the constant `value`. Null if the dialect can't do that.
  virtual Operation *materializeConstant(OpBuilder &builder, Attribute value, Type type, Location location);

  /// Reads an attribute of the dialect, after "#PREFIX.". `type` is the type that follows the attribute, or
  /// the expected type; it may be null. If a type follows an attribute that is longer than `name` or
  /// `name<...>`, the reader calls this function twice: first to find the end, then with the type.
  virtual Attribute parseAttribute(DialectAsmParser &parser, Type type) const;
  /// Prints an attribute, after "#PREFIX.". Must be overridden if a class has parameters.
  virtual void printAttribute(Attribute attribute, DialectAsmPrinter &printer) const;
  /// Reads a type of the dialect, after "!PREFIX.".
  virtual Type parseType(DialectAsmParser &parser) const;
  /// Prints a type, after "!PREFIX.". Must be overridden if a class has parameters.
  virtual void printType(Type type, DialectAsmPrinter &printer) const;

  /// The parser for an unregistered operation, or for a registered operation without its own parser. `name`
  /// includes the dialect's prefix. If this returns `std::nullopt`, the custom form is an error.
  virtual std::optional<ParseOpHook> getParseOperationHook(dosk::StringRef name) const;
  /// The printer for an unregistered operation, or for a registered operation without its own printer. It
  /// prints the text after the name. An empty function selects the generic form.
  virtual PrintOpHook getOperationPrinter(Operation *op) const;

  virtual dosk::LogicalResult verifyRegionArgAttribute(Operation *op, unsigned regionIndex,
                                                       unsigned argumentIndex, NamedAttribute attribute);
  virtual dosk::LogicalResult verifyRegionResultAttribute(Operation *op, unsigned regionIndex,
                                                          unsigned resultIndex, NamedAttribute attribute);
  /// Checks a discardable attribute whose name has the dialect's prefix. The result may only depend on the
  /// attribute and the operation's name: if several operations share their attributes, only the first is
  /// checked.
  virtual dosk::LogicalResult verifyOperationAttribute(Operation *op, NamedAttribute attribute);

  /// The method table of an interface for an unregistered operation. Null if the operation doesn't have the
  /// interface.
  virtual void *getRegisteredInterfaceForOp(TypeID interfaceID, OperationName name);

  dosk::StringRef getNamespace() const { return name; }
  PYXOContext *getContext() const { return context; }
  TypeID getTypeID() const { return dialectID; }

  /// Reports a fatal error if the name of an operation, attribute or type class doesn't begin with the
  /// namespace.
  void checkClassName(dosk::StringRef className) const;

  bool allowsUnregisteredOperations() const { return unregisteredOperationsAllowed; }
  void allowUnregisteredOperations(bool allow = true) { unregisteredOperationsAllowed = allow; }

  void addInterface(std::unique_ptr<DialectInterface> interface);
  template <class... Interfaces>
  void addInterfaces() {
    (addInterface(std::make_unique<Interfaces>(this)), ...);
  }
  template <class Interface>
  Interface *getInterface() const {
    return static_cast<Interface *>(getInterface(Interface::getInterfaceID()));
  }
  DialectInterface *getInterface(TypeID interfaceID) const;

protected:
  Dialect(dosk::StringRef name, PYXOContext *context, TypeID dialectID);

  template <class... Attributes>
  void addAttributes() {
    (addAttribute<Attributes>(), ...);
  }
  template <class T>
  void addAttribute() {
    addAttribute(T::getTypeID(), AbstractAttribute::get<T>(*this));
    detail::AttributeUniquer::registerStorage<T>(context);
  }
  template <class... Types>
  void addTypes() {
    (addType<Types>(), ...);
  }
  template <class T>
  void addType() {
    addType(T::getTypeID(), AbstractType::get<T>(*this));
    detail::TypeUniquer::registerStorage<T>(context);
  }
  /// Defined in OpHandle.h.
  template <class... Operations>
  void addOperations();

  void addAttribute(TypeID typeID, AbstractAttribute &&record);
  void addType(TypeID typeID, AbstractType &&record);

private:
  std::string name;
  PYXOContext *context;
  TypeID dialectID;
  bool unregisteredOperationsAllowed = false;
  std::vector<std::unique_ptr<DialectInterface>> interfaces;
};

namespace dialect_extension_detail {

/// Records that the interface will be attached to the class later.
PYXO_EXPORT void addPromisedInterface(Dialect &dialect, TypeID classID, TypeID interfaceID);
PYXO_EXPORT bool hasPromisedInterface(Dialect &dialect, TypeID classID, TypeID interfaceID);
/// Removes the record of `addPromisedInterface`, if there is one. Must be called when an interface is
/// attached.
PYXO_EXPORT void handleAdditionOfUndefinedPromisedInterface(Dialect &dialect, TypeID classID,
                                                            TypeID interfaceID);

}  // namespace dialect_extension_detail

}  // namespace pyxo
