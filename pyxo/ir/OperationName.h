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
namespace detail {
class OperationNameRegistry;
}

/// The name of an operation, interned in its context. The operation may be unregistered. For a registered
/// operation, the name gives access to the model of its class.
class PYXO_EXPORT OperationName {
public:
  using FoldResults = dosk::SmallVectorImpl<OpFoldResult>;
  using ParseAssemblyFn = dosk::function_ref<dosk::ParseResult(OpAsmParser &, OperationState &)>;

  /// Facts about the operation class that passes need for nearly every operation. Computed once, at
  /// registration.
  struct Facts {
    bool isTerminator : 1 = false;
    bool hasNoTerminator : 1 = false;
    bool isConstantLike : 1 = false;
    bool isIsolatedFromAbove : 1 = false;
    bool isSymbolTable : 1 = false;
    /// Whether the class restricts the number of blocks in its regions.
    bool limitsBlocks : 1 = false;
    uint32_t propertyBytes = 0;
  };

  /// The model of an operation class. The framework calls the class only through this model.
  /// Several threads may call its hooks at the same time.
  ///
  /// This base class is the model of unregistered operations. The models of classes override what differs.
  class PYXO_EXPORT Impl {
  public:
    Impl(StringAttr name, Dialect *dialect, TypeID typeID, detail::InterfaceMap interfaces);
    virtual ~Impl();

    virtual dosk::LogicalResult foldHook(Operation *op, dosk::ArrayRef<Attribute> constants,
                                         FoldResults &results);
    virtual void getCanonicalizationPatterns(RewritePatternSet &patterns, PYXOContext *context);
    virtual bool hasTrait(TypeID trait);
    virtual ParseAssemblyFn getParseAssemblyFn();
    virtual void populateDefaultAttrs(const OperationName &name, NamedAttrList &attributes);
    virtual void printAssembly(Operation *op, OpAsmPrinter &printer, dosk::StringRef defaultDialect);
    virtual dosk::LogicalResult verifyInvariants(Operation *op);
    virtual dosk::LogicalResult verifyRegionInvariants(Operation *op);
    /// Returns `std::nullopt` if the attribute is not inherent, and a null attribute if it is inherent but
    /// not set.
    virtual std::optional<Attribute> getInherentAttr(Operation *op, dosk::StringRef name);
    /// Sets an inherent attribute. Returns false if the attribute is not inherent.
    virtual bool setInherentAttr(Operation *op, StringAttr name, Attribute value);
    virtual void populateInherentAttrs(Operation *op, NamedAttrList &attributes);
    virtual dosk::LogicalResult verifyInherentAttrs(OperationName name, NamedAttrList &attributes,
                                                    EmitErrorFn emitError);
    virtual int getOpPropertyByteSize();
    virtual void initProperties(OperationName name, PropertyRef storage, PropertyRef initial);
    virtual void deleteProperties(PropertyRef storage);
    virtual void populateDefaultProperties(OperationName name, PropertyRef storage);
    virtual dosk::LogicalResult setPropertiesFromAttr(OperationName name, PropertyRef storage,
                                                      Attribute value, EmitErrorFn emitError);
    virtual Attribute getPropertiesAsAttr(Operation *op);
    virtual void copyProperties(PropertyRef destination, PropertyRef source);
    virtual bool compareProperties(PropertyRef left, PropertyRef right);
    virtual dosk::hash_code hashProperties(PropertyRef storage);

    StringAttr getName() const { return name; }
    /// The dialect that registered the name. For an unregistered name, the dialect to which its prefix
    /// belongs, or null if this dialect is not loaded.
    Dialect *getDialect() const { return dialect; }
    TypeID getTypeID() const { return typeID; }
    TypeID getPropertiesTypeID() const { return propertiesTypeID; }
    const detail::InterfaceMap &getInterfaceMap() const { return interfaces; }
    detail::InterfaceMap &getInterfaceMap() { return interfaces; }
    dosk::ArrayRef<StringAttr> getAttributeNames() const { return attributeNames; }
    const Facts &getFacts() const { return facts; }
    bool isRegistered() const { return typeID != TypeID(); }
    void setDialect(Dialect *newDialect) { dialect = newDialect; }

