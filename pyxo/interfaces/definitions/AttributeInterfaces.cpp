/*
 * Registers the attribute interfaces in an InterfaceSet through call chains. In each chain
 * `attribute` opens an interface and `method` adds a method to it, while `says` and `byDefault`
 * name no method and so belong to the one just before them; moving a line in a chain can change
 * which method it describes. Types, names and default bodies are strings of C++ code, so a typo in
 * them isn't noticed when these definitions are compiled. The interfaces refer to each other by
 * such strings too, as a base or as an included header.
 */
#include "pyxo/interfaces/definitions/Definitions.h"

// The results of the chains are dropped, so all that is defined has to end up in `interfaces`,
// which belongs to the caller.
void defineAttributeInterfaces(generator::InterfaceSet &interfaces) {
  // ElementsAttr names this interface as its base, so a change to `getType` also reaches the
  // attributes that hold elements.
  interfaces.attribute("pyxo::TypedAttr", "An attribute that has a type.")
      .include("pyxo/ir/Type.h")
      .method("Type", "getType");

  // A virtual method can't be a template, so `getValues<T>` turns T into a TypeID, hands it to
  // `getValuesImpl` and puts the type back by wrapping the indexer in an ElementsRange<T>. A
  // failed indexer is passed on as failure and must not be dereferenced. The range gets the
  // element count of the type: for a 2x3 shape that is 6, also when `isSplat` is true.
  interfaces
      .attribute("pyxo::ElementsAttr", "A constant with one element for each position of a shaped type.")
      .base("pyxo::TypedAttr")
      .include("pyxo/interfaces/ElementsIndexer.h")
      .include("pyxo/interfaces/ShapedType.h")
      .method("ShapedType", "getShapedType")
      .method("bool", "isSplat")
      .says("Whether all elements are equal.")
      .method("dosk::FailureOr<ElementsIndexer>", "getValuesImpl", {{"TypeID", "valueType"}})
      .says("Reads the elements as a C++ type. Fails if the attribute can't provide that type.")
      .members(R"(/// The number of elements that the type has.
int64_t getNumElements() const { return getShapedType().getNumElements(); }
/// The stored elements. There may be fewer than the type has.
template <class T>
dosk::FailureOr<ElementsRange<T>> getValues() const {
  dosk::FailureOr<ElementsIndexer> indexer = getValuesImpl(TypeID::get<T>());
  if (failed(indexer))
    return dosk::failure();
  return ElementsRange<T>(std::move(*indexer), static_cast<size_t>(getNumElements()));
})");

  // `getStridesAndOffset` returns its numbers through references, so callers must look at the
  // LogicalResult before they use them. For a row-major 2x3 memref the strides are 3 and 1 and the
  // offset is 0.
  interfaces.attribute("pyxo::MemRefLayoutAttrInterface", "The layout of a memref's elements in memory.")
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

  // The shape and the element type are passed separately, so the check doesn't need a finished
  // tensor type.
  interfaces
      .attribute("pyxo::VerifiableTensorEncoding", "A tensor encoding that is only valid for some tensors.")
      .include("dosk/ArrayRef.h")
      .include("pyxo/ir/Type.h")
      .method("dosk::LogicalResult", "verifyEncoding",
              {{"dosk::ArrayRef<int64_t>", "shape"}, {"Type", "elementType"}, {"EmitErrorFn", "emitError"}});

  // The text goes to the stream while the result says whether there is an alias, so an override
  // has to keep the two in agreement. The default writes nothing and returns NoAlias.
  interfaces.attribute("pyxo::OpAsmAttrInterface", "An attribute that suggests an alias for itself.")
      .include("pyxo/text/AliasResult.h")
      .method("AliasResult", "getAlias", {{"dosk::raw_ostream &", "stream"}})
      .says("Writes the alias.")
      .byDefault("AliasResult::NoAlias");

  // Forward declarations are enough here because both classes appear only behind a pointer or a
  // reference. A parameter that takes one of them by value would need an include.
  interfaces
      .attribute("pyxo::SymbolUserAttrInterface",
                 "An attribute that refers to symbols, and checks what they are.")
      .forward("class Operation")
      .forward("class SymbolTableCollection")
      .method("dosk::LogicalResult", "verifySymbolUses",
              {{"Operation *", "op"}, {"SymbolTableCollection &", "symbolTables"}})
      .says("`op` is the operation that has the attribute.");

  // Both methods return a plain Attribute, so callers must test which kind of key they have before
  // they cast it.
  interfaces.attribute("pyxo::DataLayoutEntryInterface", "An entry of a layout specification.")
      .method("Attribute", "getKey")
      .says("A type attribute, which stands for all types of its class, or a string attribute.")
      .method("Attribute", "getValue");

  // ArrayRef doesn't own its elements, so an implementation must return entries that outlive the
  // call and not a local vector. The entry's header is included because walking the array needs
  // the complete entry type.
  interfaces
      .attribute("pyxo::DataLayoutSpecInterface",
                 "A layout specification: the sizes and alignments of types.")
      .include("dosk/ArrayRef.h")
      .include("pyxo/interfaces/DataLayoutEntryInterface.h")
      .method("dosk::ArrayRef<DataLayoutEntryInterface>", "getEntries");

  // Both parameters have the same type, so swapped arguments still compile. Callers must test the
  // result for null before they use it.
  interfaces
      .attribute("pyxo::TargetSystemSpecInterface", "Properties of the devices that the code will run on.")
      .method("Attribute", "getDeviceProperty",
              {{"dosk::StringRef", "device"}, {"dosk::StringRef", "property"}})
      .says("Null for an unknown device.");

  // Watch the order of parameters that share a type, since the compiler can't catch a swap: the
  // success ordering comes before the failure ordering, and the target type before the source
  // type. `isValidPtrIntCast` isn't told the direction of the cast, so one answer has to hold for
  // both. An alignment of nullopt means that none was given, which differs from an alignment of 1.
  interfaces
      .attribute("pyxo::ptr::MemorySpaceAttrInterface",
                 "A memory space that says which accesses are allowed.")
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
