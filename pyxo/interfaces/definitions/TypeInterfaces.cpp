/*
 * Describes interfaces that types implement, as strings of C++ for the generator. They cover
 * shapes, the conversion of tensors to buffers, elements of memrefs, constants and pointers, the
 * splitting of memory types, printed names and data layout. Some have no methods and serve as
 * markers, so that implementing them is itself the statement. Where a method has no default, the
 * type has to provide it.
 */
#include "pyxo/interfaces/definitions/Definitions.h"

void defineTypeInterfaces(generator::InterfaceSet &interfaces) {
  // `kDynamic` is the smallest 64-bit number, so it can't be mistaken for a real size, but it must
  // be tested for before any arithmetic. `getNumElements` gives 6 for 2x3, 1 for no dimensions,
  // `kDynamic` for 2 and a dynamic size, and 0 as soon as one size is 0, even next to a dynamic
  // one. An unranked type has an empty shape and hence a `getRank` of 0; ask `hasRank` to tell it
  // from a type with no dimensions.
  interfaces.type("pyxo::ShapedType", "A type with a shape and an element type.")
      .include("dosk/ArrayRef.h")
      .method("ShapedType", "cloneWith",
              {{"std::optional<dosk::ArrayRef<int64_t>>", "shape"}, {"Type", "elementType"}})
      .says("The same kind of type with another element type and, if given, another shape.")
      .method("Type", "getElementType")
      .method("bool", "hasRank")
      .method("dosk::ArrayRef<int64_t>", "getShape")
      .says("The sizes of the dimensions. Also empty for an unranked type.")
      .members(R"(/// The size of a dimension that is known at run time only.
static constexpr int64_t kDynamic = std::numeric_limits<int64_t>::min();

static bool isDynamic(int64_t size) { return size == kDynamic; }
/// The product of the sizes, clamped to the largest number; 1 without dimensions; `kDynamic` if a size is
/// dynamic and none is 0.
static int64_t getNumElements(dosk::ArrayRef<int64_t> shape);

int64_t getNumElements() const { return getNumElements(getShape()); }
int64_t getRank() const { return static_cast<int64_t>(getShape().size()); }
int64_t getDimSize(unsigned index) const { return getShape()[index]; }
bool isDynamicDim(unsigned index) const { return isDynamic(getDimSize(index)); }
/// Whether the type has a rank, and all sizes are known.
bool hasStaticShape() const;)")
      .include("<limits>")
      .include("<optional>");

  // A marker without methods: code that needs a buffer type can ask for this interface instead of
  // naming a particular type.
  interfaces.type("pyxo::bufferization::BufferLikeType",
                  "A buffer type: bufferization converts tensors to values of such types.");

  // Depends on `BufferLikeType`, which appears in the signature. The type itself judges whether a
  // proposed buffer type fits it and reports a mismatch through `emitError`.
  interfaces
      .type("pyxo::bufferization::TensorLikeType",
            "A tensor type: bufferization converts its values to buffers.")
      .include("pyxo/interfaces/BufferLikeType.h")
      .method("dosk::LogicalResult", "verifyCompatibleBufferType",
              {{"BufferLikeType", "bufferType"}, {"pyxo::EmitErrorFn", "emitError"}});

  // Also without methods. A type opts in by implementing it.
  interfaces.type("pyxo::MemRefElementTypeInterface",
                  "A type of another dialect that may be the element of a memref.");

  // Mind the units: the element size is in bits, while the data is passed as bytes. Because
  // `convertFromAttribute` appends, several elements can be converted into the same buffer one
  // after the other, and the caller has to clear it between unrelated uses.
  interfaces.type("pyxo::DenseElementType", "A type whose values can be elements of a dense constant.")
      .include("dosk/ArrayRef.h")
      .include("dosk/SmallVector.h")
      .method("size_t", "getDenseElementBitSize")
      .method("Attribute", "convertToAttribute", {{"dosk::ArrayRef<char>", "data"}})
      .method("dosk::LogicalResult", "convertFromAttribute",
              {{"Attribute", "attribute"}, {"dosk::SmallVectorImpl<char> &", "data"}})
      .says("Appends the bytes of one element. Fails without a message if the attribute doesn't fit.")
      .include("pyxo/ir/Attribute.h");

  // The size has no default and is computed with a data layout, so it shouldn't be kept for use
  // with a different layout.
  interfaces.type("pyxo::DOSK::PointerElementTypeInterface", "A type that pointers can point to.")
      .forward("class DataLayout")
      .method("uint64_t", "getSizeInBytes", {{"const DataLayout &", "layout"}});

  // The attribute that is the key of a part is also the way to refer to it later. Test for a
  // missing map before using it.
  interfaces.type("pyxo::DestructurableTypeInterface", "A memory type that can be split into parts.")
      .include("<optional>")
      .include("dosk/OrderedSet.h")
      .include("pyxo/ir/Attribute.h")
      .method("std::optional<dosk::MapVector<Attribute, Type>>", "getSubelementIndexMap")
      .says(
          "The type of each part, by the attribute that identifies it. Nothing if the type can't be split.");

  // Both methods are optional. The default of `getAsmName` is an empty body, which never calls
  // `setName` and so suggests nothing, and the default of `getAlias` writes nothing to the stream.
  interfaces
      .type("pyxo::OpAsmTypeInterface", "A type that suggests names for its values and an alias for itself.")
      .include("pyxo/text/AliasResult.h")
      .method("void", "getAsmName", {{"dosk::function_ref<void(dosk::StringRef)>", "setName"}})
      .says(
          "Suggests a name for values of the type. Only used by operations that ask for it when they name "
          "their values. The last suggestion counts.")
      .byDefault("")
      .method("AliasResult", "getAlias", {{"dosk::raw_ostream &", "stream"}})
      .says("Writes an alias for the type.")
      .byDefault("AliasResult::NoAlias");

  // A type gives its size in bits, and the default of `getTypeSize` derives the bytes from that.
  // The other queries have no default. The sizes and alignments receive the layout as well as the
  // entries, so that a type made of others can ask for the sizes of its parts. In `areCompatible`
  // the order matters: the old entries are those of the enclosing specification.
  interfaces
      .type("pyxo::DataLayoutTypeInterface",
            "A type that computes its own size and alignment, given the entries of the layout specification "
            "for its class.")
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
      .says("Whether a nested specification with the new entries is valid inside one with the old entries.")
      .method("dosk::LogicalResult", "verifyEntries",
              {{"DataLayoutEntryListRef", "entries"}, {"Location", "location"}});
}
