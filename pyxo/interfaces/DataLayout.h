#pragma once

#include <cstdint>

#include "pyxo/interfaces/DataLayoutOpInterface.h"

namespace pyxo {

/// Sizes and alignments of types at a position in the IR. Types that implement DataLayoutTypeInterface answer
/// themselves. For other types, the closest enclosing operation with a layout decides, or else the defaults.
class PYXO_EXPORT DataLayout {
public:
  /// The default layout.
  DataLayout() = default;
  /// The layout inside an operation.
  explicit DataLayout(DataLayoutOpInterface scope);
  /// The layout at the position of an operation.
  static DataLayout closest(Operation *op);

  /// In bytes.
  dosk::TypeSize getTypeSize(Type type) const;
  dosk::TypeSize getTypeSizeInBits(Type type) const;
  uint64_t getTypeABIAlignment(Type type) const;
  uint64_t getTypePreferredAlignment(Type type) const;
  /// The width of index types. Nothing for other types.
  std::optional<uint64_t> getTypeIndexBitwidth(Type type) const;

private:
  dosk::SmallVector<DataLayoutEntryInterface, 4> getEntries(Type type) const;

  DataLayoutOpInterface scope;
  DataLayoutSpecInterface spec;
};

}  // namespace pyxo
