#include "test-dialect/attributes/Interfaces.h"
#include "pyxo/interfaces/SymbolOpInterface.h"
#include "pyxo/ir/Builders.h"
#include "pyxo/ir/Diagnostics.h"
#include "pyxo/ir/SymbolTable.h"
#include "pyxo/text/AsmParser.h"
#include "pyxo/text/AsmPrinter.h"
#include "test-dialect/types/Interfaces.h"

// Interface methods of attributes and types.

using namespace pyxo;

namespace test {

// Methods that emit a remark.

void TestType::printTypeC(Location location) const { emitRemark(location) << *this << " - TestC"; }
void TestType::printTypeC(Location location, int value) const {
  emitRemark(location) << *this << " - " << value << " - Int TestC";
}

// Data layout.

/// Reads the text after the name of the type, such as `<10>`.
Type TestTypeWithLayoutType::parse(AsmParser &parser) {
  unsigned key = 0;
  if (parser.parseLess() || parser.parseInteger(key) || parser.parseGreater())
    return {};
  return get(parser.getContext(), key);
}

void TestTypeWithLayoutType::print(AsmPrinter &printer) const { printer << "<" << getKey() << ">"; }

/// Returns the number from the first entry of this kind, or 1 if there is none. The entry for the kind "size"
/// contains an array such as ["size", 12].
uint64_t TestTypeWithLayoutType::extractKind(dosk::ArrayRef<DataLayoutEntryInterface> entries,
                                             dosk::StringRef kind) const {
  for (DataLayoutEntryInterface entry : entries) {
    auto value = dyn_cast<ArrayAttr>(entry.getValue());
    if (!value || value.empty())
      continue;
    auto name = dyn_cast<StringAttr>(value[0]);
    auto number = dyn_cast<IntegerAttr>(value[value.size() - 1]);
    if (name && number && name.getValue() == kind)
      return number.getValue().getZExtValue();
  }
  return 1;
}

/// A smaller alignment than before is compatible, since the old one satisfies it.
bool TestTypeWithLayoutType::areCompatible(
    DataLayoutEntryListRef oldEntries, DataLayoutEntryListRef newEntries, DataLayoutSpecInterface,
    const dosk::MapVector<StringAttr, DataLayoutEntryInterface> &) const {
  auto oldAlignment = static_cast<uint32_t>(extractKind(oldEntries, "alignment"));
  return oldAlignment == 1 || extractKind(newEntries, "alignment") <= oldAlignment;
}

// Elements of dense constants, stored as 32-bit integers in the machine's byte order.

Attribute TestDenseElementType::convertToAttribute(dosk::ArrayRef<char> data) const {
  int32_t value = 0;
  std::memcpy(&value, data.data(), std::min(data.size(), sizeof value));
  return Builder(getContext()).getI32IntegerAttr(value);
}

dosk::LogicalResult TestDenseElementType::convertFromAttribute(Attribute attribute,
                                                               dosk::SmallVectorImpl<char> &data) const {
  auto integer = dyn_cast<IntegerAttr>(attribute);
  if (!integer || !integer.getType().isInteger(32))
    return dosk::failure();
  auto value = static_cast<int32_t>(integer.getValue().getSExtValue());
  auto *bytes = reinterpret_cast<const char *>(&value);
  data.append(bytes, bytes + sizeof value);
  return dosk::success();
}

// Bufferization of tensor types.

dosk::LogicalResult TestTensorType::verifyCompatibleBufferType(bufferization::BufferLikeType bufferType,
                                                               EmitErrorFn emitError) const {
  auto matches = [&](auto buffer) {
    return dosk::success(buffer.getShape() == getShape() && buffer.getElementType() == getElementType());
  };
  if (auto buffer = dyn_cast<TestMemrefType>(bufferType))
    return matches(buffer);
  if (auto buffer = dyn_cast<MemRefType>(bufferType))
    return matches(buffer);
  return emitError() << "expected MemRefType or TestMemrefType";
}

ShapedType TestTensorType::cloneWith(std::optional<dosk::ArrayRef<int64_t>> shape, Type elementType) const {
  return get(getContext(), shape.value_or(getShape()), elementType);
}
ShapedType TestMemrefType::cloneWith(std::optional<dosk::ArrayRef<int64_t>> shape, Type elementType) const {
  return get(getContext(), shape.value_or(getShape()), elementType, getMemSpace());
}

// Symbols.

dosk::LogicalResult TestSymbolRefAttr::verifySymbolUses(Operation *op,
                                                        SymbolTableCollection &symbolTables) const {
  Operation *symbol = symbolTables.lookupNearestSymbolFrom(op, getSymbol());
  if (symbol && isa<SymbolOpInterface>(symbol) && symbol->hasAttr("sym_name"))
    return dosk::success();
  return op->emitOpError() << "TestSymbolRefAttr::verifySymbolUses: '" << getSymbol()
                           << "' does not reference a valid symbol";
}

}  // namespace test
