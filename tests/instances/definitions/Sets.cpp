/*
 * Defines two enumerations whose cases are single bits, operations that hold such sets, and one
 * with integer properties. For example, Monday and Friday together are 1 | 16 = 17.
 */
#include "generator/Definitions.h"

using namespace generator;

// Attributes that combine bits, and properties with integers of all widths.

static const Definitions sets = [] {
  const EnumerationName days = {"terse::Days", "days"}, signs = {"terse::Signs", "signs"};
  enumeration(days, 8)
      .bits(',')
      .value("Monday", 1)
      .value("Tuesday", 2)
      .value("Friday", 16)
      .integerAttribute();
  // Minus is the highest of the 64 bits, so the shift must start from a 64-bit unsigned 1; an int
  // would be too narrow.
  enumeration(signs, 64).bits('|').value("Plus", 1).value("Minus", uint64_t(1) << 63).integerAttribute();
  op("DaySet", "day_set")
      .attribute("a", enumAttr(days))
      .attribute("b", enumAttr(signs))
      .attribute("c", optional(enumAttr(days)))
      .form("a b (`also` c^)? attr-dict");
  op("Integers", "integers")
      .property("a", Int16Prop)
      .property("b", UInt16Prop)
      .property("c", UInt32Prop)
      .property("d", UInt64Prop)
      .property("e", arrayOf(UInt32Prop))
      .form("a b c d e attr-dict");
};
