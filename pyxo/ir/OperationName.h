#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "dosk/ArrayRef.h"
#include "dosk/Hashing.h"
#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/ir/Dialect.h"
#include "pyxo/ir/InterfaceMap.h"
#include "pyxo/ir/PropertyRef.h"
#include "pyxo/ir/Value.h"

namespace pyxo {

class NamedAttrList;

/// The name of an operation, registered or not, interned in its context. Through a registered name the
/// framework reaches everything it knows of the operation's class.
class PYXO_EXPORT OperationName {
public:
  using FoldResults = dosk::SmallVectorImpl<OpFoldResult>;
  using ParseAssemblyFn = dosk::function_ref<dosk::ParseResult(OpAsmParser &, OperationState &)>;

  /// Facts that drivers ask of every operation they meet, worked out once at registration.
  struct Facts {
    bool isTerminator : 1 = false;
    bool hasNoTerminator : 1 = false;
    bool isConstantLike : 1 = false;
    bool isCommutative : 1 = false;
    bool isIsolatedFromAbove : 1 = false;
    bool isSymbolTable : 1 = false;
    /// Whether the number of blocks in its regions is not free.
    bool limitsBlocks : 1 = false;
    uint32_t propertyBytes = 0;
  };

  /// The registration model of an operation class: the only way in which the framework calls it. Immutable
  /// after registration; hooks may run on several threads. An operation's name refers to the same model all
  /// the time, also if it is registered only after it was first met.
  class PYXO_EXPORT Impl {
  public:
    Impl(dosk::StringRef name, Dialect *dialect, TypeID typeID, detail::InterfaceMap interfaces);
    virtual ~Impl();

    virtual dosk::LogicalResult foldHook(Operation *op, dosk::ArrayRef<Attribute> constants,
                                         FoldResults &results) = 0;
    virtual void getCanonicalizationPatterns(RewritePatternSet &patterns, PYXOContext *context) = 0;
    virtual bool hasTrait(TypeID trait) = 0;
    virtual ParseAssemblyFn getParseAssemblyFn() = 0;
    virtual void populateDefaultAttrs(const OperationName &name, NamedAttrList &attributes) = 0;
    virtual void printAssembly(Operation *op, OpAsmPrinter &printer, dosk::StringRef defaultDialect) = 0;
    virtual dosk::LogicalResult verifyInvariants(Operation *op) = 0;
    virtual dosk::LogicalResult verifyRegionInvariants(Operation *op) = 0;
    /// No answer means that the attribute is not inherent; an answer may be null.
    virtual std::optional<Attribute> getInherentAttr(Operation *op, dosk::StringRef name) = 0;
    /// Whether the attribute is inherent.
    virtual bool setInherentAttr(Operation *op, StringAttr name, Attribute value) = 0;
    virtual void populateInherentAttrs(Operation *op, NamedAttrList &attributes) = 0;
    virtual dosk::LogicalResult verifyInherentAttrs(OperationName name, NamedAttrList &attributes,
                                                    EmitErrorFn emitError) = 0;
    virtual int getOpPropertyByteSize() = 0;
    virtual void initProperties(OperationName name, PropertyRef storage, PropertyRef initial) = 0;
    virtual void deleteProperties(PropertyRef storage) = 0;
    virtual void populateDefaultProperties(OperationName name, PropertyRef storage) = 0;
    virtual dosk::LogicalResult setPropertiesFromAttr(OperationName name, PropertyRef storage,
                                                      Attribute value, EmitErrorFn emitError) = 0;
    virtual Attribute getPropertiesAsAttr(Operation *op) = 0;
    virtual void copyProperties(PropertyRef destination, PropertyRef source) = 0;
    virtual bool compareProperties(PropertyRef left, PropertyRef right) = 0;
    virtual dosk::hash_code hashProperties(PropertyRef storage) = 0;

    StringAttr getName() const { return name; }
    dosk::StringRef getNameText() const { return nameText; }
    /// The registering dialect, or for an unregistered name the one its prefix refers to, when that is
    /// loaded.
    Dialect *getDialect() const { return dialect; }
    TypeID getTypeID() const { return typeID; }
    TypeID getPropertiesTypeID() const { return propertiesTypeID; }
    const detail::InterfaceMap &getInterfaceMap() const { return interfaces; }
    detail::InterfaceMap &getInterfaceMap() { return interfaces; }
    dosk::ArrayRef<StringAttr> getAttributeNames() const { return attributeNames; }
    const Facts &getFacts() const { return facts; }
    bool isRegistered() const { return registered; }
    void setName(StringAttr identifier) { name = identifier; }
    void setDialect(Dialect *newDialect) { dialect = newDialect; }

