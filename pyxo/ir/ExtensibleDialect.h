#pragma once

#include <memory>
#include <string>
#include <vector>

#include "pyxo/ir/Dialect.h"
#include "pyxo/ir/Traits.h"

// Operations, attributes and types that have no C++ class: a program defines them while it runs, by a name
// and a few functions. All else treats them like any others.

namespace pyxo {

class AsmParser;
class AsmPrinter;
class ExtensibleDialect;
class OptionalParseResult;

/// A class of attributes or types defined at run time. Its values hold a list of attributes, and nothing
/// else.
template <class Handle>
class PYXO_EXPORT DynamicDefinition {
public:
  using VerifyFn = dosk::unique_function<dosk::LogicalResult(EmitErrorFn, dosk::ArrayRef<Attribute>)>;
  /// Reads what follows the name and appends the parameters.
  using ParseFn = dosk::unique_function<dosk::ParseResult(AsmParser &, dosk::SmallVectorImpl<Attribute> &)>;
  using PrintFn = dosk::unique_function<void(AsmPrinter &, dosk::ArrayRef<Attribute>)>;

  /// `name` is without the prefix of the dialect. Without functions of its own the class prints its
  /// parameters, if it has any, in angle brackets.
  static std::unique_ptr<DynamicDefinition> get(dosk::StringRef name, ExtensibleDialect *dialect,
                                                VerifyFn verify);
  static std::unique_ptr<DynamicDefinition> get(dosk::StringRef name, ExtensibleDialect *dialect,
                                                VerifyFn verify, ParseFn parse, PrintFn print);

  ExtensibleDialect *getDialect() const { return dialect; }
  /// With the prefix.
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
class PYXO_EXPORT DynamicValue : public Handle {
public:
  using Handle::Handle;
  using Definition = DynamicDefinition<Handle>;

  static DynamicValue get(const Definition *definition, dosk::ArrayRef<Attribute> parameters = {});
  /// Null when the definition refuses the parameters.
  static DynamicValue getChecked(EmitErrorFn emitError, const Definition *definition,
                                 dosk::ArrayRef<Attribute> parameters = {});
  static bool classof(Handle value) {
    return value.getAbstractClass().hasTrait(TypeID::get<DynamicValue<Handle>>());
  }
  static DynamicValue castFrom(Handle value) { return DynamicValue(value.getImpl()); }

  const Definition *getDefinition() const;
  dosk::ArrayRef<Attribute> getParams() const;
};

using DynamicAttr = DynamicValue<Attribute>;
using DynamicType = DynamicValue<Type>;

/// What an operation defined at run time can promise, each the same as the trait of classes that it is named
/// after.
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

/// An operation defined at run time. It has no properties: all its attributes are discardable.
class PYXO_EXPORT DynamicOpDefinition {
public:
  using VerifyFn = dosk::unique_function<dosk::LogicalResult(Operation *)>;
  using ParseFn = dosk::unique_function<dosk::ParseResult(OpAsmParser &, OperationState &)>;
  /// Writes the name as well, unlike the printers of classes.
  using PrintFn = dosk::unique_function<void(Operation *, OpAsmPrinter &, dosk::StringRef defaultDialect)>;

  /// `name` is without the prefix of the dialect. Without functions of its own the operation has the generic
  /// form.
  static std::unique_ptr<DynamicOpDefinition> get(dosk::StringRef name, ExtensibleDialect *dialect,
                                                  VerifyFn verify, VerifyFn verifyRegions);
  static std::unique_ptr<DynamicOpDefinition> get(dosk::StringRef name, ExtensibleDialect *dialect,
                                                  VerifyFn verify, VerifyFn verifyRegions, ParseFn parse,
                                                  PrintFn print);

  /// Must come before the registration.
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

/// A dialect that can be given operations, attributes and types while the program runs. Of attributes or
/// types with one name the first stays; two operations with one name are a fatal error.
class PYXO_EXPORT ExtensibleDialect : public Dialect {
public:
  ~ExtensibleDialect() override;

  void registerDynamicAttr(std::unique_ptr<DynamicAttrDefinition> definition);
  void registerDynamicType(std::unique_ptr<DynamicTypeDefinition> definition);
  void registerDynamicOp(std::unique_ptr<DynamicOpDefinition> definition);

  /// Reads what follows the name of an attribute that was defined at run time; absent when none has the name.
  OptionalParseResult parseOptionalDynamicAttr(dosk::StringRef name, AsmParser &parser,
                                               Attribute &result) const;
  OptionalParseResult parseOptionalDynamicType(dosk::StringRef name, AsmParser &parser, Type &result) const;
  /// Writes the name and what follows it when the attribute was defined at run time, and says whether it was.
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
