#pragma once

#include <memory>
#include <optional>
#include <utility>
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

/// Something a dialect offers as a whole, such as aliases or inlining rules. Found by interface identity.
class PYXO_EXPORT DialectInterface {
public:
  virtual ~DialectInterface();

  Dialect *getDialect() const { return dialect; }
  PYXOContext *getContext() const;
  TypeID getID() const { return interfaceID; }

  /// The base of an interface class `Concrete`, which dialects derive from.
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

/// A namespace of operations, attributes and types, with the hooks through which the framework asks it about
/// them.
class PYXO_EXPORT Dialect {
public:
  /// The custom form of an operation, read after its name.
  using ParseOpHook = dosk::function_ref<dosk::ParseResult(OpAsmParser &, OperationState &)>;
  using PrintOpHook = dosk::unique_function<void(Operation *, OpAsmPrinter &)>;

  virtual ~Dialect();

  /// Adds the patterns that canonicalize operations of any class of the dialect.
  virtual void getCanonicalizationPatterns(RewritePatternSet &patterns) const;
  /// Makes an operation that gives the constant `value`; null when the dialect can't.
  virtual Operation *materializeConstant(OpBuilder &builder, Attribute value, Type type, Location location);

  /// Reads what follows "#name."; `type` is the type that is written after the attribute or expected of it.
  virtual Attribute parseAttribute(DialectAsmParser &parser, Type type) const;
  virtual void printAttribute(Attribute attribute, DialectAsmPrinter &printer) const;
  /// Reads what follows "!name.".
  virtual Type parseType(DialectAsmParser &parser) const;
  virtual void printType(Type type, DialectAsmPrinter &printer) const;

  /// For an unregistered operation, or a registered one without a form of its own; none means that its custom
  /// form is refused.
  virtual std::optional<ParseOpHook> getParseOperationHook(dosk::StringRef name) const;
  /// The same for printing, after the name was printed; an empty one means the generic form.
  virtual PrintOpHook getOperationPrinter(Operation *op) const;

  virtual dosk::LogicalResult verifyRegionArgAttribute(Operation *op, unsigned regionIndex,
                                                       unsigned argumentIndex, NamedAttribute attribute);
  virtual dosk::LogicalResult verifyRegionResultAttribute(Operation *op, unsigned regionIndex,
                                                          unsigned resultIndex, NamedAttribute attribute);
  /// Judges a discardable attribute whose name begins with the dialect's prefix. Depends on nothing in the
  /// operation but its name: of several that share their attributes, only the first is asked about.
  virtual dosk::LogicalResult verifyOperationAttribute(Operation *op, NamedAttribute attribute);

  /// The method table of an interface for an unregistered operation, or null.
  virtual void *getRegisteredInterfaceForOp(TypeID interfaceID, OperationName name);

  dosk::StringRef getNamespace() const { return name; }
  PYXOContext *getContext() const { return context; }
  TypeID getTypeID() const { return dialectID; }

  /// The name of an operation, attribute or type class that doesn't begin with the namespace is a fatal
  /// error.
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
  /// Defined in OpDefinition.h.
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

/// Records that somebody will attach an interface to a class of the dialect.
PYXO_EXPORT void addPromisedInterface(Dialect &dialect, TypeID classID, TypeID interfaceID);
PYXO_EXPORT bool hasPromisedInterface(Dialect &dialect, TypeID classID, TypeID interfaceID);
/// An interface is being attached: whatever was promised of it is kept now.
PYXO_EXPORT void handleAdditionOfUndefinedPromisedInterface(Dialect &dialect, TypeID classID,
                                                            TypeID interfaceID);

}  // namespace dialect_extension_detail

}  // namespace pyxo
