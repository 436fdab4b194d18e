#pragma once

#include <algorithm>
#include <cstdlib>
#include <new>
#include <utility>

#include "dosk/SmallVector.h"
#include "pyxo/ir/TypeID.h"

namespace pyxo::detail {

/// The interfaces that another one builds on.
template <class... Interfaces>
struct InterfaceList {};

/// The method tables of one registered class, found by interface identity.
///
/// A table is a plain struct of function pointers; the map owns it. Tables of base interfaces are inserted
/// before those of interfaces derived from them, because a derived table refers to its bases' tables.
class PYXO_EXPORT InterfaceMap {
public:
  InterfaceMap() = default;
  InterfaceMap(InterfaceMap &&other) noexcept : tables(std::move(other.tables)) { other.tables.clear(); }
  InterfaceMap &operator=(InterfaceMap &&other) noexcept {
    std::swap(tables, other.tables);
    return *this;
  }
  ~InterfaceMap();

  /// One table for each interface trait of the list, in its order; plain traits add nothing.
  template <class... Traits>
  void insertPotentialInterfaces() {
    (insertPotentialInterface<Traits, Traits...>(), ...);
  }

  /// Takes ownership of `table`, which came from `allocate`. The first table of an interface stays.
  void insert(TypeID interfaceID, void *table);

  /// Makes a table of class `Model`, its references to base interfaces resolved in this map, and inserts it.
  template <class Model>
  void insertModel() {
    static_assert(std::is_trivially_destructible_v<Model>, "a method table holds functions only");
    Model *table = new (std::malloc(sizeof(Model))) Model();
    table->initializeBaseInterfaces(*this);
    insert(Model::Interface::getInterfaceID(), table);
  }

  /// The same for a class that does not list the interface. A base interface that the class lacks is a fatal
  /// error.
  template <class Model>
  void attachModel() {
    if constexpr (requires { typename Model::Interface::Bases; })
      requireBases<typename Model::Interface>(typename Model::Interface::Bases());
    insertModel<Model>();
  }

  void *lookup(TypeID interfaceID) const {
    const Entry *place = findPlace(interfaceID);
    return place != tables.end() && place->first == interfaceID ? place->second : nullptr;
  }

  template <class Interface>
  typename Interface::Concept *lookup() const {
    return static_cast<typename Interface::Concept *>(lookup(Interface::getInterfaceID()));
  }

private:
  using Entry = std::pair<TypeID, void *>;

  /// Where the table of an interface stands, or would stand.
  const Entry *findPlace(TypeID interfaceID) const {
    return std::lower_bound(tables.begin(), tables.end(), interfaceID,
                            [](const Entry &entry, TypeID id) { return entry.first < id; });
  }

  /// A trait that brings an interface names its table class `ModelT`; an irregular one inserts by itself.
  template <class Trait, class... Traits>
  void insertPotentialInterface() {
    if constexpr (requires { typename Trait::ModelT; }) {
      if constexpr (requires { typename Trait::ModelT::Interface::Bases; })
        expectBases<Traits...>(typename Trait::ModelT::Interface::Bases());
      insertModel<typename Trait::ModelT>();
    }
  }
  template <class... Traits, class... Bases>
  static void expectBases(InterfaceList<Bases...>) {
    (expectBase<Bases, Traits...>(), ...);
  }
  template <class Trait, class Interface>
  static constexpr bool brings = requires {
    requires std::is_same_v<typename Trait::ModelT::Interface, Interface>;
  };
  template <class Base, class... Traits>
  static void expectBase() {
    static_assert((brings<Traits, Base> || ...),
                  "a class that lists an interface lists those that it builds on, too");
  }

  template <class Interface, class... Bases>
  void requireBases(InterfaceList<Bases...>) const {
    (requireBase(Bases::getInterfaceID(), dosk::getTypeName<Interface>(), dosk::getTypeName<Bases>()), ...);
  }
  void requireBase(TypeID base, dosk::StringRef interfaceName, dosk::StringRef baseName) const;

  dosk::SmallVector<Entry, 3> tables;
};

}  // namespace pyxo::detail
