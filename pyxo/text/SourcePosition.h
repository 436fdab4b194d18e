#pragma once

#include <cstdint>

namespace pyxo {

/// A place in the text that is being read: so many bytes from its start.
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