  protected:
    TypeID propertiesTypeID;
    /// For classes that demand a number of blocks by other means than a trait.
    bool limitsBlocks = false;

    /// Takes over what `model` says of its class. The hooks are for the caller to forward.
    void become(Impl &model);

  private:
    friend class OperationName;
    friend class RegisteredOperationName;

    std::string nameText;
    StringAttr name;
    Dialect *dialect;
    TypeID typeID;
    detail::InterfaceMap interfaces;
    std::vector<StringAttr> attributeNames;
    Facts facts;
    bool registered = false;
  };

  OperationName(dosk::StringRef name, PYXOContext *context);
  OperationName(Impl *impl) : impl(impl) {}

  friend bool operator==(OperationName, OperationName) = default;
  friend dosk::hash_code hash_value(OperationName name) {
    return dosk::hash_value(static_cast<const void *>(name.impl));
  }

  bool isRegistered() const { return impl->isRegistered(); }
  dosk::StringRef getStringRef() const { return impl->getNameText(); }
  StringAttr getIdentifier() const { return impl->getName(); }
  dosk::StringRef getDialectNamespace() const;
  /// The name without its dialect's prefix.
  dosk::StringRef stripDialect() const;
  Dialect *getDialect() const { return impl->getDialect(); }
  PYXOContext *getContext() const { return getIdentifier().getContext(); }
  TypeID getTypeID() const { return impl->getTypeID(); }

  template <template <class> class Trait>
  [[gnu::always_inline]] bool hasTrait() const {
    return hasTrait(TypeID::get<Trait>());
  }
  bool hasTrait(TypeID trait) const { return impl->hasTrait(trait); }
  const Facts &getFacts() const { return impl->getFacts(); }
  /// The method table of an interface; unregistered names have none.
  void *getInterface(TypeID interfaceID) const { return impl->getInterfaceMap().lookup(interfaceID); }
  template <class Interface>
  bool hasInterface() const {
    return getInterface(Interface::getInterfaceID()) != nullptr;
  }

  /// The interned names that the class was registered with. Not a list of its inherent attributes.
  dosk::ArrayRef<StringAttr> getAttributeNames() const { return impl->getAttributeNames(); }
  TypeID getPropertiesTypeID() const { return impl->getPropertiesTypeID(); }
  bool hasProperties() const { return impl->getFacts().propertyBytes != 0; }

  Impl *getImpl() const { return impl; }

private:
  Impl *impl;
};

PYXO_EXPORT dosk::raw_ostream &operator<<(dosk::raw_ostream &stream, OperationName name);

/// Run-time answers for classes without properties; models of classes with properties derive from the same
/// base and forward to the class instead.
class PYXO_EXPORT PropertylessOperationModel : public OperationName::Impl {
public:
  using Impl::Impl;

  void populateDefaultAttrs(const OperationName &name, NamedAttrList &attributes) final;
  std::optional<Attribute> getInherentAttr(Operation *op, dosk::StringRef name) override;
  bool setInherentAttr(Operation *op, StringAttr name, Attribute value) override;
  void populateInherentAttrs(Operation *op, NamedAttrList &attributes) override;
  dosk::LogicalResult verifyInherentAttrs(OperationName name, NamedAttrList &attributes,
                                          EmitErrorFn emitError) override;
  int getOpPropertyByteSize() override;
  void initProperties(OperationName name, PropertyRef storage, PropertyRef initial) override;
  void deleteProperties(PropertyRef storage) override;
  void populateDefaultProperties(OperationName name, PropertyRef storage) override;
  dosk::LogicalResult setPropertiesFromAttr(OperationName name, PropertyRef storage, Attribute value,
                                            EmitErrorFn emitError) override;
  Attribute getPropertiesAsAttr(Operation *op) override;
  void copyProperties(PropertyRef destination, PropertyRef source) override;
  bool compareProperties(PropertyRef left, PropertyRef right) override;
  dosk::hash_code hashProperties(PropertyRef storage) override;
};

/// The name of an operation whose class is registered in the context.
class PYXO_EXPORT RegisteredOperationName : public OperationName {
public:
  /// The model of an operation class `X`; defined in OpDefinition.h.
  template <class X>
  class Model;

  /// The registered name, or nothing.
  static std::optional<RegisteredOperationName> lookup(TypeID typeID, PYXOContext *context);

  /// Registers a model. A name that another class has, or that doesn't begin with the namespace of the
  /// dialect, is a fatal error.
  static void insert(std::unique_ptr<OperationName::Impl> model,
                     dosk::ArrayRef<dosk::StringRef> attributeNames);
  template <class X>
  static void insert(Dialect &dialect);

private:
  explicit RegisteredOperationName(Impl *impl) : OperationName(impl) {}
};

}  // namespace pyxo
