#pragma once

#include <cstdint>

#include "generator/model/OperationDefinition.h"

namespace generator {

struct ParameterOptions {
  /// The value of the parameter if the text leaves it out: a C++ expression, which can use `context`.
  std::string defaultValue = {};
  /// Whether the text can leave out the parameter. A missing parameter is a null handle, an empty array or an
  /// empty `std::optional`.
  bool isOptional = false;
  /// The type that messages show. Default: the C++ type.
  std::string declaredType = {};
  /// The names of functions that parse and print the parameter. `parser` is called with the parser and the
  /// variable to fill, `printer` with the printer and the parameter.
  std::string parser = {};
  std::string printer = {};
  /// Whether the parameter's text is enclosed in "[" and "]".
  bool isInSquares = false;
  /// The return type of the getter. Default: the C++ type.
  std::string getterType = {};
  /// A C++ condition, in which `value` is the parameter. `summary` describes the condition in messages.
  std::string condition = {};
  std::string summary = {};
  /// The header of the C++ type, if the type is written by hand.
  std::string header = {};
};

class AttrOrTypeDefinition {
public:
  enum class Kind { Attribute, Type };

  AttrOrTypeDefinition(Kind kind, std::string className, std::string mnemonic, DefinitionLocation location);

  /// Adds a parameter. `get` takes a `cppType`, and the getter returns a `cppType`. Use `dosk::ArrayRef<T>`
  /// for a list, and `dosk::StringRef` for a string.
  AttrOrTypeDefinition &parameter(std::string name, std::string cppType, ParameterOptions options = {},
                                  DefinitionLocation location = {});
  /// Gives the attribute a type, as its parameter "type". In text, the type follows the attribute, as in `:
  /// i32`. If the text has no type, the C++ expression `value` computes it from `builder` and the parsed
  /// parameters, as in "x.value.getType()" for the parameter `x`.
  AttrOrTypeDefinition &selfType(std::string value = "builder.getNoneType()",
                                 DefinitionLocation location = {});
  /// Like `selfType`, but the type must be of the class `cppType`, and the text must contain it.
  AttrOrTypeDefinition &requiredSelfType(std::string cppType, DefinitionLocation location = {});

  /// The text after the mnemonic. generator/README.md lists the elements.
  AttrOrTypeDefinition &form(std::string elements, DefinitionLocation location = {});
  /// `parse` and `print` are written by hand instead of generated.
  AttrOrTypeDefinition &ownText();
  /// Prints one blank between the mnemonic and the text if `condition` holds. In this C++ condition, `value`
  /// is the attribute or type.
  AttrOrTypeDefinition &blankAfterMnemonic(std::string condition = "true");
  /// The name in messages. Default: the class name without "Attr" or "Type".
  AttrOrTypeDefinition &named(std::string name);

  /// The class has a `verify` that is written by hand.
  AttrOrTypeDefinition &verifier();
  /// Adds a C++ condition, which can use all parameters by name. `summary` describes the condition in
  /// messages.
  AttrOrTypeDefinition &predicate(std::string summary, std::string test, DefinitionLocation location = {});
  /// Generates `getChecked` even if the definition has no conditions.
  AttrOrTypeDefinition &checked();

  template <class... Traits>
  AttrOrTypeDefinition &traits(const Traits &...newTraits) {
    (traitNames.push_back(newTraits), ...);
    return *this;
  }
  AttrOrTypeDefinition &implements(std::string interface, std::vector<Method> methods = {},
                                   DefinitionLocation location = {});
  /// The base class, if it is not `pyxo::Attribute` or `pyxo::Type` itself, but derived from it.
  AttrOrTypeDefinition &base(std::string cppClass, std::string header = {});
  /// Uses the storage class `cppClass`, which is written by hand.
  AttrOrTypeDefinition &ownStorage(std::string cppClass);
  /// Replaces the generated `get` by a function with this return type, these parameters after the context,
  /// and this body.
  AttrOrTypeDefinition &onlyBuilder(std::string result, std::string parameters, std::string body,
                                    DefinitionLocation location = {});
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
    DefinitionLocation location;
  };

  Kind kind;
  std::string className, mnemonic, messageName;
  DefinitionLocation location;
  std::vector<Parameter> parameters;
  /// Whether the parameter "type" is the attribute's type.
  bool hasSelfType = false;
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
  bool isSelfType(const Parameter &parameter) const { return hasSelfType && parameter.name == "type"; }
  /// Null if there is no parameter with this name.
  const Parameter *findParameter(const std::string &name) const;
  /// Whether there is a text after the mnemonic.
  bool hasText() const { return hasForm || hasOwnText; }
  /// Whether the attribute's type is computed from the parameters if the text has none.
  bool infersTypeFromContent() const {
    return !selfTypeValue.empty() && selfTypeValue != "builder.getNoneType()";
  }
  bool isChecked() const;
  /// Whether the definition has conditions or `checked()`. A `verify` that is written by hand doesn't count.
  bool hasGeneratedChecks() const;
};

/// The definition of an enumeration: named numbers, or named bits that can be combined.
class EnumerationDefinition {
public:
  EnumerationDefinition(std::string qualifiedName, std::string summary, unsigned width,
                        DefinitionLocation location);

  /// Adds a case. The default keyword is the name in lower case.
  EnumerationDefinition &value(std::string name, uint64_t number, std::string keyword = {},
                               DefinitionLocation location = {});
  /// Makes the cases bits that can be combined. In text, `separator` separates them: "," or "|".
  EnumerationDefinition &bits(char separator);
  /// The name in messages.
  EnumerationDefinition &named(std::string name);
  /// Also generates an attribute class with the name of the enumeration and "Attr". It is an integer
  /// attribute that holds a case.
  EnumerationDefinition &integerAttribute();

  struct Case {
    std::string name, keyword;
    uint64_t number;
    DefinitionLocation location;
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
