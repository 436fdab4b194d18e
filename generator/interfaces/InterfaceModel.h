#pragma once

#include <deque>
#include <string>
#include <vector>

#include "generator/model/DefinitionLocation.h"

// Definitions of interfaces, as in
//
//   interfaces.type("pyxo::ShapedType", "A type of elements laid out in dimensions.")
//       .method("bool", "hasRank")
//       .method("ShapedType", "cloneWith", {{"Type", "element"}})
//
// C++ expressions in a definition can use the parameters by their names, and `self`: the `Operation *`,
// `Attribute` or `Type` on which the method is called.

namespace generator {

enum class InterfaceKind { Operation, Attribute, Type };

struct Parameter {
  std::string type;
  std::string name;
};

struct InterfaceMethod {
  /// Where the implementation of the method comes from.
  enum class Body {
    /// Each class implements the method.
    Own,
    /// A class can implement the method; otherwise, `text` is used.
    Default,
    /// All classes use `text`.
    Fixed,
  };

  std::string result;
  std::string name;
  /// The name in the method table, which is different for each overload.
  std::string entry;
  std::vector<Parameter> parameters;
  bool isStatic = false;
  std::string comment;
  Body body = Body::Own;
  /// A C++ expression.
  std::string text;
};

class InterfaceDefinition {
public:
  InterfaceDefinition(InterfaceKind kind, std::string qualifiedName, std::string summary,
                      DefinitionLocation location);

  /// Adds a base, which must be defined earlier in the same library. This interface then has the methods of
  /// the base, too. Classes must list the base first.
  InterfaceDefinition &base(std::string name);
  /// Includes a header with classes that the methods take or return by value. Standard headers are written as
  /// "<optional>".
  InterfaceDefinition &include(std::string header);
  /// Includes a header that needs this interface itself. It is included after the class.
  InterfaceDefinition &includeAfter(std::string header);
  /// Declares a class that the methods only use by reference or pointer, as in "class OpBuilder".
  InterfaceDefinition &forward(std::string declaration);

  InterfaceDefinition &method(std::string result, std::string name, std::vector<Parameter> parameters = {});
  /// A method that needs only the class, not an operation, attribute or type.
  InterfaceDefinition &staticMethod(std::string result, std::string name,
                                    std::vector<Parameter> parameters = {});

  // The next functions describe the method that was added last.

  /// A comment for callers.
  InterfaceDefinition &says(std::string comment);
  /// The default, for classes that don't implement the method. If `expression` is empty, the default does
  /// nothing.
  InterfaceDefinition &byDefault(std::string expression);
  /// The default calls a function that is written by hand, with `self` and the parameters. The function is
  /// `detail::METHOD`, unless another name is given.
  InterfaceDefinition &byDefaultCalls(std::string function = {});
  /// The implementation for all classes. They can't replace it.
  InterfaceDefinition &always(std::string expression);

  /// Functions that are written by hand and verify the operations with this interface. `verifiedBy` runs
  /// before the operation's regions are verified, `verifiedWithRegionsBy` afterwards.
  InterfaceDefinition &verifiedBy(std::string function);
  InterfaceDefinition &verifiedWithRegionsBy(std::string function);
  /// The name of a method that returns whether a single operation, attribute or type supports the interface.
  /// If it returns false, casts to the interface return null.
  InterfaceDefinition &onlyWhere(std::string method);
  /// Adds declarations that can't be methods: constants, templates, static functions, and short functions
  /// that are called too often for a method table. An interface with such members can't be a base, because
  /// interfaces that are derived from it would not have them.
  InterfaceDefinition &members(std::string declarations);

  InterfaceKind kind;
  std::string nameSpace;
  std::string name;
  std::string summary;
  DefinitionLocation location;
  std::vector<std::string> bases;
  std::vector<std::string> includes;
  std::vector<std::string> lateIncludes;
  std::vector<std::string> forwardDeclarations;
  std::vector<InterfaceMethod> methods;
  /// A function that is written by hand. The interface's header declares it.
  struct Helper {
    std::string function;
    std::string result;
    std::vector<Parameter> parameters;
  };
  std::vector<Helper> helpers;
  std::string verifier;
  std::string regionVerifier;
  std::string condition;
  std::vector<std::string> memberDeclarations;

  /// The folder of the generated header.
  std::string directory;

  /// Ends the program with a message about the definition.
  [[noreturn]] void refuse(const std::string &reason) const;

  std::string qualifiedName() const { return nameSpace + "::" + name; }
  std::string header() const { return directory + name + ".h"; }
  /// The C++ type of `self`, without the framework's namespace.
  std::string selfType() const;
};

/// Interfaces in the order of their definitions: a base comes before the interfaces that are derived from it.
class InterfaceSet {
public:
  InterfaceDefinition &op(std::string name, std::string summary, DefinitionLocation location = {}) {
    return add(InterfaceKind::Operation, std::move(name), std::move(summary), std::move(location));
  }
  InterfaceDefinition &attribute(std::string name, std::string summary, DefinitionLocation location = {}) {
    return add(InterfaceKind::Attribute, std::move(name), std::move(summary), std::move(location));
  }
  InterfaceDefinition &type(std::string name, std::string summary, DefinitionLocation location = {}) {
    return add(InterfaceKind::Type, std::move(name), std::move(summary), std::move(location));
  }

  /// Finds an interface by its name, with the namespace. Returns null if there is none.
  const InterfaceDefinition *find(const std::string &qualifiedName) const;

  /// Sets the folder for the headers of the interfaces that are defined from now on.
  void setDirectory(std::string newDirectory) { directory = std::move(newDirectory); }

  auto begin() const { return definitions.begin(); }
  auto end() const { return definitions.end(); }

private:
  InterfaceDefinition &add(InterfaceKind kind, std::string name, std::string summary,
                           DefinitionLocation location);

  std::string directory = "pyxo/interfaces/";
  std::deque<InterfaceDefinition> definitions;
};

}  // namespace generator
