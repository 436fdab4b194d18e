#pragma once

#include <memory>
#include <new>
#include <type_traits>

#include "dosk/SmallVector.h"
#include "pyxo/ir/NamedAttrList.h"
#include "pyxo/ir/OperationName.h"
#include "pyxo/ir/Ranges.h"

namespace pyxo {

/// All parts from which an operation will be created. Nothing is checked here.
struct PYXO_EXPORT OperationState {
  Location location;
  OperationName name;
  dosk::SmallVector<Value, 4> operands;
  dosk::SmallVector<Type, 4> types;
  NamedAttrList attributes;
  dosk::SmallVector<Block *, 1> successors;
  dosk::SmallVector<std::unique_ptr<Region>, 1> regions;

  OperationState(Location location, OperationName name);
  OperationState(Location location, dosk::StringRef name);
  OperationState(const OperationState &) = delete;
  OperationState(OperationState &&other) noexcept;
  ~OperationState();

  void addOperands(ValueRange values);
  void addTypes(TypeRange newTypes);
  void addAttribute(dosk::StringRef attributeName, Attribute value);
  void addAttribute(StringAttr attributeName, Attribute value) { attributes.append(attributeName, value); }
  void addAttributes(dosk::ArrayRef<NamedAttribute> newAttributes);
  void addSuccessors(Block *successor) { successors.push_back(successor); }
  void addSuccessors(BlockRange newSuccessors);
  /// Adds a region without blocks.
  Region *addRegion();
  void addRegion(std::unique_ptr<Region> region) { regions.push_back(std::move(region)); }
  PYXOContext *getContext() const { return name.getContext(); }

  /// The properties, which have the class `P`. The first call creates them with their default values, or
  /// copies them if `useProperties` was called before.
  template <class P>
  P &getOrAddProperties() {
    if (!destroyProperties)
      ownProperties(
          TypeID::get<P>(),
          [](void *room, const void *borrowed) -> void * {
            if constexpr (fitsRoom<P>)
              return borrowed ? new (room) P(*static_cast<const P *>(borrowed)) : new (room) P{};
            else
              return borrowed ? new P(*static_cast<const P *>(borrowed)) : new P{};
          },
          [](OperationState &state) {
            if constexpr (!fitsRoom<P>)
              delete static_cast<P *>(state.properties.getStorage());
          });
    assert(properties.getTypeID() == TypeID::get<P>() && "the state holds properties of another class");
    return *static_cast<P *>(properties.getStorage());
  }
  /// Refers to the caller's properties instead of copying them. They must exist longer than the state, and
  /// are not changed.
  template <class P>
  void useProperties(const P &borrowed) {
    releaseProperties();
    properties = PropertyRef::of(const_cast<P &>(borrowed));
  }
  PropertyRef getRawProperties() const { return properties; }
  /// Sets the properties from an attribute, using a hook of the operation class.
  dosk::LogicalResult setPropertiesFromAttribute(Attribute value, EmitErrorFn emitError);

private:
  /// Enough for the properties of most operation classes, so that building them needs no allocation.
  static constexpr size_t roomForProperties = 64;

  /// Whether the properties are stored in the state itself; otherwise they are on the heap. They must be
  /// trivially copyable, because a state that is moved only copies their bytes.
  template <class P>
  static constexpr bool fitsRoom = std::is_trivially_copyable_v<P> && sizeof(P) <= roomForProperties &&
                                   alignof(P) <= alignof(void *);

  /// `make` creates the properties in `room` or on the heap. It copies `borrowed`; if that is null, it uses
  /// the default values.
  void ownProperties(TypeID typeID, void *(*make)(void *room, const void *borrowed),
                     void (*destroy)(OperationState &state));
  void releaseProperties();

  PropertyRef properties;
  /// Null if the state doesn't own the properties.
  void (*destroyProperties)(OperationState &state) = nullptr;
  /// The model that created the properties. Only set by `setPropertiesFromAttribute`.
  OperationName::Impl *propertiesModel = nullptr;
  alignas(void *) char room[roomForProperties];
};

}  // namespace pyxo
