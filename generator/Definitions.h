#pragma once

#include "generator/model/AttributeConstraints.h"
#include "generator/model/Library.h"
#include "generator/model/PropertyConstraints.h"
#include "generator/model/TypeConstraints.h"

// What a file of definitions includes. README.md shows how to write one.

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

/// Begins the definition of a class of operations; `name` goes without the dialect's prefix.
OperationDefinition &op(std::string className, std::string name, DefinitionLocation location = {});
/// The same for functions: symbols with a type, a body, and a dictionary for each argument and result.
OperationDefinition &function(std::string className, std::string name, DefinitionLocation location = {});
/// The same for attributes and types.
AttrOrTypeDefinition &attribute(std::string className, std::string mnemonic,
                                DefinitionLocation location = {});
AttrOrTypeDefinition &type(std::string className, std::string mnemonic, DefinitionLocation location = {});
/// An enumeration and the width of its numbers.
EnumerationDefinition &enumeration(const EnumerationName &name, unsigned width,
                                   DefinitionLocation location = {});

}  // namespace generator

/// What all definitions of a library have in common. Each library that has definitions has its own.
const generator::LibraryDescription &describeLibrary();
