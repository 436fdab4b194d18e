#pragma once

#include <cstdint>

#include "dosk/Process.h"

namespace dosk {

/// A size that is fixed, or a multiple of a factor that is known only at run time.
class TypeSize {
public:
  constexpr TypeSize(uint64_t minimum, bool isScalable) : minimum(minimum), scalable(isScalable) {}
  static constexpr TypeSize getFixed(uint64_t size) { return TypeSize(size, false); }
  static constexpr TypeSize getScalable(uint64_t minimum) { return TypeSize(minimum, true); }

  constexpr bool isScalable() const { return scalable; }
  constexpr uint64_t getKnownMinValue() const { return minimum; }
  uint64_t getFixedValue() const {
    if (scalable)
      report_fatal_error("a scalable size is no number");
    return minimum;
  }
  operator uint64_t() const { return getFixedValue(); }

  friend constexpr bool operator==(const TypeSize &, const TypeSize &) = default;

private:
  uint64_t minimum;
  bool scalable;
};

}  // namespace dosk
