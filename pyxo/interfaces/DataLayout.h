#pragma once

#include <cstdint>

#include "pyxo/interfaces/DataLayoutOpInterface.h"

namespace pyxo {

/// Sizes and alignments of types at some place in the IR: types that know better answer for themselves, all
/// others are left to the closest operation that has a say, or to the defaults.
class PYXO_EXPORT DataLayout {
public:
  /// The layout where nobody has a say.
  DataLayout() = default;
  /// The layout inside an operation.
  explicit DataLayout(DataLayoutOpInterface scope);
  /// The layout where an operation stands.
  static DataLayout closest(Operation *op);

  /// In bytes.
  dosk::TypeSize getTypeSize(Type type) const;
  dosk::TypeSize getTypeSizeInBits(Type type) const;
  uint64_t getTypeABIAlignment(Type type) const;
  uint64_t getTypePreferredAlignment(Type type) const;
  /// Of types that count positions in memory; nothing for others.
  std::optional<uint64_t> getTypeIndexBitwidth(Type type) const;

private:
  dosk::SmallVector<DataLayoutEntryInterface, 4> getEntries(Type type) const;

  DataLayoutOpInterface scope;
  DataLayoutSpecInterface spec;
};

}  // namespace pyxo
