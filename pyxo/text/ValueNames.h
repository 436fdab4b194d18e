#pragma once

#include <cstdint>
#include <vector>

#include "dosk/Stream.h"
#include "pyxo/ir/OperationNumbers.h"
#include "pyxo/text/NameSet.h"

namespace pyxo::detail {

/// The names by which values and blocks are printed.
///
/// Operations suggest names for the values that they define. All suggestions in a region are used when the
/// region is opened, before any of its text is written, so that an outer value gets the name if an inner one
/// suggests the same. All other values get a number when they are first printed.
class ValueNames {
public:
  /// `asksHooks` decides whether operations are asked for names. Only allowed if they have been verified.
  explicit ValueNames(bool asksHooks) : asksHooks(asksHooks) {}

  /// Prints `%name`, or `%name#N` for a result in a group.
  void print(Value value, dosk::raw_ostream &stream);
  void print(Block *block, dosk::raw_ostream &stream);
  /// Prints the results of an operation at its definition, as in `%a, %b:2`.
  void printResults(Operation *op, dosk::raw_ostream &stream);

  void nameResults(Operation *op);
  /// From now on, prints `argument` with the name of `value`.
  void shadow(BlockArgument argument, Value value);

  /// Names the arguments of a region that are printed before the region.
  void announce(Region &region);

  struct Scope {
    NameSet::Scope names;
    uint32_t nextNumber;
    bool isIsolated;
  };
  /// Opens a region, and names the values defined in it.
  Scope open(Region &region);
  void close(Scope scope);

private:
  static constexpr uint32_t none = ~0u;
  struct Name {
    /// Null if the name is a number.
    const std::string *text = nullptr;
    /// `none` as long as the value wasn't printed.
    uint32_t number = none;
    /// The index of a result in its group; `none` if the value is in no group.
    uint32_t position = none;
  };

  Name get(Operation *op, unsigned result);
  Name get(Value value);
  static void write(char sign, Name name, dosk::raw_ostream &stream);

  void nameArguments(Region &region, Operation *op);
  void nameBlocks(Region &region, Operation *op);
  void numberBlocks(Region &region);

  bool asksHooks;
  const Region *announced = nullptr;
  uint32_t nextNumber = 0;
  /// The region whose arguments were numbered last.
  struct {
    const Region *region = nullptr;
    uint32_t first = 0;
    uint32_t count = 0;
  } lastArguments;
  /// How the results of each operation are named:
  ///   0                  they have no name yet
  ///   number + 1         the operation suggests no names, so they share this number (4 for `%3`)
  ///   suggested + index  it suggests names; `resultNames` contains them from this index on
  OperationNumbers operations;
  static constexpr uint32_t suggested = 1u << 31;
  /// In a group, only the first result has a text or number.
  std::vector<Name> resultNames;
  PointerMap<Name> arguments;
  PointerMap<Name> blocks;
  NameSet names;
  NameSet blockNames;
};

}  // namespace pyxo::detail
