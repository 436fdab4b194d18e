#include "pyxo/interfaces/definitions/Definitions.h"

void defineAttributeInterfaces(generator::InterfaceSet &interfaces) {
  interfaces.attribute("pyxo::TypedAttr", "An attribute whose value has a type.")
      .include("pyxo/ir/Type.h")
      .method("Type", "getType");

  interfaces.attribute("pyxo::ElementsAttr", "A constant with one value for each element of a shaped type.")
      .base("pyxo::TypedAttr")
      .include("pyxo/interfaces/ElementsIndexer.h")
      .include("pyxo/interfaces/ShapedType.h")
      .method("ShapedType", "getShapedType")
      .method("bool", "isSplat")
      .says("Whether all elements have the same value.")
      .method("dosk::FailureOr<ElementsIndexer>", "getValuesImpl", {{"TypeID", "valueType"}})
      .says("Reads the values as those of a C++ type; fails when they are not to be had in that form.")
      .members(R"(/// The number of elements that the type has.
int64_t getNumElements() const { return getShapedType().getNumElements(); }
/// The values that are there, which may be fewer than the type has.
template <class T>
dosk::FailureOr<ElementsRange<T>> getValues() const {
  dosk::FailureOr<ElementsIndexer> indexer = getValuesImpl(TypeID::get<T>());
  if (failed(indexer))
    return dosk::failure();
  return ElementsRange<T>(std::move(*indexer), getNumElements());
})");

  interfaces
      .attribute("pyxo::MemRefLayoutAttrInterface", "Says where in memory the elements of a memref lie.")
      .include("dosk/ArrayRef.h")
      .include("dosk/SmallVector.h")
      .include("pyxo/ir/AffineMap.h")
      .method("AffineMap", "getAffineMap")
      .method("bool", "isIdentity")
      .method("dosk::LogicalResult", "verifyLayout",
              {{"dosk::ArrayRef<int64_t>", "shape"}, {"EmitErrorFn", "emitError"}})
      .method("dosk::LogicalResult", "getStridesAndOffset",
              {{"dosk::ArrayRef<int64_t>", "shape"},
               {"dosk::SmallVectorImpl<int64_t> &", "strides"},
               {"int64_t &", "offset"}});

  interfaces.attribute("pyxo::VerifiableTensorEncoding", "A tensor encoding that accepts some tensors only.")
      .include("dosk/ArrayRef.h")
      .include("pyxo/ir/Type.h")
      .method("dosk::LogicalResult", "verifyEncoding",
              {{"dosk::ArrayRef<int64_t>", "shape"}, {"Type", "elementType"}, {"EmitErrorFn", "emitError"}});

  interfaces
      .attribute("pyxo::OpAsmAttrInterface", "An attribute that proposes a short name for itself in text.")
      .include("pyxo/text/AliasResult.h")
      .method("AliasResult", "getAlias", {{"dosk::raw_ostream &", "stream"}})
      .says("Writes the name.")
      .byDefault("AliasResult::NoAlias");

  interfaces
      .attribute("pyxo::SymbolUserAttrInterface",
                 "An attribute that names symbols and can tell whether they exist and fit.")
      .forward("class Operation")
      .forward("class SymbolTableCollection")
      .method("dosk::LogicalResult", "verifySymbolUses",
              {{"Operation *", "op"}, {"SymbolTableCollection &", "symbolTables"}})
      .says("`op` carries the attribute.");

  interfaces.attribute("pyxo::DataLayoutEntryInterface", "One statement of a layout specification.")
      .method("Attribute", "getKey")
      .says("What it speaks of: a type attribute for a class of types, or a string attribute.")
      .method("Attribute", "getValue");

  interfaces
      .attribute("pyxo::DataLayoutSpecInterface",
                 "What is known of sizes and alignments at some place in the IR.")
      .include("dosk/ArrayRef.h")
      .include("pyxo/interfaces/DataLayoutEntryInterface.h")
      .method("dosk::ArrayRef<DataLayoutEntryInterface>", "getEntries");

  interfaces
      .attribute("pyxo::TargetSystemSpecInterface", "Properties of the devices that the code will run on.")
      .method("Attribute", "getDeviceProperty",
              {{"dosk::StringRef", "device"}, {"dosk::StringRef", "property"}})
      .says("Null when nothing is known of it.");

  interfaces
      .attribute("pyxo::ptr::MemorySpaceAttrInterface", "A memory space that says which accesses it allows.")
      .include("pyxo/interfaces/MemoryAccess.h")
      .include("pyxo/ir/Type.h")
      .forward("class DataLayout")
      .method("dosk::LogicalResult", "isValidLoad",
              {{"Type", "type"},
               {"AtomicOrdering", "ordering"},
               {"std::optional<int64_t>", "alignment"},
               {"const DataLayout *", "layout"},
               {"EmitErrorFn", "emitError"}})
      .method("dosk::LogicalResult", "isValidStore",
              {{"Type", "type"},
               {"AtomicOrdering", "ordering"},
               {"std::optional<int64_t>", "alignment"},
               {"const DataLayout *", "layout"},
               {"EmitErrorFn", "emitError"}})
      .method("dosk::LogicalResult", "isValidAtomicOp",
              {{"AtomicBinOp", "operation"},
               {"Type", "type"},
               {"AtomicOrdering", "ordering"},
               {"std::optional<int64_t>", "alignment"},
               {"const DataLayout *", "layout"},
               {"EmitErrorFn", "emitError"}})
      .method("dosk::LogicalResult", "isValidAtomicXchg",
              {{"Type", "type"},
               {"AtomicOrdering", "successOrdering"},
               {"AtomicOrdering", "failureOrdering"},
               {"std::optional<int64_t>", "alignment"},
               {"const DataLayout *", "layout"},
               {"EmitErrorFn", "emitError"}})
      .method("dosk::LogicalResult", "isValidAddrSpaceCast",
              {{"Type", "target"}, {"Type", "source"}, {"EmitErrorFn", "emitError"}})
      .method("dosk::LogicalResult", "isValidPtrIntCast",
              {{"Type", "integerLike"}, {"Type", "pointerLike"}, {"EmitErrorFn", "emitError"}});
}
