#pragma once

#include <cstdint>

#include "generator/model/OperationDefinition.h"

namespace generator {

/// What a parameter is beyond its type.
struct ParameterOptions {
  /// The value of a parameter that text does not give; sees the `context`.
  std::string defaultValue = {};
  /// May be absent in text: a null handle or an empty array then, or an empty `std::optional`.
  bool isOptional = false;
  /// The type as messages quote it, where that is not the C++ type.
  std::string declaredType = {};
  /// A function that reads it, given the parser and the value to fill; and one that prints it, given the
  /// printer and the value.
  std::string parser = {};
  std::string printer = {};
  /// Stands between "[" and "]".
  bool isInSquares = false;
  /// What the getter gives, where that is not the C++ type.
  std::string getterType = {};
  /// What has to hold for `value`, and its description.
  std::string condition = {};
  std::string summary = {};
  std::string header = {};
};

/// What is particular to one class of attributes or types.
class AttrOrTypeDefinition {
public:
  enum class Kind { Attribute, Type };

  AttrOrTypeDefinition(Kind kind, std::string className, std::string mnemonic, DefinitionLocation location);

  /// `cppType` is what `get` takes and the getter gives: `dosk::ArrayRef<T>` for a list, `dosk::StringRef`
  /// for a text.
  AttrOrTypeDefinition &parameter(std::string name, std::string cppType, ParameterOptions options = {},
                                  DefinitionLocation location = {});
  /// The type of an attribute, its parameter "type", which follows it in text. Without one there, `value`
  /// makes it, an expression over `builder` and the parameters that were read.
  AttrOrTypeDefinition &selfType(std::string value = "builder.getNoneType()",
                                 DefinitionLocation location = {});
  /// The same for a type of a class of its own, which the text must give.
  AttrOrTypeDefinition &requiredSelfType(std::string cppType, DefinitionLocation location = {});

  /// The text after the mnemonic; see README.md for the elements.
  AttrOrTypeDefinition &form(std::string elements, DefinitionLocation location = {});
  /// `parse` and `print` are written by hand.
  AttrOrTypeDefinition &ownText();
  /// One blank stands between the mnemonic and the text, always or where the condition on `value` holds.
  AttrOrTypeDefinition &blankAfterMnemonic(std::string condition = "true");
  /// The name that messages call it by; without this the class's, less "Attr" or "Type".
  AttrOrTypeDefinition &named(std::string name);

  /// `verify` is written by hand.
  AttrOrTypeDefinition &verifier();
  /// A condition over the parameters, which `test` sees by name.
  AttrOrTypeDefinition &predicate(std::string summary, std::string test);
  /// Offers `getChecked` though there is nothing to check.
  AttrOrTypeDefinition &checked();

  template <class... Traits>
  AttrOrTypeDefinition &traits(const Traits &...newTraits) {
    (traitNames.push_back(newTraits), ...);
    return *this;
  }
  AttrOrTypeDefinition &implements(std::string interface, std::vector<Method> methods = {},
                                   DefinitionLocation location = {});
  /// A class between this one and `pyxo::Attribute` or `pyxo::Type`.
  AttrOrTypeDefinition &base(std::string cppClass, std::string header = {});
  /// Storage that is written by hand.
  AttrOrTypeDefinition &ownStorage(std::string cppClass);
  /// Replaces `get`: its result, its parameters after the context, and its body.
  AttrOrTypeDefinition &onlyBuilder(std::string result, std::string parameters, std::string body);
  AttrOrTypeDefinition &members(std::string declarations);
  AttrOrTypeDefinition &include(std::string header);

  struct Parameter {
    std::string name, cppType;
    ParameterOptions options;
    DefinitionLocation location;

    std::string declaredType() const { return options.declaredType.empty() ? cppType : options.declaredType; }
    bool isOptional() const { return options.isOptional || cppType.starts_with("std::optional<"); }
  };
  struct OwnBuilder {
    std::string result, parameters, body;
  };

  Kind kind;
  std::string className, mnemonic, messageName;
  DefinitionLocation location;
  std::vector<Parameter> parameters;
  /// The number of the parameter that is the attribute's type; -1 without one.
  int selfTypeNumber = -1;
  std::string selfTypeValue;
  std::string formText, blankCondition;
  DefinitionLocation formLocation;
  bool hasForm = false, hasOwnText = false, hasVerifier = false, isAlwaysChecked = false;
  std::vector<Predicate> predicates;
  std::vector<std::string> traitNames;
  std::vector<OperationDefinition::InterfaceUse> interfaces;
  std::string baseClass, storageClass;
  std::vector<OwnBuilder> builders;
  std::vector<std::string> memberDeclarations, headers;

  bool isAttribute() const { return kind == Kind::Attribute; }
  /// Whether there is a text after the mnemonic.
  bool hasText() const { return hasForm || hasOwnText; }
  /// Whether its own type follows from its value where the text gives none.
  bool hasImpliedType() const { return !selfTypeValue.empty() && selfTypeValue != "builder.getNoneType()"; }
  bool isChecked() const;
  /// Whether there are checks beside the ones written by hand.
  bool hasGeneratedChecks() const;
};

/// A set of named numbers, or of named bits.
class EnumerationDefinition {
public:
  EnumerationDefinition(std::string qualifiedName, std::string summary, unsigned width,
                        DefinitionLocation location);

  /// The keyword is the name in small letters if none is given.
  EnumerationDefinition &value(std::string name, uint64_t number, std::string keyword = {});
  /// Values are sets of cases, separated by "," or "|" in text.
  EnumerationDefinition &bits(char separator);
  /// The name as messages quote it.
  EnumerationDefinition &named(std::string name);
  /// A view of integer attributes that hold a case, under the enumeration's name with "Attr" at the end.
  EnumerationDefinition &integerAttribute();

  struct Case {
    std::string name, keyword;
    uint64_t number;
  };

  std::string nameSpace, name, messageName, summary;
  unsigned width;
  DefinitionLocation location;
  std::vector<Case> cases;
  char separator = 0;
  bool hasIntegerAttribute = false;

  std::string qualifiedName() const { return (nameSpace.empty() ? "" : nameSpace + "::") + name; }
};

}  // namespace generator
