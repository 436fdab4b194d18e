#pragma once

#include <cstdint>
#include <vector>

#include "dosk/Stream.h"
#include "pyxo/ir/OperationNumbers.h"
#include "pyxo/text/NameSet.h"

namespace pyxo::detail {

/// The names under which values and blocks print.
///
/// Operations suggest names for what they define; a suggestion is fixed when the region that holds the value
/// is opened, before any of its text is written, so that outer names go before inner ones. Everything else
/// gets a number the first time it is printed.
class ValueNames {
public:
  /// Hooks may only be asked for names when the operations have been verified.
  explicit ValueNames(bool asksHooks) : asksHooks(asksHooks) {}

  /// `%name`, or `%name#N` for one of a group of results.
  void print(Value value, dosk::raw_ostream &stream);
  void print(Block *block, dosk::raw_ostream &stream);
  /// The names that the results are defined under: `%a, %b:2`.
  void printResults(Operation *op, dosk::raw_ostream &stream);

  void nameResults(Operation *op);
  /// From now on the argument prints under the name of the value.
  void shadow(BlockArgument argument, Value value);

  /// Names the arguments of a region that print ahead of it.
  void announce(Region &region);

  /// Opens a region: names what is defined in it.
  struct Scope {
    NameSet::Scope names;
    uint32_t nextNumber;
    bool isIsolated;
  };
  Scope open(Region &region);
  void close(Scope scope);

private:
  /// A number, or with the top bit set the index of a text; and the position in a group of results.
  struct Name {
    uint32_t name;
    uint32_t position;
  };
  static constexpr uint32_t topBit = 1u << 31;
  /// Belongs to a group that gets its number when it is first printed.
  static constexpr uint32_t noNumberYet = ~0u;
  static constexpr uint32_t alone = ~0u;

  Name get(Operation *op, unsigned result);
  Name get(Value value);
  void numberGroup(Name *results, unsigned count, unsigned member);
  void write(char sign, uint32_t name, dosk::raw_ostream &stream) const;
  uint32_t addText(dosk::StringRef text);

  void nameArguments(Region &region, Operation *op);
  void nameBlocks(Region &region, Operation *op);
  void numberBlocks(Region &region);

  bool asksHooks;
  const Region *announced = nullptr;
  uint32_t nextNumber = 0;
  /// The region whose arguments got the last numbers that arguments got.
  struct {
    const Region *region = nullptr;
    uint32_t first = 0;
    uint32_t count = 0;
  } lastArguments;
  /// For an operation without suggestions the number of its results, plus one. For one with suggestions the
  /// top bit and where the names of its results begin.
  OperationNumbers operations;
  std::vector<Name> resultNames;
  PointerMap<Name> arguments;
  PointerMap<uint32_t> blocks;
  NameSet names;
  NameSet blockNames;
  std::vector<dosk::StringRef> texts;
};

}  // namespace pyxo::detail
