#pragma once

#include <cstdint>

#include "pyxo/interfaces/DataLayoutOpInterface.h"

namespace pyxo {

/// Sizes and alignments of types at a position in the IR. Types that implement DataLayoutTypeInterface
/// compute their own. For other types, the closest enclosing operation with DataLayoutOpInterface decides. If
/// there is none, the defaults apply.
class PYXO_EXPORT DataLayout {
public:
  DataLayout() = default;
  /// The layout inside an operation.
  explicit DataLayout(DataLayoutOpInterface scope);
  /// The layout at the position of an operation.
  static DataLayout closest(Operation *op);

  /// The size in bytes.
  dosk::TypeSize getTypeSize(Type type) const;
  dosk::TypeSize getTypeSizeInBits(Type type) const;
  uint64_t getTypeABIAlignment(Type type) const;
  uint64_t getTypePreferredAlignment(Type type) const;
  /// The width of index types; `std::nullopt` for other types.
  std::optional<uint64_t> getTypeIndexBitwidth(Type type) const;

private:
  dosk::SmallVector<DataLayoutEntryInterface, 4> getEntries(Type type) const;

  DataLayoutOpInterface scope;
  DataLayoutSpecInterface spec;
};

}  // namespace pyxo
