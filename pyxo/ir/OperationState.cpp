/*
 * Collects the parts of an operation until it is created, and manages the lifetime of its
 * properties. These are absent, borrowed from the caller, or owned by the state, either in its
 * room or on the heap. A non-null destroyProperties marks ownership and matches the way in which
 * the properties were made, so the two fields must change together.
 */
#include "pyxo/ir/OperationState.h"

#include <cstdlib>
#include <cstring>

#include "dosk/Process.h"
#include "pyxo/ir/Operation.h"

namespace pyxo {

OperationState::OperationState(Location location, OperationName name) : location(location), name(name) {}

OperationState::OperationState(Location location, dosk::StringRef name)
    : OperationState(location, OperationName(name, location.getContext())) {}

OperationState::OperationState(OperationState &&other) noexcept
    : location(other.location),
      name(other.name),
      operands(std::move(other.operands)),
      types(std::move(other.types)),
      attributes(std::move(other.attributes)),
      successors(std::move(other.successors)),
      regions(std::move(other.regions)),
      properties(std::exchange(other.properties, PropertyRef())),
      destroyProperties(std::exchange(other.destroyProperties, nullptr)),
      propertiesModel(other.propertiesModel) {
  // Borrowed and heap properties keep their address, so taking over the pointer is enough. A
  // pointer into the other state's room would dangle, so those bytes are copied and the reference
  // is set to this room.
  if (properties.getStorage() != other.room)
    return;
  std::memcpy(room, other.room, sizeof room);
  properties = PropertyRef(properties.getTypeID(), room);
}

OperationState::~OperationState() { releaseProperties(); }

void OperationState::addOperands(ValueRange values) { operands.append(values.begin(), values.end()); }
void OperationState::addTypes(TypeRange newTypes) { types.append(newTypes.begin(), newTypes.end()); }

void OperationState::addAttribute(dosk::StringRef attributeName, Attribute value) {
  attributes.append(StringAttr::get(getContext(), attributeName), value);
}

void OperationState::addAttributes(dosk::ArrayRef<NamedAttribute> newAttributes) {
  for (NamedAttribute attribute : newAttributes)
    attributes.push_back(attribute);
}

void OperationState::addSuccessors(BlockRange newSuccessors) {
  successors.append(newSuccessors.begin(), newSuccessors.end());
}

Region *OperationState::addRegion() {
  // The region has its own allocation, so the returned pointer stays valid when the vector grows.
  regions.push_back(std::make_unique<Region>());
  return regions.back().get();
}

dosk::LogicalResult OperationState::setPropertiesFromAttribute(Attribute value, EmitErrorFn emitError) {
  // The properties in the state may belong to another class than the one registered for the name. Then the
  // registered class takes its inherent attributes from the attribute list when the operation is created.
  if (destroyProperties && properties.getTypeID() != name.getPropertiesTypeID())
    return dosk::success();
  OperationName::Impl *model = name.getImpl();
  // Owned properties are updated in place. Borrowed ones must not change, so new storage is made
  // and initialized from them.
  if (name.hasProperties() && !destroyProperties) {
    void *storage = std::malloc(name.getFacts().propertyBytes);
    if (!storage)
      dosk::reportOutOfMemory();
    PropertyRef borrowed = std::exchange(properties, PropertyRef(name.getPropertiesTypeID(), storage));
    model->initProperties(name, properties, borrowed);
    propertiesModel = model;
    // A function pointer can't capture the model, so it is read from the state. The storage comes
    // from malloc, so destroying the properties and freeing the memory are separate steps.
    destroyProperties = [](OperationState &state) {
      state.propertiesModel->deleteProperties(state.properties);
      std::free(state.properties.getStorage());
    };
  }
  return model->setPropertiesFromAttr(name, properties, value, emitError);
}

void OperationState::ownProperties(TypeID typeID, void *(*make)(void *room, const void *borrowed),
                                   void (*destroy)(OperationState &state)) {
  // Borrowed properties of another class can't be copied as this one, so the defaults are used
  // instead.
  bool isSameClass = properties && properties.getTypeID() == typeID;
  properties = PropertyRef(typeID, make(room, isSameClass ? properties.getStorage() : nullptr));
  destroyProperties = destroy;
}

void OperationState::releaseProperties() {
  // The callback reads the properties, so they are cleared only afterwards. Borrowed ones are just
  // forgotten.
  if (destroyProperties)
    destroyProperties(*this);
  destroyProperties = nullptr;
  properties = PropertyRef();
}

}  // namespace pyxo
