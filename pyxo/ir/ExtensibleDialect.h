#pragma once

#include <memory>
#include <string>
#include <vector>

#include "pyxo/ir/Dialect.h"
#include "pyxo/ir/Traits.h"

// Operations, attributes and types without a C++ class. A program defines them at run time by a name and a
// few functions. All other code can use them like any other operations, attributes and types.

namespace pyxo {

class AsmParser;
class AsmPrinter;
class ExtensibleDialect;
class OptionalParseResult;

/// A class of attributes or types that is defined at run time. Its parameters are a list of attributes.
template <class Handle>
class PYXO_EXPORT DynamicDefinition {
public:
  using VerifyFn = dosk::unique_function<dosk::LogicalResult(EmitErrorFn, dosk::ArrayRef<Attribute>)>;
  /// Reads the text after the name and appends the parameters.
  using ParseFn = dosk::unique_function<dosk::ParseResult(AsmParser &, dosk::SmallVectorImpl<Attribute> &)>;
  using PrintFn = dosk::unique_function<void(AsmPrinter &, dosk::ArrayRef<Attribute>)>;

  /// `name` has no dialect prefix. Without `parse` and `print`, the parameters are written in angle brackets,
  /// if there are any.
  static std::unique_ptr<DynamicDefinition> get(dosk::StringRef name, ExtensibleDialect *dialect,
                                                VerifyFn verify);
  static std::unique_ptr<DynamicDefinition> get(dosk::StringRef name, ExtensibleDialect *dialect,
                                                VerifyFn verify, ParseFn parse, PrintFn print);

  ExtensibleDialect *getDialect() const { return dialect; }
  /// The name with the dialect prefix.
  dosk::StringRef getFullName() const { return fullName; }
  dosk::StringRef getName() const;
  TypeID getTypeID() const { return TypeID::getFromOpaquePointer(this); }

  dosk::LogicalResult verify(EmitErrorFn emitError, dosk::ArrayRef<Attribute> parameters) const {
    return verifyParameters(emitError, parameters);
  }
  dosk::ParseResult parse(AsmParser &parser, dosk::SmallVectorImpl<Attribute> &parameters) const {
    return parseParameters(parser, parameters);
  }
  void print(AsmPrinter &printer, dosk::ArrayRef<Attribute> parameters) const {
    printParameters(printer, parameters);
  }

private:
  DynamicDefinition(dosk::StringRef name, ExtensibleDialect *dialect, VerifyFn verify, ParseFn parse,
                    PrintFn print);

  ExtensibleDialect *dialect;
  std::string fullName;
  VerifyFn verifyParameters;
  ParseFn parseParameters;
  PrintFn printParameters;
};

using DynamicAttrDefinition = DynamicDefinition<Attribute>;
using DynamicTypeDefinition = DynamicDefinition<Type>;

/// An attribute or type whose class was defined at run time.
template <class Handle>
class PYXO_EXPORT DynamicAttrOrType : public Handle {
public:
  using Handle::Handle;
  using Definition = DynamicDefinition<Handle>;

  static DynamicAttrOrType get(const Definition *definition, dosk::ArrayRef<Attribute> parameters = {});
  /// Null if the definition's `verify` rejects the parameters.
  static DynamicAttrOrType getChecked(EmitErrorFn emitError, const Definition *definition,
                                      dosk::ArrayRef<Attribute> parameters = {});
  static bool classof(Handle value) {
    return value.getAbstractClass().hasTrait(TypeID::get<DynamicAttrOrType<Handle>>());
  }
  static DynamicAttrOrType castFrom(Handle value) { return DynamicAttrOrType(value.getImpl()); }

