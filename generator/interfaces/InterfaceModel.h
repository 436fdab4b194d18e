#pragma once

#include <deque>
#include <string>
#include <vector>

// What a definition of interfaces says. Definitions are builder calls, one function for each family of
// interfaces:
//
//   interfaces.type("pyxo::ShapedType", "A type of elements laid out in dimensions.")
//       .method("bool", "hasRank")
//       .method("ShapedType", "cloneWith", {{"std::optional<dosk::ArrayRef<int64_t>>", "shape"}, {"Type",
//       "element"}})
//
// A text of C++ in a definition sees the parameters by name and, as `self`, the value that the method is
// called on: an `Operation *`, an `Attribute` or a `Type`.

namespace generator {

/// What the values that implement an interface are.
enum class InterfaceKind { Operation, Attribute, Type };

struct Parameter {
  std::string type;
  std::string name;
};

struct InterfaceMethod {
  /// Who says what the method does.
  enum class Body {
    /// Each class has its own version.
    Own,
    /// A class may have its own version; `text` holds otherwise.
    Default,
    /// `text` holds for all classes.
    Fixed,
  };

  std::string result;
  std::string name;
  /// Its name in the method table, where overloads are apart.
  std::string entry;
  std::vector<Parameter> parameters;
  bool isStatic = false;
  std::string comment;
  Body body = Body::Own;
  /// An expression.
  std::string text;
};

class InterfaceDefinition {
public:
  InterfaceDefinition(InterfaceKind kind, std::string qualifiedName, std::string summary);

  /// An interface whose methods this one offers too. Classes list it before this one.
  InterfaceDefinition &base(std::string name);
  /// A header with the classes that the methods take or give as values; "<optional>" for a standard one.
  InterfaceDefinition &include(std::string header);
  /// The same for a header that itself needs this interface: it comes after the class.
  InterfaceDefinition &includeAfter(std::string header);
  /// What the methods name by reference only, as in "class OpBuilder".
  InterfaceDefinition &forward(std::string declaration);

  InterfaceDefinition &method(std::string result, std::string name, std::vector<Parameter> parameters = {});
  /// A method that needs no value, only the class.
  InterfaceDefinition &staticMethod(std::string result, std::string name,
                                    std::vector<Parameter> parameters = {});

  // What follows a method speaks of that method.

  /// What a caller needs to know of it beyond its name.
  InterfaceDefinition &says(std::string comment);
  /// What it gives for classes without a version of their own. An empty text does nothing.
  InterfaceDefinition &byDefault(std::string expression);
  /// The same, worked out by a hand-written function that takes `self` and the parameters: the one of the
  /// method's own name in `detail`, unless it is called something else.
  InterfaceDefinition &byDefaultCalls(std::string function = {});
  /// What it gives for all classes.
  InterfaceDefinition &always(std::string expression);

  /// A hand-written function that judges an operation before, or after, what is nested in it.
  InterfaceDefinition &verifiedBy(std::string function);
  InterfaceDefinition &verifiedWithRegionsBy(std::string function);
  /// A method of the interface that tells for each value whether its class's promise holds for it; where it
  /// does not, casts give null.
  InterfaceDefinition &onlyWhere(std::string method);
  /// What can't be a method, as it stands in the class: constants, templates, static functions, and short
  /// functions that are asked too often for a table to stand between. Interfaces with this one as their base
  /// would lack them, so it can't be one.
  InterfaceDefinition &members(std::string declarations);

  InterfaceKind kind;
  std::string nameSpace;
  std::string name;
  std::string summary;
  std::vector<std::string> bases;
  std::vector<std::string> includes;
  std::vector<std::string> lateIncludes;
  std::vector<std::string> forwardDeclarations;
  std::vector<InterfaceMethod> methods;
  /// Hand-written functions that the interface's header declares.
  struct Helper {
    std::string function;
    std::string result;
    std::vector<Parameter> parameters;
  };
  std::vector<Helper> helpers;
  std::string verifier;
  std::string regionVerifier;
  std::string condition;
  std::string extraMembers;

  /// Where its header is generated.
  std::string directory;

  /// Ends the program, saying what is wrong with the definition.
  [[noreturn]] void refuse(const std::string &reason) const;

  std::string qualifiedName() const { return nameSpace + "::" + name; }
  std::string header() const { return directory + name + ".h"; }
  /// The C++ type of `self`, as the framework's own namespace names it.
  std::string selfType() const;
};

/// All the interfaces of a library, in the order of their definition. Bases come first.
class InterfaceSet {
public:
  InterfaceDefinition &op(std::string name, std::string summary) {
    return add(InterfaceKind::Operation, std::move(name), std::move(summary));
  }
  InterfaceDefinition &attribute(std::string name, std::string summary) {
    return add(InterfaceKind::Attribute, std::move(name), std::move(summary));
  }
  InterfaceDefinition &type(std::string name, std::string summary) {
    return add(InterfaceKind::Type, std::move(name), std::move(summary));
  }

  /// The interface of a qualified name, or null.
  const InterfaceDefinition *find(const std::string &qualifiedName) const;

  /// Where the headers of the interfaces that follow are generated.
  void setDirectory(std::string newDirectory) { directory = std::move(newDirectory); }

  auto begin() const { return definitions.begin(); }
  auto end() const { return definitions.end(); }

private:
  InterfaceDefinition &add(InterfaceKind kind, std::string name, std::string summary);

  std::string directory = "pyxo/interfaces/";
  std::deque<InterfaceDefinition> definitions;
};

}  // namespace generator
