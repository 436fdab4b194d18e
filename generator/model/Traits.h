#pragma once

#include <string>
#include <vector>

namespace generator {

/// A trait that a class lists.
struct Trait {
  /// The template without its argument, as in "pyxo::OpTrait::SingleBlock".
  std::string name;
  /// Classes of operations that the trait names; their headers are needed where it is used.
  std::vector<std::string> operations = {};
  /// Says how the operation is built, so its check runs before those of the definition.
  bool isStructural = false;
  /// If not in "pyxo/ir/Traits.h".
  std::string header = {};
  /// Methods of interfaces that it answers.
  std::vector<std::string> methods = {};
};

inline Trait structuralTrait(const std::string &name) { return {"pyxo::OpTrait::" + name, {}, true}; }
inline Trait opTrait(const std::string &name) { return {"pyxo::OpTrait::" + name}; }
/// A trait that answers for an interface which the class lists as well.
inline Trait interfaceHelper(const std::string &name, const std::string &method = {}) {
  return {"pyxo::OpTrait::" + name, {}, false, "pyxo/interfaces/Traits.h", {method}};
}

inline const Trait AttrSizedOperandSegments = structuralTrait("AttrSizedOperandSegments");
inline const Trait AttrSizedResultSegments = structuralTrait("AttrSizedResultSegments");
inline const Trait SingleBlock = structuralTrait("SingleBlock");
inline const Trait NoTerminator = structuralTrait("NoTerminator");

inline Trait withOperations(const std::string &trait, const std::vector<std::string> &operations) {
  std::string list;
  for (const std::string &operation : operations)
    list += (list.empty() ? "" : ", ") + operation;
  return {"pyxo::OpTrait::" + trait + "<" + list + ">::template Impl", operations, true};
}
/// Each region is one block that ends in this class of operation, which text may leave out.
inline Trait implicitTerminator(const std::string &terminator) {
  return withOperations("SingleBlockImplicitTerminator", {terminator});
}
inline bool isImplicitTerminator(const Trait &trait) {
  return trait.name.find("SingleBlockImplicitTerminator") != std::string::npos;
}
inline Trait hasParent(const std::vector<std::string> &operations) {
  return withOperations("HasParent", operations);
}
inline Trait hasAncestor(const std::vector<std::string> &operations) {
  return withOperations("HasAncestor", operations);
}

inline const Trait AffineScope = opTrait("AffineScope");
inline const Trait AutomaticAllocationScope = opTrait("AutomaticAllocationScope");
inline const Trait AlwaysSpeculatableImplTrait =
    interfaceHelper("AlwaysSpeculatableImplTrait", "getSpeculatability");
inline const Trait ConstantLike = opTrait("ConstantLike");
inline const Trait Elementwise = opTrait("Elementwise");
/// The layout of data comes from its attributes, in the form that the framework's own modules have it.
inline const Trait HasDefaultDLTIDataLayout = {
    "pyxo::HasDefaultDLTIDataLayout", {}, false, "pyxo/interfaces/Traits.h"};
inline const Trait HasOnlyGraphRegion = interfaceHelper("HasOnlyGraphRegion", "getRegionKind");
inline const Trait HasRecursiveMemoryEffects = opTrait("HasRecursiveMemoryEffects");
inline const Trait InferShapedTypeOpAdaptor = interfaceHelper("InferShapedTypeOpAdaptor");
inline const Trait InferTensorType = interfaceHelper("InferTensorType");
inline const Trait InferTypeOpAdaptor = interfaceHelper("InferTypeOpAdaptor");
inline const Trait IsCommutative = opTrait("IsCommutative");
inline const Trait IsIdempotent = opTrait("IsIdempotent");
inline const Trait IsInvolution = opTrait("IsInvolution");
inline const Trait IsIsolatedFromAbove = opTrait("IsIsolatedFromAbove");
inline const Trait IsTerminator = opTrait("IsTerminator");
/// Listed by calls such as `effect` and `pure`.
inline const Trait MemoryEffects = {"pyxo::MemoryEffectOpInterface::Trait"};
inline const Trait MemRefsNormalizable = opTrait("MemRefsNormalizable");
/// Runs on a device that has one of the versions. The trait answers for the interface by itself.
inline Trait nvvmRequiresSM(const std::vector<unsigned> &versions) {
  std::string list;
  for (unsigned version : versions)
    list += (list.empty() ? "" : ", ") + std::to_string(version);
  return interfaceHelper("NVVMRequiresSM<" + list + ">::template Impl");
}
inline const Trait RecursivelySpeculatableImplTrait =
    interfaceHelper("RecursivelySpeculatableImplTrait", "getSpeculatability");
inline const Trait ResultsBroadcastableShape = opTrait("ResultsBroadcastableShape");
inline const Trait ReturnLike = interfaceHelper("ReturnLike", "getMutableSuccessorOperands");
inline const Trait SameOperandsAndResultElementType = opTrait("SameOperandsAndResultElementType");
inline const Trait SameOperandsAndResultRank = opTrait("SameOperandsAndResultRank");
inline const Trait SameOperandsAndResultShape = opTrait("SameOperandsAndResultShape");
inline const Trait SameOperandsAndResultType = opTrait("SameOperandsAndResultType");
inline const Trait SameOperandsElementType = opTrait("SameOperandsElementType");
inline const Trait SameOperandsShape = opTrait("SameOperandsShape");
inline const Trait Scalarizable = opTrait("Scalarizable");
inline const Trait SymbolTable = opTrait("SymbolTable");
inline const Trait Tensorizable = opTrait("Tensorizable");
inline const Trait TokenConsumerTrait = opTrait("TokenConsumerTrait");
inline const Trait TokenProducerTrait = opTrait("TokenProducerTrait");
inline const Trait Vectorizable = opTrait("Vectorizable");

}  // namespace generator