  const Definition *getDefinition() const;
  dosk::ArrayRef<Attribute> getParams() const;
};

using DynamicAttr = DynamicAttrOrType<Attribute>;
using DynamicType = DynamicAttrOrType<Type>;

/// Traits for operations that are defined at run time. Each has the same effect as the trait with the same
/// name in `OpTrait`.
namespace DynamicOpTraits {

struct IsTerminator {
  static TypeID getTypeID() { return TypeID::get<OpTrait::IsTerminator>(); }
  static dosk::LogicalResult verifyTrait(Operation *op) { return OpTrait::impl::verifyIsTerminator(op); }
};
struct NoTerminator {
  static TypeID getTypeID() { return TypeID::get<OpTrait::NoTerminator>(); }
  static dosk::LogicalResult verifyTrait(Operation *) { return dosk::success(); }
};

}  // namespace DynamicOpTraits

/// An operation that is defined at run time. It has no properties, so all its attributes are discardable.
class PYXO_EXPORT DynamicOpDefinition {
public:
  using VerifyFn = dosk::unique_function<dosk::LogicalResult(Operation *)>;
  using ParseFn = dosk::unique_function<dosk::ParseResult(OpAsmParser &, OperationState &)>;
  /// Must also print the name of the operation, unlike the `print` functions of operation classes.
  using PrintFn = dosk::unique_function<void(Operation *, OpAsmPrinter &, dosk::StringRef defaultDialect)>;

  /// `name` has no dialect prefix. Without `parse` and `print`, the operation is written in the generic form.
  static std::unique_ptr<DynamicOpDefinition> get(dosk::StringRef name, ExtensibleDialect *dialect,
                                                  VerifyFn verify, VerifyFn verifyRegions);
  static std::unique_ptr<DynamicOpDefinition> get(dosk::StringRef name, ExtensibleDialect *dialect,
                                                  VerifyFn verify, VerifyFn verifyRegions, ParseFn parse,
                                                  PrintFn print);

  /// Must be called before the operation is registered.
  template <class Trait>
  void addTrait() {
    traits.push_back({Trait::getTypeID(), &Trait::verifyTrait});
  }

private:
  friend class ExtensibleDialect;
  class Model;
  struct Trait {
    TypeID typeID;
    dosk::LogicalResult (*verify)(Operation *op);
  };

  DynamicOpDefinition(dosk::StringRef name, ExtensibleDialect *dialect, VerifyFn verify,
                      VerifyFn verifyRegions, ParseFn parse, PrintFn print);

  ExtensibleDialect *dialect;
  std::string fullName;
  VerifyFn verify;
  VerifyFn verifyRegions;
  ParseFn parse;
  PrintFn print;
  std::vector<Trait> traits;
};

/// A dialect to which a program can add operations, attributes and types at run time. If several attributes
/// or several types have the same name, the first is used. Two operations with the same name are a fatal
/// error.
class PYXO_EXPORT ExtensibleDialect : public Dialect {
public:
  ~ExtensibleDialect() override;

  void registerDynamicAttr(std::unique_ptr<DynamicAttrDefinition> definition);
  void registerDynamicType(std::unique_ptr<DynamicTypeDefinition> definition);
  void registerDynamicOp(std::unique_ptr<DynamicOpDefinition> definition);

  // Read and print the attributes and types that were defined at run time. A dialect that also has C++
  // classes overrides these functions, and calls `parseOptionalDynamicAttr`, `printIfDynamicAttr` and so on
  // in them.

  Attribute parseAttribute(DialectAsmParser &parser, Type type) const override;
  void printAttribute(Attribute attribute, DialectAsmPrinter &printer) const override;
  Type parseType(DialectAsmParser &parser) const override;
  void printType(Type type, DialectAsmPrinter &printer) const override;

  /// Reads the text after the name of an attribute that was defined at run time. The result is absent if no
  /// such attribute has this name.
  OptionalParseResult parseOptionalDynamicAttr(dosk::StringRef name, AsmParser &parser,
                                               Attribute &result) const;
  OptionalParseResult parseOptionalDynamicType(dosk::StringRef name, AsmParser &parser, Type &result) const;
  /// If the attribute was defined at run time, prints its name and its text, and returns true.
  static bool printIfDynamicAttr(Attribute attribute, AsmPrinter &printer);
  static bool printIfDynamicType(Type type, AsmPrinter &printer);

protected:
  ExtensibleDialect(dosk::StringRef name, PYXOContext *context, TypeID dialectID);

private:
  std::vector<std::unique_ptr<DynamicAttrDefinition>> attributes;
  std::vector<std::unique_ptr<DynamicTypeDefinition>> types;
  std::vector<std::unique_ptr<DynamicOpDefinition>> operations;
};

}  // namespace pyxo
