#pragma once

#include <cstdint>

#include "pyxo/ir/Attribute.h"

namespace pyxo {

/// The base of all location attributes, including the ones of other dialects.
class PYXO_EXPORT LocationAttr : public Attribute {
public:
  using Attribute::Attribute;

  static bool classof(Attribute value);
  static LocationAttr castFrom(Attribute value) { return LocationAttr(value.getImpl()); }
};

/// The origin of an operation or a block argument in the source. Null means that the location is missing; an
/// operation always has one.
///
/// A position in a source text is stored as a number. It is only converted to an attribute when one is
/// needed, since most locations of a program are never read.
class PYXO_EXPORT Location {
public:
  Location() = default;
  Location(LocationAttr attribute) : bits(reinterpret_cast<uintptr_t>(attribute.getAsOpaquePointer())) {
    assert(attribute && "only a missing location is null");
  }
  /// The location for a position in a source text. Each position in each text has its own number; see
  /// `SourceBuffer::at`.
  static Location atSource(uint64_t position) { return Location(position << 1 | 1); }

  explicit operator bool() const { return bits != 0; }
  operator LocationAttr() const { return getAttribute(); }
  operator Attribute() const { return getAttribute(); }
  LocationAttr getAttribute() const {
    return isSourcePosition() ? resolve() : LocationAttr(static_cast<const AttributeStorage *>(getOpaque()));
  }
  PYXOContext *getContext() const;

  bool isSourcePosition() const { return bits & 1; }
  uint64_t getSourcePosition() const { return bits >> 1; }

  friend bool operator==(Location left, Location right) {
    return left.bits == right.bits || left.getAttribute() == right.getAttribute();
  }

  void print(dosk::raw_ostream &stream) const { getAttribute().print(stream); }

private:
  explicit Location(uint64_t bits) : bits(bits) {}
  const void *getOpaque() const { return reinterpret_cast<const void *>(bits); }
  LocationAttr resolve() const;

  uint64_t bits = 0;
};

template <>
struct CastSource<Location> {
  static Attribute get(Location location) { return location; }
};

}  // namespace pyxo
