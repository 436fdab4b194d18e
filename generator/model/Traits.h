#pragma once

#include <string>
#include <vector>

namespace generator {

/// A trait of an operation class.
struct Trait {
  /// The C++ template without its argument, as in "pyxo::OpTrait::SingleBlock".
  std::string name;
  /// The operation classes among the template arguments of the trait. Generated code includes their headers.
  std::vector<std::string> operations = {};
  /// Whether the trait describes the structure of the operation. Such traits are checked before the
  /// conditions of the definition.
  bool isStructural = false;
  /// The header of the trait. Default: "pyxo/ir/Traits.h".
  std::string header = {};
  /// Interface methods that the trait implements.
  std::vector<std::string> methods = {};
};

inline Trait structuralTrait(const std::string &name) { return {"pyxo::OpTrait::" + name, {}, true}; }
inline Trait opTrait(const std::string &name) { return {"pyxo::OpTrait::" + name}; }
/// A trait that implements a method of an interface. The class must list that interface, too.
inline Trait interfaceHelper(const std::string &name, const std::string &method = {}) {
  return {"pyxo::OpTrait::" + name, {}, false, "pyxo/interfaces/Traits.h", {method}};
}

inline const Trait AttrSizedOperandSegments = structuralTrait("AttrSizedOperandSegments");
inline const Trait AttrSizedResultSegments = structuralTrait("AttrSizedResultSegments");
/// Each region has at most one block.
inline const Trait SingleBlock = structuralTrait("SingleBlock");
inline const Trait NoTerminator = structuralTrait("NoTerminator");

inline Trait withOperations(const std::string &trait, const std::vector<std::string> &operations) {
  std::string list;
  for (const std::string &operation : operations)
    list += (list.empty() ? "" : ", ") + operation;
  return {"pyxo::OpTrait::" + trait + "<" + list + ">::template Impl", operations, true};
}
/// Each region has one block, which ends in an operation of this class. The text can leave out this
/// terminator.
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
/// The operation's attributes describe the data layout, in the same way as for the framework's own modules.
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
/// The functions `effect`, `noMemoryEffects` and `pure` add this trait to a definition.
inline const Trait MemoryEffects = {"pyxo::MemoryEffectOpInterface::Trait"};
inline const Trait MemRefsNormalizable = opTrait("MemRefsNormalizable");
/// The operation needs a device of one of these versions. The trait includes the interface for device
/// versions, so the class does not list that interface.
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
inline const Trait SymbolTable = {"pyxo::OpTrait::SymbolTable", {}, false, "pyxo/ir/SymbolTable.h"};
inline const Trait Tensorizable = opTrait("Tensorizable");
inline const Trait TokenConsumerTrait = opTrait("TokenConsumerTrait");
inline const Trait TokenProducerTrait = opTrait("TokenProducerTrait");
inline const Trait Vectorizable = opTrait("Vectorizable");

}  // namespace generator
