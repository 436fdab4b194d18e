#pragma once

#include <map>

#include "generator/SourceWriter.h"
#include "generator/model/Constraints.h"

namespace generator {

/// The constraints that a generated source refers to: each stands at its beginning once, under a name made of
/// its summary. They have a namespace of their own, since several sources are compiled as one.
class SourceConstants {
public:
  /// `path` is that of the source.
  explicit SourceConstants(const std::string &path);

  /// The name of the constant, for a constraint that checks or builds something; empty for others.
  std::string refer(const TypeConstraint &constraint);
  /// The same for a constraint on attributes of any class.
  std::string refer(const AttributeConstraint &constraint);

  void emit(const std::string &nameSpace, SourceWriter &out) const;

private:
  std::string define(const std::string &type, std::string name, const std::string &value);

  std::string ownNamespace;
  /// The name of each value.
  std::map<std::string, std::string> names;
  std::map<std::string, unsigned> timesUsed;
  std::vector<std::string> lines;
};

/// "text" as C++ writes it.
std::string quote(const std::string &text);

}  // namespace generator
