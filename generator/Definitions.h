#pragma once

#include "generator/model/AttributeConstraints.h"
#include "generator/model/Library.h"
#include "generator/model/PropertyConstraints.h"
#include "generator/model/TypeConstraints.h"

// Files with definitions include this header. README.md shows how to write definitions.

namespace generator {

/// The definitions of one file. Each file has such a constant:
///
///   static const Definitions calls = [] {
///     op("PairOp", "pair").operand("first", I32)...;
///   };
class Definitions {
public:
  template <class Define>
  Definitions(Define define, DefinitionLocation location = {}) {
    add(define, std::move(location));
  }

private:
  static void add(void (*define)(), DefinitionLocation location);
};

/// Begins the definition of an operation class. `name` is written without the dialect's prefix.
OperationDefinition &op(std::string className, std::string name, DefinitionLocation location = {});
/// Begins the definition of an operation class for functions. It already has a name, a type, a body, and
/// attributes for each argument and result.
OperationDefinition &function(std::string className, std::string name, DefinitionLocation location = {});
/// Begins the definition of an attribute or type class.
AttrOrTypeDefinition &attribute(std::string className, std::string mnemonic,
                                DefinitionLocation location = {});
AttrOrTypeDefinition &type(std::string className, std::string mnemonic, DefinitionLocation location = {});
/// Begins the definition of an enumeration, whose cases are stored in `width` bits: 8, 16, 32 or 64.
EnumerationDefinition &enumeration(const EnumerationName &name, unsigned width,
                                   DefinitionLocation location = {});

}  // namespace generator

/// Describes the library that the definitions belong to. Each library with definitions implements this
/// function.
const generator::LibraryDescription &describeLibrary();
