#include "pyxo/interfaces/definitions/Definitions.h"

void defineTypeInterfaces(generator::InterfaceSet &interfaces) {
  interfaces.type("pyxo::ShapedType", "A type of elements of one type, arranged along dimensions.")
      .include("dosk/ArrayRef.h")
      .method("ShapedType", "cloneWith",
              {{"std::optional<dosk::ArrayRef<int64_t>>", "shape"}, {"Type", "elementType"}})
      .says("The same kind of type with another element type and, if one is given, another shape.")
      .method("Type", "getElementType")
      .method("bool", "hasRank")
      .method("dosk::ArrayRef<int64_t>", "getShape")
      .says("The size of each dimension; empty as well for a type without rank.")
      .members(R"(/// The size of a dimension that is known at run time only.
static constexpr int64_t kDynamic = std::numeric_limits<int64_t>::min();

static bool isDynamic(int64_t size) { return size == kDynamic; }
/// The product of the sizes, or the largest number if that is less: 1 without dimensions, `kDynamic` when a size
/// is dynamic and none is 0.
static int64_t getNumElements(dosk::ArrayRef<int64_t> shape);

int64_t getNumElements() const { return getNumElements(getShape()); }
int64_t getRank() const { return static_cast<int64_t>(getShape().size()); }
int64_t getDimSize(unsigned index) const { return getShape()[index]; }
bool isDynamicDim(unsigned index) const { return isDynamic(getDimSize(index)); }
/// Whether it has a rank and all sizes are known.
bool hasStaticShape() const;)")
      .include("<limits>")
      .include("<optional>");

  interfaces.type("pyxo::bufferization::BufferLikeType",
                  "A type of memory that a tensor's values can live in.");

  interfaces
      .type("pyxo::bufferization::TensorLikeType", "A type of values that bufferization puts into memory.")
      .include("pyxo/interfaces/BufferLikeType.h")
      .method("dosk::LogicalResult", "verifyCompatibleBufferType",
              {{"BufferLikeType", "bufferType"}, {"pyxo::EmitErrorFn", "emitError"}});

  interfaces.type("pyxo::MemRefElementTypeInterface",
                  "A type of another dialect that may be the element of a memref.");

  interfaces
      .type("pyxo::DenseElementType",
            "A type whose values can be the elements of a dense elements attribute.")
      .include("dosk/ArrayRef.h")
      .include("dosk/SmallVector.h")
      .method("size_t", "getDenseElementBitSize")
      .method("Attribute", "convertToAttribute", {{"dosk::ArrayRef<char>", "data"}})
      .method("dosk::LogicalResult", "convertFromAttribute",
              {{"Attribute", "attribute"}, {"dosk::SmallVectorImpl<char> &", "data"}})
      .says("Appends the bytes of one element. Silent when the attribute does not fit.")
      .include("pyxo/ir/Attribute.h");

  interfaces.type("pyxo::DOSK::PointerElementTypeInterface", "A type that pointers can point to.")
      .forward("class DataLayout")
      .method("uint64_t", "getSizeInBytes", {{"const DataLayout &", "layout"}});

  interfaces
      .type("pyxo::DestructurableTypeInterface",
            "A type of memory that can be taken apart into smaller pieces.")
      .include("<optional>")
      .include("dosk/OrderedSet.h")
      .include("pyxo/ir/Attribute.h")
      .method("std::optional<dosk::MapVector<Attribute, Type>>", "getSubelementIndexMap")
      .says(
          "The type of each piece by the attribute that names it; nothing when this very type stays whole.");

  interfaces
      .type("pyxo::OpAsmTypeInterface", "A type with a say in how it and its values are called in text.")
      .include("pyxo/text/AliasResult.h")
      .method("void", "getAsmName", {{"dosk::function_ref<void(dosk::StringRef)>", "setName"}})
      .says("Proposes a name for values of the type; the last one counts.")
      .byDefault("")
      .method("AliasResult", "getAlias", {{"dosk::raw_ostream &", "stream"}})
      .says("Writes a short name under which the type is printed.")
      .byDefault("AliasResult::NoAlias");

  interfaces
      .type("pyxo::DataLayoutTypeInterface",
            "A type that knows its own size and alignment, given what a layout specification says of its "
            "class.")
      .include("dosk/TypeSize.h")
      .include("pyxo/interfaces/DataLayoutEntries.h")
      .include("pyxo/ir/Location.h")
      .include("pyxo/interfaces/DataLayoutSpecInterface.h")
      .forward("class DataLayout")
      .method("dosk::TypeSize", "getTypeSize",
              {{"const DataLayout &", "layout"}, {"DataLayoutEntryListRef", "entries"}})
      .says("In bytes.")
      .byDefaultCalls("detail::getTypeSizeFromBits")
      .method("dosk::TypeSize", "getTypeSizeInBits",
              {{"const DataLayout &", "layout"}, {"DataLayoutEntryListRef", "entries"}})
      .method("uint64_t", "getABIAlignment",
              {{"const DataLayout &", "layout"}, {"DataLayoutEntryListRef", "entries"}})
      .method("uint64_t", "getPreferredAlignment",
              {{"const DataLayout &", "layout"}, {"DataLayoutEntryListRef", "entries"}})
      .method("std::optional<uint64_t>", "getIndexBitwidth",
              {{"const DataLayout &", "layout"}, {"DataLayoutEntryListRef", "entries"}})
      .method("bool", "areCompatible",
              {{"DataLayoutEntryListRef", "oldEntries"},
               {"DataLayoutEntryListRef", "newEntries"},
               {"DataLayoutSpecInterface", "newSpec"},
               {"const DataLayoutIdentifiedEntryMap &", "identified"}})
      .says("Whether a nested specification with the new entries may stand inside one with the old entries.")
      .method("dosk::LogicalResult", "verifyEntries",
              {{"DataLayoutEntryListRef", "entries"}, {"Location", "location"}});
}
