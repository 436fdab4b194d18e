#pragma once

#include <algorithm>
#include <cstdlib>
#include <new>
#include <utility>

#include "dosk/SmallVector.h"
#include "pyxo/ir/TypeID.h"

namespace pyxo::detail {

/// The base interfaces of an interface.
template <class... Interfaces>
struct InterfaceList {};

/// Maps the TypeID of each interface of a registered class to its method table.
///
/// A table is a plain struct of function pointers, and the map owns it. A derived table refers to the tables
/// of its base interfaces, so these should be inserted first.
class PYXO_EXPORT InterfaceMap {
public:
  InterfaceMap() = default;
  InterfaceMap(InterfaceMap &&other) noexcept : tables(std::move(other.tables)) { other.tables.clear(); }
  InterfaceMap &operator=(InterfaceMap &&other) noexcept {
    std::swap(tables, other.tables);
    return *this;
  }
  ~InterfaceMap();

  /// Inserts a table for each interface in the list of traits, in the same order. Other traits have no table.
  template <class... Traits>
  void insertPotentialInterfaces() {
    (insertPotentialInterface<Traits, Traits...>(), ...);
  }

  /// Takes ownership of `table`, which must be allocated with `malloc`. If the map already has a table for
  /// this interface, keeps the old one.
  void insert(TypeID interfaceID, void *table);

  /// Creates a table of class `Model`, connects it with the tables of its base interfaces, and inserts it.
  template <class Model>
  void insertModel() {
    static_assert(std::is_trivially_destructible_v<Model>, "a method table can only contain functions");
    Model *table = new (std::malloc(sizeof(Model))) Model();
    table->initializeBaseInterfaces(*this);
    insert(Model::Interface::getInterfaceID(), table);
  }

  /// Like `insertModel`, for an interface that the class doesn't list. Reports a fatal error if the class
  /// lacks a base interface.
  template <class Model>
  void attachModel() {
    if constexpr (requires { typename Model::Interface::Bases; })
      requireBases<typename Model::Interface>(typename Model::Interface::Bases());
    insertModel<Model>();
  }

  void *lookup(TypeID interfaceID) const {
    const Entry *position = findPosition(interfaceID);
    return position != tables.end() && position->first == interfaceID ? position->second : nullptr;
  }

  template <class Interface>
  typename Interface::Concept *lookup() const {
    return static_cast<typename Interface::Concept *>(lookup(Interface::getInterfaceID()));
  }

private:
  using Entry = std::pair<TypeID, void *>;

  /// The position of an interface's table, or the position where it must be inserted.
  const Entry *findPosition(TypeID interfaceID) const {
    return std::lower_bound(tables.begin(), tables.end(), interfaceID,
                            [](const Entry &entry, TypeID id) { return entry.first < id; });
  }

  /// Only the traits of interfaces have a `ModelT`, which is the class of the table.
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
                  "the class must also list the base interfaces of its interfaces");
  }

  template <class Interface, class... Bases>
  void requireBases(InterfaceList<Bases...>) const {
    (requireBase(Bases::getInterfaceID(), dosk::getTypeName<Interface>(), dosk::getTypeName<Bases>()), ...);
  }
  void requireBase(TypeID base, dosk::StringRef interfaceName, dosk::StringRef baseName) const;

  dosk::SmallVector<Entry, 3> tables;
};

}  // namespace pyxo::detail
