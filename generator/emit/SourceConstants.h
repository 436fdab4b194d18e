#pragma once

#include <map>

#include "generator/SourceWriter.h"
#include "generator/model/Constraints.h"

namespace generator {

/// The constraints that a generated source uses. Each one is a constant at the beginning of the source, named
/// after its summary. The constants of each source have their own namespace, because several sources may be
/// compiled as one.
class SourceConstants {
public:
  /// `path` is the path of the source. The name of the constants' namespace is made from it.
  explicit SourceConstants(const std::string &path);

  /// Returns the name of the constant for a constraint. Returns an empty name if the constraint needs no
  /// constant, because it has neither a condition nor a type that builders can create. `location` is the
  /// place in the definition that uses the constraint.
  std::string refer(const TypeConstraint &constraint, const DefinitionLocation &location);
  /// The same for an attribute constraint, whose constant also checks the class of the attribute.
  std::string refer(const AttributeConstraint &constraint, const DefinitionLocation &location);

  void emit(const std::string &nameSpace, SourceWriter &out) const;

private:
  std::string define(const std::string &type, std::string name, const std::string &value,
                     const DefinitionLocation &location);

  std::string ownNamespace;
  /// Maps the type and value of a constant to its name.
  std::map<std::string, std::string> names;
  std::map<std::string, unsigned> timesUsed;
  /// The definitions of the constants, and the places that use them first.
  std::vector<std::pair<std::string, DefinitionLocation>> lines;
};

/// Returns the text as a C++ string literal.
std::string quote(const std::string &text);

}  // namespace generator