  protected:
    TypeID propertiesTypeID;
    /// Whether the class limits the number of blocks by other means than the trait `SingleBlock`.
    bool limitsBlocks = false;

  private:
    friend class RegisteredOperationName;

    StringAttr name;
    Dialect *dialect;
    TypeID typeID;
    detail::InterfaceMap interfaces;
    std::vector<StringAttr> attributeNames;
    Facts facts;
  };

  /// A null name.
  OperationName() = default;
  OperationName(dosk::StringRef name, PYXOContext *context);
  explicit operator bool() const { return entry != nullptr; }
  const void *getAsOpaquePointer() const { return entry; }

  friend bool operator==(OperationName, OperationName) = default;

  bool isRegistered() const { return getImpl()->isRegistered(); }
  dosk::StringRef getStringRef() const { return getIdentifier().getValue(); }
  StringAttr getIdentifier() const { return getImpl()->getName(); }
  dosk::StringRef getDialectNamespace() const;
  /// The name without the dialect prefix.
  dosk::StringRef stripDialect() const;
  Dialect *getDialect() const { return getImpl()->getDialect(); }
  PYXOContext *getContext() const { return getIdentifier().getContext(); }
  TypeID getTypeID() const { return getImpl()->getTypeID(); }

  template <template <class> class Trait>
  [[gnu::always_inline]] bool hasTrait() const {
    return hasTrait(TypeID::get<Trait>());
  }
  bool hasTrait(TypeID trait) const { return getImpl()->hasTrait(trait); }
  const Facts &getFacts() const { return getImpl()->getFacts(); }
  /// The method table of an interface, or null. Always null for an unregistered name.
  void *getInterface(TypeID interfaceID) const { return getImpl()->getInterfaceMap().lookup(interfaceID); }
  template <class Interface>
  bool hasInterface() const {
    return getInterface(Interface::getInterfaceID()) != nullptr;
  }

  /// The attribute names that were given at registration. They might not include all inherent attributes.
  dosk::ArrayRef<StringAttr> getAttributeNames() const { return getImpl()->getAttributeNames(); }
  TypeID getPropertiesTypeID() const { return getImpl()->getPropertiesTypeID(); }
  bool hasProperties() const { return getImpl()->getFacts().propertyBytes != 0; }

  Impl *getImpl() const { return entry->model.get(); }

private:
  friend class detail::OperationNameRegistry;

  /// All equal names share an entry. If a class is registered for a name that was used before, the entry gets
  /// the model of the class, so that existing operations belong to the class, too.
  struct Entry {
    std::unique_ptr<Impl> model;
  };
  explicit OperationName(Entry *entry) : entry(entry) {}

  Entry *entry = nullptr;
};

PYXO_EXPORT dosk::raw_ostream &operator<<(dosk::raw_ostream &stream, OperationName name);

/// The name of an operation whose class is registered in the context.
class PYXO_EXPORT RegisteredOperationName : public OperationName {
public:
  /// The model of an operation class `X`. Defined in OpHandle.h.
  template <class X>
  class Model;

  /// The name of the registered class with this TypeID, if there is one.
  static std::optional<RegisteredOperationName> lookup(TypeID typeID, PYXOContext *context);

  /// Registers a model. Changes nothing if the class is already registered. A fatal error if another class
  /// has the name, or if the name doesn't begin with the namespace of the dialect.
  static void insert(std::unique_ptr<OperationName::Impl> model,
                     dosk::ArrayRef<dosk::StringRef> attributeNames);
  template <class X>
  static void insert(Dialect &dialect);

private:
  explicit RegisteredOperationName(OperationName name) : OperationName(name) {}
};

}  // namespace pyxo
