#pragma once

#include <cstdint>

namespace pyxo {

/// A position in the text that is being read: the number of bytes before it.
class SourcePosition {
public:
  constexpr SourcePosition() = default;
  constexpr explicit SourcePosition(uint64_t offset) : offset(offset) {}

  constexpr uint64_t getOffset() const { return offset; }
  friend constexpr bool operator==(SourcePosition, SourcePosition) = default;
  friend constexpr auto operator<=>(SourcePosition, SourcePosition) = default;

private:
  uint64_t offset = 0;
};

}  // namespace pyxo
